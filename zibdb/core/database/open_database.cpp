#include "zibdb/core/database/open_database.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <vector>

#include "platform/text.h"
#include "zibdb/backups.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/node_store.h"
#include "zibdb/core/database/unknown_store.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/core/tables/attribute_table.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/dcode_table.h"
#include "zibdb/core/tables/error_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/layer_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/core/tables/note_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/package_table.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/core/tables/pin_map.h"
#include "zibdb/core/tables/report_table.h"
#include "zibdb/core/tables/strategy_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry/connectivity/segment_lists.h"
#include "zibdb/geometry/free_vias/free_via_state.h"

DbBlock* activeDb = nullptr;

namespace {

using Databases = std::vector<std::unique_ptr<DbBlock>>;

constexpr int kMaxPathLength = 512;  ///< of a caller's buffer for the name

Databases databases;  ///< the newest last
bool freeViasNeedReset = false;

/// The newest database that `matches`, or end().
template <class Match>
Databases::iterator newest(Match matches) {
  const auto found = std::find_if(databases.rbegin(), databases.rend(),
                                  [&](const auto& database) { return matches(*database); });
  return found == databases.rend() ? databases.end() : std::prev(found.base());
}

Databases::iterator newestNamed(const char* name) {
  return newest([name](const DbBlock& db) { return platform::sameName(db.name, name); });
}

Databases::iterator withId(int id) {
  return newest([id](const DbBlock& db) { return db.id == id; });
}

void closeDatabase(DbBlock& db) {
  DbBlock* const before = activeDb;
  activeDb = &db;
  DbClose();
  activeDb = before;
}

void deleteDatabase(Databases::iterator database) {
  closeDatabase(**database);
  HeapDeassign((*database)->id);
  if (activeDb == database->get()) activeDb = nullptr;
  databases.erase(database);
}

void activateNewest() { activeDb = databases.empty() ? nullptr : databases.back().get(); }

}  // namespace

DbBlock::DbBlock()
    : names(std::make_unique<NameTable>()),
      unknown(std::make_unique<UnknownStore>()),
      strategies(std::make_unique<StrategyTable>()),
      attributes(std::make_unique<AttributeTable>()),
      layers(std::make_unique<LayerTable>()),
      padstacks(std::make_unique<PadstackTable>()),
      footprints(std::make_unique<FootprintTable>()),
      packages(std::make_unique<PackageTable>()),
      components(std::make_unique<ComponentTable>()),
      nets(std::make_unique<NetTable>()),
      connections(std::make_unique<ConnectionTable>()),
      obstacles(std::make_unique<ObstacleTable>()),
      texts(std::make_unique<TextTable>()),
      notes(std::make_unique<NoteTable>()),
      colorRules(std::make_unique<ColorTable>()),
      reports(std::make_unique<ReportTable>()),
      errors(std::make_unique<ErrorTable>()),
      dcodes(std::make_unique<DcodeTable>()),
      pinMap(std::make_unique<PinMap>()),
      nodes(std::make_unique<NodeStore>()),
      overlay(std::make_unique<Overlay>()),
      freeVias(std::make_unique<FreeViaState>()) {}

DbBlock::~DbBlock() = default;

DbBlock& requireDb(int code, int place) {
  if (!activeDb) ComErrInt(code, place);
  return *activeDb;
}

bool isOpen(const DbBlock* database) {
  return std::any_of(databases.begin(), databases.end(),
                     [&](const auto& open) { return open.get() == database; });
}

void deleteClosedDatabases() {
  for (size_t i = databases.size(); i-- > 0;) {
    const DbBlock& db = *databases[i];
    if (db.closed && &db != activeDb) deleteDatabase(databases.begin() + i);
  }
}

int CreateDatabase(const char* name) {
  auto db = std::make_unique<DbBlock>();
  DbDefault(kKindHeader, &db->header, 0);
  db->id = uint8_t(HeapAssignAny(5200005));
  db->name = name;
  db->createdAt = int32_t(std::time(nullptr));
  activeDb = databases.emplace_back(std::move(db)).get();
  return 1;
}

void DbInit() {
  DbBlock& db = requireDb(5200021, 92);
  if (db.header.loaded) ComErrInt(5200022, 93);
  db.closed = false;
  NameInit();
  AttrInit();
  SfInit();
  PsInit();
  NoteInit();
  LevInit();
  ThruInit();
  PackInit();
  SymInit();
  CompInit();
  NetInit();
  ConnInit();
  ObsInit();
  TextInit();
  DbColorInit();
  DbReportInit();
  DbDcodeInit();
  DbErrorInit();
  PinMapInit();
  *db.unknown = {};
  db.header.loaded = 1;
  db.header.modified = 0;
}

// Also closes what was never or is already closed: every table close can be repeated.
void DbClose() {
  if (!activeDb) return;
  activeDb->header.loaded = 0;
  activeDb->closed = true;
  NameClose();
  NoteClose();
  LevClose();
  ThruClose();
  PackClose();
  SymClose();
  CompClose();
  NetClose();
  ConnClose();
  ObsClose();
  TextClose();
  DbColorClose();
  DbReportClose();
  DbDcodeClose();
  DbErrorClose();
  NodeClose();
  *activeDb->unknown = {};
  activeDb->segments.reset();
  SfClose();
  PsClose();
  AttrClose();
  PinMapClose();
  *activeDb->overlay = {};
  *activeDb->freeVias = {};
}

void DeleteActiveDatabase() {
  if (!activeDb) return;
  deleteDatabase(newest([](const DbBlock& db) { return &db == activeDb; }));
  activateNewest();
}

void DbDestroy() { DeleteActiveDatabase(); }

void DeleteDatabaseName(const char* name) {
  const auto database = newestNamed(name);
  if (database == databases.end()) ComErrVoid(5200007);
  deleteDatabase(database);
  activateNewest();
}

int GetActiveDatabase() { return requireDb(5200303, 197).id; }

// A name too long for the caller's buffer stays away: cut, it would be another file's.
void GetActiveDatabaseName(char* name) {
  const DbBlock& db = requireDb(5200304, 209);
  std::strcpy(name, db.name.size() <= kMaxPathLength ? db.name.c_str() : "");
}

void nameActiveDatabase(const std::string& path) { requireDb(5200304, 209).name = path; }

int GetActiveDatabaseSysTime() { return requireDb(5200305, 220).createdAt; }

void SetActiveDatabase(int id) {
  const auto database = withId(id);
  if (database == databases.end()) ComErrVoid(5200306);
  activeDb = database->get();
}

void activateIfOpen(int id) {
  const auto database = withId(id);
  if (database != databases.end()) activeDb = database->get();
}

void SetActiveDatabaseName(const char* name) {
  const auto database = newestNamed(name);
  if (database == databases.end()) ComErrVoid(5200307);
  activeDb = database->get();
}

int FindDatabaseName(const char* name) {
  const auto database = newestNamed(name);
  return database == databases.end() ? 0 : (*database)->id;
}

int DbVersion(char* text) {
  std::strcpy(text, "Zorva Vantry ");
  GetVersionStr(text + std::strlen(text), 0);
  return kLibraryVersion;
}

int FrViaNeedsReset(int clear) {
  const int needed = freeViasNeedReset;
  if (clear == 1) freeViasNeedReset = false;
  return needed;
}

void FrViaSetNeedsReset() { freeViasNeedReset = true; }
