/*
 * Answers which connections a net, component or pin has while an edit is open, and writes changed
 * connections back into that edit. Free functions walk the stored chains and the edit's entries
 * directly. EditedConnections instead indexes the entries by component and net when constructed,
 * and adds to the index with each put and add. Its lookups pass stored ids and index hits through
 * merged, which checks them against the latest records, so the index itself may hold outdated ids.
 */
#include "editor/edits/edited_connections.h"

#include <algorithm>
#include <set>

#include "editor/base/host.h"
#include "editor/base/lookups.h"
#include "editor/clearances/object_list.h"
#include "editor/edits/edit_entries.h"
#include "editor/edits/refusal.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"

// The two passes do not overlap: the first takes connections stored on the net that are still on
// it, the second those that are new or came from another net. One stored on net 3 and now on net 5
// is dropped by the first pass for 3 and found by the second for 5.
std::vector<int> latestConnectionsOfNet(int net) {
  std::vector<int> ids;
  if (net <= boardHeader().netCount) {
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id))
      if (!isDeletedInEdit(kKindConnection, id) && latestConn(id).net == net) ids.push_back(id);
  }
  for (const AltView& entry : editEntries(kKindConnection)) {
    if ((entry.flags & kAltDeleted) || latestConn(entry.id).net != net) continue;
    const DbConn* const stored =
        entry.id <= boardHeader().connectionCount ? ConnGetPtr(entry.id) : nullptr;
    if (!stored || stored->net != net) ids.push_back(entry.id);
  }
  return ids;
}

// An entry that exists is left alone, since putting the stored record again would overwrite what
// the edit has changed.
void addConnectionToEdit(int id) {
  if (AltGetObj(kKindConnection, id)) return;
  AltPut(kKindConnection, id, UrObjValid ? UrObjFindConn(id) : 0, ConnGetPtr(id));
  host::hideOriginal();
}

namespace edits {

namespace {

using namespace texts::edits;

using Index = std::unordered_map<int, std::vector<int>>;

/// The edit's entries under a key, in their order, and the stored ones that it has not.
template <class Belongs>
std::vector<int> merged(const Index& index, int key, const std::vector<int>& stored,
                        Belongs belongs) {
  std::vector<int> ids;
  if (const auto edited = index.find(key); edited != index.end()) ids = edited->second;
  // Stored connections may have entered the edit after the index was built, so they are looked up
  // here as well.
  for (const int id : stored)
    if (AltGetObj(kKindConnection, id)) ids.push_back(id);
  // Sorting by entry number also brings repeats of an id together, which the removal of duplicates
  // needs.
  std::ranges::sort(ids, {}, [](int id) { return AltGetObj(kKindConnection, id); });
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  // The index is never pruned: an id that has moved from net 3 to net 5 is still listed under 3,
  // and falls out here.
  std::erase_if(ids, [&](int id) {
    return EditedConnections::stateOf(id) == EditedConnections::kDeleted ||
           !belongs(EditedConnections::get(id));
  });
  for (const int id : stored)
    if (!AltGetObj(kKindConnection, id)) ids.push_back(id);
  return ids;
}

}  // namespace

std::vector<Pin> pinsOfNet(int net) {
  std::set<Pin> pins;
  for (const int id : latestConnectionsOfNet(net))
    eachEnd(latestConn(id), [&](Pin end) { pins.insert(end); });
  return {pins.begin(), pins.end()};
}

// The pin must be at one of the two ends; if it is at neither, the connection is reversed all the
// same.
void turnTowards(DbConn& connection, Pin pin) {
  if (toPin(connection) != pin) ConnReverse(&connection);
}

// A corner's layer is that of the segment leaving it, so 0 on the first corner makes the first
// segment unrouted. With no room for another corner, the existing first segment gives up its track
// instead.
void loosenFromEnd(DbConn& connection) {
  if (connection.cornerCount < kMostCornersByInsertion) {
    ConnCrnAdd(&connection, 0, 1);
    connection.corner[0].via = 0;
  }
  connection.corner[0].layer = 0;
}

void loosenToEnd(DbConn& connection) {
  ConnReverse(&connection);
  loosenFromEnd(connection);
  ConnReverse(&connection);
}

void bringIntoEdit(int connection) {
  if (AltGetObj(kKindConnection, connection)) return;
  const int listed = Ui && Ui->kind == kRouteWindow ? UrObjFindConn(connection) : 0;
  AltPut(kKindConnection, connection, listed, ConnGetPtr(connection));
}

EditedConnections::EditedConnections() : nextId_(newRecordId(kKindConnection)) {
  for (const AltView& entry : editEntries(kKindConnection)) enter(entry.id);
}

void EditedConnections::enter(int id) {
  const DbConn& connection = get(id);
  byComponent_[connection.fromComp].push_back(id);
  byComponent_[connection.toComp].push_back(id);
  byNet_[connection.net].push_back(id);
}

// A connection without an entry has no flags and counts as live. kAltRejoined means cut off only
// together with kAltDeleted, and then only while an end is free.
EditedConnections::State EditedConnections::stateOf(int id) {
  const int entry = AltGetObj(kKindConnection, id);
  const int flags = entry != 0 ? AltLoadPtr(entry)->view.flags : 0;
  if (!(flags & kAltDeleted)) return kLive;
  return (flags & kAltRejoined) && hasFreeEnd(get(id)) ? kCutOff : kDeleted;
}

const DbConn& EditedConnections::get(int id) { return latestConn(id); }

std::vector<int> EditedConnections::at(int component) const {
  std::vector<int> stored;
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id))
    stored.push_back(id);
  return merged(byComponent_, component, stored, [&](const DbConn& connection) {
    return connection.fromComp == component || connection.toComp == component;
  });
}

std::vector<int> EditedConnections::at(Pin pin) const {
  std::vector<int> ids = at(pin.component);
  std::erase_if(ids, [&](int id) { return fromPin(get(id)) != pin && toPin(get(id)) != pin; });
  return ids;
}

std::vector<int> EditedConnections::of(int net) const {
  std::vector<int> stored;
  // A net that is not a valid stored one has no chain to walk; its connections come from the index
  // alone.
  if (KindIdValid(kKindNet, net)) stored = connectionsOfNet(net);
  return merged(byNet_, net, stored, [&](const DbConn& one) { return one.net == net; });
}

int EditedConnections::netAt(Pin pin) const {
  int net = 0;
  for (const int id : at(pin)) {
    if (net != 0 && net != get(id).net) return kSeveralNets;
    net = get(id).net;
  }
  return net;
}

// Live sets kAltRejoined, deleted sets kAltDeleted, and cut off sets both. The entry's other flags
// are kept.
void EditedConnections::put(int id, const DbConn& connection, State state) {
  bringIntoEdit(id);
  AltView view = AltLoadPtr(AltGetObj(kKindConnection, id))->view;
  view.flags &= ~(int{kAltDeleted} | kAltRejoined);
  if (state != kLive) view.flags |= kAltDeleted;
  if (state != kDeleted) view.flags |= kAltRejoined;
  AltStore(&view, &connection);
  // Entered again because its ends or net may have changed; merged removes the repeats.
  enter(id);
}

void EditedConnections::add(const DbConn& connection) {
  while (AltGetObj(kKindConnection, nextId_)) ++nextId_;
  if (nextId_ > kMaxConnections) refuse(0, kNoRoomForConnections);
  putInEdit(kKindConnection, nextId_, &connection, int{kAltCreated} | kAltRejoined);
  // The entry must exist by now, because enter reads the record back by its id.
  enter(nextId_++);
}

}  // namespace edits
