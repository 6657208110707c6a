// The spacing of copper obstacles and texts among themselves.
#pragma once

#include "editor/clearances/check.h"

/// Compares all obstacles and texts of the scope. Two that are too close get a marker each.
void checkDrawingSpacing(const Check&);
