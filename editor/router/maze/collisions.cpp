/*
 * Measures a planned straight piece of copper against the objects in the routing window. The free
 * functions build a Probe, take candidate indices from the object map through gather(), and let
 * hits() judge them one by one: it passes over the piece's own net, goes through the layers and
 * hands over to the test for the entry's kind. Gathering uses the largest spacing of the piece's
 * class, so the exact tests only thin the list. MapCollide() and MapGatherConn() stop at the
 * candidates. Paths guarded by the shove are tested apart, by hitsGoal().
 */
#include "editor/router/maze/collisions.h"

#include "editor/base/octant.h"
#include "editor/router/shove/shove.h"
#include "editor/router/switches.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// kNoBlocker has to stay 0, as callers test a Blocker like a bool. In GatherBlockers() kMovable
// and kPad stay in the list, while kFixed ends the search.
enum Blocker { kNoBlocker, kMovable, kPad, kFixed };

/// The planned piece, and its tests against each kind of object.
class Probe {
 public:
  /// `entry` is the connection that it belongs to; without one (0) the largest spacing holds.
  Probe(Point a, Point b, int objClass, int layer, int extra, int entry, int towards)
      : a_(a),
        b_(b),
        line_(boxAround(a, b)),
        figure_(Figure::line(a, b, 2 * extra)),
        class_(objClass),
        layer_(layer),
        extra_(extra),
        entry_(entry),
        net_(entry ? UrObj(entry).net : 0),
        towards_(towards) {
    if (!UrObjValid) ComErrVoid(2167011);
    if (layer < 0 || layer > kMaxLayers) ComErrInt(2167012, layer);
    if (entry && UrObj(entry).kind != kConnectionEntry) ComErrInt(2167801, entry);
  }

  void gather(ObjList& list) const {
    list.clear();
    ObjMapGatherSeg(a_, b_, layer_, MzLevTable[layer_].rowMax[class_] + extra_, list);
  }

  Blocker hits(int index) const;
  bool meetsNothing() const;
  bool hitsGoal() const;

 private:
  int spacing(int layer, int otherClass, int otherNet) const {
    return objSpacing(layer, class_, net_, otherClass, otherNet);
  }
  int spacingOrLargest(int layer, int otherClass, int otherNet) const {
    return entry_ ? spacing(layer, otherClass, otherNet) : MzLevTable[layer].rowMax[class_];
  }
  // The cheap box test comes first. line_ has no width, so extra_ is added there; figure_ already
  // has it. With extra 4 and spacing 6 the boxes must come within 10, and then the gap is judged
  // against 6 alone.
  bool isTooCloseTo(const Figure& other, const Extents& box, int spacing) const {
    return areWithin(line_, box, extra_ + spacing) &&
           isTooClose(signedGap(figure_, other), spacing);
  }
  bool isBehind(const Extents& box) const;
  bool isAhead(Point from, Point to) const;

  Blocker hitsOn(int layer, const UrObjEntry& entry) const;
  Blocker segHitsPad(int layer, const UrObjEntry& entry) const;
  Blocker segHitsConn(int layer, const DbConn& other) const;
  bool hitsVia(int layer, const DbConn& other, int corner) const;
  bool hitsTrack(int layer, const DbConn& other, int corner) const;
  bool hitsTeardrops(int layer, const DbConn& other) const;
  Blocker segHitsObs(int layer, const UrObjEntry& entry) const;
  Blocker segHitsText(int layer, const UrObjEntry& entry) const;

  const Point a_, b_;
  const Extents line_;  ///< without its width
  const Figure figure_;
  const int class_, layer_, extra_, entry_, net_, towards_;
};

// One direction is enough to put a box behind, but it must lie wholly past the line: moving up
// from y 100, a box that ends at 99 is behind, one that ends at 100 is not. Without a direction
// nothing is behind.
bool Probe::isBehind(const Extents& box) const {
  return ((towards_ & kTowardsUp) && box.yMax < line_.yMin) ||
         ((towards_ & kTowardsDown) && box.yMin > line_.yMax) ||
         ((towards_ & kTowardsRight) && box.xMax < line_.xMin) ||
         ((towards_ & kTowardsLeft) && box.xMin > line_.xMax);
}

/// Whether a segment's line passes the first end on the side that the probe moves to.
bool Probe::isAhead(Point from, Point to) const {
  if (towards_ == kTowardsAnywhere || from == to) return true;
  if (gap(Figure::line(a_, b_), Figure::line(from, to)) < 1) return true;
  Point foot;
  // The segment's line is placed by the foot of the perpendicular from a_: for a level piece at y
  // 0 that moves up, a foot at y -3 lies behind.
  IntProjPoint(&foot.x, &foot.y, a_.x, a_.y, from.x, from.y, to.x, to.y);
  return !isBehind(boxAround(foot, foot));
}

