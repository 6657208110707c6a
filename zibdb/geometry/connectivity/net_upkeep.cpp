// What is done for every net of a board: connecting its copper anew, removing it when it is unused.
#include <cstring>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/unused.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/geometry.h"

namespace {

constexpr const char* kNetThatStays = "DEFAULT";

/// By id; what the open edit has on another net counts for both.
template <class Record>
void markNets(int kind, const RecordTable<Record>& records, std::vector<bool>& used) {
  const auto mark = [&](const Record* record) {
    if (record && record->net > 0 && record->net < int(used.size())) used[record->net] = true;
  };
  for (int id = 1; id <= records.count(); ++id) mark(records.at(id));
  void* record = nullptr;
  for (int first = 1; AltWalkKind(kind, &record, first); first = 0) {
    mark(static_cast<const Record*>(record));
  }
}

/// The extents of components follow from their footprints, which may have changed.
void storeComponentsAgain() {
  for (int id = 1; id <= activeDb->header.componentCount; ++id) {
    DbComp component;
    CompGet(id, &component);
    CompPut(id, &component);
  }
}

}  // namespace

void TraceAllReconn() {
  const Aftermath aftermath;
  requireDb(5233261, 41);
  storeComponentsAgain();
  DbCalcMinMax();
  for (int id = activeDb->header.netCount; id > 0; --id) {
    DbNet net;
    NetGet(id, &net);
    net.flags &= ~kNetLooseEnds;
    NetPut(id, &net);
    if (!(net.reconnection & kReconnectNone)) TraceNetReconn(id);
  }
}

int NetRemoveUnused() {
  DbBlock& db = requireDb(5233262, 54);
  std::vector<bool> used(db.header.netCount + 1);
  markNets(kKindConnection, db.connections->records, used);
  markNets(kKindObstacle, db.obstacles->records, used);
  return removeUnused(kKindNet, "Removed unused net: ", db.nets->records, [&](int id) {
    return !used[id] && std::strcmp(NameStr(db.nets->records.at(id)->name), kNetThatStays) != 0;
  });
}
