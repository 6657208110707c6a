// Turning copper back into unrouted segments: inside a rectangle, or around the held segment.
#include <cstdlib>

#include "editor/edits/connection_corners.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/color_rules.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::unrouting;

bool isFrozen(const DbConn& route) {
  constexpr int kFrozen = kConnNotSelectable | kConnNoShove;
  // Both flags together freeze a connection; one of them alone does not.
  return (route.flags & kFrozen) == kFrozen;
}

/// Tracks that the colours hide are not taken away unseen.
bool ripLevAllowed(int layer) {
  // Unrouted segments are always allowed, and no rule is read for them. For a track the last rule
  // that fits its layer decides: shown first and hidden later means hidden. A layer without any
  // such rule counts as hidden.
  bool isAllowed = layer == 0;
  for (int id = 1; const DbColor* const rule = layer ? shownRule(id) : nullptr; ++id)
    if ((rule->rule == kRuleLayer || rule->rule == kRuleConnection) &&
        (rule->layer == layer || rule->layer == kEveryLayer))
      isAllowed = !(rule->value & kColorHidden);
  return isAllowed;
}

bool isProtected(const DbCrn& corner) {
  return (corner.flags & kCornerLocked) || !ripLevAllowed(corner.layer);
}

/// One unrouted segment between the two corners.
void unrouteSpan(DbConn& route, int first, int last) {
  // With `first` 2 and `last` 5, corners 3 and 4 go and the old corner 5 becomes 3, the end of the
  // segment. Later indices held by a caller are out of date after this.
  eraseCorners(route, first + 1, last - first - 1);
  route.corner[first].layer = route.corner[first].via = route.corner[first + 1].via = 0;
  // The flag may stay only while some arc is left elsewhere in the route.
  if (std::ranges::none_of(cornersOf(route), isArc)) route.flags &= ~kConnArc;
}

void putUnrouted(int id, DbConn& route) {
  route.flags &= ~kConnThroughPlane;
  putConnection(id, route);
}

void unrutNet(int net) {
  const ScratchConn route;
  for (int id = net > 0 ? ConnNetFirst(net) : 0; id != 0; id = ConnNetNext(id)) {
    AltGet(kKindConnection, id, route.get());
    // Already a single unrouted segment without vias: putting it into the edit would change
    // nothing.
    const bool isBare = route->cornerCount <= 2 && !hasTrack(*route) && !hasVia(*route);
    if (isBare || isFrozen(*route)) continue;
    unrouteSpan(*route, 0, lastCorner(*route));
    putUnrouted(id, *route);
  }
}

// ---------------------------------------------------------------------------------- in an area

Extents selectedArea() {
  // The user may have dragged in any direction, so the corners are sorted here.
  return {std::min(Ui->pressX, Ui->releaseX), std::min(Ui->pressY, Ui->releaseY),
          std::max(Ui->pressX, Ui->releaseX), std::max(Ui->pressY, Ui->releaseY)};
}

bool touches(const Extents& box, const DbCrn& a, const DbCrn& b) {
  return DistSegRect(a.x, a.y, b.x, b.y, box.xMin, box.yMin, box.xMax, box.yMax) == 0;
}

bool unrutConnInRect(const DbConn& route, const Extents& box) {
  for (int i = 0; i < lastCorner(route); ++i) {
    const DbCrn& corner = route.corner[i];
    // A track on an invisible layer does not count as hit.
    if (corner.layer != 0 && LevelIsVisible(corner.layer, 0) &&
        touches(box, corner, route.corner[i + 1]))
      return true;
  }
  return false;
}

/// Where the way from a corner inside the box to one outside leaves it.
Point exitPoint(const DbCrn& in, const DbCrn& out, const Extents& box) {
  const double dx = double(out.x) - in.x, dy = double(out.y) - in.y;
  // The part of the way after which one axis reaches the side of the box; an axis without movement
  // never does and gives 1. The smaller part is the side met first. From (10, 10) to (50, 30) in a
  // box from 0 to 30, x gives 20 / 40 = 0.5 and y 20 / 20 = 1, so the exit is at (30, 20).
  const auto share = [](double way, int from, int low, int high) {
    return way == 0 ? 1 : ((way > 0 ? high : low) - double(from)) / way;
  };
  const double part =
      std::min(share(dx, in.x, box.xMin, box.xMax), share(dy, in.y, box.yMin, box.yMax));
  return {rounded(in.x + part * dx), rounded(in.y + part * dy)};
}

