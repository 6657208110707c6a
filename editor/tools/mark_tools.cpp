// The tools that put one mark somewhere: the drill chart, the datum, and in a library the origin
// and the insertion point of the footprint.
#include <cstring>

#include "editor/dialogs/forms/form.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/session.h"
#include "messages/base.h"
#include "messages/tools.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/datum.h"
#include "zibdb/forget_undo.h"

using namespace tools;

namespace {

using namespace texts::mark_tools;

// What both mark tools do with events they have no use for themselves.
int markCommand(int event) {
  switch (event) {
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorCommand);
    case IDM_END_DRAG:
    case IDM_EXTEND:
      return refuse(texts::shared::kNoUseHere), 1;
    case IDM_LET_GO: {
      // Taken out as it is read, so the tool to return to serves once. A former mark tool does not
      // count, as returning to it would not leave marking. Then the pin tool follows in a library
      // and the component tool on a board.
      const int former = std::exchange(toolBeforeMark, 0);
      const bool isUsable = former != kNoTool && former != kDatumTool && former != kDrillChartTool;
      return UiGraphCommand(isUsable ? former : inLibrary() ? kPinTool : kComponentTool), 1;
    }
    default:
      return event == IDM_RELEASE;
  }
}

// ---------------------------------------------------------------- drill chart

template <class Change>
int changeChart(Change change) {
  // The header counts as modified only if `change` altered some byte of it, so placing the chart
  // where it already is does not mark the board as changed. The update and the repaint happen
  // either way.
  const BusyCursor busy;
  changeHeader([&](dbView& header) {
    const dbView before = header;
    change(header);
    if (std::memcmp(&header, &before, sizeof header) != 0) header.modified = 1;
  });
  GeoDrdUpdate();
  ViewRepaintAll();
  return 1;
}

/// `complaint`: it is no length; the next message: it is not above 0.
int typedSize(const dialogs::Form& form, int field, int complaint, int before) {
  // Text that is no length yields the old size. If that is above 0, the second check stays quiet
  // and the field is refused with one message, not two.
  const int size = form.length(field, complaint).value_or(before);
  if (size <= 0) dialogs::refuse(field, complaint + 1);
  return size;
}

// Both sizes are read in the callback of the form and reach the header only once the form is
// accepted. Giving up returns 1 as well, since the command has been dealt with.
int editChartSettings() {
  dialogs::Form form(kChartTitle);
  form.lengthEdit(kSymbolSize, boardHeader().drillSymbolSize);
  form.lengthEdit(kLineWidth, boardHeader().drillSymbolLineWidth);
  int symbol = 0, line = 0;
  const bool accepted = form.run([&] {
    symbol = typedSize(form, kSymbolSize, kBadSymbolSize, boardHeader().drillSymbolSize);
    line = typedSize(form, kLineWidth, kBadLineWidth, boardHeader().drillSymbolLineWidth);
  });
  return !accepted || changeChart([=](dbView& header) {
    header.drillSymbolSize = symbol, header.drillSymbolLineWidth = line;
  });
}

// ---------------------------------------------------------------- datum

bool setsInsertionPoint = false;

// The least common multiple of the grids that are set. Routing 10, placement 25 and detail 4 give
// 50 and then 100. Unset grids are skipped. The result is at least 1, so that datumSetBoard can
// divide by it, and should the multiple leave the positive range, the routing grid alone is used.
int commonGrid() {
  const dbView& header = boardHeader();
  const int routing = std::max(int{header.routingGrid}, 1);
  int grid = routing;
  for (const int other : {header.placementGridX, header.detailGridX})
    if (other > 0 && grid > 0) grid = BaseLCM(grid, other);
  return grid > 0 ? grid : routing;
}

/// The board shifts so that the datum lies on all its grids. That cannot be undone.
int datumSetBoard(Point datum) {
  const int grid = commonGrid();
  const Point rest{datum.x % grid, datum.y % grid};
  // Leaves before anything is touched, so setting the same datum on the grid again does not cost
  // the undo history.
  if (rest == Point{} && datum == Point{boardHeader().datumX, boardHeader().datumY}) return 1;
  setDatum(datum.x, datum.y);
  // The remainder has the sign of the datum. With a grid of 100, 1234 leaves 34 and the shift is
  // -34, which brings it to 1200. For -134 the remainder is -34, above the datum, so a whole grid
  // is added and the shift is 134, which brings it to 0. Both axes share the lift, and a whole
  // grid more keeps either of them on the grid.
  const int lift = datum.x < rest.x || datum.y < rest.y ? grid : 0;
  if (rest != Point{}) DbScale(1.0, lift - rest.x, lift - rest.y);
  changeHeader([](dbView& header) { header.modified = 1; });
  GeoFillsFreeAll();
  if (Ui->kind == kRouteWindow) UrObjInvalidate();
  forgetUndo();
  UMenuSetState(cmd::kUndo, kMenuGreyed);
  WinRedraw(0);
  return 1;
}

