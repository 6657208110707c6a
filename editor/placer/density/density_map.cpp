/*
 * Estimates how crowded the board is for routing, on a coarse grid of square cells. DensityInit
 * lays the grid over the board's extents, then adds the area that pads, tracks and vias need with
 * their spacing; mapRect shares out each such area over the cells it touches. DensityAt sums the
 * cells under a window and sets them against what the usable layers offer there, in percent. All
 * of this goes through one shared map, in which an empty needed means that there is none, so
 * DensityAt answers 0 before DensityInit and after DensityRelease.
 */
#include "editor/placer/density/density_map.h"

#include <algorithm>
#include <vector>

#include "zibdb.h"
#include "zibdb/layer_table.h"

namespace {

constexpr int kMostSteps = 250;  ///< cells either way, but for the last one

/// What the cells of one column or row touch.
struct Span {
  int first, last;
  int count() const { return last - first + 1; }
};

struct DensityMap {
  int left = 0, bottom = 0;
  int64_t cell = 1;           ///< side of a cell in base units
  int lastX = 0, lastY = 0;   ///< the last column and row
  double offered = 0;         ///< area for routing in a cell, over all enabled layers
  std::vector<float> needed;  ///< column by column; empty without a map

  /// What lies off the board counts at its edge.
  Span touched(int64_t from, int64_t to, int origin, int last) const {
    // Works in 64 bits and clamps before narrowing, so places far off the board cannot overflow.
    const auto cellAt = [&](int64_t at) {
      return int(std::clamp<int64_t>((at - origin) / cell, 0, last));
    };
    // The end is exclusive: with cells of 100, a box from 0 to 100 touches cell 0 only. The max
    // keeps an empty box at one cell, so count() is at least 1 and may be divided by.
    const int first = cellAt(from);
    return {first, std::max(first, cellAt(to - 1))};
  }
  Span columns(int64_t from, int64_t to) const { return touched(from, to, left, lastX); }
  Span rows(int64_t from, int64_t to) const { return touched(from, to, bottom, lastY); }
  // The cells of a column lie next to each other, lastY + 1 of them, so the result can be indexed
  // by row.
  float* column(int x) { return &needed[size_t(x) * (lastY + 1)]; }
};

DensityMap map;

/// The layers that the routing strategy uses and that can be routed.
struct RoutingLayers {
  RoutingLayers() {
    DbSf strategy;
    SfGet(&strategy);
    for (int layer = 1; layer <= strategy.layerCount; ++layer) {
      // Taken over all layers of the strategy, used or not. It stands in as the spacing of layer
      // 0.
      widestTrackSpacing = std::max(widestTrackSpacing, LevGetPtr(layer)->trackToTrack);
      if (strategy.layerUse[layer] && carriesTracks(layer)) used.push_back(layer);
    }
  }
  /// Layer 0 is that of tracks still to be routed: they will need room somewhere.
  bool takes(int layer) const {
    return layer == 0 || std::find(used.begin(), used.end(), layer) != used.end();
  }
  int trackSpacing(int layer) const {
    return layer == 0 ? widestTrackSpacing : LevGetPtr(layer)->trackToTrack;
  }

