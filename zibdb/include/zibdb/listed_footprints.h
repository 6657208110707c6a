// A component lists footprints that it may take instead (kAttrFootprint): those that the schematic
// allows, and those that it has been on before. A netlist leaves a part on one that the schematic
// allows.
#pragma once

#include "zibdb/records.h"

inline void markAsFormer(DbAttr& listed) { listed.reserved[0] = 1; }
inline bool isFormer(const DbAttr& listed) { return listed.reserved[0] != 0; }
