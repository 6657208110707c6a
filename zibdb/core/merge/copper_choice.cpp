#include "zibdb/core/merge/copper_choice.h"

#include <algorithm>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/holes.h"
#include "zibdb/joined_pins.h"
#include "zibdb/scratch.h"

namespace {

/// What joins pins of a net besides its tracks. A pour need not come to all that lies within its
/// outline, but it comes to vias.
class NetPlanes {
 public:
  explicit NetPlanes(int net) : hasLayer_(!attributesOf(kAttrNetPlane, kKindNet, net).empty()) {
    const auto isPour = [net](const DbObs& drawn) {
      return drawn.kind == kObsCopperPour && drawn.net == net;
    };
    for (const auto& [id, component] : placedObstacles(isPour))
      pours_.push_back(obstacleShape(id, component));
  }

  /// Whether the pin, or a via there, leads to one of them.
  bool hold(Pin pin) const {
    const PlacedPad placed(*CompGetPtr(pin.component), pin.pad);
    if (isFreeVia(pin.component)) return hold(placed.at, placed.padstack);
    return hasLayer_ && holeOf(*ThruGetPtr(placed.padstack)).has_value();
  }
  bool hold(Point at, int padstack) const {
    const bool isDrilled = holeOf(*ThruGetPtr(padstack)).has_value();
    return (hasLayer_ && isDrilled) || std::ranges::any_of(pours_, [&](const ObstacleShape& pour) {
             return (isDrilled || hasShapeOn(padstack, pour.layer)) && pour.holds(at);
           });
  }

 private:
  const bool hasLayer_;
  std::vector<ObstacleShape> pours_;
};

/// Pins that tracks join, from one to the next. All planes of the net are one more.
using Way = std::vector<Pin>;
constexpr Pin kPlanes{-1, 0};

/// Where a route has a gap, two ways are left of it.
std::vector<Way> waysOf(const DbConn& route, const NetPlanes& planes) {
  const int last = route.cornerCount - 1;
  const auto wayAlong = [&](int first, int end) {
    Way way;
    const auto add = [&](Pin pad) {
      if (pad.component == 0) return;
      way.push_back(pad);
      if (planes.hold(pad)) way.push_back(kPlanes);
    };
    if (first == 0) add(fromPin(route));
    if (end == last) add(toPin(route));
    for (int i = first; i <= end; ++i)
      if (const DbCrn& corner = route.corner[i]; corner.via != 0)
        if (planes.hold(placeOf(corner), corner.via)) way.push_back(kPlanes);
    return way;
  };
  if (last < 0) return {};  // of a damaged file
  int reach = 0, back = last;
  while (reach < last && route.corner[reach].layer != 0) ++reach;
  if (reach == last) return {wayAlong(0, last)};
  while (route.corner[back - 1].layer != 0) --back;
  return {wayAlong(0, reach), wayAlong(back, last)};
}

}  // namespace

/// What some connections of a net join.
class Joins {
 public:
  explicit Joins(const NetPlanes& planes) : planes_(planes) {}

  void add(const DbConn& route) {
    for (const Way& way : waysOf(route, planes_))
      for (const Pin pin : way) joined_.join(way.front(), pin), pins_.insert(pin);
  }
  /// Whether pins that are joined here are apart in the other; of those that count.
  template <class Counts>
  bool joinMoreThan(Joins& other, Counts counts) {
    std::map<int, Pin> firsts;  // of groups
    return std::ranges::any_of(pins_, [&](Pin pin) {
      return counts(pin) &&
             !other.joined_.areJoined(firsts.emplace(joined_.groupOf(pin), pin).first->second, pin);
    });
  }

 private:
  const NetPlanes& planes_;
  JoinedPins joined_;
  std::set<Pin> pins_;
};

static bool isVia(Pin pin) { return pin.component > 0 && isFreeVia(pin.component); }

CopperChoice::CopperChoice(const SidesOfNets& sides, const CopperClaim& ofFile,
                           const CopperClaim& ofBoard)
    : sides_(sides), padsOfFile_(ofFile), padsOfBoard_(ofBoard) {
  for (const auto& [id, net] : sides.nets)
    if (!net.isAlike) nets[id].whose = firstChoice(id);
  do {
    giveWay();
    for (auto& [id, net] : nets) addOther(id);
  } while (insist());
  for (auto& [id, net] : nets) net.isOpen = isMoreOpenThan(otherThan(net.side()), id);
}

