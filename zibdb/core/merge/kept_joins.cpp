// What nobody can take up: tracks and vias without which pins would be open.
//
// A net may also be joined by its planes and pours. Only vias tell which pins they reach, for a
// pour need not come to all that lies within its outline.
#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/merge/former_nets.h"
#include "zibdb/core/merge/net_copper.h"
#include "zibdb/corners.h"
#include "zibdb/holes.h"
#include "zibdb/scratch.h"

namespace {

class NetPlanes {
 public:
  explicit NetPlanes(int net) : hasLayer_(!attributesOf(kAttrNetPlane, kKindNet, net).empty()) {
    const auto isPour = [net](const DbObs& drawn) {
      return drawn.kind == kObsCopperPour && drawn.net == net;
    };
    for (const auto& [id, component] : placedObstacles(isPour))
      pours_.push_back(obstacleShape(id, component));
  }

  /// Whether a via there leads to one of them.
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

using IsPin = std::function<bool(Pin)>;

/// What tracks join. The planes of the net count as one more pin.
using Way = std::set<Pin>;
constexpr Pin kPlanes;

/// Where a route has a gap, two ways are left of it.
std::vector<Way> waysOf(const DbConn& route, const NetPlanes& planes) {
  if (route.cornerCount == 0) return {};
  const int last = route.cornerCount - 1;
  const auto wayAlong = [&](int first, int end) {
    Way way;
    const auto add = [&](Pin pad) {
      if (pad.component == 0) return;
      way.insert(pad);
      const PlacedPad placed(*CompGetPtr(pad.component), pad.pad);
      if (isFreeVia(pad.component) && planes.hold(placed.at, placed.padstack)) way.insert(kPlanes);
    };
    if (first == 0) add(fromPin(route));
    if (end == last) add(toPin(route));
    for (int i = first; i <= end; ++i)
      if (const DbCrn& corner = route.corner[i]; corner.via != 0)
        if (planes.hold(placeOf(corner), corner.via)) way.insert(kPlanes);
    return way;
  };
  int reach = 0, back = last;
  while (reach < last && route.corner[reach].layer != 0) ++reach;
  if (reach == last) return {wayAlong(0, last)};
  while (route.corner[back - 1].layer != 0) --back;
  return {wayAlong(0, reach), wayAlong(back, last)};
}

void readAsItWas(int connection, const std::vector<DbCrn>& corners, DbConn& route) {
  ConnGet(connection, &route);
  std::ranges::copy(corners, route.corner);
}

struct Missed {
  Connections joins;   ///< without which pins are open
  Connections others;  ///< of a net with such: what led from pins that nothing else reaches
};

/// Which of the routes are missed. `there` has what the other side has laid in their place, or
/// nothing: only new ways to a plane are as good as the former ones. `hasGone` tells of free vias
/// that went with them.
Missed missedOf(const std::map<int, std::vector<DbCrn>>& takenUp, const NetPlanes& planes,
                const Connections& here, const Connections& there, const CopperThere& known,
                const std::function<bool(Pin)>& hasGone) {
  JoinedPins joined, chains;  // a chain: vias that have gone together
  Way reached;
  const ScratchConn route;
  for (const Connections* const ids : {&here, &there})
    for (const int id : *ids) {
      const bool isNew = ids == &there && readNewCopper(id, known, *route);
      for (Way& way : waysOf(*ConnGetPtr(id), planes)) {
        if (!isNew) way.erase(kPlanes);
        for (const Pin& pad : way) joined.join(*way.begin(), pad);
        if (hasTrack(*ConnGetPtr(id))) reached.insert(way.begin(), way.end());
      }
    }
  std::map<int, std::vector<Way>> former;
  std::map<int, Way> pinsOfChain;
  for (const auto& [id, corners] : takenUp) {
    readAsItWas(id, corners, *route);
    for (const Way& way : former[id] = waysOf(*route, planes)) {
      const auto via = std::ranges::find_if(way, hasGone);
      for (const Pin& pad : way)
        if (hasGone(pad)) chains.join(*via, pad);
    }
  }
  const auto eachChain = [&](const Way& way, auto visit) {
    for (const Pin& pad : way)
      if (hasGone(pad)) visit(pinsOfChain[chains.groupOf(pad)]);
  };
  const auto pinsOf = [&](Way way) {
    std::erase_if(way, hasGone);
    return way;
  };
  for (const auto& [id, ways] : former)
    for (const Way& way : ways) eachChain(way, [&](Way& pins) { pins.merge(pinsOf(way)); });
  const auto isJoin = [&](const Way& way) {
    Way pins = pinsOf(way);
    eachChain(way, [&](const Way& others) { pins.insert(others.begin(), others.end()); });
    if (pins.size() > 2) pins.erase(kPlanes);
    return std::ranges::any_of(
        pins, [&](Pin pin) { return joined.groupOf(pin) != joined.groupOf(*pins.begin()); });
  };
  const auto isLone = [&](const Way& way) {
    return std::ranges::none_of(pinsOf(way), [&](Pin pin) { return reached.contains(pin); });
  };
  Missed missed;
  for (const auto& [id, ways] : former)
    if (std::ranges::any_of(ways, isJoin)) missed.joins.push_back(id);
  if (missed.joins.empty()) return missed;
  for (const auto& [id, ways] : former)
    if (std::ranges::none_of(ways, isJoin) && std::ranges::all_of(ways, isLone))
      missed.others.push_back(id);
  return missed;
}

}  // namespace

/// Taking up alone opens nothing: pins that only one side joins have its tracks still, unless the
/// other has put something there.
void FormerNets::keepJoins(CopperClaim onBoard) {
  CopperClaim ofFile(CopperClaim::kTooNear);
  const ScratchConn route;
  eachOfFile([&](int id, const FileNet& file) {
    if (readNewCopper(id, file.there, *route)) ofFile.add(*route, route->net);
  });
  for (auto& [net, file] : fileNets_) {
    keepOnBoard(net, file, ofFile, onBoard);
    bringBack(net, file, onBoard, ofFile);
  }
}

void FormerNets::keepOnBoard(int net, const FileNet& file, const CopperClaim& ofFile,
                             CopperClaim& onBoard) {
  const auto reduced = reduced_.find(net);
  if (reduced == reduced_.end()) return;
  const Net former = formerNet(net);
  auto& [routes, vias] = reduced->second;
  const auto [joins, others] =
      missedOf(routes, NetPlanes(net), former.connections, file.connections, file.there,
               [this](Pin pad) { return goneVias_.contains(pad.component); });
  if (joins.empty()) return;
  const ScratchConn route;
  for (const Connections* const ids : {&joins, &others})
    for (const int id : *ids) {
      readAsItWas(id, routes.at(id), *route);
      if (former.leavers.cutFrom(*route)) continue;
      if (ofFile.meetsRoute(*route, net) || comes_.near().meetsRoute(*route, net)) {
        if (ids == &joins) opened_.insert(net);
        continue;
      }
      ConnPut(id, route.get());
      onBoard.add(*route, net);
      eachEnd(*route, [this](Pin pad) { goneVias_.erase(pad.component); });
      routes.erase(id);
    }
  for (const int via : vias) goneVias_.erase(via);
  if (routes.empty()) reduced_.erase(reduced);
}

void FormerNets::bringBack(int net, FileNet& file, const CopperClaim& onBoard,
                           CopperClaim& ofFile) {
  const auto& [routes, vias] = file.outdated;
  if (routes.empty()) return;
  const auto meets = [&](const auto& meetsIt) {
    return meetsIt(onBoard) || meetsIt(stays_.near());
  };
  const Net former = formerNet(net);
  const auto [joins, others] =
      missedOf(routes, NetPlanes(net), file.connections, former.connections, file.copper,
               [this](Pin pad) { return copiedVias_.contains(pad.component); });
  if (joins.empty()) return;
  const ScratchConn route;
  for (const Connections* const ids : {&joins, &others})
    for (const int id : *ids) {
      readAsItWas(id, routes.at(id), *route);
      if (meets([&](const CopperClaim& claim) { return claim.meetsRoute(*route, net); })) continue;
      ConnPut(id, route.get());
      ofFile.add(*route, net);
      eachEnd(*route, [this](Pin pad) { copiedVias_.erase(pad.component); });
      restored_.insert(net);
      if (std::erase(gone_, id) != 0) file.connections.push_back(id);
    }
  for (const int via : vias)
    if (!meets([&](const CopperClaim& claim) { return claim.meetsPad({via, 1}, net); }))
      copiedVias_.erase(via);
}
