// What the wave should know about the room around pads before the shove finds it out the hard way:
// gaps that no track fits through, channels that cost more, and where no via can stand.
#include <cmath>
#include <optional>

#include "editor/base/host.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/maze/copper_marks.h"
#include "editor/router/maze/map_parts.h"
#include "zibdb.h"

namespace {

// Measures the room between pads of the display list and marks it in the maze. MapPadChannels
// compares each close pair with the gaps that the nets need: what is too narrow for all is closed
// at once, and what only some nets fit through is noted in maze.narrowPasses. closeNarrowPasses
// later shuts the noted ones for the net about to be routed. MapViaBlockAreas marks where vias
// cannot stand and which lanes are channels. Neighbours come from the object map, so the pads must
// be in it first.
struct PadOnLayer {
  Point centre, low, high;
  int flags;

  Figure figure;
};

// Empty for entries of another kind and for pads with no shape on the layer, so callers can walk
// the whole list without a check.
std::optional<PadOnLayer> padAt(int index, int layer) {
  const UrObjEntry& entry = UrObj(index);
  if (entry.kind != kPadEntry) return {};
  DbSymPad pad;
  PadRect box;
  CompPadLoc(entry.id, entry.sub, layer, &pad, &box);
  const std::optional<Figure> figure = Figure::pad(entry.id, entry.sub, layer);
  if (box.shape == kShapeNone || !figure) return {};
  return PadOnLayer{{pad.x, pad.y}, {box.xMin, box.yMin}, {box.xMax, box.yMax}, pad.flags, *figure};
}

/// The gap that a track of the net needs between two pads, if theirs ask for no more.
int padGap(int net, int layer, int width) {
  int clearance = LevGetPtr(layer)->trackToPad;
  DbAttr spacing;
  if ((NetGetPtr(net)->flags & kNetLayerSpacings) &&
      AttrGet(kAttrNetSpacing, kKindNet, net, layer, &spacing))
    clearance = std::min(clearance, spacing.value);
  // Clearance on both sides and the track between: 8 and a width of 10 need 26. The sum is made in
  // 64 bits and then clamped, so a huge clearance cannot overflow.
  return clamped(2 * int64_t{clearance} + widthOnLayer(net, layer, width));
}

// Starts inside out, so that the first net sets both values.
struct GapsNeeded {
  int narrowest = INT_MAX, widest = 0;
};

GapsNeeded gapsNeededOn(int layer) {
  GapsNeeded needed;
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    const int gap = padGap(net, layer, NetGetPtr(net)->connWidth);
    needed = {std::min(needed.narrowest, gap), std::max(needed.widest, gap)};
  }
  return needed;
}

/// A line of cells that no wave can slip through.
template <class Visit>
void forCellsBetween(Cell from, Cell to, Visit visit) {
  // One step for each cell along the longer axis, so neighbours on the line touch at least by a
  // corner. The least of 1 avoids dividing by zero when both ends are the same cell.
  const int steps = std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), 1});
  for (int i = 0; i <= steps; ++i) {
    const Cell cell{from.x + rounded(1.0 * (to.x - from.x) * i / steps),
                    from.y + rounded(1.0 * (to.y - from.y) * i / steps)};
    if (innerCells().holds(cell)) visit(cell);
  }
}

struct Link {
  Figure::Spot from, to;
};

