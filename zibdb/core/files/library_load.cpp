// Taking one footprint or padstack out of a library file.
//
// Each comes through a scratch database that holds just what belongs to it. The caller's
// database is active again on every way out.
#include <memory>
#include <string>
#include <vector>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/config.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/database.h"
#include "zibdb/database_visit.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/scratch.h"

namespace {

using platform::sameName;

constexpr char kLastPadstackLibrary[] = "padstack.llb";

// Marks of drawing that comes from a component, while it is gathered.
constexpr int16_t kObsFromComponent = 0x1000;

/// Fills a new database of that name with `fill`, which tells whether it found what it sought.
/// The database's id, or 0 without leaving one.
template <class Fill>
int loadScratchDatabase(const char* name, const char* path, Fill fill) {
  const DatabaseVisit visit;
  try {
    BoardFile file(path);
    if (FindDatabaseName(name)) DeleteDatabaseName(name);
    CreateDatabase(name);
    if (fill(file)) {
      activeDb->extentsTrusted = 0;
      markAsCurrent();
      return GetActiveDatabase();
    }
  } catch (const BadFile& fault) {
    refuse(path, fault);
  }
  if (FindDatabaseName(name)) DeleteDatabaseName(name);
  return 0;
}

void requireTables() {
  if (!activeDb->header.loaded) throw BadFile{texts::file_faults::kNoHeader};
}

/// Takes the settings, layers and padstacks that any library has. False for other kinds.
bool storeGround(BoardFile& file, int kind) {
  if (kind == kKindHeader) {
    openTables(file);
    return true;
  }
  if (kind != kKindLayer && kind != kKindPadstack) return false;
  requireTables();
  storeRecord(file, kind);
  return true;
}

// ---------------------------------------------------------------------------- footprints

/// One footprint with the drawing that it has in the file, which is where its components keep
/// it: a component of its own copy or of itself stands model.
class FootprintPicker {
 public:
  FootprintPicker(const char* wanted, const char* path) : wanted_(wanted) { findModel(path); }

  bool fill(BoardFile& file) {
    for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
      if (storeGround(file, kind)) continue;
      if (kind == kKindFootprint && file.position(kind) == position_) {
        requireTables();
        file.record<DbSym>().original = 0;
        storeRecord(file, kind);
      }
      if (position_ == 0) continue;
      if (kind == kKindObstacle) take(file, kind, file.record<DbObs>());
      if (kind == kKindText) take(file, kind, file.record<DbText>());
    }
    requireTables();
    dropDoubles();
    return true;
  }

 private:
  void findModel(const char* path);

  template <class Record>
  void take(BoardFile& file, int kind, Record& record) {
    const bool fromModel = model_ != 0 && record.owner == -model_;
    if (!fromModel && record.owner != position_) return;
    if (fromModel && mirrored_) mirrorBack(record);
    mark(record, fromModel);
    record.owner = 1;
    storeRecord(file, kind);
  }

  static void mirrorBack(DbObs& obstacle) { MirrorObs(&obstacle, 0); }
  static void mirrorBack(DbText& text) { MirrorText(&text, text.x); }

  static void mark(DbObs& obstacle, bool fromModel) {
    if (obstacle.net > 0) obstacle.net = kNoNet;
    obstacle.flags =
        int16_t((obstacle.flags & ~kObsFromComponent) | (fromModel ? kObsFromComponent : 0));
  }
  static void mark(DbText& text, bool fromModel) {
    text.flags = uint8_t((text.flags & ~kTextFromComponent) | (fromModel ? kTextFromComponent : 0));
  }

  static void dropDoubles();

  const char* wanted_;
  int position_ = 0;       ///< of the footprint in the file
  int model_ = 0;          ///< the component whose drawing it takes
  bool mirrored_ = false;  ///< that drawing is as seen from below
};

void FootprintPicker::findModel(const char* path) {
  BoardFile file(path);
  std::vector<int> originals = {0};
  int onCopy = 0;
  bool onBottom = false;
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    if (kind == kKindFootprint) {
      originals.push_back(file.record<DbSym>().original);
      if (position_ == 0 && sameName(file.name(0), wanted_)) position_ = file.position(kind);
    }
    if (kind != kKindComponent || position_ == 0) continue;
    const auto& component = file.record<DbComp>();
    if (component.footprint == position_) model_ = file.position(kind);
    if (onCopy != 0 || originals[component.footprint] != position_) continue;
    onCopy = file.position(kind);
    onBottom = component.flags & kCompBottom;
  }
  if (model_ != 0) return;
  model_ = onCopy;
  mirrored_ = onBottom;
}

