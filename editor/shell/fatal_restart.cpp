// The way out after a fault: save the board, start the editor anew on it, and never in a loop.
//
// Nothing here may rely on the state that the fault has left. So the names are copied first, the
// board is saved by a copy of the process, and should the rest fail as well, the new editor takes
// this process's place.
#include "editor/shell/fatal_restart.h"

#include <cstdlib>
#include <string>

#include "editor/shell/board_commands.h"
#include "editor/shell/frame.h"
#include "editor/shell/modes.h"
#include "editor/shell/options.h"
#include "platform/boxes.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "zibdb.h"

std::string launcherPath;
int startUpComplete = 0;

namespace {

constexpr int kFaultStatus = 99999;
constexpr int kLongestSave = 60;  ///< seconds
constexpr char kRestartCount[] = "VANTRY_RESTARTS";
constexpr int kFaultsInARow = 3;
constexpr int64_t kSteadyRun = 60'000;  ///< milliseconds after which a fault is the first again

const int64_t startedAt = platform::milliseconds();

/// What is known of the board before anything is given back.
struct Rescue {
  bool begun = false;
  bool saved = false;
  bool boardLoaded = false;
  std::string arguments;  ///< of the new editor
};
Rescue rescue;
bool isCopy = false;    ///< this process only saves the board
bool isEnding = false;  ///< FatalRestart is at work

int countFault() {
  const char* before = std::getenv(kRestartCount);
  const bool isSteady = platform::milliseconds() - startedAt >= kSteadyRun;
  const int faults = (before && !isSteady ? std::atoi(before) : 0) + 1;
  setenv(kRestartCount, std::to_string(faults).c_str(), 1);
  return faults;
}

std::string restartArguments(bool saved) {
  std::string switches;
  if (saved) {
    if (hasSwitch('p'))
      switches = "-E -P backup0 ";
    else if (hasSwitch('b'))
      switches = "-E -B backup0 ";
    else if (hasSwitch('l'))
      switches = "-E -L backup1 ";
    else
      switches = "-E backup0 ";
  }
  return switches + '"' + (*CurrentBoardName ? CurrentBoardName : LoadFilename) + '"';
}

/// Saves the board, once, whatever comes after.
void saveBoard() {
  if (rescue.begun) return;
  rescue.begun = true;
  Mode = {};
  abandonWork(BoardDb);
  dbView header;
  DbGet(&header);
  rescue.boardLoaded = header.loaded != 0;
  if (ApplicWindow && startUpComplete && rescue.boardLoaded && !DebugMode) {
    rescue.saved = platform::runApart(
        [] {
          isCopy = true;
          Flags['b' - 'a'] = 1;  // nobody could answer it
          return EmergencySave() == 1;
        },
        kLongestSave);
  }
  rescue.arguments = restartArguments(rescue.saved);
}

/// A last word, which batch runs find in the log only.
void reportEnd(const char* text) {
  LogStr(text);
  if (hasSwitch('b')) return;
  platform::showBox(nullptr, platform::Icon::Error, platform::Buttons::Ok, "Error", text);
}

/// Why no new editor can make sense, null when one can.
const char* reasonToEnd(int faults) {
  if (!startUpComplete) return "Sorry, cannot initialize software.  Try restarting.";
  if (!rescue.boardLoaded || faults >= kFaultsInARow)
    return "Sorry, unable to load this database.  Try a backup.";
  return nullptr;
}

}  // namespace

void saveOpenWork() {
  abandonWork(BoardDb);
  dbView header;
  DbGet(&header);
  if (header.loaded && header.modified) saveBoard();
}

void ExceptionReport(const platform::Fault& fault) {
  const char* what = "Unknown exception";
  if (fault.kind == platform::Fault::Read) what = "Read Exception";
  if (fault.kind == platform::Fault::Write) what = "Write Exception";
  char text[80];
  std::snprintf(text, sizeof text, "%s at %lX", what, static_cast<unsigned long>(fault.address));
  LogStr(text);
  saveBoard();  // before a box that may never be answered
  UMessage(text);
  FatalRestart(kFaultStatus);
}

void FatalRestart(int status) {
  if (isCopy) std::_Exit(EXIT_FAILURE);
  if (isEnding) std::abort();  // which the successor answers
  isEnding = true;
  saveBoard();
  const int faults = countFault();
  const char* const reason = reasonToEnd(faults);
  if (!reason && !hasSwitch('k'))
    platform::replaceOnFault(kLongestSave, launcherPath,
                             platform::splitArguments(rescue.arguments));
  LogOpenWindows();
  MsgHistoryDump();
  FrameShutDown();
  if (hasSwitch('k')) platform::endProcess(status);
  if (reason)
    reportEnd(reason);
  else if (!DebugMode)
    IpcSpawn(launcherPath.c_str(), rescue.arguments.c_str());
  platform::endProcess(status);
}

void LogOpenWindows() {
  if (!ClientWindow) return;
  LogStr("Windows which were open at time of error:");
  for (void* window : platform::childrenOf(ClientWindow)) {
    if (platform::ownerOf(window)) continue;
    const WinBlock* block = WinBlockOf(window);
    if (!block) {
      LogStr("\tUninitialized child window");
      continue;
    }
    const char* prefix = "\tChild: ";
    if (window == activeWindow())
      prefix = "\tActiveWindow: ";
    else if (&block->record == Ui)
      prefix = "\tUi: ";
    else if (platform::isMinimised(window))
      prefix = "\tIcon: ";
    char kind[256] = "";
    LangTest(block->record.kind, 255, kind);
    LogStr((std::string(prefix) + kind).c_str());
  }
  LogStr("End-of-list");
}
