#include "editor/router/driver/needless_tracks.h"

#include <iterator>
#include <map>
#include <optional>
#include <set>

#include "editor/base/host.h"
#include "editor/base/preferences.h"
#include "editor/checks/trial.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/edited_connections.h"
#include "editor/pour/pour.h"
#include "editor/router/driver/latches.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/copper_changes.h"
#include "zibdb/disjoint_sets.h"
#include "zibdb/edit_level.h"
#include "zibdb/joined_pins.h"
#include "zibdb/running_sweep.h"

namespace {

using Tracks = std::map<int, Route>;  ///< by connection

/// While a run lasts.
struct Noted {
  FollowedIds open{kKindConnection};  ///< the connections of poured nets that had a gap before it
  std::vector<Route> former;          ///< as they were
  FollowedIds left{kKindConnection};  ///< to the pours
  unsigned filledAt = 0;              ///< DbCopperChanges
  int gaps = 0;                       ///< of the board, before the run
  FollowedIds kept{kKindConnection};  ///< of all nets, what was complete and may not be ripped up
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

/// What copper the connections had that are complete now.
Tracks formerTracks(const Noted& noted) {
  Tracks formers;
  for (size_t i = 0; i < noted.former.size(); ++i) {
    const int id = noted.open.ids[i];
    if (id == 0 || isOpen(id)) continue;
    const Route track(*ConnGetPtr(id));
    Route former = noted.former[i];
    if (!hasTrack(former) && !hasVia(former)) unrouteConnection(former = track);
    if (former.runsAs(track)) continue;
    unlatch(former);
    formers.emplace(id, former);
  }
  return formers;
}

/// The result is what it had.
Route exchangeTrack(int id, Route track) {
  const Route before(*ConnGetPtr(id));
  ConnPut(id, &track);
  return before;
}

Tracks takeAll(const Tracks& formers) {
  Tracks taken;
  for (const auto& [id, former] : formers) taken.emplace(id, exchangeTrack(id, former));
  return taken;
}

/// Whether any track is needed.
template <class Needed>
bool putBack(Tracks& taken, Needed isNeeded) {
  return std::erase_if(taken, [&](const auto& entry) {
           const auto& [id, track] = entry;
           if (!isNeeded(id, track)) return false;
           Route route = track;
           ConnPut(id, &route);
           return true;
         }) > 0;
}

/// Where a connection cannot be as it was: something else has taken the room of its copper or, as
/// runs also lead tracks to other pads of the net, a pin would be left out.
bool giveBackMisfits(Tracks& taken) {
  JoinedPins pins;  // by all connections, routed or not
  for (int id = 1; id <= boardHeader().connectionCount; ++id) pins.join(*ConnGetPtr(id));
  const IndexedBoard board;
  return putBack(taken, [&](int id, const Route& track) {
    const Route former(*ConnGetPtr(id));
    const auto [first, last] = changedSpan(former, track, false);
    return !pins.holdsEndsOf(track) ||
           !CheckConnSpan({.scope = board, .rules = kDrcSpacing}, id, &former, first, last);
  });
}

/// As few as join again what has come open. Where a track did that which only passed by, its whole
/// net gets its tracks.
void giveBack(Tracks& taken, std::span<const int> open) {
  DisjointSets subnets(UINT16_MAX + 1);
  const auto joins = [&](int, const DbConn& c) {
    return subnets.join(GeoPinSubnet(c.fromComp, c.fromPin), GeoPinSubnet(c.toComp, c.toPin));
  };
  std::set<int> nets;
  for (const int id : open) nets.insert(ConnGetPtr(id)->net);
  putBack(taken, joins) ||
      putBack(taken, [&](int, const DbConn& c) { return nets.contains(c.net); }) ||
      putBack(taken, [](int, const DbConn&) { return true; });
}

std::vector<int> newlyOpen(const std::vector<int>& openAnyway) {
  std::vector<int> open;
  std::ranges::set_difference(openConnections(), openAnyway, std::back_inserter(open));
  return open;
}

/// The result is whether any track stays away.
bool giveBackNeeded(Tracks taken, const std::vector<int>& openAnyway) {
  for (;;) {
    if (giveBackMisfits(taken)) continue;
    refill();
    const std::vector<int> open = newlyOpen(openAnyway);
    if (open.empty() || taken.empty()) return !taken.empty();
    giveBack(taken, open);
  }
}

/// One by one those that are needed no more since others have come back: a track also joins the
/// parts of a pour that it passes. The fills at hand tell: where a track goes they can only grow.
Tracks takeReplaced(const Tracks& formers, const std::vector<int>& openAnyway) {
  Tracks taken;
  for (const auto& [id, former] : formers) {
    if (host::interrupted()) break;
    if (former.runsAs(*ConnGetPtr(id))) continue;
    const Route track = exchangeTrack(id, former);
    GeoMinconBuild();
    if (newlyOpen(openAnyway).empty())
      taken.emplace(id, track);
    else
      exchangeTrack(id, track);
  }
  return taken;
}

void takeNeedless() {
  refill();
  if (!noted || noted->former.empty()) return noted.reset();
  const std::vector<int> openAnyway = openConnections();
  const int gapsBefore = noted->gaps;
  const Tracks formers = formerTracks(*noted);
  noted.reset();
  if (formers.empty()) return;
  UrObjReset();
  UrState.mapValid = false;
  giveBackNeeded(takeAll(formers), openAnyway);
  while (giveBackNeeded(takeReplaced(formers, openAnyway), openAnyway)) {
  }
  // What has gone again was not routed.
  MzGoal.routedCount = std::min(MzGoal.routedCount, std::max(0, gapsBefore - gapsOfBoard()));
}

}  // namespace

void noteBoardBeforeRun() {
  if (noted) return;
  noted.emplace();
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    if ((connection.flags & kConnNoRipUp) && !hasGap(connection)) noted->kept.ids.push_back(id);
  }
  const std::set<int> nets = pouredNets();
  if (nets.empty()) return;
  refill();
  noted->filledAt = DbCopperChanges();
  noted->gaps = gapsOfBoard();
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    if (!nets.contains(connection.net) || !hasGap(connection)) continue;
    const bool isBare = !hasTrack(connection) && !hasVia(connection);
    noted->open.ids.push_back(id);
    noted->former.emplace_back(connection);
    if (!isOpen(id) && !(isBare && isSweepRunning())) noted->left.ids.push_back(id);
  }
}

bool isLeftToPours(int connection) {
  return noted && std::ranges::find(noted->left.ids, connection) != noted->left.ids.end();
}

bool isKept(int connection) {
  return noted && !hasGap(*ConnGetPtr(connection)) &&
         std::ranges::find(noted->kept.ids, connection) != noted->kept.ids.end();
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
  if (isSweepRunning()) GeoFillsFreeAll();
  return cut;
}

void takeNeedlessTracks() {
  UClearKeyStates();  // an Escape has ended the run, not this; after another one all tracks stay
  takeNeedless();
  if (!host::interrupted()) return;
  UClearKeyStates();
  refill();  // the person is told what is left
}
