/*
 * Puts connections and obstacles either straight into the board tables or, as created and deleted
 * entries, into the open edit, behind one interface. The table store gets each id from a create
 * call. The edit store takes its two first ids when it is constructed and counts them up itself
 * with each add, so the room it reports shrinks as it is used. Both share the conversion of marked
 * vias, but differ in when they allow it.
 */
#include "zibdb/geometry/connections/connection_store.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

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

// AltPut makes the entry and gives its index. The entry is then read back, gets the created flag
// on top of those it has, and is stored again.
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

// With the next id at 32498 there is room for two, 32498 and 32499.
int EditStore::roomForConnections() const { return kHighestNewId - nextConnection_; }
int EditStore::roomForObstacles() const { return kHighestNewId - nextObstacle_; }

DbConn* EditStore::at(int id) const { return static_cast<DbConn*>(AltGetPtr(kKindConnection, id)); }

DbConn* EditStore::add(int* id, DbConn* connection) {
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
    // The record stays in the edit, and the entry is stored again with two more flags.
    view.flags |= kAltDeleted | kAltFreeViaDeleted;
    AltStore(&view, connection.get());
  }
}

// Unlike the tables' version this converts at once, even while an edit is open.
int EditStore::freeVias(int net) { return convertMarkedVias(net); }
