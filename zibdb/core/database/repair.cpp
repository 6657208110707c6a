// What edits leave for later: derived data that is stale, old settings, unused records.
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/save_history.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"
#include "zibdb/overlay.h"
#include "zibdb/repair_opened.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

template <auto Step>
void runPending(DbBlock& db, int flag) {
  if (!(db.header.flags & flag)) return;
  db.extentsTrusted = 0;
  Step();
  // Cleared only once the step has returned; one that does not get that far stays pending.
  db.header.flags &= ~flag;
}

/// `inches` in base units, rounded.
int32_t baseUnits(const dbView& header, double inches) {
  // 12.7 becomes 13.1999 and so 13, while exactly 12.5 becomes 12.9999 and so 12.
  return truncated(inches / header.baseUnitInches + 0.4999);
}

bool inRange(int size, double maxUnits) { return size > 0 && size <= truncated(maxUnits); }

// Symbol sizes up to one inch and line widths up to half an inch stay. Anything else, 0 and
// negative values included, gets the default of 0.1 or 0.01 inch.
void repairDrillChart(dbView& header) {
  const double inch = 1 / header.baseUnitInches;
  if (!inRange(header.drillSymbolSize, inch)) header.drillSymbolSize = baseUnits(header, 0.1);
  if (!inRange(header.drillSymbolLineWidth, inch / 2)) {
    header.drillSymbolLineWidth = baseUnits(header, 0.01);
  }
}

// Only 0 counts as not set here; there is no check of the range as for the drill chart.
void repairThermals(dbView& header) {
  const auto repair = [&](int32_t size, double inches) {
    return size != 0 ? size : baseUnits(header, inches);
  };
  header.thermalGapA = repair(header.thermalGapA, 0.020);
  header.thermalGapB = repair(header.thermalGapB, 0.012);
  header.thermalSpoke = repair(header.thermalSpoke, 0.010);
  header.largeThermalGapA = repair(header.largeThermalGapA, 0.050);
  header.largeThermalGapB = repair(header.largeThermalGapB, 0.015);
  header.largeThermalSpoke = repair(header.largeThermalSpoke, 0.020);
}

/// Old boards know no net colours: 0 means black there, the default here.
void upgradeNets(dbView& header) {
  // The mark makes this happen once per board, so a net that is given colour 0 later keeps it.
  if (header.marks & kMarkNetDefaults) return;
  for (int id = 1; id <= header.netCount; ++id) {
    DbNet net;
    NetGet(id, &net);
    // Only the low 16 bits are tested and filled; the bits above them keep their values.
    if ((net.color & 0xFFFF) != 0) continue;
    net.color |= 0xFFFF;
    NetPut(id, &net);
  }
  header.marks |= kMarkNetDefaults;
}

void repairLostPins(dbView& header) {
  const Aftermath aftermath;
  const ScratchConn connection;
  for (int id = 1; id <= header.connectionCount; ++id) {
    ConnGet(id, connection.get());
    if (!cutFromLostPins(*connection)) continue;
    ConnPut(id, connection.get());
    // Has the reconnect step run later in the same DbRepair, so this must come before it.
    header.flags |= kPendingReconnect;
  }
}

}  // namespace

void DbRepair() {
  DbBlock& db = requireDb(5200127, 767);
  if (!db.header.loaded) ComErrInt(5200016, 770);
  // The pending flags stay set, so a later call does the work.
  if (AltGetDepth() > 0 || isSweepRunning()) return;

  // The steps store records, which marks the board as modified. The value from before is kept so
  // that repairs alone do not make an unchanged board look changed.
  const int16_t modified = db.header.modified;
  const Aftermath completing(Aftermath::kStays);  // the steps on copper join the last edit
  runPending<CompCreateOutlines>(db, kPendingOutlines);
  runPending<CompCreateNames>(db, kPendingNames);
  repairLostPins(db.header);
  followViaSizes();
  runPending<ConnRepair>(db, kPendingConnections);
  runPending<NetSegRepair>(db, kPendingNetSegments);
  runPending<LevJumperRepair>(db, kPendingJumpers);
  if (!(db.header.marks & kMarkLibrary)) FrViaSetupDatabase();
  DbShift();
  // Stands behind the other pending steps because repairLostPins may have set its flag just now.
  runPending<TraceAllReconn>(db, kPendingReconnect);
  repairDrillChart(db.header);
  upgradeNets(db.header);
  repairThermals(db.header);
  if (modified == 0) db.header.modified = 0;
  if (db.saves.isConverted) noteSave();
}

void repairOpenedBoard() {
  noteSave();  // what another program has changed is a change
  // Set whatever the board's own flags say, so that ConnRepair runs on each board opened this way.
  requireDb(5200127, 110).header.flags |= kPendingConnections;
  DbRepair();
  noteRepair();
}

// Removing records of one kind can leave those they referred to without a user, so the order of
// the three calls matters.
void DbRemoveUnused() {
  NetRemoveUnused();
  SymRemoveUnused();
  ThruRemoveUnused();
}
