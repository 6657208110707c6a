// Connections of one net often run on the same copper. When one of them is edited, those that
// followed its old track are moved along, or the old track would stay as a loop beside the new one.
#include <optional>

#include "editor/base/host.h"
#include "editor/base/octant.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/branches.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/reconnect.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/extents.h"
#include "zibdb/latest.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

using Corners = std::span<const DbCrn>;

/// What an edit replaced, and by what; both with their end corners.
struct Change {
  Corners was, is;
  bool endsBeforeGap = false;  ///< at a via from which the route goes on unrouted
  Extents box;
};

std::optional<Change> changeBetween(const HeldSpan& held, const DbConn& stored, DbConn& edited) {
  const int lastSegment = std::min(lastCorner(stored), lastCorner(edited)) - 1;
  if (lastSegment < 0) return std::nullopt;
  int first = std::clamp<int>(held.crn1Index, 0, lastSegment);
  const int second = std::clamp<int>(held.crn2Index, first + 1, lastCorner(stored));
  while (first > 0 && placeOf(stored.corner[first - 1]) != placeOf(edited.corner[first - 1]))
    --first;

  const Corners rest = cornersOf(stored).subspan(second);
  for (int end = first + 1; end < edited.cornerCount; ++end) {
    const auto rejoined = std::ranges::find(rest, placeOf(edited.corner[end]), placeOf);
    if (rejoined == rest.end()) continue;
    const int oldCount = second + int(rejoined - rest.begin()) - first + 1;
    const int newCount = mergeUnroutedRuns(&edited, first, end) - first + 1;

    Change change;
    change.box.add(placeOf(stored.corner[first]));
    change.box.add(placeOf(stored.corner[second]));
    // A via that was moved with its track: that track is what the others followed.
    change.endsBeforeGap = !held.isLaid && oldCount == 2 && first > 0 && newCount >= 2 &&
                           stored.corner[first].via && stored.corner[first].layer == 0 &&
                           edited.corner[first + newCount - 2].via;
    if (change.endsBeforeGap) --first;
    change.was = cornersOf(stored).subspan(first, oldCount);
    change.is = cornersOf(edited).subspan(first, newCount);
    change.box.add(placeOf(change.is.front()));
    change.box.add(placeOf(change.is.back()));
    return change;
  }
  return std::nullopt;
}

/// The first corner of the run in which `follower` takes the old track; -1 when it does not.
int whereItFollows(const DbConn& follower, const Change& change) {
  const int count = int(change.was.size());
  for (int first = 0; first + count <= follower.cornerCount; ++first) {
    const DbCrn* const run = follower.corner + first;
    bool same = !change.endsBeforeGap || run[count - 1].layer == 0;
    for (int i = 0; same && i < count; ++i) {
      same = placeOf(run[i]) == placeOf(change.was[i]) &&
             (i == count - 1 || run[i].layer == change.was[i].layer);
    }
    if (same) return first;
  }
  return -1;
}

void takeViaAt(DbCrn& corner, Corners pool) {
  for (const DbCrn& known : pool) {
    if (!corner.via && placeOf(known) == placeOf(corner)) corner.via = known.via;
  }
}

/// Where an end of the old track has moved, the follower's own track from there swings along.
/// Beyond the area nothing could check it.
bool swingsOut(const Extents& area, const DbConn& follower, int first, const Change& change) {
  const auto isOutside = [&](int i) { return !isInside(placeOf(follower.corner[i]), area); };
  const int last = first + int(change.was.size()) - 1;
  return (placeOf(change.is.front()) != placeOf(change.was.front()) && first > 0 &&
          follower.corner[first - 1].layer != 0 && isOutside(first - 1)) ||
         (placeOf(change.is.back()) != placeOf(change.was.back()) && last < lastCorner(follower) &&
          follower.corner[last].layer != 0 && isOutside(last + 1));
}

/// Moves the follower onto the new track. The vias that it had on the old one join the pool.
bool follow(const Extents& area, DbConn& follower, const Change& change,
            std::vector<DbCrn>& viaPool) {
  const int first = whereItFollows(follower, change);
  if (first < 0 || swingsOut(area, follower, first, change)) return false;
  const uint8_t ownVia = follower.corner[first].via;
  const Corners run = cornersOf(follower).subspan(first, change.was.size());
  std::ranges::copy_if(run, std::back_inserter(viaPool), &DbCrn::via);

  const int segments = int(change.is.size()) - 1;
  if (!replaceCorners(follower, first, int(run.size()) - 1, change.is.first(segments)))
    return false;
  DbCrn& start = follower.corner[first];
  if (!start.via && first > 0 && follower.corner[first - 1].layer != start.layer)
    start.via = ownVia;
  DbCrn& end = follower.corner[first + segments];
  moveTo(end, placeOf(change.is.back()));
  if (!end.via) end.via = change.is.back().via;

  for (int i = std::max(first, 1); i < first + segments; ++i) {
    const int before = follower.corner[i - 1].layer, after = follower.corner[i].layer;
    if (before && after && before != after) takeViaAt(follower.corner[i], viaPool);
  }
  return true;
}

