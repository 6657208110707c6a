// What tracks, planes and fills join. A connection that is broken in copper but has both pins in
// one subnet needs no track, and is flagged so.
//
// The subnets are derived, never patched: a build finds all of them from the board as it is and
// the fills at hand. No edit has to report what it did. GeoFollowBoard sees that the board has
// changed, and builds again.
#include <array>
#include <map>
#include <set>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/pour/complaints.h"
#include "editor/pour/fill/surroundings.h"
#include "editor/pour/kept_fills.h"
#include "editor/pour/planes/planes.h"
#include "editor/pour/planes/subnets.h"
#include "editor/pour/planes/touching.h"
#include "editor/pour/pour.h"
#include "messages/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/copper_changes.h"
#include "zibdb/corners.h"
#include "zibdb/holes.h"
#include "zibdb/layer_table.h"
#include "zibdb/running_sweep.h"
#include "zibdb/wire_links.h"

namespace pour {
namespace {

using namespace texts::connectivity;

int drillLayer = 0;

using Ends = std::array<int, 4>;  ///< component and pin, twice

/// A batch of the router joins by a track what only touches: its result must not depend on who has
/// looked at the board before.
bool isRouting() { return isSweepRunning() || hasSwitch('b'); }

/// Of the last build.
struct Built {
  unsigned changes = 0;        ///< of the board
  bool isProvisional = false;  ///< there was an open edit, or the router was at work
  std::vector<Ends> flagged;
} built;

/// What GeoFollowBoard has not dealt with yet.
struct Followed {
  unsigned changes = 0;
  bool picturesAreStale = false;
} followed;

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

int reachFromEnd(const DbConn& connection) {
  const int last = connection.cornerCount - 1;
  int i = last;
  while (i > 0 && connection.corner[i - 1].layer != 0 && (i == last || leadsThrough(connection, i)))
    --i;
  return i;
}

bool isBroken(const DbConn& connection) {
  return reachFrom(connection, 0) < connection.cornerCount - 1;
}

/// Gives the copper at either end the subnet of that end, and joins the two when it is one piece.
void number(DbConn& connection, int start, int end) {
  const int last = connection.cornerCount - 1;
  if (last < 0) return;
  if (!liesAtPad(connection.corner[0], connection.fromComp, connection.fromPin)) start = 0;
  if (!liesAtPad(connection.corner[last], connection.toComp, connection.toPin)) end = 0;
  const int forward = reachFrom(connection, 0), backward = reachFromEnd(connection);
  if (forward == last || isWireLink(connection)) start = end = GeoSubnetAlias(start, end);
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
  if (!pad) return GeoPinSubnetAdd(component, pin, net);
  return GeoPadPlaneAlias(GeoPinSubnetNew(component, pin), pad->at, pad->padstack, net);
}

/// The copper that reaches pins without tracks and without a plated hole, each of which it joins on
/// one layer only.
std::map<Pin, std::vector<int>> reachingBarePin;

/// They go with what joins most pins already.
void joinBarePins() {
  if (reachingBarePin.empty()) return;
  std::map<int, int> pinsOf;
  eachConnection([&](const DbConn& connection) {
    eachEnd(connection, [&](Pin pin) { ++pinsOf[GeoPinSubnet(pin.component, pin.pad)]; });
  });
  for (const auto& [pin, subnets] : std::exchange(reachingBarePin, {})) {
    const int most = std::ranges::max(subnets, {}, [&](int s) { return pinsOf[GeoSubnetRoot(s)]; });
    ++pinsOf[GeoSubnetAlias(most, GeoPinSubnet(pin.component, pin.pad))];
  }
}

/// Each island joins the copper that still lies where the fill has touched it. On a layer that is
/// not used, or only drawn, there will be no copper.
void joinThrough(const KeptFill& fill) {
  const int layer = fill.recipe.layer;
  if (fill.contacts.size() < 2 || (layer != 0 && !carriesTracks(layer))) return;
  const auto keyOf = [](const Box& b) { return std::array{b.low.x, b.low.y, b.high.x, b.high.y}; };
  std::multimap<std::array<double, 4>, int> islandsAt;
  Box window;
  for (const Contact& contact : fill.contacts) {
    islandsAt.emplace(keyOf(contact.copper), contact.island);
    window.add(contact.copper);
  }
  std::map<int, int> subnetOfIsland;
  for (const Neighbour& copper :
       copperOfNet(fill.recipe.net, fill.recipe.layer, window, fill.units)) {
    for (auto [at, end] = islandsAt.equal_range(keyOf(copper.shape.box())); at != end; ++at) {
      int& subnet = subnetOfIsland[at->second];
      if (subnet == 0) subnet = GeoSubnetNew();
      if (copper.sort == Neighbour::kPad)
        joinPin({copper.id, copper.part}, fill.recipe.layer, subnet);
      else
        GeoSubnetAlias(subnet, copper.subnet);
    }
  }
}

/// Those with a connection whose pins nothing joins yet.
std::set<int> openNets() {
  std::set<int> nets;
  eachConnection([&](const DbConn& connection) {
    const int start = GeoPinSubnet(connection.fromComp, connection.fromPin);
    const int end = GeoPinSubnet(connection.toComp, connection.toPin);
    if (connection.net > 0 && start != 0 && end != 0 && start != end) nets.insert(connection.net);
  });
  return nets;
}

std::vector<Ends> flaggedConnections() {
  std::vector<Ends> flagged;
  eachConnection([&](const DbConn& c) {
    if (c.flags & kConnThroughPlane) flagged.push_back({c.fromComp, c.fromPin, c.toComp, c.toPin});
  });
  return flagged;
}

/// The result is what is wrong with the planes.
std::vector<std::string> build() {
  forgetSubnets();
  GeoPadSpanInit();
  std::vector<std::string> complaints = GeoPlaneMark();
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (LevGetPtr(layer)->flags & kLayerPlane) joinThermalPins(layer);
  }
  eachConnection([](DbConn& connection) {
    connection.flags &= ~(kConnVisited | kConnThroughPlane);
    const int start = GeoPinSubnetAdd(connection.fromComp, connection.fromPin, connection.net);
    number(connection, start, GeoPinSubnetAdd(connection.toComp, connection.toPin, connection.net));
  });
  for (const FillPtr& fill : keptFills()) {
    if (fill->recipe.net <= boardHeader().netCount) joinThrough(*fill);
  }
  joinBarePins();
  if (!isRouting()) joinTouchingCopper(openNets());
  eachConnection(flagIfJoined);
  return complaints;
}

}  // namespace