/// By itself, as the table in docs/merge.md has it.
Whose CopperChoice::firstChoice(int id) const {
  const NetSides& net = sides_.nets.at(id);
  if (sides_.isAllNew()) return kStays;
  if (net.pins == Pins::kNoneLeft) return kMayCome;
  if (sides_.hasChanged(id, kBoard)) return kStays;
  if (sides_.hasChanged(id, kFile) && (net.sides[kFile].isNew || !net.isPartial)) return kMayCome;
  return net.hasComers() && sides_.hasTracks(id, kFile) ? kMayCome : kStays;
}

/// New pins need the room of their tracks, and a net without pins needs none.
bool CopperChoice::pushesOthers(int id) const {
  const Whose whose = nets.at(id).whose;
  const Pins pins = sides_.nets.at(id).pins;
  return whose == kMustCome ||
         (whose == kMayCome && (pins == Pins::kSomeNew || pins == Pins::kNoneLeft));
}

void CopperChoice::giveWay() {
  std::set<int> settled;
  // Others come over to that side whose present copper is in the way of what it has.
  const auto takeOver = [&](Side side, auto mayCome) {
    CopperClaim& copper = claims_[side].emplace(side == kFile ? padsOfFile_ : padsOfBoard_);
    for (const int id : settled)
      if (nets.at(id).side() == side) claim(id, side, copper);
    for (bool goesOn = true; std::exchange(goesOn, false);)
      for (auto& [id, net] : nets)
        if (!settled.contains(id) && mayCome(id) && meets(id, otherThan(side), copper)) {
          net.whose = side == kFile ? kMayCome : kStays;
          claim(id, side, copper), settled.insert(id), goesOn = true;
        }
  };
  for (const auto& [id, net] : nets)
    if (pushesOthers(id)) settled.insert(id);
  takeOver(kFile,
           [&](int id) { return nets.at(id).whose != kMustStay && sides_.hasTracks(id, kFile); });
  for (const auto& [id, net] : nets)
    if (net.side() == kBoard) settled.insert(id);
  takeOver(kBoard, [](int) { return true; });
  claims_[kFile].emplace(padsOfFile_);
  for (const auto& [id, net] : nets)
    if (net.side() == kFile) claim(id, kFile, *claims_[kFile]);
}

/// Nets have the copper of the other side if pins are open that it has joined. Whether any has
/// changed.
bool CopperChoice::insist() {
  if (sides_.isAllNew()) return false;
  bool hasChanged = false;
  for (auto& [id, net] : nets) {
    const NetSides& sides = sides_.nets.at(id);
    const bool isOfBoard = net.side() == kBoard;
    const bool mayChange =
        isOfBoard ? sides.pins == Pins::kSomeNew : sides.isPartial && net.whose != kMustCome;
    if (!mayChange || !isMoreOpenThan(otherThan(net.side()), id)) continue;
    net.whose = isOfBoard ? kMustCome : kMustStay, hasChanged = true;
  }
  return hasChanged;
}

bool CopperChoice::meets(int net, Side side, const CopperClaim& claim) const {
  const ScratchConn route;
  const NetSides::Copper& copper = sides_.nets.at(net).sides[side];
  return std::ranges::any_of(
             copper.routes,
             [&](int id) { return sides_.readNew(id, *route) && claim.meetsRoute(*route, net); }) ||
         std::ranges::any_of(copper.vias, [&](int via) {
           return sides_.isNewVia(net, side, via) && claim.meetsPad({via, 1}, net);
         });
}

/// What pads of the other side cut needs no room.
void CopperChoice::claim(int net, Side side, CopperClaim& claim) const {
  const ScratchConn route;
  const CopperClaim& padsOfOther = side == kFile ? padsOfBoard_ : padsOfFile_;
  const NetSides::Copper& copper = sides_.nets.at(net).sides[side];
  for (const int id : copper.routes)
    if (sides_.readNew(id, *route) && !padsOfOther.cutFrom(*route)) claim.add(*route, net);
  for (const int via : copper.vias)
    if (sides_.isNewVia(net, side, via)) claim.add(Pin{via, 1}, net);
}

