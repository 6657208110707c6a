// The last resort of a shove, on boards that allow it: a small component moves one placement step,
// its pads pushing for themselves and dragging their tracks along.
#include "editor/placer/room/obstacle_tree.h"
#include "editor/router/shove/push.h"
#include "zibdb/scratch.h"

namespace {

// A component with more pads than this stays where it is: a pad can cost two pushes on each
// routing layer, and each of those may push on in its turn.
constexpr int kMostPads = 20;

struct PushedPin {
  int number;
  int index;    ///< in the display list
  // Measured as x in the sweep's view times its direction, so that a smaller value is nearer to
  // the pusher whichever way it goes. With a direction of -1, pads at 100 and 300 get -100 and
  // -300, and the one at 300 comes first.
  int advance;  ///< how far it lies in the direction of the push
};

// The components at both ends of the goal are left out, because the path being cleared has to end
// on their pads.
bool mayBePushed(int id, const DbComp& component) {
  const DbConn& goal = latestConn(MzGoal.connIndex);
  return !(component.flags & (kCompLocked | kCompFixed)) && id != goal.fromComp &&
         id != goal.toComp && SymPads(component.footprint) <= kMostPads;
}

/// The nearest to the pusher first; empty when some lie outside the window.
std::vector<PushedPin> pinsInOrder(int id, const DbComp& component, const Sweep& sweep) {
  std::vector<PushedPin> pins;
  for (int number = 1; number <= SymPads(component.footprint); ++number) {
    DbSymPad pad;
    SymGetPad(&component, number, &pad);
    const int index = UrObjFindPad(id, number);
    if (index == 0) return {};
    pins.push_back({number, index, sweep.plane.flip(Point{pad.x, pad.y}).x * sweep.dir});
  }
  std::ranges::stable_sort(pins, {}, &PushedPin::advance);
  return pins;
}

/// For whom a pad pushes: one of its own connections, whose net is then not in its way.
int spokesmanOf(int id, int pin) {
  const int index = UrObjFindConn(ConnFind(id, pin, 0));
  return index != 0 ? index : MzGoal.objIndex;
}

bool pushForPad(Shove& shove, const Sweep& cause, int id, int pin) {
  const ObjClass kind = FrViaIsFreeVia(id, kFreeViaOrTestPoint) ? kViaClass : kPadClass;
  for (const int layer : routingLayers) {
    DbSymPad pad;
    PadRect rect;
    CompPadLoc(id, pin, layer, &pad, &rect);
    if (rect.shape == kShapeNone) continue;
    if (rect.angle != 0) return false;

    const Plane plane{layer, cause.plane.transposed};
    const Extents box = plane.flip(Extents{rect.xMin, rect.yMin, rect.xMax, rect.yMax});
    // The first sweep runs half the shorter side behind the front and reaches as far as the front.
    // For a box 60 wide and 100 high it starts 30 back, covers the middle 40 and reaches 30, which
    // suits a pad with round ends. Square corners stick out of that, so they need a second sweep
    // along the front edge itself, without reach.
    const int radius = std::min(box.xMax - box.xMin, box.yMax - box.yMin) / 2;
    const int front = cause.dir > 0 ? box.xMax : box.xMin;
    const auto push = [&](int inset) {
      return MzPush(shove, {plane, front - cause.dir * inset, box.yMin + inset, box.yMax - inset,
                            inset, cause.dir, kind, spokesmanOf(id, pin)}) == 0;
    };
    const bool hasCorners = rect.shape == kShapeSquare || rect.shape == kShapeRectangle;
    if (!push(radius) || (hasCorners && !push(0))) return false;
  }
  return true;
}

/// Lengthens the start of a connection by `way`.
bool dragStart(DbConn& route, int index, Point way) {
  const Point from = placeOf(route.corner[0]), to = moved(from, way);
  const DbCrn start = route.corner[0];
  // An unrouted start has no copper to check and just moves. Otherwise the new place goes in ahead
  // of the old one, joined to it by a straight piece.
  if (start.layer == 0) {
    moveTo(route.corner[0], to);
    return true;
  }
  return isFree({start.layer}, from, to, start.width / 2, index) &&
         replaceCorners(route, 0, 0, {cornerLike(start, to)});
}

bool dragConnections(int id, const PushedPin& pin, Point way) {
  DbConn route;
  for (int connection = ConnCompFirst(id); connection; connection = ConnCompNext(id, connection)) {
    ConnCpy(&route, &latestConn(connection));
    // Turned so that the pad is at corner 0, where dragStart works. A connection between two pads
    // of the component has each end dragged in the turn of the pad there.
    const bool reversed = route.fromComp != id || route.fromPin != pin.number;
    if (reversed) ConnReverse(&route);
    if (route.fromComp != id || route.fromPin != pin.number) continue;
    const int index = UrObjFindConn(connection);
    if (index == 0 || (UrObj(index).flags & kEntryChanged) || route.net != UrObj(pin.index).net ||
        !dragStart(route, index, way))
      return false;
    if (reversed) ConnReverse(&route);
    connReduce(&route);
    replaceConnection(index, &route);
  }
  return true;
}

void mapPin(const DbComp& component, const PushedPin& pin, int erase) {
  DbSymPad pad;
  SymGetPad(&component, pin.number, &pad);
  MapPad(&pad, component.rotation, pin.index, erase);
}

}  // namespace

