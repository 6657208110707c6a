/*
 * Fills a database from a board file, record by record, and brings older contents up to the
 * current version. A load into a new database creates it, lets openTables set up the tables from
 * the header, and passes each further record to the store function of its kind. When the last one
 * is in, loose references are dropped, and most loads then repair the board and compute its
 * extents. Faults travel as BadFile up to the public calls, which turn them into a log entry and
 * the result 0. Until the version is marked as current, the active header has that of the file;
 * the BoardFile keeps it for good.
 */
#include "zibdb/core/files/board_load.h"

#include <cstring>

#include "messages/library.h"
#include "platform/files.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/config.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/tables/strategy_table.h"
#include "zibdb/database.h"
#include "zibdb/database_visit.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/file_fault.h"
#include "zibdb/files.h"
#include "zibdb/geometry.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"
#include "zibdb/tools.h"

namespace {

constexpr int kOldTextsRevision = 48;  ///< components did not have texts of their own yet

// Version 8.5 is before 9.1, but 9.1 itself is not.
bool isBefore(const dbView& header, int major, int minor) {
  return header.versionMajor < major ||
         (header.versionMajor == major && header.versionMinor < minor);
}

/// Files of the 7.0 form may have their six pour sizes one place too far back.
void settleSizes(dbView& header, bool old) {
  char* sizes = reinterpret_cast<char*>(&header) + offsetof(dbView, thermalGapA);
  constexpr int length = offsetof(dbView, pendingScale) - offsetof(dbView, thermalGapA);
  // The ranges overlap, hence memmove. The block moves one int32 forward, and its last place takes
  // what stood in pendingScale, which is why that is cleared only afterwards.
  if (old && header.pendingScale != 0) std::memmove(sizes, sizes + sizeof(int32_t), length);
  header.pendingScale = 0;
}

void emptyCounts(dbView& header) {
  // The counts in the file tell what is still to come. Each record stored later raises its count
  // again, so starting from the file's numbers would count everything twice.
  header.noteCount = header.footprintCount = header.componentCount = header.netCount = 0;
  header.connectionCount = header.obstacleCount = header.textCount = header.packageCount = 0;
  header.colorRuleCount = header.reportCount = header.errorCount = header.dcodeCount = 0;
  // Via padstacks keep their places, since storePadstack puts them by position and creates only
  // those after them.
  header.padstackCount = header.viaPadstackCount;
  header.freeViaComponentCount = 0;
}

}  // namespace

int refuse(const char* path, const BadFile& fault) {
  const std::string reason = LangStr(fault.reason);
  LogStr(messageText(texts::file_faults::kCannotLoad, path, reason).c_str());
  noteFileFault(path, reason);
  // The 0 is what the loading calls return for a failure, so they can pass it straight on.
  return 0;
}

void openTables(BoardFile& file) {
  dbView header = file.record<dbView>();
  if (isBefore(header, 9, 1)) FrViaSetNeedsReset();
  // This is an empty rectangle turned inside out, which the first point added to it will replace.
  header.xMin = header.yMin = kNoCoordinate;
  header.xMax = header.yMax = -kNoCoordinate;
  settleSizes(header, file.isOld());
  header.marks &= ~(kMarkScaledUp | kMarkScaledDown | kMarkFreeViaNetsValid);
  if (header.displayUnit == 0 || header.displayUnit == 6)
    header.displayUnit = header.flags & kBoardMetric ? 4 : 1;
  // The marker is read before it is cleared: it decides below whether the stored extents are
  // trusted while records come in.
  const bool wholeSave = header.fullSaveMarker == kFullSaveMarker;
  header.fullSaveMarker = 0;
  header.loaded = 0;
  emptyCounts(header);
  // The check works on a copy, so that whatever it fills in stays out of the header put below.
  if (dbView checked = header; completeHeader(checked, activeDb->header))
    throw BadFile{texts::file_faults::kDamagedHeader};
  DbPut(&header);
  DbInit();
  // The header is fetched again after DbInit, then gets its name numbers and is put a second time
  // with them.
  DbGet(&header);
  file.createNames(&header);
  DbPut(&header);
  activeDb->extentsTrusted = wholeSave;
}

void markAsCurrent() {
  activeDb->header.versionMajor = 9;
  activeDb->header.versionMinor = 1;
  activeDb->header.modified = 0;
}

