// High-speed nets: pins follow each other from terminators over loads to sources.
//
// Routed connections are given. What is still open is filled in by always adding the pin that
// lies nearest to the end of a chain. A chain that meets routed pins goes in at one end of their
// route and on from the other.
#include <algorithm>
#include <utility>

#include "zibdb/corners.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry/connectivity/landing_tree.h"
#include "zibdb/geometry/connectivity/net_trace.h"
#include "zibdb/overlay.h"

PinRole roleOf(Pin pin) {
  constexpr int kSourceType = 1, kTerminatorType = 4;
  const auto* component = static_cast<const DbComp*>(AltGetPtr(kKindComponent, pin.component));
  if (component->package == 0) return kLoad;
  DbPackPin type;
  PackGetPad(component->package, pin.pad, &type);
  if (type.pinType & kSourceType) return kSource;
  return type.pinType & kTerminatorType ? kTerminator : kLoad;
}

namespace {

constexpr int kNoPin = -1;

struct ChainPin {
  PinRole role;
  bool isChained = false;
  std::vector<int> routed = {};  ///< pins that routed connections lead to
  std::vector<int> linked = {};  ///< pins that new links lead to
};

class Chainer {
 public:
  explicit Chainer(const NetCopper& copper);
  std::vector<Route> chain();

 private:
  std::vector<int> pinsOf(int roles) const;
  double scoreBetween(int a, int b) const;
  template <class Accept>
  Nearest nearestTo(int pin, Accept&& accept) const;

  std::vector<int> routedGroup(int pin) const;
  int farEnd(int pin, int next) const;
  int entryTo(int pin) const;
  int exitFrom(int pin, int roles);

  void growFrom(std::vector<int> ends, int roles);
  void insert(int pin);
  void joinNearestOf(int roles);
  void link(int a, int b);
  void unlink(int a, int b);
  std::vector<Route> links() const;