// Needs an open edit, into which the obstacles and texts go. The pads and the insertion point
// change only in `footprint`, which the caller has to put into the edit afterwards.
void shiftFootprint(DbSym& footprint, Point way) {
  const ScratchObs obstacle;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    ObsGet(id, obstacle.get());
    ObsRotate(obstacle.get(), way.x, way.y, 0);
    AltPut(kKindObstacle, id, 0, obstacle.get());
  }
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    DbText text;
    TextGet(id, &text);
    TextRotate(&text, way.x, way.y, 0);
    AltPut(kKindText, id, 0, &text);
  }
  // Pads are numbered from 1, so the span starts at the second element.
  for (DbSymPad& pad : std::span(footprint.pad + 1, footprint.padCount))
    pad.x += way.x, pad.y += way.y;
  footprint.insertX += way.x, footprint.insertY += way.y;
  // The centre of the view moves along, so the footprint keeps its place on the screen.
  changeHeader([=](dbView& header) { header.viewCentreX += way.x, header.viewCentreY += way.y; });
}

int datumSetSymOrigin(bool atPadCentre) {
  if (!hasFootprintToEdit()) return 1;
  const DbComp component = *CompGetPtr(1);
  const ScratchSym footprint;
  SymGet(component.footprint, footprint.get());
  // The pointer is in board coordinates but the footprint's points are in its own frame, so the
  // place is converted through component 1.
  const Point here = toFrame(snapped(), 1);
  openEdit();
  // The pad centre goes before the insertion mode. Without either, the origin itself moves, which
  // means shifting the contents the opposite way: a click at (200, 50) moves everything by (-200,
  // -50).
  if (atPadCentre)
    symPadCenter(&footprint->insertX, &footprint->insertY, footprint.get());
  else if (setsInsertionPoint)
    footprint->insertX = here.x, footprint->insertY = here.y;
  else
    shiftFootprint(*footprint, {-here.x, -here.y});
  AltPut(kKindFootprint, component.footprint, 0, footprint.get());
  AltPut(kKindComponent, 1, 0, &component);
  commitToolEdit();
  return 1;
}

}  // namespace

// The middle of the box around the pad places, not their average: pads at x 0, 0 and 100 give 50.
// A footprint without pads leaves both results untouched, so the caller must have set them before.
void symPadCenter(int* x, int* y, const DbSym* footprint) {
  Extents box;
  for (const DbSymPad& pad : std::span(footprint->pad + 1, footprint->padCount))
    box.add({pad.x, pad.y});
  if (!isEmpty(box)) *x = middle(box.xMin, box.xMax), *y = middle(box.yMin, box.yMax);
}

int DrillChartTool(int event) {
  switch (event) {
    case IDM_INIT:
      UStatusPrompt(kChartPrompt);
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return useDetailGrid(), 1;
    case IDM_SELECT:
    case IDM_DEFAULT:
    case cmd::kNewItem:
      return changeChart([](dbView& header) {
        header.drillChartX = Ui->snappedX, header.drillChartY = Ui->snappedY;
      });
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kDrillChartSettings});
    case cmd::kDrillChartSettings:
      return editChartSettings();
    default:
      return markCommand(event);
  }
}

int DatumTool(int event) {
  switch (event) {
    case IDM_INIT:
      UStatusPrompt(inLibrary() ? kOriginPrompt : kDatumPrompt);
      // Picking the tool anew goes back to setting the origin, whatever was chosen the last time.
      setsInsertionPoint = false;
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return usePlacementGrid(), 1;
    case IDM_SELECT:
    case IDM_DEFAULT:
    case cmd::kNewItem:
      return inLibrary() ? datumSetSymOrigin(false) : datumSetBoard(snapped());
    case IDM_CONTEXT_MENU:
      if (!inLibrary() || !hasFootprintToEdit()) return showToolMenu({});
      return showToolMenu({kDatumTool, cmd::kPlaceInsertionPoint, cmd::kInsertionAtPadCentre});
    case cmd::kPlaceInsertionPoint:
      if (inLibrary()) UStatusPrompt(kInsertionPrompt);
      return setsInsertionPoint = true, 1;
    case cmd::kInsertionAtPadCentre:
      return inLibrary() ? datumSetSymOrigin(true) : 1;
    case cmd::kDelete:
      // The datum of a board goes back to Point{}. It leaves no remainder on the grid, so the
      // board does not shift.
      return inLibrary() ? (refuse(kOriginStays), 1) : datumSetBoard({});
    default:
      return markCommand(event);
  }
}
