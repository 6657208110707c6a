// Rebuilding the connections of a net, in the tables or in the open edit.
#include <algorithm>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connections/connection_replacement.h"
#include "zibdb/geometry/connectivity/trace_writer.h"
#include "zibdb/overlay.h"

namespace {

/// Traces the connections that `collect` gives. Free vias that come of it are pins of the net:
/// it is then traced with them.
template <class Store, class Collect>
void retrace(int net, Collect&& collect) {
  for (int freed = 1; freed > 0;) {
    std::vector<const DbConn*> others;  // of the net, but left alone
    const std::vector<OldConnection> old = collect(others);
    if (old.empty() || (old.size() == 1 && holdsOnePin(*old.front().record))) return;
    for (const auto& [id, record] : old) writeTrace("Original", id, *record);
    Store store;
    freed = replaceConnections(old, traceNet(net, recordsOf(old), ViaCheck::kOn, others), store);
  }
}

bool hasCornerIn(const DbConn& connection, int xMin, int yMin, int xMax, int yMax) {
  return std::ranges::any_of(cornersOf(connection), [&](const DbCrn& c) {
    return c.x >= xMin && c.x <= xMax && c.y >= yMin && c.y <= yMax;
  });
}

}  // namespace

void TraceNetReconn(int net) {
  const Aftermath aftermath;
  retrace<TableStore>(net, [net](auto&) { return storedConnections(net); });
}

void TraceNetReconnWin(int net, int xMin, int yMin, int xMax, int yMax) {
  const Aftermath aftermath;
  retrace<TableStore>(net, [=](std::vector<const DbConn*>& others) {
    std::vector<OldConnection> connections = storedConnections(net);
    std::erase_if(connections, [&](const OldConnection& connection) {
      const bool isOutside = !hasCornerIn(*connection.record, xMin, yMin, xMax, yMax);
      if (isOutside) others.push_back(connection.record);
      return isOutside;
    });
    return connections;
  });
}

int ReconnAltNet(int net) {
  retrace<EditStore>(net, [net](auto&) {
    std::vector<OldConnection> connections;
    for (const AltView& view : editEntries(kKindConnection)) {
      const auto* record = static_cast<const DbConn*>(AltLoadPtr(view.index)->record);
      if (record->net != net || (view.flags & kAltDeleted)) continue;
      connections.push_back({view.id, record});
    }
    return connections;
  });
  return 1;
}
