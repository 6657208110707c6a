#pragma once

#include "zibdb/numbers.h"

namespace dialogs {

/// The box around it goes along, for those who draw it before it is stored.
void moveOrigin(DbComp& component, Point origin);

/// Pulls a new component into what a graphic window shows, and the pointer with it.
void UeCompLocValid(DbComp& component);

}  // namespace dialogs