void joinPin(Pin pin, int layer, int subnet) {
  const int own = GeoPinSubnetMake(pin.component, pin.pad);
  const std::optional<uint32_t> layers = GeoLayersOfPin(pin.component, pin.pad);
  if (!layers)
    reachingBarePin[pin].push_back(subnet);
  else if (*layers & layerBits(layer))
    GeoSubnetAlias(subnet, own);
}

int reachFrom(const DbConn& connection, int first) {
  int i = first;
  while (i + 1 < connection.cornerCount && connection.corner[i].layer != 0 &&
         (i == first || leadsThrough(connection, i)))
    ++i;
  return i;
}

}  // namespace pour

using namespace pour;

int GeoMinconBuild() {
  const std::vector<Ends> stored = flaggedConnections();
  const std::vector<std::string> complaints = build();
  const Built before =
      std::exchange(built, {DbCopperChanges(), isEditOpen() || isRouting(), flaggedConnections()});
  // An edit is drawn with the flags that it has stored, or with those that it found.
  if (built.changes != before.changes || before.isProvisional) {
    followed.picturesAreStale |= built.flagged != stored || built.flagged != before.flagged;
    followed.picturesAreStale |= hasThermalsAtHand();
  }
  for (const std::string& text : complaints) GeoMessage(text);
  if (subnetsRanOut()) GeoMessage(LangStr(kTableFull));
  return 0;
}

