// Shares the components out among clusters, so that few nets run between clusters and none grows
// much beyond an even share of the board. The members of a group go together.
//
// Both scores are scaled anew at each temperature, so that neither drowns the other.
#include <array>
#include <map>

#include "editor/placer/annealing/annealing.h"
#include "editor/placer/annealing/bubbles.h"
#include "zibdb.h"

namespace {

/// What changes cluster as one: a component, or a whole group.
struct Unit {
  std::vector<int> members;
  // Kept sorted and without duplicates, as the set_union in processGroup needs; each net thus
  // counts a unit once, however many members are on it.
  std::vector<int> nets;
  double area = 0;
  int group = 0;
  int cluster = 0;
};

std::vector<Unit> processGroup(const PlacerModel& model) {
  std::vector<Unit> units;
  std::map<int, size_t> unitOfGroup;
  for (const int id : model.goals) {
    const PlComp& part = model.parts[id];
    size_t number = units.size();
    // A group seen before yields the index of its unit; otherwise the number stays units.size(),
    // which means a new one. Decouplers get a unit each, even within a group.
    if (part.group > 0 && part.role != kCompDecoupler)
      number = unitOfGroup.emplace(part.group, number).first->second;
    if (number == units.size()) units.push_back({{}, {}, 0, part.group, part.cluster});
    Unit& unit = units[number];
    unit.members.push_back(id);
    unit.area += double(part.area);
    std::vector<int> nets;
    std::ranges::set_union(unit.nets, part.nets, std::back_inserter(nets));
    unit.nets = std::move(nets);
  }
  return units;
}

int randomCluster() { return plRandom() % kMostClusters + 1; }

class Assignment {
 public:
  Assignment(PlacerModel& model, int clusterCount)
      : model_(model), units_(processGroup(model)), unitsOnNet_(model.nets.size()) {
    constexpr int kUsualCount = 8;
    // The count only sets how large an even share is; units may still go to any of the
    // kMostClusters clusters. Below 1 it means 8, and 1 is raised to 2.
    const int shares = clusterCount < 1 ? kUsualCount : std::clamp(clusterCount, 2, kMostClusters);
    share_ = std::max(areaOf(model.board) / shares, 1.);
    for (Unit& unit : units_) {
      // Without nets nothing draws a unit anywhere: it stays in cluster 0, adds no area, and
      // trial() passes it over.
      if (unit.nets.empty()) {
        unit.cluster = 0;
        continue;
      }
      if (unit.cluster == 0) unit.cluster = randomCluster();
      plClustAdd(unit);
    }
  }

  bool clustSimAnneal(int moves, int cooling) {
    // Scoring for the starting temperature also sets the two scales that the first trials use.
    // With no units there are no trials, so trial() never divides by zero.
    const bool isDone = anneal(
        {int64_t(clustCalcScore()), cooling, int64_t{moves} * std::ssize(units_)},
        [this](int64_t temperature) { trial(temperature); }, [this] { return clustCalcScore(); });
    for (const Unit& unit : units_)
      for (const int id : unit.members) model_.parts[id].cluster = unit.cluster;
    return isDone;
  }

 private:
  void plClustAdd(const Unit& unit) {
    areas_[unit.cluster] += unit.area;
    for (const int net : unit.nets) ++unitsOnNet_[net][unit.cluster];
  }

  void plClustRemove(const Unit& unit) {
    areas_[unit.cluster] -= unit.area;
    for (const int net : unit.nets) --unitsOnNet_[net][unit.cluster];
  }

  double excess(double area) const { return std::max(area - share_, 0.); }

  double clustCalcScore() {
    constexpr double kLargestScale = 1000;
    double cuts = 0, overfill = 0;
    for (size_t net = 1; net < unitsOnNet_.size(); ++net) {
      const auto reached = std::ranges::count_if(unitsOnNet_[net], [](int n) { return n > 0; });
      // A net within one cluster costs nothing; one that reaches three costs twice its weight.
      cuts += model_.nets[net].weight * double(reached - 1);
    }
    for (const double area : areas_) overfill += excess(area);
    cuts = std::max(cuts, 1.);
    // At most one of the scales is raised, so that all cuts together weigh about as much as one
    // share of overfill. A balance of 4 gives cuts 1 and area 4 / unit; a balance of 0.25 gives 4
    // and 1 / unit.
    const double balance = cuts * model_.unit / share_;
    cutScale_ = std::clamp(1 / balance, 1., kLargestScale);
    areaScale_ = std::clamp(balance, 1., kLargestScale) / model_.unit;
    return cuts * cutScale_ + overfill * areaScale_;
  }

  double clustCutDelta(const Unit& unit, int target) const {
    int change = 0;
    for (const int net : unit.nets) {
      const auto& units = unitsOnNet_[net];
      // A net gains a cluster if the target had no unit on it, and loses one if this was the last
      // in the old cluster. The target must differ from the present cluster.
      change += model_.nets[net].weight * ((units[target] == 0) - (units[unit.cluster] == 1));
    }
    return change * cutScale_;
  }

  double clustAreaDelta(const Unit& unit, int target) const {
    // How much the overfill grows at the target, less what it shrinks at the source. With share
    // 100 and a unit of 30, going from a cluster of 110 to one of 90 adds 20 and saves 10.
    return areaScale_ * (std::min(unit.area, excess(areas_[target] + unit.area)) -
                         std::min(unit.area, excess(areas_[unit.cluster])));
  }

  void trial(int64_t temperature) {
    Unit& unit = units_[plRandom() % units_.size()];
    if (unit.nets.empty()) return;
    // A unit of a group has a single possible target, fixed by the group's number, so units of the
    // same group, decouplers included, are drawn to the same cluster.
    const int target = unit.group > 0 ? unit.group % kMostClusters + 1 : randomCluster();
    if (target == unit.cluster) return;
    const double change = clustCutDelta(unit, target) + clustAreaDelta(unit, target);
    if (!plAcceptTest(int64_t(change), temperature)) return;
    // Both calls read unit.cluster, so the old counts must go before it changes.
    plClustRemove(unit);
    unit.cluster = target;
    plClustAdd(unit);
  }

  PlacerModel& model_;
  std::vector<Unit> units_;
  std::vector<std::array<int, kMostClusters + 1>> unitsOnNet_;  ///< by net and cluster
  std::array<double, kMostClusters + 1> areas_{};
  double share_ = 1;  ///< of the board's area, for one cluster
  // Set by clustCalcScore and used by the deltas until the next step's total.
  double cutScale_ = 1, areaScale_ = 1;
};

}  // namespace

int ClusterAssign(const Selection& selection, int moves, int cooling, int clusterCount) {
  constexpr int kBubbleMoves = 5;
  if (!makesAttempts(moves)) return 0;
  PlacerModel model(selection);
  if (model.parts.size() == 1) return 0;
  GroupComponents(model);
  // After Escape the shares are dropped: BubblePlace, which would write them, is not reached.
  if (!Assignment(model, clusterCount).clustSimAnneal(moves, cooling)) return 0;
  BubblePlace(model, kBubbleMoves, cooling);
  return 1;
}
