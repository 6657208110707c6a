// Dragging one corner of a track, with its two segments stretching after it. The board hears of it
// when the corner is dropped.
#include <cstdlib>
#include <utility>

#include "editor/base/meanwhile.h"
#include "editor/base/octant.h"
#include "editor/base/preferences.h"
#include "editor/base/still_hand.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/router.h"
#include "editor/routing/end_vias.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::drag_mode;

constexpr int kMostShoveRetries = 2;

struct Drag {
  DbConn stored;  ///< as the board had it when the drag began
  DbConn lastGoodConn;
  std::optional<Point> pickedAt;  ///< until the corner has left its place
  int corner = 0;
  Point place;  ///< where it was taken up
  int moveStartCrn = 0;
  int shoveRetries = 0;
  bool quickMove = true;  ///< nothing but moves so far: letting go discards them
  bool isShown = false;
};
Drag drag;

bool isNearArc(const DbConn& route, int k) {
  for (int i = std::max(k - 1, 0); i <= std::min(k + 2, lastCorner(route)); ++i)
    if (isArc(route.corner[i])) return true;
  return false;
}

/// The corners of the segments at corner `k` that lie at an odd angle; `k` twice when none does.
std::pair<int, int> draggingOblique(const DbConn& route, int k) {
  const auto isOblique = [&](int i) {
    return route.corner[i].layer != 0 &&
           !isOctilinear(placeOf(route.corner[i]), placeOf(route.corner[i + 1]));
  };
  return {k - isOblique(k - 1), k + isOblique(k)};
}

void paintOblique(const DbConn& route, int k) {
  showBand(route, 0, lastCorner(route));
  if (const auto [first, last] = draggingOblique(route, k); first < last)
    stressBand(route, first, last);
}

bool manualInitDecision(const DbConn& route, int k) {
  const DbCrn& corner = route.corner[k];
  const bool laysCurves = routeStyle() == RouteStyle::Curves || isNearArc(route, k);
  if (laysCurves && !prefs.autoSeg) return true;
  if (corner.via && corner.layer == 0 && k > 0) {
    const int radius = ThruGetLevPtr(corner.via, std::max<int>((&corner)[-1].layer, 1))->left;
    if (DistPointPoint(corner.x, corner.y, pickPoint().x, pickPoint().y) <= radius) return false;
  }
  return startsAtVia() || corner.layer == 0;
}

/// Next to a pin that is off the grid, a corner that comes into line with it is put into line.
int pinSnap(int pin, int snapped, int pointer) {
  const int64_t gap = int64_t{pin} - snapped, beyond = int64_t{pointer} - snapped;
  const bool isNearer = gap > 0 ? beyond > gap / 2 : beyond < gap / 2;
  return gap != 0 && std::abs(gap) < userGrid() && isNearer ? pin : snapped;
}

Point aim() {
  const DbConn& route = drag.lastGoodConn;
  if (isStill(drag.pickedAt)) return placeOf(route.corner[drag.corner]);
  for (const int end : {0, lastCorner(route)}) {
    const DbCrn& pin = route.corner[end];
    if (std::abs(drag.corner - end) == 1 && (pin.x % userGrid() != 0 || pin.y % userGrid() != 0))
      return {pinSnap(pin.x, snappedPoint().x, pickPoint().x),
              pinSnap(pin.y, snappedPoint().y, pickPoint().y)};
  }
  return snappedPoint();
}

void show() {
  if (!std::exchange(drag.isShown, true)) showHeldWithout(0, lastCorner(heldConn()));
  paintOblique(drag.lastGoodConn, drag.corner);
}

/// False when the mode has ended: a command of the window has changed the connection meanwhile.
bool resume() {
  if (!readyForStep()) return false;
  if (!isAlike(heldConn(), drag.stored)) return dropHeld(), false;
  PrepNet(drag.stored.net);
  return true;
}

/// Both segments must stay where the map can vouch for them.
bool cornerInWindow(const DbConn& route, int k) {
  return isInRoutingArea(placeOf(route.corner[k])) && liesInRoutingArea(route, k - 1, k + 1);
}

