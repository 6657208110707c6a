/*
 * Notes the board's base units per inch in the last bytes of a job's reserved34, and later uses
 * that note to rescale the job to the active board.
 */
#include "zibdb/core/files/report_unit.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "zibdb/database.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"

namespace {

char* placeIn(DbReport& report) {
  return reinterpret_cast<char*>(std::end(report.reserved34)) - sizeof(ReportUnit);
}

bool isEmpty(const char* place) {
  return std::all_of(place, place + sizeof(ReportUnit), [](char byte) { return byte == 0; });
}

}  // namespace

void noteReportUnit(DbReport& report) {
  const ReportUnit unit{.unitsPerInch = rounded(1 / boardHeader().baseUnitInches)};
  // Written only over zeros, so whatever already stands there is kept.
  if (isEmpty(placeIn(report))) std::memcpy(placeIn(report), &unit, sizeof unit);
}

void shiftInBoardUnits(DbReport& report) {
  ReportUnit unit;
  std::memcpy(&unit, placeIn(report), sizeof unit);
  // A job without a valid note stays unchanged.
  if (unit.mark != ReportUnit{}.mark || unit.unitsPerInch <= 0) return;
  std::memset(placeIn(report), 0, sizeof unit);
  // With 1000 units noted and a base unit of 0.0001 inch, the factor is 1 / (1000 * 0.0001) = 10.
  scaleRecord(kKindReport, &report, 1 / (unit.unitsPerInch * boardHeader().baseUnitInches));
}
