/*
 * Stores the connections of a database and keeps two lookups in step with the records: byNet
 * chains connections by net, and PinIndex finds them by the component and pin they end at. Both
 * hold plain ids, so code that moves or deletes records has to correct them as well.
 * deleteConnections takes the doomed ids out of both before the records go, then re-enters the
 * connections that moved into the gaps. renumberConnectionEnds cuts the ends at deleted components
 * loose under the old ids first and only then translates the rest.
 */
#include "zibdb/core/tables/connection_table.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/net_table.h"

// -------------------------------------------------------------------------- ends by component

void PinIndex::clear() {
  ends_.clear();
  entered_.clear();
}

void PinIndex::insert(int component, End end) {
  if (component >= int(ends_.size())) ends_.resize(component + 1);
  std::vector<End>& ends = ends_[component];
  const auto place =
      std::upper_bound(ends.begin(), ends.end(), end.connection,
                       [](int id, const End& other) { return id < other.connection; });
  ends.insert(place, end);
}

void PinIndex::add(int connection, const DbConn& record) {
  // Taking out the old entries first lets a call for a known connection serve as an update;
  // without it the list of the former component would keep a stale end.
  remove(connection);
  if (connection >= int(entered_.size())) entered_.resize(connection + 1);
  entered_[connection] = {record.fromComp, record.toComp};
  insert(record.fromComp, {int16_t(connection), record.fromPin});
  insert(record.toComp, {int16_t(connection), record.toPin});
}

void PinIndex::remove(int connection) {
  if (connection >= int(entered_.size())) return;
  // The exchange leaves -1 in both fields, so removing twice does nothing. When both ends lie at
  // one component, the first round erases both entries and the second finds an empty range.
  const Components components = std::exchange(entered_[connection], {});
  for (const int component : {components.from, components.to}) {
    if (component < 0) continue;
    std::vector<End>& ends = ends_[component];
    const auto [first, last] =
        std::equal_range(ends.begin(), ends.end(), End{int16_t(connection), 0},
                         [](const End& a, const End& b) { return a.connection < b.connection; });
    ends.erase(first, last);
  }
}

void PinIndex::renumberComponents(const IdMap& map) {
  std::vector<std::vector<End>> ends(map.newCount + 1);
  for (int old = 0; old < int(ends_.size()); ++old) {
    const int now = map.live(old);
    // Component 0 keeps its list under the same number. A deleted component also maps to 0, and
    // moving its list there would overwrite the net nodes, so it is dropped.
    if (old == 0 || now != 0) ends[now] = std::move(ends_[old]);
  }
  ends_ = std::move(ends);
  for (Components& components : entered_) {
    if (components.from > 0) components.from = int16_t(map.live(components.from));
    if (components.to > 0) components.to = int16_t(map.live(components.to));
  }
}

int PinIndex::at(int component, int pin, int after) const {
  if (component < 0 || component >= int(ends_.size())) return 0;
  for (const End& end : ends_[component]) {
    if (end.pin == pin && end.connection > after) return end.connection;
  }
  return 0;
}

// With connections 3, 5, 5, 9 in the list, 9 gives 5, 5 gives 3 and 3 gives 0: comparing ids steps
// over both ends of connection 5 at once.
int PinIndex::lastBelow(int component, int before) const {
  if (component < 0 || component >= int(ends_.size())) return 0;
  const std::vector<End>& ends = ends_[component];
  const auto place = std::lower_bound(ends.begin(), ends.end(), before,
                                      [](const End& end, int id) { return end.connection < id; });
  return place == ends.begin() ? 0 : (place - 1)->connection;
}

// Returns a copy in descending order, each connection once, so callers may change the index while
// they go through it.
std::vector<int> PinIndex::allOf(int component) const {
  std::vector<int> ids;
  for (int id = lastBelow(component, IdMap::kIds); id != 0; id = lastBelow(component, id)) {
    ids.push_back(id);
  }
  return ids;
}

// --------------------------------------------------------------------------------- the table