/// Gives a segment a corner at `point`, when that lies on it and is not one of its ends.
bool splitSegAtPoint(DbConn& connection, int segment, Point point, int tolerance) {
  const DbCrn &a = connection.corner[segment], &b = connection.corner[segment + 1];
  return a.layer != 0 && !isArcPiece(connection, segment) &&
         DistPointSeg(point.x, point.y, a.x, a.y, b.x, b.y) <= tolerance &&
         DistPointPoint(point.x, point.y, a.x, a.y) > tolerance &&
         DistPointPoint(point.x, point.y, b.x, b.y) > tolerance &&
         insertCorner(connection, segment, point);
}

int loopTolerance() {
  constexpr double kInches = 0.0002;
  return rounded(kInches / boardHeader().baseUnitInches);
}

/// A loose end that touches the connection's own earlier track gets a corner there.
void markJunctions(DbConn& connection, HeldSpan* held) {
  const int tolerance = loopTolerance();
  for (int i = 1; i < lastCorner(connection); ++i) {
    if (connection.corner[i].layer != 0) continue;
    for (int segment = 0; segment < i - 1; ++segment) {
      if (!splitSegAtPoint(connection, segment, placeOf(connection.corner[i]), tolerance)) continue;
      if (held && segment < held->crn1Index) ++held->crn1Index;
      if (held && segment < held->crn2Index) ++held->crn2Index;
      break;
    }
  }
}

/// `held`: of the held connection.
void removeConnLoops(DbConn& connection, HeldSpan* held) {
  markJunctions(connection, held);
  DbCrn* const corner = connection.corner;
  for (int i = 1; i < lastCorner(connection); ++i) {
    if (isArc(corner[i])) continue;  // no copper lies at a centre
    for (int j = i + 1; j < connection.cornerCount && corner[j - 1].layer != 0; ++j) {
      if (isArc(corner[j])) continue;
      if (placeOf(corner[j]) != placeOf(corner[i]) || corner[j - 1].layer != corner[i - 1].layer ||
          hasJoiningVia(connection, i + 1, j - 1))
        continue;
      if (!corner[j].via) corner[j].via = corner[i].via;
      eraseCorners(connection, i, j - i);
      if (held) held->crn1Index = held->crn2Index = i;
      break;
    }
  }
}

/// Whether it comes back to a place where its track has been: out to a via and back to the same
/// pad, say. What lies between is no loop that an edit has made, and may be all that holds the via.
bool returnsToItself(const DbConn& connection) {
  for (int i = 0; i < lastCorner(connection); ++i)
    for (int j = i + 1; j <= lastCorner(connection) && connection.corner[j - 1].layer != 0; ++j)
      if (j > i + 1 && placeOf(connection.corner[i]) == placeOf(connection.corner[j])) return true;
  return false;
}

void put(int id, const DbConn& connection) {
  AltPut(kKindConnection, id, UrObjFindConn(id), &connection);
}

// ------------------------------------------------------------------------------ a via that moves

std::vector<int> viasOn(Corners track) {
  std::vector<int> vias;
  for (int i = 0; i < int(track.size()); ++i)
    if (track[i].via) vias.push_back(i);
  return vias;
}

/// How far a way is from running in one of the eight directions.
int oddness(Point a, Point b) {
  const int x = std::abs(b.x - a.x), y = std::abs(b.y - a.y);
  return std::min({x, y, std::abs(x - y)});
}

/// A segment that came from `hole` and would now reach `place` at an odd angle bends next to it.
bool bendAt(Point place, DbConn& connection, int segment, Point hole) {
  constexpr int kRounding = 1;  // tracks of other programs are off by so much
  const Point a = placeOf(connection.corner[segment]), b = placeOf(connection.corner[segment + 1]);
  const Point still = a == place ? b : a, way = wayBetween(place, still);
  if (connection.corner[segment].layer == 0 || (a != place && b != place) ||
      oddness(place, still) <= kRounding || oddness(hole, still) > kRounding)
    return true;
  const int slant = std::min(std::abs(way.x), std::abs(way.y));
  return insertCorner(connection, segment,
                      moved(place, {signOf(way.x) * slant, signOf(way.y) * slant}));
}

