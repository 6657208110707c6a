// Takes out of a connection what says nothing: doubled corners, corners in a straight run, loops,
// and vias where the layer stays. Locked corners, arcs and test points always stay.
#include <optional>

#include "editor/base/via_pick.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "zibdb.h"

namespace {

// So far ahead endOfLoop looks for a return to the same place.
constexpr int kLongestLoop = 10;  ///< corners

bool isFixed(const DbCrn& corner) { return isHeld(corner) || isArc(corner); }

/// Whether no other pin hangs on the connection. Then its dead ends, loops and vias are all that it
/// is there for, and stay.
bool isStub(const DbConn& connection) {
  // The same pin at both ends makes a stub, and so does a single free end. Two free ends do not.
  const Pin from = fromPin(connection), to = toPin(connection), none{};
  return from == to ? from != none : from == none || to == none;
}

/// The layer of the segment that leaves corner `index`; 0 where there is none.
int layerFrom(const DbConn& connection, int index) {
  return index >= 0 && index < lastCorner(connection) ? connection.corner[index].layer : 0;
}

/// The via that serves for both when corners `i` and `i + 1` become one; nothing when neither does.
std::optional<int> viaForBoth(const DbConn& connection, int i) {
  const int first = connection.corner[i].via, second = connection.corner[i + 1].via;
  const int before = layerFrom(connection, i - 1), after = layerFrom(connection, i + 1);
  const bool atEnd = i + 1 == lastCorner(connection);
  // The order of these cases matters: 0 is an answer too and means that the merged corner needs no
  // via, while nothing means that both corners must stay.
  if (first == second) return first;
  // The layer is the same on both sides, so no via is needed to change it. The second is kept only
  // if the first corner has none and the second joins other copper.
  if (i > 0 && !atEnd && before == after)
    return first || !hasJoiningVia(connection, i + 1, i + 1) ? first : second;
  // One via must now reach both sides. Between layers 1 and 2 the first already serves 1 and is
  // tested on 2, the second the other way round. A side on layer 0 asks for nothing.
  if (first && (after == 0 || hasShapeOn(first, after))) return first;
  if (second && (before == 0 || hasShapeOn(second, before))) return second;
  return std::nullopt;
}

/// Whether the last segment, which has no length, is all that brings the route to its pad's layer.
bool lastSegmentIsNeeded(const DbConn& connection) {
  const int i = lastCorner(connection) - 1;
  const DbCrn& corner = connection.corner[i];
  const int before = layerFrom(connection, i - 1);
  // With a via before it, the segment matters if that via changes the layer; otherwise it matters
  // if the pad has no copper on the layer the route arrives on.
  if (corner.via) return before != corner.layer;
  if (connection.corner[i + 1].via || connection.toComp < 1 || before == 0) return false;
  return !hasShapeOn(CompGetPinPadstack(connection.toComp, connection.toPin), before);
}

/// The same for an open first segment.
bool firstSegmentIsNeeded(const DbConn& connection) {
  const DbCrn &pad = connection.corner[0], &next = connection.corner[1];
  if (pad.layer != 0 || pad.via || next.via || connection.fromComp < 1 || next.layer == 0)
    return false;
  return !hasShapeOn(CompGetPinPadstack(connection.fromComp, connection.fromPin), next.layer);
}

// Merges neighbours at the same place. Of three in a row one may be left over for the next round,
// as reduce repeats until nothing changes.
bool mergeCoincident(DbConn& connection) {
  bool changed = false;
  for (int i = 0; i < lastCorner(connection) && connection.cornerCount >= 3; ++i) {
    DbCrn& corner = connection.corner[i];
    const DbCrn next = connection.corner[i + 1];
    if (placeOf(corner) != placeOf(next)) continue;
    if (corner.via && corner.via == next.via) {
      // The earlier corner goes, so that the later one carries on with its own layer and width.
      // reduce calls again for the rest.
      eraseCorners(connection, i);
      return true;
    }
    if (hasTestPoint(corner) || hasTestPoint(next) || isHeld(corner) || isHeld(next)) continue;
    const bool atEnd = i + 1 == lastCorner(connection);
    if (atEnd && lastSegmentIsNeeded(connection)) break;
    if (i == 0 && firstSegmentIsNeeded(connection)) continue;
    const std::optional<int> via = viaForBoth(connection, i);
    if (!via) continue;
    // The merged corner now starts the segment that left the second one. At the end there is no
    // such segment to take over.
    if (!atEnd) {
      corner.layer = next.layer;
      corner.width = next.width;
      corner.flags |= next.flags;
    }
    corner.via = uint8_t(*via);
    eraseCorners(connection, i + 1);
    changed = true;
  }
  return changed;
}

/// Upright, level or at 45 degrees. `b` need not lie between the others.
bool onOneLine(const DbCrn& a, const DbCrn& b, const DbCrn& c) {
  // Differences are taken in 64 bits, as those of far corners could overflow an int. Other slopes
  // do not count: (0,0), (2,1), (4,2) gives false, and the middle corner stays.
  const int64_t bx = int64_t{b.x} - a.x, by = int64_t{b.y} - a.y;
  const int64_t cx = int64_t{c.x} - a.x, cy = int64_t{c.y} - a.y;
  return (bx == 0 && cx == 0) || (by == 0 && cy == 0) || (bx == by && cx == cy) ||
         (bx == -by && cx == -cy);
}

// Removes the middle one of three corners on a line. It may also lie beyond the third: with (0,0),
// (10,0), (4,0) the dead end from 4 to 10 goes, unless the connection is a stub.
bool mergeCollinear(DbConn& connection, bool beforeChanges) {
  const bool keepsAll = isStub(connection);
  bool changed = false;
  for (int i = 0; i + 2 <= lastCorner(connection); ++i) {
    const DbCrn &a = connection.corner[i], &b = connection.corner[i + 1];
    const DbCrn& c = connection.corner[i + 2];
    if (!onOneLine(a, b, c) || a.layer != b.layer || a.width != b.width) continue;
    const bool goesOnAlike = (c.layer == 0 || c.layer == a.layer) && c.width == a.width;
    // With layers 1, 1, 2 the middle corner goes only if `beforeChanges` is set, since the route
    // changes at the third.
    if (i + 2 < lastCorner(connection) && !goesOnAlike && !beforeChanges) continue;
    if (isFixed(a) || isFixed(b) || isArc(c) || hasTestPoint(b)) continue;
    if (keepsAll && a.layer != 0 && (b.via || turnsBack(a, b, c))) continue;
    if (b.via && hasJoiningVia(connection, i + 1, i + 1)) continue;
    eraseCorners(connection, i + 1);
    changed = true;
    // Looks at the same first corner again, which now has a new neighbour.
    --i;
  }
  return changed;
}

/// The corner at which the route is back at corner `i`, on the same layer; 0 when it is not soon.
int endOfLoop(const DbConn& connection, int i) {
  const DbCrn& start = connection.corner[i];
  const int last = lastCorner(connection), end = std::min(i + kLongestLoop, last);
  bool comesBack = false;  // nearly none does, and this loop has no branches
  for (const DbCrn& c : cornersOf(connection).subspan(i + 1, end - i))
    comesBack |= (c.x == start.x) & (c.y == start.y);
  if (!comesBack) return 0;
  for (int j = i + 1; j <= end; ++j) {
    const DbCrn& corner = connection.corner[j];
    // A loop through a held corner is left alone, so nothing beyond it is looked at.
    if (isHeld(corner)) break;
    if (placeOf(corner) != placeOf(start) || isArc(corner)) continue;
    // Corner i keeps its layer after the cut, so the route must go on from there on that same
    // layer. The last corner has no segment of its own; there the arriving one counts.
    if (connection.corner[std::min(j, last - 1)].layer != start.layer) continue;
    // When the loop runs to the end, corner i becomes the last one and is reached by the segment
    // before it, which must therefore exist and be on the same layer.
    if (j == last && (i == 0 || connection.corner[i - 1].layer != start.layer)) continue;
    const auto loop = cornersOf(connection).subspan(i, j - i + 1);
    if (std::ranges::any_of(loop, hasTestPoint)) break;
    // Vias that would be cut must not join other copper. The one at the return is exempt if the
    // start has a via at that same place.
    if (hasJoiningVia(connection, i + 1, start.via ? j - 1 : j)) break;
    return j;
  }
  return 0;
}

bool cutSmallLoops(DbConn& connection) {
  if (isStub(connection)) return false;
  bool changed = false;
  for (int i = 0; i < lastCorner(connection) && connection.cornerCount >= 3; ++i) {
    if (isFixed(connection.corner[i]) || (i == 0 && connection.corner[0].layer == 0)) continue;
    if (const int end = endOfLoop(connection, i)) {
      DbCrn& corner = connection.corner[i];
      const DbCrn& back = connection.corner[end];
      if (end < lastCorner(connection))
        corner.width = back.width;  // of the track that goes on from here
      else if (back.via)
        corner.via = back.via;  // it leads on to the pad
      // Corner i stays and the return goes with the loop: back at corner 5 from corner 2, the
      // corners 3, 4 and 5 are erased.
      eraseCorners(connection, i + 1, end - i);
      changed = true;
    }
  }
  return changed;
}

// Goes through the inner corners only; the vias at both ends are left as they are.
bool mendVias(DbConn& connection) {
  const bool keepsAll = isStub(connection);
  bool changed = false;
  for (int i = 1; i < lastCorner(connection); ++i) {
    DbCrn& corner = connection.corner[i];
    const int before = connection.corner[i - 1].layer, after = corner.layer;
    if (before == 0 || after == 0 || hasTestPoint(corner)) continue;
    if (before != after && hasShapeOn(corner.via, before) && hasShapeOn(corner.via, after))
      continue;
    // On one layer a via goes, except on a stub or where keepsVia speaks for it.
    if (before == after && (!corner.via || keepsAll || keepsVia(connection, i))) continue;
    const int via = before == after ? 0 : viaPick(before, after);
    // If no via is found for a change of layer, the present one stays rather than being cleared.
    if (via == corner.via || (via == 0 && before != after)) continue;
    corner.via = uint8_t(via);
    changed = true;
  }
  return changed;
}

/// Where segments `a` and `b` cross, when the loop between them may be cut out.
std::optional<Point> loopCrossing(const DbConn& connection, int a, int b) {
  const DbCrn &p = connection.corner[a], &q = connection.corner[a + 1];
  const DbCrn &r = connection.corner[b], &s = connection.corner[b + 1];
  if (p.layer != r.layer || ((p.flags | s.flags) & kCornerLocked)) return std::nullopt;
  if (isArcPiece(connection, a) || isArcPiece(connection, b)) return std::nullopt;
  constexpr int kOnePoint = 1;
  Point at;
  // The crossing must lie on both segments. Corners a + 1 to b disappear with the loop, so none of
  // them may have a via that joins other copper.
  if (IntSegSeg(&at.x, &at.y, p.x, p.y, q.x, q.y, r.x, r.y, s.x, s.y) != kOnePoint ||
      !IntIsInSeg(at.x, at.y, p.x, p.y, q.x, q.y) || !IntIsInSeg(at.x, at.y, r.x, r.y, s.x, s.y) ||
      hasJoiningVia(connection, a + 1, b))
    return std::nullopt;
  return at;
}

bool reduce(DbConn& connection, bool beforeChanges) {
  bool changed = false;
  // Each step can make work for the others, so all three run in every round until none finds
  // anything. This ends because each change takes away at least one corner.
  for (;;) {
    const bool merged = mergeCoincident(connection);
    const bool straightened = mergeCollinear(connection, beforeChanges);
    if (!cutSmallLoops(connection) && !merged && !straightened) break;
    changed = true;
  }
  // The vias come last, when the layers are settled, and first in this expression, so that they
  // are mended even if something has changed before.
  return mendVias(connection) || changed;
}

// A free end has no pad and fails; an unrouted segment suits any pad.
bool hasPadOn(int component, int pin, int layer) {
  return component != 0 && (layer == 0 || hasShapeOn(CompGetPinPadstack(component, pin), layer));
}

}  // namespace

