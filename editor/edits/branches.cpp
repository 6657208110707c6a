/*
 * Moves a branch over to the new course of a track that it used to join and follow. The old and
 * new tracks are cut down to the stretch where they differ. Then the corner is sought from which
 * the branch runs on along the old stretch to its end, and its arriving segment is led to the
 * nearest fitting point of the new one. The work is done on scratch copies, and the branch is
 * written only when every test has passed. Both directions of branch and track are tried, as the
 * search only looks forward.
 */
#include "editor/edits/branches.h"

#include <cmath>
#include <optional>
#include <vector>

#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/lengths.h"
#include "zibdb/scratch.h"

namespace {

using Corners = std::span<const DbCrn>;

/// What of a track an edit has replaced, and by what, both between the same two corners.
struct Change {
  // Views into the two connections, good only until one of them is turned round or changed.
  Corners was, is;
};

// Drops equal segments from both ends but leaves at least two corners on each side. With A B C D
// before and A B E D after, B C D and B E D remain. Widths are not compared.
Change changeBetween(const DbConn& was, const DbConn& is) {
  Corners a = cornersOf(was), b = cornersOf(is);
  const auto areAlike = [](const DbCrn& p, const DbCrn& q) {
    return placeOf(p) == placeOf(q) && p.layer == q.layer;
  };
  const auto mayShrink = [&] { return std::min(a.size(), b.size()) > 2; };
  while (mayShrink() && areAlike(a[0], b[0]) && placeOf(a[1]) == placeOf(b[1]))
    a = a.subspan(1), b = b.subspan(1);
  while (mayShrink() && areAlike(a.end()[-2], b.end()[-2]) &&
         placeOf(a.back()) == placeOf(b.back()))
    a = a.first(a.size() - 1), b = b.first(b.size() - 1);
  return {a, b};
}

double distance(const DbCrn& a, const DbCrn& b) {
  return std::hypot(double(a.x) - b.x, double(a.y) - b.y);
}

double lengthOf(Corners way) {
  double length = 0;
  for (size_t i = 1; i < way.size(); ++i) length += distance(way[i - 1], way[i]);
  return length;
}

bool liesOn(const DbCrn& corner, const DbCrn& a, const DbCrn& b) {
  constexpr double kInches = 0.0002;
  return DistPointSeg(corner.x, corner.y, a.x, a.y, b.x, b.y) <= lengthOfInches(kInches);
}

/// From a corner of the branch, which lies on that segment of the way, both run on alike.
struct Junction {
  int corner, segment;
};

// Takes the first inner corner of the branch from which every later corner of the way matches in
// place and layer. The branch may go on beyond the end of the way.
std::optional<Junction> junctionOf(const DbConn& branch, Corners way) {
  const int end = int(way.size()) - 1;
  const auto runsAlong = [&](int corner, int segment) {
    for (; segment < end; ++corner, ++segment)
      if (way[segment].layer == 0 || branch.corner[corner].layer != way[segment].layer ||
          placeOf(branch.corner[corner + 1]) != placeOf(way[segment + 1]))
        return false;
    return true;
  };
  for (int corner = 1; corner < lastCorner(branch); ++corner)
    for (int segment = std::max(end - lastCorner(branch) + corner, 0); segment < end; ++segment)
      if (liesOn(branch.corner[corner], way[segment], way[segment + 1]) &&
          runsAlong(corner, segment))
        return Junction{corner, segment};
  return {};
}

/// The way from where the line from `before` over `joint` meets it, next to `joint`. A link may
/// begin anywhere. Empty when they do not meet.
std::vector<DbCrn> wayOnFrom(const DbCrn& before, const DbCrn& joint, Corners way) {
  constexpr int kOnePoint = 1;
  const Point ahead = wayBetween(placeOf(before), placeOf(joint));
  const auto meets = [&](const DbCrn& a, const DbCrn& b, Point& at) {
    // A link has no direction to keep: it goes to the foot of the perpendicular from the joint, or
    // to the nearer end of the segment if that falls outside.
    if (before.layer == 0) {
      IntProjPoint(&at.x, &at.y, joint.x, joint.y, a.x, a.y, b.x, b.y);
      if (!IntIsInSeg(at.x, at.y, a.x, a.y, b.x, b.y))
        at = placeOf(distance(a, joint) < distance(b, joint) ? a : b);
      return true;
    }
    if (IntSegSeg(&at.x, &at.y, before.x, before.y, joint.x, joint.y, a.x, a.y, b.x, b.y) !=
            kOnePoint ||
        !IntIsInSeg(at.x, at.y, a.x, a.y, b.x, b.y))
      return false;
    // The point may lie short of the joint or beyond it, but not behind `before`. From (0,0) over
    // (10,0), a crossing at (14,0) gives 140 and counts; one at (-4,0) gives -40 and does not.
    const Point there = wayBetween(placeOf(before), at);
    return double(ahead.x) * there.x + double(ahead.y) * there.y > 0;
  };
  std::vector<DbCrn> nearest;
  for (size_t i = 0; i + 1 < way.size(); ++i) {
    Point at;
    if (way[i].layer != (before.layer ? before.layer : joint.layer) ||
        !meets(way[i], way[i + 1], at))
      continue;
    const DbCrn start = at == placeOf(way[i]) ? way[i] : cornerLike(way[i], at);
    if (!nearest.empty() && distance(start, joint) >= distance(nearest[0], joint)) continue;
    nearest.assign(way.begin() + i, way.end());
    nearest[0] = start;
    // Without this the way would begin with a segment of no length. One corner alone may be left.
    if (at == placeOf(way[i + 1])) nearest.erase(nearest.begin());
  }
  return nearest;
}

bool hasRoom(int id, const DbConn& branch, int segment) {
  const DbCrn &a = branch.corner[segment], &b = branch.corner[segment + 1];
  const Extents box = boxAround(placeOf(a), placeOf(b), a.width);
  const IndexedBoard board(&box);
  return CheckConnSpan({.scope = board, .rules = spacingOnly()}, id, &branch, segment, segment + 1);
}

/// Whether it has a via there that does not belong to the track.
bool hasOwnVia(const DbCrn& corner, Corners track) {
  return corner.via && std::ranges::none_of(track, [&](const DbCrn& other) {
           return other.via && placeOf(other) == placeOf(corner);
         });
}

bool leadOn(int id, DbConn& branch, const Change& change, const Extents& area) {
  const std::optional<Junction> junction = junctionOf(branch, change.was);
  if (!junction) return false;
  const auto [corner, segment] = *junction;
  const DbCrn before = branch.corner[corner - 1], joint = branch.corner[corner];
  // So many segments are shared with the old track; the corners they start from are replaced, the
  // one at their end stays.
  const int count = int(change.was.size()) - 1 - segment;
  const Corners shared = cornersOf(branch).subspan(corner, count + 1);
  const auto mustStay = [&](const DbCrn& c) {
    return isHeld(c) || isArc(c) || hasTestPoint(c) || hasOwnVia(c, change.was);
  };
  // The last test refuses a branch that already ran along the old segment before this corner,
  // which is then no real junction.
  if (std::ranges::any_of(shared.first(count), mustStay) ||
      hasJoiningVia(branch, corner, corner + count - 1) ||
      liesOn(before, change.was[segment], change.was[segment + 1]))
    return false;

  const std::vector<DbCrn> onward = wayOnFrom(before, joint, change.is);
  if (onward.empty() || !isInside(placeOf(joint), area) || !isInside(placeOf(onward[0]), area))
    return false;
  const double longer =
      before.layer != 0 ? distance(before, onward[0]) - distance(before, joint) : 0;
  // A longer last segment must not cost more than the shared copper it replaces: 4 more against 3
  // shared is refused, against 5 it is taken. A link costs nothing.
  if (longer > lengthOf(shared)) return false;

  const ScratchConn led;
  ConnCpy(led.get(), &branch);
  const int segments = int(onward.size()) - 1;
  // The last corner of the new way is left out, since the branch keeps its own there with all that
  // follows it. It only takes over the via if it has none.
  if (!replaceCorners(*led, corner, count, Corners(onward).first(segments))) return false;
  DbCrn& end = led->corner[corner + segments];
  if (!end.via) end.via = onward.back().via;
  // A segment that got shorter covers only ground it had before, so only a longer one is checked.
  if (longer > 0 && !hasRoom(id, *led, corner - 1)) return false;
  ConnCpy(&branch, led.get());
  return true;
}

}  // namespace

bool leadBranchOn(int id, DbConn& branch, const DbConn& was, const DbConn& is,
                  const Extents& area) {
  const ScratchConn before, after;
  ConnCpy(before.get(), &was), ConnCpy(after.get(), &is);
  const Change change = changeBetween(*before, *after);
  // What an edit leaves unrouted takes no branch along.
  const auto isNoTrack = [](const DbCrn& corner) { return corner.layer == 0 || isArc(corner); };
  if (std::ranges::any_of(change.is.first(change.is.size() - 1), isNoTrack)) return false;

  bool isLed = false;
  // The branch is turned in each of the four rounds, also after a success, so it ends up in its
  // own direction again. The stretch is worked out anew each time because turning invalidates the
  // views.
  for (const bool turnsTrack : {false, true, false, true}) {  // each of them may run either way
    isLed = isLed || leadOn(id, branch, changeBetween(*before, *after), area);
    ConnReverse(&branch);
    if (turnsTrack) ConnReverse(before.get()), ConnReverse(after.get());
  }
  return isLed;
}
