// Gives each via of a path a spot where it fits on all layers: where it is, by pushing, or a few
// half steps away. The path then runs to the old place, on to the via, and back on the other layer.
#include <bitset>

#include "editor/base/host.h"
#include "editor/router/shove/push.h"

namespace {

constexpr int kNearbySteps = 3;  ///< reaches the four grid points around the crossing of two lanes
constexpr int kHastySteps = 6;
constexpr int kMostSteps = 12;
constexpr int kGapInGrids = 4;  ///< that is left unrouted beside a via without a spot

/// Sides of a spot, as bits.
struct Side {
  int bit, opposite;
  bool transposed;
  int dir;
};
constexpr Side kSides[] = {
    {1, 2, true, +1}, {2, 1, true, -1}, {4, 8, false, -1}, {8, 4, false, +1}};
constexpr int kAllSides = 0x0F;
constexpr int kNotFree = 0x10;  ///< though no side may be to blame

class SpotSearch {
 public:
  SpotSearch(Shove& shove, const DbCrn& via, int layerBefore, bool mustStay)
      : shove_(shove), via_(via), layerBefore_(layerBefore), mustStay_(mustStay) {}

  /// The way to the spot that was cleared, backwards: that spot first, the via's own place last.
  std::optional<std::vector<Point>> find();

 private:
  int budget() const;
  bool searchAnew(int steps);
  bool search(Point at, int steps, int closedSides);
  bool visit(Cell);
  int sidesOffViaGrid(Point at) const;
  Point stepFrom(Point at, const Side&) const;
  int clearSpot(Point at);
  int clearSpotOn(int layer, Point at);

  static constexpr int kVisitedSide = 2 * kMostSteps + 1;