/// The shortest way from one pad to the other; the middle one where their sides face each other.
Link linkBetween(const Figure& a, const Figure& b) {
  constexpr double kSameLength = 1;
  double least = HUGE_VAL;
  Link sum;
  int count = 0;
  const auto add = [&](double length, Link link) {
    if (length > least + kSameLength) return;
    // A clearly shorter link discards those before it. The first one always lands here, so the
    // count is at least 1 when it divides.
    if (length < least - kSameLength) sum = {}, count = 0;
    least = std::min(least, length);
    sum = {{sum.from.x + link.from.x, sum.from.y + link.from.y},
           {sum.to.x + link.to.x, sum.to.y + link.to.y}};
    ++count;
  };
  const auto spotsOf = [](const Figure& pad) { return pad.core == Figure::kArea ? 4 : 2; };
  const auto addFeet = [&](const Figure& cornered, const Figure& sided, bool isReversed) {
    for (int i = 0; i < spotsOf(cornered); ++i) {
      for (int k = 0; k < spotsOf(sided); ++k) {
        const Figure::Spot corner = cornered.spot[i], start = sided.spot[k];
        const Figure::Spot end = sided.spot[(k + 1) % spotsOf(sided)];
        const double dx = end.x - start.x, dy = end.y - start.y, squared = dx * dx + dy * dy;
        const double along = (corner.x - start.x) * dx + (corner.y - start.y) * dy;
        // The foot stays between the ends of the side. A side of no length, as with a core that is
        // a point, uses its start.
        const double share = squared > 0 ? std::clamp(along / squared, 0.0, 1.0) : 0;
        const Figure::Spot foot{start.x + share * dx, start.y + share * dy};
        add(std::hypot(foot.x - corner.x, foot.y - corner.y),
            isReversed ? Link{foot, corner} : Link{corner, foot});
      }
    }
  };
  addFeet(a, b, false);
  addFeet(b, a, true);
  return {{sum.from.x / count, sum.from.y / count}, {sum.to.x / count, sum.to.y / count}};
}

Cell nearestCell(Figure::Spot spot) { return nearestCell(Point{rounded(spot.x), rounded(spot.y)}); }

/// Pads of one net stay open to each other, unless they stand in a row.
void closeGapsBeside(int index, const PadOnLayer& pad, int layer, GapsNeeded needed,
                     ObjList& near) {
  near.clear();
  // Pads farther apart than the widest need leave room for each net, so they are not looked at.
  ObjMapGatherBox(pad.low, pad.high, layer, needed.widest, near);
  for (const int other : near) {
    // Taking only later entries handles each pair once and leaves out the pad itself.
    const std::optional<PadOnLayer> neighbour = other > index ? padAt(other, layer) : std::nullopt;
    if (!neighbour) continue;
    // Rounds up, in favour of the track: a gap of 25.3 counts as 26.
    const int width = truncated(gap(pad.figure, neighbour->figure)) + 1;
    const int16_t net = UrObj(index).net, otherNet = UrObj(other).net;
    const Link link = linkBetween(pad.figure, neighbour->figure);
    const Cell from = nearestCell(link.from), to = nearestCell(link.to);
    const bool isInRow = pad.centre.x == neighbour->centre.x || pad.centre.y == neighbour->centre.y;
    // With needs from 26 to 40, a width of 45 is left alone, 30 is noted for closeNarrowPasses,
    // and 20 is closed here for all nets.
    if (width >= needed.narrowest) {
      if (width < needed.widest)
        maze.narrowPasses.push_back({from, to, layer, width, {net, otherNet}});
    } else if (isInRow || net <= 0 || net != otherNet) {
      // Only free cells change, so copper that is already marked keeps its code.
      forCellsBetween(from, to, [layer](Cell cell) {
        if (MazeCellGet(cell, layer) == kCellFree) MazeCellSet(cell, layer, kForeignCopper);
      });
    }
  }
}

/// Channels are kept by squares of the grid: all cells that touch one belong to it.
void BlockAreaMark(Cell from, Cell to, int layer, uint8_t bits) {
  // Widens to even cells, the centres of squares: 3 to 6 becomes 2 to 6, and 5 to 7 becomes 4 to
  // 8.
  const Cell low{from.x & ~1, from.y & ~1}, high{(to.x + 1) & ~1, (to.y + 1) & ~1};
  // A range without width or height marks nothing, which also drops pads that do not overlap
  // sideways.
  if (!maze.has(layer) || low.x >= high.x || low.y >= high.y) return;
  const CellBox box = CellBox{low, high}.within(allCells());
  // Bits are added, so a cell where two channels cross has both.
  for (int y = box.low.y; y <= box.high.y; ++y)
    for (int x = box.low.x; x <= box.high.x; ++x) maze.lanes[maze.indexOf({x, y}, layer)] |= bits;
}

