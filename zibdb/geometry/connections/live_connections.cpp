/*
 * Merges the board's connections with the entries of the open edit, where an entry takes the place
 * of the table record with its id. Queries walk the tables' chains, skip ids that have an entry,
 * add the entries that are not deleted and sort the result. For lookups by component, the entries
 * are indexed once at construction, and every later put or remove keeps that index up to date.
 */
#include "zibdb/geometry/connections/live_connections.h"

#include <algorithm>

#include "zibdb/board_tables.h"
#include "zibdb/database.h"
#include "zibdb/scratch.h"

bool hasConnection(int id) {
  return KindIdValid(kKindConnection, id) || AltGetObj(kKindConnection, id) != 0;
}

std::vector<int> latestConnectionsOf(int net) {
  std::vector<int> ids;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    if (AltGetObj(kKindConnection, id) == 0) ids.push_back(id);
  }
  for (const AltView& entry : editEntries(kKindConnection)) {
    if (entry.flags & kAltDeleted) continue;
    if (latestConn(entry.id).net == net) ids.push_back(entry.id);
  }
  std::ranges::sort(ids);
  return ids;
}

LiveConnections::LiveConnections() {
  for (const AltView& entry : editEntries(kKindConnection)) {
    if (!(entry.flags & kAltDeleted)) enter(entry.id);
  }
}

std::vector<int> LiveConnections::at(int component) const {
  std::vector<int> ids;
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id)) {
    if (AltGetObj(kKindConnection, id) == 0) ids.push_back(id);
  }
  if (const auto edited = edited_.find(component); edited != edited_.end()) {
    ids.insert(ids.end(), edited->second.begin(), edited->second.end());
  }
  std::ranges::sort(ids);
  return ids;
}

void LiveConnections::put(int id, const DbConn& record) {
  // Must come before the write: leave() finds the old ends through latestConn, which afterwards
  // gives the new ones that enter() needs.
  leave(id);
  putInEdit(kKindConnection, id, &record, 0);
  enter(id);
}

void LiveConnections::remove(int id) {
  leave(id);
  const ScratchConn record;
  ConnCpy(record.get(), &latestConn(id));
  putInEdit(kKindConnection, id, record.get(), kAltDeleted);
}

void LiveConnections::enter(int id) {
  const DbConn& connection = latestConn(id);
  // Free ends are filed under component 0. Being sets, these hold a connection with both ends on
  // one component once.
  edited_[connection.fromComp].insert(id);
  edited_[connection.toComp].insert(id);
}

void LiveConnections::leave(int id) {
  if (AltGetObj(kKindConnection, id) == 0) return;
  const DbConn& connection = latestConn(id);
  edited_[connection.fromComp].erase(id);
  edited_[connection.toComp].erase(id);
}
