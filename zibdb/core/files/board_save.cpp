// Board files as they are written: every record behind its names, kind after kind.
//
// The file of that name is replaced only by a whole new one.
#include "zibdb/core/files/board_save.h"

#include <cerrno>
#include <cstring>
#include <string>

#include "messages/library.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb/backups.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/record_names.h"
#include "zibdb/core/database/save_history.h"
#include "zibdb/core/files/left_out.h"
#include "zibdb/core/files/old_form.h"
#include "zibdb/core/files/record_stream.h"
#include "zibdb/core/files/report_unit.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/strategy_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/file_fault.h"
#include "zibdb/files.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"
#include "zibdb/tools.h"

namespace {

using namespace texts::database;

// Used by DbBackup when the board sets no count above zero.
constexpr int kUsualBackups = 5;

/// Save modes that write a kind, as bits.
constexpr int kReportsAlone = 3;
// A kind is written when its bits include `1 << mode`. kWhole is 1 | 128 = 129, so it answers to
// modes 0 and 7. Modes 4 to 6 have no bit here, and DbSave reports them through ComErrInt.
constexpr int kWhole = 1 << 0 | 1 << 7, kTechnology = 1 << 1, kLayers = 1 << 2,
              kReports = 1 << kReportsAlone;

struct Section {
  int kind;
  int modes;
};

// The order of the rows is the order of the kinds in the file. The last row carries the bit of
// mode 0 alone, so a save in mode 7 has no unknown records and no save history.
constexpr Section kSections[] = {
    {kKindHeader, kWhole | kTechnology},
    {kKindRoutingStrategy, kWhole | kTechnology},
    {kKindPlacementStrategy, kWhole | kTechnology},
    {kKindLayer, kWhole | kTechnology | kLayers},
    {kKindPadstack, kWhole},
    {kKindFootprint, kWhole},
    {kKindPackage, kWhole},
    {kKindComponent, kWhole},
    {kKindNet, kWhole},
    {kKindConnection, kWhole},
    {kKindObstacle, kWhole},
    {kKindText, kWhole},
    {kKindNote, kWhole},
    {kKindColorRule, kWhole | kTechnology | kLayers},
    {kKindReport, kWhole | kReports},
    {kKindAttribute, kWhole},
    {kKindError, kWhole},
    {kKindDcode, kWhole},
    {kKindPinMap, kWhole},
    {kKindUnknown, 1 << 0},
};

// Writes one file from the active database. The form, the units and the left-out records are
// settled at construction, so the board must be repaired and its header version set before that.
class BoardWriter {
 public:
  BoardWriter(const char* path, int mode)
      : file_(path), mode_(mode), old_(usesOldForm(activeDb->header)), units_(activeDb->header) {}

  bool isOpen() const { return file_.isOpen(); }

  bool writeAll() {
    DbFileTag tag;
    file_.write(kKindFileTag, &tag, old_);
    for (const Section& section : kSections)
      if (section.modes & 1 << mode_) writeKind(section.kind);
    file_.write(kKindFileEnd, &tag, old_);
    // The results of the single writes are not looked at, so commit() alone decides whether the
    // save counts as done.
    return file_.commit();
  }

 private:
  void writeKind(int kind);
  void writeHeader();
  void writeNotes();
  void writeAttributes();
  void writePinMap();
  void writeUnknown();
  void write(int kind, void* record);

  /// Writes the records `first` to `last` through the kind's table.
  void writeRange(int kind, int first, int last) {
    // Both ends are included. A kind with no records gives the range 1 to 0 and writes nothing.
    for (int id = first; id <= last; id++) {
      if (leftOut_.holds(kind, id)) continue;
      // write() changes the record it is given, so it works on this scratch buffer, which serves
      // all kinds here and not just DbSym.
      KindGet(kind, id, record_.get());
      write(kind, record_.get());
    }
  }