namespace {

ConnectionTable& connections(int place = __builtin_LINE()) {
  return *requireDb(5239201, place).connections;
}

DbConn* stored(int id, int error, int place = __builtin_LINE()) {
  const auto& records = connections(place).records;
  if (!records.has(id)) ComErrInt(error, id);
  return records.at(id);
}

void clearTable() {
  ConnectionTable& table = connections();
  table.records.clear();
  table.byNet.clear();
  table.pins.clear();
}

/// Ends at components that `map` has deleted become net nodes.
void cutLoose(DbConn& record, const IdMap& map) {
  if (map.deleted(record.fromComp)) record.fromComp = record.fromPin = 0;
  if (map.deleted(record.toComp)) record.toComp = record.toPin = 0;
}

}  // namespace

void ConnInit() { clearTable(); }
void ConnClose() { clearTable(); }

int ConnCreate() {
  auto& records = connections().records;
  if (records.count() >= kMaxConnections) ComErrInt(5239030, records.count());
  return records.append();
}

DbConn* ConnCpy(DbConn* to, const DbConn* from) {
  // The corner count sets how many bytes are copied, so it is checked first. Bytes of `to` beyond
  // that size keep their old content.
  if (from->cornerCount < 0 || from->cornerCount > kMaxCorners) {
    ComErrInt(5239091, from->cornerCount);
  }
  std::memcpy(to, from, connectionSize(from->cornerCount));
  return to;
}

void ConnGet(int id, DbConn* out) {
  const DbConn* record = stored(id, 5239082);
  if (record) {
    ConnCpy(out, record);
  } else {
    std::memset(out, 0, sizeof *out);
  }
}

DbConn* ConnGetPtr(int id) { return stored(id, 5239083); }
DbConn* ConnSubnetPtr(int id) { return stored(id, 5239083); }

int ConnFind(int component, int pin, int after) {
  return connections().pins.at(component, pin, after);
}

// Ends at component 0 do not count, so two connections that share only a net node have nothing in
// common here.
int ConnCommon(int id, const DbConn* record) {
  const DbConn* own = stored(id, 5239086);
  if (!own) return 0;
  const auto endsAt = [record](int component, int pin) {
    return component != 0 && ((component == record->fromComp && pin == record->fromPin) ||
                              (component == record->toComp && pin == record->toPin));
  };
  return endsAt(own->fromComp, own->fromPin) || endsAt(own->toComp, own->toPin);
}

int ConnCompFirst(int component) { return connections().pins.lastBelow(component, IdMap::kIds); }

// The walk goes downward and only compares `id`, which need not exist any more; count + 1 is
// allowed so that it can go on after deleting the last connection. If connection 5 of 9 is
// deleted, 9 takes its number, and going on below 5 does not meet it again.
int ConnCompNext(int component, int id) {
  const ConnectionTable& table = connections();
  if (id < 1 || id > table.records.count() + 1) ComErrInt(5239078, id);
  return table.pins.lastBelow(component, id);
}

int ConnIsVisible(int id) {
  const ConnectionTable& table = connections();
  if (id < 1 || id > table.records.count() + 1) ComErrInt(5239079, id);
  const DbConn* record = table.records.at(id);
  const dbView& view = activeDb->header;
  return record && record->xMin <= view.viewRight && record->xMax >= view.viewLeft &&
         record->yMin <= view.viewTop && record->yMax >= view.viewBottom &&
         AltGetObj(kKindConnection, id) == 0;
}

void ConnNodeRenumber(int id, int from, int to) {
  DbConn* own = stored(id, 5239295);
  DbConn* record = latest(kKindConnection, id, own);
  if (!record) return;
  if (record->fromComp == 0 && record->fromPin == from) record->fromPin = int16_t(to);
  if (record->toComp == 0 && record->toPin == from) record->toPin = int16_t(to);
  // The index covers stored records only, so a change made to the record of an open edit must not
  // be entered.
  if (record == own) connections().pins.add(id, *own);
}

// ------------------------------------------------------------------------------ nets' chains

int ConnNetFirst(int net) {
  const ConnectionTable& table = connections();
  if (!activeDb->nets->records.has(net)) ComErrInt(5239064, net);
  return table.byNet.first(net);
}

