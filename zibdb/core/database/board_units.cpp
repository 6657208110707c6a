/*
 * Turns lengths in inches into board units, and changes a whole board to another unit while its
 * real size stays. New records get their default lengths through usualLength, which on metric
 * boards first rounds to a usual metric step. A conversion scales the tables with DbScale, then
 * replaces the unit fields that DbScale left in the header and works out the grids from their
 * former values. Heights kept as text follow last, since their factor needs the new header.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/files.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"
#include "zibdb/properties.h"

namespace {

bool isAlike(double a, double b) { return std::abs(a - b) < 1e-12; }

// At least one step comes back, so a grid cannot vanish: length 1 with step 5 gives 5.
int nearestMultiple(double length, int step) { return std::max(rounded(length / step), 1) * step; }

/// A grid in another unit. It may have been rounded when it came to the unit before, so the
/// roundest length within one of those units is meant.
int convertedGrid(int grid, const BoardUnit& before, const BoardUnit& after) {
  // A grid that is not set stays that way.
  if (grid <= 0) return grid;
  const double factor = before.inches / after.inches, exact = grid * factor;
  if (before.isMetric != after.isMetric)
    for (const int round : {1000, 500, 250, 100, 50, 25, 10, 5, 2, 1}) {
      // Rounder lengths are tried first. A 1 mm grid stored as 2362 units of 1/60000 inch is
      // 9999.13 units of 0.1 micron; with resolution 10 the first candidate is 10000, which is
      // 0.87 off and within the factor 4.23, so the grid is 1 mm again.
      const int candidate = nearestMultiple(exact, round * after.resolution);
      if (candidate % 2 == 0 && std::abs(candidate - exact) <= factor) return candidate;
    }
  // Without a round length nearby, the nearest even number is taken, 2 at the least.
  return nearestMultiple(exact, 2);
}

/// They are texts, in a unit that may be another one now.
void convertHeightProperties(double factor) {
  if (factor == 1) return;
  for (DbAttr& height : attributesOf(kAttrPartField, kKindComponent, 0, SymAttrInt("COMPHEIGHT"))) {
    char text[32];
    // Three decimals are written: 2.54 with factor 10 becomes 25.400.
    std::snprintf(text, sizeof text, "%.3f", std::atof(NameStr(height.name)) * factor);
    height.name = NameCreate(text);
    AttrPut(&height);
  }
}

}  // namespace

int lengthOfInches(double inches) {
  return truncated(inches / boardHeader().baseUnitInches + (inches < 0 ? -0.4999 : 0.4999));
}

int usualLength(double inches) {
  constexpr double kMillimetre = 1 / 25.4;
  const double step = (inches < kMillimetre ? 0.025 : 0.05) * kMillimetre;
  const bool isMetric = boardHeader().flags & kBoardMetric;
  return lengthOfInches(isMetric ? std::round(inches / step) * step : inches);
}

void newRecord(int kind, void* record, int id) {
  constexpr double kDefaultUnit = 1.0 / 60000;  // inches
  // Must come first, for the lengths adapted below are the defaults it fills in, read as units of
  // 1/60000 inch.
  DbDefault(kind, record, id);
  const auto adapt = [](std::initializer_list<int32_t*> lengths) {
    for (int32_t* length : lengths) *length = usualLength(*length * kDefaultUnit);
  };
  if (kind == kKindText) {
    auto& text = *static_cast<DbText*>(record);
    adapt({&text.strokeWidth, &text.height});
  } else if (kind == kKindNet) {
    auto& net = *static_cast<DbNet*>(record);
    adapt({&net.minWidth, &net.connWidth, &net.maxWidth});
  }
}

BoardUnit unitOf(const dbView& header) {
  return {header.baseUnitInches, header.resolution, (header.flags & kBoardMetric) != 0};
}

bool isSameUnit(const BoardUnit& a, const BoardUnit& b) {
  return isAlike(a.inches, b.inches) && a.resolution == b.resolution && a.isMetric == b.isMetric;
}

void convertToUnit(const BoardUnit& unit) {
  const dbView before = boardHeader();
  const BoardUnit unitBefore = unitOf(before);
  if (isSameUnit(unitBefore, unit)) return;
  const bool hasHistory = !activeDb->saves.noted.empty();
  if (hasHistory) noteSave();
  // Read before the header changes; its ratio to the later value is the factor for the height
  // texts.
  const double heightsBefore = heightUnit();
  // The ratio of the resolutions is preferred where both agree, as it is free of the rounding in
  // the unit lengths: 60 to 120 gives exactly 2.
  const double exact = double(unit.resolution) / before.resolution;
  const double measured = before.baseUnitInches / unit.inches;
  DbScale(isAlike(exact, measured) ? exact : measured, 0, 0);

  dbView header = boardHeader();
  header.flags = int16_t((header.flags & ~kBoardMetric) | (unit.isMetric ? kBoardMetric : 0));
  header.resolution = unit.resolution;
  header.baseUnitInches = unit.inches;
  header.displayPerBase = 0;  // to be computed
  // DbScale may have noted a doubling or halving to be undone before saving, but this change is
  // meant to stay.
  header.pendingScale = 0;
  header.marks &= ~(kMarkScaledUp | kMarkScaledDown);
  // Converted from the values before DbScale, which has already rounded those in the header.
  for (const auto grid : {&dbView::routingGrid, &dbView::viaGrid, &dbView::visibleGridX,
                          &dbView::visibleGridY, &dbView::placementGridX, &dbView::placementGridY,
                          &dbView::detailGridX, &dbView::detailGridY})
    header.*grid = convertedGrid(before.*grid, unitBefore, unit);
  DbPut(&header);
  convertHeightProperties(heightsBefore / heightUnit());
  if (hasHistory) noteRepair();
  activeDb->saves.isConverted = hasHistory;
}
