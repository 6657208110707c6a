// Routes a part of the board with the passes of the interactive strategy: what lies in a box, in
// the window, or at a component. The connections that are left out are marked in the display list.
#include <algorithm>
#include <utility>

#include "editor/base/host.h"
#include "editor/base/lookups.h"
#include "editor/base/meanwhile.h"
#include "editor/edits/pour_fills.h"
#include "editor/router/commands/run.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/exact_distances.h"
#include "zibdb/scratch.h"

namespace {

using texts::router::kTextClickComponent;
using texts::router::kTextNoComponent;
using texts::router::kTextOutOfReach;

/// Leaves out all connections but those for which that holds. How many are left in.
template <class Chosen>
int selectConnections(Chosen isChosen) {
  // Marks every entry as left out before looking at any connection, so marks from an earlier
  // selection cannot survive. The loop then only clears the flag on the chosen ones, and a result
  // of 0 means the whole list is left out.
  UrObjConnFlagsSet(kEntryUnselected);
  int count = 0;
  for (const int entry : UrObjConnections()) {
    if (!isChosen(*ConnGetPtr(UrObj(entry).id))) continue;
    UrObjFlagsClear(entry, kEntryUnselected);
    ++count;
  }
  return count;
}

/// Whether an unrouted segment of it meets the box.
bool connInRectangle(const DbConn& connection, const Extents& box) {
  // Integer division turns coordinates into grid steps: with a grid of 25, x = 110 becomes step 4.
  // Box and corners go through the same conversion, so the clipping compares like with like.
  const auto inSteps = [](Point p) { return Cell{p.x / UrState.grid, p.y / UrState.grid}; };
  const CellBox steps{inSteps({box.xMin, box.yMin}), inSteps({box.xMax, box.yMax})};
  return std::ranges::any_of(segmentsOf(connection), [&](const DbCrn& corner) {
    // A segment has no end of its own. It is read from the next corner in memory, so the last
    // corner of a connection must never be taken as the start of one.
    Cell from = inSteps(placeOf(corner)), to = inSteps(placeOf((&corner)[1]));
    return corner.layer == 0 && mzClipSeg(from, to, steps);
  });
}

/// Those that end in the dragged box; when there are none, those that cross it.
bool selectArea() {
  Extents box;
  // Takes the press and release points as they are and lets the box sort out its limits, as a drag
  // may run in any direction.
  box.add({Ui->pressX, Ui->pressY});
  box.add({Ui->releaseX, Ui->releaseY});
  if (Ui->dragBoxShown) DragBoxToggle();
  const auto crosses = [&](const DbConn& connection) { return connInRectangle(connection, box); };
  const auto endsIn = [&](const DbConn& connection) {
    // An end inside the box is not enough. If the unrouted segments of that connection all lie
    // elsewhere, there is nothing to route here and it stays out.
    return crosses(connection) && (isInside(placeOf(cornersOf(connection).front()), box) ||
                                   isInside(placeOf(cornersOf(connection).back()), box));
  };
  int count = selectConnections(endsIn);
  // The second selection marks the whole list afresh, so nothing of the first try lingers. With no
  // ends in the box but three connections passing through it, the count becomes 3.
  if (count == 0) count = selectConnections(crosses);
  OutFormat("selectArea: %d connections selected", count);
  if (count == 0) {
    // With nothing chosen the whole list is still marked as left out. The marks are lifted, or the
    // display would keep showing every connection as excluded.
    UrObjConnFlagsClear(kEntryUnselected);
    UBeep();
    return false;
  }
  MzGoal.routeMode = kModeSelection;
  // pickComponent() stores its component here; 0 says that this selection belongs to none.
  MzGoal.areaState = 0;
  return true;
}

/// That of the nearest pad on the whole board, one on the current layer first.
int componentAtPointer() {
  const Point pointer{Ui->mouseX, Ui->mouseY};
  const int reach = std::max(pickRadius(), UrState.grid);
  // Pairs compare their first member first, and false is less than true. A pad on the current
  // layer at 40 therefore beats one on another layer at 5. At equal rank the pad found first
  // stays.
  std::pair least{true, double(reach)};  // on another layer, and how far
  int component = 0;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& record = *CompGetPtr(id);
    const bool isNear = isInside(pointer, grown(boxOf(record), reach));
    // A component whose grown box misses the pointer gets a pad count of 0, which skips the costly
    // distance work for it.
    for (int pin = isNear ? padCountOf(record) : 0; pin > 0; --pin) {
      for (const int layer : routingLayers) {
        const auto copper = Figure::pad(id, pin, layer);
        if (!copper) continue;
        const double away = gap(Figure::disc(pointer), *copper);
        const std::pair found{layer != Ui->layer, away};
        // The distance needs its own test: a pad on the current layer but far beyond reach, say
        // {false, 900}, would still compare as less than the starting pair.
        if (away < reach && found < least) least = found, component = id;
      }
    }
  }
  return component;
}

