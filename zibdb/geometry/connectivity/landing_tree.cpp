/*
 * Keeps the landings as a k-d tree inside one array: the middle of a range is the root of a branch
 * and the halves beside it are its children, so no pointers are stored. Building fixes the places
 * and the boxes once, while setGroups writes the group marks anew whenever groups have grown. A
 * search reads both to pass over branches that are too far away or belong wholly to the seeker's
 * group.
 */
#include "zibdb/geometry/connectivity/landing_tree.h"

#include <algorithm>
#include <cmath>

#include "zibdb/core/database/open_database.h"

namespace {

// build, markBranches and search must agree on this middle, as it alone says where a branch has
// its root. It rounds down: the range 2 to 5 has its root at 3.
int middleOf(int first, int last) { return first + (last - first) / 2; }

// Zero inside the range; in double, as the difference of two far ints may overflow.
double beyond(int value, int low, int high) {
  return value < low ? double(low) - value : value > high ? double(value) - high : 0;
}

}  // namespace

double layerPenalty(Extents box) {
  const dbView& header = activeDb->header;
  // An empty board box has its minimum above its maximum and must not stretch the copper's box.
  if (header.xMin <= header.xMax) {
    box.add({header.xMin, header.yMin});
    box.add({header.xMax, header.yMax});
  }
  constexpr int64_t kMargins = 2;
  // A box of 100 by 60 gives (100 + 60 + 4) / 2 = 82.
  return double((int64_t{box.xMax} - box.xMin + int64_t{box.yMax} - box.yMin + 2 * kMargins) / 2);
}

LandingTree::LandingTree(std::vector<Landing> landings, double layerPenalty, Measure measure)
    : layerPenalty_(layerPenalty), measure_(measure) {
  for (const Landing& landing : landings) {
    nodes_.push_back({landing, landing.at.x, landing.at.y, landing.at.x, landing.at.y});
  }
  build(0, int(nodes_.size()));
}

void LandingTree::build(int first, int last) {
  if (first == last) return;
  int xMin = INT_MAX, yMin = INT_MAX, xMax = INT_MIN, yMax = INT_MIN;
  for (int i = first; i < last; ++i) {
    const Point at = nodes_[i].landing.at;
    xMin = std::min(xMin, at.x), xMax = std::max(xMax, at.x);
    yMin = std::min(yMin, at.y), yMax = std::max(yMax, at.y);
  }
  const bool byX = int64_t{xMax} - xMin >= int64_t{yMax} - yMin;
  const int middle = middleOf(first, last);
  // Places with an equal coordinate may end up on both sides, so a search goes by the boxes and
  // not by the dividing line.
  std::nth_element(nodes_.begin() + first, nodes_.begin() + middle, nodes_.begin() + last,
                   [byX](const Node& a, const Node& b) {
                     const Point p = a.landing.at, q = b.landing.at;
                     return byX ? p.x < q.x : p.y < q.y;
                   });
  Node& root = nodes_[middle];
  root.xMin = xMin, root.yMin = yMin, root.xMax = xMax, root.yMax = yMax;
  build(first, middle);
  build(middle + 1, last);
}

int LandingTree::markBranches(int first, int last) {
  const int middle = middleOf(first, last);
  Node& root = nodes_[middle];
  root.group = root.ownGroup;
  for (const auto& [from, to] : {std::pair(first, middle), std::pair(middle + 1, last)}) {
    // The call comes before the comparison, so the marks below are renewed even when this branch
    // is already mixed.
    if (from < to && markBranches(from, to) != root.ownGroup) root.group = kNoGroup;
  }
  return root.group;
}

void LandingTree::search(int first, int last, const Landing& from, int group, Nearest& best) const {
  if (first == last) return;
  const int middle = middleOf(first, last);
  const Node& root = nodes_[middle];
  if (group != kNoGroup && root.group == group) return;
  const auto distanceToBranch = [&](const Node& branch) {
    return measure_(beyond(from.at.x, branch.xMin, branch.xMax),
                    beyond(from.at.y, branch.yMin, branch.yMax));
  };
  // A branch at exactly the best score is still searched, since improve settles ties by joint
  // numbers.
  if (distanceToBranch(root) > best.score) return;

  const Landing& landing = root.landing;
  if (landing.joint != from.joint && (group == kNoGroup || root.ownGroup != group)) {
    const double distance = measure_(std::abs(double(from.at.x) - landing.at.x),
                                     std::abs(double(from.at.y) - landing.at.y));
    const double penalty = (from.layers & landing.layers) ? 0 : layerPenalty_;
    best.improve(distance + penalty, from.joint, landing.joint);
  }
  const auto distanceTo = [&](int a, int b) {
    return a == b ? std::numeric_limits<double>::infinity()
                  : distanceToBranch(nodes_[middleOf(a, b)]);
  };
  // The nearer half goes first to lower the best score early; an empty half counts as infinitely
  // far.
  if (distanceTo(first, middle) <= distanceTo(middle + 1, last)) {
    search(first, middle, from, group, best);
    search(middle + 1, last, from, group, best);
  } else {
    search(middle + 1, last, from, group, best);
    search(first, middle, from, group, best);
  }
}
