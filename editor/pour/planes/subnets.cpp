/*
 * Merges subnets with a disjoint-set forest: each number points to a parent, and a root points to
 * itself. Pins store a number that may since have been merged, and GeoSubnetRoot turns it into the
 * present one. forgetSubnets empties both tables, so numbers from before it mean nothing
 * afterwards.
 */
#include "editor/pour/planes/subnets.h"

#include <vector>

#include "editor/pour/pour.h"

namespace pour {
namespace {

struct Table {
  std::vector<int> parent{0};
  std::vector<std::vector<int>> ofPins;  ///< by component and pin; 0 for none
  bool isDirty = false;
  bool ranOut = false;
} table;

/// What ends freely has its net, as a negative number, in place of a component.
int& subnetAt(int component, int pin) {
  // Components take even rows and nets odd ones: component 3 is row 6, and net 3, passed as -3, is
  // row 5. Growth can move the rows, so the reference must not be kept past another call.
  const size_t row = component >= 0 ? 2 * size_t(component) : 2 * size_t(-component) - 1;
  if (row >= table.ofPins.size()) table.ofPins.resize(row + 1);
  std::vector<int>& pins = table.ofPins[row];
  if (size_t(pin) >= pins.size()) pins.resize(size_t(pin) + 1);
  return pins[pin];
}

}  // namespace

void forgetSubnets() { table = {}; }
bool subnetsRanOut() { return table.ranOut; }
void GeoSubnetsSetDirty(bool dirty) { table.isDirty = dirty; }

int GeoSubnetNew() {
  const int subnet = int(table.parent.size());
  // Stays set until forgetSubnets: 65535 is the last number given, and each request after it gets
  // 0.
  table.ranOut |= subnet > UINT16_MAX;
  return table.ranOut ? 0 : table.parent.emplace_back(subnet);
}

int GeoSubnetRoot(int subnet) {
  std::vector<int>& parent = table.parent;
  if (subnet < 0 || subnet >= int(parent.size())) return 0;
  while (parent[subnet] != subnet) subnet = parent[subnet] = parent[parent[subnet]];
  return subnet;
}

int GeoSubnetAlias(int one, int other) {
  one = GeoSubnetRoot(one);
  other = GeoSubnetRoot(other);
  if (one == 0 || other == 0) return one + other;
  return table.parent[other] = one;
}

int GeoPinSubnetMake(int component, int pin) {
  int& subnet = subnetAt(component, pin);
  return subnet = subnet != 0 ? GeoSubnetRoot(subnet) : GeoSubnetNew();
}

int GeoPinSubnetNew(int component, int pin) { return subnetAt(component, pin) = GeoSubnetNew(); }

int GeoPinSubnetAdd(int component, int pin, int net) {
  if (pin <= 0 || (component <= 0 && net <= 0)) return 0;
  return GeoPinSubnetMake(component > 0 ? component : -net, pin);
}

}  // namespace pour

int GeoSubnetsDirty() { return pour::table.isDirty; }

int GeoPinSubnet(int component, int pin) {
  if (component <= 0 || pin <= 0) return 0;
  return pour::GeoSubnetRoot(pour::subnetAt(component, pin));
}
