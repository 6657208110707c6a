/*
 * Keeps a table of planes by layer, with the net and subnet of each and the zones cut out of it,
 * and answers which plane copper a pad meets. GeoPlaneMark fills the table from the net
 * assignments and then the placed pours, so it has to run before the queries and again when either
 * changes. A query goes from the pad's size on a layer to the innermost zone there, then to the
 * subnet of a piece if setPlanePieces recorded that place. GeoPinReachesPlane repeats the test
 * along the tracks and falls back on merged subnets.
 */
#include "editor/pour/planes/planes.h"

#include <array>
#include <map>
#include <set>
#include <tuple>

#include "editor/pour/fill/surroundings.h"
#include "editor/pour/planes/subnets.h"
#include "editor/pour/pour.h"
#include "messages/pour.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/message_format.h"
#include "zibdb/pin.h"

namespace pour {
namespace {

using namespace texts::planes;

constexpr uint32_t kAllLayers = ~0u;

struct Copper {
  int net = 0, subnet = 0;
};

struct Zone {
  Copper copper;
  Polygon outline;
  double halfWidth;
};

struct Plane {
  bool exists = false;
  Copper copper;
  std::vector<Zone> zones;
};

// Slot 0 stays empty, as the loops that fill the table start at layer 1. planeOn hands it out for
// a layer out of range, which so reads as no plane, net 0 and no zones.
std::array<Plane, kMaxLayers + 1> planes;
// Set before the first zone is made, so code with a zone in hand may use it unchecked.
std::optional<Units> zoneUnits;

/// Nothing while each plane and zone counts as one piece.
struct Pieces {
  std::map<std::tuple<int, int, int>, int> at;  ///< by layer and place
  // Keyed by the whole as well, so piece 2 of subnet 5 and piece 2 of subnet 9 stay apart.
  std::map<std::pair<int, int>, int> subnets;   ///< by the subnet of the whole, and piece
} pieces;

const Plane& planeOn(int layer) { return planes[layer >= 1 && layer <= kMaxLayers ? layer : 0]; }

std::vector<int> netsAssignedTo(int layer) {
  std::vector<int> nets;
  AttrSearch(kAttrNetPlane, kKindNet, 0, layer);
  for (DbAttr assignment; AttrNext(&assignment);) {
    if (assignment.majorId > 0 && assignment.majorId <= boardHeader().netCount)
      nets.push_back(assignment.majorId);
  }
  return nets;
}

// Needs at least one net: the first goes into the message, the others are appended.
std::string severalNetsText(int layer, const std::vector<int>& nets) {
  const auto nameOf = [](int net) { return std::string(NameStr(NetGetPtr(net)->name)); };
  std::string text = messageText(kSeveralNets, NameStr(LevGetPtr(layer)->name), nameOf(nets[0]));
  for (size_t i = 1; i < nets.size(); ++i) text += ", '" + nameOf(nets[i]) + "'";
  return text + LangStr(kOnlyOneNet);
}

void GeoPlaneZonesMake() {
  const Units& units = zoneUnits.emplace();
  const auto isZone = [](const DbObs& obstacle) {
    return obstacle.kind == kObsCopperPour || obstacle.kind == kObsPourFill ||
           obstacle.kind == kObsSolidCopper;
  };
  eachPlacedObstacle(isZone, [&](int, const DbObs& zone) {
    for (int layer = 1; layer <= kMaxLayers; ++layer) {
      if (!planes[layer].exists || (zone.layer != 0 && zone.layer != layer)) continue;
      // A pour gets a subnet of its own on each plane that it cuts. Fills and solid copper have
      // net 0, which eachPlaneAt never matches, so a pad inside one joins nothing.
      const Copper copper =
          zone.kind == kObsCopperPour ? Copper{netOf(zone), GeoSubnetNew()} : Copper{};
      planes[layer].zones.push_back(
          {copper, Polygon(units.outline(zone)), strokeWidthOf(zone, units) / 2});
    }
  });
}

/// That of the innermost zone, or of the plane itself. A pad on the edge of a zone has none.
Copper GeoPlaneZoneAt(const Plane& plane, Point at, int radius) {
  Copper copper = plane.copper;
  double nearest = Box::kFar;
  for (const Zone& zone : plane.zones) {
    const Vec p = zoneUnits->place(at.x, at.y);
    // Comes before the test for containment, so a pad across an edge gets no copper even if its
    // centre is inside. With a radius of 30 and an outline 10 wide, an edge within 35 is enough.
    if (zone.outline.hasEdgeWithin(zoneUnits->length(radius) + zone.halfWidth, p)) return {};
    if (!zone.outline.contains(p)) continue;
    // Zones may nest; the least room picks the innermost, whatever their order in the list.
    if (const double room = zone.outline.roomAbove(p); room < nearest) {
      nearest = room;
      copper = zone.copper;
    }
  }
  return copper;
}

/// How far a pad reaches on a layer; nothing where it has no copper that could join.
std::optional<int> GeoPadShapeSize(int padstack, int layer) {
  const DbThruLev& pad = ThruGetPtr(padstack)->level[layer];
  if (pad.shape == kShapeNone || pad.flags & kPadNotInForce) return std::nullopt;
  return std::max({pad.left, pad.bottom, pad.right, pad.top});
}

int subnetAt(int layer, Point at, int ofWhole) {
  const auto piece = pieces.at.find({layer, at.x, at.y});
  if (piece == pieces.at.end()) return ofWhole;
  int& subnet = pieces.subnets[{ofWhole, piece->second}];
  if (subnet == 0) subnet = GeoSubnetNew();
  return subnet;
}

/// Visits layer and subnet of every plane or zone of the net that the pad lies in.
template <class Visit>
void eachPlaneAt(Point at, int padstack, int net, uint32_t layers, Visit&& visit) {
  // Without this, net 0 would match planes and cut-outs that have no net, and a corner without a
  // via would be looked up as a padstack.
  if (net <= 0 || padstack <= 0) return;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!planes[layer].exists || !(layers & GeoLevBit(layer))) continue;
    const std::optional<int> size = GeoPadShapeSize(padstack, layer);
    if (!size) continue;
    const Copper copper = GeoPlaneZoneAt(planes[layer], at, *size);
    if (copper.net == net) visit(layer, subnetAt(layer, at, copper.subnet));
  }
}

