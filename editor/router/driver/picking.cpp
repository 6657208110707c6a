/*
 * Chooses what is to be routed and leaves the choice in MzGoal, where connIndex 0 stands for
 * nothing held. By pointer, a SegmentPick is offered connections one after another; then hold()
 * stores the winner and has pickEnd turn the connection so that routing starts at crn1Index.
 * Without a pointer, findNextUnrouted goes round the board by id, starting after lastUnrouted. The
 * remaining searches look for a gap in the held connection, or for copper and pins of a net near a
 * point. Picking can rewrite the stored connection, so corner indexes taken before it may no
 * longer fit.
 */
#include "editor/router/picking.h"

#include <cstdlib>
#include <functional>
#include <optional>
#include <set>

#include "editor/base/lookups.h"
#include "editor/base/no_change.h"
#include "editor/base/preferences.h"
#include "editor/edits/connection_corners.h"
#include "editor/pour/pour.h"
#include "editor/router/driver/needless_tracks.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/layer_table.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

// Added to the distance of copper off the current layer: a track 5 away on the current layer beats
// one 4 away on another, which counts as 6.
constexpr int kOtherLayerPenalty = 2;

int distanceTo(Point place, const DbCrn& corner) {
  return DistPointPoint(place.x, place.y, corner.x, corner.y);
}

bool isPickable(const DbConn& connection) {
  // Either flag alone still lets a connection be picked; it takes both to bar it.
  constexpr int kFrozen = kConnNotSelectable | kConnNoShove;
  return (connection.flags & kFrozen) != kFrozen && !(connection.flags & kConnTested) &&
         connection.fromComp != 0 && connection.toComp != 0;
}

bool isInView(const DbConn& connection) { return areWithin(connection, visibleArea()); }

bool isShown(int layer) { return MzLevTable[layer].colorVisible && LevelIsVisible(layer, 0); }

/// It stays when corners go that say nothing, but not when a loop goes.
double lengthOfCopper(const DbConn& connection) {
  double length = 0;
  for (int i = 0; i < lastCorner(connection); i = nextCorner(connection, i))
    if (connection.corner[i].layer != 0) length += trackLength(connection, i);
  return length;
}

// As a set it does not depend on the order of corners, so it can be compared before and after
// corners are dropped.
std::set<std::tuple<int, int, int>> viasOf(const DbConn& connection) {
  std::set<std::tuple<int, int, int>> vias;
  for (const DbCrn& corner : cornersOf(connection))
    if (corner.via) vias.emplace(corner.x, corner.y, corner.via);
  return vias;
}

void holdSegment(int i) {
  MzGoal.crn1Index = i;
  MzGoal.crn2Index = i + 1;
}

/// Finds the segment under the pointer among the connections that it is offered. Copper of the
/// current layer is hit wherever it lies, and hides that of the others, unless only what is near
/// counts. All else, open lines too, goes by the distance to its middle; the first of equals.
class SegmentPick {
 public:
  using Suits = std::function<bool(const DbConn& connection, int segment)>;

  SegmentPick(Point place, int layer, Suits suits = {}, bool onlyNear = false)
      : place_(place), layer_(layer), suits_(std::move(suits)), onlyNear_(onlyNear) {}

  void offer(int id, int entry, bool isExcluded) {
    const DbConn& connection = *ConnGetPtr(id);
    if (!isPickable(connection)) return;
    // An excluded connection, or one that is joined through a plane, can still be picked by its
    // copper, but not by its gaps.
    const bool takesGaps = !isExcluded && !GeoConnPlaneDone(&connection);
    for (int i = 0; i < lastCorner(connection); ++i) {
      const int layer = connection.corner[i].layer;
      // The second half of an arc comes back as INT_MAX and drops out below; the arc is judged
      // once, from its first corner.
      const int distance = segDistance(&connection, i, place_, layer_, kOtherLayerPenalty);
      const bool isHit =
          layer != 0 && layer == layer_ && !onlyNear_ && distance <= connection.corner[i].width / 2;
      const bool isLine = layer == 0 && distance < pickRadius();
      // A hit or a near line goes on even if something nearer is known, since it may still win in
      // hitOrLine_.
      if (distance >= nearest_.distance && !isHit && !isLine) continue;
      if (!isShown(layer) || (layer == 0 && !takesGaps)) continue;
      if (suits_ && !suits_(connection, i)) continue;
      const Found found{distance, id, entry, i, isExcluded};
      hasHit_ |= isHit;
      if (distance < nearest_.distance) nearest_ = found;
      // Lines compete with hits here. With a hit at 3 and a line at 1 the line is taken, while a
      // track of another layer at 2 is passed over as soon as there is a hit.
      if ((isHit || isLine) && distance < hitOrLine_.distance) hitOrLine_ = found;
    }
  }

