// The smallest width that is drawn true, on boards of different units.
#include "editor/base/preferences.h"
#include "zibdb.h"
#include "zibdb/numbers.h"

namespace {

constexpr double kMil = 0.001;

double inches = 0;        ///< the width that was chosen
int inUnits = 0;          ///< the same on this board; prefs.minTrueWidth differs after a new choice
double unitInches = 1.0;  ///< of this board

void noteChoice() {
  inUnits = prefs.minTrueWidth;
  inches = inUnits * unitInches;
}

}  // namespace

void trueWidthFromFile(double mils) {
  inUnits = prefs.minTrueWidth;
  inches = mils * kMil;
}

double trueWidthForFile(int width) {
  return (width == inUnits ? inches : width * boardHeader().baseUnitInches) / kMil;
}

void trueWidthOnNewBoard() {
  constexpr double kRounding = 0.49999;
  if (prefs.minTrueWidth != inUnits) noteChoice();
  unitInches = boardHeader().baseUnitInches;
  prefs.minTrueWidth = inUnits = truncated(inches / unitInches + kRounding);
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
  noteChoice();
  drawSettings.minTrueWidth = prefs.minTrueWidth;
}