bool findPath() {
  if (!resume()) return false;
  const ScratchConn moved;
  ConnCpy(moved.get(), &drag.lastGoodConn);
  moveTo(moved->corner[drag.corner], aim());
  const bool isInArea = cornerInWindow(*moved, drag.corner);
  const bool isGood = isInArea && wouldBeAccepted(*moved);
  if (isGood) ConnCpy(&drag.lastGoodConn, moved.get());
  show();
  USetCursor(isInArea ? kCursorCommand : kCursorCross);
  showRouteStatus(drag.lastGoodConn);
  return isGood;
}

/// The goal holds the segment after the dropped corner, or the one before it when that is gone.
void validateCrnIndexes(const DbConn& route) {
  const Point dropped = placeOf(drag.lastGoodConn.corner[drag.corner]);
  const auto segments = segmentsOf(route);
  const int at = int(std::ranges::find(segments, dropped, placeOf) - segments.begin());
  holdSegmentAt(at < lastCorner(route) ? at : std::min(drag.corner - 1, lastCorner(route) - 1));
}

/// A zoom may have taken the map away from what the drag has changed.
bool isVouchedFor(const DbConn& route) {
  const auto [first, last] = changedSpan(route, drag.stored, false);
  return liesInRoutingArea(route, first, last);
}

/// Also where one of them bends by nothing: the next pick would drop such a corner.
bool isSameTrack(const DbConn& a, const DbConn& b) {
  const ScratchConn p, q;
  ConnCpy(p.get(), &a), ConnCpy(q.get(), &b);
  ConnReduce2(p.get(), 0, keepsVia), ConnReduce2(q.get(), 0, keepsVia);
  return isAlike(*p, *q);
}

bool storeDragged() {
  const ScratchConn route;
  ConnCpy(route.get(), &drag.lastGoodConn);
  clearEndVias(*route, drag.stored);
  connReduce(route.get());
  validateCrnIndexes(*route);
  if (isSameTrack(*route, drag.stored)) return true;
  if (isVouchedFor(drag.lastGoodConn) && storeHeld(*route, true)) return true;
  UStatusSetPrefix("");
  UStatusBeep(LangStr(kNotDropped));
  return false;
}

/// For the mode that comes next. False when nothing is held any more.
bool acceptLastEdit() {
  if (!resume()) return false;
  storeDragged();
  hideBand();
  if (!readyForStep()) return false;
  validateCrnIndexes(heldConn());
  return true;
}

/// The corner stays, and a new one next to it is dragged: on the side of the oblique segment if
/// there is just one, else after it or, with `before`, before it.
void addNewCorner(bool before) {
  DbConn& route = drag.lastGoodConn;
  const DbCrn* const corner = route.corner + drag.corner;
  drag.quickMove = false;
  before = before || draggingOblique(route, drag.corner) == std::pair{drag.corner - 1, drag.corner};
  const int segment = drag.corner - before;
  if (route.corner[segment].layer == 0) {
    if (acceptLastEdit()) ManualInit();
  } else if (insertCorner(route, segment, placeOf(*corner))) {
    drag.corner = segment + 1;
    drag.place = placeOf(*corner);
  } else {
    UBeep();
  }
}

/// Where the shoving tool could not make room, the person may try another place.
void drop(bool mayRetry) {
  if (!resume()) return;
  const int retries = drag.shoveRetries;
  if (storeDragged() || !mayRetry || Ui->tool != kManualShoveTool || retries >= kMostShoveRetries)
    return dropHeld();
  holdSegmentAt(drag.moveStartCrn);
  MoveInit(1);
  drag.shoveRetries = retries + 1;
  drag.pickedAt.reset();
}

