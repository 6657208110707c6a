// Which pins and vias get a thermal on a plane.
//
// Every via in a plane of its net has one. Pins that tracks join form a ring, and a ring needs only
// one way into the plane: a via, a pin that asks for a thermal, or else the best of its pins.
#include <map>
#include <tuple>

#include "editor/pour/planes/planes.h"
#include "editor/pour/planes/subnets.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/corners.h"
#include "zibdb/disjoint_sets.h"

namespace pour {
namespace {

constexpr int kPinTypeOfThermals = 0x10;

struct PlanePin {
  // kThermal pins connect to the plane themselves. kCandidate pins lie in it and may be chosen,
  // kOffPlane pins do not, and kJoinedElsewhere pins reach it along a track to a via.
  enum State { kThermal, kCandidate, kOffPlane, kJoinedElsewhere };

  int component, pad, net;
  int next;  ///< in its ring
  State state = kOffPlane;
  int planeSubnet = 0;
  std::vector<int> viaSubnets{};
  bool isPreferred = false;
  bool hasBrokenTrack = false;
  bool isApart = false;  ///< its tracks are on other layers, and no plated hole leads there
};

class Thermals {
 public:
  // Collects pins, vias and tracks of each net on the planes, links the pins into rings and then
  // chooses per ring. The choice has to wait for the last connection, since a later one can still
  // merge rings or bring a via.
  explicit Thermals(uint32_t layers) : layers_(layers) {
    for (int net = 1; net <= boardHeader().netCount; ++net) {
      if (!isOnPlanes(net)) continue;
      hasNets_ = true;
      for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id))
        add(*static_cast<const DbConn*>(AltGetPtr(kKindConnection, id)));
    }
    linkRings();
    std::vector<bool> done(pins_.size());
    for (int first = int(pins_.size()) - 1; first >= 0; --first) {
      std::vector<PlanePin*> ring;
      // A ring is gathered at its highest pin; for its other pins done is already set, and choose
      // gets an empty list.
      for (int i = first; !done[i]; i = pins_[i].next) done[i] = true, ring.push_back(&pins_[i]);
      choose(ring);
    }
  }

  bool hasNets() const { return hasNets_; }
  bool covers(int layer) const { return layers_ & GeoLevBit(layer); }
  const std::vector<PlanePin>& pins() const { return pins_; }

  const PlanePin* find(int component, int pad) const {
    const auto found = index_.find({component, pad});
    return found != index_.end() ? &pins_[found->second] : nullptr;
  }
  bool hasVia(int padstack, int x, int y) const { return vias_.contains({x, y, padstack}); }

 private:
  static constexpr int kNoPin = -1;