std::vector<int> GeoConnsParted(std::span<const PlaneJoint> joints) {
  if (joints.empty()) return {};
  const auto joinedWith = [](std::span<const PlaneJoint> pieces) {
    setPlanePieces(pieces);
    build();
    std::vector<int> joined;
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      if (ConnGetPtr(id)->flags & kConnThroughPlane) joined.push_back(id);
    return joined;
  };
  const std::vector<int> inPieces = joinedWith(joints), asWhole = joinedWith({});
  std::vector<int> parted;
  std::ranges::set_difference(asWhole, inPieces, std::back_inserter(parted));
  return parted;
}

bool GeoFollowBoard() {
  freeSpareMemory();
  if (isEditOpen()) return false;
  const unsigned changes = DbCopperChanges();
  const bool lostFills = dropOutdatedFills(std::exchange(followed.changes, changes) != changes);
  if (lostFills || built.changes != changes || built.isProvisional) GeoMinconBuild();
  return std::exchange(followed.picturesAreStale, false) || lostFills;
}

void GeoConnSubnets(DbConn* edited) {
  const int start = renewEnd(edited->fromComp, edited->fromPin, edited->net);
  number(*edited, start, renewEnd(edited->toComp, edited->toPin, edited->net));
  for (const DbCrn& corner : cornersOf(*edited)) {
    if (corner.via) GeoPadPlaneAlias(subnetOf(corner), placeOf(corner), corner.via, edited->net);
  }
  edited->flags &= ~kConnThroughPlane;
  flagIfJoined(*edited);
  GeoSubnetsSetDirty(true);
}

std::optional<uint32_t> GeoLayersOfPin(int component, int pin) {
  const std::optional<PlacedPad> pad = placedPad(component, pin);
  if (!pad || !isBare(pad->padstack) || joinsLayers(*ThruGetPtr(pad->padstack))) return ~0u;
  uint32_t layers = 0;
  for (int id = 0; (id = ConnFind(component, pin, id)) != 0;) {
    const DbConn& connection = latestConn(id);
    const int last = connection.cornerCount - 1;
    const auto add = [&](int layer, int via) {
      if (layer != 0) layers |= layerBits(layer);
      if (via != 0 && joinsLayers(*ThruGetPtr(via))) layers = ~0u;  // in the pad
    };
    if (last < 1) continue;
    const DbCrn* const corner = connection.corner;
    if (fromPin(connection) == Pin{component, pin}) add(corner[0].layer, corner[0].via);
    if (toPin(connection) == Pin{component, pin}) add(corner[last - 1].layer, corner[last].via);
  }
  return layers != 0 ? std::optional(layers) : std::nullopt;
}

void GeoSubnetsConsolidate() { GeoMinconBuild(); }

bool GeoConnPlaneDone(const DbConn* connection) {
  const bool holdsOnlyPin =  // of its net: there is nothing to join
      (connection->fromComp == 0) != (connection->toComp == 0) && !hasTrack(*connection) &&
      !hasVia(*connection);
  const bool joinsPadsOnOneAnother =
      connection->flags & kConnThroughPlane && connection->cornerCount == 2 &&
      placeOf(connection->corner[0]) == placeOf(connection->corner[1]);
  if (holdsOnlyPin || joinsPadsOnOneAnother || isWireLink(*connection)) return true;
  return connection->fromComp && connection->fromPin && connection->toComp && connection->toPin &&
         prefs.connectThruPours == 1 && connection->flags & kConnThroughPlane;
}

int countOpenConnections() {
  int open = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    open += !isRouted(connection) && !GeoConnPlaneDone(&connection);
  }
  return open;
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
