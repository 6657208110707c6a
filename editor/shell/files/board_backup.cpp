// Safety copies: the numbered backups, by command and by the clock, and the one after a fault.
#include <algorithm>
#include <climits>
#include <utility>

#include "editor/shell/commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/footprint_copy.h"
#include "editor/shell/scopes.h"
#include "messages/shell.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/backups.h"
#include "zibdb/database_visit.h"

uint32_t LastTick = 0;

namespace {

using namespace texts::board_backup;

constexpr int64_t kMinute = 60'000;  ///< milliseconds

int64_t sinceLastBackup = 0;  ///< milliseconds of active editing

/// Milliseconds since the last call, 0 before there was a board.
uint32_t takeElapsed() {
  const uint32_t now = std::max(platform::ticks(), 1u);
  const uint32_t before = std::exchange(LastTick, now);
  return before ? now - before : 0;
}

void countActiveTime(dbView& header, uint32_t elapsed) {
  const int64_t active = int64_t{header.activeMilliseconds} + elapsed;
  header.activeMilliseconds = static_cast<int32_t>(std::min<int64_t>(active, INT_MAX));
  DbPut(&header);
  sinceLastBackup += elapsed;
}

}  // namespace

int backUp(bool replacesNewest) {
  WaitCursor wait;
  Writing writing;
  if (!DbBackup(replacesNewest)) return 0;
  if (isBoardModified()) noteCopy(CurrentBoardName, platform::fullName(backupName(1)));
  return 1;
}

void AutoBackupTick() {
  const uint32_t elapsed = takeElapsed();
  if (!elapsed || UDIsOpen() || !std::exchange(UserActive, 0)) return;
  const DatabaseVisit visit;  // the library manager has a database of its own in front
  activateIfOpen(BoardDb);
  dbView header = boardHeader();
  if (!header.loaded) return;
  countActiveTime(header, elapsed);
  if (header.backupMinutes > 0 && sinceLastBackup > header.backupMinutes * kMinute) {
    sinceLastBackup = 0;
    UStatusText(LangStr(kAutomaticBackup));
    FileDispatch(cmd::kBackup);
    keepFootprintCopy([](const char* path) { return saveFootprintCopy(path) == 1; });
  }
  UStatusClearMenuHelp();
}

// This runs in a copy of the process that has no windows: nothing may be shown or asked.
int EmergencySave(const char* path) {
  if (!isBoardLoaded()) return 0;
  checkEnvironment();
  // A fault may have cut an edit off that had created them, and put nothing into them yet.
  for (int id = boardHeader().connectionCount; id > 0; --id)
    if (!ConnGetPtr(id)) ConnDelete(id);
  changeHeader([](dbView& header) { header.flags &= ~kBoardReadOnly; });
  return DbSave(path, 0);
}
