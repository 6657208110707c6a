// The full wave branches in the odd cells, between the lines on which tracks lie: it finds a way
// even where there is no room yet, and leaves it to the shove to make some. The fast wave keeps to
// the grid lines. Both take two cells at a time between the places where they branch.
//
// The two waves grow towards each other: a cell waits the longer the more it leads away (Slope).
#include "editor/router/maze/wave.h"

#include <array>
#include <unordered_map>
#include <utility>

#include "editor/base/host.h"
#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/search.h"
#include "editor/router/router.h"
#include "editor/router/switches.h"
#include "zibdb.h"

namespace {

struct Node {
  uint32_t next;
  int index;  ///< of its cell in the maze
  uint16_t x, y;
  uint8_t layer;
  uint8_t mark;       ///< that the cell gets when it is taken
  uint8_t viaBudget;  ///< changes of layer left
  bool fromUpperPlane;
};

/// Cells that wait, in a ring of buckets with one cost each; within a bucket the newest is first.
class WaveQueue {
 public:
  int base() const { return base_; }  ///< the cost of the cell taken last
  bool isEmpty() const { return waiting_[0] + waiting_[1] == 0; }
  bool hasNoneOf(int side) const { return waiting_[side != 0] == 0; }

  void push(int cost, Node node) {
    uint32_t slot = free_;
    if (slot != kNone) {
      free_ = nodes_[slot].next;
    } else {
      slot = uint32_t(nodes_.size());
      nodes_.emplace_back();
    }
    node.next = std::exchange(bucket_[(base_ + cost) & kDearestStep], slot);
    nodes_[slot] = node;
    ++waiting_[(node.mark & kCellSourceSide) != 0];
  }

  Node WavePop() {
    while (bucket_[base_ & kDearestStep] == kNone) ++base_;
    uint32_t& head = bucket_[base_ & kDearestStep];
    const Node node = nodes_[head];
    nodes_[head].next = free_;
    free_ = std::exchange(head, node.next);
    __builtin_prefetch(maze.cells.data() + nodes_[head].index);
    --waiting_[(node.mark & kCellSourceSide) != 0];
    return node;
  }

  void clear() {
    if (!isEmpty()) bucket_.fill(kNone);
    nodes_.resize(1);
    free_ = kNone;
    base_ = waiting_[0] = waiting_[1] = 0;
  }

 private:
  static constexpr uint32_t kNone = 0;
  std::array<uint32_t, kDearestStep + 1> bucket_{};
  std::vector<Node> nodes_{1};
  uint32_t free_ = kNone;
  int base_ = 0;
  int waiting_[2] = {};  ///< of the target's wave and of the source's
};

/// What each cell costs the source's wave on top, and the target's wave less: half of how much
/// further it is from there to the target's seeds than back to the source's, in the least that a
/// step can cost. On any way from seed to seed that adds up to the same, so the cheapest way stays
/// the cheapest, but the room behind the ends is seen last.
struct Slope {
  std::vector<int> x, y;
  int atSeeds = 0;  ///< the least that any seed has

  void lay(const Extents& source, const Extents& target) {
    const auto layAxis = [&](std::vector<int>& slope, int count, int step, Range from, Range to) {
      const auto share = [step](int cells) { return cells * step * kPercent / 200; };
      slope.resize(count);
      for (int i = 0; i < count; ++i) slope[i] = share(to.distance(i) - from.distance(i));
      atSeeds += share(std::max({to.low - from.high, from.low - to.high, 0}));
    };
    atSeeds = 0;
    layAxis(x, maze.width, plainCost(0).h, {source.xMin, source.xMax}, {target.xMin, target.xMax});
    layAxis(y, maze.height, plainCost(0).v, {source.yMin, source.yMax}, {target.yMin, target.yMax});
  }
  void level() {
    x.assign(maze.width, 0);
    y.assign(maze.height, 0);
    atSeeds = 0;
  }

 private:
  /// With all of it, whatever lies straight ahead would come before a way out beside it.
  static constexpr int kPercent = 95;

  struct Range {
    int low, high;
    int distance(int i) const { return std::max({low - i, i - high, 0}); }
  };
};

struct Waves {
  WaveQueue queue;
  std::vector<std::pair<int, Node>> seeds;  ///< with their costs, until the waves begin to grow
  Slope slope;
  /// By the limit of cost or of vias: it may end where it is not walled in.
  bool wasHeldBack[2] = {};
  std::unordered_map<int, int> cheapestSeed;  ///< by cell and side
};
Waves waves;

/// What a cell is to one of the waves.
enum Sight : uint8_t { kOtherWave, kOpen, kOwnWave, kClosed };

/// By the cell's mark, with the side bit turned over for the source's wave.
constexpr auto kSights = [] {
  std::array<Sight, kCellMarkMask + 1> sights{};
  for (int mark = 0; mark <= kCellMarkMask; ++mark) {
    const int code = codeOf(uint8_t(mark));
    sights[mark] = code == kCellFree        ? kOpen
                   : code > kCellGoal       ? kClosed
                   : mark & kCellSourceSide ? kOtherWave
                                            : kOwnWave;
  }
  return sights;
}();

constexpr Sight sightOf(uint8_t status, int side) {
  return kSights[(status ^ side) & kCellMarkMask];
}

constexpr bool isUsable(Sight sight) { return sight <= kOpen; }

/// What the expansion of one taken cell works with.
template <bool kFast>
class Spread {
 public:
  explicit Spread(const Node& node)
      : node_(node),
        index_(node.index),
        side_(node.mark & kCellSourceSide),
        limit_(std::min(MzGoal.costEstimate - waves.slope.atSeeds - waves.queue.base(),
                        kDearestStep)) {}