bool pushComponent(Shove& shove, const Sweep& sweep, int padIndex) {
  const int id = UrObj(padIndex).id;
  DbComp before;
  AltGet(kKindComponent, id, &before);
  // Busy pads belong to a component that is already on the move; without this test a nested push
  // could move it again.
  if ((UrObj(padIndex).flags & kEntryBusy) || !mayBePushed(id, before)) return false;
  const std::vector<PushedPin> pins = pinsInOrder(id, before, sweep);
  const auto hit = std::ranges::find(pins, padIndex, &PushedPin::index);
  // With pads at 100 and 300 and a push towards higher x, only a hit on the one at 100 moves the
  // component.
  if (hit == pins.end() || hit->advance > pins.front().advance) return false;

  const int placementGrid = boardHeader().placementGridX;
  const Point way =
      sweep.plane.flip(Point{sweep.dir * (placementGrid > 0 ? placementGrid : UrState.grid), 0});
  DbComp after = before;
  after.x += way.x, after.xMin += way.x, after.xMax += way.x;
  after.y += way.y, after.yMin += way.y, after.yMax += way.y;

  // From here an early return takes back the stored component, the map marks, the dragged tracks
  // and what the pads had pushed.
  Trial trial;
  AltPut(kKindComponent, id, 0, &after);
  if (!CheckCompPads({routingWindow}, id, &after, 0)) return false;
  PlTreeInit();
  const bool hasRoom = PlTreeTestComp(id, &after) == 0;
  PlTreeClose();
  if (!hasRoom) return false;

  // The foremost pad goes first. Those that have not moved yet count where they were.
  for (const PushedPin& pin : pins) UrObj(pin.index).flags |= kEntryBusy | kEntryShadow;
  const bool done = std::all_of(pins.rbegin(), pins.rend(), [&](const PushedPin& pin) {
    mapPin(before, pin, 1);
    UrObj(pin.index).flags &= ~kEntryShadow;
    if (!pushForPad(shove, sweep, id, pin.number) || !dragConnections(id, pin, way)) return false;
    mapPin(after, pin, 0);
    return true;
  });
  // The flags are cleared before the result counts, so that a failed push does not leave the pads
  // busy.
  for (const PushedPin& pin : pins) UrObj(pin.index).flags &= ~(kEntryBusy | kEntryShadow);
  if (!done) return false;
  CompMap(id, &before, 1);
  CompMap(id, &after, 0);
  trial.keep();
  return true;
}
