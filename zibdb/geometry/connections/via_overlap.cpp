// Vias of a net whose holes overlap cannot both be drilled: the one nearer to the grid stays.
#include <algorithm>
#include <cstdlib>

#include "zibdb/core/database/open_database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connectivity/net_copper.h"

namespace {

constexpr char kDrillLayer[] = "DRL";

struct Drill {
  int layer;
  int clearance;
};

// Layer 0 means that there is no such layer, and then no vias are merged. A clearance of 0 on it
// is replaced by that of layer 1.
Drill findDrill() {
  const int layer = LevFind(kDrillLayer);
  if (layer == 0) return {0, 0};
  const int clearance = LevGetPtr(layer)->viaToVia;
  return {layer, clearance != 0 ? clearance : LevGetPtr(1)->viaToVia};
}

int holeRadius(const CopperVia& via, const Drill& drill) {
  const DbThruLev& hole = *ThruGetLevPtr(via.padstack, drill.layer);
  return (hole.left + hole.right) / 2;
}

// The way to the nearest grid lines in x and y, added up. With a grid of 25, both 30 and 45 are 5
// off, and so is -30. Without a grid every point counts as 0, so the first via of a pair stays.
int64_t distanceToGrid(Point p) {
  const int64_t grid = activeDb->header.routingGrid;
  if (grid <= 0) return 0;
  const auto off = [grid](int value) {
    const int64_t rest = std::abs(value % grid);
    return std::min(rest, grid - rest);
  };
  return off(p.x) + off(p.y);
}

/// Gives what ends at one via a way to the other, on each of its layers.
void reconnect(NetCopper& copper, const CopperVia& gone, const CopperVia& stays) {
  LayerMask covered = 0;
  const auto lead = [&](int layer, int width) {
    if (layer == 0 || (covered & layerBit(layer))) return;
    covered |= layerBit(layer);
    CopperTrack track;
    track.setEnds(gone.at, stays.at);
    track.layer = layer;
    track.width = width;
    copper.tracks.push_back(track);
  };
  // The count is taken beforehand, as lead() appends tracks that must not be visited. Each track
  // is copied because appending may move the array. The first track found on a layer sets the
  // width there.
  for (size_t i = 0, count = copper.tracks.size(); i < count; ++i) {
    const CopperTrack track = copper.tracks[i];
    if (track.a == gone.at || track.b == gone.at) lead(track.layer, track.width);
  }
  for (const CopperPad& pad : copper.pads) {
    // A pad that shares a layer with a track already led across needs no further one.
    if (pad.at == gone.at && !(pad.layers & covered)) {
      lead(lowestLayer(pad.layers & gone.layers), copper.defaultWidth());
    }
  }
}

/// Moves the copper of one of two vias to the other. False when neither padstack has the layers
/// of both.
bool merge(NetCopper& copper, CopperVia& a, CopperVia& b) {
  // Layers 1-2 and 1-4 give 1-4, so the second padstack is used whichever place wins. Layers 1-2
  // and 2-3 give 1-3, which neither has, and both vias stay.
  const LayerMask both = a.layers | b.layers;
  const bool aSpans = a.layers == both;
  if (!aSpans && b.layers != both) return false;
  const int padstack = aSpans ? a.padstack : b.padstack;
  const bool bIsNearer = distanceToGrid(b.at) < distanceToGrid(a.at);
  CopperVia &stays = bIsNearer ? b : a, &gone = bIsNearer ? a : b;
  reconnect(copper, gone, stays);
  stays.padstack = padstack;
  stays.layers = both;
  stays.flags |= gone.flags;
  // Only marks the via as gone. Erasing it here would shift the indices that the caller's loops
  // and sizes rely on.
  gone.padstack = 0;
  return true;
}

}  // namespace

bool mergeOverlappingVias(NetCopper& copper) {
  if (copper.vias.size() < 2) return false;
  const Drill drill = findDrill();
  if (drill.layer == 0) return false;
  struct Size {
    int copper, hole;
  };
  std::vector<Size> sizes;
  int largest = 0;
  for (const CopperVia& via : copper.vias) {
    Size& size = sizes.emplace_back();
    ThruRoutingExtent(via.padstack, &size.copper);
    size.hole = holeRadius(via, drill);
    largest = std::max(largest, size.copper);
  }
  const auto overlap = [&](size_t i, size_t j) {
    const CopperVia &a = copper.vias[i], &b = copper.vias[j];
    // The box test on the copper extents spares the distance calculation for vias far apart. With
    // hole radii 10 and 12 and a clearance of 8, centres up to 30 apart overlap, 30 included.
    const int64_t reach = int64_t{sizes[i].copper} + sizes[j].copper;
    return (a.layers & b.layers) && std::abs(int64_t{a.at.x} - b.at.x) <= reach &&
           std::abs(int64_t{a.at.y} - b.at.y) <= reach &&
           DistPointPoint(a.at.x, a.at.y, b.at.x, b.at.y) <=
               int64_t{sizes[i].hole} + sizes[j].hole + drill.clearance;
  };
  bool merged = false;
  for (size_t i = 0; i < copper.vias.size(); ++i) {  // by x
    // The first via may itself be merged away in this loop, which then has to stop.
    for (size_t j = i + 1; j < copper.vias.size() && copper.vias[i].padstack != 0; ++j) {
      CopperVia &a = copper.vias[i], &b = copper.vias[j];
      // Later vias lie further along x still, and no two extents add up to more than twice the
      // largest.
      if (int64_t{b.at.x} - a.at.x > 2 * int64_t{largest}) break;
      if (b.padstack != 0 && a.at != b.at && overlap(i, j)) merged |= merge(copper, a, b);
    }
  }
  if (!merged) return false;
  std::erase_if(copper.vias, [](const CopperVia& via) { return via.padstack == 0; });
  mergeEqualCopper(copper);
  return true;
}