/// Whether all that is left to route of it lies outside the router's window.
bool isOutOfReach(int component) {
  bool isAnyLeft = false;
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id)) {
    // Connections with nothing left to do have no say. One that is left and meets the window
    // settles the answer at once, and a component with nothing left at all yields false, so it is
    // not refused as out of reach.
    if (!isLeft(id)) continue;
    if (connInRectangle(*ConnGetPtr(id), UrState.innerBox)) return false;
    isAnyLeft = true;
  }
  return isAnyLeft;
}

/// All its tracks, also those outside the router's window.
void unrouteComponent(int component) {
  const dbView& board = boardHeader();
  const Meanwhile<CursorState> wholeBoard(*Ui, *Ui);
  // unrutArea() is called as if a box had been dragged over the whole board: the box counts as
  // shown and its corners are set to the limits of the board.
  const Meanwhile<bool> hasBox(Ui->dragBoxShown, true);
  Ui->pressX = board.xMin, Ui->pressY = board.yMin;
  Ui->releaseX = board.xMax, Ui->releaseY = board.yMax;
  EditLevel level;
  const ScratchConn connection;
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id)) {
    // Works on a scratch copy. It is written back only when unrutArea() reports a change, so
    // untouched connections cause no edit.
    ConnGet(id, connection.get());
    if (unrutArea(cmd::kUnrouteSegment, connection.get()))
      AltPut(kKindConnection, id, UrObjFindConn(id), connection.get());
  }
  // The pretended box is switched off before the edit is shown, as nobody has dragged one.
  Ui->dragBoxShown = false;
  MapAltShadow(1);
  MapAlt(0);
  host::showEdit();
  host::tellOtherWindows();
  AltInvalidatePours(1);
  // Kept only after the last connection and the pours are dealt with, so that all of it belongs to
  // one edit level.
  level.keep();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}

void endPick() {
  // Mode is emptied first because giveWindowBack() brings back the earlier tool; clearing
  // afterwards could wipe that out.
  Mode = {};
  giveWindowBack();
}

void pickComponent() {
  // Without a valid display list the result is 0, the same as a click on empty board. Mode is left
  // alone in both cases, so the person can click again.
  const int component = UrObjValidate(0) ? componentAtPointer() : 0;
  if (component == 0) return UStatusBeep(LangStr(kTextNoComponent));
  // Only routing is bound to the window. Unrouting covers the whole board and skips this test.
  if (compRouteStep == kRouteComponent && isOutOfReach(component))
    return UStatusBeep(LangStr(kTextOutOfReach));
  DbComp record = *CompGetPtr(component);
  if (record.flags & kCompNotSelectable) {
    record.flags &= ~kCompNotSelectable;
    CompPut(component, &record);
  }
  // Sets the step to done on either path and tests the value it had before.
  if (std::exchange(compRouteStep, kComponentDone) == kUnrouteComponent) {
    unrouteComponent(component);
    endPick();
    return sendToFrame(cmd::kRedraw);
  }
  // One end at the component is enough. The count is not needed, since routeStart() decides
  // whether a run begins.
  selectConnections([&](const DbConn& connection) {
    return connection.fromComp == component || connection.toComp == component;
  });
  MzGoal.routeMode = kModeSelection;
  MzGoal.areaState = component;
  // A run that has started has put its own handlers into Mode, so the pick is ended here only when
  // none did.
  if (!routeStart()) endPick();
}

int areaChoice(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorArrow);
      UiUpdateStatus();
      return 1;
    case IDM_SELECT:
      pickComponent();
      return 1;
    case IDM_LET_GO:
      endPick();
      return 1;
    default:
      return 0;
  }
}

// Lifts the marks of an earlier area or component first; otherwise its exclusions would carry over
// into the routing of the whole window.
void routeWindow() {
  UrObjConnFlagsClear(kEntryUnselected);
  MzGoal.routeMode = kModeWindow;
  UMenuSetState(cmd::kRepeatPass, kMenuEnabled);
  routeStart();
}

}  // namespace

int routeAreaCommand(int command) {
  // Returns 1 even when nothing can be routed: the command counts as dealt with and is not passed
  // on.
  if (!UrObjValidate(0) || !UrObjValid) return 1;
  if (command == cmd::kRouteComponent) {
    USetCursor(kCursorArrow);
    // This only arms the click. The work happens in pickComponent() when IDM_SELECT arrives
    // through areaChoice().
    Mode = {.choice = areaChoice, .prompt = kTextClickComponent};
    UStatusTextHold(LangStr(kTextClickComponent));
  } else if (command == cmd::kRepeatPass) {
    MzGoal.routeMode = kModeWindow;
    routeRestartPass();
  } else if (command != IDM_END_DRAG && !Ui->dragBoxShown) {
    routeWindow();
  } else if (selectArea() && !routeStart()) {
    // A run lifts the marks itself when it ends. If none started, that has to happen here.
    UrObjConnFlagsClear(kEntryUnselected);
  }
  return 1;
}
