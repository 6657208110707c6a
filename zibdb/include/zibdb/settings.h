// Several keys of "vantry.ini" at once.
#pragma once

#include <vector>

#include "platform/profile.h"

/// False when they could not be written.
bool changePreferences(const char* section, const std::vector<platform::ProfileChange>& changes);