/// A corner where segment `i` crosses the edge of the box; whether it got one.
bool addCrossing(DbConn& route, int i, const Extents& box) {
  // Copies, because inserting a corner moves those behind it.
  const DbCrn a = route.corner[i], b = route.corner[i + 1];
  // Arcs are not cut. A track with both ends outside gets no corner even if it crosses the box;
  // walkTo finds it by touch instead.
  if (a.layer == 0 || isArcPiece(route, i) ||
      isInside(placeOf(a), box) == isInside(placeOf(b), box))
    return false;
  return insertCorner(route, i,
                      isInside(placeOf(a), box) ? exitPoint(a, b, box) : exitPoint(b, a, box));
}

/// Only level, upright and diagonal tracks are cut: others would get a kink.
void rectEdgeSplit(DbConn& route, const Extents& box) {
  for (int i = 0; i < lastCorner(route); ++i) {
    const DbCrn &a = route.corner[i], &b = route.corner[i + 1];
    const int64_t dx = std::abs(int64_t{b.x} - a.x), dy = std::abs(int64_t{b.y} - a.y);
    // After a cut the new corner is skipped, as its half ends where the old segment did and needs
    // no second cut.
    if ((dx == 0 || dy == 0 || dx == dy) && !isProtected(a) && addCrossing(route, i, box)) ++i;
  }
}

/// From one end towards the other, to the first track that begins in the box or, `orTouches`, meets
/// it. -1 when something on the way must not be changed.
int walkTo(const DbConn& route, bool forward, const Extents& box, bool orTouches) {
  const int step = forward ? 1 : -1, end = forward ? lastCorner(route) : 0;
  int i = lastCorner(route) - end;
  for (; i != end; i += step) {
    const DbCrn &here = route.corner[i], &next = route.corner[i + step];
    // The layer of a segment stands in its corner with the lower index, which is `next` on the way
    // back.
    const int layer = forward ? here.layer : next.layer;
    if (layer == 0) continue;
    if (!ripLevAllowed(layer) || (here.flags & kCornerLocked) || isArc(next)) return -1;
    if (isInside(placeOf(here), box) || (orTouches && touches(box, here, next))) return i;
  }
  // The whole way was free, but no track began in the box. When the far end lies inside, the last
  // segment on the way is taken whole: with corners 0 to 4 that is 3 going forward and 1 going
  // back.
  return orTouches ? -1 : end - step;
}

/// All that lies between the first and the last piece in the box, or nothing.
bool ripArea(DbConn& route, const Extents& box) {
  const int last = lastCorner(route);
  const bool startsInside = isInside(placeOf(route.corner[0]), box),
             endsInside = isInside(placeOf(route.corner[last]), box);
  // With both ends outside, no corner need lie in the box, so touching it has to be enough.
  const bool passesThrough = !startsInside && !endsInside;
  const int first = startsInside ? 0 : walkTo(route, true, box, passesThrough);
  const int end = endsInside ? last : walkTo(route, false, box, passesThrough);
  if (first < 0 || end <= first) return false;
  // The walks looked only at the way up to the box; this looks at what would be removed. One
  // protected corner keeps the whole route as it is.
  if (std::any_of(route.corner + first, route.corner + end, isProtected)) return false;
  unrouteSpan(route, first, end);
  return true;
}

// --------------------------------------------------------------------- around the held segment

bool isInMap(const DbCrn& corner) { return isInRoutingArea(placeOf(corner)); }