  RecordWriter file_;
  int mode_;
  bool old_;
  OldUnits units_;
  const LeftOut leftOut_;
  Scratch<DbSym> record_, oldRecord_;
};

void BoardWriter::writeKind(int kind) {
  const bool whole = kWhole & 1 << mode_;
  // The mark that drops the strategies counts in whole saves only; a technology save writes them
  // regardless.
  const bool withStrategies = !whole || !(activeDb->header.marks & kMarkNoStrategies);
  switch (kind) {
    case kKindHeader:
      return writeHeader();
    case kKindRoutingStrategy:
      if (withStrategies) writeRange(kind, 0, kRoutingStrategies - 1);
      return;
    case kKindPlacementStrategy:
      if (withStrategies) writeRange(kind, 1, 1);
      return;
    case kKindLayer:
      // Layers start at 0, so this covers kMaxLayers + 1 records.
      return writeRange(kind, 0, kMaxLayers);
    case kKindNote:
      return writeNotes();
    case kKindAttribute:
      return writeAttributes();
    case kKindPinMap:
      return writePinMap();
    case kKindUnknown:
      return writeUnknown();
    default:
      return writeRange(kind, 1, recordCount(kind));
  }
}

// The order matters: references are adjusted first, then the names go out, then the record is
// turned into the old form, and the record itself comes last, behind its names.
void BoardWriter::write(int kind, void* record) {
  if (kind == kKindReport && mode_ == kReportsAlone)
    noteReportUnit(*static_cast<DbReport*>(record));
  // While an edit is open the repair has not done it, and such a file would never load.
  if (kind == kKindConnection) cutFromLostPins(*static_cast<DbConn*>(record));
  leftOut_.renumber(kind, record);
  forEachName(kind, record, old_, [&](NameField field) {
    file_.write(kKindName, platform::latinOrUtf8(NameStr(field.get())).data(), old_);
    // The name is already in the file by now, so the package record goes out with 0 in its name
    // field.
    if (kind == kKindPackage) field.set(0);
  });
  if (old_ && hasOldForm(kind)) {
    // Converts into a second buffer, because `record` is often record_ itself. The names had to be
    // read earlier, from the current form.
    toOldForm(kind, record, units_, oldRecord_.get());
    record = oldRecord_.get();
  }
  file_.write(kind, record, old_);
}

void BoardWriter::writeHeader() {
  // A local header, so the changes below reach the file and leave the board in memory as it is.
  dbView header = boardHeader();
  if (header.drillSymbolCount > kMaxDrillSymbols) ComErrInt(21976, header.drillSymbolCount);
  if (kWhole & 1 << mode_) header.fullSaveMarker = kFullSaveMarker;
  // The counts must match what writeRange really writes: with 10 components and 2 left out, the
  // file says 8. The same number comes off the free via count, so left-out components are taken to
  // be free vias.
  const int components = leftOut_.countOf(kKindComponent);
  header.componentCount -= int16_t(components);
  header.freeViaComponentCount -= int16_t(components);
  header.footprintCount -= int16_t(leftOut_.countOf(kKindFootprint));
  header.pendingScale = 0;  // between the editor and the board in memory, as the marks are
  header.marks &= ~(kMarkScaledUp | kMarkScaledDown);
  header.flags &= ~kBoardReadOnly;  // protects the file that was marked, and this is another one
  write(kKindHeader, &header);
}

void BoardWriter::writeNotes() {
  char text[kMaxNameLength + 1];
  for (int i = 1; i <= activeDb->header.noteCount; i++) {
    // Notes are bare text without names or references, so they go straight to the file and pass by
    // write().
    NoteGet(i, text);
    file_.write(kKindNote, text, old_);
  }
}

void BoardWriter::writeAttributes() {
  DbAttr attribute;
  AttrSearch(0, 0, 0, 0);
  // An attribute goes when the object it belongs to is left out, or it would point at nothing in
  // the file.
  while (AttrNext(&attribute))
    if (!leftOut_.holds(attribute.majorKind, attribute.majorId)) write(kKindAttribute, &attribute);
}

void BoardWriter::writePinMap() {
  DbPinMap entry;
  // Borrows record_ for the whole pad loop. That works because write() puts its converted copy in
  // oldRecord_ and the entry has its own variable.
  DbSym& footprint = *record_;
  for (int i = 1; i <= activeDb->header.componentCount; i++) {
    const DbComp& component = *CompGetPtr(i);
    if (component.footprint == 0 || leftOut_.holds(kKindComponent, i)) continue;
    SymGet(component.footprint, &footprint);
    // Entries are found by component uid and pin name; a pad without an entry adds nothing to the
    // file.
    for (int pad = 1; pad <= footprint.padCount; pad++)
      if (PinMapGet(component.uid, footprint.pad[pad].pinName, &entry)) write(kKindPinMap, &entry);
  }
}

void BoardWriter::writeUnknown() {
  UnknownCursor cursor;
  int length = UnknownFirst(&cursor, record_.get(), kMaxRecordSize);
  for (; length > 0; length = UnknownNext(&cursor, record_.get(), kMaxRecordSize))
    write(kKindUnknown, record_.get());
  // The history travels as records of the unknown kind, and the old form goes without it.
  if (!old_) writeSaveHistory([this](void* record) { write(kKindUnknown, record); });
}

// Set while saveBoard runs; saveAside, DbSave and DbBackup refuse to start while it is true.
bool saving = false;

// Clears the flag on whichever way saveBoard returns, early or late.
struct SavingNow {
  SavingNow() { saving = true; }
  ~SavingNow() { saving = false; }
};

bool saveBoard(const char* path, int mode) {
  const SavingNow now;
  // These three steps change the board and must come before the writer is built, since its
  // constructor already reads the header. The save is noted first so that the history written to
  // the file can include it.
  DbRepair();
  DbFixUIDs();
  noteSave();
  BoardWriter board(path, mode);
  const bool isOpen = board.isOpen();
  if (isOpen && board.writeAll()) return true;
  // errno is read before anything is logged, as a further call could change it.
  noteFileFault(path, std::strerror(errno));
  LogStrStr(isOpen ? "Error writing to file:" : "Error opening file:", path);
  return false;
}

/// Of the active database, with its separator; "" for the working folder.
std::string backupFolder() {
  DbAttr attribute;
  if (!AttrGet(kAttrBackup, kKindHeader, 1, 0, &attribute)) return {};
  const std::string folder = NameStr(attribute.name);
  return folder.empty() ? "" : folder + '/';
}

void logSaved(const std::string& path) { LogStr((LangStr(kSavedMessage) + path).c_str()); }

}  // namespace