  /// 0 when none is near enough.
  int connection() const { return hasHit_ || nearest_.distance < pickRadius() ? best().id : 0; }

  void hold() {
    const NoChange sameCopper;  // it may be stored from its other end
    MzGoal.connIndex = MzGoal.objIndex = 0;
    if (connection() == 0) return;
    // This has to be a copy, because the records behind best() are emptied before the second
    // offer.
    const Found picked = best();
    const ScratchConn reduced;
    ConnGet(picked.id, reduced.get());
    const int corners = reduced->cornerCount;
    const double length = lengthOfCopper(*reduced);
    const auto vias = viasOf(*reduced);
    connReduce(reduced.get());
    // The tolerance of one unit takes up rounding in the sums. A loop that went would show as lost
    // length or a lost via, and then the reduced form is not stored.
    const bool isSameTrack =
        std::abs(lengthOfCopper(*reduced) - length) < 1 && viasOf(*reduced) == vias;
    if (isSameTrack && reduced->cornerCount != corners && reduced->cornerCount >= 2) {
      ConnPut(picked.id, reduced.get());
      // The segment found so far counts the old corners. Offering the same connection afresh finds
      // it among those that remain.
      nearest_ = hitOrLine_ = {}, hasHit_ = false;
      offer(picked.id, picked.entry, picked.isExcluded);
    }
    MzGoal.connIndex = picked.id;
    MzGoal.objIndex = picked.entry;
    holdSegment(best().segment);
    // A segment that misses the routing window cannot be started from, so the pick is dropped
    // again.
    if (!pickEnd(place_.x, place_.y)) MzGoal.connIndex = 0;
  }

 private:
  struct Found {
    int distance = INT_MAX;
    int id = 0, entry = 0, segment = 0;
    bool isExcluded = false;
  };

  const Found& best() const { return hasHit_ ? hitOrLine_ : nearest_; }

  const Point place_;
  const int layer_;
  const Suits suits_;  ///< all do without it
  const bool onlyNear_;
  Found nearest_, hitOrLine_;
  bool hasHit_ = false;
};

void offerAll(SegmentPick& pick) {
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const int net = ConnGetPtr(id)->net;
    // Net 0 has no record to ask, so its connections count as not excluded.
    pick.offer(id, 0, net > 0 && (NetGetPtr(net)->flags & kNetNotSelectable));
  }
}

void offerListed(SegmentPick& pick) {
  for (const int entry : UrObjConnections())
    pick.offer(UrObj(entry).id, entry, UrObj(entry).flags & kEntryExcluded);
}

bool isInWindow(const DbCrn& corner) {
  return !UrState.routeWindowMap || isInside(placeOf(corner), UrState.innerBox);
}

/// Whether routing should start at `b`; nothing when the segment misses the routing window.
std::optional<bool> startsAtSecond(const DbCrn& a, const DbCrn& b, Point place) {
  // With one end in the window, routing starts there, wherever the pointer is.
  if (isInWindow(a) != isInWindow(b)) return isInWindow(b);
  DbCrn first = a, second = b;
  // Only the part inside the window counts. For a line from 0 to 100, a window from 10 to 40 and
  // the pointer at 35, the clipped ends are 10 and 40 and the second is nearer; unclipped, the
  // first would have been.
  if (!isInWindow(a)) {
    Cell from = cellOf(placeOf(a)), to = cellOf(placeOf(b));
    if (!mzClipSeg(from, to, innerCells())) return {};
    moveTo(first, pointOf(from));
    moveTo(second, pointOf(to));
  }
  return distanceTo(place, second) < distanceTo(place, first);
}

bool isNear(Point place, const DbCrn& corner) {
  const dbView& header = boardHeader();
  const int viaRadius = header.padstackCount > 0 ? ThruGetLevPtr(1, 1)->left : 0;
  return distanceTo(place, corner) <= std::max(int{header.routingGrid}, viaRadius);
}