int connReduce(DbConn* connection) { return reduce(*connection, false); }
bool reduceRoute(DbConn* connection) { return reduce(*connection, true); }

int ConnUnwind(DbConn* connection, int firstCrn, int lastCrn, int* newCorner) {
  DbConn& route = *connection;
  if (route.cornerCount < 3) return 0;
  // A route from a pin back to itself, or with both ends free, may be a loop as a whole and is not
  // cut.
  if (route.fromComp == route.toComp && (route.fromPin == route.toPin || route.fromComp == 0))
    return 0;
  if (firstCrn < 0 || firstCrn > lastCrn) ComErrInt(2160230, firstCrn);
  if (lastCrn > lastCorner(route)) ComErrInt(2160240, lastCrn);

  const int cornersBefore = route.cornerCount;
  for (int before = 0; before != route.cornerCount;) {
    before = route.cornerCount;
    for (int a = 0; a < lastCrn; ++a) {
      // Starts from the far end, so the widest loop goes first. Neighbouring segments are left
      // out, as they always share a corner.
      for (int b = lastCorner(route) - 1; b > a + 1 && b >= firstCrn; --b) {
        const std::optional<Point> crossing = loopCrossing(route, a, b);
        if (!crossing) continue;
        // With a = 1 and b = 4, corner 4 moves to the crossing and keeps its layer and width,
        // corners 2 and 3 go, and the crossing is then corner 2. `lastCrn` falls by 2. Without any
        // crossing `newCorner` is not written.
        route.corner[b] = cornerLike(route.corner[b], *crossing);
        eraseCorners(route, a + 1, b - a - 1);
        *newCorner = a + 1;
        lastCrn -= b - a - 1;
        break;
      }
    }
  }
  return route.cornerCount != cornersBefore;
}

