/*
 * Pushes copper and parts out of a band beside a line, and tells whether a place is free. MzPush
 * runs sweepBand, which gathers the blockers step by step and has each moved by PushConn or
 * pushComponent; pushes that these cause share the Shove, whose depth and call count end the
 * recursion. The other pushing functions wrap MzPush for tracks and vias. Places are given in
 * coordinates of the plane, so callers flip them first, except for pushAround, which flips by
 * itself.
 */
#include "editor/router/shove/push.h"

namespace {

// Shares the return value with the index of a blocker that stays, so a caller can rely only on 0
// against nonzero.
constexpr int kRefused = 1;
constexpr int kMostCalls = 239;  ///< of one push with all that it causes

int depthLimit(const Shove& shove) {
  if (shove.aligning) return 3;
  return MzGoal.shoveLevel >= kShoveDeep ? 24 : MzGoal.shoveLevel >= kShoveMedium ? 12 : 6;
}

bool moveAside(Shove& shove, const Sweep& sweep, int index) {
  switch (UrObj(index).kind) {
    case kConnectionEntry:
      return PushConn(shove, sweep, index);
    case kPadEntry:
      // Parts move only when the shove, the board and the absence of aligning all allow it.
      // Entries of other kinds are never moved.
      return shove.compPushEnabled && !shove.aligning && (boardHeader().flags & kBoardPushParts) &&
             pushComponent(shove, sweep, index);
    default:
      return false;
  }
}

/// Whether two connections of one net have a via in one place.
bool shareVia(int index, int other) {
  const UrObjEntry &a = UrObj(index), &b = UrObj(other);
  if (a.kind != kConnectionEntry || b.kind != kConnectionEntry || a.net != b.net) return false;
  // Only the place counts; the two vias may differ in type.
  return std::ranges::any_of(cornersOf(latestConn(a.id)), [&](const DbCrn& via) {
    const auto isThere = [&](const DbCrn& c) { return c.via && placeOf(c) == placeOf(via); };
    return via.via && std::ranges::any_of(cornersOf(latestConn(b.id)), isThere);
  });
}

bool anyShareVia(const ObjList& blockers) {
  for (size_t i = 1; i < blockers.size(); ++i)
    for (size_t k = 0; k < i; ++k)
      if (shareVia(blockers[i], blockers[k])) return true;
  return false;
}

/// All of them or, where some share a via, none: it must not come apart. 0, or the one that stays.
int moveAllAside(Shove& shove, const Sweep& sweep, const ObjList& blockers) {
  // Leaving the loop early destroys the trial and undoes the moves made so far. Without a shared
  // via there is no trial, and the blockers already moved stay where they went.
  std::optional<Trial> whole;
  if (anyShareVia(blockers)) whole.emplace();
  for (const int index : blockers)
    if (!moveAside(shove, sweep, index)) return index;
  if (whole) whole->keep();
  return 0;
}

/// Scans the band from its near side, a step at a time; its far side stays where it is.
int sweepBand(Shove& shove, Sweep sweep) {
  if (sweep.y1 > sweep.y2) std::swap(sweep.y1, sweep.y2);
  const int step = routingStep();
  ObjList blockers;
  for (int advanced = 0;; advanced += step) {
    // Gathering fails when something cannot be moved at all, and the front of the list then names
    // it.
    if (!GatherBlockers({sweep.x, sweep.y1}, {sweep.x, sweep.y2}, sweep.kind, sweep.plane.layer,
                        sweep.reach, sweep.self, blockers, sweep.plane.transposed,
                        sweep.dir > 0 ? kTowardsRight : kTowardsLeft))
      return blockers.front();
    Sweep front = sweep;  // as wide as the band was at its start
    // The blockers were gathered in the narrowed band, but they must clear all of it. Its height
    // grows by what the reach has lost.
    front.y1 -= advanced;
    front.y2 += advanced;
    if (const int staying = moveAllAside(shove, front, blockers)) return staying;
    // With a reach of 12 and a step of 5 the line stands at 0, 5 and 10 with reaches of 12, 7 and
    // 2, so the far side remains at 12 until the band is used up.
    sweep.reach -= step;
    if (sweep.reach <= 0) return 0;
    sweep.x += sweep.dir * step;
  }
}

std::optional<Extents> boxOfPad(const UrObjEntry& entry, int layer) {
  DbSymPad pad;
  PadRect rect;
  CompPadLoc(entry.id, entry.sub, layer, &pad, &rect);
  if (rect.shape == kShapeNone) return std::nullopt;
  return Extents{rect.xMin, rect.yMin, rect.xMax, rect.yMax};
}

std::optional<Extents> boxOfBareVia(const DbConn& connection, int layer, Point near) {
  const DbCrn* nearest = nullptr;
  const auto away = [&](const DbCrn* via) {
    return DistPointPoint(near.x, near.y, via->x, via->y);
  };
  // The two end corners are left out, which also makes the corner before the nearest via valid to
  // read.
  for (int i = 1; i < lastCorner(connection); ++i) {
    const DbCrn* const corner = connection.corner + i;
    if (viaRadius(corner->via, layer) && (!nearest || away(corner) < away(nearest)))
      nearest = corner;
  }
  // Bare means that neither adjoining segment runs on this layer. Otherwise a track leaves the via
  // here and there is no box.
  if (!nearest || nearest->layer == layer || nearest[-1].layer == layer) return std::nullopt;
  Extents box;
  box.add(placeOf(*nearest));
  box.grow(viaRadius(nearest->via, layer));
  return box;
}

}  // namespace