bool isCornerPicked(const DbConn& connection, Point place) {
  const DbCrn* const corner = &connection.corner[MzGoal.crn1Index];
  // This must come before corner[-1] is read below.
  if (MzGoal.crn1Index == 0) return true;
  const Cell a = cellOf(placeOf(corner[0])), b = cellOf(placeOf(corner[1]));
  // Less than two cells in both directions: from cell (4,7) to (5,8) is short, to (6,7) is not.
  const bool isShort = std::abs(a.x - b.x) < 2 && std::abs(a.y - b.y) < 2;
  return (corner->via && (corner[-1].layer == 0 || isShort)) || isNear(place, *corner);
}

bool lacksPadOn(int component, int pin, int layer) {
  if (component == 0 || layer == 0) return false;
  const PlacedPad pad(*CompGetPtr(component), pin);
  return pad && !hasShapeOn(pad.padstack, layer);
}

/// The first segment that is unrouted, or not joined to what comes before it; -1 when none is.
int segmentWithWork(const DbConn& connection) {
  const DbCrn* const corner = connection.corner;
  const int last = lastCorner(connection);
  if (last < 1) return -1;
  // A first track on a layer where the starting pad has no shape joins nothing, so the work begins
  // at segment 0.
  if (lacksPadOn(connection.fromComp, connection.fromPin, corner[0].layer)) return 0;
  for (int i = 0; i < last; ++i) {
    const int layer = corner[i].layer, before = i > 0 ? corner[i - 1].layer : layer;
    const auto viaReaches = [&](int on) {
      return corner[i].via && GeoViaTouchesLevs(corner[i].via, on, on);
    };
    // A change of layer needs a via that reaches both. With layers 1, 1, 3 and a via at corner 2
    // that stops at layer 2, the result is 2. The layer before is not 0 here, since a gap would
    // have ended the loop.
    if (layer == 0 || (layer != before && !(viaReaches(layer) && viaReaches(before)))) return i;
  }
  return lacksPadOn(connection.toComp, connection.toPin, corner[last - 1].layer) ? last - 1 : -1;
}

bool holdNextWithWork() {
  GeoPadSpanInit();
  const int count = boardHeader().connectionCount;
  for (int step = 0; step < count; ++step) {
    // The search starts after the last one held and comes to that one last: with 5 connections and
    // lastUnrouted 3, the order is 4, 5, 1, 2, 3.
    const int id = (UrState.lastUnrouted + step) % count + 1;
    const DbConn& connection = *ConnGetPtr(id);
    if ((connection.flags & kConnNotSelectable) || GeoConnPlaneDone(&connection) ||
        isLeftToPours(id))
      continue;
    const int segment = segmentWithWork(connection);
    if (segment < 0) continue;
    MzGoal.connIndex = UrState.lastUnrouted = id;
    MzGoal.routeWidth = connection.corner[segment].width;
    holdSegment(segment);
    return true;
  }
  return false;
}

/// The other connections of the net that could be picked and are in view.
std::vector<int> othersInView(int id) {
  std::vector<int> ids;
  for (int other = ConnNetFirst(ConnGetPtr(id)->net); other != 0; other = ConnNetNext(other))
    if (other != id && isPickable(*ConnGetPtr(other)) && isInView(*ConnGetPtr(other)))
      ids.push_back(other);
  // In order of id, equal distances go to the lowest id in the searches that keep the first of
  // equals.
  std::ranges::sort(ids);
  return ids;
}

}  // namespace

int segDistance(const DbConn* connection, int i, Point place, int layer, int penalty) {
  const DbCrn &a = connection->corner[i], &b = connection->corner[i + 1];
  // This is the middle corner of an arc, which is measured as a whole from the corner before it.
  if (isArc(a)) return INT_MAX;
  const int distance =
      startsArc(*connection, i)
          ? rounded(gap(Figure::disc(place), Figure::arc(connArcGet(*connection, i))))
          : DistPointSeg(place.x, place.y, a.x, a.y, b.x, b.y);
  // The sum is made in 64 bits and clamped, so a huge distance plus the penalty cannot wrap round
  // to a small one. Gaps bear no penalty.
  return clamped(int64_t{distance} + (a.layer != 0 && a.layer != layer ? penalty : 0));
}