/// Nobody knows what has changed in a file that is no copy: then all comes that has room.
void CopperChoice::addOther(int id) {
  Net& net = nets.at(id);
  const Side other = otherThan(net.side());
  const ScratchConn route;
  net.added.clear(), net.isCrowded = false;
  for (const int one : sides_.nets.at(id).sides[other].routes) {
    sides_.read(one, *route);
    const bool hasNewVia = isNewVia(fromPin(*route), id) || isNewVia(toPin(*route), id);
    if (!hasTrack(*route) && (sides_.areOfCopy() || !(hasVia(*route) || hasNewVia))) continue;
    if (isInTheWay(one, id))
      net.isCrowded = true;
    else
      net.added.push_back(one);
  }
  if (sides_.areOfCopy()) keepWhatJoins(id);
  for (const int one : net.added)
    if (sides_.readNew(one, *route)) claims_[other]->add(*route, id);
  addStitches(id);
}

/// All that have room, also beside vias of their own net that they have not known.
void CopperChoice::addStitches(int id) {
  Net& net = nets.at(id);
  net.stitches.clear(), net.crowdedOut = 0;
  const Side other = otherThan(net.side());
  const std::vector<int> news = sides_.stitches(id, other);
  if (news.empty()) return;
  CopperClaim holes(CopperClaim::kTooNear);
  const ScratchConn route;
  for (const int one : sides_.nets.at(id).sides[net.side()].routes) {
    sides_.readNew(one, *route);
    for (DbCrn& corner : std::span(route->corner, size_t(route->cornerCount))) corner.layer = 0;
    holes.add(*route, 0);
  }
  for (const int via : sides_.nets.at(id).sides[net.side()].vias)
    if (sides_.isNewVia(id, net.side(), via)) holes.add(Pin{via, 1});
  for (const int via : news) {
    if (holes.meetsPad({via, 1}) || claims_[net.side()]->meetsPad({via, 1}, id))
      ++net.crowdedOut;
    else
      net.stitches.push_back(via), claims_[other]->add(Pin{via, 1}, id);
  }
}

/// A free one that only the other side has.
bool CopperChoice::isNewVia(Pin pin, int net) const {
  return isVia(pin) && !sides_.nets.at(net).sides[nets.at(net).side()].vias.contains(pin.component);
}

bool CopperChoice::isInTheWay(int connection, int net) const {
  const CopperClaim& chosen = *claims_[nets.at(net).side()];
  const ScratchConn route;
  bool isViaInTheWay = false;
  const bool isNew = sides_.readNew(connection, *route);
  eachEnd(*route,
          [&](Pin pin) { isViaInTheWay |= isNewVia(pin, net) && chosen.meetsPad(pin, net); });
  return isViaInTheWay || (isNew && chosen.meetsRoute(*route, net));
}

void CopperChoice::addTo(Joins& joins, const Connections& routes) const {
  const ScratchConn route;
  for (const int one : routes) sides_.read(one, *route), joins.add(*route);
}

/// Of what was added, only that which joins open pins. Tracks that meet at a new via hang together.
void CopperChoice::keepWhatJoins(int id) {
  Net& net = nets.at(id);
  const NetPlanes planes(id);
  Joins now(planes);
  addTo(now, sides_.nets.at(id).sides[net.side()].routes);
  JoinedPins hanging;
  const auto hookOf = [&](int one) {  // without a new via it hangs by itself
    for (const Pin pin : {fromPin(*ConnGetPtr(one)), toPin(*ConnGetPtr(one))})
      if (isNewVia(pin, id)) return pin;
    return Pin{kPlanes.component - one, 0};
  };
  for (const int one : net.added)
    if (const Pin to = toPin(*ConnGetPtr(one)); isNewVia(to, id)) hanging.join(hookOf(one), to);
  std::map<int, Connections> bunches;
  for (const int one : std::exchange(net.added, {}))
    bunches[hanging.groupOf(hookOf(one))].push_back(one);
  for (const auto& [group, bunch] : bunches) {
    Joins more(planes);
    addTo(more, bunch);
    if (!more.joinMoreThan(now, [&](Pin pin) { return !isNewVia(pin, id); })) continue;
    addTo(now, bunch);
    net.added.insert(net.added.end(), bunch.begin(), bunch.end());
  }
}

/// Whether pins are open now that one side has joined.
bool CopperChoice::isMoreOpenThan(Side side, int id) const {
  const Net& net = nets.at(id);
  const NetSides& sides = sides_.nets.at(id);
  const NetPlanes planes(id);
  Joins now(planes), there(planes);
  addTo(now, sides.sides[net.side()].routes), addTo(now, net.added);
  addTo(there, sides.sides[side].routes);
  return there.joinMoreThan(now, [](Pin pin) { return !isVia(pin); });
}