/// A component's drawing mostly repeats its footprint's.
void FootprintPicker::dropDoubles() {
  const ScratchObs obstacle;
  for (int id = activeDb->header.obstacleCount; id >= 1; id--) {
    ObsGet(id, obstacle.get());
    if (!(obstacle->flags & kObsFromComponent)) continue;
    obstacle->flags &= ~kObsFromComponent;
    if (ObsFindSame(1, id, obstacle.get(), 0))
      ObsDelete(id);
    else
      ObsPut(id, obstacle.get());
  }
  DbText text;
  for (int id = activeDb->header.textCount; id >= 1; id--) {
    TextGet(id, &text);
    if (!(text.flags & kTextFromComponent)) continue;
    text.flags &= uint8_t(~kTextFromComponent);
    if (TextFindSame(1, id, &text, 0))
      TextDelete(id);
    else
      TextPut(id, &text);
  }
}

// ------------------------------------------------------------------------------- searching

/// The library files of a section of the configuration, in its order.
std::vector<std::string> librariesOf(const char* section) {
  const auto table = std::make_unique<ProfileSection>();
  ComIniGetProfileSection(section, table.get());
  std::vector<std::string> libraries;
  for (int i = 0; i < table->count; i++) libraries.push_back(table->entry[i].value);
  ComIniFreeProfileSection(table.get());
  return libraries;
}

bool holdsFootprint(const char* path, const char* name) {
  try {
    BoardFile file(path);
    for (int kind = file.next(); kind != kKindFileEnd; kind = file.next())
      if (kind == kKindFootprint && sameName(file.name(0), name) &&
          !(file.record<DbSym>().flags & kFootprintFreeViaOrTestPoint))
        return true;
  } catch (const BadFile& fault) {
    refuse(path, fault);
  }
  return false;
}

/// Copies from the scratch database to the caller's and deletes the former.
template <class Copy>
int copyHome(int scratch, Copy copy) {
  const DatabaseVisit visit;
  const int home = GetActiveDatabase();
  SetActiveDatabase(scratch);
  const int id = copy(home);
  SetActiveDatabase(scratch);
  DeleteActiveDatabase();
  return id;
}

}  // namespace

int DbLoadHeader(const char* path, dbView* header) {
  requireDb(5242203, 1);
  try {
    BoardFile file(path);
    for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
      if (kind != kKindHeader) continue;
      *header = file.header();
      return 1;
    }
  } catch (const BadFile& fault) {
    refuse(path, fault);
  }
  return 0;
}

int DbLoadThruToNewDatabase(const char* padstack, const char* path) {
  requireDb(5242503, 1);
  return loadScratchDatabase("DbLoadThruToNewDatabase", path, [&](BoardFile& file) {
    for (int kind = file.next(); kind != kKindFileEnd && kind != kKindFootprint;
         kind = file.next()) {
      const bool beyondVias =
          kind == kKindPadstack && file.position(kind) > file.header().viaPadstackCount;
      if (beyondVias && !sameName(file.name(0), padstack)) continue;
      storeGround(file, kind);
      if (beyondVias) return true;
    }
    return false;
  });
}

int DbLoadSymToNewDatabase(const char* footprint, const char* path) {
  requireDb(5242513, 1);
  return loadScratchDatabase("DbLoadSymToNewDatabase", path, [&](BoardFile& file) {
    return FootprintPicker(footprint, path).fill(file);
  });
}

int DbLoadSym(const char* footprint, const char* library) {
  requireDb(5242403, 1);
  const std::vector<std::string> libraries =
      *library ? std::vector<std::string>{library} : librariesOf("LIBRARY");
  for (const std::string& name : libraries) {
    char path[kPathSize];
    if (!SwFindFile(name.c_str(), path) || !holdsFootprint(path, footprint)) continue;
    const int scratch = DbLoadSymToNewDatabase(footprint, path);
    if (scratch == 0) return 0;
    return copyHome(scratch, [&](int home) { return DbCopyFootprint(scratch, 1, home, 0); });
  }
  return 0;
}

int DbLoadThru(const char* padstack, const char* library) {
  requireDb(5242406, 1);
  std::vector<std::string> libraries = {library};
  if (!*library) {
    libraries = librariesOf("PADSTACK_LIB");
    libraries.push_back(kLastPadstackLibrary);
  }
  for (const std::string& name : libraries) {
    char path[kPathSize];
    const int scratch =
        SwFindFile(name.c_str(), path) ? DbLoadThruToNewDatabase(padstack, path) : 0;
    if (scratch == 0) continue;
    return copyHome(scratch, [&](int home) {
      DbThru record;
      ThruGet(activeDb->header.padstackCount, &record);
      return DbCopyThru(scratch, &record, home, 0);
    });
  }
  return 0;
}