int ptInEndPad(int x, int y, int layer, const DbConn* connection, int end) {
  const int component = end ? connection->toComp : connection->fromComp;
  const int pin = end ? connection->toPin : connection->fromPin;
  if (component == 0 || !PlacedPad(latestComp(component), pin)) return 0;
  DbSymPad pad;
  PadRect box;
  CompPadLoc(component, pin, layer, &pad, &box);
  // The test is against the pad's box, not its outline, and a point right on the edge is outside.
  return x > box.xMin && x < box.xMax && y > box.yMin && y < box.yMax;
}

void grabNearestConn(int x, int y, int layer, bool onlyNear) {
  SegmentPick pick({x, y}, layer, {}, onlyNear);
  offerListed(pick);
  pick.hold();
}

void grabNearestConnAll(int x, int y, int layer, bool onlyNear) {
  SegmentPick pick({x, y}, layer, {}, onlyNear);
  offerAll(pick);
  pick.hold();
}

// Follows a grab that has hit copper: if an open line of the same net starts on that copper near
// the click, the line is held instead.
void preferUnroutedAt(Point click) {
  if (MzGoal.connIndex == 0) return;
  const ScratchConn held;
  ConnGet(MzGoal.connIndex, held.get());
  if (held->corner[MzGoal.crn1Index].layer == 0) return;
  const auto isClicked = [&](const DbCrn& end) {
    return isNear(click, end) && std::ranges::any_of(segmentsOf(*held), [&](const DbCrn& a) {
             const DbCrn& b = (&a)[1];
             return a.layer != 0 && IntIsOnSeg(end.x, end.y, a.x, a.y, b.x, b.y);
           });
  };
  const auto beginsThere = [&](const DbConn& other, int i) {
    const DbCrn &a = other.corner[i], &b = other.corner[i + 1];
    // A gap whose ends share one place has no length to route and is passed over.
    return other.net == held->net && a.layer == 0 && placeOf(a) != placeOf(b) &&
           (isClicked(a) || isClicked(b));
  };
  SegmentPick links(click, 0, beginsThere);
  // The search goes through the same source as the grab: an objIndex of 0 tells that the
  // connection came from the whole board and not from the router's list.
  MzGoal.objIndex != 0 ? offerListed(links) : offerAll(links);
  // Without this test hold() would clear the connection that is held already.
  if (links.connection() != 0) links.hold();
}

int nearestConnection(Point place, int layer) {
  SegmentPick pick(place, layer);
  offerAll(pick);
  return pick.connection();
}

int pickEnd(int x, int y) {
  if (MzGoal.connIndex == 0) return 0;
  const ScratchConn connection;
  ConnGet(MzGoal.connIndex, connection.get());
  if (connection->cornerCount < 2) return 0;
  // The index may come from a form of the connection with more corners, so it is brought back into
  // range first.
  holdSegment(std::clamp(MzGoal.crn1Index, 0, lastCorner(*connection) - 1));
  const DbCrn* const corner = &connection->corner[MzGoal.crn1Index];
  // An arc is not turned round: its middle corner becomes crn1Index. The pointer still stands at
  // the arc's start, so corner[0] and corner[2] are its two ends.
  if (startsArc(*connection, MzGoal.crn1Index)) {
    holdSegment(MzGoal.crn2Index);
    MzGoal.pickFlag = 0;
    if (!isInWindow(corner[0]) && !isInWindow(corner[2])) return 0;
  } else {
    const std::optional<bool> reverses = startsAtSecond(corner[0], corner[1], {x, y});
    if (!reverses) return 0;
    if (*reverses) {
      ConnReverse(connection.get());
      // Reversal turns corner k into last - k. With last 6 and segment 2 to 3 held, the new
      // segment is 3 to 4, and crn1Index is the corner that was the far end.
      holdSegment(lastCorner(*connection) - MzGoal.crn2Index);
      ConnPut(MzGoal.connIndex, connection.get());
    }
    MzGoal.pickFlag = isCornerPicked(*connection, {x, y});
  }
  // The width is read at crn1Index, so this has to follow the reversal.
  MzGoal.routeWidth = adjustWidth(connection.get());
  return 1;
}

int adjustWidth(const DbConn* connection) {
  const DbCrn& corner = connection->corner[MzGoal.crn1Index];
  // A segment has its own width, except an unrouted first one of a real net, which takes the width
  // that the net asks for.
  if (MzGoal.crn1Index > 0 || corner.layer != 0 || connection->net < 1) return corner.width;
  return widthOnLayer(connection->net, 0, NetGetPtr(connection->net)->connWidth);
}

