// The frame of a program that does all its work in one go: a hidden window that owns its boxes,
// the handshake with the library, the work, and the word that it is done.
#include <cstdlib>

#include "messages/library.h"
#include "platform/windows.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/tools.h"

/// Comes from the program. Other programs use the library too, and have none.
void EcoMain() __attribute__((weak));

namespace {

constexpr char kTitle[] = "Revmark";
constexpr int kNotStarted = 4;  ///< exit code when the library refuses or there is no work

/// What the switches say of debug output, the first of them that is given.
struct DebugSwitch {
  char letter;
  DebugOutput output;
};
constexpr DebugSwitch kDebugSwitches[] = {
    {'d', kOutputDebugger}, {'a', kOutputFile}, {'f', kOutputKeptFile}};

void chooseDebugOutput() {
  if (!DebugEnabled) return;
  for (const DebugSwitch& choice : kDebugSwitches) {
    if (!hasSwitch(choice.letter)) continue;
    DebugMode = 1;
    OutMode(choice.output);
    return;
  }
}

void endTool() {
  UDllReset();
  if (hasSwitch('s')) Chain();
  ParseClose();
  platform::postQuit(0);
}

intptr_t toolProcedure(platform::WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  switch (message) {
    case platform::WM_COMMAND:
      UMessage(LangStr(texts::services::kProcessed));
      platform::destroyWindow(window);
      return 0;
    case platform::WM_DESTROY:
      endTool();
      return 0;
    case platform::WM_PAINT: {
      const platform::Paint paint(window);
      UDebugTextPaint(&platform::surfaceOf(window));
      return 0;
    }
    case kHelpMessage:
      wParam ? UHelpContext(static_cast<int>(wParam)) : UHelp(kHelpFinder, 0);
      return 0;
    default:
      return platform::defaultProcedure(window, message, wParam, lParam);
  }
}

int runMessages() {
  platform::Message message;
  while (platform::getMessage(message)) platform::dispatchMessage(message);
  return static_cast<int>(message.wParam);
}

}  // namespace

int ToolWinMain(void* instance, void*, const char* commandLine, int) {
  if (!EcoMain) return kNotStarted;
  ParseArgs(commandLine);
  platform::WindowSpec spec;
  spec.className = "Static_Zorva_Vantry_Tool";
  spec.title = kTitle;
  spec.procedure = toolProcedure;
  const platform::WindowId window = platform::createFrame(spec);
  if (!window) return 0;
  if (DllInit(kLibraryVersion, instance, window, ToolFatalCleanup, kTitle) != 1)
    std::exit(kNotStarted);
  UClearKeyStates();
  chooseDebugOutput();

  UWaitCursor();
  EcoMain();
  if (hasSwitch('k')) platform::destroyWindow(window);
  platform::setCursor(platform::Cursor::Arrow);
  platform::postMessage(window, platform::WM_COMMAND);
  return runMessages();
}

/// Returns, so that the error is still shown; then the process ends.
void ToolFatalCleanup(int) {
  UDllReset();
  ParseClose();
}
