#include "editor/placer/room/outline.h"

#include <array>
#include <span>

#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

using Ring = std::span<const Point>;  ///< the last point is the first again

std::array<Point, 5> ringOf(const Extents& b) {
  return {
      {{b.xMin, b.yMin}, {b.xMax, b.yMin}, {b.xMax, b.yMax}, {b.xMin, b.yMax}, {b.xMin, b.yMin}}};
}

/// 1 when p lies left of the way from a to b, -1 right of it, 0 on its line.
int sideOf(Point a, Point b, Point p) {
  const double left = (double(b.x) - a.x) * (double(p.y) - a.y);
  const double right = (double(b.y) - a.y) * (double(p.x) - a.x);
  return (left > right) - (left < right);
}

bool ringHolds(Ring ring, Point p) {
  bool inside = false;
  for (size_t i = 1; i < ring.size(); ++i) {
    const Point a = ring[i - 1], b = ring[i];
    if (p.y < std::min(a.y, b.y) || p.y > std::max(a.y, b.y)) continue;
    const int side = sideOf(a, b, p);
    if (side == 0 && isInside(p, boxAround(a, b))) return true;
    if ((a.y > p.y) != (b.y > p.y) && (side > 0) == (b.y > a.y)) inside = !inside;
  }
  return inside;
}

/// Upright edges that lie along one another, or end on one another, do not cross.
bool edgesCross(Ring small, const Extents& smallBox, Ring large) {
  for (size_t i = 1; i < large.size(); ++i) {
    const Point a = large[i - 1], b = large[i];
    const Extents edge = boxAround(a, b);
    if (!overlap(edge, smallBox)) continue;
    for (size_t k = 1; k < small.size(); ++k) {
      const Point c = small[k - 1], d = small[k];
      if (overlap(edge, boxAround(c, d)) && sideOf(a, b, c) * sideOf(a, b, d) <= 0 &&
          sideOf(c, d, a) * sideOf(c, d, b) <= 0)
        return true;
    }
  }
  return false;
}

bool hasEdgeNear(Ring ring, const Extents& box) {
  for (size_t i = 1; i < ring.size(); ++i)
    if (overlap(boxAround(ring[i - 1], ring[i]), box)) return true;
  return false;
}

bool shapeHolds(const ClosedShape& outer, Ring inner, const Extents& innerBox) {
  if (!holds(outer.box, innerBox)) return false;
  if (outer.isBox) return true;
  if (!hasEdgeNear(outer.corners, grown(innerBox, 1, 1))) return outer.holds(inner[0]);
  return !edgesCross(inner, innerBox, outer.corners) &&
         std::ranges::all_of(inner, [&](Point p) { return outer.holds(p); });
}

bool shapeMeets(const ClosedShape& shape, Ring other, const Extents& otherBox, bool otherIsBox) {
  if (!overlap(shape.box, otherBox)) return false;
  if (shape.isBox && otherIsBox) return true;
  return edgesCross(other, otherBox, shape.corners) ||
         std::ranges::any_of(other, [&](Point p) { return shape.holds(p); }) ||
         std::ranges::any_of(shape.corners, [&](Point p) { return ringHolds(other, p); });
}

/// Every edge runs along the box, and together they pass all its corners.
bool fillsItsBox(const ClosedShape& shape) {
  const Extents& box = shape.box;
  for (size_t i = 1; i < shape.corners.size(); ++i) {
    const Point a = shape.corners[i - 1], b = shape.corners[i];
    if (!(a.x == b.x && (a.x == box.xMin || a.x == box.xMax)) &&
        !(a.y == b.y && (a.y == box.yMin || a.y == box.yMax)))
      return false;
  }
  return std::ranges::all_of(ringOf(box),
                             [&](Point p) { return std::ranges::count(shape.corners, p) > 0; });
}

/// Calls visit(id, record) for the obstacles of two owners as the open edit has them. `first` and
/// `second` begin their chains in the table.
template <class Visit>
void forObstaclesOf(int owner, int first, int secondOwner, int second, Visit visit) {
  for (const auto& [whose, start] : {std::pair{owner, first}, std::pair{secondOwner, second}}) {
    for (int id = start; id != 0 && ObsGetPtr(id)->owner == whose; id = ObsNext(id))
      if (!AltGetObj(kKindObstacle, id)) visit(id, *ObsGetPtr(id));
  }
  for (const AltView& entry : editEntries(kKindObstacle)) {
    const auto& record = *static_cast<const DbObs*>(AltLoadPtr(entry.index)->record);
    if (!(entry.flags & kAltDeleted) && (record.owner == owner || record.owner == secondOwner))
      visit(entry.id, record);
  }
}

