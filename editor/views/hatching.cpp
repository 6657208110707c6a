// Fills an area with parallel lines: solid, hatched or cross-hatched, in any direction.
//
// The area and what is cut out of it are turned so that the lines run from left to right. Where a
// line crosses the outlines it changes between inside and outside.
#include "editor/views/hatching.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/canvas.h"
#include "zibdb/scratch.h"

namespace {

using Polygon = std::vector<Point>;

/// The board as the lines see it: turned by their angle and, for the second set of a cross-hatch,
/// with x and y exchanged.
class Direction {
 public:
  Direction(double degrees, bool across)
      : cos_(std::cos(degrees * M_PI / 180)),
        sin_(std::sin(degrees * M_PI / 180)),
        across_(across) {}

  Point levelled(Point onBoard) const { return exchanged(turnedBy(onBoard, -sin_)); }
  Point onBoard(Point levelled) const { return turnedBy(exchanged(levelled), sin_); }

 private:
  Point exchanged(Point p) const { return across_ ? Point{p.y, p.x} : p; }
  Point turnedBy(Point p, double sin) const {
    return {rounded(p.x * cos_ - p.y * sin), rounded(p.x * sin + p.y * cos_)};
  }

  double cos_, sin_;
  bool across_;
};

Polygon outlineOf(const DbObs& obstacle) {
  ScratchObs copy;
  ObsCpy(copy.get(), &obstacle);
  ObsReduce(copy.get());
  if (copy->flags & (kObsArcs | kObsCircle)) ObsToPoly(copy.get());
  Polygon outline;
  for (int i = 0; i < copy->cornerCount; ++i)
    outline.push_back({copy->corner[i].x, copy->corner[i].y});
  return outline;
}

/// The area first, then the cut-outs that the open edit holds.
std::vector<Polygon> HatchCollect(const DbObs& area) {
  std::vector<Polygon> polygons{outlineOf(area)};
  for (int i = 1; i <= AltGetMax(); ++i) {
    const AltEntry* entry = AltLoadPtr(i);
    if (!entry || entry->view.kind != kKindObstacle || !(entry->view.flags & kAltLoaded)) continue;
    const auto* cutOut = static_cast<const DbObs*>(entry->record);
    if (cutOut->kind == kObsPourFill && areWithin(*cutOut, area))
      polygons.push_back(outlineOf(*cutOut));
  }
  return polygons;
}

/// Where the line at `y` meets the outlines, in order. An edge belongs to its lower end only, so a
/// line through a corner counts it once where the outline goes on, twice or never at a tip.
void crossingsAt(const std::vector<Polygon>& polygons, int y, std::vector<int>& crossings) {
  crossings.clear();
  for (const Polygon& polygon : polygons) {
    for (size_t i = 0; i < polygon.size(); ++i) {
      const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
      if ((a.y <= y) == (b.y <= y)) continue;
      const double share = (double(y) - a.y) / (double(b.y) - a.y);
      crossings.push_back(rounded(a.x + share * (double(b.x) - a.x)));
    }
  }
  std::sort(crossings.begin(), crossings.end());
}

struct Heights {
  int64_t lowest, highest;
};

Heights heightsOf(const Polygon& polygon) {
  const auto [lowest, highest] = std::ranges::minmax(polygon, {}, &Point::y);
  return {lowest.y, highest.y};
}

/// Where lines of that width can leave traces in what is painted now.
Heights visibleHeights(const platform::Surface& surface, const Direction& direction, int width) {
  const platform::Rect seen = surface.clipped();
  Polygon corners;
  for (const int x : {seen.left, seen.right})
    for (const int y : {seen.top, seen.bottom})
      corners.push_back(direction.levelled({ViewBoardX(x), ViewBoardY(y)}));
  const Heights heights = heightsOf(corners);
  const int64_t reach = width / 2 + int64_t{4} * UiView->scaleX;
  return {heights.lowest - reach, heights.highest + reach};
}

/// At least a unit, and half a pixel: closer lines would cost time and show nothing.
int spacing(const DbObs& area) {
  const bool isSolid = area.fill == kFillDefault || area.fill == kFillSolid;
  int step = isSolid ? area.width / 2 : area.fillPitch;
  if (!isSolid && step < 1) step = area.width;
  if (!isSolid && step < 1) step = boardHeader().routingGrid;
  return std::max({step, UiView->scaleX / 2, 1});
}

/// One set of lines. The first is one step above the lower edge of the outline's own line, wherever
/// the view begins.
void HatchScan(platform::Surface& surface, const DbObs& area, std::vector<Polygon> polygons,
               const Direction& direction) {
  for (Polygon& polygon : polygons)
    for (Point& corner : polygon) corner = direction.levelled(corner);
  const Heights own = heightsOf(polygons[0]);
  const Heights seen = visibleHeights(surface, direction, area.width);
  const int step = spacing(area);
  int64_t y = own.lowest - area.width / 2 + step;
  if (y < seen.lowest) y += (seen.lowest - y) / step * step;
  std::vector<int> crossings;
  for (; y < std::min(own.highest, seen.highest); y += step) {
    crossingsAt(polygons, int(y), crossings);
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      const Point from = direction.onBoard({crossings[i], int(y)});
      const Point to = direction.onBoard({crossings[i + 1], int(y)});
      drawLine(surface, pixelOf(from.x, from.y), pixelOf(to.x, to.y));
    }
  }
}

bool selectHatchPen(const DbObs& area, int mode) {
  const ColorEntry& own = UiView->colors.obstacle(area.kind)[area.layer];
  const ColorEntry& highlight = UiView->colors.highlight[area.layer];
  if (!own.shown || (mode == kDrawHighlight && !highlight.shown)) return false;
  const int width = mode == kDrawGhost ? 0 : PenWidth(area.width);
  SelectPen(kPenSolid, width, colorFor(mode, own, highlight, 33737), mode);
  return true;
}

}  // namespace

void DrawObsHatch(const DbObs* area, int mode) {
  platform::Surface* surface = canvas();
  if (!surface || area->layer == 0) return;
  if (area->fill == kFillDefault && !isFilledKind(area->kind)) return;
  ColorTablesRefresh();
  if (!selectHatchPen(*area, mode)) return;
  const std::vector<Polygon> polygons = HatchCollect(*area);
  if (polygons[0].size() < 3) return;
  HatchScan(*surface, *area, polygons, Direction(area->fillAngle, false));
  if (area->fill == kFillCrossHatched)
    HatchScan(*surface, *area, polygons, Direction(area->fillAngle, true));
}
