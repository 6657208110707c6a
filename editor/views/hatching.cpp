// Fills an area with parallel lines: solid, hatched or cross-hatched, in any direction.
//
// The area and what is cut out of it are turned so that the lines run from left to right. Where a
// line crosses the outlines it changes between inside and outside.
#include "editor/views/hatching.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "editor/shell/scopes.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/core/scratch.h"
#include "zibdb/tools/canvas.h"

namespace {

enum FillStyle : int { kDefault = 0, kHatched = 1, kCrossHatched = 2, kSolid = 4 };
constexpr int kFilledKind = 19;

using Polygon = std::vector<Point>;

/// Turns points by a hatch angle, and back.
class Turn {
 public:
  explicit Turn(double degrees)
      : cos_(std::cos(degrees * M_PI / 180)), sin_(std::sin(degrees * M_PI / 180)) {}
  Point operator()(Point p) const {
    return {rounded(p.x * cos_ - p.y * sin_), rounded(p.x * sin_ + p.y * cos_)};
  }

 private:
  double cos_, sin_;
};

Point swapped(Point p) { return {p.y, p.x}; }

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

bool overlap(const DbObs& a, const DbObs& b) {
  return a.xMin <= b.xMax && a.xMax >= b.xMin && a.yMin <= b.yMax && a.yMax >= b.yMin;
}

/// The area first, then the cut-outs that the open edit holds.
std::vector<Polygon> collect(const DbObs& area) {
  std::vector<Polygon> polygons{outlineOf(area)};
  for (int i = 1; i <= AltGetMax(); ++i) {
    const AltEntry* entry = AltLoadPtr(i);
    if (!entry || entry->view.kind != kKindObstacle || !(entry->view.flags & kAltLoaded)) continue;
    const auto* cutOut = static_cast<const DbObs*>(entry->record);
    if (cutOut->kind == kObsPourFill && overlap(*cutOut, area))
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

/// Calls line(from, to) for every piece inside, `step` apart. The first line is one step above the
/// lower edge of the outline's own line.
template <class Line>
void scan(const std::vector<Polygon>& polygons, int width, int step, Line line) {
  const auto [lowest, highest] = std::minmax_element(polygons[0].begin(), polygons[0].end(),
                                                     [](Point a, Point b) { return a.y < b.y; });
  std::vector<int> crossings;
  for (int64_t y = int64_t{lowest->y} - width / 2 + step; y < highest->y; y += step) {
    crossingsAt(polygons, int(y), crossings);
    for (size_t i = 0; i + 1 < crossings.size(); i += 2)
      line(Point{crossings[i], int(y)}, Point{crossings[i + 1], int(y)});
  }
}

/// At least a unit, and half a pixel: closer lines would cost time and show nothing.
int spacing(const DbObs& area, int style) {
  int step = style == kSolid ? area.width / 2 : area.fillPitch;
  if (style != kSolid && step < 1) step = boardHeader().routingGrid;
  if (step < 1) step = area.width;
  return std::max({step, UiView->scaleX / 2, 1});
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
  const bool isFilled = area->kind == kObsCopperArea || area->kind == kFilledKind;
  if (!surface || area->layer == 0 || (area->fill == kDefault && !isFilled)) return;
  ColorTablesRefresh();
  if (!selectHatchPen(*area, mode)) return;
  const int style = area->fill == kDefault ? int{kSolid} : area->fill;
  const int step = spacing(*area, style);

  std::vector<Polygon> polygons = collect(*area);
  if (polygons[0].size() < 3) return;
  const Turn level(-area->fillAngle), back(area->fillAngle);
  for (Polygon& polygon : polygons)
    std::transform(polygon.begin(), polygon.end(), polygon.begin(), level);
  const auto draw = [&](Point from, Point to) {
    const Point a = back(from), b = back(to);
    drawLine(*surface, pixelOf(a.x, a.y), pixelOf(b.x, b.y));
  };
  scan(polygons, area->width, step, draw);
  if (style != kCrossHatched) return;
  for (Polygon& polygon : polygons)
    std::transform(polygon.begin(), polygon.end(), polygon.begin(), swapped);
  scan(polygons, area->width, step,
       [&](Point from, Point to) { draw(swapped(from), swapped(to)); });
}
