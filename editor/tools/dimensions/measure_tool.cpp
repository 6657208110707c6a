// Measuring along a chain of points. Nothing of it reaches the board.
#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/message_format.h"

using namespace tools;

namespace {

using namespace texts::measure_tool;

// Empty until the first click. After that it holds at least two points, the fixed ones and the
// moving one at the back.
std::vector<Point> chain;  ///< the last point follows the pointer
int lastLeg = 0, total = 0;

Ghost band([] {
  for (size_t i = 1; i < chain.size(); ++i)
    DrawLineColor(chain[i - 1].x, chain[i - 1].y, chain[i].x, chain[i].y, kPaletteWhite,
                  kDrawGhost);
});

int showLengths() {
  const std::string leg = UiUnitsFromBase(lastLeg), sum = UiUnitsFromBase(total);
  const int prompt = chain.empty() ? kFromStart : total == 0 ? kNothingYet : kMeasured;
  UStatusSetPrefix(messageText(prompt, leg, sum).c_str());
  return trackPointer(kCursorIdle);
}

// The menu item is ticked whichever tool is active, but the window's grid changes for this tool
// alone. With snapping off the grid is 1 in both directions, the finest step that an int
// coordinate has.
int takeGrid() {
  checkMenuItem(cmd::kMeasureOnGrid, prefs.snapToGridMeasure);
  if (!Ui || Ui->tool != kMeasureTool) return 1;
  Ui->gridX = prefs.snapToGridMeasure ? boardHeader().visibleGridX : 1;
  Ui->gridY = prefs.snapToGridMeasure ? boardHeader().visibleGridY : 1;
  return 1;
}

// The first click enters its point twice, so the leg is 0 and the second copy is left to move. A
// click 300 away then fixes that copy, adds 300 to `total` and appends a new moving point.
// Clicking again on the same spot gives a leg of 0 and appends nothing.
void addPoint() {
  if (chain.empty()) chain.assign(2, snapped());
  chain.back() = snapped();
  lastLeg = distance(chain[chain.size() - 2], snapped());
  total = clamped(int64_t{total} + lastLeg);
  if (lastLeg != 0) chain.push_back(snapped());
}

}  // namespace

int MeasureTool(int event) {
  switch (event) {
    case IDM_INIT:
      UStatusPrompt(kPrompt);
      showLengths();
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return takeGrid();
    case IDM_MOUSE_MOVE:
      if (!chain.empty()) changeGhost(band, [] { chain.back() = snapped(); });
      return showLengths();
    case IDM_START_DRAG:
    case IDM_DRAG_INIT:
      // While another command holds the mode, the event is used up without adding a point.
      if (Mode.choice && Mode.choice != MeasureTool) return 1;
      Mode.choice = MeasureTool;
      changeGhost(band, addPoint);
      return showLengths();
    case IDM_LET_GO:
      // Hidden before the chain is cleared, because the band's drawing function reads its points
      // from there.
      band.hide();
      chain.clear();
      lastLeg = total = 0;
      Mode.choice = nullptr;
      return showLengths();
    case IDM_EXPOSE:
      return band.show(), 1;
    case IDM_RELEASE:
      return band.hide(), 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kNewMeasurement, kSeparator,
                           checkedIf(prefs.snapToGridMeasure, cmd::kMeasureOnGrid)});
    case cmd::kMeasureOnGrid:
      prefs.snapToGridMeasure = !prefs.snapToGridMeasure;
      savePreference("SNAPTO_GRID_MEASURE", prefs.snapToGridMeasure);
      return takeGrid();
    default:
      return 0;
  }
}
