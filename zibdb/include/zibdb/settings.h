// Several keys of "vantry.ini" at once.
#pragma once

#include <vector>

#include "platform/profile.h"

void changePreferences(const char* section, const std::vector<platform::ProfileChange>& changes);
