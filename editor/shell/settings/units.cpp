/*
 * Changes the unit in which a board is stored, and writes lengths as text in the unit shown.
 * convertBoard backs the board up, lets convert scale the records, then has showConverted bring
 * fills, menus and windows up to date. ConvertToEnglish and ConvertToMetric run the middle step
 * alone, so backup and display are left to their caller.
 */
#include "editor/shell/settings/units.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <numeric>

#include "editor/base/preferences.h"
#include "editor/output/output.h"
#include "editor/placer/placer.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/normal_grid.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/forget_undo.h"
#include "zibdb/lengths.h"

namespace {

using namespace texts::unit_dialogs;

/// The base units of inches or of metres, by Workspace.
struct UnitSystem {
  bool isMetric;
  double coarsest;   ///< inches
  int divisor;       ///< the header's, for the coarsest
  int fineness[3];   ///< how many base units make one of the coarsest
  int finerFrom[2];  ///< divisors at which the second and the third class begin
};
constexpr UnitSystem kEnglish = {false, 1.0 / 60000, 60, {1, 8, 16}, {240, 960}};
constexpr UnitSystem kMetric = {true, 1.0 / 25400, 1, {1, 10, 100}, {10, 100}};

bool isMetricBoard(const dbView& header) { return header.flags & kBoardMetric; }

// `workspace` indexes the fineness table unchecked, so it must be 0 to 2. A board that already has
// the unit returns early and keeps its undo steps.
int convert(const UnitSystem& system, int workspace) {
  const int fineness = system.fineness[workspace];
  const BoardUnit unit{system.coarsest / fineness, system.divisor * fineness, system.isMetric};
  if (isSameUnit(unitOf(boardHeader()), unit)) return 1;
  trueWidthAfterScaling();  // DbScale notes one scale at a time
  convertToUnit(unit);
  changeHeader([](dbView& header) { header.modified = 1; });
  trueWidthOnNewBoard();
  forgetUndo();
  return 1;
}

void showConverted() {
  DbCalcMinMax();
  DbRepair();
  UBroadcastCommand(IDM_GRID_CHANGED);
  PlTreeClose();
  GeoFillsFreeAll();
  UMenuSetState(cmd::kUndo, kMenuGreyed);
  const dbView header = boardHeader();
  if (UiView)
    ZoomToKeepCursor(header.viewCentreX, header.viewCentreY, header.viewWidth, header.viewHeight);
  GeoDrdUpdate();
  WinRedrawAll();
}

}  // namespace

int WorkspaceClass() {
  const dbView header = boardHeader();
  const UnitSystem& system = isMetricBoard(header) ? kMetric : kEnglish;
  // Each threshold reached adds one: in inches, 60 * 8 = 480 passes 240 but not 960, which gives
  // class 1.
  return (header.resolution >= system.finerFrom[0]) + (header.resolution >= system.finerFrom[1]);
}

int ConvertToEnglish(int, int workspace) { return convert(kEnglish, workspace); }

int ConvertToMetric(int, int workspace) { return convert(kMetric, workspace); }

int convertBoard(bool toMetric, int workspace) {
  const WaitCursor wait;
  const NormalGrid grid;
  if (!DbBackup()) {
    UMessage(LangStr(kNotBackedUp));
    return 0;
  }
  convert(toMetric ? kMetric : kEnglish, workspace);
  showConverted();
  return 1;
}

void FormatGridValue(int value, char* text) {
  constexpr int kParts = 12;
  constexpr int kBaseUnits = 6;
  const dbView header = boardHeader();
  if (header.displayUnit == kBaseUnits) {
    std::sprintf(text, "%d", value);
    return;
  }
  const double shown = value * header.displayPerBase;
  int whole = static_cast<int>(shown);
  // Rounds to the nearest twelfth: 8.3333 leaves 0.3333 * 12 + 0.4999 = 4.4999, so 4 parts,
  // printed as "8 1/3". From 7.99 come 12 parts, which carry into the whole below.
  int parts = static_cast<int>((shown - whole) * kParts + 0.4999);
  if (parts >= kParts) {
    ++whole;
    parts = 0;
  }
  // What the fraction misses, in base units. Beyond a quarter of one the fraction would misstate
  // the value, so the text comes from UiUnitsFromBase; negative values go there too, because the
  // casts above cut towards zero.
  const double rest = value - (whole + static_cast<double>(parts) / kParts) / header.displayPerBase;
  if (value < 0 || std::fabs(rest) > 0.25 || isMetricBoard(header)) {
    std::strcpy(text, UiUnitsFromBase(value));
  } else if (parts == 0) {
    std::sprintf(text, "%d", whole);
  } else {
    const int common = std::gcd(parts, kParts);
    std::sprintf(text, "%d %d/%d", whole, parts / common, kParts / common);
  }
}