  void run() const {
    const int oddAxes = (node_.x & 1) + (node_.y & 1);
    if (oddAxes == (kFast ? 0 : 2)) {
      branch<0, 1>(), branch<0, -1>(), branch<1, 0>(), branch<-1, 0>();
      if (node_.viaBudget > 0)
        changeLayers();
      else if (MzGoal.viaSeeding)
        noteHeldBack();
    } else if (!kFast || oddAxes == 1) {
      step<0, 1>(), step<0, -1>(), step<1, 0>(), step<-1, 0>();
    }
  }

 private:
  void noteHeldBack() const { waves.wasHeldBack[side_ != 0] = true; }

  template <int dx, int dy>
  uint8_t markFor() const {
    return uint8_t(side_ | (dy > 0   ? kCellBackDown
                            : dy < 0 ? kCellBackUp
                            : dx > 0 ? kCellBackLeft
                                     : kCellBackRight));
  }

  template <int dx>
  int costOf(int index, uint8_t status) const {
    const StepCost& cost = stepCosts_[CellCostIndex(status, lanes_[index])];
    return dx != 0 ? cost.h : cost.v;
  }

  template <int dx, int dy>
  int rise(int distance) const {
    const int* const here = dx != 0 ? slopeX_ + node_.x : slopeY_ + node_.y;
    const int rise = here[distance * (dx + dy)] - here[0];
    return side_ ? rise : -rise;
  }

  template <int dx, int dy>
  void push(int distance, int cost) const {
    cost = std::max(cost + rise<dx, dy>(distance), 0);  // own copper costs less than the least
    if (cost > limit_) return noteHeldBack();
    waves.queue.push(cost, {0, index_ + distance * (dx + dy * width_),
                            uint16_t(node_.x + distance * dx), uint16_t(node_.y + distance * dy),
                            node_.layer, markFor<dx, dy>(), node_.viaBudget, false});
  }

  template <int dx, int dy>
  void step() const {
    const int next = index_ + dx + dy * width_;
    const uint8_t status = cells_[next];
    if (!isUsable(sightOf(status, side_))) return;
    const int cost = costOf<dx>(next, status);
    push<dx, dy>(1, kFast ? 2 * cost : cost + 1);
  }

  template <int dx, int dy>
  void branch() const {
    const int next = index_ + dx + dy * width_, beyond = next + dx + dy * width_;
    const uint8_t status = cells_[next];
    const Sight sight = sightOf(status, side_);
    if (!isUsable(sight)) return;
    const int cost = costOf<dx>(next, status);
    if (sight == kOtherWave) return push<dx, dy>(1, cost);

    const uint8_t further = cells_[beyond];
    const bool leaps = kFast ? isUsable(sightOf(further, side_)) : further == kCellFree;
    if (!kFast && !leaps && sightOf(further, side_) != kOwnWave) return push<dx, dy>(1, cost);
    maze.set(next, withMark(status, markFor<dx, dy>()));
    if (leaps) push<dx, dy>(2, cost + costOf<dx>(beyond, further));
  }

  void changeLayers() const {
    const Cell cell{node_.x, node_.y};
    const bool entersObstacles = kFast || MzGoal.shoveLevel >= kShoveSecondChance;
    const int forbidding = kViaAtPad | kViaFailed | (entersObstacles ? 0 : kViaInObstacle);
    for (const int layer : maze.routedLayers) {
      const int via = viaPick(node_.layer, layer);
      if (via == 0 || !MzGoal.layerEnable[layer]) continue;
      const int index =
          index_ + (maze.planeOf[layer] - maze.planeOf[node_.layer]) * maze.planeSize();
      if (!isUsable(sightOf(cells_[index], side_))) continue;
      if (maze.viaSites[maze.siteOf(cell, via)] & forbidding) continue;
      if (costs.via[via] > limit_) {
        noteHeldBack();
        continue;
      }
      waves.queue.push(
          costs.via[via],
          {0, index, node_.x, node_.y, uint8_t(layer), uint8_t(side_ | MazeLayerOf(node_.layer)),
           uint8_t(node_.viaBudget - 1), maze.planeOf[node_.layer] > kCellLastVia});
    }
  }