void markChannelsAround(const PadOnLayer& pad, int layer, int reach, ObjList& near) {
  near.clear();
  ObjMapGatherBox(pad.centre, pad.centre, layer, reach, near);
  for (const int index : near) {
    const std::optional<PadOnLayer> other = padAt(index, layer);
    // Leaves out the pad itself, which the gather finds too.
    if (!other || other->centre == pad.centre) continue;
    const CellBox centres = CellBox::between(cellOf(pad.centre), cellOf(other->centre));
    // The larger low and the smaller high bound what both pads span. Pads one above the other get
    // a channel as wide as that overlap, from centre to centre.
    const Cell low = cellOf({std::max(pad.low.x, other->low.x), std::max(pad.low.y, other->low.y)});
    const Cell high =
        cellOf({std::min(pad.high.x, other->high.x), std::min(pad.high.y, other->high.y)});
    if (other->centre.x == pad.centre.x)
      BlockAreaMark({low.x + 1, centres.low.y}, {high.x - 1, centres.high.y}, layer,
                    kHorizontalChannel);
    else if (other->centre.y == pad.centre.y)
      BlockAreaMark({centres.low.x, low.y + 1}, {centres.high.x, high.y - 1}, layer,
                    kVerticalChannel);
  }
}

/// Returns how far from the pad the largest via must stay.
int keepViasFrom(const PadOnLayer& pad, int layer) {
  // Stays 0 when no via type has a shape on the layer, and the caller then marks no channels.
  int farthest = 0;
  for (int via = 1; via <= maze.viaTypes; ++via) {
    if (!hasShapeOn(via, layer)) continue;
    const int reach =
        clamped(int64_t{ThruGetLevPtr(via, layer)->left} + LevGetPtr(layer)->padToVia);
    forCellsNear(pad.figure, reach, 2, [via](Cell cell) {
      ViaAreaMark({cell, cell}, via, kViaAtPad);
    });
    farthest = std::max(farthest, reach);
  }
  return farthest;
}

}  // namespace

void MapPadChannels() {
  // Old passes name cells of the previous map.
  maze.narrowPasses.clear();
  ObjList near;
  for (const int layer : maze.routedLayers) {
    if (!maze.has(layer) || boardHeader().netCount == 0) return;
    const GapsNeeded needed = gapsNeededOn(layer);
    for (int index = 1; index <= UrObjLast(); ++index) {
      const std::optional<PadOnLayer> pad = padAt(index, layer);
      if (pad) closeGapsBeside(index, *pad, layer, needed, near);
    }
  }
}

void closeNarrowPasses(int net, int trackWidth) {
  if (net < 1 || maze.narrowPasses.empty()) return;
  int needed[kMaxLayers + 1] = {};
  for (const int layer : maze.routedLayers) needed[layer] = padGap(net, layer, trackWidth);
  for (const NarrowPass& pass : maze.narrowPasses) {
    // A pass stays open if the net fits through or if one of its two pads is the net's own.
    if (pass.width >= needed[pass.layer] || pass.net[0] == net || pass.net[1] == net) continue;
    forCellsBetween(pass.from, pass.to, [&](Cell cell) {
      if (!(MazeCellGet(cell, pass.layer) & kCellSolid))
        closeCells({cell, cell}, pass.layer, ~cellCodes(kCellFree));
    });
  }
}

// False means that the user broke it off; the marks made until then stay. Without a maze there is
// nothing to do, which counts as done.
bool MapViaBlockAreas() {
  constexpr int kBetweenPolls = 32;
  if (maze.cells.empty()) return true;
  ObjList near;
  for (int index = 1; index <= UrObjLast(); ++index) {
    if (index % kBetweenPolls == 0 && host::interrupted()) return false;
    for (const int layer : maze.copperLayers) {
      const std::optional<PadOnLayer> pad = padAt(index, layer);
      if (!pad || (pad->flags & kPadViasUnder)) continue;
      const int viaReach = keepViasFrom(*pad, layer);
      // Counted from the pad's centre: a via distance of 20 and a half height of 15 give 4 * 20 -
      // 15 = 65. A very tall pad can make it negative, hence the max below.
      const int reach = clamped(4 * int64_t{viaReach} + pad->low.y - pad->centre.y);
      if (viaReach > 0 && isRouted(layer))
        markChannelsAround(*pad, layer, std::max(reach, 0), near);
    }
  }
  return true;
}
