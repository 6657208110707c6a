// Swaps interchangeable pins where fewer ratsnest lines cross afterwards. Only the lines between a
// component and its close neighbours count.
#include <set>

#include "editor/base/host.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/pin_exchange.h"
#include "editor/placer/parts/wiring.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/pin.h"

namespace {

/// The ratsnest lines from one component to its neighbours.
class SegTable {
 public:
  // Keeps at most 99 lines, which bounds the work of segCrossings; further lines are left out of
  // the count. The component is copied, so the table does not follow later changes to it.
  SegTable(int id, const Wiring& wiring) : component_(latestComp(id)) {
    constexpr size_t kMostLines = 99;
    const std::set<int> neighbours = neighboursOf(id);
    for (const Wiring::End& end : wiring.endsAt(id)) {
      if (!neighbours.contains(end.otherComponent) || lines_.size() == kMostLines) continue;
      lines_.push_back({end.pin,
                        {end.otherComponent, end.otherPin},
                        padPlace(component_, end.pin),
                        padPlace(latestComp(end.otherComponent), end.otherPin)});
    }
  }

  /// Exchanges the lines of two pins when that takes crossings away, and leaves no short.
  bool improveBy(const PinTrade& trade) {
    // Tries the exchange in the table first. On true the table stays exchanged, and the caller
    // must make the same trade in the edit to keep the two in step.
    const int p = trade.a.pad, q = trade.b.pad, before = segCrossings(p, q);
    if (before == 0) return false;
    segSwapPins(p, q);
    // Crossings must become strictly fewer, so a trade that changes nothing is never made back and
    // forth. The count comes first because the other two tests each read the edited connections
    // anew.
    if (segCrossings(p, q) < before && changesNets({&trade, 1}) &&
        copperLeftBy({&trade, 1}).empty())
      return true;
    // The exchange is its own inverse, so a second one restores the table.
    segSwapPins(p, q);
    return false;
  }

 private:
  struct Line {
    int pin;
    Pin other;
    Point from, to;
  };

  std::set<int> neighboursOf(int id) const {
    std::set<int> found;
    for (const PlOutline* near : placementOutlinesAround(id, component_))
      found.insert(near->component);
    return found;
  }

  void segSwapPins(int p, int q) {
    for (Line& line : lines_) {
      if (line.pin != p && line.pin != q) continue;
      // Maps each of the two pins to the other: for pins 7 and 3, a line at 7 goes to 10 - 7 = 3,
      // and one at 3 to 7.
      line.pin = p + q - line.pin;
      line.from = padPlace(component_, line.pin);
    }
  }

  /// Of the lines at these pins, with one another and with the rest.
  int segCrossings(int p, int q) const {
    const auto isAt = [&](const Line& line) { return line.pin == p || line.pin == q; };
    int count = 0;
    for (const Line& a : lines_) {
      if (!isAt(a)) continue;
      for (const Line& b : lines_) {
        // Lines with a common pin or a common far end meet there anyway, and would count as
        // crossing. When both lines are at the traded pins the loops see the pair twice, so the
        // order of their addresses picks one.
        if (a.pin == b.pin || a.other == b.other || (isAt(b) && &b < &a)) continue;
        count +=
            DistSegSeg(a.from.x, a.from.y, a.to.x, a.to.y, b.from.x, b.from.y, b.to.x, b.to.y) == 0;
      }
    }
    return count;
  }

  DbComp component_;
  std::vector<Line> lines_;
};

bool swapCompPins(int id, const Wiring& wiring) {
  const DbComp component = latestComp(id);
  if (component.package == 0) return false;
  // Pins count from 1, so entry 0 stays unused.
  std::vector<DbPackPin> pins(styleOf(component).pads + 1);
  for (int pin = 1; pin < int(pins.size()); ++pin) pins[pin] = packagePin({id, pin});
  // Without a single pin group no pair can be interchangeable, which spares building the line
  // table.
  if (std::ranges::none_of(pins, &DbPackPin::pinGroup)) return false;

  SegTable lines(id, wiring);
  bool swapped = false;
  for (int p = int(pins.size()) - 1; p > 1; --p) {
    for (int q = p - 1; q >= 1; --q) {
      const PinTrade trade{{id, p}, {id, q}};
      if (!areInterchangeable(pins[p], pins[q]) || !lines.improveBy(trade)) continue;
      // Written at once, so that the net and copper checks for the next pair see this trade.
      updateConnections({&trade, 1});
      swapped = true;
    }
  }
  return swapped;
}

}  // namespace

// One exchange can make another worthwhile, also at a neighbour, so the sweeps repeat until one
// changes nothing, at most four times. On an interrupt, the trades already made stay in the edit.
void SwapPins(const Selection& selection) {
  constexpr int kMostSweeps = 4;
  Wiring wiring;
  bool changed = true;
  for (int sweep = 0; sweep < kMostSweeps && changed; ++sweep) {
    changed = false;
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      if (host::interrupted()) return;
      if (!isSelected(selection, id) || !swapCompPins(id, wiring)) continue;
      changed = true;
      // The trades moved connection ends to other pins, so the old table would give wrong lines
      // for the components that follow.
      wiring = Wiring();
    }
  }
}