/// Whether free vias or test points can stand on a footprint.
static bool fitsFreeVias(const DbSym& footprint, int viaPadstacks) {
  // Via padstacks come first in the table, so a number up to their count is one of them: with 3 of
  // them, padstack 3 fits and 4 does not. Pads count from 1.
  return footprint.padCount == 1 && footprint.pad[1].padstack <= viaPadstacks;
}

void completeFootprint(BoardFile& file) {
  auto& footprint = file.record<DbSym>();
  file.createNames(&footprint);
  for (int i = 1; i <= footprint.padCount; i++)
    if (footprint.pad[i].pinName == 0) footprint.pad[i].pinName = kNumberName + i;
  const dbView& version = file.header();
  // The flag is taken as it stands only from version 8 on. The 7.0 form loses it always, other
  // files before 8 only where the footprint does not fit.
  if (file.isOld() ||
      (version.versionMajor < 8 && !fitsFreeVias(footprint, version.viaPadstackCount)))
    footprint.flags &= uint8_t(~kFootprintFreeViaOrTestPoint);
}

void completePackage(BoardFile& file) {
  auto& package = file.record<DbPack>();
  file.createNames(&package);
  for (int i = 1; i <= package.pinCount; i++)
    if (package.pin[i].pinName == 0) package.pin[i].pinName = kNumberName + i;
}

void completeComponent(BoardFile& file) {
  auto& component = file.record<DbComp>();
  file.createNames(&component);
  component.flags &= ~kCompMarked;
  if (file.isOld() || component.footprint == 0) {
    component.freeVia = 0;
  } else if (file.header().versionMajor < 8) {
    const ScratchSym footprint;
    // The footprint is read from the active database, so it must have been stored before the
    // components that use it.
    SymGet(component.footprint, footprint.get());
    if (!(footprint->flags & kFootprintFreeViaOrTestPoint) ||
        !fitsFreeVias(*footprint, file.header().viaPadstackCount))
      component.freeVia = 0;
  }
}

// ------------------------------------------------------------------- one record at a time

