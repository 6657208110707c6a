// The commands of the File menu.
#include "editor/shell/files/board_commands.h"

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "messages/shell.h"
#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/backups.h"
#include "zibdb/file_fault.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::board_backup;

void backUpNow() {
  if (backUp())
    UStatusTextHold(messageText(kBackedUp, platform::fullName(backupName(1))).c_str());
  else
    UMessage(withFileFault(LangStr(kBackupFailed)).c_str());
}

/// The grid of the new board is as its file has it; online checks may need it doubled.
void open() {
  if (!FileMaybeSave(0)) return;
  OpenBoard();
  if (Ui && Ui->kind == kRouteWindow && UiVerifyGridDoubling()) toggleGridDoubling();
}

void startNew() {
  if (FileMaybeSave(0)) NewBoard();
}

void save() { FileSave(1, 0, 0); }
void saveAs() { FileSaveAs(0, 0); }

void closeBoard() {
  if (!FileMaybeSave(1)) return;
  letGoEverywhere();
  NewUntitledBoard();
  leaveOwnFolders();
}

/// What is closed is what the person sees: density map, library or board.
void close() {
  if (Ui && Ui->kind == kDensityWindow)
    platform::sendMessage(activeWindow(), platform::WM_CLOSE);
  else if (LibManUsesOwnDb() || (Ui && Ui->kind == kLibraryWindow))
    sendToFrame(kLibraryWindow);
  else
    closeBoard();
}

constexpr Action kActions[] = {
#define FILES(...) asAct<__VA_ARGS__>
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

}  // namespace

int FileDispatch(int command) {
  if (const Act act = actOn(kActions, command)) return act(command);
  ComErrInt(31999, command);
}
