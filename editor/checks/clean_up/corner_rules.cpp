// Single corners: those that lie on a via's pad, and right angles.
#include "editor/checks/clean_up/clean_up.h"
#include "zibdb/copper.h"

namespace {

int viaPadReach(int via, int layer, int extra) { return viaShape(via, layer).radius + extra; }

/// Whether the corner lies on the pad of the via at the corner beside it, but not on its centre.
bool nearVia(const Route& route, int corner, int viaCorner) {
  const DbCrn& segment = route.corner[std::min(corner, viaCorner)];
  const int via = route.corner[viaCorner].via;
  const int apart = distance(route.at(corner), route.at(viaCorner));
  return via && segment.layer && apart > 0 &&
         apart < viaPadReach(via, segment.layer, segment.width / 2);
}

/// Whether a neighbour of a shifted segment can take up the shift: it runs that way, and is long
/// enough.
bool takesUp(Point end, Point beyond, Point way) {
  if (end == beyond) return true;
  const int angle = segAngle(end, beyond), shift = segAngle({}, way);
  return areParallel(angle, shift) &&
         (angle != shift || distance(end, beyond) >= distance({}, way));
}

// ----------------------------------------------------------------------------------- via exits

/// The corner after the via at `v` lies on its pad.
bool viaExitFix(Track& track, int v, int level) {
  Route draft = track.route();
  const DbCrn via = draft.corner[v];
  if (!vertexMovable(draft, v + 1, via.layer) || padExitBad(draft)) return false;
  const Point a = draft.at(v), b = draft.at(v + 1), c = draft.at(v + 2);
  const int out = segAngle(a, b), onward = segAngle(b, c);
  const int reach = viaPadReach(via.via, via.layer, via.width);
  if (isOrthogonal(onward)) return moveSegment(track, draft, v, stepped({}, onward, reach), level);
  if (isOrthogonal(out) && v + 2 < draft.last()) {
    return moveSegment(track, draft, v + 1, stepped({}, out, reach - distance(a, b)), level) ||
           moveSegment(track, draft, v + 1, wayBetween(b, a), level);
  }
  draft.move(v + 1, isOrthogonal(out) ? Line{a, b}.foot(c) : c);
  return track.accept(draft);
}

bool viaExitScan(Track& track, int level) {
  const Route& route = track.route();
  bool changed = false;
  for (int v = 1; v + 1 < route.last(); ++v)
    if (!staysPut(route.corner[v]) && nearVia(route, v + 1, v))
      changed |= viaExitFix(track, v, level);
  return changed;
}

// -------------------------------------------------------------------------------- right angles

bool isRightCorner(const Route& route, int i) {
  return dirDiff(route.at(i), route.at(i - 1), route.at(i + 1)) == kQuarterTurn;
}

bool isFreeRightCorner(const Route& route, int i) {
  const int layer = route.corner[i - 1].layer;
  return layer && vertexMovable(route, i, layer) && isRightCorner(route, i);
}

/// The point on the way from the right angle at `vertex` to `end` that is as far from it as `model`
/// on the other leg. Turning the model keeps the line between the two exactly at 45 degrees.
Point asFarAs(Point vertex, Point model, Point end) {
  const Point left = turned(wayBetween(vertex, model), kQuarterTurn), leg = wayBetween(vertex, end);
  const bool isLeft = int64_t{left.x} * leg.x + int64_t{left.y} * leg.y > 0;
  return moved(vertex, isLeft ? left : turned(left, kHalf));
}

/// Shifts the segment before the corner's shorter leg, so that the leg vanishes.
bool straightenStair(Track& track, int i, bool isSecondShorter, int level) {
  const Route& route = track.route();
  if (isSecondShorter) track.reverse(), i = route.last() - i;
  const bool isDone =
      i >= 2 && moveSegment(track, route, i - 2, wayBetween(route.at(i - 1), route.at(i)), level);
  if (isSecondShorter) track.reverse();
  return isDone;
}

/// A diagonal takes the place of the shorter leg.
bool bevel(Track& track, int i, int level) {
  Route draft = track.route();
  const Point p = draft.at(i), before = draft.at(i - 1), after = draft.at(i + 1);
  const bool isSecondShorter = distance(p, after) <= distance(p, before);
  draft.move(i, isSecondShorter ? asFarAs(p, after, before) : asFarAs(p, before, after));
  if (cornerNearVia(draft, i) || (padExitBad(draft) && !padExitBad(track.route()))) return false;
  if (track.accept(draft, Track::kSoundExits)) return true;
  return isOrthogonal(segAngle(p, before)) && straightenStair(track, i, isSecondShorter, level);
}

/// Cuts the corner off, by as much as there is room for.
bool miter(Track& track, int i) {
  const Route& route = track.route();
  const Point p = route.at(i), before = route.at(i - 1), after = route.at(i + 1);
  const int grid = usableGrid(), width = route.corner[i].width;
  const int shorter = std::min(distance(p, before), distance(p, after));
  int cut = grid > width ? grid : 2 * width;
  if (cut > shorter) cut = shorter / 2;
  // On a very fine grid, half a step at a time would be thousands of tries.
  const int shrink = std::max({grid / 2, cut / 16, 1});
  do {
    Route draft = route;
    const Point first = pointAlong(p, before, cut);
    draft.move(i, first);
    if (draft.split(i, asFarAs(p, first, after)) && track.accept(draft, Track::kSoundExits))
      return true;
    cut = cut > shrink ? cut - shrink : cut / 2;
  } while (cut >= std::max(width / 2, 1));
  return false;
}

}  // namespace