Blocker Probe::segHitsPad(int layer, const UrObjEntry& entry) const {
  DbComp shadow;
  if (entry.flags & kEntryShadow) AltGetShadow(kKindComponent, entry.id, &shadow);
  const PlacedPad pad(entry.flags & kEntryShadow ? shadow : latestComp(entry.id), entry.sub);
  // Only the centre decides, so a pad whose centre is level with the piece still counts though
  // half of it lies behind.
  if (isBehind(boxAround(pad.at, pad.at))) return kNoBlocker;
  const std::optional<Figure> figure = pad.figure(layer);
  const int room = spacingOrLargest(layer, pad.objClass(), entry.net);
  return figure && isTooCloseTo(*figure, figure->extents(), room) ? kPad : kNoBlocker;
}

bool Probe::hitsVia(int layer, const DbConn& other, int corner) const {
  const Point at = placeOf(other.corner[corner]);
  const ViaShape via = viaShape(other.corner[corner].via, layer);
  if (!via || isBehind(boxAround(at, at))) return false;
  return isTooCloseTo(via.figure(at), boxAround(at, at, via.reach()),
                      spacing(layer, kViaClass, other.net));
}

bool Probe::hitsTrack(int layer, const DbConn& other, int corner) const {
  const Point from = placeOf(other.corner[corner]), to = placeOf(other.corner[corner + 1]);
  const int room = spacing(layer, kTrackClass, other.net);
  const Extents box = trackBox(other, corner);
  if (!areWithin(line_, box, extra_ + room)) return false;
  // An arc can bulge past its corners, so its whole box must be behind before it is ignored; a
  // straight segment is judged by its two ends.
  if (startsArc(other, corner))
    return !isBehind(box) && isTooCloseTo(trackFigure(other, corner), box, room);
  if (isBehind(boxAround(from, to))) return false;
  // A segment of width 0 keeps no spacing: it blocks only where the two centre lines meet.
  if (other.corner[corner].width == 0) return gap(Figure::line(a_, b_), Figure::line(from, to)) < 1;
  return isTooCloseTo(trackFigure(other, corner), box, room) && isAhead(from, to);
}

bool Probe::hitsTeardrops(int layer, const DbConn& other) const {
  const int room = spacing(layer, kTrackClass, other.net);
  for (int i = 0; i + 1 < other.cornerCount; ++i) {
    const DbCrn &from = other.corner[i], &to = other.corner[i + 1];
    // The box of the two corners does not bound the teardrop lines, so twice the track's width is
    // added: extra 4, room 6 and width 10 give 30.
    const int reach = extra_ + room + 2 * from.width;
    if (from.layer != layer || !areWithin(line_, boxAround(placeOf(from), placeOf(to)), reach))
      continue;
    for (const Figure& line : teardropsOf(other, i))
      if (!isBehind(line.extents()) && isTooCloseTo(line, line.extents(), room)) return true;
  }
  return false;
}

// Vias are tried first, then tracks, then teardrops, and the first hit decides. Arcs and
// connections with kConnNoShove give kFixed, the rest kMovable.
Blocker Probe::segHitsConn(int layer, const DbConn& other) const {
  const auto blocker = [&](bool atArc) {
    return atArc || (other.flags & kConnNoShove) ? kFixed : kMovable;
  };
  const int last = other.cornerCount - 1;
  for (int i = 0; i <= last; ++i) {
    if (!other.corner[i].via || !hitsVia(layer, other, i)) continue;
    return blocker(startsArc(other, i) || (i > 0 && isArc(other.corner[i - 1])));
  }
  const int reach = extra_ + spacing(layer, kTrackClass, other.net);
  const auto isFarOff = [&](const DbCrn& a, const DbCrn& b) {  // as nearly all segments are
    // The added 1 makes up for the halved width being rounded down: a width of 7 gives 3 + 1, not
    // less than 3.5. In 64 bits the sums below cannot overflow.
    const int64_t far = int64_t{reach} + a.width / 2 + 1;
    const bool isBeside =  // one guess for the four sides: which of them it is follows no pattern
        (std::min(a.x, b.x) > line_.xMax + far) | (std::max(a.x, b.x) < line_.xMin - far) |
        (std::min(a.y, b.y) > line_.yMax + far) | (std::max(a.y, b.y) < line_.yMin - far);
    // The box of these two corners does not bound an arc, so arcs go on to the exact test.
    return isBeside && !isArc(b);
  };
  for (int i = 0; i < last; i = nextCorner(other, i)) {
    if (other.corner[i].layer != layer || isFarOff(other.corner[i], other.corner[i + 1])) continue;
    if (hitsTrack(layer, other, i)) return blocker(startsArc(other, i));
  }
  return hasTeardrops() && hitsTeardrops(layer, other) ? blocker(false) : kNoBlocker;
}

