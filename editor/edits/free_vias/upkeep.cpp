// Editing leaves free vias on top of each other, and with kinds that their padstacks have lost.
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <utility>

#include "editor/base/host.h"
#include "editor/edits/free_vias/free_vias.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

int frViaLastCount = 0;  ///< how many the last upkeep left

/// The ids of the table and of the open edit's new records, but for the deleted ones.
std::vector<int> livingIds(int kind) {
  std::vector<int> ids;
  for (int id = 1; id <= recordCount(kind); ++id)
    if (!isDeletedInEdit(kind, id)) ids.push_back(id);
  for (const AltView& entry : editEntries(kind))
    if (entry.id > recordCount(kind) && !(entry.flags & kAltDeleted)) ids.push_back(entry.id);
  return ids;
}

std::vector<int> freeVias() {
  std::vector<int> ids = livingIds(kKindComponent);
  std::erase_if(ids, [](int id) { return !(latestComp(id).freeVia & kFreeViaOrTestPoint); });
  return ids;
}

/// Vias and then test points are numbered from 1, and no two stand in one place.
bool areInOrder(const std::vector<int>& vias) {
  constexpr size_t kPrefixLength = 3;
  std::set<std::pair<int, int>> places;
  int number = 0;
  bool amongTestPoints = false;
  for (const int id : vias) {
    const DbComp& via = latestComp(id);
    if ((via.freeVia & kTestPoint) && !std::exchange(amongTestPoints, true)) number = 0;
    const std::string_view name = NameStr(via.name);
    if (name.size() <= kPrefixLength || name.substr(kPrefixLength) != std::to_string(++number))
      return false;
    if (!places.emplace(via.x, via.y).second) return false;
  }
  return true;
}

/// Joins free vias that are the same in all but their ids.
class Merger {
 public:
  Merger() {
    for (const int id : livingIds(kKindConnection)) {
      const DbConn& connection = latestConn(id);
      if (FrViaIsFreeVia(connection.fromComp, 0)) connectionsOf_[connection.fromComp].push_back(id);
      if (connection.toComp != connection.fromComp && FrViaIsFreeVia(connection.toComp, 0))
        connectionsOf_[connection.toComp].push_back(id);
    }
  }

  /// Of one net, or of all (0). The via with the highest id stays.
  bool frViaMergeStacked(const std::vector<int>& vias, int onlyNet) {
    std::map<std::tuple<int, int, int, int>, int> keepers;
    bool merged = false;
    for (auto id = vias.rbegin(); id != vias.rend() && !host::interrupted(); ++id) {
      const std::vector<int>& connections = connectionsOf_[*id];
      const int net = connections.empty() ? 0 : latestConn(connections.front()).net;
      if (net == 0 || (onlyNet != 0 && net != onlyNet)) continue;
      const DbComp via = latestComp(*id);
      const int keeper = keepers.try_emplace({via.x, via.y, via.footprint, net}, *id).first->second;
      if (keeper == *id) continue;
      for (const int connection : connections) connRepoint(connection, *id, keeper);
      putInEdit(kKindComponent, *id, &via, kAltDeleted);
      merged = true;
    }
    return merged;
  }

 private:
  /// A connection that would lead nowhere, or run as one of the keeper's does, is deleted.
  void connRepoint(int id, int from, int keeper) {
    if (isDeletedInEdit(kKindConnection, id)) return;
    const ScratchConn connection, other;
    ConnCpy(connection.get(), &latestConn(id));
    if (connection->fromComp != from) ConnReverse(connection.get());
    bool isNeedless = connection->toComp == keeper;
    connection->fromComp = int16_t(keeper);
    if (connection->toComp == from) connection->toComp = int16_t(keeper);
    for (const int otherId : connectionsOf_[keeper]) {
      if (isNeedless || isDeletedInEdit(kKindConnection, otherId)) continue;
      ConnCpy(other.get(), &latestConn(otherId));
      if (other->fromComp != keeper) ConnReverse(other.get());
      isNeedless = other->toComp == connection->toComp && other->toPin == connection->toPin &&
                   ConnCmp(other.get(), connection.get());
    }
    putInEdit(kKindConnection, id, connection.get(), isNeedless ? kAltDeleted : 0);
    if (!isNeedless) connectionsOf_[keeper].push_back(id);
  }

  std::map<int, std::vector<int>> connectionsOf_;  ///< by free via
};

void matchPadstacks() {
  for (const int id : freeVias()) {
    const DbComp before = latestComp(id);
    DbComp via = before;
    if (via.footprint != 0) FrViaMatchViaFlag(id, &via, 0, nullptr, nullptr);
    if (via.name != before.name || via.freeVia != before.freeVia)
      putLatest(kKindComponent, id, &via);
  }
}

int upkeep(int onlyNet) {
  const std::vector<int> vias = freeVias();
  if (std::ssize(vias) == frViaLastCount && areInOrder(vias)) return 0;
  EditLevel step;
  const bool merged = Merger().frViaMergeStacked(vias, onlyNet);
  step.keep();
  if (merged && AltGetDepth() == 0) {
    AltPush();  // nobody has asked for the merge, so it is nothing to undo
    AltPop(0);
  }
  matchPadstacks();
  frViaLastCount = int(freeVias().size());
  return merged;
}

}  // namespace

int MzFrViaUpdate() { return upkeep(0); }

int MzFrViaUpdateNet(int net) {
  if (net < 1 || net > boardHeader().netCount) ComErrInt(5230116, net);
  return upkeep(net);
}

void MzFrViaResetCount() { frViaLastCount = FrViaNeedsReset(1) ? 0 : int(freeVias().size()); }