void findNextUnrouted() {
  MzGoal.connIndex = MzGoal.objIndex = 0;
  // The costly repair below is made only when a full round finds nothing. If the second round
  // fails too, connIndex stays 0.
  if (holdNextWithWork()) return;
  while (AltGetDepth() > 0) AltPop(0);
  changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
  DbRepair();
  UrObjReset();  // connections may have other ids now
  UrState.mapValid = false;
  if (prefs.connectThruPours) GeoRefillAll();
  holdNextWithWork();
}

int pickUnroutedSeg(int x, int y, int net) {
  if (MzGoal.connIndex == 0) return 0;
  const DbConn& connection = latestConn(MzGoal.connIndex);
  // A net below 1 asks for no particular one and fits any connection.
  if (net >= 1 && net != connection.net) return 0;
  int nearest = -1, least = INT_MAX;
  for (int i = 0; i < lastCorner(connection); ++i) {
    const int distance = segDistance(&connection, i, {x, y}, 0, 0);
    if (connection.corner[i].layer == 0 && distance < least) nearest = i, least = distance;
  }
  if (nearest < 0) return 0;
  const DbCrn& end = connection.corner[nearest + 1];
  // At the corner between two gaps both are at distance 0 and the first is found. With gaps 2 to 3
  // and 3 to 4 and the point on corner 3, this moves on to the second, which begins at the point.
  if (placeOf(end) == Point{x, y} && end.layer == 0 && nearest + 1 < lastCorner(connection))
    ++nearest;
  holdSegment(nearest);
  MzGoal.routeWidth = connection.corner[nearest].width;
  // The segment is held even when the result is 0 because it lies outside the map.
  return !UrState.routeWindowMap || mzSegInMap(&connection.corner[nearest]);
}

NetSegment nearestNetSeg(int x, int y, int layer, int onlyCurrent) {
  NetSegment found;
  if (MzGoal.connIndex == 0) return found;
  // Starting from the pick radius, a track that far away or farther is not found, and the result
  // then stays empty.
  int least = pickRadius();
  for (const int id :
       onlyCurrent ? std::vector{MzGoal.connIndex} : othersInView(MzGoal.connIndex)) {
    const DbConn& connection = latestConn(id);
    // A pad under the point wins at once, even over a track found on an earlier connection. For
    // the held connection itself pads are not tried.
    for (const int end : {0, lastCorner(connection)})
      if (!onlyCurrent && ptInEndPad(x, y, layer, &connection, end != 0))
        return {id, end, placeOf(connection.corner[end])};
    for (int i = 0; i < lastCorner(connection); ++i) {
      const DbCrn &a = connection.corner[i], &b = connection.corner[i + 1];
      const int distance = segDistance(&connection, i, {x, y}, layer, kOtherLayerPenalty);
      if (a.layer == 0 || distance >= least || !isShown(a.layer)) continue;
      least = distance;
      found.connection = id;
      // The nearer end of the segment, one further when that is b, but not the middle corner of an
      // arc.
      found.corner = i + (!isArc(b) && distanceTo({x, y}, b) < distanceTo({x, y}, a));
      IntProjPoint(&found.place.x, &found.place.y, x, y, a.x, a.y, b.x, b.y);
    }
  }
  return found;
}

NetEnd nearestNetEnd(int connection, int x, int y) {
  const DbConn& own = *ConnGetPtr(connection);
  NetEnd found;
  // The connection's own far end sets the mark: a pin of another connection counts only if it is
  // nearer to the point than that.
  int least = distanceTo({x, y}, own.corner[lastCorner(own)]);
  for (const int id : othersInView(connection)) {
    const DbConn& other = *ConnGetPtr(id);
    for (const NetEnd end :
         {NetEnd{other.fromComp, other.fromPin, placeOf(other.corner[0])},
          NetEnd{other.toComp, other.toPin, placeOf(other.corner[lastCorner(other)])}}) {
      const int distance = DistPointPoint(x, y, end.place.x, end.place.y);
      if (distance < least) found = end, least = distance;
    }
  }
  // Another connection may end on a pin that this one has too. If such a pin is the nearest, the
  // result is empty and the next best is not tried.
  const bool isOwn = (found.component == own.fromComp && found.pin == own.fromPin) ||
                     (found.component == own.toComp && found.pin == own.toPin);
  return isOwn ? NetEnd{} : found;
}