int MzPush(Shove& shove, const Sweep& sweep) {
  // Only the outermost push refills the allowance; nested ones draw on the same 239 calls, and the
  // next is refused.
  if (shove.depth == 0) shove.callsLeft = kMostCalls;
  if (--shove.callsLeft < 0 || shove.depth >= depthLimit(shove)) {
    OutStr(shove.callsLeft < 0 ? "*MzPush: loop control failure" : "*MzPush: recursion too deep");
    return kRefused;
  }
  ++shove.depth;
  const int blocker = sweepBand(shove, sweep);
  --shove.depth;
  return blocker;
}

// Results are dropped, so a caller has to ask isFree afterwards.
void pushBothWays(Shove& shove, Sweep sweep) {
  for (const int dir : {+1, -1}) {
    sweep.dir = dir;
    MzPush(shove, sweep);
  }
}

void pushAround(Shove& shove, int layer, Point at, int halfWidth) {
  for (const Plane plane : {Plane{layer, false}, Plane{layer, true}}) {
    const Point p = plane.flip(at);
    pushBothWays(shove, {plane, p.x, p.y, p.y, halfWidth, 0, kTrackClass, MzGoal.objIndex});
  }
}

// Stops at the first layer that refuses. What was pushed on the layers before stays pushed unless
// the caller holds a trial.
bool pushForVia(Shove& shove, int padstack, Point at, bool transposed, int dir, int self) {
  for (const int layer : routingLayers) {
    const int radius = viaRadius(padstack, layer);
    if (radius == 0) continue;
    if (MzPush(shove, {{layer, transposed}, at.x, at.y, at.y, radius, dir, kViaClass, self}))
      return false;
  }
  return true;
}

bool isFree(Plane plane, Point a, Point b, int halfWidth, int self, ObjClass kind) {
  return GatherIsEmpty(a, b, kind, plane.layer, halfWidth, self, plane.transposed);
}

std::optional<Extents> boxToJump(Plane plane, int index, Point at, int self) {
  const UrObjEntry& entry = UrObj(index);
  if (index == self || index == MzGoal.objIndex) return std::nullopt;
  std::optional<Extents> box;
  if (entry.kind == kPadEntry) box = boxOfPad(entry, plane.layer);
  if (entry.kind == kConnectionEntry)
    box = boxOfBareVia(latestConn(entry.id), plane.layer, plane.flip(at));
  if (!box) return std::nullopt;
  const ObjClass kind = entry.kind == kPadEntry ? kPadClass : kViaClass;
  // Grown by the spacing that a track of this connection needs, so the edge of the box is where
  // its copper may begin.
  box->grow(entrySpacing(plane.layer, kind, index, kTrackClass, self));
  return plane.flip(*box);
}
