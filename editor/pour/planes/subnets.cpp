#include "editor/pour/planes/subnets.h"

#include "editor/base/preferences.h"
#include "editor/pour/complaints.h"
#include "editor/pour/planes/planes.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/corners.h"

namespace pour {

Subnets subnets;

int Subnets::make() {
  if (parent_.size() > UINT16_MAX) return ranOut = true, 0;
  parent_.push_back(int(parent_.size()));
  return parent_.back();
}

int Subnets::rootOf(int subnet) {
  if (subnet < 0 || subnet >= int(parent_.size())) return 0;
  while (parent_[subnet] != subnet) subnet = parent_[subnet] = parent_[parent_[subnet]];
  return subnet;
}

int Subnets::join(int one, int other) {
  one = rootOf(one);
  other = rootOf(other);
  if (one == 0 || other == 0) return one + other;
  return parent_[other] = one;
}

int Subnets::ofPin(int component, int pin) {
  int& subnet = pins_[keyOf(component, pin)];
  return subnet = subnet != 0 ? rootOf(subnet) : make();
}

int Subnets::findPin(int component, int pin) {
  const auto slot = pins_.find(keyOf(component, pin));
  return slot != pins_.end() ? rootOf(slot->second) : 0;
}

int Subnets::ofEnd(int component, int pin, int net) {
  if (pin <= 0 || (component <= 0 && net <= 0)) return 0;
  return ofPin(component > 0 ? component : -net, pin);
}

namespace {

constexpr char kTableFull[] = "Out of Memory allocating subnets at( 1119 ).\n";

int drillLayer = 0;

bool isPlatedHole(int padstack) {
  const dbView& header = boardHeader();
  if (padstack <= 0 || padstack > header.padstackCount) return false;
  if (drillLayer == 0 || drillLayer > header.layerCount) GeoPadSpanInit();
  return drillLayer != 0 && hasShapeOn(padstack, drillLayer) &&
         !(ThruGetPtr(padstack)->flags & kPadstackNonPlated);
}

bool hasPadOn(int padstack, int layer) { return GeoLevBit(layer) && hasShapeOn(padstack, layer); }

void assign(DbCrn& corner, int subnet) {
  corner.subnet = int16_t(subnet);
  corner.companion = 0;
}

bool liesAtPad(const DbCrn& corner, int component, int pin) {
  if (component <= 0) return true;
  const std::optional<PlacedPad> pad = placedPad(component, pin);
  return pad && pad->at == placeOf(corner);
}

/// Whether copper leads through corner i, from the segment before it to the one behind it.
bool leadsThrough(const DbConn& connection, int i) {
  const DbCrn &before = connection.corner[i - 1], &corner = connection.corner[i];
  return before.layer == corner.layer || GeoViaTouchesLevs(corner.via, before.layer, corner.layer);
}

/// The last corner that copper reaches from the first.
int reachFromStart(const DbConn& connection) {
  int i = 0;
  while (i + 1 < connection.cornerCount && connection.corner[i].layer != 0 &&
         (i == 0 || leadsThrough(connection, i)))
    ++i;
  return i;
}

int reachFromEnd(const DbConn& connection) {
  const int last = connection.cornerCount - 1;
  int i = last;
  while (i > 0 && connection.corner[i - 1].layer != 0 && (i == last || leadsThrough(connection, i)))
    --i;
  return i;
}

bool isBroken(const DbConn& connection) {
  return reachFromStart(connection) < connection.cornerCount - 1;
}

/// Gives the copper at either end the subnet of that end, and joins the two when it is one piece.
void number(DbConn& connection, int start, int end) {
  const int last = connection.cornerCount - 1;
  if (last < 0) return;
  if (!liesAtPad(connection.corner[0], connection.fromComp, connection.fromPin)) start = 0;
  if (!liesAtPad(connection.corner[last], connection.toComp, connection.toPin)) end = 0;
  const int forward = reachFromStart(connection), backward = reachFromEnd(connection);
  if (forward == last) start = end = subnets.join(start, end);
  for (int i = 0; i <= last; ++i)
    assign(connection.corner[i], i >= backward ? end : i <= forward ? start : 0);
}

void flagIfJoined(DbConn& connection) {
  const int start = GeoPinSubnet(connection.fromComp, connection.fromPin);
  if (start != 0 && start == GeoPinSubnet(connection.toComp, connection.toPin) &&
      isBroken(connection))
    connection.flags |= kConnThroughPlane;
}

template <class Visit>
void eachConnection(Visit&& visit) {
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    if (DbConn* connection = ConnSubnetPtr(id)) visit(*connection);
  }
}

/// A pin of an edited connection starts afresh, with only the planes that it lies in.
int renewEnd(int component, int pin, int net) {
  const std::optional<PlacedPad> pad = placedPad(component, pin);
  if (!pad) return subnets.ofEnd(component, pin, net);
  return joinPlanes(subnets.renewPin(component, pin), pad->at, pad->padstack, net);
}

}  // namespace
}  // namespace pour