namespace {

void storePadstack(BoardFile& file) {
  auto& padstack = file.record<DbThru>();
  const int position = file.position(kKindPadstack);
  // With 3 via padstacks, record 3 goes to place 3 under a name in capitals, while record 4 gets a
  // new place and keeps its name as written.
  if (position > activeDb->header.viaPadstackCount) {
    file.createNames(&padstack);
    return ThruPut(ThruCreate(), &padstack);
  }
  padstack.name = NameCreate(platform::upperCase(std::string(file.name(0))).c_str());
  ThruPut(position, &padstack);
}

void storeFootprint(BoardFile& file) {
  completeFootprint(file);
  SymPut(SymCreate(), &file.record<DbSym>());
}

void storeComponent(BoardFile& file) {
  completeComponent(file);
  CompPut(CompCreate(), &file.record<DbComp>());
}

void storeStrategy(BoardFile& file) {
  SfPut(&file.record<DbSf>());
  uint8_t& entry = activeDb->header.strategyEntry;
  // The entry stops at the last strategy, so a file with too many cannot push it out of range.
  // finishNewDatabase sets it back to 0.
  if (entry < kRoutingStrategies - 1) entry++;
}

void storePlacement(BoardFile& file) { PsPut(&file.record<DbPs>()); }

void storeLayer(BoardFile& file) {
  // Positions count from 1 but layers from 0, so the first layer record is layer 0.
  const int layer = file.position(kKindLayer) - 1;
  if (layer > kMaxLayers) return;
  file.createNames(&file.record<DbLev>());
  LevPut(layer, &file.record<DbLev>());
}

void storePackage(BoardFile& file) {
  completePackage(file);
  PackPut(PackCreate(), &file.record<DbPack>());
}

void storeNet(BoardFile& file) {
  file.createNames(&file.record<DbNet>());
  NetPut(NetCreate(), &file.record<DbNet>());
}

/// Latches hold for one session.
void unlatch(DbConn& connection) {
  for (int i = 0; i < connection.cornerCount; i++) connection.corner[i].flags &= ~kCornerLatched;
}

void storeConnection(BoardFile& file) {
  auto& connection = file.record<DbConn>();
  // A connection is left out only when it has no component at either end; one end is enough to
  // keep it.
  if (connection.fromComp == 0 && connection.toComp == 0) return;
  ConnPutChecked(ConnCreate(), &connection);
}

void storeObstacle(BoardFile& file) {
  auto& obstacle = file.record<DbObs>();
  if (obstacle.flags & kObsFromSeedsOnly) obstacle.kind = kObsCopperPour;
  file.createNames(&obstacle);
  ObsPut(ObsCreate(), &obstacle);
}

void storeText(BoardFile& file) {
  file.createNames(&file.record<DbText>());
  TextPut(TextCreate(), &file.record<DbText>());
}

void storeNote(BoardFile& file) { NoteAdd(&file.record<char>()); }

void storeColorRule(BoardFile& file) {
  const auto& rule = file.record<DbColor>();
  // Layer 0xFF is exempt from the limit; a rule for any other layer that the board lacks is
  // dropped.
  if (rule.layer != 0xFF && rule.layer > activeDb->header.layerCount) return;
  // A rule that is there already is overwritten rather than doubled, and one for which no place
  // can be created is dropped.
  int id = DbColorFind(&rule);
  if (id == 0) id = DbColorCreate();
  if (id != 0) DbColorPut(id, &rule);
}

void storeAttribute(BoardFile& file) {
  file.createNames(&file.record<DbAttr>());
  AttrPut(&file.record<DbAttr>());
}

void storeReport(BoardFile& file) {
  file.createNames(&file.record<DbReport>());
  if (const int id = DbReportCreate()) DbReportPut(id, &file.record<DbReport>());
}

void storeError(BoardFile& file) {
  if (const int id = DbErrorCreate()) DbErrorPut(id, &file.record<DbError>());
}

void storeDcode(BoardFile& file) { DbDcodePut(DbDcodeCreate(), &file.record<DbDcode>()); }

void storePinMap(BoardFile& file) {
  file.createNames(&file.record<DbPinMap>());
  PinMapPut(&file.record<DbPinMap>());
}

void storeUnknown(BoardFile& file) {
  const auto& record = file.record<DbUnknown>();
  // The save history travels among the unknown records. It has to be picked out first, or it would
  // be kept as foreign and activeDb->saves would stay empty.
  if (isSaveHistory(record)) return readSaveHistory(record, activeDb->saves);
  file.createNames(&file.record<DbUnknown>());
  UnknownKeep(&file.record<DbUnknown>());
}

struct StoredKind {
  int kind;
  int flag;  ///< LoadFlag that asks for it, 0: always
  void (*store)(BoardFile& file);
};

// A kind that is not listed here is read and checked, but loadBoard passes over it.
constexpr StoredKind kStoredKinds[] = {
    {kKindRoutingStrategy, kLoadStrategies, storeStrategy},
    {kKindPlacementStrategy, kLoadStrategies, storePlacement},
    {kKindLayer, kLoadLayers, storeLayer},
    {kKindPadstack, kLoadPadstacks, storePadstack},
    {kKindFootprint, kLoadComponents, storeFootprint},
    {kKindPackage, kLoadComponents, storePackage},
    {kKindComponent, kLoadComponents, storeComponent},
    {kKindNet, kLoadNets, storeNet},
    {kKindConnection, kLoadNets, storeConnection},
    {kKindObstacle, kLoadObstacles, storeObstacle},
    {kKindText, kLoadTexts, storeText},
    {kKindNote, kLoadOthers, storeNote},
    {kKindColorRule, kLoadColorRules, storeColorRule},
    {kKindAttribute, kLoadOthers, storeAttribute},
    {kKindReport, kLoadReports, storeReport},
    {kKindError, kLoadOthers, storeError},
    {kKindDcode, kLoadOthers, storeDcode},
    {kKindPinMap, kLoadOthers, storePinMap},
    {kKindUnknown, 0, storeUnknown},
};

const StoredKind* storedKind(int kind) {
  for (const StoredKind& stored : kStoredKinds)
    if (stored.kind == kind) return &stored;
  return nullptr;
}

/// References to records that come later in the file could not be checked on the way.
void dropLooseReferences() {
  for (int i = 1; i <= activeDb->header.componentCount; i++) {
    DbComp component = *CompGetPtr(i);
    // With 10 components, a cluster of 12 becomes 0. This can be judged only when all components
    // are in.
    if (component.cluster <= activeDb->header.componentCount) continue;
    component.cluster = 0;
    CompPut(i, &component);
  }
  const ScratchSym head;
  for (int i = 1; i <= activeDb->header.footprintCount; i++) {
    SymGetHeader(i, head.get());
    // A footprint that names itself as its original is treated like one that names a missing
    // footprint.
    if (head->original <= activeDb->header.footprintCount && head->original != i) continue;
    head->original = 0;
    SymPutHeader(i, head.get());
  }
}

/// The steps after the last record that every load into a new database has.
void finishNewDatabase(const char* path, const BoardFile& file) {
  if (!activeDb->header.loaded) throw BadFile{texts::file_faults::kNoHeader};
  dropLooseReferences();
  // Files of this revision have one set of component texts, which is copied to serve as the other.
  if (file.revision() == kOldTextsRevision)
    for (int i = 1; i <= activeDb->header.componentCount; i++) CompCopyTextsToAlt(i);
  activeDb->header.strategyEntry = 0;
  activeDb->extentsTrusted = 0;
  LogStrStr("Loaded file ", path);
}

/// Extents are computed before the repair, which centres the board, and after it: what puts
/// leave behind counts neither the drawing of components nor records whose extents were trusted.
void repairAsCurrent() {
  markAsCurrent();
  DbCalcMinMax();
  DbRepair();
  DbCalcMinMax();
  // The repair changes records, but a board just loaded should not count as edited.
  activeDb->header.modified = 0;
}

/// Runs `fill` in a new database that bears the file's name. A refused file leaves no trace.
template <class Fill>
int loadIntoNewDatabase(const char* path, Fill fill) {
  DatabaseVisit visit;
  CreateDatabase(path);
  // Only BadFile is caught; any other exception passes through.
  try {
    fill();
  } catch (const BadFile& fault) {
    if (visit.home()) {
      DeleteActiveDatabase();
    } else {
      DbClose();  // something must be active: an empty database that cannot be saved
      visit.stay();
    }
    return refuse(path, fault);
  }
  visit.stay();
  return 1;
}

void loadBoard(const char* path, int flags) {
  BoardFile file(path);
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    if (kind == kKindHeader) {
      openTables(file);
      continue;
    }
    // Routing strategies may come ahead of the header and need the tables already. Any other kind
    // that comes while nothing is loaded ends in kNoHeader.
    if (kind == kKindRoutingStrategy && !activeDb->header.loaded) DbInit();
    if (!activeDb->header.loaded) throw BadFile{texts::file_faults::kNoHeader};
    // Only a program's own copy keeps its latches.
    if (kind == kKindConnection && !(flags & kLoadOwnCopy)) unlatch(file.record<DbConn>());
    const StoredKind* stored = storedKind(kind);
    if (stored && (stored->flag == 0 || stored->flag & flags)) stored->store(file);
  }
  finishNewDatabase(path, file);
  // The bit is set aside because the steps below may change it. Afterwards it is as the file had
  // it, whatever they did.
  const int due = activeDb->header.flags & kBoardBackAnnotationDue;
  // This gets the file's header, which still tells the old version when the active one no longer
  // does.
  if (flags & kLoadComponents) normaliseBoard(file.header(), flags);
  repairAsCurrent();
  activeDb->header.flags = int16_t((activeDb->header.flags & ~kBoardBackAnnotationDue) | due);
  // Older files and those of other programs tell of no save. All who go on with one begin alike.
  if (flags & kLoadComponents && activeDb->saves.saves.empty()) noteSave();
}