/// The held segment and the unrouted ones next to it; with `wholeTrack` all that lies in the map.
std::pair<int, int> widenUnrutSpan(DbConn& route, bool wholeTrack) {
  const DbCrn* const corner = route.corner;
  int first = MzGoal.crn1Index, last = MzGoal.crn2Index;
  // Arc centres are always stepped over, so the span cannot end inside an arc. The layer before
  // `first` and the one at `last` belong to the segments just outside the span.
  while (first > 0 && (isArc(corner[first]) ||
                       (isInMap(corner[first]) && (wholeTrack || corner[first - 1].layer == 0))))
    --first;
  while (
      last < lastCorner(route) &&
      (isArc(corner[last]) || (isInMap(corner[last]) && (wholeTrack || corner[last].layer == 0))))
    ++last;
  // Without a window the span needs no cutting at the map's edge.
  if (!UrState.routeWindowMap) return {first, last};

  // An end outside the map is brought back to the edge. An arc there is left out as a whole, which
  // takes two steps; a straight track gets a corner at the edge. That corner comes in behind
  // `first`, so both indices move up.
  if (!isInMap(corner[first]) && isArc(corner[first + 1]) && first + 2 < last)
    first += 2;
  else if (!isInMap(corner[first]) && addCrossing(route, first, UrState.innerBox))
    ++first, ++last;
  if (!isInMap(corner[last]) && isArc(corner[last - 1]) && last - 2 > first)
    last -= 2;
  else if (!isInMap(corner[last]))
    addCrossing(route, last - 1, UrState.innerBox);
  // A corner added at the far end took the index `last` itself, so `last` already points to it.
  return {first, last};
}

}  // namespace

bool isUnrouting(int command) {
  return command == cmd::kUnrouteSegment || command == cmd::kDelete ||
         command == cmd::kUnrouteTrack || command == cmd::kUnrouteNet;
}

int unrutArea(int command, DbConn* connection) {
  const Extents area = selectedArea();
  // The drawn area chooses the connections. For a whole track the box that is cleared is then the
  // larger routable area. On 0 the connection may already have extra corners from the split, so
  // the caller must not store it.
  if (!unrutConnInRect(*connection, area)) return 0;
  const Extents box = command != cmd::kUnrouteTrack ? area : routableArea();
  rectEdgeSplit(*connection, box);
  if (!ripArea(*connection, box)) return 0;
  connReduce(connection);
  return 1;
}

int UnrutArea(int command) {
  EditLevel level;
  const ScratchConn route;
  std::vector<bool> isNetDone(boardHeader().netCount + 1);
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    ConnGet(id, route.get());
    if (isFrozen(*route)) continue;
    if (command != cmd::kUnrouteNet) {
      // Only a changed route is stored; the next ConnGet overwrites the others.
      if (unrutArea(command, route.get())) putUnrouted(id, *route);
    } else if (route->net > 0 && !isNetDone[route->net] &&
               unrutConnInRect(*route, selectedArea())) {
      // One hit is enough for the net, and unrutNet goes through all its connections, so later
      // ones are skipped.
      isNetDone[route->net] = true;
      unrutNet(route->net);
    }
  }
  if (AltGetMax() == 0) return UBeep(), 0;
  commitHandEdit(level);
  return 1;
}

int UnrutSelected(int command) {
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  if (isFrozen(*route)) return UStatusBeep(LangStr(kIsFrozen)), 0;
  EditLevel level;
  if (command == cmd::kUnrouteNet) {
    unrutNet(route->net);
  } else {
    const bool wholeTrack = command == cmd::kUnrouteTrack;
    const auto [first, last] = widenUnrutSpan(*route, wholeTrack);
    // Backwards, because erasing a corner shifts those behind it but not those still to be
    // visited.
    for (int i = last - 1; i > first; --i) {
      if (!isProtected(route->corner[i]) || isArc(route->corner[i]))
        eraseCorners(*route, i);
      else if (wholeTrack)
        return UStatusBeep(LangStr(kHasLockedParts)), 0;
      else
        route->corner[i].layer = 0;
    }
    route->corner[first].layer = 0;
    connReduce(route.get());
    // connReduce may have left fewer corners than `first` counts. The last segment begins one
    // before the last corner: with two corners left, index 0 is held.
    holdSegmentAt(std::min(first, lastCorner(*route) - 1));
    putUnrouted(MzGoal.connIndex, *route);
    putNetInLevel(route->net);
    removeEditLoops(MzGoal, routableArea());
  }
  commitHandEdit(level);
  return 1;
}