Blocker Probe::segHitsObs(int layer, const UrObjEntry& entry) const {
  const ObstacleShape& shape = obstacleShape(entry.id, entry.sub);
  if (!shape.isOn(layer) || isBehind(shape.box)) return kNoBlocker;
  if (shape.kind == kObsCopperPour || shape.kind == kObsOpenLine) return kNoBlocker;
  // A keep-out for the other sort is ignored: a piece of the via class passes track keep-outs, one
  // of another class passes via keep-outs.
  if (shape.kind == (class_ == kViaClass ? kObsTrackKeepOut : kObsViaKeepOut)) return kNoBlocker;
  const int room = spacingOrLargest(layer, shape.objClass(), entry.net);
  // The ends are tested as well, because a piece wholly inside a closed shape may be far from all
  // its edges.
  const bool isHit =
      shape.excludes(a_) || shape.excludes(b_) ||
      std::ranges::any_of(shape.edgesOn(layer), [&](const ObstacleShape::Edge& edge) {
        return isTooCloseTo(edge.figure, edge.box, room);
      });
  return !isHit ? kNoBlocker : shape.kind == kObsSolidCopper ? kMovable : kFixed;
}

Blocker Probe::segHitsText(int layer, const UrObjEntry& entry) const {
  const DbText text = placedText(entry.id, entry.sub);
  if (text.layer != 0 && text.layer != layer) return kNoBlocker;
  // No gap is measured for text: being a candidate on this layer and not behind is enough to
  // block.
  return isBehind(textBlock(text).extents()) ? kNoBlocker : kFixed;
}

Blocker Probe::hitsOn(int layer, const UrObjEntry& entry) const {
  switch (entry.kind) {
    case kPadEntry:
      return segHitsPad(layer, entry);
    case kConnectionEntry: {
      const DbConn& other = latestConn(entry.id);
      const Blocker blocker = segHitsConn(layer, other);
      // ConnCommon() is asked only after a real hit; a connection that it matches with the probe's
      // own does not block.
      return blocker && entry_ && ConnCommon(UrObj(entry_).id, &other) ? kNoBlocker : blocker;
    }
    case kObstacleEntry:
      return segHitsObs(layer, entry);
    case kTextEntry:
      return segHitsText(layer, entry);
    default:
      return kFixed;
  }
}

Blocker Probe::hits(int index) const {
  const UrObjEntry& entry = UrObj(index);
  if (net_ > 0 && entry.net == net_) return kNoBlocker;
  if (layer_ != 0) return hitsOn(layer_, entry);
  for (const int layer : routingLayers)
    if (const Blocker blocker = hitsOn(layer, entry)) return blocker;
  return kNoBlocker;
}

bool Probe::meetsNothing() const {
  // The list is kept between calls to save allocations, so nothing called from hits() may come
  // back here.
  static ObjList candidates;
  gather(candidates);
  return std::ranges::all_of(candidates, [&](int index) { return hits(index) == kNoBlocker; });
}

// These paths come from shoveGuardedPaths() and not from the object map, so gather() cannot
// replace this test. entry_ must be set, which probeOf() ensures.
bool Probe::hitsGoal() const {
  if (entry_ == MzGoal.objIndex) return false;
  return std::ranges::any_of(shoveGuardedPaths(), [&](const DbConn* path) {
    return segHitsConn(layer_, *path) && !ConnCommon(UrObj(entry_).id, path);
  });
}

// Turns a caller's exchanged axes back: (3, 7) becomes (7, 3), left becomes down and right becomes
// up. Left and right together fall back to kTowardsAnywhere.
Probe probeOf(Point a, Point b, int objClass, int layer, int extra, int entry, bool isTransposed,
              int towards) {
  if (entry < 1) ComErrInt(2167020, entry);
  if (!isTransposed) return {a, b, objClass, layer, extra, entry, towards};
  if (towards & (kTowardsUp | kTowardsDown)) ComErrInt(2167023, towards);
  const int turned = towards == kTowardsLeft    ? kTowardsDown
                     : towards == kTowardsRight ? kTowardsUp
                                                : kTowardsAnywhere;
  return {transposed(a), transposed(b), objClass, layer, extra, entry, turned};
}

}  // namespace

