/*
 * Collects the drill holes of the board and tells from them which padstacks join layers.
 * boardHoles() sends a Drill through the copper, which makes a Hole of each via corner or placed
 * pad that has one; the list is then sorted and rid of duplicates. The same holeOf() answers the
 * questions about single padstacks, so what counts as a hole is decided in one place.
 */
#include "zibdb/holes.h"

#include <algorithm>
#include <tuple>

#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

class Drill : public CopperVisitor {
 public:
  std::vector<Hole> holes;
  int undrilledVia = 0;

  void route(const RoutedCopper& route) override {
    for (const DbCrn& corner : route.corners)
      if (corner.via != 0) add(placeOf(corner), corner.via, 0, true);
  }

  void pads(int, const DbComp& record) override {
    for (int pin = 1, pins = padCountOf(record); pin <= pins; ++pin)
      if (const PlacedPad pad(record, pin); pad)
        add(pad.at, pad.padstack, pad.rotation, pad.isFreeVia);
  }

  void obstacle(const DbObs&, int, int) override {}
  void text(const DbText&, int, int) override {}

 private:
  void add(Point at, int id, int rotation, bool isVia) {
    const DbThru& padstack = *ThruGetPtr(id);
    const std::optional<DbThruLev> hole = holeOf(padstack);
    if (!hole) {
      // A later padstack of this kind replaces an earlier one, so the caller learns of one
      // example, or gets 0.
      if (isVia && isBare(id)) undrilledVia = id;
      return;
    }
    const Figure figure = Figure::pad(at, *hole, rotation);
    const auto end = [&](int i) {
      return Point{rounded(figure.spot[i].x), rounded(figure.spot[i].y)};
    };
    holes.push_back(
        {end(0), end(1), halfSizeOf(*hole), id, !(padstack.flags & kPadstackNonPlated), isVia});
  }
};

}  // namespace

std::optional<DbThruLev> holeOf(const DbThru& padstack) {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    DbThruLev hole = padstack.level[layer];
    if (!(LevGetPtr(layer)->flags & kLayerDrill) || hole.shape == kShapeNone) continue;
    // The halving is in whole numbers, so a hole 1 wide has half size 0 and is passed over like an
    // empty one.
    if (halfSizeOf(hole) <= 0) continue;
    // Round takes equal extents and a centred hole: 20 on all four sides is round, while left 10,
    // right 30, top and bottom 20 is oblong although both sums are 40.
    hole.shape = hole.left + hole.right == hole.bottom + hole.top && hole.left == hole.right &&
                         hole.top == hole.bottom
                     ? kShapeRound
                     : kShapeOblong;
    return hole;
  }
  return std::nullopt;
}

static bool hasPlatedHole(const DbThru& padstack) {
  return !(padstack.flags & kPadstackNonPlated) && holeOf(padstack);
}

bool isBare(int padstack) {
  int first, last;
  ThruGetLevSpan(padstack, &first, &last);
  return first != last && !hasPlatedHole(*ThruGetPtr(padstack));
}

bool joinsLayers(const DbThru& padstack) {
  if (hasPlatedHole(padstack)) return true;
  // Without a plated hole the padstack joins layers only on a board that has no drill layer at
  // all, where nothing could show a hole.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (LevGetPtr(layer)->flags & kLayerDrill) return false;
  return true;
}

void removeUnjoinedPads(int layer) {
  DbThru padstack;
  for (int id = 1; id <= boardHeader().padstackCount; ++id) {
    const bool endsSomewhere = id <= boardHeader().viaPadstackCount && isBlind(id);
    ThruGet(id, &padstack);
    if (joinsLayers(padstack) && !endsSomewhere) continue;
    padstack.level[layer] = {};
    ThruPut(id, &padstack);
  }
}

int halfSizeOf(const DbThruLev& hole) {
  return std::min(hole.left + hole.right, hole.bottom + hole.top) / 2;
}

int markedHalfSize(const DbThru& padstack, int drawing) {
  const DbThruLev marked = holeOf(padstack).value_or(padstack.level[drawing]);
  return marked.shape == kShapeNone ? 0 : halfSizeOf(marked);
}

std::vector<Hole> boardHoles(int* undrilledVia) {
  Drill drill;
  eachCopper({.kinds = 0, .layers = 0}, drill);
  if (undrilledVia) *undrilledVia = drill.undrilledVia;
  std::vector<Hole>& holes = drill.holes;
  const auto order = [](const Hole& h) {
    // Pads count as padstack 0, so equal holes of different pad padstacks merge, while vias of
    // different padstacks stay apart. The sort needs this same key because unique() compares
    // neighbours only.
    return std::tuple(h.halfSize, h.from.y, h.from.x, h.to.y, h.to.x, h.isPlated,
                      h.isVia ? h.padstack : 0);
  };
  std::ranges::sort(holes, {}, order);
  holes.erase(std::ranges::unique(holes, {}, order).begin(), holes.end());
  return std::move(holes);
}