/// The file tells what is new in it, for somebody may open or merge it. The board only knows it.
bool saveAside(const char* path) {
  if (saving) return false;
  SaveHistory before = activeDb->saves;
  const bool isSaved = saveBoard(path, 0);
  // Keeps the inner list as the save left it, while the rest of the save state returns to what it
  // was. The list must be moved out before the next line overwrites it.
  before.saves = std::move(activeDb->saves.saves);
  activeDb->saves = std::move(before);
  return isSaved;
}

// For a save that was left without ~SavingNow running; otherwise all later saves would be refused.
void forgetUnfinishedSave() { saving = false; }

int DbSave(const char* path, int mode) {
  if (saving) return 0;
  if (mode < 0 || mode > 7) ComErrInt(21980, mode);
  if (mode >= 4 && mode <= 6) ComErrInt(21945, mode);
  const DbBlock& board = requireDb(21901, mode);
  // Refuses only to overwrite the board's own existing file. Saving under another name goes
  // through, and writeHeader clears the flag there.
  if (board.header.flags & kBoardReadOnly && platform::fileExists(path) &&
      platform::fullName(path) == platform::fullName(board.name)) {
    noteFileFault(path, LangStr(texts::file_faults::kReadOnly));
    LogStrStr("This file is marked read-only:", path);
    return 0;
  }
  if (!saveBoard(path, mode)) return 0;
  if (mode == 0) logSaved(path);
  return 1;
}

int DbSaveV70(const char* path, int mode) {
  dbView& header = requireDb(21901, mode).header;
  // For example, 100 footprints and 30 free vias count as 130 against kMaxFootprints.
  int footprints = header.footprintCount;  // there, each free via needs one of its own
  for (int id = 1; id <= header.componentCount; ++id) footprints += FrViaIsFreeVia(id, 0) != 0;
  if (footprints > kMaxFootprints) {
    noteFileFault(path, LangStr(texts::file_faults::kOldFormIsFull));
    LogStrStr("Too many footprints for the 7.0 form:", path);
    return 0;
  }
  // BoardWriter picks the form from the header, so the header claims 7.0 during the save and is
  // set to 9.1 afterwards, whether or not the save worked.
  header.versionMajor = 7;
  header.versionMinor = 0;
  const int saved = DbSave(path, mode);
  header.versionMajor = 9;
  header.versionMinor = 1;
  return saved;
}

std::string backupName(int number) {
  return backupFolder() + "BACKUP" + std::to_string(number) + ".ZIB";
}

/// The new backup is whole before any older one moves.
int DbBackup(bool replacesNewest) {
  if (saving) return 0;
  requireDb(21901, 0);
  DbAttr attribute;
  const int wanted = AttrGet(kAttrBackup, kKindHeader, 0, 0, &attribute) ? attribute.value : 0;
  // A missing, zero or negative count falls back to kUsualBackups.
  const int kept = wanted > 0 ? wanted : kUsualBackups;
  const std::string fresh = platform::passingName(backupFolder(), "backup");
  platform::removeFile(fresh);
  if (!platform::claimFile(fresh, activeDb->name)) {
    noteFileFault(backupName(1), std::strerror(errno));
    return 0;
  }
  if (!saveAside(fresh.c_str())) {
    platform::removeFile(fresh);
    return 0;
  }
  // Finds the first free place, up to `kept`. With 5 kept and BACKUP1 and BACKUP2 present, it
  // stops at 3; with all five present, it stops at 5. When the newest is to be replaced it stays 1
  // and nothing moves.
  int last = 1;  // the place that the oldest one moves to or is dropped from
  while (!replacesNewest && last < kept && platform::fileExists(backupName(last))) last++;
  // Goes from the highest number down, so no backup lands on one that has yet to move: 2 becomes
  // 3, then 1 becomes 2.
  for (int i = last; i > 1; i--) platform::renameFile(backupName(i - 1), backupName(i));
  if (!platform::renameFile(fresh, backupName(1))) {
    // The fault is noted before the removal, which could change errno.
    noteFileFault(backupName(1), std::strerror(errno));
    platform::removeFile(fresh);
    return 0;
  }
  platform::settleNames(backupName(1));
  logSaved(backupName(1));
  return 1;
}
