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
#include "messages/edits.h"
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
  std::optional<Point> hole;  ///< only what has a via there follows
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
    change.endsBeforeGap = oldCount == 2 && first > 0 && newCount >= 2 &&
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
    const auto isInHole = [&](const DbCrn& c) { return c.via && placeOf(c) == change.hole; };
    bool same = !change.endsBeforeGap || run[count - 1].layer == 0;
    same &= !change.hole || std::any_of(run, run + count, isInHole);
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

/// The only via of one track that the other does not have; -1 when there is none or several.
int loneVia(Corners track, Corners other) {
  int lone = -1;
  for (int i = 0; i < int(track.size()); ++i) {
    const auto isThere = [&](const DbCrn& c) { return c.via && placeOf(c) == placeOf(track[i]); };
    if (!track[i].via || std::ranges::any_of(other, isThere)) continue;
    if (lone >= 0 && placeOf(track[i]) != placeOf(track[lone])) return -1;
    lone = i;
  }
  return lone;
}

bool passesHole(const DbConn& connection, Point hole) {
  return std::ranges::any_of(cornersOf(connection),
                             [&](const DbCrn& c) { return c.via && placeOf(c) == hole; });
}

/// Leads a segment, one end of which has come from `hole`, to its new place: with a bend where it
/// would run at an odd angle. False where it has no room; that of the via is the edit's own
/// concern.
bool leadAnew(int id, DbConn& connection, int segment, Point hole, bool movesEnd) {
  const DbCrn a = connection.corner[segment], b = connection.corner[segment + 1];
  if (a.layer == 0) return true;
  if (isArcPiece(connection, segment)) return false;
  const Point still = placeOf(movesEnd ? a : b), via = placeOf(movesEnd ? b : a);
  const Point way = wayBetween(still, via), before = wayBetween(still, hole);
  const int slant = std::min(std::abs(way.x), std::abs(way.y));
  const Point aslant{signOf(way.x) * slant, signOf(way.y) * slant};
  std::array bends{moved(still, aslant), moved(via, {-aslant.x, -aslant.y})};
  if (before.x == 0 || before.y == 0) std::swap(bends[0], bends[1]);
  if (!isOctilinear(still, hole)) bends = {via, via};

  const Extents box = boxAround(still, via, a.width);
  const IndexedBoard board(&box);
  const ScratchConn led;
  for (const Point bend : bends) {
    ConnCpy(led.get(), &connection);
    const bool isBent = bend != still && bend != via;
    if (isBent && !insertCorner(*led, segment, bend)) return false;
    DbCrn& end = led->corner[movesEnd ? segment + 1 + isBent : segment];
    const uint8_t padstack = std::exchange(end.via, 0);
    if (!CheckConnSpan({.scope = board, .ownNetPasses = true}, id, led.get(), segment,
                       segment + 1 + isBent))
      continue;
    end.via = padstack;
    ConnCpy(&connection, led.get());
    return true;
  }
  return false;
}

/// Online checks judge all of a connection that an edit changes. One that breaks a rule elsewhere
/// would have the edit refused.
bool mayBeChanged(int id, const DbConn& connection) {
  if (!host::checksEdits()) return true;
  const Extents box = copperBox(connection);
  const IndexedBoard board(&box);
  return CheckConnSpan({.scope = board, .ownNetPasses = true}, id, &connection, 0,
                       lastCorner(connection));
}

/// Takes the connection from the hole along to where the change has taken the via, on the new track
/// as far as it was on the old one.
bool goAlong(int id, DbConn& connection, const Change& part, const Extents& area,
             std::vector<DbCrn>& viaPool) {
  const int first = whereItFollows(connection, part), end = first + int(part.was.size());
  if (first < 0 || std::any_of(connection.corner + first, connection.corner + end, isHeld))
    return false;
  const ScratchConn led;
  ConnCpy(led.get(), &connection);
  if (!follow(area, *led, part, viaPool)) return false;
  const int last = first + int(part.is.size()) - 1;
  if (placeOf(part.is.back()) != placeOf(part.was.back()) && last < lastCorner(*led) &&
      !leadAnew(id, *led, last, *part.hole, false))
    return false;
  if (placeOf(part.is[0]) != placeOf(part.was[0]) && first > 0 &&
      !leadAnew(id, *led, first - 1, *part.hole, true))
    return false;
  ConnCpy(&connection, led.get());
  return true;
}

/// A via is one hole for all connections of its net that lead through it, wherever they go from
/// there.
void takeHoleAlong(int net, const Change& change, const Extents& area,
                   std::vector<DbCrn>& viaPool) {
  const int was = loneVia(change.was, change.is), is = loneVia(change.is, change.was);
  if (was < 0 || is < 0) return;
  const Point hole = placeOf(change.was[was]);
  const bool joinsPad = isInPadOfNet(hole, net) && !isInPadOfNet(placeOf(change.is[is]), net);
  const Change parts[] = {
      {.was = change.was.first(was + 1), .is = change.is.first(is + 1), .box = {}, .hole = hole},
      {.was = change.was.subspan(was), .is = change.is.subspan(is), .box = {}, .hole = hole},
      {.was = change.was.subspan(was, 1), .is = change.is.subspan(is, 1), .box = {}, .hole = hole}};
  const ScratchConn connection;
  bool staysThere = false;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    AltGet(kKindConnection, id, connection.get());
    bool hasMoved = false, goesOn = !joinsPad;
    while (goesOn && passesHole(*connection, hole)) {
      goesOn = false;
      for (const Change& part : parts) {
        for (int turn = 0; turn < 2; ++turn) {
          goesOn = goesOn || goAlong(id, *connection, part, area, viaPool);
          ConnReverse(connection.get());
        }
      }
      hasMoved |= goesOn;
    }
    if (hasMoved && mayBeChanged(id, *connection)) put(id, *connection);
    staysThere |= passesHole(latestConn(id), hole);
  }
  if (staysThere) host::refuse(LangStr(texts::edits::kViaStays));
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

void removeEditLoops(HeldSpan& held, const Extents& area) {
  const int goal = held.connIndex;
  if (goal < 1 || goal > boardHeader().connectionCount) return;
  const DbConn& stored = *ConnGetPtr(goal);
  ScratchConn edited, other;
  AltGet(kKindConnection, goal, edited.get());
  const std::optional<Change> change = changeBetween(held, stored, *edited);
  if (!change) return;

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
    put(id, *other);
  }
  takeHoleAlong(stored.net, *change, area, viaPool);

  AltGet(kKindConnection, goal, edited.get());
  if (!returnsToItself(stored)) removeConnLoops(*edited, &held);
  put(goal, *edited);
}
