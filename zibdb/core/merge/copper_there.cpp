#include "zibdb/core/merge/copper_there.h"

#include <algorithm>
#include <cmath>

#include "zibdb/board_tables.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/holes.h"

namespace {

/// Tracing bends tracks by so much to where others meet them.
bool areNear(Point a, Point b) {
  const Point way = wayBetween(a, b);
  return std::hypot(double(way.x), double(way.y)) <=
         std::max(roundingOfFiles(), lengthOfInches(0.0002));
}

/// A straight way, and how much of it lies within other copper.
class Way {
 public:
  Way(Point from, Point to)
      : from_(from), to_(to), length_(std::hypot(double(to.x) - from.x, double(to.y) - from.y)) {
    if (length_ > 0) x_ = (double(to.x) - from.x) / length_, y_ = (double(to.y) - from.y) / length_;
  }

  bool isBeside(Point a, Point b, int reach) const {
    const auto isApart = [reach](int from, int to, int one, int other) {
      return std::min(one, other) - reach > std::max(from, to) ||
             std::max(one, other) + reach < std::min(from, to);
    };
    return isApart(from_.x, to_.x, a.x, b.x) || isApart(from_.y, to_.y, a.y, b.y);
  }

  void cover(Point a, Point b, double reach) {
    const Way track(a, b);
    coverNear(a, reach), coverNear(b, reach);
    // Beside the track: from where the way comes within its reach to where it leaves that.
    const double lean = x_ * track.y_ - y_ * track.x_, along = x_ * track.x_ + y_ * track.y_;
    double first = 0, last = length_;
    const auto clip = [&](double start, double slope, double low, double high) {
      if (slope == 0) return void(last = start >= low && start <= high ? last : -1);
      const double one = (low - start) / slope, other = (high - start) / slope;
      first = std::max(first, std::min(one, other)), last = std::min(last, std::max(one, other));
    };
    const double dx = double(from_.x) - a.x, dy = double(from_.y) - a.y;
    clip(dx * track.y_ - dy * track.x_, lean, -reach, reach);
    clip(dx * track.x_ + dy * track.y_, along, 0, track.length_);
    if (first <= last) covered_.emplace_back(first, last);
  }

  bool isCovered() {
    std::ranges::sort(covered_);
    double end = 0;
    for (const auto& [first, last] : covered_)
      if (first <= end + 1) end = std::max(end, last);
    return end + 1 >= length_;
  }

 private:
  void coverNear(Point p, double reach) {
    const double dx = double(p.x) - from_.x, dy = double(p.y) - from_.y;
    const double along = dx * x_ + dy * y_, aside = dx * y_ - dy * x_;
    if (std::abs(aside) > reach) return;
    const double half = std::sqrt(reach * reach - aside * aside);
    covered_.emplace_back(along - half, along + half);
  }

  Point from_, to_;
  double length_, x_ = 1, y_ = 0;
  std::vector<std::pair<double, double>> covered_;
};

/// Whether the one joins all that the other joins there. No place is drilled twice.
bool standsFor(int padstack, int other) {
  constexpr int kNoCopper = kLayerDocument | kLayerDrill | kLayerUnused;
  if (padstack == other || holeOf(*ThruGetPtr(padstack))) return true;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!(LevGetPtr(layer)->flags & kNoCopper) && hasShapeOn(other, layer) &&
        !hasShapeOn(padstack, layer))
      return false;
  return true;
}

}  // namespace

CopperThere::Track CopperThere::trackOf(RouteCorners route, int i) {
  const Point a = placeOf(route[i]), b = placeOf(route[nextCorner(route, i)]);
  return {a, b, startsArc(route, i) ? placeOf(route[i + 1]) : a, route[i].layer, route[i].width};
}

void CopperThere::add(const DbConn& route) {
  for (const DbCrn& corner : cornersOf(route))
    if (corner.via != 0) add(placeOf(corner), corner.via);
  for (int i = 0; i + 1 < route.cornerCount; i = nextCorner(route, i))
    if (route.corner[i].layer != 0) tracks_.push_back(trackOf(route, i));
}

bool CopperThere::hasVia(Point at, int padstack) const {
  return std::ranges::any_of(vias_, [&](const Via& via) {
    return areNear(via.at, at) && standsFor(via.padstack, padstack);
  });
}

bool CopperThere::holds(const Track& track, int reach) const {
  Way way(track.a, track.b);
  const int rounding = roundingOfFiles();
  for (const Track& other : tracks_) {
    if (other.layer != track.layer || other.width + rounding < track.width) continue;
    if (isArc(track) != isArc(other) || way.isBeside(other.a, other.b, reach)) continue;
    if (!isArc(track)) {
      way.cover(other.a, other.b, std::min(other.width / 2, reach));
      continue;
    }
    const bool isSame = areNear(other.a, track.a) && areNear(other.b, track.b);
    const bool isTurned = areNear(other.a, track.b) && areNear(other.b, track.a);
    if (areNear(other.centre, track.centre) && (isSame || isTurned)) return true;
  }
  for (const Via& via : vias_) {  // a way may be shorter within the pad of a part
    const DbThruLev& shape = ThruGetPtr(via.padstack)->level[track.layer];
    const int within = std::min({shape.left, shape.right, shape.bottom, shape.top});
    if (shape.shape != kShapeNone) way.cover(via.at, via.at, within);
  }
  return !isArc(track) && way.isCovered();
}

/// Two pads may lie on each other, on either side of the board.
bool CopperThere::joins(Point at, int layer, int other) const {
  const auto isOn = [&](int wanted) {
    return std::ranges::any_of(vias_, [&](const Via& via) {
      return areNear(via.at, at) && hasShapeOn(via.padstack, wanted);
    });
  };
  return layer != 0 && other != 0 && layer != other && isOn(layer) && isOn(other);
}

RouteParts CopperThere::partsOf(RouteCorners route, double inches) const {
  const int reach = lengthOfInches(inches);
  RouteParts parts;
  for (int i = 0; i <= route.last(); ++i) {
    const Point at = placeOf(route[i]);
    if (route[i].via == 0) continue;
    const int before = i > 0 ? route[i - 1].layer : 0;
    if (hasVia(at, route[i].via) || joins(at, before, route[i].layer)) parts.vias.insert(i);
  }
  for (int i = 0; i < route.last(); i = nextCorner(route, i))
    if (route[i].layer != 0 && holds(trackOf(route, i), reach)) parts.tracks.insert(i);
  return parts;
}
