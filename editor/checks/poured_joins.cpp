#include "editor/checks/poured_joins.h"

#include <map>
#include <set>

#include "editor/base/host.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

bool hasPours() {
  return !placedObstacles([](const DbObs& o) { return o.kind == kObsCopperPour; }).empty();
}

/// The former way, but with the latches that the edit has left.
Route formerOf(int id, const DbConn& latest) {
  Route route(*ConnGetPtr(id));
  const auto isLatched = [](const DbCrn& corner) { return corner.flags & kCornerLatched; };
  if (std::ranges::none_of(cornersOf(latest), isLatched))
    for (DbCrn& corner : std::span(route.corner, route.cornerCount))
      corner.flags &= ~kCornerLatched;
  return route;
}

}  // namespace

PouredJoins::PouredJoins() {
  if (AltGetDepth() > 0 || !hasPours()) return;
  GeoRefillAll();
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn* const connection = ConnGetPtr(id);
    if (connection && (connection->flags & kConnThroughPlane)) joined_.push_back(id);
  }
}

bool PouredJoins::stillHold() const {
  GeoRefillAll();
  return std::ranges::all_of(joined_, [](int id) {
    const DbConn& connection = *ConnGetPtr(id);
    return (connection.flags & kConnThroughPlane) || isRouted(connection);
  });
}

void PouredJoins::put(const Change& change, bool former) {
  Route route = former ? change.former : change.latest;
  ConnPut(change.id, &route);
  MzQTreeReloadConn(change.id, &route);
}

void PouredJoins::putAll(const std::vector<OfNet>& nets, int from, int to, bool former) {
  for (int i = from; i < to; ++i)
    for (const Change& change : nets[i]) put(change, former);
}

/// When all nets up to this one have their former tracks, the pours hold together again; with one
/// net less they do not.
int PouredJoins::firstCulprit(const std::vector<OfNet>& nets) const {
  int enough = int(nets.size()), tooFew = 0, now = 0;
  while (enough - tooFew > 1) {
    const int half = middle(tooFew, enough);
    putAll(nets, std::min(now, half), std::max(now, half), half > now);
    now = half;
    (stillHold() ? enough : tooFew) = half;
  }
  putAll(nets, 0, now, false);
  return enough - 1;
}

/// The net gets its former tracks, and so do the nets that have moved into the way of those.
void PouredJoins::giveBack(std::vector<OfNet>& nets, int culprit) const {
  const IndexedBoard board;
  std::set<int> returned;
  for (std::vector<int> due{culprit}; !due.empty();) {
    const int index = due.back();
    due.pop_back();
    if (!returned.insert(index).second) continue;
    for (const Change& change : nets[index]) put(change, true);
    for (const Change& change : nets[index]) {
      if (CheckConnSpan({board}, change.id, &change.former, 0, change.former.last())) continue;
      MzGatherList near;
      board.gatherNearSpan(change.former, 0, change.former.last(), near);
      for (const UrObjEntry& entry : near) {
        const auto isIts = [&](const OfNet& net) { return net[0].latest.net == entry.net; };
        const auto owner = std::ranges::find_if(nets, isIts);
        if (entry.kind == kConnectionEntry && owner != nets.end())
          due.push_back(int(owner - nets.begin()));
      }
    }
  }
  for (auto index = returned.rbegin(); index != returned.rend(); ++index)
    nets.erase(nets.begin() + *index);
}

void PouredJoins::keep(EditLevel& step) {
  std::map<int, OfNet> changes;
  if (!joined_.empty()) {
    for (const AltView& entry : editEntries(kKindConnection)) {
      const Route latest(latestConn(entry.id));
      if (!latest.runsAs(*ConnGetPtr(entry.id)))
        changes[latest.net].push_back({entry.id, formerOf(entry.id, latest), latest});
    }
  }
  step.keep();
  std::vector<OfNet> nets;
  for (auto& [net, ofNet] : changes) nets.push_back(std::move(ofNet));
  // An Escape that has ended the passes is not meant for this step. One that is pressed from now on
  // is, and so is that of a batch.
  if (!joined_.empty() && !hasSwitch('b')) UClearKeyStates();
  while (!nets.empty() && !stillHold()) {
    if (host::interrupted()) return putAll(nets, 0, int(nets.size()), true);
    giveBack(nets, firstCulprit(nets));
  }
}