int loadNewBoard(const char* path, int flags) {
  const int loaded = loadIntoNewDatabase(path, [&] { loadBoard(path, flags); });
  // Closed databases go only after a success; a refused file leaves them alone.
  if (loaded) deleteClosedDatabases();
  return loaded;
}

/// Reads padstacks and footprints, and components when asked, up to the first net.
void loadLibrary(const char* path, bool withComponents) {
  BoardFile file(path);
  // This relies on the order of the kind numbers: everything from kKindNet to kKindText ends the
  // reading.
  const auto isDrawingOrNet = [](int kind) { return kind >= kKindNet && kind <= kKindText; };
  for (int kind = file.next(); kind != kKindFileEnd && !isDrawingOrNet(kind); kind = file.next()) {
    if (kind == kKindHeader) openTables(file);
    if (!activeDb->header.loaded) throw BadFile{texts::file_faults::kNoHeader};
    if (kind == kKindPadstack) storePadstack(file);
    if (kind == kKindFootprint) storeFootprint(file);
    if (kind == kKindComponent && withComponents) {
      file.record<DbComp>().package = 0;  // there are no packages
      storeComponent(file);
    }
  }
  finishNewDatabase(path, file);
}

}  // namespace

void storeRecord(BoardFile& file, int kind) {
  if (kind == kKindConnection) unlatch(file.record<DbConn>());
  // No load flags are looked at here, and the kind must be one of kStoredKinds, for there is no
  // check for null.
  storedKind(kind)->store(file);
}