// Vias set before a 0 is returned stay set. With fewer than three corners there is no change of
// layer to serve, and the pads are not looked at.
int ViaAssignConn(DbConn* connection, int from, int to) {
  const int last = connection->cornerCount - 1;
  if (last < 2) return 1;
  to = std::min(to, last);
  // Begins at least one corner before `to`, even if `from` is not smaller.
  for (int i = std::max(std::min(from, to - 1), 0); i <= to; ++i) {
    DbCrn& corner = connection->corner[i];
    const int before = i > 0 ? connection->corner[i - 1].layer : 0, after = corner.layer;
    if (i == 0) {
      if (!hasPadOn(connection->fromComp, connection->fromPin, after)) return 0;
    } else if (after == 0) {
      continue;
    } else if (i == last) {
      if (!hasPadOn(connection->toComp, connection->toPin, before)) return 0;
    } else if (before == after) {
      // Where the layer stays, the via is cleared unless it has another purpose.
      if (!keepsVia(*connection, i)) corner.via = 0;
    } else if (before != 0 && !(hasShapeOn(corner.via, before) && hasShapeOn(corner.via, after))) {
      corner.via = uint8_t(viaPick(before, after));
      // No via joins these two layers, so the route cannot be made this way.
      if (corner.via == 0) return 0;
    }
  }
  return 1;
}