bool isDrawing(const PlOutline& outline) {
  return LevGetPtr(outline.layer)->flags & kLayerDocument;
}

/// Whether one outline of the board can be a slot, window or notch in another: on the same layer,
/// or on one of drawings. What bounds one copper layer by itself can not.
bool mayCut(const PlOutline& inner, const PlOutline& outer) {
  return inner.kind == kObsBoardOutline && outer.kind == kObsBoardOutline &&
         (inner.layer == outer.layer || isDrawing(inner)) && outer.meets(inner);
}

/// Drawn on a layer of drawings, an opening leaves at least a quarter of the board; what leaves
/// less is the board once more, and bounds nothing. On the board's own layer it leaves half; what
/// leaves less is the board in its rails, for the router, too, keeps within the smaller outline.
/// Drawings come last and find the smallest outline that they meet: a slot is cut out of the board
/// and not out of its rails.
void findOpenings(std::vector<PlOutline>& outlines) {
  constexpr double kLargestDrawn = 0.75, kLargestOnLayer = 0.5;
  std::ranges::sort(outlines, {}, [](const PlOutline& outline) {
    return std::pair(isDrawing(outline), -surfaceOf(outline));
  });
  for (auto inner = outlines.begin(); inner != outlines.end(); ++inner) {
    const auto before = std::ranges::subrange(outlines.begin(), inner) | std::views::reverse;
    const auto outer =
        std::ranges::find_if(before, [&](const PlOutline& o) { return mayCut(*inner, o); });
    if (outer == before.end()) continue;
    const double largest = isDrawing(*inner) ? kLargestDrawn : kLargestOnLayer;
    if (surfaceOf(*inner) <= largest * surfaceOf(*outer))
      inner->kind = kObsComponentKeepOut, inner->layer = inner->value = 0;
    else if (isDrawing(*inner))
      inner->kind = kObsTrack;
  }
}

/// Height limits and groups are about placement outlines; all else heeds every area.
bool isExempt(const PlOutline& a, const PlOutline& b, int group) {
  if (a.kind == kObsPlacementOutline) return !areaApplies(b.kind, b.value, a.value, group);
  if (b.kind == kObsPlacementOutline) return !areaApplies(a.kind, a.value, b.value, group);
  return false;
}

/// Whether the rules let the two be where they like. A machine needs its room only among the
/// components that were set before.
bool ignoreEachOther(const PlOutline& mine, int group, const PlOutline& other) {
  const bool iInsert = mine.kind == kObsInsertionOutline;
  const bool itInserts = other.kind == kObsInsertionOutline;
  if (!mine.isOn(other.layer) || (iInsert && itInserts)) return true;
  if (other.component != 0 && other.insertOrder != mine.insertOrder)
    return other.insertOrder > mine.insertOrder ? iInsert : itInserts;
  if (iInsert) return other.kind != kObsPlacementOutline;
  if (itInserts) return mine.kind != kObsPlacementOutline;
  return isExempt(mine, other, group);
}

}  // namespace

double surfaceOf(const ClosedShape& shape) {
  double area = 0;
  for (size_t i = 1; i < shape.corners.size(); ++i) {
    const Point a = shape.corners[i - 1], b = shape.corners[i];
    area += (double(a.x) * b.y - double(b.x) * a.y) / 2;
  }
  return std::abs(area);
}

bool ClosedShape::holds(Point p) const { return ringHolds(corners, p); }
bool ClosedShape::holds(const ClosedShape& inner) const {
  return shapeHolds(*this, inner.corners, inner.box);
}
bool ClosedShape::holds(const Extents& inner) const {
  return shapeHolds(*this, ringOf(inner), inner);
}
bool ClosedShape::meets(const ClosedShape& other) const {
  return shapeMeets(*this, other.corners, other.box, other.isBox);
}
bool ClosedShape::meets(const Extents& other) const {
  return shapeMeets(*this, ringOf(other), other, true);
}

