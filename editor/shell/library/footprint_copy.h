// A footprint that has changed in the library manager is kept where the next one finds it, until it
// is saved.
#pragma once

/// `save` writes it by saveFootprintCopy, in this process or another.
void keepFootprintCopy(bool (*save)(const char* path));
int saveFootprintCopy(const char* path);  ///< 1 when written
