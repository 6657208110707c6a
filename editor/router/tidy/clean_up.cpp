// Goes through the pairs of connections of one net that touch, one of them changed by the open
// edit, and has them joined. What comes of that is stored only if it is sound, so that the worst
// outcome is a pair that stays as it was.
#include "editor/clearances/closest_points.h"
#include "editor/router/room.h"
#include "editor/router/tidy/joining.h"
#include "editor/router/tidy/straightener.h"
#include "editor/router/tidy/tidy.h"

namespace {

const DbConn& storedOf(const CleanSlot& slot) { return latestConn(UrObj(slot.index).id); }

void load(CleanSlot& slot, int index) {
  slot.index = index;
  ConnCpy(&slot.route, &storedOf(slot));
  slot.changed = slot.reversed = false;
}

void reverseSlot(CleanSlot& slot) {
  ConnReverse(&slot.route);
  slot.reversed = !slot.reversed;
}

/// The layer on which a connection leaves a corner, or reaches its last one.
int layerAt(const DbConn& route, int corner) {
  return route.corner[std::min(corner, lastCorner(route) - 1)].layer;
}

// --------------------------------------------------------------------------- where they touch

/// A segment or a via of a connection, on one layer.
struct Piece {
  Point a, b;
  int layer, radius;
  ObjClass kind;
  int first, last;  ///< its corners
};

std::vector<Piece> piecesOf(const DbConn& route) {
  std::vector<Piece> pieces;
  const FreeRange range = freeRangeOf(route);
  for (int i = range.first; i < range.last; ++i) {
    const DbCrn& corner = route.corner[i];
    const Point at = placeOf(corner);
    if (isArcPiece(route, i) || !mzSegInMap(&corner)) continue;
    for (const int layer : routingLayers) {
      if (const int radius = viaRadius(corner.via, layer))
        pieces.push_back({at, at, layer, radius, kViaClass, i, i});
    }
    if (carriesTracks(corner.layer)) {
      pieces.push_back({at, placeOf(route.corner[i + 1]), corner.layer, corner.width / 2,
                        kTrackClass, i, i + 1});
    }
  }
  return pieces;
}

bool isWithin(const Piece& p, const Piece& q, int reach) {
  const auto areApart = [&](int p1, int p2, int q1, int q2) {
    return std::min(p1, p2) >= std::max(q1, q2) + reach ||
           std::min(q1, q2) >= std::max(p1, p2) + reach;
  };
  return !areApart(p.a.x, p.b.x, q.a.x, q.b.x) && !areApart(p.a.y, p.b.y, q.a.y, q.b.y) &&
         DistSegSeg(p.a.x, p.a.y, p.b.x, p.b.y, q.a.x, q.a.y, q.b.x, q.b.y) < reach;
}

bool findSpans(CleanSlot& a, CleanSlot& b) {
  for (CleanSlot* const slot : {&a, &b}) slot->spanStart = kMaxCorners, slot->spanEnd = -1;
  const auto widen = [](CleanSlot& slot, const Piece& piece) {
    slot.spanStart = std::min(slot.spanStart, piece.first);
    slot.spanEnd = std::max(slot.spanEnd, piece.last);
  };
  const std::vector<Piece> ofA = piecesOf(a.route);
  for (const Piece& q : piecesOf(b.route)) {
    for (const Piece& p : ofA) {
      if (p.layer != q.layer) continue;
      if (!isWithin(p, q, p.radius + q.radius + clearanceOn(p.layer, p.kind, q.kind))) continue;
      widen(a, p);
      widen(b, q);
    }
  }
  return a.spanEnd >= 0;
}

bool findCommonCorner(CleanSlot& a, CleanSlot& b) {
  for (a.join = a.spanStart; a.join <= a.spanEnd; ++a.join) {
    for (b.join = b.spanStart; b.join <= b.spanEnd; ++b.join) {
      if (a.place(a.join) == b.place(b.join) && !isArc(a.at(a.join)) && !isArc(b.at(b.join)) &&
          layerAt(a.route, a.join) == layerAt(b.route, b.join))
        return true;
    }
  }
  return false;
}

/// Gives both a corner where they first cross.
bool findCrossing(CleanSlot& a, CleanSlot& b) {
  a.join = b.join = -1;
  for (int i = a.spanStart; i < a.spanEnd; ++i) {
    if (!carriesTracks(a.at(i).layer) || isArcPiece(a.route, i)) continue;
    for (int j = b.spanStart; j < b.spanEnd; ++j) {
      if (b.at(j).layer != a.at(i).layer || isArcPiece(b.route, j)) continue;
      const auto [onA, onB] = closestSegSeg(a.place(i), a.place(i + 1), b.place(j), b.place(j + 1));
      if (onA != onB) continue;
      a.join = a.cornerAt(i, onA);
      b.join = b.cornerAt(j, onB);
      return a.join >= 0 && b.join >= 0;
    }
  }
  return false;
}

/// Finds where they touch, and the corner from which on they differ.
bool hitConn1Conn2(CleanSlot& a, CleanSlot& b) {
  if (!findSpans(a, b)) return false;
  const DbConn &first = a.route, &second = b.route;
  if (first.fromComp > 0 && first.fromComp == second.fromComp && first.fromPin == second.fromPin) {
    a.join = b.join = 0;
  } else if (!findCommonCorner(a, b)) {
    return findCrossing(a, b);
  }
  while (a.join < lastCorner(first) && b.join < lastCorner(second)) {
    const DbCrn *const p = &a.at(a.join), *const q = &b.at(b.join);
    if (placeOf(p[1]) != placeOf(q[1]) || p->layer != q->layer || p->width != q->width) break;
    ++a.join, ++b.join;
  }
  return true;
}

// ------------------------------------------------------------------------- storing the result

bool keepsItsEnds(const DbConn& route, const DbConn& stored) {
  const auto isKept = [&](int corner, int storedCorner, int component, int pin) {
    const int layer = layerAt(route, corner);
    return placeOf(route.corner[corner]) == placeOf(stored.corner[storedCorner]) &&
           (layer == layerAt(stored, storedCorner) ||
            (component > 0 && layer != 0 && mayEndOn(component, pin, layer)));
  };
  return isKept(0, 0, route.fromComp, route.fromPin) &&
         isKept(lastCorner(route), lastCorner(stored), route.toComp, route.toPin);
}

/// Whether each corner from `first` to `last` joins its layers, and each segment looks drawn.
bool isWellMade(const DbConn& route, int first, int last) {
  for (int i = first; i <= last; ++i) {
    const DbCrn& corner = route.corner[i];
    const int before = i > 0 ? route.corner[i - 1].layer : 0, after = layerAt(route, i);
    const bool changesLayer = before && after && before != after;
    if (changesLayer && !(hasShapeOn(corner.via, before) && hasShapeOn(corner.via, after)))
      return false;
    if (i == last || corner.layer == 0 || isArcPiece(route, i)) continue;
    if (corner.width == 0 || !isOctilinear(placeOf(corner), placeOf(route.corner[i + 1])))
      return false;
  }
  return true;
}

/// Where its net has a via already, another padstack would be a second hole.
void takeViasThere(DbConn& route, int first, int last, int self) {
  for (int i = first; i <= last; ++i) {
    DbCrn& corner = route.corner[i];
    if (corner.via == 0 || isHeld(corner) || hasTestPoint(corner)) continue;
    if (const int there = ownViaAt(placeOf(corner), self)) corner.via = uint8_t(there);
  }
}

/// Vias of one net may be one via, but not nearly one.
bool checkSpanVias(const CleanSlot& slot, int first, int last) {
  const auto span = cornersOf(slot.route).subspan(first, last - first + 1);
  if (std::ranges::none_of(span, &DbCrn::via)) return true;
  const auto crowds = [&](const DbCrn& other) {
    return other.via && std::ranges::any_of(span, [&](const DbCrn& own) {
             return own.via && placeOf(own) != placeOf(other) && viasAreClose(own, other);
           });
  };
  ObjList near;
  MapGatherConn(&slot.route, first, last, near);
  for (const int index : near) {
    const UrObjEntry& entry = UrObj(index);
    if (entry.kind != kConnectionEntry || index == slot.index) continue;
    if (std::ranges::any_of(cornersOf(latestConn(entry.id)), crowds)) return false;
  }
  return std::ranges::none_of(span, crowds) && std::ranges::none_of(span, [&](const DbCrn& own) {
           return own.via && isOnOwnPad(own.via, placeOf(own), slot.route.net);
         });
}

bool refused(const char* trace) {
  OutStr(trace);
  return false;
}

/// False when the slot has changed, and not for the better.
bool updateAlt(CleanSlot& slot) {
  if (!slot.changed) return true;
  if (slot.reversed) reverseSlot(slot);
  DbConn& route = slot.route;
  reduceRoute(&route);
  ConnFixWidth(&route, 0);
  const DbConn& stored = storedOf(slot);
  if (ConnCmp(&route, &stored)) return true;
  if (route.cornerCount < 2 || !keepsItsEnds(route, stored))
    return refused("updateAlt: changed source/target");

  const auto [first, last] = changedSpan(route, stored, false);
  if (first >= last) return false;
  takeViasThere(route, first, last, slot.index);
  if (!isWellMade(route, first, last)) return refused("updateAlt: Oblique segment");
  if (!CheckConnSpan({routingWindow}, UrObj(slot.index).id, &route, first, last) ||
      !checkSpanVias(slot, first, last))
    return refused("updateAlt: clean check");
  replaceConnection(slot.index, &route);
  return true;
}

// ------------------------------------------------------------------------------------ a pair

bool startAlike(const DbConn& a, const DbConn& b) {
  return (a.fromComp > 0 && a.fromComp == b.fromComp && a.fromPin == b.fromPin) ||
         (placeOf(a.corner[0]) == placeOf(b.corner[0]) && a.corner[0].layer != 0 &&
          a.corner[0].layer == b.corner[0].layer);
}

/// Turns one of the two round; four turns go through all ways in which they can lie, and back.
void turnPair(CleanSlot& a, CleanSlot& b, int turn) { reverseSlot(turn % 2 == 0 ? b : a); }

void cleanNeighbourConn(int index, int neighbour) {
  CleanSlot a, b;
  load(a, index);
  load(b, neighbour);
  if (a.route.cornerCount < 2 || b.route.cornerCount < 2) return;
  int turns = 0;
  for (; turns < 4 && !startAlike(a.route, b.route); ++turns) turnPair(a, b, turns);

  // From their common end; without one, in each of the four ways.
  for (int turn = 0; turn < (turns < 4 ? 1 : 4); ++turn) {
    if (turn > 0) turnPair(a, b, turn - 1);
    if (!hitConn1Conn2(a, b)) break;
    if (joinAtVias(a, b) == Joined::kSpoilt) return OutStr("updateAlt: clean failure");
  }
  // A via that `a` has left may be all that stands in the way of `b`.
  const bool isStored = updateAlt(b);
  if (a.changed && updateAlt(a) && !isStored) updateAlt(b);
}

bool haveViasNearlyOne(const DbConn& a, const DbConn& b) {
  for (const DbCrn& own : cornersOf(a)) {
    const auto isNearlyOne = [&](const DbCrn& other) {
      return other.via && placeOf(own) != placeOf(other) && viasAreClose(own, other);
    };
    if (own.via && std::ranges::any_of(cornersOf(b), isNearlyOne)) return true;
  }
  return false;
}

/// Later sweeps and the clean-up at their end mend what a sweep leaves.
bool isLastChance() {
  return MzGoal.routeMode != kModeSweep && MzGoal.routeMode != kModeWholeBoard;
}

void cleanNeighbour(int index, int neighbour) {
  const UrObjEntry &own = UrObj(index), &other = UrObj(neighbour);
  if (other.kind != kConnectionEntry || other.net != own.net || neighbour == index) return;
  cleanNeighbourConn(index, neighbour);
  // Where a via has to stay, for a third connection shares it, the neighbour's can go there.
  if (isLastChance() && haveViasNearlyOne(latestConn(own.id), latestConn(other.id)))
    cleanNeighbourConn(neighbour, index);
}

void cleanAround(const AltView& entry) {
  const DbConn& route = latestConn(entry.id);
  if (route.cornerCount < 2) return;
  ObjList near;
  MapGatherConn(&route, 0, lastCorner(route), near);
  for (auto index = near.rbegin(); index != near.rend(); ++index) cleanNeighbour(entry.obj, *index);
}

}  // namespace

int CleanAlt() {
  std::vector<AltView> entries = mappedConnectionsOfEdit();
  for (size_t k = 0; k < entries.size(); ++k) {
    cleanAround(entries[k]);
    if (k + 1 == entries.size())
      entries = mappedConnectionsOfEdit();  // neighbours have joined them
  }
  std::for_each(entries.rbegin(), entries.rend(), cleanAround);
  return 1;
}