bool vertexMovable(const Route& route, int corner, int layer) {
  const DbCrn& vertex = route.corner[corner];
  if (staysPut(vertex) || vertex.via || vertex.layer != layer) return false;
  const int first = std::max(corner - 1, 0), last = std::min(corner + 1, route.last());
  return std::none_of(route.corner + first, route.corner + last + 1, isArc);
}

bool cornerNearVia(const Route& route, int corner) {
  return (corner > 0 && nearVia(route, corner, corner - 1)) ||
         (corner < route.last() && nearVia(route, corner, corner + 1));
}

bool moveSegment(Track& track, Route draft, int s, Point way, int level) {
  if (s + 2 > draft.last() || way == Point{} || staysPut(draft.corner[s])) return false;
  const int layer = draft.corner[s].layer;
  if (layer == 0 || !vertexMovable(draft, s + 1, layer)) return false;
  // An end or a via stays, and a new segment leads from it to the shifted one.
  if (s == 0 || draft.corner[s].via || draft.corner[s - 1].layer != layer) {
    if (!draft.split(s, draft.at(s))) return false;
    ++s;
  }
  if (!vertexMovable(draft, s, layer)) return false;
  if (!takesUp(draft.at(s), draft.at(s - 1), way) ||
      !takesUp(draft.at(s + 1), draft.at(s + 2), way))
    return false;
  for (const int corner : {s, s + 1}) draft.move(corner, moved(draft.at(corner), way));
  if (level > 1 && (cornerNearVia(draft, s) || cornerNearVia(draft, s + 1))) return false;
  return track.accept(draft, Track::kSoundExits);
}

bool viaExitRule(Track& track, int level) {
  bool changed = viaExitScan(track, level);
  track.reverse();
  changed |= viaExitScan(track, level);
  track.reverse();
  return changed;
}

bool rightCornerRule(Track& track, int level) {
  bool changed = false;
  for (int i = 1; i < track.route().last(); ++i)
    if (isFreeRightCorner(track.route(), i)) changed |= bevel(track, i, level);
  return changed;
}

bool miterRule(Track& track, int) {
  bool changed = false;
  for (int i = 1; i < track.route().last(); ++i)
    if (isFreeRightCorner(track.route(), i)) changed |= miter(track, i);
  return changed;
}
