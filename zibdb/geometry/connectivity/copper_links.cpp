// What is still to be routed: links between copper that does not touch.
#include "zibdb/geometry/connectivity/copper_graph.h"
#include "zibdb/geometry/connectivity/landing_tree.h"

namespace {

Extents extentsOf(const CopperGraph& graph) {
  Extents box;
  for (const Joint& joint : graph.joints) box.add(joint.at);
  return box;
}

/// Whether the copper of pads leads to vias: links then begin at the vias. By pad.
std::vector<bool> padsWithVias(const CopperGraph& graph) {
  std::vector<bool> leads(graph.copper.pads.size());
  const auto isVia = [&](const Joint& joint) {
    return joint.hasVia || (joint.pad != kNone && graph.copper.pads[joint.pad].isFreeVia);
  };
  for (const Joint& joint : graph.joints) {
    if (joint.hasVia && joint.root != kNone) leads[joint.root] = true;
  }
  for (const Way& way : graph.ways) {
    const Joint &a = graph.joints[way.joint[0]], &b = graph.joints[way.joint[1]];
    if (a.root == kNone || b.root == kNone) continue;
    // The via may stand in another pad's tree: a way from the tree of pad 7 to a via in the tree
    // of pad 4 marks pad 7 here.
    if (isVia(b)) leads[a.root] = true;
    if (isVia(a)) leads[b.root] = true;
  }
  return leads;
}

class Linker {
 public:
  explicit Linker(CopperGraph& graph);
  void hangUpIslands();
  void joinGroups();
  void tieLooseEnds();

 private:
  bool isOutlet(const Joint& joint) const;
  std::vector<Landing> landings();
  Landing landingAt(int joint) const;
  void join(const Nearest& link, int group, int other);

  CopperGraph& graph_;
  DisjointSets groups_;
  std::vector<bool> hasPad_;  ///< by group
  std::vector<bool> leadsToVia_;
  double penalty_;
};

Linker::Linker(CopperGraph& graph)
    : graph_(graph),
      groups_(int(graph.joints.size())),
      hasPad_(graph.joints.size()),
      leadsToVia_(padsWithVias(graph)),
      penalty_(layerPenalty(extentsOf(graph))) {
  for (const Way& way : graph.ways) groups_.join(way.joint[0], way.joint[1]);
  std::vector<int> jointOfPad(graph.copper.pads.size());
  for (size_t i = 0; i < graph.joints.size(); ++i) {
    for (const Contact& contact : graph.contacts(graph.joints[i])) {
      if (contact.kind == Contact::kPad) jointOfPad[contact.index] = int(i);
    }
  }
  // These pairs count as connected even where no way leads between them, so no link is added for
  // them.
  for (const auto* pairs : {&graph.copper.kept, &graph.copper.joinedElsewhere}) {
    for (const auto& [from, to] : *pairs)
      groups_.join(jointOfPad[graph.copper.padOf(from)], jointOfPad[graph.copper.padOf(to)]);
  }
  // hasPad_ is looked up by the number that groupOf gives, so it is filled after all these groups
  // are joined.
  for (size_t i = 0; i < graph.joints.size(); ++i) {
    if (graph.joints[i].pad != kNone) hasPad_[groups_.groupOf(int(i))] = true;
  }
}

Landing Linker::landingAt(int joint) const {
  return {graph_.joints[joint].at, graph_.joints[joint].layers, joint};
}

/// A via, or a pad without one.
bool Linker::isOutlet(const Joint& joint) const {
  if (joint.hasVia) return true;
  return joint.pad != kNone && (graph_.copper.pads[joint.pad].isFreeVia || !leadsToVia_[joint.pad]);
}

/// Outlets and loose ends. A group without any, such as a ring, may be linked anywhere.
std::vector<Landing> Linker::landings() {
  const auto isLanding = [&](const Joint& joint) {
    return isOutlet(joint) || graph_.isLoose(joint);
  };
  const int count = int(graph_.joints.size());
  std::vector<bool> hasLanding(count);
  for (int i = 0; i < count; ++i) {
    if (isLanding(graph_.joints[i])) hasLanding[groups_.groupOf(i)] = true;
  }
  std::vector<Landing> all;
  for (int i = 0; i < count; ++i) {
    // A ring of tracks without pad or via has two ways at every joint and thus no landing, so all
    // its joints are offered.
    if (isLanding(graph_.joints[i]) || !hasLanding[groups_.groupOf(i)]) all.push_back(landingAt(i));
  }
  return all;
}

void Linker::join(const Nearest& link, int group, int other) {
  // The flags are read by the numbers of the two groups and stored under the number that groupOf
  // gives now.
  hasPad_[groups_.groupOf(group)] = hasPad_[group] || hasPad_[other];
  graph_.link(link.from, link.to);
}

/// Copper that no pad reaches is linked to the nearest point of any other.
void Linker::hangUpIslands() {
  // Reads the flags as join updates them, so a group linked to copper with a pad is no longer an
  // island.
  const auto isIsland = [&](int group) { return !hasPad_[group]; };
  std::vector<Landing> everywhere;
  bool any = false;
  for (int i = 0; i < int(graph_.joints.size()); ++i) {
    everywhere.push_back(landingAt(i));
    any |= isIsland(groups_.groupOf(i));
  }
  // Without islands the trees stay as linkCopper grew them.
  if (!any) return;
  LandingTree others(std::move(everywhere), penalty_);
  // Links start at landings but may end at any joint, even in the middle of a run of tracks.
  joinNearest(landings(), others, groups_, isIsland,
              [this](const auto&... joined) { join(joined...); });
  // Island joints had no root. Growing the trees over the new links gives them one, which rootOf
  // and the routes depend on.
  graph_.growTrees();
}

void Linker::joinGroups() {
  // Listed anew because the links of hangUpIslands have raised way counts: an end with one track
  // and one link is not loose any more.
  const std::vector<Landing> all = landings();
  LandingTree others(all, penalty_);
  joinNearest(
      all, others, groups_, [](int) { return true; },
      [this](const auto&... joined) { join(joined...); });
}

/// A connection ends at pads: one that runs into a loose end goes on to the nearest outlet.
void Linker::tieLooseEnds() {
  std::vector<int> loose;
  std::vector<Landing> outlets;
  for (int i = 0; i < int(graph_.joints.size()); ++i) {
    if (graph_.isLoose(graph_.joints[i])) loose.push_back(i);
    if (isOutlet(graph_.joints[i])) outlets.push_back(landingAt(i));
  }
  if (loose.empty()) return;
  const LandingTree tree(std::move(outlets), penalty_);
  for (const int end : loose) {
    if (!graph_.isLoose(graph_.joints[end])) continue;  // another one was led here
    Nearest nearest;
    tree.findNearest(landingAt(end), LandingTree::kNoGroup, nearest);
    // Without an outlet the link leads back to the pad of the end's own tree and closes a ring.
    graph_.link(end, nearest.found() ? nearest.to : graph_.rootOf(end));
  }
}

}  // namespace

void linkCopper(CopperGraph& graph) {
  // Must come before the Linker, whose constructor reads the roots to find pads that lead to vias.
  graph.growTrees();
  Linker linker(graph);
  linker.hangUpIslands();
  linker.joinGroups();
  // Comes last, since the links made before may already lead on from an end.
  linker.tieLooseEnds();
}
