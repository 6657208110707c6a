// Where the launcher enters the editor.

#include <cstdio>
#include <cstdlib>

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
  if (hasEnding(StratFilename, ".ZIB")) {  // a shell makes all boards of a folder of *.ZIB
    std::fprintf(stderr, "vantry: the board %s is no strategy\n", StratFilename);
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
