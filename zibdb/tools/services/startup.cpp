// Start-up and the end: the handshake with which every program begins, and the one place where
// every fatal error ends the process.
#include <cstdio>
#include <cstdlib>
#include <string>

#include "messages/library.h"
#include "platform/faults.h"
#include "platform/files.h"
#include "platform/process.h"
#include "zibdb/config.h"
#include "zibdb/core/files/board_save.h"
#include "zibdb/core/runtime/heaps.h"
#include "zibdb/database.h"
#include "zibdb/database_visit.h"
#include "zibdb/message_file.h"
#include "zibdb/message_format.h"
#include "zibdb/tools.h"
#include "zibdb/tools/libraries/library_state.h"

LibraryState library;

namespace {

using namespace texts::services;

constexpr int kFatalStatus = 6;
constexpr char kMainProgram[] = "ZORVA.EXE";

/// "Error code 5214.012 (text)"
std::string fatalMessage(int code, const char* text) {
  char number[32];
  std::snprintf(number, sizeof number, "%04d.%03d", code / 1000, code % 1000);
  std::string message = std::string("Error code ") + number;
  if (*text) message += std::string(" (") + text + ")";
  return message;
}

void openMessages() {
  char path[kPathSize];
  if (!SwFindFile("vantry.ctl", path)) UFatalError(32908, "Cannot find VANTRY.CTL");
  const std::string installed = platform::installationFolder() + "/vantry.ctl";
  const bool isSound = isSoundMessageFile(path);
  if (!isSound) LogStrStr("The message file is damaged: ", path);
  if (!LangInit(isSound ? path : installed.c_str())) UFatalError(32909, "Cannot read VANTRY.CTL");
}

}  // namespace

int DllInit(int version, void*, void* ownerWindow, FatalCallback fatal, const char* caption) {
  if (library.ownerWindow && library.ownerWindow != ownerWindow) {
    showErrorBox(ownerWindow, caption, messageText(kInUseBy, library.caption));
    return 0;
  }
  library.caption = caption;
  if (version != kLibraryVersion) UFatalError(32903, "Incompatible version of Library");
  openMessages();
  if (!heapsRunning() && HeapInit() != 1) {
    UMessage(LangStr(kHeapsCannotStart));
    return 0;
  }
  library.ownerWindow = ownerWindow;
  library.fatal = fatal;
  platform::removeAbandonedFolders();
  return 1;
}

void UDllReset() {
  library.ownerWindow = nullptr;
  library.fatal = nullptr;
  OutMode(kOutputOff);
}

void UFatalError(int code, const char* text) {
  const std::string message = fatalMessage(code, text);
  const auto show = [&] { showErrorBox(nullptr, library.caption, message); };
  if (library.handlingFatal) {
    show();
    platform::endProcess(kFatalStatus);
  }
  library.handlingFatal = true;
  LogStr(message.c_str());
  if (DebugEnabled) show();
  DatabaseVisit::endAll();
  forgetUnfinishedSave();
  if (library.fatal) library.fatal(kFatalStatus);
  if (!DebugEnabled) show();
  UDllReset();
  platform::endProcess(kFatalStatus);
}

void abandonWork(int database) {
  DatabaseVisit::endAll();
  forgetUnfinishedSave();
  activateIfOpen(database);
}

void DebugSync(int mode, int enabled) {
  DebugMode = static_cast<uint8_t>(mode);
  DebugEnabled = static_cast<uint8_t>(enabled);
}

void Chain() {
  const std::string program = platform::findProgram(kMainProgram);
  if (program.empty()) return;
  if (DebugMode) OutFormat("Chain: chaining to %s", program.c_str());
  platform::startProgram(program, {});
}
