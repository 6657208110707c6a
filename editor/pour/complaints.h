// What pours and planes have to say to the person.
//
// Fills are made while a window is painted, and closing a box paints it again. So a complaint is
// made once, and only after the work that caused it has ended.
#pragma once

#include <string>

#include "zibdb/records.h"

namespace pour {

/// About an obstacle: once until it is changed. Without one: once for each text.
void GeoMessage(const std::string& text, const DbObs* about = nullptr);

}  // namespace pour
