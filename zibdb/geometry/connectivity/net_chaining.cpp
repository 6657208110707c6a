/*
 * Links the copper of a net in stages that share one graph and one set of joint groups. Ways and
 * kept connections form the first groups, and a chained net is put in order before anything else.
 * Loose ends are then tied to other groups until no more can be, and the shortest links join the
 * groups that remain. A last pass compares the roots of newly grown trees instead of groups, for
 * the ends that are still loose.
 */
#include "zibdb/geometry/connectivity/net_chaining.h"

#include <algorithm>
#include <cmath>

namespace {

/// Added to a link between places without a common layer.
constexpr double kLayerPenalty = 1;

// Whole eighths only: 15 counts as 1 and 7 as nothing.
double eighth(double length) { return std::floor(length / 8); }

double alongBoth(double dx, double dy) { return dx + dy; }
// The cheap direction hardly counts: 80 across and 10 up is 10 + 10 = 20 here, but 80 + 1 = 81 for
// vertical.
double horizontal(double dx, double dy) { return eighth(dx) + dy; }
double vertical(double dx, double dy) { return dx + eighth(dy); }
// For 80 by 40 this is 80 + 5 = 85.
double diagonal(double dx, double dy) { return std::max(dx, dy) + eighth(std::min(dx, dy)); }
double quarter(double dx, double dy) { return std::floor((dx + dy) / 4); }

// Tested from the top, so the first type whose bit is set wins.
struct {
  int type;
  Measure measure;
} constexpr kMeasures[] = {
    {kReconnectStandard, alongBoth}, {kReconnectHorizontal, horizontal},
    {kReconnectVertical, vertical},  {kReconnectMinimum, diagonal},
    {kReconnectMaximum, quarter},
};

class Chaining {
 public:
  explicit Chaining(CopperGraph& graph);
  void run();

 private:
  Landing landingAt(int joint) const {
    return {graph_.joints[joint].at, graph_.joints[joint].layers, joint};
  }
  template <class GroupOf, class Join>
  bool tieLooseEnds(GroupOf&& groupOf, Join&& join);
  void joinGroups();

  CopperGraph& graph_;
  DisjointSets groups_;  ///< of joints
  Measure measure_;
};

Chaining::Chaining(CopperGraph& graph)
    : graph_(graph),
      groups_(int(graph.joints.size())),
      measure_(measureFor(graph.copper.net.reconnection)) {
  for (const Way& way : graph.ways) groups_.join(way.joint[0], way.joint[1]);
  const std::vector<int> jointOf = jointsOfPads(graph);
  for (const auto& [from, to] : graph.copper.kept) {
    const int a = graph.copper.padOf(from), b = graph.copper.padOf(to);
    // A kept pair counts as joined only if both of its pins have a pad in this copper.
    if (a != kNone && b != kNone) groups_.join(jointOf[a], jointOf[b]);
  }
}

/// Links loose ends to the nearest pad, via or loose end of another group, where `join` allows
/// it; false: there was none.
template <class GroupOf, class Join>
bool Chaining::tieLooseEnds(GroupOf&& groupOf, Join&& join) {
  std::vector<int> loose;
  std::vector<Landing> places;
  for (int i = 0; i < int(graph_.joints.size()); ++i) {
    const Joint& joint = graph_.joints[i];
    if (graph_.isLoose(joint)) loose.push_back(i);
    if (graph_.isLoose(joint) || joint.pad != kNone || joint.hasVia) places.push_back(landingAt(i));
  }
  if (loose.empty()) return false;
  LandingTree tree(std::move(places), kLayerPenalty, measure_);
  // The tree keeps these groups for the whole pass, even while `join` changes them.
  tree.setGroups(groupOf);
  bool any = false;
  for (const int end : loose) {
    if (!graph_.isLoose(graph_.joints[end])) continue;  // another one was led here
    Nearest nearest;
    tree.findNearest(landingAt(end), groupOf(end), nearest);
    // `join` runs for each end that is still loose, whatever earlier ones returned.
    any |= join(end, nearest);
  }
  return any;
}

/// Always adds the shortest link that joins two groups.
void Chaining::joinGroups() {
  std::vector<Landing> all;
  for (int i = 0; i < int(graph_.joints.size()); ++i) all.push_back(landingAt(i));
  LandingTree others(all, kLayerPenalty, measure_);
  joinNearest(
      all, others, groups_, [](int) { return true; },
      [this](const Nearest& link, int, int) { graph_.link(link.from, link.to); });
}

void Chaining::run() {
  graph_.growTrees();
  if (graph_.copper.isChained()) chainInOrder(graph_, groups_);

  // A track that was begun shows where its net is to go on.
  const auto joinOther = [this](int end, const Nearest& nearest) {
    // The place found may have come into the end's own group during this pass; then no link is
    // added, which would only close a loop.
    if (!nearest.found() || !groups_.join(end, nearest.to)) return false;
    graph_.link(end, nearest.to);
    return true;
  };
  // Each round that goes on has joined groups, so the rounds come to an end.
  while (tieLooseEnds([this](int joint) { return groups_.groupOf(joint); }, joinOther)) {
  }
  joinGroups();

  // What is loose still must lead to another pad than it comes from.
  graph_.growTrees();
  // Everything may be one group by now, so roots tell the places apart: those with the end's own
  // root are passed over.
  tieLooseEnds([this](int joint) { return graph_.joints[joint].root; },
               [this](int end, const Nearest& nearest) {
                 // Without a place under another root, the end is led to its own root.
                 graph_.link(end, nearest.found() ? nearest.to : graph_.rootOf(end));
                 return true;
               });
}

}  // namespace

// Indexed like the pads of the copper, so that a result of padOf can be looked up directly.
std::vector<int> jointsOfPads(const CopperGraph& graph) {
  std::vector<int> joints(graph.copper.pads.size());
  for (int i = 0; i < int(graph.joints.size()); ++i) {
    for (const Contact& contact : graph.contacts(graph.joints[i])) {
      if (contact.kind == Contact::kPad) joints[contact.index] = i;
    }
  }
  return joints;
}

Measure measureFor(int reconnection) {
  for (const auto& [type, measure] : kMeasures) {
    if (reconnection & type) return measure;
  }
  return alongBoth;
}

void chainCopper(CopperGraph& graph) { Chaining(graph).run(); }
