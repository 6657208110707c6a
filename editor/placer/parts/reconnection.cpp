// Both trees grow from the first pin. Every pin outside remembers its nearest one inside, so a tree
// of n pins takes n² steps.
#include "editor/placer/parts/reconnection.h"

#include <algorithm>

#include "editor/placer/parts/pairs.h"
#include "zibdb.h"

namespace {

/// The annealers spend most of their time here. A distance carries its pin's place in the arrays
/// in its low bits, so that the loop has no branch.
template <class Distance>
int64_t treeLength(int* x, int* y, int count, Distance distance) {
  // Slots 0 to outside - 1 hold the pins not yet in the tree. Each round takes one of them in and
  // adds its distance to the length. With 6 place bits, distance 100 in slot 5 is packed as 100 *
  // 64 + 5 = 6405; shifting right gives 100 back, and the low bits give slot 5.
  constexpr int kPlaceBits = 6;
  static_assert(kMostTreePins <= 1 << kPlaceBits);
  int nearest[kMostTreePins];
  // The largest value that can still be shifted left by the place bits. As std::min never lets an
  // entry exceed it, the packing below cannot overflow.
  std::fill_n(nearest, count, INT_MAX >> kPlaceBits);
  int64_t length = 0;
  for (int outside = count - 1, newest = 0; outside > 0; --outside) {
    const int fromX = x[newest], fromY = y[newest];
    // The last outside pin fills the slot of the one just taken in, which keeps the outside pins
    // contiguous. This is what uses up the caller's arrays.
    x[newest] = x[outside], y[newest] = y[outside], nearest[newest] = nearest[outside];
    int best = INT_MAX;
    for (int i = 0; i < outside; ++i) {
      nearest[i] = std::min(nearest[i], distance(x[i] - fromX, y[i] - fromY));
      best = std::min(best, nearest[i] << kPlaceBits | i);
    }
    length += best >> kPlaceBits;
    newest = best & ((1 << kPlaceBits) - 1);
  }
  return length;
}

struct TreePin {
  int16_t component, pin;
  Point at;
  int partner = -1;  ///< the other end of a pair that stays

  bool inTree = false;
  int nearest = -1;  ///< in the tree
  int64_t distance = INT64_MAX;
};

class PairTree {
 public:
  explicit PairTree(int net) : net_(int16_t(net)), metric_(reconnMetric(net)) {}

  // The partners are indices into pins_, worked out before the insertion: with 4 pins present,
  // `from` lands at 4 and `to` at 5. Both go in even where a pin already has that place, or the
  // indices would be off.
  void addStaying(TreePin from, TreePin to) {
    from.partner = int(pins_.size()) + 1;
    to.partner = int(pins_.size());
    pins_.insert(pins_.end(), {from, to});
  }

  // Drops ends with neither component nor pin, and pins at a place already taken, which would need
  // no line.
  void add(const TreePin& pin) {
    if (pin.component == 0 && pin.pin == 0) return;
    if (std::ranges::find(pins_, pin.at, &TreePin::at) == pins_.end()) pins_.push_back(pin);
  }

  std::vector<RatsnestPair> grow() {
    for (int next = pins_.empty() ? -1 : 0; next >= 0; next = nearestOutside()) {
      take(next, pins_[next].nearest);
      // The other end of a staying pair joins straight after the first, through that pair, even if
      // another pin is nearer to it.
      if (pins_[next].partner >= 0) take(pins_[next].partner, next);
    }
    return pairs_;
  }

 private:
  void take(int number, int from) {
    TreePin& to = pins_[number];
    to.inTree = true;
    // The first pin has nothing to be joined to, and pins at one place need no line. Such a pin
    // still enters the tree.
    if (from >= 0 && pins_[from].at != to.at) {
      const TreePin& a = pins_[from];
      pairs_.push_back(
          {a.component, to.component, a.pin, to.pin, a.at.x, to.at.x, a.at.y, to.at.y, net_, 0});
    }
    for (TreePin& pin : pins_) {
      // In 64 bits, because the difference of two 32-bit coordinates, weighted up to eightfold,
      // may not fit in 32.
      const int64_t distance =
          reconnDist(metric_, int64_t{pin.at.x} - to.at.x, int64_t{pin.at.y} - to.at.y);
      if (!pin.inTree && distance < pin.distance) pin.distance = distance, pin.nearest = number;
    }
  }

