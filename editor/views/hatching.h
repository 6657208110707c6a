// Copper areas filled with lines.
#pragma once

#include "zibdb/records.h"

void DrawObsHatch(const DbObs* obstacle, int mode);
