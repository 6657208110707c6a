// The last touch of annealing. Chance seldom finds the one place that is best for a part, and
// leaves some parts on others. So in the end each looks for itself: one that lies on another
// anywhere on the board, the others around the place to which their nets pull them. Parts of one
// shape also exchange places, which costs no room.
#include <map>
#include <tuple>

#include "editor/placer/annealing/part_score.h"

namespace {

constexpr int kOverlapWeight = 100;  ///< as in the fine phase of annealing
constexpr int kMostRounds = 6;

class Settler {
 public:
  Settler(PlacerModel& model, PartScores& scores, bool quickly)
      : model_(model), scores_(scores), quickly_(quickly), order_(model.goals) {
    // Who is small finds room between the others.
    std::ranges::stable_sort(order_, std::greater{}, [&](int id) { return model.parts[id].area; });
    for (const int id : order_) {
      const PlComp& part = model.parts[id];
      if (part.rooms.size() != 1) continue;
      const Extents& box = part.rooms[0].box;
      alike_[{box.xMin, box.yMin, box.xMax, box.yMax, part.layers, part.group, part.height}]
          .push_back(id);
    }
  }

  void run() {
    for (int round = 0; round < kMostRounds; ++round) {
      bool hasGained = false;
      for (const int id : order_) {
        if (host::interrupted()) return;
        hasGained |= findPlace(model_.parts[id]);
      }
      for (const auto& [shape, ids] : alike_) hasGained |= exchange(ids);
      if (!hasGained) return;
    }
  }

 private:
  int64_t lengthOf(const PlComp& part) const {
    int64_t length = 0;
    for (const int net : part.nets)
      length += model_.plNetLength(model_.nets[net], quickly_) * model_.nets[net].weight;
    return length;
  }

  /// Where the part is on trial; `limit` when it costs that much or more.
  int64_t costOf(const PlComp& part, int64_t limit) const {
    const int64_t room = scores_.crowding(part) * kOverlapWeight + scores_.ScoreCompGroup(part);
    if (room >= limit) return limit;
    const int64_t misfit = model_.plCompFits(part) ? 0 : kBrokenRule * kOverlapWeight;
    if (room + misfit >= limit) return limit;
    return std::min(room + misfit + lengthOf(part), limit);
  }

  /// The middle of what its nets reach without it.
  Point pulledTo(const PlComp& part) const {
    std::vector<int> xs, ys;
    for (const int id : part.nets) {
      const PlNet& net = model_.nets[id];
      Extents others;
      Point own;
      for (const PlNet::Pin& pin : net.pins) {
        if (pin.part == part.id)
          own = pin.offset;
        else
          others.add(moved(model_.parts[pin.part].at, pin.offset));
      }
      if (others.xMin > others.xMax) continue;
      xs.insert(xs.end(), {others.xMin - own.x, others.xMax - own.x});
      ys.insert(ys.end(), {others.yMin - own.y, others.yMax - own.y});
    }
    if (xs.empty()) return part.at;
    const auto median = [](std::vector<int>& values) {
      const auto mid = values.begin() + std::ssize(values) / 2;
      std::ranges::nth_element(values, mid);
      return *mid;
    };
    return {median(xs), median(ys)};
  }

  struct Best {
    Point at;
    int64_t cost;
  };

  /// Tries places `step` apart around a point.
  void search(PlComp& part, Point middle, Point reach, int step, Best& best) const {
    for (int y = middle.y - reach.y; y <= middle.y + reach.y; y += step) {
      for (int x = middle.x - reach.x; x <= middle.x + reach.x; x += step) {
        const Point place{model_.gridX.snap(x), model_.gridY.snap(y)};
        part.plMoveComp(place);
        if (!holds(model_.board, part.box)) continue;
        if (const int64_t cost = costOf(part, best.cost); cost < best.cost) best = {place, cost};
      }
    }
  }

  bool findPlace(PlComp& part) {
    constexpr int kSteps = 10;
    const Point from = part.at;
    const bool isAstray = scores_.settledCrowding(part) > 0 || !model_.plCompFits(part);
    const int64_t before = costOf(part, INT64_MAX);
    Best best{from, before};
    const int pitch =
        std::max(int(std::ceil(std::max(model_.gridX.pitch(), model_.gridY.pitch()))), 1);
    const int side = int(std::min(widthOf(part.box), heightOf(part.box)));
    int step = std::max(pitch, side / 3);
    if (isAstray) {
      const Extents& board = model_.board;
      search(part, centreOf(board), {int(widthOf(board) / 2), int(heightOf(board) / 2)},
             std::max(step, side / 2), best);
    }
    search(part, pulledTo(part), {kSteps * step, kSteps * step}, step, best);
    for (; step > pitch; step = std::max(step / 3, pitch)) {
      const int finer = std::max(step / 3, pitch);
      search(part, best.at, {step, step}, finer, best);
      if (finer == pitch) break;
    }
    part.plMoveComp(best.at);
    if (best.at == from) return false;
    scores_.settle(part);
    return best.cost < before - before / 1000;
  }

  /// Each with those that stand nearer to where it is pulled.
  bool exchange(const std::vector<int>& ids) {
    bool hasGained = false;
    for (const int id : ids) {
      PlComp& part = model_.parts[id];
      const Point target = pulledTo(part);
      const auto distance = [&](Point p) {
        return std::abs(p.x - target.x) + std::abs(p.y - target.y);
      };
      for (const int otherId : ids) {
        PlComp& other = model_.parts[otherId];
        if (otherId == id || distance(other.at) >= distance(part.at)) continue;
        const auto swap = [&] {
          const Point place = part.at;
          part.plMoveComp(other.at);
          other.plMoveComp(place);
        };
        const int64_t before = lengthOf(part) + lengthOf(other);
        swap();
        if (lengthOf(part) + lengthOf(other) >= before) {
          swap();
          continue;
        }
        scores_.settle(part);
        scores_.settle(other);
        hasGained = true;
      }
    }
    return hasGained;
  }

  using Shape = std::tuple<int, int, int, int, uint32_t, int, int>;

  PlacerModel& model_;
  PartScores& scores_;
  const bool quickly_;
  std::vector<int> order_;
  std::map<Shape, std::vector<int>> alike_;
};

}  // namespace

void SettleParts(PlacerModel& model, PartScores& scores, bool quickly) {
  Settler(model, scores, quickly).run();
}