using namespace pour;

int GeoMinconBuild() {
  subnets = {};
  GeoPadSpanInit();
  const std::vector<std::string> complaints = markPlanes();
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (LevGetPtr(layer)->flags & kLayerPlane) joinThermalPins(layer);
  }
  eachConnection([](DbConn& connection) {
    connection.flags &= ~(kConnVisited | kConnThroughPlane);
    const int start = subnets.ofEnd(connection.fromComp, connection.fromPin, connection.net);
    number(connection, start, subnets.ofEnd(connection.toComp, connection.toPin, connection.net));
  });
  GeoSubnetsConsolidate();
  for (const std::string& text : complaints) complain(text);
  if (subnets.ranOut) complain(kTableFull);
  return 0;
}

void GeoConnSubnets(DbConn* edited) {
  const int start = renewEnd(edited->fromComp, edited->fromPin, edited->net);
  number(*edited, start, renewEnd(edited->toComp, edited->toPin, edited->net));
  for (const DbCrn& corner : cornersOf(*edited)) {
    if (corner.via) joinPlanes(subnetOf(corner), placeOf(corner), corner.via, edited->net);
  }
  edited->flags &= ~kConnThroughPlane;
  flagIfJoined(*edited);
  subnets.isDirty = true;
}

int GeoSubnetsDirty() { return subnets.isDirty; }

void GeoSubnetsConsolidate() {
  subnets.isDirty = false;
  eachConnection(flagIfJoined);
}

int GeoPinSubnet(int component, int pin) {
  return component > 0 && pin > 0 ? subnets.findPin(component, pin) : 0;
}

int GeoPinNet(int component, int pin) {
  if (component <= 0 || component > boardHeader().componentCount || pin <= 0) return 0;
  const int id = ConnFind(component, pin, 0);
  return id != 0 ? std::max<int>(ConnGetPtr(id)->net, 0) : 0;
}

bool GeoConnPlaneDone(const DbConn* connection) {
  return connection->fromComp && connection->fromPin && connection->toComp && connection->toPin &&
         prefs.connectThruPours == 1 && connection->flags & kConnThroughPlane;
}

void GeoPadSpanInit() { drillLayer = LevFind("DRL"); }

bool GeoViaTouchesLevs(int padstack, int layer, int otherLayer) {
  return isPlatedHole(padstack) && (hasPadOn(padstack, layer) || hasPadOn(padstack, otherLayer));
}

bool GeoViaMeetsPad(int padstack, int otherPadstack, int layer) {
  if (!isPlatedHole(padstack) || !hasPadOn(padstack, layer)) return false;
  for (int shared = 1; shared <= boardHeader().layerCount; ++shared) {
    if (hasShapeOn(padstack, shared) && hasShapeOn(otherPadstack, shared)) return true;
  }
  return false;
}
