// The order of pins on a high-speed net: a row that begins at a source, goes on to the nearest
// load each time and ends at the terminators.
//
// Routed pins are a row already and go in as a whole. A track that was begun at a pin is how the
// row leaves that pin.
#include <algorithm>
#include <array>
#include <cmath>

#include "zibdb/geometry/connectivity/net_chaining.h"
#include "zibdb/geometry/connectivity/net_trace.h"

namespace {

struct OrderedPin {
  PinRole role;
  int joint;
  int uses = 0;  ///< how many connections end here
};

class Row {
 public:
  Row(CopperGraph& graph, DisjointSets& groups);
  void make();

 private:
  void countUses();
  std::vector<int> takeGroupOf(int pin);
  bool isAvailable(const OrderedPin& pin) const;
  bool isOverused(const OrderedPin& load) const;
  bool mayFollow(const OrderedPin& next, const OrderedPin& last) const;
  double lengthBetween(int a, int b) const;
  int exitFrom(int pin, int towards) const;
  void join(int last, int next);

  CopperGraph& graph_;
  DisjointSets& groups_;
  Measure measure_;
  std::vector<OrderedPin> pins_;  ///< by pad
  std::vector<int> open_;         ///< pins that are not in the row yet
  int sources_ = 0, loads_ = 0, terminators_ = 0;
  int openLoads_ = 0;
  std::vector<std::vector<int>> looseEnds_;  ///< by the pad whose tree they are of
};

Row::Row(CopperGraph& graph, DisjointSets& groups)
    : graph_(graph),
      groups_(groups),
      measure_(measureFor(graph.copper.net.reconnection)),
      looseEnds_(graph.copper.pads.size()) {
  const std::vector<int> joints = jointsOfPads(graph);
  for (int i = 0; i < int(joints.size()); ++i) {
    pins_.push_back({roleOf(graph.copper.pads[i].pin), joints[i]});
    (pins_[i].role == kSource ? sources_ : pins_[i].role == kLoad ? loads_ : terminators_)++;
    open_.push_back(i);
  }
  openLoads_ = loads_;
  for (int i = 0; i < int(graph.joints.size()); ++i) {
    const Joint& joint = graph.joints[i];
    if (graph.isLoose(joint) && joint.root != kNone) looseEnds_[joint.root].push_back(i);
  }
  countUses();
}

void Row::countUses() {
  const auto use = [this](int a, int b) {
    if (a == kNone || b == kNone || a == b) return;
    ++pins_[a].uses;
    ++pins_[b].uses;
  };
  const NetCopper& copper = graph_.copper;
  for (const auto& [from, to] : copper.kept) use(copper.padOf(from), copper.padOf(to));
  for (const Way& way : graph_.ways) {
    use(graph_.joints[way.joint[0]].root, graph_.joints[way.joint[1]].root);
  }
}

/// All pins that copper joins with this one. They are in the row now.
std::vector<int> Row::takeGroupOf(int pin) {
  const int group = groups_.groupOf(pins_[pin].joint);
  std::vector<int> taken;
  std::erase_if(open_, [&](int other) {
    if (groups_.groupOf(pins_[other].joint) != group) return false;
    if (pins_[other].role == kLoad) --openLoads_;
    taken.push_back(other);
    return true;
  });
  return taken;
}

bool Row::isAvailable(const OrderedPin& pin) const {
  switch (pin.role) {
    case kSource:
      return pin.uses == 0 || (pin.uses == 1 && sources_ > 1);
    case kTerminator:
      return pin.uses == 0 || (pin.uses == 1 && terminators_ > 1);
    default:
      return pin.uses < 2 || sources_ > 1 || terminators_ > 1;
  }
}

bool Row::isOverused(const OrderedPin& load) const {
  return load.uses > 1 && sources_ < 2 && terminators_ < 2;
}

bool Row::mayFollow(const OrderedPin& next, const OrderedPin& last) const {
  if (next.role == kTerminator && (next.uses >= terminators_ || openLoads_ > 0)) return false;
  if (next.role == kLoad) return !isOverused(next) && isAvailable(last);
  if (last.role == kLoad) return !isOverused(last) && isAvailable(next);
  if (loads_ > 0) return false;
  // Only sources and terminators: one of each where there are both.
  const bool hasBoth = sources_ > 0 && terminators_ > 0;
  return isAvailable(next) && isAvailable(last) && !(hasBoth && next.role == last.role);
}

double Row::lengthBetween(int a, int b) const {
  const Point p = graph_.copper.pads[a].at, q = graph_.copper.pads[b].at;
  return measure_(std::abs(double(p.x) - q.x), std::abs(double(p.y) - q.y));
}

int Row::exitFrom(int pin, int towards) const {
  const Point goal = graph_.copper.pads[towards].at;
  int exit = pins_[pin].joint;
  double shortest = std::numeric_limits<double>::infinity();
  for (const int end : looseEnds_[graph_.joints[exit].pad]) {
    const Joint& joint = graph_.joints[end];
    if (!graph_.isLoose(joint)) continue;
    const double length =
        measure_(std::abs(double(joint.at.x) - goal.x), std::abs(double(joint.at.y) - goal.y));
    if (length >= shortest) continue;
    shortest = length;
    exit = end;
  }
  return exit;
}

void Row::join(int last, int next) {
  const int from = exitFrom(last, next), to = exitFrom(next, last);
  graph_.link(from, to);
  groups_.join(from, to);
  ++pins_[last].uses;
  ++pins_[next].uses;
}

void Row::make() {
  const auto isSource = [](const OrderedPin& pin) { return pin.role == kSource; };
  const auto source = std::find_if(pins_.begin(), pins_.end(), isSource);
  std::vector<int> newest = takeGroupOf(source != pins_.end() ? int(source - pins_.begin()) : 0);
  while (!open_.empty()) {
    int last = kNone, next = kNone;
    double shortest = std::numeric_limits<double>::infinity();
    for (const int candidate : open_) {
      for (const int end : newest) {
        if (!mayFollow(pins_[candidate], pins_[end])) continue;
        const double length = lengthBetween(candidate, end);
        if (length >= shortest) continue;
        shortest = length;
        last = end;
        next = candidate;
      }
    }
    if (next == kNone) return;
    newest = takeGroupOf(next);
    newest.push_back(last);
    join(last, next);
  }
}

}  // namespace

void chainInOrder(CopperGraph& graph, DisjointSets& groups) { Row(graph, groups).make(); }
