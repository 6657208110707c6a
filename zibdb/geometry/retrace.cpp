// Rebuilding the connections of a net, in the tables or in the open edit.
//
// Nothing is changed before the whole net has been traced and all its copper found in the new
// connections. Those that come out as they were keep their records and ids.
#include <algorithm>
#include <map>

#include "zibdb/board_tables.h"
#include "zibdb/core/edit_level.h"
#include "zibdb/core/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connection_store.h"
#include "zibdb/geometry/corners.h"
#include "zibdb/overlay.h"

namespace {

// -------------------------------------------------------------------------- what stays the same

/// What a connection is, from whichever end it is read.
using Form = std::vector<int>;

Form formOf(Pin from, Pin to, const DbCrn* corner, int corners) {
  constexpr int kShape = kCornerArc | kCornerArcCentre | kCornerFreeVia;
  Form ahead{from.component, from.pad}, back{to.component, to.pad};
  for (int i = 0; i < corners; ++i) {
    const DbCrn &here = corner[i], &there = corner[corners - 1 - i];
    ahead.insert(ahead.end(), {here.x, here.y, here.via, here.flags & kShape});
    back.insert(back.end(), {there.x, there.y, there.via, turnedRound(there.flags) & kShape});
    if (i == corners - 1) break;
    const DbCrn& before = corner[corners - 2 - i];
    ahead.insert(ahead.end(), {here.layer, here.width});
    back.insert(back.end(), {before.layer, before.width});
  }
  ahead.insert(ahead.end(), {to.component, to.pad});
  back.insert(back.end(), {from.component, from.pad});
  return std::min(ahead, back);
}

struct Changes {
  std::vector<int> unchanged, gone;  ///< ids
  std::vector<const Route*> made;
};

Changes compare(const std::vector<OldConnection>& old, const NetTrace& trace) {
  Changes changes;
  std::multimap<Form, int> ids;
  for (size_t i = 0; i < old.size(); ++i) {
    if (trace.stays[i]) continue;
    const DbConn& record = *old[i].record;
    ids.emplace(formOf({record.fromComp, record.fromPin}, {record.toComp, record.toPin},
                       record.corner, record.cornerCount),
                old[i].id);
  }
  for (const Route& route : trace.routes) {
    const auto same =
        ids.find(formOf(route.from, route.to, route.corners.data(), int(route.corners.size())));
    if (same == ids.end()) {
      changes.made.push_back(&route);
    } else {
      changes.unchanged.push_back(same->second);
      ids.erase(same);
    }
  }
  for (const auto& [form, id] : ids) changes.gone.push_back(id);
  return changes;
}

/// False when the tables cannot take what would replace the old connections.
bool hasRoom(const NetTrace& trace, const Changes& changes, const ConnectionStore& store) {
  const size_t obstacles = trace.copper.tracks.size() + trace.copper.vias.size();
  if (trace.isLoose()) return int64_t(obstacles) <= store.roomForObstacles();
  return int64_t(changes.made.size()) <= store.roomForConnections() + int64_t(changes.gone.size());
}

}  // namespace

int replaceConnections(const std::vector<OldConnection>& old, const NetTrace& trace,
                       ConnectionStore& store) {
  if (!trace.complete) return kNotReplaced;
  const Changes changes = compare(old, trace);
  if (!hasRoom(trace, changes, store)) return kNotReplaced;

  TraceWriter writer(trace, store);
  for (const int id : changes.unchanged) writer.markThroughPlane(store.at(id));
  // New records take the places of the old ones: those of other nets then need not move.
  const bool isFull = int(changes.made.size()) > store.roomForConnections();
  if (isFull) store.remove(changes.gone);
  for (const Route* route : changes.made) writer.add(*route);
  if (trace.isLoose()) writer.addObstacles();
  if (!isFull) store.remove(changes.gone);
  return trace.freesVias() ? store.freeVias(trace.copper.netId) : 0;
}

std::vector<OldConnection> storedConnections(int net) {
  std::vector<OldConnection> connections;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    connections.push_back({id, ConnGetPtr(id)});
  }
  return connections;
}

std::vector<const DbConn*> recordsOf(const std::vector<OldConnection>& connections) {
  std::vector<const DbConn*> records;
  for (const OldConnection& connection : connections) records.push_back(connection.record);
  return records;
}

namespace {

/// Traces the connections that `collect` gives. Free vias that come of it are pins of the net:
/// it is then traced with them.
template <class Store, class Collect>
void retrace(int net, Collect&& collect) {
  for (int freed = 1; freed > 0;) {
    const std::vector<OldConnection> old = collect();
    if (old.empty()) return;
    for (const auto& [id, record] : old) writeTrace("Original", id, *record);
    Store store;
    freed = replaceConnections(old, traceNet(net, recordsOf(old), ViaCheck::kOn), store);
  }
}

bool hasCornerIn(const DbConn& connection, int xMin, int yMin, int xMax, int yMax) {
  const DbCrn* corner = connection.corner;
  return std::any_of(corner, corner + connection.cornerCount, [&](const DbCrn& c) {
    return c.x >= xMin && c.x <= xMax && c.y >= yMin && c.y <= yMax;
  });
}

}  // namespace

void TraceNetReconn(int net) {
  retrace<TableStore>(net, [net] { return storedConnections(net); });
}

void TraceNetReconnWin(int net, int xMin, int yMin, int xMax, int yMax) {
  retrace<TableStore>(net, [=] {
    std::vector<OldConnection> connections = storedConnections(net);
    std::erase_if(connections, [=](const OldConnection& connection) {
      return !hasCornerIn(*connection.record, xMin, yMin, xMax, yMax);
    });
    return connections;
  });
}

int ReconnAltNet(int net) {
  retrace<EditStore>(net, [net] {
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
