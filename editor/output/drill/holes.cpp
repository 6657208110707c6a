/*
 * Finds out what has to be drilled. Pins of placed components, vias on connections and vias on
 * loose tracks all go through one step, which looks up the hole of the padstack, turns it with the
 * component and notes its two ends. The list is then sorted and freed of doubles, so its order
 * follows size and place, not the order of the records.
 */
#include "editor/output/drill/holes.h"

#include <algorithm>
#include <span>
#include <tuple>

#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/exact_distances.h"

std::optional<DbThruLev> holeOf(const DbThru& padstack) {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    DbThruLev hole = padstack.level[layer];
    if (!(LevGetPtr(layer)->flags & kLayerDrill) || hole.shape == kShapeNone) continue;
    if (halfSizeOf(hole) <= 0) continue;
    // Round needs equal sides and a centred hole. With left 10, right 12, bottom 11 and top 11
    // both sides are 22, but the hole lies off centre and counts as oblong.
    hole.shape = hole.left + hole.right == hole.bottom + hole.top && hole.left == hole.right &&
                         hole.top == hole.bottom
                     ? kShapeRound
                     : kShapeOblong;
    return hole;
  }
  return std::nullopt;
}

int halfSizeOf(const DbThruLev& hole) {
  return std::min(hole.left + hole.right, hole.bottom + hole.top) / 2;
}

std::vector<Hole> boardHoles(int* undrilledVia) {
  std::vector<Hole> holes;
  if (undrilledVia) *undrilledVia = 0;
  const auto add = [&](Point at, int id, int rotation, bool isVia) {
    const DbThru& padstack = *ThruGetPtr(id);
    const std::optional<DbThruLev> hole = holeOf(padstack);
    if (!hole) {
      int first, last;
      ThruGetLevSpan(id, &first, &last);
      // A missing hole is reported only for a via that spans more than one layer; of several, the
      // last one found stays.
      if (isVia && first != last && undrilledVia) *undrilledVia = id;
      return;
    }
    const Figure figure = Figure::pad(at, *hole, rotation);
    const auto end = [&](int i) {
      return Point{rounded(figure.spot[i].x), rounded(figure.spot[i].y)};
    };
    holes.push_back(
        {end(0), end(1), halfSizeOf(*hole), id, !(padstack.flags & kPadstackNonPlated), isVia});
  };
  const auto addVias = [&](std::span<const DbCrn> corners) {
    for (const DbCrn& corner : corners)
      if (corner.via != 0) add(placeOf(corner), corner.via, 0, true);
  };

  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.footprint == 0 || component.flags & kCompNotPlaced) continue;
    for (int pin = 1; pin <= SymPads(component.footprint); ++pin) {
      DbSymPad pad;
      SymGetPad(&component, pin, &pad);
      add({pad.x, pad.y}, pad.padstack, component.rotation,
          component.freeVia & kFreeViaOrTestPoint);
    }
  }
  for (int id = 1; id <= boardHeader().connectionCount; ++id) addVias(cornersOf(*ConnGetPtr(id)));
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& loose = *ObsGetPtr(id);
    if (loose.kind == kObsTrack && loose.flags & kObsLooseTrack)
      addVias({loose.corner, size_t(loose.cornerCount)});
  }

  const auto order = [](const Hole& h) {
    // A pin leaves out its padstack, so equal holes of pins with padstacks 3 and 7 count once.
    // Such vias stay apart, since their padstacks can put them on different tapes.
    return std::tuple(h.halfSize, h.from.y, h.from.x, h.to.y, h.to.x, h.isPlated,
                      h.isVia ? h.padstack : 0);
  };
  std::ranges::sort(holes, {}, order);
  holes.erase(std::ranges::unique(holes, {}, order).begin(), holes.end());
  return holes;
}
