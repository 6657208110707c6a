/*
 * Keeps the nets and sees to it that what is derived from their attributes holds after each
 * NetPut. NetPut recomputes the derived flags and widths, stores the record and passes changed
 * flags on to the net's connections. Sorting and deleting change ids, so both renumber the
 * references to nets, and ids held by a caller are out of date afterwards.
 */
#include "zibdb/core/tables/net_table.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/left_to_planes.h"

namespace {

using Nets = RecordTable<DbNet>;

Nets& nets(int place = __builtin_LINE()) { return requireDb(5233201, place).nets->records; }

// Cleared and set anew on each NetPut, so what a caller puts in these bits has no effect.
constexpr int kDerivedFlags =
    kNetNoReconnection | kNetViaList | kNetLayerWidths | kNetPlaneLayers | kNetLayerSpacings;

// The minor number is a layer or a via padstack, counted from 1 to lastMinor.
bool hasAttribute(int key, int net, int lastMinor) {
  DbAttr attribute;
  for (int minor = 1; minor <= lastMinor; ++minor) {
    if (AttrGet(key, kKindNet, net, minor, &attribute)) return true;
  }
  return false;
}

/// Widens the net's widths to those it has on single layers; false when it has none.
bool takeLayerWidths(int id, DbNet& net) {
  bool any = false;
  for (int layer = 1; layer <= activeDb->header.layerCount; ++layer) {
    DbAttr width;
    if (!AttrGet(kAttrNetWidth, kKindNet, id, layer, &width)) continue;
    any = true;
    // The range only grows: a net of 8 to 12 with layer widths 6 and 10 becomes 6 to 12.
    net.minWidth = std::min(net.minWidth, width.value);
    net.maxWidth = std::max(net.maxWidth, width.value);
  }
  return any;
}

/// What follows from the net's attributes and its kind of reconnection.
void deriveSettings(int id, DbNet& net) {
  const dbView& header = activeDb->header;
  // Starting without the derived flags lets a flag go when its attribute has been deleted.
  int flags = net.flags & ~kDerivedFlags;
  if (net.reconnection & (kReconnectNone | kReconnectEcl)) flags |= kNetNoReconnection;
  if (hasAttribute(kAttrNetVia, id, header.viaPadstackCount)) flags |= kNetViaList;
  if (hasAttribute(kAttrNetPlane, id, header.layerCount)) flags |= kNetPlaneLayers;
  // A net left to planes can be selected only while it has no plane layers. For other nets the
  // flag stays as given.
  if (flags & kNetLeftToPlanes) {
    flags = flags & kNetPlaneLayers ? flags | kNetNotSelectable : flags & ~kNetNotSelectable;
  }
  if (takeLayerWidths(id, net)) flags |= kNetLayerWidths;
  if (hasAttribute(kAttrNetSpacing, id, header.layerCount)) flags |= kNetLayerSpacings;
  net.flags = int16_t(flags);
  // Comes after the layer widths have widened the range: with a minimum of 6, a width of 5 becomes
  // 6. The minimum is applied last and wins over the maximum.
  net.connWidth = std::max(std::min(net.connWidth, net.maxWidth), net.minWidth);
}

}  // namespace

void NetInit() { nets().clear(); }
void NetClose() { nets().clear(); }

int NetCreate() {
  Nets& table = nets();
  if (table.count() >= kMaxNets) ComErrInt(5233456, table.count());
  const int id = table.append();
  DbNet net;
  DbDefault(kKindNet, &net, id);
  table.store(id, net);
  return id;
}

// Points into the table: changes made through it skip the derivation in NetPut.
DbNet* NetGetPtr(int id) {
  Nets& table = nets();
  if (!table.has(id)) ComErrInt(5233047, id);
  return table.at(id);
}

void NetGet(int id, DbNet* out) {
  Nets& table = nets();
  if (!table.has(id)) ComErrInt(5233040, id);
  *out = *table.at(id);
}

void NetPut(int id, DbNet* record) {
  Nets& table = nets();
  if (!table.has(id)) ComErrInt(5233050, id);
  if (record->uid == 0) record->uid = DbCreateUID();
  // Both values are noted before deriveSettings changes the record and store replaces the old one.
  // Connections are told if the result differs from either.
  const int given = record->flags;
  const int before = table.at(id)->flags;
  deriveSettings(id, *record);
  table.store(id, *record);
  if (record->flags != given || record->flags != before) ConnNetFlagsUpdate(id, record);
}

int NetFind(const char* name) { return nets().find(Key::kName, NameFind(name)); }
int NetFindUID(int uid) { return nets().find(Key::kUid, uid); }

int NetSort(int id) {
  // No map means that the order was right already and the id still holds.
  const std::optional<IdMap> map = nets().sortByName();
  if (!map) return id;
  renumberReferences(kKindNet, *map);
  return map->live(id);
}

void deleteNets(const std::vector<int>& ids) {
  Nets& table = nets();
  // Indexed by id, hence one more than the count. The ids must exist; NetDelete checks its own,
  // this function does not.
  std::vector<bool> dies(table.count() + 1);
  for (const int id : ids) dies[id] = true;
  ConnectionTable& connections = *activeDb->connections;
  // The connections are sorted into two lists first, as taking them out of byNet during the walk
  // would break the chain being followed.
  std::vector<int> orphans, moving;
  for (const int net : ids) {
    for (int id = connections.byNet.first(net); id != 0; id = connections.byNet.next(id)) {
      // What counts is the net that the current edit gives the connection. With 5 nets, a new net
      // 6 lies outside dies and so survives: its connection moves instead of being deleted.
      const int next = latest(kKindConnection, id, connections.records.at(id))->net;
      (next < int(dies.size()) && dies[next] ? orphans : moving).push_back(id);
    }
  }
  for (const int id : moving) {  // until the edit stores them with their new nets
    connections.byNet.remove(id);
    connections.records.at(id)->net = 0;
  }
  if (DebugMode) OutFormat("NetDelete: Deleting %d conns", int(orphans.size()));
  deleteConnections(orphans);
  // The nets above a deleted one move down to close the gap, so references need the returned map.
  renumberReferences(kKindNet, table.remove(ids, Gap::kCloseUp));
}

void NetDelete(int id) {
  if (!nets().has(id)) ComErrInt(5233030, id);
  deleteNets({id});
}