  const NetCopper& copper_;
  std::vector<ChainPin> pins_;  ///< by pad
  DisjointSets groups_;
  double penalty_;
};

Chainer::Chainer(const NetCopper& copper) : copper_(copper), groups_(int(copper.pads.size())) {
  Extents box;
  for (const CopperPad& pad : copper.pads) {
    pins_.push_back({roleOf(pad.pin)});
    box.add(pad.at);
  }
  penalty_ = layerPenalty(box);
  for (const auto& [from, to] : copper.kept) {
    const int a = copper.padOf(from), b = copper.padOf(to);
    if (a == kNoPin || b == kNoPin || a == b) continue;
    pins_[a].routed.push_back(b);
    pins_[b].routed.push_back(a);
    groups_.join(a, b);
  }
}

std::vector<int> Chainer::pinsOf(int roles) const {
  std::vector<int> found;
  for (int pin = 0; pin < int(pins_.size()); ++pin) {
    if (pins_[pin].role & roles) found.push_back(pin);
  }
  return found;
}

double Chainer::scoreBetween(int a, int b) const {
  const CopperPad &from = copper_.pads[a], &to = copper_.pads[b];
  const double dx = double(from.at.x) - to.at.x, dy = double(from.at.y) - to.at.y;
  return dx * dx + dy * dy + ((from.layers & to.layers) ? 0 : penalty_);
}

template <class Accept>
Nearest Chainer::nearestTo(int pin, Accept&& accept) const {
  Nearest nearest;
  for (int other = 0; other < int(pins_.size()); ++other) {
    if (other != pin && accept(other)) nearest.improve(scoreBetween(pin, other), pin, other);
  }
  return nearest;
}

// ------------------------------------------------------------------------ along routed connections

std::vector<int> Chainer::routedGroup(int pin) const {
  std::vector<bool> seen(pins_.size());
  std::vector<int> group{pin};
  seen[pin] = true;
  for (size_t i = 0; i < group.size(); ++i) {
    for (const int next : pins_[group[i]].routed) {
      if (!seen[next]) group.push_back(next);
      seen[next] = true;
    }
  }
  return group;
}

/// The last pin of a row that leaves `pin` by way of `next`; none on a ring or where it branches.
int Chainer::farEnd(int pin, int next) const {
  for (int before = pin; next != pin;) {
    const std::vector<int>& routed = pins_[next].routed;
    if (routed.size() == 1) return next;
    if (routed.size() > 2) break;
    const int after = routed[0] == before ? routed[1] : routed[0];
    before = std::exchange(next, after);
  }
  return kNoPin;
}

/// Where a chain enters the routed row of a pin: at the end that is farther from a source.
int Chainer::entryTo(int pin) const {
  const std::vector<int>& routed = pins_[pin].routed;
  if (routed.empty() || routed.size() > 2) return pin;
  const int first = farEnd(pin, routed[0]);
  const int second = routed.size() == 1 ? pin : farEnd(pin, routed[1]);
  if (first == kNoPin || second == kNoPin) return pin;
  const auto isSource = [&](int other) { return pins_[other].role == kSource; };
  const Nearest toFirst = nearestTo(first, isSource), toSecond = nearestTo(second, isSource);
  if (!toFirst.found() || !toSecond.found()) return pin;
  return toSecond.score > toFirst.score ? second : first;
}

/// Where a chain that has come to a pin goes on: from a routed pin of these roles, else from the
/// other end of the row, else from the pin that lies nearest to one of these roles.
int Chainer::exitFrom(int pin, int roles) {
  if (pins_[pin].role & roles) return pin;
  const std::vector<int> group = routedGroup(pin);
  for (const int member : group) pins_[member].isChained = true;
  for (const int member : group) {
    if (pins_[member].role & roles) return member;
  }
  if (pins_[pin].routed.size() == 1) {
    const int end = farEnd(pin, pins_[pin].routed[0]);
    if (end != kNoPin) return end;
  }
  Nearest best;
  for (const int member : group) {
    const Nearest found = nearestTo(
        member, [&](int other) { return (pins_[other].role & roles) && !pins_[other].isChained; });
    if (found.found()) best.improve(found.score, found.from, found.to);
  }
  return best.found() ? best.from : pin;
}

// ----------------------------------------------------------------------------------- new links

void Chainer::link(int a, int b) {
  pins_[a].linked.push_back(b);
  pins_[b].linked.push_back(a);
  pins_[a].isChained = pins_[b].isChained = true;
  groups_.join(a, b);
}

void Chainer::unlink(int a, int b) {
  std::erase(pins_[a].linked, b);
  std::erase(pins_[b].linked, a);
}

/// Adds to all chains at once, always the pin that lies nearest to one of their ends. Where
/// sources are wanted, a chain is complete when it has one; others may end there too.
void Chainer::growFrom(std::vector<int> ends, int roles) {
  while (!ends.empty()) {
    Nearest best;
    for (const int end : ends) {
      const Nearest found = nearestTo(
          end, [&](int other) { return (pins_[other].role & roles) && !pins_[other].isChained; });
      if (found.found()) best.improve(found.score, found.from, found.to);
    }
    if (!best.found()) return;
    const int entry = entryTo(best.to);
    link(best.from, entry);
    const int exit = exitFrom(entry, kSource);
    const auto end = std::find(ends.begin(), ends.end(), best.from);
    if ((roles & kSource) && pins_[exit].role == kSource) {
      pins_[exit].isChained = false;
      ends.erase(end);
    } else {
      *end = exit;
    }
  }
}

/// Puts a pin that no chain has taken between the nearest one and a neighbour of that.
void Chainer::insert(int pin) {
  const Nearest nearest = nearestTo(pin, [&](int other) {
    return (pins_[other].role & (kLoad | kSource)) &&
           groups_.groupOf(other) != groups_.groupOf(pin);
  });
  if (!nearest.found()) return;
  const std::vector<int>& neighbours = pins_[nearest.to].linked;
  const Nearest neighbour = nearestTo(pin, [&](int other) {
    return std::find(neighbours.begin(), neighbours.end(), other) != neighbours.end();
  });
  if (neighbour.found()) {
    unlink(nearest.to, neighbour.to);
    link(neighbour.to, exitFrom(pin, 0));
  }
  link(nearest.to, pin);
}

void Chainer::joinNearestOf(int roles) {
  std::vector<Landing> landings;
  for (const int pin : pinsOf(roles)) {
    landings.push_back({copper_.pads[pin].at, copper_.pads[pin].layers, pin});
  }
  LandingTree others(landings, penalty_);
  joinNearest(
      landings, others, groups_, [](int) { return true; },
      [this](const Nearest& nearest, int, int) { link(nearest.from, nearest.to); });
}

std::vector<Route> Chainer::links() const {
  std::vector<Route> routes;
  for (int pin = 0; pin < int(pins_.size()); ++pin) {
    for (const int other : pins_[pin].linked)
      if (other >= pin) routes.push_back(linkBetween(copper_, pin, other));
  }
  return routes;
}

std::vector<Route> Chainer::chain() {
  const std::vector<int> terminators = pinsOf(kTerminator), sources = pinsOf(kSource);
  std::vector<int> ends;
  for (const int pin : terminators) {
    const int end = exitFrom(pin, kSource);
    if (pins_[end].role != kSource) ends.push_back(end);
  }
  if (!terminators.empty()) {
    growFrom(std::move(ends), kLoad | kSource);
  } else {
    for (const int pin : sources) ends.push_back(exitFrom(pin, 0));
    growFrom(std::move(ends), kLoad);
  }
  if (!terminators.empty() || !sources.empty()) {
    for (int pin = 0; pin < int(pins_.size()); ++pin) {
      if (!pins_[pin].isChained && pins_[pin].role != kSource) insert(pin);
    }
  }
  joinNearestOf(kSource);
  joinNearestOf(kAnyRole);  // a net of loads only, and chains that found no source
  return links();
}

}  // namespace

std::vector<Route> chainPins(const NetCopper& copper) { return Chainer(copper).chain(); }