void showPopup() {
  showRoutePopup({cmd::kFinish,
                  cmd::kUnrouteSegment,
                  cmd::kUnrouteTrack,
                  cmd::kUnrouteNet,
                  cmd::kAddCornerAfter,
                  0,
                  cmd::kEditSegment,
                  cmd::kAddCornerBefore,
                  cmd::kChangeWidth,
                  cmd::kAddVia,
                  cmd::kAddFreeVia,
                  cmd::kAddTestPoint,
                  cmd::kLock,
                  cmd::kUnlock,
                  cmd::kBend,
                  0,
                  cmd::kMinimiseConnections,
                  cmd::kSnapToGrid,
                  0,
                  cmd::kAngles135,
                  cmd::kAngles90,
                  cmd::kAnyAngle,
                  cmd::kCurves});
}

int moveChoice(int command) {
  switch (command) {
    case IDM_POINTER_LEFT:
      moveTo(drag.lastGoodConn.corner[drag.corner], drag.place);
      drag.pickedAt = pickPoint();
      [[fallthrough]];
    case IDM_MOUSE_MOVE:
      findPath();
      return 1;
    case IDM_START_DRAG:
    case IDM_MOUSE_DRAG:
      return refuseDragBox();
    case cmd::kFinish: {
      const Meanwhile<int> strictly(prefs.allowDrcErrors, 0);
      findPath() ? drop(true) : UBeep();
      return 1;
    }
    case IDM_LET_GO:
      drag.quickMove ? dropHeld() : drop(false);
      return 1;
    case IDM_SYNC:
      if (!drag.quickMove) drop(false);
      return 1;
    case cmd::kUndo:
      return undoInMode();
    case IDM_RELEASE:
      hideBand();
      drag.isShown = false;
      return 1;
    case IDM_EXPOSE:
      drag.isShown = false;
      if (resume()) show();
      return 1;
    case IDM_CONTEXT_MENU:
      showPopup();
      return 1;
    case cmd::kUnrouteSegment:
    case cmd::kDelete:
    case cmd::kFirstLayer:
      if (acceptLastEdit()) ManualInit();
      return 1;
    case cmd::kNewItem:
    case cmd::kAddCornerAfter:
    case cmd::kExchangeEnds:
    case cmd::kAddCornerBefore:
      addNewCorner(command == cmd::kExchangeEnds || command == cmd::kAddCornerBefore);
      return 1;
    case cmd::kAngles135:
    case cmd::kAngles90:
      styleCommand(command);
      [[fallthrough]];
    case cmd::kEditSegment:
      if (acceptLastEdit()) SplitInit(1);
      return 1;
    case cmd::kCurves:
      moveChoice(IDM_LET_GO);
      return 0;
    case cmd::kLock:
    case cmd::kUnlock:
      acceptLastEdit();
      Mode = {};
      return 0;
    default:
      if (isRoutingClick(command)) return findPath(), drop(true), 1;
      if (layerOfCommand(command) == 0) return 0;
      if (acceptLastEdit()) SplitInit(1);
      UiRouteCommand(command);
      return 1;
  }
}

}  // namespace

void MoveInit(int decide) {
  if (!readyForStep()) return;
  const int k = MzGoal.crn1Index;
  if (k < 0 || k >= lastCorner(heldConn())) return dropHeld();
  if (!decide || manualInitDecision(heldConn(), k)) return ManualInit();
  const bool leavesMap = !isInRoutingArea(placeOf(heldConn().corner[k + 1]));
  if (leavesMap || (routeStyle() != RouteStyle::AnyAngle && prefs.autoSeg)) return SplitInit(1);

  DbConn& route = drag.lastGoodConn;
  ConnGet(MzGoal.connIndex, &drag.stored);
  ConnCpy(&route, &drag.stored);
  const bool makesCorner = (!MzGoal.pickFlag || k == 0) && route.corner[k].layer != 0;
  if (makesCorner && !insertCorner(route, k, placeOf(route.corner[k]))) return UBeep(), dropHeld();
  drag.corner = k + makesCorner;
  drag.place = placeOf(route.corner[drag.corner]);
  drag.moveStartCrn = k;
  drag.pickedAt = pickPoint();
  drag.shoveRetries = 0;
  drag.quickMove = true;
  drag.isShown = false;
  PrepNet(route.net);
  takeSnapStep(route.corner[drag.corner].via != 0);
  show();
  Mode = {moveChoice, nullptr};
}
