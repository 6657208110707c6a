/*
 * Stores traced connections and obstacles through one interface, either in the tables themselves
 * or as entries of the open edit. A TraceWriter builds each record from a Route in scratch memory,
 * hands it to the store it was given, and then marks the stored copy when its pads also meet
 * through a plane. That is why both stores return a pointer to the record they keep and not to the
 * one passed in. In an edit, removal only flags entries, and new ids come from counters in the
 * store.
 */
#include "zibdb/geometry/connection_store.h"

#include <cstdio>
#include <cstring>

#include "zibdb/board_tables.h"
#include "zibdb/core/connection_table.h"
#include "zibdb/core/edit_level.h"
#include "zibdb/core/scratch.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"

namespace {

int convertMarkedVias(int net) { return FrViaConvertNetConnToFree(net, kFreeVia, kCornerFreeVia); }

}  // namespace

// ----------------------------------------------------------------------------------- the tables

int TableStore::roomForConnections() const {
  return kMaxConnections - activeDb->header.connectionCount;
}
int TableStore::roomForObstacles() const { return kMaxObstacles - activeDb->header.obstacleCount; }

DbConn* TableStore::at(int id) const { return ConnGetPtr(id); }

DbConn* TableStore::add(int* id, DbConn* connection) {
  *id = ConnCreate();
  ConnPutChecked(*id, connection);
  return ConnGetPtr(*id);
}

void TableStore::add(DbObs* obstacle) { ObsPut(ObsCreate(), obstacle); }

void TableStore::remove(const std::vector<int>& ids) { deleteConnections(ids); }

int TableStore::freeVias(int net) {
  // An open edit would take the free vias, and the tables would not have them. The marks wait.
  return AltGetDepth() > 0 ? 0 : convertMarkedVias(net);
}

// --------------------------------------------------------------------------------- the open edit

namespace {

/// Ids above this one may belong to what the edit has lost.
constexpr int kHighestNewId = 32500;

// Puts the record first, then reads back its entry to add kAltCreated to whatever flags it already
// has. The index returned lets the caller reach the stored record.
int putNew(int kind, int id, const void* record) {
  AltView view;
  GetAltView(AltPut(kind, id, 0, record), &view);
  view.flags |= kAltCreated;
  AltStore(&view, record);
  return view.index;
}

}  // namespace

EditStore::EditStore()
    : nextConnection_(newRecordId(kKindConnection)), nextObstacle_(newRecordId(kKindObstacle)) {}

// Counts ids, not places in a table: with 32000 next, 500 are left, the last being 32499. Beyond
// the limit the result is negative, which signed comparisons take as no room.
int EditStore::roomForConnections() const { return kHighestNewId - nextConnection_; }
int EditStore::roomForObstacles() const { return kHighestNewId - nextObstacle_; }

DbConn* EditStore::at(int id) const { return static_cast<DbConn*>(AltGetPtr(kKindConnection, id)); }

DbConn* EditStore::add(int* id, DbConn* connection) {
  // The extents must be in the record before it is copied into the edit.
  ConnCalcMinMax(connection);
  *id = nextConnection_++;
  return static_cast<DbConn*>(AltLoadPtr(putNew(kKindConnection, *id, connection))->record);
}

void EditStore::add(DbObs* obstacle) { putNew(kKindObstacle, nextObstacle_++, obstacle); }

void EditStore::remove(const std::vector<int>& ids) {
  const ScratchConn connection;
  for (const int id : ids) {
    AltView view;
    AltLoad(AltGetObj(kKindConnection, id), &view, connection.get());
    // The record itself is stored back as it was; only the flags of its entry tell that it is
    // gone.
    view.flags |= kAltDeleted | kAltFreeViaDeleted;
    AltStore(&view, connection.get());
  }
}

int EditStore::freeVias(int net) { return convertMarkedVias(net); }

// ----------------------------------------------------------------------------------- new records

namespace {

// Null until registered, and a later registration replaces the earlier one.
void (*subnetCallback)(DbConn* connection);

}  // namespace

void RegisterSubnetRestorationCallback(void (*callback)(DbConn* connection)) {
  subnetCallback = callback;
}

TraceWriter::TraceWriter(const NetTrace& trace, ConnectionStore& store)
    : trace_(trace), store_(store), planes_(int(trace.copper.pads.size())) {
  // Pads joined in pairs end up in one group: planes from pad 0 to 1 and from 1 to 2 also connect
  // 0 with 2.
  for (const auto& [from, to] : trace.copper.planes) {
    planes_.join(trace.copper.padOf(from), trace.copper.padOf(to));
  }
}

void TraceWriter::markThroughPlane(DbConn* stored) {
  const NetCopper& copper = trace_.copper;
  const int from = copper.padOf({stored->fromComp, stored->fromPin});
  const int to = copper.padOf({stored->toComp, stored->toPin});
  // A negative index is a pin that the traced copper does not have. A connection from a pad to
  // itself is not marked either. The flag is only set here, never cleared.
  if (from >= 0 && to >= 0 && from != to && planes_.groupOf(from) == planes_.groupOf(to)) {
    stored->flags |= kConnThroughPlane;
  }
  if (subnetCallback) subnetCallback(stored);
}

void TraceWriter::add(const Route& route) {
  const ScratchConn connection;
  // Clears what precedes the corners, so that flags start at zero for the arc test below; the
  // corners are copied in whole.
  std::memset(connection.get(), 0, connectionSize(0));
  connection->fromComp = route.from.component;
  connection->fromPin = route.from.pad;
  connection->toComp = route.to.component;
  connection->toPin = route.to.pad;
  connection->net = int16_t(trace_.copper.netId);
  connection->cornerCount = int16_t(route.corners.size());
  std::copy(route.corners.begin(), route.corners.end(), connection->corner);
  for (const DbCrn& corner : route.corners) {
    if (corner.flags & kCornerArc) connection->flags |= kConnArc;
  }
  int id;
  DbConn* stored = store_.add(&id, connection.get());
  markThroughPlane(stored);
  writeTrace(trace_.copper.isChained() ? "LinktoCR" : "URtoCR", id, *stored);
}

void TraceWriter::addObstacles() {
  visitObstacles(trace_.copper, [this](DbObs* obstacle) { store_.add(obstacle); });
}