enum class Way { kToPlane, kToOtherEnd, kBroken };

// Walks from one end until a via lies in a plane of the net, a segment has layer 0, or the corners
// run out. A segment keeps its layer at its lower corner, so walking back from corner 3 looks at
// corner 2.
Way follow(const DbConn& connection, bool forward, int net) {
  const int last = connection.cornerCount - 1;
  for (int step = 0; step <= last; ++step) {
    const int i = forward ? step : last - step;
    const DbCrn& corner = connection.corner[i];
    if (GeoPadPlaneMask(corner.x, corner.y, corner.via, net, kAllLayers)) return Way::kToPlane;
    if (step < last && connection.corner[forward ? i : i - 1].layer == 0) return Way::kBroken;
  }
  return Way::kToOtherEnd;
}

}  // namespace

std::vector<std::string> GeoPlaneMark() {
  planes = {};
  // These are keyed by subnets of the planes just dropped. The places in pieces.at stay, since
  // they are input from setPlanePieces.
  pieces.subnets.clear();
  std::vector<std::string> complaints;
  bool anyNet = false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    const std::vector<int> nets = netsAssignedTo(layer);
    // A layer flagged as a plane but without a net still exists, with net 0: it can hold zones,
    // but joins no pad itself.
    planes[layer].exists = !nets.empty() || LevGetPtr(layer)->flags & kLayerPlane;
    if (nets.empty()) continue;
    anyNet = true;
    planes[layer].copper = {nets[0], GeoSubnetNew()};
    if (nets.size() > 1) complaints.push_back(severalNetsText(layer, nets));
  }
  if (anyNet) GeoPlaneZonesMake();
  return complaints;
}

