// A file of output jobs alone has no header that could tell how long a base unit is. So each job
// says what its shift is counted in, where other programs see nothing.
#pragma once

#include "zibdb/records.h"

struct ReportUnit {
  int32_t mark = 0x54494E55;
  int32_t unitsPerInch;
};

void noteReportUnit(DbReport& report);     ///< that of the active board
void shiftInBoardUnits(DbReport& report);  ///< and takes the note away