  const Node node_;
  const int index_, side_, limit_;
  const int width_ = maze.width;
  const uint8_t* const cells_ = maze.cells.data();
  const uint8_t* const lanes_ = maze.lanes.data();
  const StepCost* const stepCosts_ = costs.step[node_.layer];
  const int *const slopeX_ = waves.slope.x.data(), *const slopeY_ = waves.slope.y.data();
};

void noteMeeting(const Node& node, uint8_t otherMark) {
  const bool isSource = node.mark & kCellSourceSide;
  MzGoal.meetDir1 = isSource ? node.mark : otherMark;
  MzGoal.meetDir2 = isSource ? otherMark : node.mark;
  MzGoal.meet = {node.x, node.y};
  MzGoal.meetLayer = node.layer;
}

void noteUpperPlane(int index, const Node& node) {
  if (codeOf(node.mark) > kCellLastVia) return;
  maze.lanes[index] = uint8_t((maze.lanes[index] & ~kFromUpperPlane) | node.fromUpperPlane);
}

/// A wave that has filled all the room it has will never be met: the other one need not flood the
/// board.
bool isOneWalledIn() {
  const auto isWalledIn = [](int side) {
    return waves.queue.hasNoneOf(side) && !waves.wasHeldBack[side];
  };
  return MzGoal.routeMode != kModeSteering && (isWalledIn(0) || isWalledIn(1));
}

template <bool kFast>
[[gnu::flatten]] int WaveRun(int steps) {
  constexpr int kBetweenPolls = 2048;
  const bool hasUpperPlanes = maze.routedLayers.size() > kCellLastVia;
  while (--steps > 0 && !waves.queue.isEmpty()) {
    if (steps % kBetweenPolls == 0 && (isOneWalledIn() || host::interrupted())) break;
    const Node node = waves.queue.WavePop();
    const int index = node.index;
    const uint8_t status = maze.cells[index];
    const Sight sight = sightOf(status, node.mark & kCellSourceSide);
    if (sight > kOpen) continue;
    if (hasUpperPlanes) noteUpperPlane(index, node);
    if (sight == kOtherWave) {
      noteMeeting(node, status & kCellMarkMask);
      return 1;
    }
    maze.set(index, withMark(status, node.mark));
    Spread<kFast>(node).run();
  }
  if (routerSwitches.waveTrace && waves.queue.isEmpty()) OutStr("Wavefront empty");
  return 0;
}

bool seed(Cell cell, int layer, int mark, int cost, bool fewVias, bool fromUpperPlane) {
  constexpr uint8_t kFewVias = 2, kManyVias = 100;
  if (!maze.has(layer) || !innerCells().holds(cell)) return false;
  const int index = maze.indexOf(cell, layer);
  const uint8_t status = maze.cells[index];
  if (codeOf(status) > kCellGoal) return false;

  cost = std::clamp(cost, 0, kDearestStep);
  const auto [known, isNew] =
      waves.cheapestSeed.try_emplace(2 * index + ((mark & kCellSourceSide) != 0), cost);
  if (!isNew && (status & kCellMarkMask) && known->second <= cost) return false;
  known->second = std::min(known->second, cost);

  const uint8_t budget = !MzGoal.viaSeeding ? 0 : fewVias ? kFewVias : kManyVias;
  waves.seeds.push_back({cost,
                         {0, index, uint16_t(cell.x), uint16_t(cell.y), uint8_t(layer),
                          uint8_t(mark), budget, fromUpperPlane}});
  return true;
}

/// Where only one wave grows, as while steering, it does so to all sides.
void takeSeeds() {
  if (waves.seeds.empty()) return;
  Extents box[2];
  for (const auto& [cost, node] : waves.seeds)
    box[(node.mark & kCellSourceSide) != 0].add({node.x, node.y});
  const bool bothGrow = box[0].xMin <= box[0].xMax && box[1].xMin <= box[1].xMax;
  bothGrow ? waves.slope.lay(box[1], box[0]) : waves.slope.level();
  for (const auto& [cost, node] : waves.seeds) {
    const int rise = waves.slope.x[node.x] + waves.slope.y[node.y];
    const int more = (node.mark & kCellSourceSide ? rise : -rise) - waves.slope.atSeeds;
    waves.queue.push(std::min(cost + more, kDearestStep), node);
  }
  waves.seeds.clear();
}

}  // namespace

int MazeLayerOf(int fromLayer) { return (maze.planeOf[fromLayer] - 1) % kCellLastVia + 1; }

bool WaveSeed(Cell cell, int layer, int mark, int cost, bool fewVias) {
  return seed(cell, layer, mark, cost, fewVias, false);
}

bool seedThroughVia(Cell cell, int layer, int fromLayer, int side, int cost) {
  return seed(cell, layer, side | MazeLayerOf(fromLayer), cost, false,
              maze.planeOf[fromLayer] > kCellLastVia);
}

void WaveReset() {
  waves.queue.clear();
  waves.seeds.clear();
  waves.cheapestSeed.clear();
  waves.wasHeldBack[0] = waves.wasHeldBack[1] = false;
}

bool isWaveEmpty() { return waves.queue.isEmpty() && waves.seeds.empty(); }

int mzExpand(int steps) {
  MzGoal.meetDir1 = MzGoal.meetDir2 = 0;
  if (!UrState.mapValid) return 0;
  takeSeeds();
  const bool isFast = (passFlags() & kPassFast) || MzGoal.limitAttempts;
  return isFast ? WaveRun<true>(steps) : WaveRun<false>(steps);
}
