// Where the launcher enters the editor, and the one message loop.
#include <cstdio>
#include <cstdlib>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/fatal_restart.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/message_loop.h"
#include "platform/process.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/strange_argument.h"

int exitStatus = 0;

namespace {

constexpr int kNotStarted = 1;  ///< exit status

/// Background work goes on back to back for as long as nothing waits, and never with a message in
/// the queue.
void runBusySteps() {
  while (Mode.busy && !platform::messageWaiting()) {
    void* const child = activeWindow();
    if (!child) ComErrInt(31257, 0);
    platform::sendMessage(child, platform::WM_COMMAND, IDM_IDLE);
    UserActive = 1;
  }
}

/// Windows may be unseen on purpose, and a batch that ends by itself needs none.
bool wouldWaitUnseen() {
  const bool places = hasSwitch('p'), routes = hasSwitch('b') || hasSwitch('w');
  const bool ends =
      hasSwitch('v') || (hasSwitch('k') ? places || routes : hasSwitch('w') && !places);
  return !ends && !std::getenv("QT_QPA_PLATFORM") && !platform::hasDisplay();
}

/// The second file gets the board. Whoever has left it out has put the strategy in its place.
bool wouldReplaceStrategy() { return hasSwitch('k') && hasEnding(SaveFilename, ".SF"); }

}  // namespace

int runMessageLoop() {
  platform::Message message;
  while (platform::getMessage(message)) {
    platform::dispatchMessage(message);
    if (!platform::messageWaiting()) {
      readProgramMessages();
      sendToFrame(IDM_IDLE);
    }
    runBusySteps();
    UClearKeyStates();
  }
  return static_cast<int>(message.wParam);
}

extern "C" int EditorEntry(void* instance, void* previous, const char* commandLine, int showState) {
  if (previous) return 0;
  editorInstance = instance;
  if (launcherPath.empty()) launcherPath = platform::findProgram("vantry");
  ParseArgs(commandLine);
  constexpr char kSwitches[] = "abcdefghiklnpsvwz";
  constexpr int kMostFiles = 3;
  if (const std::string strange = strangeArgument(kSwitches, kMostFiles); !strange.empty()) {
    std::fprintf(stderr, "vantry: %s\n", strange.c_str());
    return EXIT_FAILURE;
  }
  if (wouldWaitUnseen()) {
    std::fputs(
        "vantry: there is no display; without one it runs only what ends by itself (-b -k, -p "
        "-k)\n",
        stderr);
    return EXIT_FAILURE;
  }
  if (wouldReplaceStrategy()) {
    std::fprintf(stderr, "vantry: the board would be written over the strategy %s\n", SaveFilename);
    return EXIT_FAILURE;
  }
  prepareForFaults();

  int result = 0;
  const std::optional<platform::Fault> fault = platform::runGuarded([&] {
    if (InitFrame(showState) == 1) {
      result = runMessageLoop();
      return;
    }
    if (hasSwitch('s')) Chain();
    result = exitStatus ? exitStatus : regressionDone ? 0 : kNotStarted;
  });
  if (fault) ExceptionReport(*fault);
  FrameShutDown();
  ParseClose();
  return result;
}