  std::vector<int> used;
  int32_t widestTrackSpacing = 0;
};

void startMap(const dbView& header) {
  map = {};
  // Extents turned inside out mean an empty board, and the map stays empty.
  if (header.xMin > header.xMax || header.yMin > header.yMax) return;
  map.left = header.xMin;
  map.bottom = header.yMin;
  // Starts at the routing grid, at least 1, and doubles until the longer side fits. A side of
  // 100000 with a grid of 25 goes through 50, 100 and 200 to 400, where 250 steps remain; lastX is
  // then 250, which makes 251 columns.
  map.cell = std::max(int{header.routingGrid}, 1);
  const int64_t width = int64_t{header.xMax} - header.xMin;
  const int64_t height = int64_t{header.yMax} - header.yMin;
  while (std::max(width, height) / map.cell > kMostSteps) map.cell *= 2;
  map.lastX = int(width / map.cell);
  map.lastY = int(height / map.cell);
  map.needed.resize(size_t(map.lastX + 1) * (map.lastY + 1));
}

/// Spreads an area evenly over the cells that a box touches.
void mapRect(int64_t xMin, int64_t yMin, int64_t xMax, int64_t yMax, double area) {
  const Span columns = map.columns(xMin, xMax), rows = map.rows(yMin, yMax);
  // An area of 600 over 3 columns and 2 rows adds 100 to each cell. The total is kept even where
  // the box was clamped to the edge of the board.
  const auto share = float(area / columns.count() / rows.count());
  for (int x = columns.first; x <= columns.last; ++x) {
    float* const column = map.column(x);
    for (int y = rows.first; y <= rows.last; ++y) column[y] += share;
  }
}

// Half the spacing lies on each side: 40 by 20 with a spacing of 10 needs 50 * 30 = 1500.
double areaOf(int64_t width, int64_t height, int spacing) {
  return double(width + spacing) * double(height + spacing);
}

/// The parts of a cluster have no places of their own yet: they lie somewhere around its head.
void mapCluster(const DbComp& member, double area) {
  // A member whose cluster id is not valid serves as its own head.
  const DbComp& head =
      KindIdValid(kKindComponent, member.cluster) ? *CompGetPtr(member.cluster) : member;
  const int64_t x = head.x, y = head.y, reach = head.clusterRadius;
  mapRect(x - reach, y - reach, x + reach, y + reach, area);
}

void mapPads(int id, const DbComp& component, const RoutingLayers& layers) {
  // For a part in a cluster the areas of all pads are summed and spread once, around the head,
  // instead of at each pad.
  double ofCluster = 0;
  for (int pad = SymPadsFromAlt(component.footprint); pad > 0; --pad) {
    for (const int layer : layers.used) {
      DbSymPad place;
      PadRect box;
      CompPadLoc(id, pad, layer, &place, &box);
      if (box.shape == kShapeNone) continue;
      const double area = areaOf(int64_t{box.xMax} - box.xMin, int64_t{box.yMax} - box.yMin,
                                 LevGetPtr(layer)->trackToPad);
      if (component.cluster)
        ofCluster += area;
      else
        mapRect(box.xMin, box.yMin, box.xMax, box.yMax, area);
    }
  }
  if (ofCluster > 0) mapCluster(component, ofCluster);
}

/// False when a person interrupts it, as the next.
bool mapComps(int count, const RoutingLayers& layers) {
  constexpr int kBetweenPolls = 16;
  for (int id = 1; id <= count; ++id) {
    if (id % kBetweenPolls == 0 && AskInterrupt()) return false;
    const DbComp component = *static_cast<const DbComp*>(AltGetPtr(kKindComponent, id));
    // Parts not yet placed, or without a footprint, take no room on the map.
    if (component.flags & kCompNotPlaced || component.footprint == 0) continue;
    mapPads(id, component, layers);
  }
  return true;
}

void mapSegment(const DbCrn& from, const DbCrn& to, int spacing) {
  // The track with half the spacing on either side: 8 wide with a spacing of 8 counts as 16.
  const int64_t width = int64_t{from.width} + spacing, half = width / 2;
  const auto [xMin, xMax] = std::minmax(from.x, to.x);
  const auto [yMin, yMax] = std::minmax(from.y, to.y);
  const double length = DistPointPoint(from.x, from.y, to.x, to.y);
  // A slanting segment is spread over its whole bounding box, but with its own area only. With a
  // length of 100 and a width of 16 that is 116 * 16 = 1856.
  mapRect(xMin - half, yMin - half, xMax + half, yMax + half, (length + width) * width);
}

void mapVia(const DbCrn& at, const RoutingLayers& layers) {
  for (const int layer : layers.used) {
    DbThruLev pad;
    ThruGetLev(at.via, layer, &pad);
    if (pad.shape == kShapeNone) continue;
    const int64_t x = at.x, y = at.y;
    mapRect(x - pad.left, y - pad.bottom, x + pad.right, y + pad.top,
            areaOf(int64_t{pad.left} + pad.right, int64_t{pad.bottom} + pad.top,
                   2 * LevGetPtr(layer)->trackToVia));
  }
}

bool mapConns(int count, const RoutingLayers& layers) {
  constexpr int kBetweenPolls = 64;
  for (int id = 1; id <= count; ++id) {
    if (id % kBetweenPolls == 0 && AskInterrupt()) return false;
    const DbConn* const connection = ConnGetPtr(id);
    if (!connection || connection->flags & kConnNotSelectable) continue;
    // A corner carries the layer of the segment that starts at it, so n corners give n - 1
    // segments, and fewer than two give none.
    for (int i = 0; i + 1 < connection->cornerCount; ++i) {
      const DbCrn* const corner = &connection->corner[i];
      if (layers.takes(corner->layer))
        mapSegment(corner[0], corner[1], layers.trackSpacing(corner->layer));
      if (corner->via) mapVia(*corner, layers);
    }
  }
  return true;
}

}  // namespace

// Gives 0 only when interrupted, and then the half-filled map is released. A board without extents
// gives 1 and leaves no map.
int DensityInit() {
  const dbView header = boardHeader();
  startMap(header);
  if (map.needed.empty()) return 1;
  const RoutingLayers layers;
  // Must follow startMap, which resets the whole map. Cells of 400 on 2 layers offer 320000 each.
  map.offered = double(map.cell) * double(map.cell) * double(layers.used.size());
  if (mapComps(header.componentCount, layers) && mapConns(header.connectionCount, layers)) return 1;
  DensityRelease();
  return 0;
}

void DensityRelease() { map = {}; }

// The window is centred on x and y. A cell it covers only in part counts in full, both for what is
// needed and for what is offered.
int DensityAt(int x, int y, int width, int height) {
  constexpr double kFullest = 500;
  if (map.needed.empty()) return 0;
  const int64_t left = int64_t{x} - width / 2, bottom = int64_t{y} - height / 2;
  const Span columns = map.columns(left, left + width), rows = map.rows(bottom, bottom + height);
  double needed = 0;
  for (int i = columns.first; i <= columns.last; ++i) {
    const float* const column = map.column(i);
    for (int j = rows.first; j <= rows.last; ++j) needed += column[j];
  }
  const double offered = map.offered * columns.count() * rows.count();
  // Where 150 is needed and 200 offered the answer is 75. It may pass 100 on a crowded board but
  // stops at kFullest, and it is 0 when no layer can be routed.
  return offered > 0 ? int(std::clamp(100 * needed / offered, 0., kFullest)) : 0;
}
