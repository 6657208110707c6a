// Clusters of components: who heads them and how much room they take.
#include <cmath>
#include <numbers>
#include <vector>

#include "zibdb/base.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kWeightOfHead = kMaxPads;  ///< more than any number of pads
// A key component ranks above the present head, and that above one with more pads. With 8 pads an
// ordinary component weighs 9, the head 9 + kMaxPads and a key 9 + 2 * kMaxPads.
constexpr int kWeightOfKey = 2 * kMaxPads;

struct Cluster {
  double area = 0;
  int weight = 0;
  int head = 0;

  void add(int id, const DbComp& component) {
    const double width = double(component.xMax) - component.xMin;
    const double height = double(component.yMax) - component.yMin;
    // The extra 1 lets a component without any extent still count towards the area.
    area += width * height + 1;
    const DbSym* footprint = latestFootprint(component.footprint);
    int own = footprint ? footprint->padCount + 1 : 1;
    if (component.flags & kCompKey) own += kWeightOfKey;
    if (component.cluster == id) own += kWeightOfHead;
    // On a tie the component added first, which has the lower id, stays head.
    if (own <= weight) return;
    weight = own;
    head = id;
  }

  /// Of the circle with the same area.
  int radius() const { return truncated(std::sqrt(area / std::numbers::pi)); }
};

/// False when the open edit deletes it.
bool readLatest(int id, DbComp& component) {
  AltView view{};
  AltGetEntry(kKindComponent, id, &view, &component);
  return !(view.flags & kAltDeleted);
}

}  // namespace

// Works in two passes, since the head and area of a cluster are known only when all its members
// have been added. Afterwards the cluster number of each member is the id of its head, and the
// head alone carries the radius.
void CompRecalc() {
  const int count = requireDb(5230211, 212).header.componentCount;
  // Entry 0 is never added to, so its head stays 0, and components without a cluster get cluster 0
  // and radius 0 from it.
  std::vector<Cluster> clusters(count + 1);
  DbComp component;
  for (int id = 1; id <= count; ++id) {
    if (!readLatest(id, component)) continue;
    const int cluster = component.cluster;
    if (cluster < 0 || cluster > count) ComErrInt(5230058, cluster);
    if (cluster != 0) clusters[cluster].add(id, component);
  }

  int updated = 0;
  for (int id = 1; id <= count; ++id) {
    if (!readLatest(id, component)) continue;
    const Cluster& cluster = clusters[component.cluster];
    const int radius = cluster.head == id ? cluster.radius() : 0;
    // Components that are already right are not written, which keeps them out of the edit.
    if (component.cluster == cluster.head && component.clusterRadius == radius) continue;
    component.cluster = int16_t(cluster.head);
    component.clusterRadius = radius;
    putLatest(kKindComponent, id, &component);
    ++updated;
  }
  if (updated != 0) OutFormat("CompRecalc: updated %d components", updated);
}
