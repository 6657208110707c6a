// For programs that have another stroke font to fall back on.
#pragma once

bool isSoundFont(const char* path);  ///< FontInit ends the program on one that is not
