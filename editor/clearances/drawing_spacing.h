// The spacing of copper obstacles and texts among themselves.
#pragma once

#include "editor/clearances/check.h"

/// Of all those of the scope. Each of two that are too close reports the other.
void checkDrawingSpacing(const Check&);