void putOrigin(DbComp& component, Point origin) {
  shifted(boxOf(component), wayBetween({component.x, component.y}, origin)).storeIn(component);
  component.x = origin.x;
  component.y = origin.y;
}

Point placementStep() {
  const dbView& header = boardHeader();
  const auto step = [&](int grid) {
    return std::max(grid > 0 ? grid : int{header.routingGrid}, 1);
  };
  return {step(header.placementGridX), step(header.placementGridY)};
}

bool rulesPlacing(int kind) {
  return kind == kObsBoardOutline ||
         (kind >= kObsComponentKeepIn && kind <= kObsInsertionOutline) || kind == kObsGroupKeepIn ||
         kind == kObsGroupKeepOut;
}

PlOutline outlineOf(int obstacle, const DbObs& record, int component, const DbComp& place) {
  const ScratchObs placed;
  ObsCpy(placed.get(), &record);
  if (component != 0) ObsRotate(placed.get(), place.x, place.y, place.rotation);
  if (placed->flags & (kObsArcs | kObsCircle)) ObsToPoly(placed.get());

  PlOutline outline;
  outline.component = component;
  outline.obstacle = obstacle;
  outline.kind = record.kind;
  outline.layer = record.layer;
  outline.value = record.width;
  outline.insertOrder = place.insertOrder;
  outline.corners.reserve(placed->cornerCount + 1);
  for (const DbCrn& corner : std::span(placed->corner, placed->cornerCount)) {
    outline.corners.push_back({corner.x, corner.y});
    outline.box.add(outline.corners.back());
  }
  if (outline.corners.empty()) return outline;
  if (outline.corners.back() != outline.corners[0]) outline.corners.push_back(outline.corners[0]);
  outline.isBox = fillsItsBox(outline);
  return outline;
}

std::vector<PlOutline> outlinesOf(int component, const DbComp& place) {
  const int own = KindIdValid(kKindComponent, component) ? ObsCompFirst(component) : 0;
  const int shared =
      KindIdValid(kKindFootprint, place.footprint) ? ObsSymFirst(place.footprint) : 0;
  std::vector<PlOutline> outlines;
  forObstaclesOf(-component, own, place.footprint > 0 ? place.footprint : -component, shared,
                 [&](int id, const DbObs& record) {
                   if (rulesPlacing(record.kind) && record.cornerCount > 0)
                     outlines.push_back(outlineOf(id, record, component, place));
                 });
  return outlines;
}

std::vector<PlOutline> boardOutlines(bool (*wanted)(int kind)) {
  std::vector<PlOutline> outlines;
  forObstaclesOf(0, ObsBoardFirst(), 0, 0, [&](int id, const DbObs& record) {
    if (wanted(record.kind) && record.cornerCount > 0)
      outlines.push_back(outlineOf(id, record, 0, {}));
  });
  findOpenings(outlines);
  std::ranges::sort(outlines, {}, &PlOutline::obstacle);
  std::erase_if(outlines, [=](const PlOutline& outline) { return !wanted(outline.kind); });
  return outlines;
}

bool areaApplies(int kind, int value, int height, int group) {
  constexpr double kLeastLimitInches = 0.0019;  // below it the field holds a line width
  switch (kind) {
    case kObsComponentKeepIn:
    case kObsComponentKeepOut:
      return height >= value || value * boardHeader().baseUnitInches <= kLeastLimitInches;
    case kObsGroupKeepIn:
    case kObsGroupKeepOut:
      return group != 0 && group == value;
    default:
      return true;
  }
}

bool testObsObs(const PlOutline& mine, int group, const PlOutline& other) {
  if (ignoreEachOther(mine, group, other)) return true;
  return other.isKeepIn() ? other.holds(mine) : !other.meets(mine);
}

double PlTreeScoreObsObs(const PlOutline& mine, int group, const PlOutline& other) {
  constexpr double kPerArea = 1e7;
  if (mine.kind == kObsInsertionOutline || other.kind == kObsInsertionOutline ||
      !mine.isOn(other.layer) || isExempt(mine, other, group))
    return 0;
  const double shared = plBoxOverlap<double>(mine.box, other.box);
  return kPerArea * (other.isKeepIn() ? areaOf(mine.box) - shared : shared);
}
