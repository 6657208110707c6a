#include "editor/router/driver/needless_tracks.h"

#include <iterator>
#include <map>
#include <optional>
#include <set>

#include "editor/base/host.h"
#include "editor/base/preferences.h"
#include "editor/checks/trial.h"
#include "editor/pour/pour.h"
#include "editor/router/driver/latches.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/copper_changes.h"
#include "zibdb/disjoint_sets.h"
#include "zibdb/edit_level.h"

namespace {

using Tracks = std::map<int, Route>;  ///< by connection

/// The open connections of poured nets, while a run lasts.
struct Noted {
  FollowedIds bare{kKindConnection};  ///< they had no copper before it
  FollowedIds left{kKindConnection};  ///< to the pours
  unsigned filledAt = 0;              ///< DbCopperChanges
  int gaps = 0;                       ///< of the board, before the run
};
std::optional<Noted> noted;

std::set<int> pouredNets() {
  const auto isPour = [](const DbObs& obstacle) {
    return obstacle.kind == kObsCopperPour || obstacle.kind == kObsCopperArea;
  };
  std::set<int> nets;
  for (const auto [id, component] : placedObstacles(isPour))
    nets.insert(netOfObstacle(*ObsGetPtr(id), component));
  nets.erase(0);
  return nets;
}

bool isSweep() { return boardHeader().strategyEntry != 0; }

/// Whether the person has them shown or not.
void refill() {
  if (prefs.connectThruPours) GeoRefillAll();
}

bool isOpen(int id) {
  const DbConn& connection = *ConnGetPtr(id);
  return hasGap(connection) && !GeoConnPlaneDone(&connection);
}

int gapsOfBoard() {
  int count = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) count += hasGap(*ConnGetPtr(id));
  return count;
}

std::vector<int> openConnections() {
  std::vector<int> ids;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (isOpen(id)) ids.push_back(id);
  return ids;
}

/// From those that are complete, and had none.
Tracks takeTracks(std::span<const int> ids) {
  Tracks taken;
  for (const int id : ids) {
    if (id == 0 || isOpen(id)) continue;
    Route route(*ConnGetPtr(id));
    if (!hasTrack(route) && !hasVia(route)) continue;
    taken.emplace(id, route);
    unrouteConnection(route);
    ConnPut(id, &route);
  }
  return taken;
}

/// Whether any track is needed.
template <class Needed>
bool putBack(Tracks& taken, Needed isNeeded) {
  return std::erase_if(taken, [&](const auto& track) {
           if (!isNeeded(track.second)) return false;
           Route route = track.second;
           ConnPut(track.first, &route);
           return true;
         }) > 0;
}

/// As few as join again what has come open. Where a track did that which only passed by, its whole
/// net gets its tracks.
void giveBack(Tracks& taken, std::span<const int> open) {
  DisjointSets subnets(UINT16_MAX + 1);
  const auto joins = [&](const DbConn& c) {
    return subnets.join(GeoPinSubnet(c.fromComp, c.fromPin), GeoPinSubnet(c.toComp, c.toPin));
  };
  std::set<int> nets;
  for (const int id : open) nets.insert(ConnGetPtr(id)->net);
  putBack(taken, joins) || putBack(taken, [&](const DbConn& c) { return nets.contains(c.net); }) ||
      putBack(taken, [](const DbConn&) { return true; });
}

void takeNeedless() {
  refill();
  if (!noted || noted->bare.ids.empty()) return noted.reset();
  const std::vector<int> openAnyway = openConnections();
  const int gapsBefore = noted->gaps;
  Tracks taken = takeTracks(noted->bare.ids);
  noted.reset();
  if (taken.empty()) return;
  UrObjReset();
  UrState.mapValid = false;
  for (;;) {
    refill();
    std::vector<int> open;
    std::ranges::set_difference(openConnections(), openAnyway, std::back_inserter(open));
    if (open.empty() || taken.empty()) break;
    giveBack(taken, open);
  }
  // What has gone again was not routed.
  MzGoal.routedCount = std::min(MzGoal.routedCount, std::max(0, gapsBefore - gapsOfBoard()));
}

}  // namespace

void notePouredJoins() {
  if (noted) return;
  noted.emplace();
  const std::set<int> nets = pouredNets();
  if (nets.empty()) return;
  refill();
  noted->filledAt = DbCopperChanges();
  noted->gaps = gapsOfBoard();
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    if (!nets.contains(connection.net) || !hasGap(connection)) continue;
    const bool isBare = !hasTrack(connection) && !hasVia(connection);
    if (isBare) noted->bare.ids.push_back(id);
    if (!isOpen(id) && !(isBare && isSweep())) noted->left.ids.push_back(id);
  }
}

bool isLeftToPours(int connection) {
  return noted && std::ranges::find(noted->left.ids, connection) != noted->left.ids.end();
}

std::vector<int> cutOffFromPours() {
  std::vector<int> cut;
  if (!noted || noted->left.ids.empty() || noted->filledAt == DbCopperChanges()) return cut;
  refill();
  noted->filledAt = DbCopperChanges();
  std::erase_if(noted->left.ids, [&](int id) {
    if (id != 0 && isOpen(id)) cut.push_back(id);
    return id == 0 || isOpen(id);
  });
  if (isSweep()) GeoFillsFreeAll();
  return cut;
}

void takeNeedlessTracks() {
  UClearKeyStates();  // an Escape has ended the run, not this; after another one all tracks stay
  takeNeedless();
  if (!host::interrupted()) return;
  UClearKeyStates();
  refill();  // the person is told what is left
}
