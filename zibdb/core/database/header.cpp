/*
 * Settles what a board's header holds before it is stored, and hands it out. DbPut passes the
 * caller's header through completeHeader, which checks it, fills in defaults and, where the
 * display settings have changed, has completeDisplay work out scale and digits; the result
 * replaces the header of the active database. The defaults come before the scale, which is
 * computed from them. Reading goes through boardHeader, which also answers when no database is
 * active.
 */
#include "zibdb/core/database/header.h"

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/strategy_table.h"
#include "zibdb/database.h"

namespace {

constexpr double kCentimetresPerInch = 2.54;
constexpr int kBackupMinutes = 10;

/// Size of a base unit in the header's display unit, 0 for a unit that does not exist.
double displayUnitsPerBase(const dbView& header) {
  const double inches = header.baseUnitInches;
  switch (header.displayUnit) {
    case 0:
      return 1.0 / header.displayResolution;
    case 1:
      return inches * 1000;
    case 2:
      return inches;
    case 3:
      return inches * kCentimetresPerInch;
    case 4:
      return inches * kCentimetresPerInch * 10;
    case 5:
      return inches * kCentimetresPerInch * 10000;
    case 6:
      return 1.0;
    default:
      return 0;
  }
}

/// How many decimals it takes until the first digit of `size` shows.
uint8_t digitsToShow(double size) {
  // Needs a size above 0, or the loop would not end. 0.00254 becomes 0.0254, 0.254 and 2.54: three
  // digits. The limit just below 1 leaves room for rounding in the products.
  uint8_t digits = 0;
  for (; size < 0.9999; size *= 10) ++digits;
  return digits;
}

bool showsAs(const dbView& a, const dbView& b) {
  return a.displayResolution == b.displayResolution && a.displayUnit == b.displayUnit &&
         a.baseUnitInches == b.baseUnitInches && a.displayPerBase == b.displayPerBase;
}

HeaderFault completeDisplay(dbView& header) {
  if (header.displayUnit > 6) return {5200084, header.displayUnit};
  header.displayPerBase = displayUnitsPerBase(header);
  const double resolution = header.displayResolution * header.displayPerBase;
  // The negated test refuses NaN as well as 0, before digitsToShow gets the value.
  if (!(resolution > 0)) return {5200086, 278};
  header.resolutionDigits = digitsToShow(resolution);
  if (!(header.displayPerBase > 0)) return {5200087, 287};
  header.displayDigits = digitsToShow(header.displayPerBase);
  const bool metric = header.flags & kBoardMetric;
  // With the metric flag these digits are for centimetres, whatever the field is called.
  const double length = header.baseUnitInches * (metric ? kCentimetresPerInch : 1);
  if (!(length > 0)) return {5200088, 300};
  header.inchDigits = digitsToShow(length);
  return {};
}

}  // namespace

HeaderFault completeHeader(dbView& header, const dbView& stored) {
  if (header.loaded) {
    if (header.strategyEntry >= kRoutingStrategies) return {5200024, 222};
    if (header.viaGrid < 0) return {5200025, 223};
    if (header.resolution <= 0) return {5200027, 224};
  }
  if (header.backupMinutes < 0) header.backupMinutes = kBackupMinutes;
  if (header.resolution <= 0) header.resolution = 1;
  if (header.displayResolution <= 0) header.displayResolution = header.resolution;
  if (header.baseUnitInches <= 0) header.baseUnitInches = 1;
  // The order decides for multiples of both: 300 clears the metric flag, 200 sets it, and 1 leaves
  // it as it was.
  if (header.resolution % 60 == 0) {
    header.flags &= ~kBoardMetric;
  } else if (header.resolution % 100 == 0) {
    header.flags |= kBoardMetric;
  }
  // The digits are then kept as `header` brings them, not taken from `stored`.
  if (showsAs(header, stored) && header.displayPerBase != 0) return {};
  return completeDisplay(header);
}

const dbView& boardHeader() {
  if (activeDb) return activeDb->header;
  // Made at the first call without a database and shared by later ones.
  static const dbView defaults = [] {
    dbView header;
    DbDefault(kKindHeader, &header, 0);
    return header;
  }();
  return defaults;
}

void DbGet(dbView* header) { *header = boardHeader(); }

void DbPut(dbView* header) {
  dbView& stored = requireDb(5200107, 205).header;
  if (stored.loaded) {
    if (header->layerCount != stored.layerCount) ComErrInt(5200020, 209);
    if (header->viaPadstackCount != stored.viaPadstackCount) ComErrInt(5200022, 210);
  }
  if (const HeaderFault fault = completeHeader(*header, stored)) ComErrInt(fault.code, fault.value);
  // The caller's header has been completed in place, so both now hold the same values.
  stored = *header;
}

void DbReset() { ComErrVoid(5200123); }
