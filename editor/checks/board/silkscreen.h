// Silkscreen that lies on a pad or via.
#pragma once

#include "editor/clearances/check.h"

/// How much of it the design check would mark once the open edit is stored.
int countSilkOnCopper(const CheckScope& scope);
