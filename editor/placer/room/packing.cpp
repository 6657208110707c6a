// Packing takes the components one after another, beginning beside a connector that is held and
// going on along the connections, and walks each a few grid steps downhill in its score. It sweeps
// the board again for as long as that pays.
#include <map>
#include <utility>

#include "editor/base/host.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/wiring.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/clearing.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

constexpr int kMostSweeps = 11, kMostSteps = 4;
constexpr int kClearingDepthBefore = 3, kClearingDepthAfter = 4;

double moveCompScore(int id, const DbComp& record) { return PlTreeScoreComp(id, &record, 1); }

/// The first with the highest value, when that is above 0; else 0.
template <class Value>
int bestOf(const std::vector<int>& ids, Value valueOf) {
  int best = 0;
  double highest = 0;
  for (const int id : ids) {
    const double value = valueOf(id);
    if (value > highest) best = id, highest = value;
  }
  return best;
}

class Packer {
 public:
  explicit Packer(const Selection& selection) : scores_(boardHeader().componentCount + 1) {
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      const DbComp& component = latestComp(id);
      if (!isPinnedDown(component) && isSelected(selection, id)) eligible_.push_back(id);
      if (anchor_ == 0 && component.flags & (kCompLocked | kCompFixed) &&
          styleOf(component).is(kClassConnector))
        anchor_ = id;
    }
  }

  void run() {
    double total = packTotalScore();
    for (int sweep = 0; sweep < kMostSweeps; ++sweep) {
      waiting_ = eligible_;
      for (int id = packFirstComp(); id != 0; id = pickNextComp(id)) {
        if (host::interrupted()) return;
        minimizeCompScore(id);
      }
      const double before = std::exchange(total, packTotalScore());
      if (total >= before) return;
    }
  }

 private:
  double packTotalScore() {
    double total = 0;
    for (const int id : eligible_) total += scores_[id] = moveCompScore(id, latestComp(id));
    return total;
  }

  /// By component: how strongly it is tied to `from`.
  std::map<int, int> packConnWeight(int from) const {
    std::map<int, int> weights;
    for (const Wiring::End& end : wiring_.endsAt(from))
      if (end.otherComponent != 0 && latestComp(end.otherComponent).cluster == 0)
        weights[end.otherComponent] += plConnWeight(end.net);
    return weights;
  }

  /// The one most strongly tied to `from`, else the one that is worst off.
  int choose(const std::vector<int>& ids, int from) const {
    std::map<int, int> weights = packConnWeight(from);
    const int tied = bestOf(ids, [&](int id) { return weights.contains(id) ? weights[id] : 0; });
    return tied != 0 ? tied : bestOf(ids, [&](int id) { return scores_[id]; });
  }

  int packFirstComp() const {
    const int id = choose(waiting_, anchor_);
    return id != 0 ? id : bestOf(waiting_, [](int i) { return styleOf(latestComp(i)).pads; });
  }

  int pickNextComp(int last) const {
    std::vector<int> neighbours;
    for (const PlOutline* near : placementOutlinesAround(last, latestComp(last)))
      if (std::ranges::binary_search(waiting_, near->component))
        neighbours.push_back(near->component);
    const int id = choose(neighbours, last);
    return id != 0 ? id : packFirstComp();
  }

  static void clearIfInConflict(int id, int depth) {
    if (PlTreeTestComp(id, &latestComp(id)) != 0) PlClearOneComp(id, depth);
  }

  void minimizeCompScore(int id) {
    clearIfInConflict(id, kClearingDepthBefore);
    const Point grid = placementStep();
    DbComp record = latestComp(id);
    double best = moveCompScore(id, record);
    Point back;
    for (int step = 0; step < kMostSteps && best > 0; ++step) {
      // However well it would line up there, no step leads into a conflict, or deeper into one.
      const bool standsFree = PlTreeTestComp(id, &record) == 0;
      const double overlaps = PlTreeScoreComp(id, &record, 0);
      const auto isSafe = [&](const DbComp& there) {
        return standsFree ? PlTreeTestComp(id, &there) == 0
                          : PlTreeScoreComp(id, &there, 0) <= overlaps;
      };
      Point taken;
      for (const Point way : {Point{0, grid.y}, {grid.x, 0}, {0, -grid.y}, {-grid.x, 0}}) {
        if (way == back) continue;
        DbComp there = record;
        putOrigin(there, moved({record.x, record.y}, way));
        const double score = moveCompScore(id, there);
        if (score < best && isSafe(there)) best = score, taken = way;
      }
      if (taken == Point{}) break;
      putOrigin(record, moved({record.x, record.y}, taken));
      putInEdit(kKindComponent, id, &record, 0);
      PlTreeMap(kKindComponent, id, &record, 0);
      back = {-taken.x, -taken.y};
    }
    clearIfInConflict(id, kClearingDepthAfter);
    scores_[id] = best;
    std::erase(waiting_, id);
  }

  Wiring wiring_;
  int anchor_ = 0;
  std::vector<int> eligible_, waiting_;  ///< ascending; the latter in this sweep
  std::vector<double> scores_;           ///< by component
};

}  // namespace

void PackComponents(const Selection& selection) {
  PlClassify();
  PlTreeInit();
  EditLevel step;
  Packer(selection).run();
  step.keep();
}