void MapSegCollisions(Point a, Point b, int objClass, int layer, int extra, ObjList& list) {
  const Probe probe(a, b, objClass, layer, extra, 0, kTowardsAnywhere);
  probe.gather(list);
  std::erase_if(list, [&](int index) { return probe.hits(index) == kNoBlocker; });
}

void MapCollide(Point a, Point b, int objClass, int layer, int extra, bool isRect, ObjList& list) {
  // Also built for a rectangle: the constructor checks the window and the layer before MzLevTable
  // is indexed.
  const Probe probe(a, b, objClass, layer, extra, 0, kTowardsAnywhere);
  if (!isRect) return probe.gather(list);
  list.clear();
  ObjMapGatherBox(a, b, layer, MzLevTable[layer].rowMax[objClass], list);
}

void MapGatherConn(const DbConn* connection, int first, int last, ObjList& list) {
  if (!UrObjValid) ComErrVoid(2167081);
  if (first < 0) ComErrInt(2167080, first);
  if (last < first || last >= connection->cornerCount) ComErrInt(2167082, last);
  list.clear();
  static std::vector<CopperPiece> pieces;
  copperPieces(*connection, first, last, pieces);
  for (const CopperPiece& piece : pieces) {
    const DbCrn* const corner = connection->corner + piece.corner;
    if (piece.isVia()) {
      for (const int layer : routingLayers) {
        const ViaShape via = viaShape(corner->via, layer);
        const int margin = MzLevTable[layer].rowMax[kViaClass] + via.reach();
        if (via) ObjMapGatherBox(placeOf(*corner), placeOf(*corner), layer, margin, list);
      }
      continue;
    }
    const int margin = MzLevTable[piece.layer].rowMax[kTrackClass] + corner->width / 2;
    if (piece.teardrop)
      ObjMapGatherBox({piece.box.xMin, piece.box.yMin}, {piece.box.xMax, piece.box.yMax},
                      piece.layer, margin, list);
    else if (startsArc(*connection, piece.corner))
      ObjMapGatherArc(connArcGet(*connection, piece.corner), piece.layer, margin, list);
    else
      ObjMapGatherSeg(placeOf(corner[0]), placeOf(corner[1]), piece.layer, margin, list);
  }
}

int GatherBlockers(Point a, Point b, int objClass, int layer, int extra, int entry, ObjList& list,
                   bool transposed, int towards) {
  const Probe probe = probeOf(a, b, objClass, layer, extra, entry, transposed, towards);
  // Ends the search: the list shrinks to this one index and the result is 0. The index is taken by
  // value, since assign() overwrites the list that it may come from.
  const auto onlyBy = [&](int index) {
    list.assign(1, int16_t(index));
    return 0;
  };
  if (probe.hitsGoal()) return onlyBy(MzGoal.objIndex);
  probe.gather(list);
  // Sorts in place: pads lie before `pads`, movable objects from there to `i`, unmeasured ones
  // after. For {movable, none, pad} the second slot takes the last entry, giving {movable, pad},
  // and the pad is then swapped to the front. A list that ends up empty still returns 1.
  for (size_t i = 0, pads = 0; i < list.size();) {
    const Blocker blocker = probe.hits(list[i]);
    const UrObjEntry& other = UrObj(list[i]);
    // A connection that already has kEntryChanged is treated as fixed, so it is not offered for
    // pushing again.
    const bool hasMoved = other.kind == kConnectionEntry && (other.flags & kEntryChanged);
    if (blocker == kFixed || (blocker == kMovable && hasMoved)) return onlyBy(list[i]);
    if (blocker == kNoBlocker) {
      // `i` stays, because the entry moved in from the end has not been measured yet.
      list[i] = list.back();
      list.pop_back();
      continue;
    }
    if (blocker == kPad) std::swap(list[i], list[pads++]);
    ++i;
  }
  return 1;
}

bool isClearOfObjects(Point a, Point b, int objClass, int layer, int extra, int entry) {
  return probeOf(a, b, objClass, layer, extra, entry, false, kTowardsAnywhere).meetsNothing();
}

int GatherIsEmpty(Point a, Point b, int objClass, int layer, int extra, int entry,
                  bool transposed) {
  const Probe probe = probeOf(a, b, objClass, layer, extra, entry, transposed, kTowardsAnywhere);
  if (probe.hitsGoal()) {
    if (routerSwitches.trace) OutFormat("*GatherIsEmpty: goal blocks obj=%d", entry);
    return 0;
  }
  return probe.meetsNothing();
}
