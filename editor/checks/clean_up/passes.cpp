// The order of the rules, and what a change must satisfy.
#include <array>
#include <utility>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/base/settings_in_force.h"
#include "editor/checks/board/loose_ends.h"
#include "editor/checks/checks.h"
#include "editor/checks/clean_up/clean_up.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/poured_joins.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "messages/checks.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::clean_up;

struct Pass {
  CleanUpRule option;
  int status;  ///< a message
  CleanUpPass rule;
  int rounds = 1;
  int level = 1;
};

constexpr Pass kPasses[] = {
    {kCleanSharedVias, kSharedVias, sharedViasRule},
    {kCleanAcuteAngles, kAcute, diagonalRule},
    {kCleanExits, kPadExits, padExitPass},
    {kCleanSharedTracks, kSharedTracks, sharedTracksRule},
    {kCleanVertices, kVertices1, vertexPhase1Rule},
    {kCleanVertices, kVertices2, vertexPhase2Rule, 2},
    {kCleanVertices, kVertices3, vertexPhase3Rule, 2},
    {kCleanExits, kViaExits, viaExitRule},
    {kCleanAcuteAngles, kAcute, acuteRepairRule},
    {kCleanSharedTracks, kSharedTracks, sharedTracksRule},
    {kCleanSharedTracks, kSharedTracks, sharedTracksRule, 1, 2},
    {kCleanRightAngles, kRightAngles, rightCornerRule},
    {kCleanRightAngles, kMitres, miterRule},
    {kCleanSharedTracks, kSharedTracks, sharedTracksRule},
    {kCleanSharedTracks, kSharedTracks, sharedTracksRule, 1, 2},
    {kCleanAcuteAngles, kAcute, acuteJunctionRule},
};

constexpr int kMostTriesInARow = 5;

std::set<int> scope;  ///< the connections that the clean-up at work may change; empty: all

bool isInScope(int id) { return scope.empty() || scope.contains(id); }

std::map<int, LengthRange> keptLengths;  ///< by net, for the clean-up at work

/// Meanders are not to be straightened, nor a net that is just short enough to be bent.
bool keepsLengthRules(int id, const Route& changed) {
  const auto range = keptLengths.find(changed.net);
  if (range == keptLengths.end()) return true;
  const EditLevel trial;
  AltPut(kKindConnection, id, 0, &changed);
  return range->second.holds(NetRoutedLength(changed.net, 0));
}

/// By net, with their connections. None of them moves.
using LooseEnds = std::map<int, std::vector<std::pair<int, LooseEnd>>>;
LooseEnds keptLooseEnds;

LooseEnds looseEndsToKeep() {
  LooseEnds ends;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    if (!ConnGetPtr(id)) continue;
    const DbConn& connection = latestConn(id);
    for (const LooseEnd& end : looseEndsOf(connection)) ends[connection.net].push_back({id, end});
  }
  return ends;
}

/// Whether a loose end lacks a via is told by what lies under it. So its track ends where it did,
/// and none comes to lie under it, nor goes from there.
bool keepsLooseEnds(int id, const Route& changed) {
  const auto ofNet = keptLooseEnds.find(changed.net);
  if (ofNet == keptLooseEnds.end()) return true;
  const std::vector<LooseEnd> own = looseEndsOf(changed);
  return std::ranges::all_of(ofNet->second, [&](const auto& kept) {
    const auto& [owner, end] = kept;
    const auto isIt = [&](const LooseEnd& e) { return e.at == end.at && e.layer == end.layer; };
    return (owner != id || std::ranges::any_of(own, isIt)) &&
           contactAt(changed, end) == contactAt(latestConn(id), end);
  });
}

/// Reducing a route leaves the vias that the person has locked, also where they join nothing.
void dropIdleVias(Route& draft) {
  for (int i = 1; i < draft.last(); ++i) {
    DbCrn& corner = draft.corner[i];
    const int layer = corner.layer;
    if (layer != 0 && draft.corner[i - 1].layer == layer && !hasTestPoint(corner)) corner.via = 0;
  }
}

/// It takes away those at latched corners, which stay as well, and may leave a held one free.
void putBackHeldVias(const DbConn& before, Route& draft) {
  for (const DbCrn& was : cornersOf(before)) {
    if (!was.via || !staysPut(was)) continue;
    const auto corners = std::span(draft.corner, draft.cornerCount);
    const auto isThere = [&](const DbCrn& now) { return placeOf(now) == placeOf(was); };
    const auto hasVia = [&](const DbCrn& now) { return isThere(now) && now.via; };
    auto now = std::ranges::find_if(corners, hasVia);
    if (now == corners.end()) now = std::ranges::find_if(corners, isThere);
    if (now == corners.end()) continue;
    if (!now->via) now->via = was.via;
    now->flags |= was.flags & (kCornerLocked | kCornerLatched);
  }
}

/// An end that the check of pad exits lets pass must not become one that it marks.
bool keepsPadExits(int id, const Route& changed) {
  const IndexedBoard board;
  const DbConn& before = latestConn(id);
  const auto passes = [&](const DbConn& connection, bool atEnd) {
    const int corner = atEnd ? lastCorner(connection) : 0;
    return checkConnExits({board}, id, &connection, corner, corner, true);
  };
  return std::ranges::all_of(std::array{false, true}, [&](bool atEnd) {
    return passes(changed, atEnd) || !passes(before, atEnd);
  });
}

/// Segments too short to be seen. Rules that took them for real would grind a bend that is off by
/// one unit into a staircase of dozens.
int specksOf(const DbConn& connection) {
  constexpr int kSpecksInWidth = 50;
  return int(std::ranges::count_if(segmentsOf(connection), [](const DbCrn& corner) {
    const int length = distance(placeOf(corner), placeOf((&corner)[1]));
    return corner.layer && length > 0 && length < corner.width / kSpecksInWidth;
  }));
}

