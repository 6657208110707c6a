// Dragging one corner of a track, with its two segments stretching after it. The board hears of it
// when the corner is dropped.
#include <cstdlib>

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/router/conn_edit.h"
#include "editor/router/maze/costs.h"
#include "editor/routing/end_vias.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

enum Text { kNotDropped = 53402 };

struct Drag {
  DbConn lastGoodConn;
  int corner = 0;
  bool quickMove = true;  ///< nothing but moves so far: letting go discards them
  bool isShown = false;
};
Drag drag;

bool isNearArc(const DbConn& route, int k) {
  for (int i = std::max(k - 1, 0); i <= std::min(k + 2, lastCorner(route)); ++i)
    if (isArc(route.corner[i])) return true;
  return false;
}

bool isOblique(const DbCrn& a, const DbCrn& b) {
  const int64_t dx = std::abs(int64_t{b.x} - a.x), dy = std::abs(int64_t{b.y} - a.y);
  return a.layer != 0 && dx != 0 && dy != 0 && dx != dy;
}

bool manualInitDecision(const DbConn& route, int k) {
  const DbCrn& corner = route.corner[k];
  if (routeStyle() == RouteStyle::Curves || isNearArc(route, k)) return true;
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
  showBand(drag.lastGoodConn, 0, lastCorner(drag.lastGoodConn));
}

/// Both segments must stay where the map can vouch for them.
bool findPath() {
  if (!readyForStep()) return false;
  const ScratchConn moved;
  ConnCpy(moved.get(), &drag.lastGoodConn);
  DbCrn* const corner = moved->corner + drag.corner;
  moveTo(*corner, aim());
  const bool isInArea = isInRoutingArea(placeOf(*corner)) &&
                        (corner[-1].layer == 0 || isInRoutingArea(placeOf(corner[-1]))) &&
                        (corner->layer == 0 || isInRoutingArea(placeOf(corner[1])));
  const bool isGood = isInArea && wouldBeAccepted(*moved);
  if (isGood) ConnCpy(&drag.lastGoodConn, moved.get());
  show();
  USetCursor(isInArea ? kCursorCommand : kCursorCross);
  UiUpdateStatus();
  return isGood;
}

/// The goal holds the dropped corner afterwards. False when nothing is held any more.
bool acceptLastEdit() {
  if (!readyForStep()) return false;
  const ScratchConn route;
  ConnCpy(route.get(), &drag.lastGoodConn);
  const Point dropped = placeOf(route->corner[drag.corner]);
  clearEndVias(*route);
  connReduce(route.get());
  const auto holdDropped = [&](const DbConn& in) {
    const auto segments = segmentsOf(in);
    const int at = int(std::ranges::find(segments, dropped, placeOf) - segments.begin());
    holdSegmentAt(at < lastCorner(in) ? at : std::min(drag.corner - 1, lastCorner(in) - 1));
  };
  holdDropped(*route);
  if (!storeHeld(*route, true)) {
    UStatusSetPrefix("");
    UStatusBeep(LangStr(kNotDropped));
  }
  if (!readyForStep()) return false;
  holdDropped(heldConn());
  return true;
}

/// The corner stays, and a new one next to it is dragged: on the side of the oblique segment if
/// there is just one, else after it or, with `before`, before it.
void addNewCorner(bool before) {
  DbConn& route = drag.lastGoodConn;
  const DbCrn* const corner = route.corner + drag.corner;
  drag.quickMove = false;
  before = before || (isOblique(corner[-1], corner[0]) && !isOblique(corner[0], corner[1]));
  const int segment = drag.corner - before;
  if (route.corner[segment].layer == 0) {
    if (acceptLastEdit()) ManualInit();
  } else if (insertCorner(route, segment, placeOf(*corner))) {
    drag.corner = segment + 1;
  } else {
    UBeep();
  }
}

void drop() {
  acceptLastEdit();
  dropHeld();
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
    case IDM_MOUSE_MOVE:
      findPath();
      return 1;
    case IDM_START_DRAG:
    case IDM_MOUSE_DRAG:
      return refuseDragBox();
    case cmd::kFinish: {
      const Meanwhile<int> strictly(prefs.allowDrcErrors, 0);
      findPath() ? drop() : UBeep();
      return 1;
    }
    case IDM_LET_GO:
      drag.quickMove ? dropHeld() : drop();
      return 1;
    case cmd::kUndo:
      dropHeld();
      return 1;
    case IDM_RELEASE:
      hideBand();
      drag.isShown = false;
      return 1;
    case IDM_EXPOSE:
      drag.isShown = false;
      if (readyForStep()) show();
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
      if (isRoutingClick(command)) return findPath(), drop(), 1;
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
  ConnGet(MzGoal.connIndex, &route);
  const bool makesCorner = (!MzGoal.pickFlag || k == 0) && route.corner[k].layer != 0;
  if (makesCorner && !insertCorner(route, k, placeOf(route.corner[k]))) return UBeep(), dropHeld();
  drag.corner = k + makesCorner;
  drag.quickMove = true;
  drag.isShown = false;
  PrepNet(route.net);
  takeSnapStep(route.corner[drag.corner].via != 0);
  show();
  Mode = {moveChoice, nullptr};
}
