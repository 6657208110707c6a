// The smallest width that is drawn true, on boards of different units.
#include "editor/base/preferences.h"
#include "zibdb.h"

namespace {

constexpr double kFileUnit = 0.001;
double unitInches = kFileUnit;  ///< in which prefs.minTrueWidth is given now

}  // namespace

void trueWidthFromFile() { unitInches = kFileUnit; }

void trueWidthOnNewBoard() {
  constexpr double kRounding = 0.49999;
  const dbView header = boardHeader();
  prefs.minTrueWidth =
      static_cast<int>(prefs.minTrueWidth * unitInches / header.baseUnitInches + kRounding);
  unitInches = header.baseUnitInches;
  drawSettings.minTrueWidth = prefs.minTrueWidth;
}

void trueWidthAfterScaling() {
  constexpr int kLargestFactor = 10;
  dbView header = boardHeader();
  const int marks = header.marks & (kMarkScaledUp | kMarkScaledDown);
  if (!marks) return;
  const int factor = header.pendingScale;
  if (factor >= 1 && factor <= kLargestFactor) {
    if (marks == kMarkScaledUp) prefs.minTrueWidth *= factor;
    if (marks == kMarkScaledDown) prefs.minTrueWidth /= factor;
  }
  header.pendingScale = 0;
  header.marks &= ~marks;
  DbPut(&header);
  unitInches = header.baseUnitInches;
  drawSettings.minTrueWidth = prefs.minTrueWidth;
}