int ConnNetNext(int id) {
  stored(id, 5239076);
  return connections().byNet.next(id);
}

void ConnNetRelink() {
  ConnectionTable& table = connections();
  table.byNet.clear();
  for (int id = 1; id <= table.records.count(); ++id) {
    const DbConn* record = table.records.at(id);
    if (record && record->net > 0) table.byNet.add(id, record->net);
  }
}

// --------------------------------------------------------------------- deleting, renumbering

void deleteConnections(const std::vector<int>& ids) {
  if (ids.empty()) return;
  ConnectionTable& table = connections();
  for (const int id : ids) {
    table.byNet.remove(id);
    table.pins.remove(id);
  }
  const IdMap map = table.records.remove(ids, Gap::kFillWithLast);
  // Only ids above newCount can have moved. Of six connections, deleting 2 and 6 leaves four: 5
  // moves to 2 and is re-entered under that number, while 6 maps to 0 and is skipped.
  for (int id = map.newCount + 1; id <= map.oldCount; ++id) {
    const int now = map.live(id);
    if (now == 0) continue;
    const DbConn* record = table.records.at(now);
    if (!record) continue;
    table.pins.remove(id);
    table.pins.add(now, *record);
    if (table.byNet.lists(id)) {
      table.byNet.remove(id);
      table.byNet.add(now, record->net);
    }
  }
  renumberReferences(kKindConnection, map);
}

void ConnDelete(int id) {
  stored(id, 5239080);
  deleteConnections({id});
}

void ConnDeleteList(const int16_t* list) {
  const int count = list[0];
  if (count < 0 || count > connections().records.count()) ComErrInt(5239223, count);
  // The ids are checked before anything is deleted, and they go in one call because single
  // deletions would renumber connections still waiting in the list.
  for (int i = 1; i <= count; ++i) stored(list[i], 5239080);
  deleteConnections({list + 1, list + 1 + count});
}

void renumberConnectionEnds(const IdMap& map) {
  ConnectionTable& table = connections();
  std::vector<int> loose;
  for (const int component : map.deletedIds()) {
    for (const int id : table.pins.allOf(component)) {
      DbConn* own = table.records.at(id);
      const DbConn* next = latest(kKindConnection, id, own);
      // What the open edit connects elsewhere does not come loose.
      const bool staysLoose = map.deleted(next->fromComp) || map.deleted(next->toComp);
      // `next` can be `own` itself, so staysLoose has to be worked out before this line clears the
      // ends. Both ends are cut at once, so a connection between two deleted components also
      // leaves the second one's list and enters `loose` no more than once.
      cutLoose(*own, map);
      table.pins.add(id, *own);
      if (!staysLoose) continue;
      loose.push_back(id);
      activeDb->header.flags |= kPendingReconnect;
    }
  }
  if (map.moved) {
    table.byNet.clear();
    for (int id = 1; id <= table.records.count(); ++id) {
      DbConn* record = table.records.at(id);
      if (!record) continue;
      record->fromComp = int16_t(map.live(record->fromComp));
      record->toComp = int16_t(map.live(record->toComp));
      if (record->net > 0) table.byNet.add(id, record->net);  // as ConnNetRelink does
    }
    table.pins.renumberComponents(map);
  }
  for (const int id : loose) {
    DbConn* record = table.records.at(id);
    DbNet* net = activeDb->nets->records.at(record->net);
    if (!net) continue;
    net->flags |= kNetLooseEnds;
    connSetFlags(record);
  }
}

bool cutFromLostPins(DbConn& record) {
  const auto cut = [](int16_t& component, int16_t& pin) {
    if (component == 0) return false;
    const DbSym* footprint = activeDb->footprints->records.at(CompGetPtr(component)->footprint);
    if (footprint && pin >= 1 && pin <= footprint->padCount) return false;
    component = pin = 0;
    return true;
  };
  const bool isFromCut = cut(record.fromComp, record.fromPin);
  // The second cut stands left of the ||, so it runs even when the first end was cut.
  return cut(record.toComp, record.toPin) || isFromCut;
}