/// Takes a connection along with the via at which the two parts of the change meet, and from the
/// old track onto the new one. False, and nothing changed, where it is held, ends there or has no
/// room; `mayStay`: or would get the edit refused.
bool goAlong(int id, std::span<const Change, 2> parts, bool mayStay, const Extents& area,
             std::vector<DbCrn>& viaPool) {
  const Point hole = placeOf(parts[1].was[0]), place = placeOf(parts[1].is[0]);
  const ScratchConn led;
  AltGet(kKindConnection, id, led.get());
  for (int i = 0, last = lastCorner(*led); i <= last; ++i) {
    if (placeOf(led->corner[i]) == hole && (i == 0 || i == last || isHeld(led->corner[i]) ||
                                            isArcPiece(*led, i - 1) || isArcPiece(*led, i)))
      return false;
  }
  for (const Change& part : parts)
    for (int turn = 0; turn < 2; ++turn) follow(area, *led, part, viaPool), ConnReverse(led.get());
  for (const int i : viasOn(cornersOf(*led)))
    if (placeOf(led->corner[i]) == hole) moveTo(led->corner[i], place);
  for (int i = lastCorner(*led) - 1; i >= 0; --i)
    if (!bendAt(place, *led, i, hole)) return false;
  connReduce(led.get());  // it may have had its next via there

  if (host::checksEdits()) {  // they would refuse the whole edit
    const Extents box = copperBox(*led);
    const IndexedBoard board(&box);
    const Check check{.scope = board, .ownNetPasses = true};
    const auto [first, last] = changedSpan(*led, *ConnGetPtr(id));
    if (!CheckConnSpan(check, id, led.get(), 0, lastCorner(*led)) ||
        (mayStay && !CheckConnSpanEx(check, id, led.get(), first, last, 1, 0)))
      return false;
  }
  put(id, *led);
  return true;
}

/// A via is one hole for all connections of its net that lead through it, wherever they go from
/// there. False where one stays at its old place. `isLaid`: none was dragged, and the others keep
/// theirs, unless two would overlap.
bool takeViasAlong(int net, bool isLaid, const Change& change, const Extents& area,
                   std::vector<DbCrn>& viaPool) {
  const std::vector<int> was = viasOn(change.was), is = viasOn(change.is);
  bool allGo = true;
  for (size_t i = 0; was.size() == is.size() && i < was.size(); ++i) {
    const Change parts[] = {{change.was.first(was[i] + 1), change.is.first(is[i] + 1), false, {}},
                            {change.was.subspan(was[i]), change.is.subspan(is[i]), false, {}}};
    const DbCrn &old = change.was[was[i]], &now = change.is[is[i]];
    const Point hole = placeOf(old);
    const int reach = isLaid ? viaReach(old.via) + viaReach(now.via) : INT_MAX;
    if (placeOf(now) == hole || DistPointPoint(old.x, old.y, now.x, now.y) >= reach) continue;
    const auto isThere = [&](const DbCrn& corner) { return corner.via && placeOf(corner) == hole; };
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id))
      if (std::ranges::any_of(cornersOf(latestConn(id)), isThere))
        allGo &= goAlong(id, parts, isLaid, area, viaPool);
  }
  return allGo;
}

}  // namespace

int mergeUnroutedRuns(DbConn* connection, int from, int to) {
  for (int i = from; i + 1 < to && i + 2 < connection->cornerCount; ++i) {
    if (connection->corner[i].layer != 0 || connection->corner[i + 1].layer != 0) continue;
    eraseCorners(*connection, i + 1);
    --to;
  }
  return to;
}

bool removeEditLoops(HeldSpan& held, const Extents& area) {
  const int goal = held.connIndex;
  if (goal < 1 || goal > boardHeader().connectionCount) return true;
  const DbConn& stored = *ConnGetPtr(goal);
  ScratchConn edited, other;
  AltGet(kKindConnection, goal, edited.get());
  const std::optional<Change> change = changeBetween(held, stored, *edited);
  if (!change) return true;

  std::vector<DbCrn> viaPool(stored.corner, stored.corner + stored.cornerCount);
  for (int id = ConnNetFirst(stored.net); id != 0; id = ConnNetNext(id)) {
    if (id == goal || !areWithin(*ConnGetPtr(id), change->box)) continue;
    ConnGet(id, other.get());
    const bool returns = returnsToItself(*other);
    const bool followsOut = follow(area, *other, *change, viaPool);
    if (!followsOut || returns) {
      ConnReverse(other.get());
      const bool followsBack = follow(area, *other, *change, viaPool);
      ConnReverse(other.get());
      if (!followsOut && !followsBack &&
          (returns || !leadBranchOn(id, *other, stored, *edited, area)))
        continue;
    }
    if (!returns) removeConnLoops(*other, nullptr);
    if (!returns && held.isLaid) connReduce(other.get());  // a via may have become needless
    put(id, *other);
  }
  const bool allGo = takeViasAlong(stored.net, held.isLaid, *change, area, viaPool);

  AltGet(kKindConnection, goal, edited.get());
  if (!returnsToItself(stored)) removeConnLoops(*edited, &held);
  put(goal, *edited);
  return allGo;
}