// ------------------------------------------------------------------------------ the calls

BoardFile openedAndSaved(const char* path) {
  // The destructor's body runs before its member is destroyed, so the working database is deleted
  // first and the visit ends after that, also when loadBoard throws.
  const struct Aside {
    const DatabaseVisit visit;
    ~Aside() { DeleteActiveDatabase(); }
  } aside;
  CreateDatabase(path);
  loadBoard(path, kLoadAll);
  // Saving and reading back gives the caller records in the form that DbSave writes, already
  // normalised and repaired.
  const std::string saved = platform::privateFolder() + "/merged.zib";
  DbSave(saved.c_str(), 0);
  BoardFile file(saved.c_str());
  // The file can go at once, since the reader no longer depends on it.
  platform::removeFile(saved);
  return file;
}

int loadOwnCopy(const char* path) { return loadNewBoard(path, kLoadAll | kLoadOwnCopy); }

int DbLoad(const char* path, int flags) {
  // Bits above the lowest sixteen are dropped.
  flags &= 0xFFFF;
  if (!(flags & kLoadMerge)) return loadNewBoard(path, flags);
  try {
    mergeFile(path, flags);
    return 1;
  } catch (const BadFile& fault) {
    return refuse(path, fault);
  }
}

int DbLoadExtended(const char* path, int mode) {
  constexpr int kDesign = kLoadMerge | kLoadLayerWidths | kLoadTechnology | kLoadComponents |
                          kLoadNets | kLoadObstacles | kLoadTexts | kLoadPadstacks |
                          kLoadLayersByName;
  static_assert(kDesign == 0x13F9);
  // The mode is the index: 0 loads a new board, 1 to 3 merge settings or reports, 4 and 5 merge a
  // design, the latter with kLoadRenamed.
  constexpr int kMergeFlags[] = {
      kLoadAll,
      kLoadMerge | kLoadStrategies | kLoadColorRules,
      kLoadMerge | kLoadColorRules,
      kLoadMerge | kLoadReports,
      kDesign,
      kDesign | kLoadRenamed,
  };
  if (mode < 0 || mode > 7) ComErrInt(21880, mode);
  // Modes 6 and 7 have an error number of their own, apart from values that are no mode at all.
  if (mode > 5) ComErrInt(21845, mode);
  if (mode < 4) return DbLoad(path, kMergeFlags[mode]);

  using namespace texts::merge_report;
  // The report is made before the merge starts and lives until it is over. On a failure it gets
  // the reason that refuse() noted.
  MergeReport report(mode == 4 ? kStarting : kStartingCopies);
  const int merged = DbLoad(path, kMergeFlags[mode]);
  if (!merged) report.refuse(lastFileFault());
  return merged;
}

int DbLoadNew(const char* path) {
  return loadIntoNewDatabase(path, [&] {
    loadLibrary(path, true);
    // Free vias go before the repair, so that the extents computed there no longer include them.
    deleteFreeVias();
    activeDb->header.marks |= kMarkLibrary;
    repairAsCurrent();
  });
}

int DbLoadFpNames(const char* path) {
  return loadIntoNewDatabase(path, [&] {
    loadLibrary(path, false);
    // There is no repair and no computing of extents here, as only the names are wanted.
    markAsCurrent();
  });
}

int DbLoadVersion(const char* path, int* major, int* minor) {
  try {
    // Reading needs no database of its own, so the active one stays as it is. Records ahead of the
    // header are skipped, and nothing after it is read.
    BoardFile file(path);
    for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
      if (kind != kKindHeader) continue;
      *major = file.header().versionMajor;
      *minor = file.header().versionMinor;
      break;
    }
    return 1;
  } catch (const BadFile& fault) {
    return refuse(path, fault);
  }
}

void DbVerifyDrillSymbols() {
  const dbView& header = activeDb->header;
  bool used[256] = {};
  for (int i = 1; i <= header.drillSymbolCount; i++) {
    // The symbol's code is the index. Codes 3, 5 and 3 give the warning at the third symbol, and
    // the search ends with the first double.
    bool& taken = used[header.drillSymbol[i].symbol];
    if (taken)
      return UWarning(LangStr(texts::board_load::kDrillTitle),
                      LangStr(texts::board_load::kSymbolUsedTwice));
    taken = true;
  }
}
