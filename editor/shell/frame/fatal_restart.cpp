// The way out after a fault: save the board, start the editor anew on it, and never in a loop.
//
// Nothing here may rely on the state that the fault has left. So the names are copied first, the
// board is saved by a copy of the process, and should the rest fail as well, the new editor takes
// this process's place.
#include "editor/shell/frame/fatal_restart.h"

#include <cstdlib>
#include <string>
#include <vector>

#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/library/footprint_copy.h"
#include "editor/shell/settings/options.h"
#include "platform/boxes.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/process.h"
#include "zibdb.h"

std::string launcherPath;
int startUpComplete = 0;

namespace {

constexpr int kFaultStatus = 99999;
constexpr int kLongestSave = 60;  ///< seconds
constexpr int kLongestBox = 20;
constexpr int kFaultsInARow = 3;
constexpr int64_t kSteadyRun = 60'000;  ///< milliseconds after which a fault is the first again

const int64_t startedAt = platform::milliseconds();

/// Part of the environment, so that the next editor knows. Changed in place: a signal handler may.
char restarts[] = "VANTRY_RESTARTS=0";
char& faultsInARow = restarts[sizeof restarts - 2];

/// The launcher, what it is told, and a null.
char* successor[6] = {};

struct Rescue {
  bool begun = false;
  std::string file;  ///< empty: it was not saved
  bool boardLoaded = false;
};
Rescue rescue;
bool isCopy = false;    ///< this process only saves the board
bool isEnding = false;  ///< FatalRestart is at work

int countFault() {
  if (platform::milliseconds() - startedAt >= kSteadyRun) faultsInARow = '0';
  return ++faultsInARow - '0';
}

/// From a signal handler: nothing but what is there already.
void startSuccessor() {
  if (hasSwitch('k') || ++faultsInARow - '0' >= kFaultsInARow) std::_Exit(EXIT_FAILURE);
  platform::replaceProcess(successor);
}

void chooseSuccessor() {
  const bool saved = !rescue.file.empty();
  char** next = successor;
  const auto add = [&](const char* argument) { *next++ = const_cast<char*>(argument); };
  add(launcherPath.c_str());
  if (saved) {
    const bool isLibrary = hasSwitch('l') && !hasSwitch('p') && !hasSwitch('b');
    add("-E");
    if (hasSwitch('p'))
      add("-P");
    else if (hasSwitch('b'))
      add("-B");
    else if (isLibrary)
      add("-L");
    const bool isFirst = rescue.file == platform::workingFolder() + "/Backup0.zib";
    add(!isFirst ? rescue.file.c_str() : isLibrary ? "backup1" : "backup0");
  }
  const bool hasNoFile = rescue.boardLoaded && !saved && isUntitled();
  if (!hasNoFile) add(*CurrentBoardName ? CurrentBoardName : LoadFilename);
  add(nullptr);
}

template <int (*save)(const char* path)>
bool saveApart(const char* path) {
  const auto saveInCopy = [path] {
    isCopy = true;
    Flags['b' - 'a'] = 1;  // nobody could answer it
    return save(path) == 1;
  };
  return platform::runApart(saveInCopy, kLongestSave);
}

/// Saves the board, once, whatever comes after.
void saveBoard() {
  if (rescue.begun) return;
  rescue.begun = true;
  Mode = {};
  abandonWork(BoardDb);
  rescue.boardLoaded = isBoardLoaded();
  if (ApplicWindow && startUpComplete && rescue.boardLoaded && !DebugMode) {
    rescue.file = writeRescue(CurrentBoardName, saveApart<EmergencySave>);
  }
  keepFootprintCopy(saveApart<saveFootprintCopy>);
  chooseSuccessor();
}

void startSuccessorBeside() {
  std::vector<std::string> told;
  for (char** argument = successor + 1; *argument; ++argument) told.push_back(*argument);
  IpcSpawn(launcherPath.c_str(), platform::joinArguments(told).c_str());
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

void prepareForFaults() {
  if (const char* before = std::getenv("VANTRY_RESTARTS"))
    if (*before >= '0' && *before < '0' + kFaultsInARow) faultsInARow = *before;
  putenv(restarts);
  chooseSuccessor();
  platform::setLastResort(startSuccessor);
}

void saveOpenWork() {
  abandonWork(BoardDb);
  if (areChangesGivenUp()) forgetBackups(CurrentBoardName);
  if (isBoardModified() && !areChangesGivenUp())
    saveBoard();
  else
    keepFootprintCopy(saveApart<saveFootprintCopy>);
}

void ExceptionReport(const platform::Fault& fault) {
  const char* what = "Unknown exception";
  if (fault.kind == platform::Fault::Read) what = "Read Exception";
  if (fault.kind == platform::Fault::Write) what = "Write Exception";
  char text[80];
  std::snprintf(text, sizeof text, "%s at %lX", what, static_cast<unsigned long>(fault.address));
  LogStr(text);
  saveBoard();
  platform::callLastResortIn(kLongestBox);  // it may never be answered, or not even appear
  platform::takeLocksAgain();
  UMessage(text);
  FatalRestart(kFaultStatus);
}

void FatalRestart(int status) {
  if (isCopy) std::_Exit(EXIT_FAILURE);
  if (isEnding) std::abort();  // the last resort answers it
  isEnding = true;
  saveBoard();
  const int faults = countFault();
  const char* const reason = reasonToEnd(faults);
  LogOpenWindows();
  MsgHistoryDump();
  FrameShutDown();
  if (hasSwitch('k')) platform::endProcess(status);
  if (reason)
    reportEnd(reason);
  else if (!DebugMode)
    startSuccessorBeside();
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
