// Undo for work that writes the tables directly: the whole board in a file of this process.
#include <string>
#include <utility>

#include "platform/files.h"
#include "zibdb/copper_changes.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/files/board_save.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/database.h"
#include "zibdb/files.h"

namespace {

constexpr char kBefore[] = "~undo.zib", kAfter[] = "~undo2.zib", kOfOpenBracket[] = "~undo3.zib";

std::string undoPath(const char* name) {
  const std::string folder = platform::privateFolder() + "/undo" + std::to_string(activeDb->id);
  platform::makeFolder(folder);
  return folder + "/" + name;
}

/// Files hold the routing grid as it is when it is not doubled.
class HalvedGrid {
 public:
  explicit HalvedGrid(bool doubled) : doubled_(doubled) {
    if (doubled_) activeDb->header.routingGrid /= 2;
  }
  ~HalvedGrid() {
    if (doubled_) activeDb->header.routingGrid *= 2;
  }
  HalvedGrid(const HalvedGrid&) = delete;
  HalvedGrid& operator=(const HalvedGrid&) = delete;

 private:
  const bool doubled_;
};

/// Of what is not told by its contents: work may leave nothing but markers, or take away all the
/// tracks that it has laid.
unsigned otherChanges() { return DbCopperChanges() - activeDb->connections->records.changes(); }

/// In the order of their ids, by which the last edit knows them.
std::string tracksAndMarkers() {
  std::string essence;
  for (const int kind : {kKindConnection, kKindError})
    for (int id = 1; id <= recordCount(kind); ++id)
      essence += essenceOf(kind, storedRecord(kind, id, nullptr).get());
  return essence;
}

bool saveBoard(const std::string& path) {
  if (saveAside(path.c_str())) return true;
  platform::removeFile(path);
  return false;
}

/// Taking an edit back does not move what the person looks at.
void keepView(const dbView& now, dbView& restored) {
  restored.viewLeft = now.viewLeft, restored.viewRight = now.viewRight;
  restored.viewBottom = now.viewBottom, restored.viewTop = now.viewTop;
  restored.viewCentreX = now.viewCentreX, restored.viewCentreY = now.viewCentreY;
  restored.viewHeight = now.viewHeight, restored.viewWidth = now.viewWidth;
}

/// Loads a file in place of the active board. Others know that by its id and name, so the loaded
/// one takes these over, and with them the overlay.
bool loadBoard(const std::string& path) {
  DbBlock& before = *activeDb;
  const int id = before.id;
  const int16_t fileMark = before.header.flags & kBoardReadOnly;  // saving leaves it out
  if (loadOwnCopy(path.c_str()) != 1) {
    SetActiveDatabase(id);
    return false;
  }
  DbBlock& loaded = *activeDb;
  std::swap(loaded.id, before.id);
  std::swap(loaded.name, before.name);
  std::swap(loaded.overlay, before.overlay);
  std::swap(loaded.colorRules->standIns, before.colorRules->standIns);
  // Copies may have what is taken back now.
  std::swap(loaded.saves, before.saves);
  loaded.saves.isConverted |= loaded.header.baseUnitInches != before.header.baseUnitInches;
  keepView(before.header, loaded.header);
  SetActiveDatabase(before.id);
  DeleteActiveDatabase();
  SetActiveDatabase(id);
  activeDb->header.modified = 1;
  activeDb->header.flags |= fileMark;
  activeDb->overlay->undo.clear();
  return true;
}

}  // namespace

void forgetUndoFile(Overlay& overlay) {
  overlay.file.outdated = false;
  if (!overlay.file.inForce) return;
  overlay.file.inForce = false;
  platform::removeFile(undoPath(kBefore));
}

void AltPushUndoFile(int gridDoubled) {
  Overlay& overlay = *requireDb(5255210, 10).overlay;
  UndoFile& file = overlay.file;
  if (++file.brackets > 1) return;
  const HalvedGrid grid(gridDoubled != 0);
  file.saved = saveBoard(undoPath(kOfOpenBracket));
  file.before = {otherChanges(),
                 tracksAndMarkers(),
                 std::exchange(overlay.undo, {}),
                 overlay.lastEdit,
                 std::exchange(overlay.pendingAfterUndo, 0),
                 std::exchange(file.inForce, false)};
  file.outdated = false;
}

int AltPopUndoFile() {
  Overlay& overlay = *requireDb(5255211, 11).overlay;
  UndoFile& file = overlay.file;
  if (--file.brackets > 0) return file.brackets;
  UndoFile::Before before = std::exchange(file.before, {});
  if (before.otherChanges == otherChanges() && before.tracksAndMarkers == tracksAndMarkers()) {
    platform::removeFile(undoPath(kOfOpenBracket));
    overlay.undo = std::move(before.undo);
    overlay.lastEdit = before.lastEdit;
    overlay.pendingAfterUndo = before.pendingAfterUndo;
    file.inForce = before.inForce;
  } else {
    platform::removeFile(undoPath(kBefore));
    if (file.saved) platform::renameFile(undoPath(kOfOpenBracket), undoPath(kBefore));
    file.inForce = true;
    ++overlay.lastEdit;
  }
  file.saved = false;
  return file.brackets;
}

bool restoreUndoFile(bool gridDoubled) {
  const std::string before = undoPath(kBefore);
  if (!platform::fileExists(before)) return false;
  const HalvedGrid grid(gridDoubled);
  const std::string now = undoPath(kAfter);
  UndoFile& file = activeDb->overlay->file;
  file.saved = true;  // so that edits of the save's own repairs leave the file alone
  const bool isKept = saveBoard(now);
  file.saved = false;
  if (!isKept || !loadBoard(before)) return false;
  platform::renameFile(now, before);
  return true;
}