  Shove& shove_;
  const DbCrn via_;
  const int layerBefore_;
  const bool mustStay_;
  const int halfGrid_ = std::max(UrState.grid / 2, 1);
  const int viaGrid_ = boardHeader().viaGrid;
  const int self_ = MzGoal.objIndex;
  const Cell home_ = cellOf(placeOf(via_));
  bool marksFailures_ = false;
  std::bitset<kVisitedSide * kVisitedSide> visited_;
  std::vector<Point> way_;
};

/// Enough steps to get past a via of the same size.
int SpotSearch::budget() const {
  int reach = 0;
  for (const int layer : routingLayers) {
    if (const int radius = viaRadius(via_.via, layer))
      reach = std::max(reach, radius + clearanceOn(layer, kViaClass, kViaClass));
  }
  reach += std::max(viaGrid_ - UrState.grid, 0);
  const bool hasty = isFastPass() || MzGoal.limitAttempts;
  return std::min(4 * reach / UrState.grid + 2, hasty ? kHastySteps : kMostSteps);
}

std::optional<std::vector<Point>> SpotSearch::find() {
  const int steps = budget();
  if (searchAnew(kNearbySteps)) return way_;
  marksFailures_ = true;
  if (searchAnew(steps) || (steps < kMostSteps && searchAnew(std::min(3 * steps, kMostSteps))))
    return way_;
  return std::nullopt;
}

bool SpotSearch::searchAnew(int steps) {
  visited_.reset();
  return search(placeOf(via_), steps, mustStay_ ? kAllSides : 0);
}

bool SpotSearch::visit(Cell cell) {
  const int x = cell.x - home_.x + kMostSteps, y = cell.y - home_.y + kMostSteps;
  if (x < 0 || y < 0 || x >= kVisitedSide || y >= kVisitedSide || !innerCells().holds(cell))
    return false;
  if (visited_[y * kVisitedSide + x]) return false;
  visited_.set(y * kVisitedSide + x);
  return true;
}

/// The sides on which the via grid is to be sought; 0 on the grid, and for a via that somebody has
/// fixed where it is.
int SpotSearch::sidesOffViaGrid(Point at) const {
  if (isHeld(via_) || hasTestPoint(via_)) return 0;
  int sides = 0;
  for (const Side& side : kSides) {
    if (viaGrid_ > 0 && (side.transposed ? at.y : at.x) % viaGrid_ != 0) sides |= side.bit;
  }
  return sides;
}

Point SpotSearch::stepFrom(Point at, const Side& side) const {
  int& along = side.transposed ? at.y : at.x;
  const int grid = viaGrid_ > 0 ? viaGrid_ : UrState.grid;
  const int line = side.dir > 0 ? roundedDown(along, grid) + grid : roundedUp(along, grid) - grid;
  along = std::abs(line - along) <= halfGrid_ + 1 ? line : along + side.dir * halfGrid_;
  return at;
}

/// 0 when the spot is free; else kNotFree, and the sides on which it is no use to look further.
int SpotSearch::clearSpotOn(int layer, Point at) {
  const int radius = carriesTracks(layer) ? viaRadius(via_.via, layer) : 0;
  if (radius == 0) return 0;
  const auto isClear = [&] { return isFree({layer}, at, at, radius, self_, kViaClass); };
  const auto push = [&](const Side& side, int reach) {
    const Plane plane{layer, side.transposed};
    const Point p = plane.flip(at);
    return MzPush(shove_, {plane, p.x, p.y, p.y, reach, side.dir, kViaClass, self_}) == 0;
  };
  if (isClear()) return 0;

  int refused = 0;
  for (const int k : {3, 2, 0, 1}) {
    if (!push(kSides[k], radius)) refused |= kSides[k].bit;
    if (kSides[k].dir < 0 && isClear()) return 0;
  }
  for (const Side& side : kSides) {
    if (!(refused & side.bit)) continue;
    const Point next = stepFrom(at, side);
    if (push(side, halfGrid_) || isFree({layer}, next, next, 1, self_, kViaClass))
      refused &= ~side.bit;
  }
  return refused == 0 && isClear() ? 0 : refused | kNotFree;
}

int SpotSearch::clearSpot(Point at) {
  if (!mustStay_ && isOnOwnPad(via_.via, at, UrObj(self_).net)) return kNotFree;
  int blocked = clearSpotOn(layerBefore_, at);
  blocked |= clearSpotOn(via_.layer, at);
  for (const int layer : routingLayers) {
    if (!blocked && layer != layerBefore_ && layer != via_.layer) blocked = clearSpotOn(layer, at);
  }
  return blocked;
}

bool SpotSearch::search(Point at, int steps, int closedSides) {
  const Cell cell = cellOf(at);
  if (!visit(cell)) return false;
  const int site = ViaCellGet(cell, via_.via);
  const int offGrid = sidesOffViaGrid(at);  // nothing is pushed for a spot that is only passed
  const int blocked = offGrid ? kAllSides & ~offGrid : clearSpot(at);
  if (!offGrid && !blocked) {
    way_ = {at};
    return !(site & kViaInObstacle) || mustStay_;
  }
  if (steps < 2 || (!offGrid && (site & kViaAtPad))) return false;

  if (!offGrid) closedSides |= blocked;
  for (const Side& side : kSides) {
    if ((closedSides | blocked) & side.bit) continue;
    Trial trial;
    if (!search(stepFrom(at, side), steps - 1, closedSides | side.opposite)) continue;
    trial.keep();
    way_.push_back(at);
    return true;
  }
  if (marksFailures_) ViaAreaMark(CellBox{cell, cell}.grown(2), via_.via, kViaFailed);
  return false;
}

/// Puts the via of corner `i` at the head of `way`. Returns how many corners that added; -1: no
/// room.
int leadToSpot(DbConn& path, int i, const std::vector<Point>& way) {
  if (way.size() == 1) return 0;
  std::vector<DbCrn> detour;
  for (size_t k = way.size() - 1; k > 0; --k)
    detour.push_back(cornerLike(path.corner[i - 1], way[k]));
  detour.push_back(path.corner[i]);
  moveTo(detour.back(), way.front());
  for (size_t k = 1; k < way.size(); ++k) detour.push_back(cornerLike(path.corner[i], way[k]));
  return replaceCorners(path, i, 1, detour) ? int(detour.size()) - 1 : -1;
}

/// Takes the via of corner `i` out, closes its spot, and leaves a gap there that can be routed.
void stitchFailure(DbConn& path, int i) {
  const Point at = placeOf(path.corner[i]);
  const Cell cell = cellOf(at);
  const int via = std::exchange(path.corner[i].via, 0);
  if (ViaCellGet(cell, via) & kViaInObstacle) {
    OutStr("stitchFailure: bad via loc");
    for (const int layer : routingLayers) closeCells({cell, cell}, layer, cellCodes(kCellTooTight));
  }
  ViaAreaMark({cell, cell}, via, kViaFailed);

  const int gap = kGapInGrids * UrState.grid;
  const auto wayTo = [&](int k) { return wayBetween(at, placeOf(path.corner[k])); };
  const auto isNear = [&](int k) { return std::hypot(wayTo(k).x, wayTo(k).y) <= gap; };
  const auto isInLine = [&](int k) { return wayTo(k).x == 0 || wayTo(k).y == 0; };
  const auto gapEnd = [&](int k) {
    return moved(at, {signOf(wayTo(k).x) * gap, signOf(wayTo(k).y) * gap});
  };
  const bool hasBefore = i > 0, hasNext = i < lastCorner(path);
  int segment = hasBefore ? i - 1 : i;
  if (hasBefore && isArc(path.corner[i - 1])) {
    path.corner[i - 1].flags &= ~(kCornerArc | kCornerArcCentre);
    path.corner[std::max(i - 2, 0)].layer = 0;
  } else if (hasBefore && isNear(i - 1)) {
    path.corner[i - 1].via = 0;
  } else if (hasNext && isNear(i + 1) && !isArc(path.corner[i + 1])) {
    path.corner[i + 1].via = 0;
    segment = i;
  } else if (hasBefore && isInLine(i - 1)) {
    if (insertCorner(path, i - 1, gapEnd(i - 1))) segment = i;
  } else if (hasNext && isInLine(i + 1) && !isArc(path.corner[i + 1])) {
    if (insertCorner(path, i, gapEnd(i + 1))) segment = i;
  }
  path.corner[segment].layer = 0;
}

}  // namespace

