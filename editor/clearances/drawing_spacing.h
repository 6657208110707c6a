// The spacing of copper obstacles and texts among themselves.
#pragma once

#include "editor/clearances/check.h"

/// Whether obstacles of that kind are copper by those rules; without rules, by any.
bool isCheckedCopper(int kind, int rules = 0);

/// Of all those of the scope. Each of two that are too close reports the other.
void checkDrawingSpacing(const Check&);
