// Finds the nearest place for a link that belongs to another group of copper.
//
// Groups grow while they are joined, and most of what lies near a point is then of its own
// group. The tree knows which of its branches belong to one group altogether and passes them
// over, so that joining thousands of pins stays fast.
#pragma once

#include <limits>
#include <tuple>
#include <utility>
#include <vector>

#include "zibdb/disjoint_sets.h"
#include "zibdb/extents.h"
#include "zibdb/geometry/connectivity/net_copper.h"

/// Where a link may begin or end.
struct Landing {
  Point at;
  LayerMask layers;
  int joint;
};

/// The shortest link found so far. Of equal ones the same is always taken.
struct Nearest {
  double score = std::numeric_limits<double>::infinity();
  int from = -1, to = -1;

  bool found() const { return from >= 0; }
  bool improve(double otherScore, int otherFrom, int otherTo) {
    const auto order = [](double score, int from, int to) {
      return std::tuple(score, std::min(from, to), std::max(from, to));
    };
    if (found() && order(score, from, to) <= order(otherScore, otherFrom, otherTo)) return false;
    *this = {otherScore, otherFrom, otherTo};
    return true;
  }
};

/// How far apart two places are, from their distances in x and y: grows with both.
using Measure = double (*)(double dx, double dy);
inline double squaredLength(double dx, double dy) { return dx * dx + dy * dy; }

/// Half the way around the board and a net's copper: so much is added to the squared distance of
/// landings without a common layer.
double layerPenalty(Extents copper);

class LandingTree {
 public:
  LandingTree(std::vector<Landing> landings, double layerPenalty, Measure measure = squaredLength);

  static constexpr int kNoGroup = -1;

  template <class GroupOf>
  void setGroups(GroupOf&& groupOf) {
    for (Node& node : nodes_) node.ownGroup = groupOf(node.landing.joint);
    if (!nodes_.empty()) markBranches(0, int(nodes_.size()));
  }

  /// Searches all landings that are not of `group` and not `from` itself.
  void findNearest(const Landing& from, int group, Nearest& best) const {
    search(0, int(nodes_.size()), from, group, best);
  }

 private:
  struct Node {
    Landing landing;
    int xMin, yMin, xMax, yMax;  ///< of its branch
    int ownGroup = kNoGroup;
    int group = kNoGroup;  ///< of its whole branch
  };

  void build(int first, int last);
  int markBranches(int first, int last);
  void search(int first, int last, const Landing& from, int group, Nearest& best) const;

  std::vector<Node> nodes_;  ///< of a range, the middle one is the root of a branch
  double layerPenalty_;
  Measure measure_;
};

/// Joins each group that seeks to what is nearest to it, until no such group finds anything.
/// `join` gets a link and the two groups before they are one.
template <class Seeks, class Join>
void joinNearest(const std::vector<Landing>& seekers, LandingTree& others, DisjointSets& groups,
                 Seeks&& seeks, Join&& join) {
  std::vector<Nearest> nearest(groups.size());  // by group
  std::vector<int> seeking;
  do {
    others.setGroups([&](int joint) { return groups.groupOf(joint); });
    seeking.clear();
    for (const Landing& seeker : seekers) {
      const int group = groups.groupOf(seeker.joint);
      if (!seeks(group)) continue;
      const bool isFirst = !nearest[group].found();
      others.findNearest(seeker, group, nearest[group]);
      if (isFirst && nearest[group].found()) seeking.push_back(group);
    }
    for (const int group : seeking) {
      const Nearest link = std::exchange(nearest[group], {});
      const int from = groups.groupOf(link.from), to = groups.groupOf(link.to);
      if (groups.join(from, to)) join(link, from, to);
    }
  } while (!seeking.empty());
}