  int nearestOutside() const {
    int best = -1;
    for (int i = 0; i < int(pins_.size()); ++i)
      if (!pins_[i].inTree && (best < 0 || pins_[i].distance < pins_[best].distance)) best = i;
    return best;
  }

  int16_t net_;
  Metric metric_;
  std::vector<TreePin> pins_;
  std::vector<RatsnestPair> pairs_;
};

TreePin fromEnd(const RatsnestPair& p) { return {p.fromComp, p.fromPin, {p.fromX, p.fromY}}; }
TreePin toEnd(const RatsnestPair& p) { return {p.toComp, p.toPin, {p.toX, p.toY}}; }

}  // namespace

Metric reconnMetric(int net) {
  constexpr std::pair<int, Metric> kByPrecedence[] = {
      {kReconnectStandard, Metric::kStandard},
      {kReconnectHorizontal, Metric::kHorizontal},
      {kReconnectVertical, Metric::kVertical},
      {kReconnectMinimum, Metric::kMinimumOrthogonal},
      {kReconnectMaximum, Metric::kMaximumOrthogonal}};
  // A net may have several of these flags; the first in the table wins.
  for (const auto& [flag, metric] : kByPrecedence)
    if (NetGetPtr(net)->reconnection & flag) return metric;
  return Metric::kStandard;
}

// The caller must keep `count` within kMostTreePins, the size of the working array. The standard
// measure has a lambda of its own, so that the inner loop does not switch on the metric.
int64_t ReconnLength(Metric metric, int* x, int* y, int count) {
  if (count == 2) return reconnDist(metric, x[0] - x[1], y[0] - y[1]);
  if (metric == Metric::kStandard)
    return treeLength(x, y, count, [](int dx, int dy) { return std::abs(dx) + std::abs(dy); });
  return treeLength(x, y, count, [=](int dx, int dy) { return reconnDist(metric, dx, dy); });
}

std::vector<RatsnestPair> reconnectedPairs(std::vector<RatsnestPair> pairs, int net,
                                           const Selection& selection, Point way) {
  // Unlike isSelected, this takes an empty selection to move nothing. Component 0 never moves.
  const auto moves = [&](int id) { return id > 0 && id < int(selection.size()) && selection[id]; };
  const auto shift = [&](int32_t& x, int32_t& y) {
    const Point there = moved({x, y}, way);
    x = there.x, y = there.y;
  };
  for (RatsnestPair& pair : pairs) {
    if (moves(pair.fromComp)) shift(pair.fromX, pair.fromY);
    if (moves(pair.toComp)) shift(pair.toX, pair.toY);
  }
  if (pairs.size() > kMostTreePins) return pairs;

  PairTree tree(net);
  // Staying pairs go in first. Their ends then occupy their places, so the second loop does not
  // add them again without a partner.
  for (const RatsnestPair& pair : pairs)
    if (moves(pair.fromComp) && moves(pair.toComp)) tree.addStaying(fromEnd(pair), toEnd(pair));
  for (const RatsnestPair& pair : pairs) {
    tree.add(fromEnd(pair));
    tree.add(toEnd(pair));
  }
  return tree.grow();
}

void ReconnPair(NetPairs& list, int net) {
  list.pairs = reconnectedPairs(std::move(list.pairs), net, PairSelection());
}

void ReconnDragPairs(int net, Point total, NetPairs& out) {
  // Starts from the list stored at selection, which stays as it is, so `total` must be the whole
  // way gone and not the last step.
  const NetPairs& selected = PairSelectedLists()[net];
  out = {selected.flags, reconnectedPairs(selected.pairs, net, PairSelection(), total)};
}