void setPlanePieces(std::span<const PlaneJoint> joints) {
  pieces = {};
  for (const auto& [layer, at, piece] : joints) pieces.at[{layer, at.x, at.y}] = piece;
}

int GeoPadPlaneAlias(int subnet, Point at, int padstack, int net) {
  // An alias with 0 gives back the other subnet, so a pad that starts with none takes that of the
  // first plane it meets.
  eachPlaneAt(at, padstack, net, kAllLayers,
              [&](int, int plane) { subnet = GeoSubnetAlias(subnet, plane); });
  return subnet;
}

std::optional<PlacedPad> placedPad(int component, int pin) {
  if (component <= 0 || pin <= 0) return std::nullopt;
  const auto* placed = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  if (!placed) return std::nullopt;
  const PlacedPad pad(*placed, pin);
  return pad ? std::optional(pad) : std::nullopt;
}

}  // namespace pour

using namespace pour;

int GeoLevIsNetPlane(int layer) { return planeOn(layer).exists; }
int GeoLevPlaneNet(int layer) { return planeOn(layer).copper.net; }

// Layer 3 gives 4. A layer out of range gives 0 and so drops out of every mask.
uint32_t GeoLevBit(int layer) {
  return layer >= 1 && layer <= boardHeader().layerCount ? 1u << (layer - 1) : 0;
}

bool GeoLevHasZoneNet(int net, int layer) {
  return net > 0 && std::ranges::any_of(planeOn(layer).zones,
                                        [net](const Zone& zone) { return zone.copper.net == net; });
}

bool GeoNetOnPlane(int net) {
  for (int layer = 1; layer <= kMaxLayers && net > 0; ++layer) {
    if (GeoLevPlaneNet(layer) == net || GeoLevHasZoneNet(net, layer)) return true;
  }
  return false;
}

// With several hits, subnet ends up as that of the highest layer; without one it is left as it
// was.
uint32_t GeoPadPlaneMask(int x, int y, int padstack, int net, uint32_t layers, int* subnet) {
  uint32_t mask = 0;
  eachPlaneAt({x, y}, padstack, net, layers, [&](int layer, int plane) {
    mask |= GeoLevBit(layer);
    if (subnet) *subnet = plane;
  });
  return mask;
}

// Searches over the pins that whole tracks join; seen keeps a ring of tracks from being followed
// forever.
bool GeoPinReachesPlane(int component, int pin, int net) {
  std::vector<Pin> open{{component, pin}};
  std::set<Pin> seen{open[0]};
  while (!open.empty()) {
    const Pin here = open.back();
    open.pop_back();
    const std::optional<PlacedPad> pad = placedPad(here.component, here.pad);
    if (!pad) continue;
    if (GeoPadPlaneMask(pad->at.x, pad->at.y, pad->padstack, net, kAllLayers)) return true;
    for (int id = 0; (id = ConnFind(here.component, here.pad, id)) != 0;) {
      const DbConn& connection = *ConnGetPtr(id);
      const Pin from{connection.fromComp, connection.fromPin};
      const Pin to{connection.toComp, connection.toPin};
      const Way way = follow(connection, from == here, net);
      if (way == Way::kToPlane) return true;
      const Pin there = from == here ? to : from;
      if (way == Way::kToOtherEnd && seen.insert(there).second) open.push_back(there);
    }
  }
  const int subnet = GeoPinSubnet(component, pin);  // also of what only touches, as vias in its pad
  // The copper's subnet may have been merged since it was made, so its root is compared. 0 means
  // no subnet and must not match.
  const auto joinsIt = [&](const Copper& copper) {
    return subnet != 0 && copper.net == net && GeoSubnetRoot(copper.subnet) == subnet;
  };
  return std::ranges::any_of(planes, [&](const Plane& plane) {
    return joinsIt(plane.copper) || std::ranges::any_of(plane.zones, joinsIt, &Zone::copper);
  });
}