bool isWanted(const Pass& pass) { return cleanUpInForce & pass.option; }

bool mayChange(int id) { return !isLeftAlone(latestConn(id)) && hasTrack(latestConn(id)); }

bool isNetInScope(int net) {
  const auto isOfNet = [&](int id) { return latestConn(id).net == net; };
  return scope.empty() || std::ranges::any_of(scope, isOfNet);
}

/// Whether it has changed anything.
bool cleanNet(int net, const Pass& pass) {
  if (!isNetInScope(net)) return false;
  bool changed = false;
  for (int id = ConnNetFirst(net); id != 0 && !host::interrupted(); id = ConnNetNext(id)) {
    if (!mayChange(id)) continue;
    Track track(id);
    for (int tries = 0; tries < kMostTriesInARow && pass.rule(track, pass.level); ++tries)
      changed = true;
  }
  return changed;
}

/// The bar stands at `start` and goes on by one for each net.
void dfmPass(const Pass& pass, host::Progress& progress, int start) {
  host::status(LangStr(pass.status));
  bool changed = true;
  for (int round = 0; round < pass.rounds && std::exchange(changed, false); ++round) {
    for (int net = 1; net <= boardHeader().netCount; ++net) {
      changed |= cleanNet(net, pass);
      if (round == 0) progress.reach(start + net);
    }
  }
}

void runPasses() {
  const int nets = boardHeader().netCount;
  host::Progress progress(nets * int(std::ranges::count_if(kPasses, isWanted)));
  int done = 0;
  for (const Pass& pass : kPasses)
    if (isWanted(pass) && !host::interrupted()) dfmPass(pass, progress, nets * done++);
}

void unlatchAll() {
  const auto isLatched = [](const DbCrn& corner) { return corner.flags & kCornerLatched; };
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    if (!ConnGetPtr(id) || !isInScope(id)) continue;
    if (std::ranges::none_of(cornersOf(latestConn(id)), isLatched)) continue;
    Route route(latestConn(id));
    for (int i = 0; i <= route.last(); ++i) route.corner[i].flags &= ~kCornerLatched;
    AltPut(kKindConnection, id, 0, &route);
  }
}

}  // namespace

Track::Track(int id) : id_(id), route_(latestConn(id)) {}

void Track::reverse() {
  ConnReverse(&route_);
  isReversed_ = !isReversed_;
}

bool Track::accept(Route draft, Demand demand) {
  if (!isInScope(id_)) return false;
  if (isReversed_) ConnReverse(&draft);
  if (cleanUpInForce & kCleanHeldCorners) dropIdleVias(draft);
  connReduce(&draft);
  putBackHeldVias(latestConn(id_), draft);
  if (draft.runsAs(latestConn(id_)) || specksOf(draft) > specksOf(route_)) return false;
  if (demand == kSoundExits && padExitBad(draft) && !padExitBad(route_)) return false;
  if (!keepsPadExits(id_, draft) || !keepsClearances(id_, draft, demand == kOnOwnVia)) return false;
  if (!keepsJoins(id_, draft) || !keepsLengthRules(id_, draft)) return false;
  if (!keepsLooseEnds(id_, draft)) return false;
  if (demand == kOwnNetSpacing) {
    const CornerSpan span = changedSpan(draft, latestConn(id_));
    const IndexedBoard board;
    if (!CheckConnSpanEx({board}, id_, &draft, span.first, span.last, 1, 0)) return false;
  }
  install(id_, draft);
  route_ = Route(latestConn(id_));
  if (isReversed_) ConnReverse(&route_);
  return true;
}

bool isLeftAlone(const DbConn& connection) {
  constexpr int kStays = kConnNotSelectable | kConnNoRipUp | kConnArc;
  const int rules = NetGetPtr(connection.net)->flags;
  if ((connection.flags & kStays) || (rules & kNetNoShove)) return true;
  if (!(connection.flags & kConnNoShove)) return false;
  for (int i = 1; i < lastCorner(connection); ++i) {
    const DbCrn &before = connection.corner[i - 1], &here = connection.corner[i];
    const bool isLocked = (here.flags & kCornerLocked) && staysPut(here);
    const bool mayDiffer = isLocked || ((rules & kNetLayerWidths) && before.layer != here.layer);
    if (before.width != here.width && !mayDiffer) return true;
  }
  return false;
}

bool staysPut(const DbCrn& corner) {
  return isHeld(corner) && !(cleanUpInForce & kCleanHeldCorners);
}

bool dfmSkipConn(const DbConn& connection) {
  return std::ranges::any_of(cornersOf(connection),
                             [](const DbCrn& corner) { return isArc(corner) || staysPut(corner); });
}

std::vector<int> laterConnections(const Track& track) {
  std::vector<int> ids;
  for (int id = ConnNetNext(track.id()); id != 0; id = ConnNetNext(id))
    if (areWithin(latestConn(id), track.route()) && mayChange(id)) ids.push_back(id);
  return ids;
}

void cleanUpTracks(std::set<int> connections) {
  const Meanwhile<std::set<int>> only(scope, std::move(connections));
  if (std::ranges::none_of(kPasses, isWanted)) return;
  const IndexedBoard board;
  forgetPadRows();
  keptLengths = lengthsToKeep();
  keptLooseEnds = looseEndsToKeep();
  PouredJoins joins;
  EditLevel step;
  runPasses();
  unlatchAll();
  joins.keep(step);
}