  bool isOnPlanes(int net) const {
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      if (!covers(layer) || GeoLevPlaneNet(layer) == 0) continue;
      if (GeoLevPlaneNet(layer) == net || GeoLevHasZoneNet(net, layer)) return true;
    }
    return false;
  }

  void add(const DbConn& connection) {
    // The vias go in before the pins because creditVias looks them up.
    for (const DbCrn& corner : cornersOf(connection)) {
      int subnet = 0;
      if (GeoPadPlaneMask(corner.x, corner.y, corner.via, connection.net, layers_, &subnet))
        vias_.emplace(std::tuple{corner.x, corner.y, int{corner.via}}, subnet);
    }
    const int from = addPin(connection.fromComp, connection.fromPin, connection.net);
    const int to = addPin(connection.toComp, connection.toPin, connection.net);
    // References are taken after both calls of addPin, which can move pins_. For the same reason
    // indices are stored, not pointers.
    if (from != kNoPin) creditVias(pins_[from], connection, true);
    if (to != kNoPin) creditVias(pins_[to], connection, false);
    // A track with a gap does not link its ends. Unless other tracks join them they stay in
    // separate rings, and each ring gets its own way in.
    const bool isWhole =
        std::ranges::all_of(segmentsOf(connection), [](const DbCrn& c) { return c.layer != 0; });
    if (from != kNoPin && to != kNoPin && isWhole) links_.emplace_back(from, to);
  }

  // Gives the index of the pin, or kNoPin when the end has no placed pad. A pin met before keeps
  // its entry and state.
  int addPin(int component, int number, int net) {
    const std::optional<PlacedPad> pad = placedPad(component, number);
    if (!pad) return kNoPin;
    const auto [slot, isNew] = index_.emplace(std::pair{component, number}, int(pins_.size()));
    if (!isNew) return slot->second;
    PlanePin& pin = pins_.emplace_back(PlanePin{component, number, net, slot->second});
    const uint32_t planes =
        GeoPadPlaneMask(pad->at.x, pad->at.y, pad->padstack, net, layers_, &pin.planeSubnet);
    if (planes == 0) return slot->second;
    bool insists = pad->flags & kPadForcedThermal;
    // Without a value all layers count as joined. One plane layer that the pin shares is enough to
    // clear isApart.
    const uint32_t joined = GeoLayersOfPin(component, number).value_or(~0u);
    pin.isApart = true;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      if (!(planes & GeoLevBit(layer))) continue;
      insists |= ThruGetPtr(pad->padstack)->level[layer].shape == kShapeThermal;
      pin.isApart &= !(joined & layerBits(layer));
    }
    pin.state = insists ? PlanePin::kThermal : PlanePin::kCandidate;
    pin.isPreferred = pad->flags & kPadPreferredThermal;
    return slot->second;
  }

  // Walks from the pin's end to the first gap. A via in a plane on the way spares the pin a
  // thermal, but one that is kThermal already stays so. The via's subnet is noted either way, for
  // joinThermalPins.
  void creditVias(PlanePin& pin, const DbConn& connection, bool forward) const {
    const int last = connection.cornerCount - 1;
    for (int step = 0; step <= last; ++step) {
      const int i = forward ? step : last - step;
      const DbCrn& corner = connection.corner[i];
      if (const auto via = vias_.find({corner.x, corner.y, corner.via}); via != vias_.end()) {
        if (pin.state != PlanePin::kThermal) pin.state = PlanePin::kJoinedElsewhere;
        pin.viaSubnets.push_back(via->second);
      }
      if (step < last && connection.corner[forward ? i : i - 1].layer == 0) {
        pin.hasBrokenTrack = true;
        return;
      }
    }
  }

  void linkRings() {
    DisjointSets rings(int(pins_.size()));
    for (const auto& [from, to] : links_) {
      // Swapping successors merges two rings but would split a single one, hence the test. With 0
      // and 1 in a ring and 2 alone, link (1, 2) gives 0, 1, 2 and back to 0.
      if (rings.join(from, to)) std::swap(pins_[from].next, pins_[to].next);
    }
  }

  /// The lower, the better the pin serves as its ring's way into the plane.
  static int rankOf(const PlanePin* pin) {
    // Rank 0 means that the ring has its way in already, so choose adds none.
    if (pin->state == PlanePin::kThermal || pin->state == PlanePin::kJoinedElsewhere) return 0;
    if (pin->state == PlanePin::kOffPlane) return 6;
    if (pin->isApart) return 5;
    if (pin->isPreferred) return 1;
    if (CompGetPackPin(pin->component, pin->pad) & kPinTypeOfThermals) return 2;
    return pin->hasBrokenTrack ? 3 : 4;
  }

  static void choose(const std::vector<PlanePin*>& ring) {
    if (ring.empty()) return;
    // Ranks 4, 2 and 5 make the second pin the thermal; on a tie the first in the ring wins. A
    // best rank of 0 or 6 changes nothing.
    PlanePin* best = std::ranges::min(ring, {}, rankOf);
    if (best->state == PlanePin::kCandidate) best->state = PlanePin::kThermal;
  }

  uint32_t layers_;
  bool hasNets_ = false;
  std::vector<PlanePin> pins_;
  std::map<std::pair<int, int>, int> index_;
  std::vector<std::pair<int, int>> links_;
  std::map<std::tuple<int, int, int>, int> vias_;  ///< those in a plane, and its subnet
};

// Held from GeoThermInit to GeoThermFree. joinThermalPins works on a set of its own and leaves
// this one alone.
std::optional<Thermals> thermals;

}  // namespace

bool hasThermalsAtHand() { return thermals.has_value(); }

void joinThermalPins(int layer) {
  const Thermals chosen(GeoLevBit(layer));
  for (const PlanePin& pin : chosen.pins()) {
    // Each pin gets a subnet here, with or without a thermal, so that its vias have something to
    // merge with.
    const int own = GeoPinSubnetMake(pin.component, pin.pad);
    if (pin.state == PlanePin::kThermal) joinPin({pin.component, pin.pad}, layer, pin.planeSubnet);
    for (const int via : pin.viaSubnets) GeoSubnetAlias(own, via);
  }
}

}  // namespace pour

using pour::thermals;

bool GeoThermInit(uint32_t layers) {
  // Replaces the former set at once. When no net is on these planes, nothing is kept and the
  // result is false.
  if (!thermals.emplace(layers).hasNets()) thermals.reset();
  return thermals.has_value();
}

// The pointer leads to the shared set and goes stale with the next GeoThermInit or GeoThermFree.
void* GeoThermInitOneLev(int layer) {
  const bool isPlane = GeoLevBit(layer) != 0 && LevGetPtr(layer)->flags & kLayerPlane;
  return isPlane && GeoThermInit(GeoLevBit(layer)) ? &*thermals : nullptr;
}

void GeoThermFree() { thermals.reset(); }

// net and subnet are written whatever the result, and are 0 for a pin that is not in the set.
bool GeoThermPin(int component, int pad, int layer, int* net, int* subnet) {
  const pour::PlanePin* pin = thermals ? thermals->find(component, pad) : nullptr;
  if (net) *net = pin ? pin->net : 0;
  if (subnet) *subnet = pin ? GeoPinSubnet(component, pad) : 0;
  return pin && thermals->covers(layer) && pin->state == pour::PlanePin::kThermal;
}

bool GeoThermVia(int padstack, int x, int y) {
  return thermals && thermals->hasVia(padstack, x, y);
}
