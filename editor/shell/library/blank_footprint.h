#pragma once

/// Makes a footprint with one pad and its usual texts in the active database, and a component of
/// it.
void makeBlankFootprint(const char* name);