bool ClearAllVias(Shove& shove, DbConn& path) {
  ConnCpy(&shove.reference, &path);
  for (DbCrn& corner : std::span(shove.reference.corner, size_t(path.cornerCount)))
    corner.width = corner.via = 0;

  for (int i = 0; i < path.cornerCount; ++i) {
    const DbCrn via = path.corner[i];
    if (!via.via || !innerCells().holds(cellOf(placeOf(via)))) continue;
    if (host::interrupted()) {
      shove.failed = true;
      return false;
    }
    ConnCpy(&shove.built, &path);
    shove.built.cornerCount = int16_t(i);

    const bool mustStay = i == 0 || i == lastCorner(path) || isHeld(via) || hasTestPoint(via) ||
                          isArc(path.corner[i - 1]) || isArc(path.corner[i + 1]);
    std::optional<std::vector<Point>> way;
    if (!shove.failed || !Shove::givesUpEarly())
      way = SpotSearch(shove, via, i > 0 ? path.corner[i - 1].layer : 0, mustStay).find();
    if (const int added = way ? leadToSpot(path, i, *way) : -1; added >= 0) {
      i += added;
    } else {
      stitchFailure(path, i);
      shove.failed = true;
    }
  }
  if (!shove.failed) reduceRoute(&path);
  if (Shove::takesAnything()) shove.failed = false;
  return !shove.failed;
}
