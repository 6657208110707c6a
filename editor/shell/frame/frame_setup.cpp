// What happens between the start of the editor and the first message.
#include <cstdlib>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/fatal_restart.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/frame/message_loop.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/options.h"
#include "editor/tools/components/edit_state.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "platform/ipc.h"
#include "platform/keys.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

void* editorInstance = nullptr;

namespace {

using namespace texts::frame;

constexpr char kTitle[] = "Vantry";
constexpr platform::Colour kWorkspace = platform::rgb(128, 128, 128);
constexpr int kTimerPeriod = 30'000;  ///< milliseconds
constexpr int kShowMinimised[] = {2, 6, 7};

// Set once DllInit has succeeded and cleared by the first FrameShutDown, so the library is given
// back once although several ways out call that function.
bool libraryHeld = false;

void createFrame(int showState) {
  ApplicWindow = platform::createFrame({.className = "ZibFrame",
                                        .title = kTitle,
                                        .background = kWorkspace,
                                        .procedure = FrameWndProc});
  LoadPreferences();
  LoadReportSettings();
  platform::showWindow(ApplicWindow);
  // The preference wins over showState: with full screen the minimised start is not even looked
  // at. The preferences must therefore be loaded by now.
  if (prefs.fullScreen) return platform::maximiseWindow(ApplicWindow);
  for (const int minimised : kShowMinimised)
    if (showState == minimised) platform::minimiseWindow(ApplicWindow);
}

void startDebugOutput() {
  if (!DebugEnabled) return;
  // The first switch that is set decides: with both a and d the output goes to kOutputFile.
  // Without any of the three, DebugMode stays as it was.
  const int mode = hasSwitch('a')   ? kOutputFile
                   : hasSwitch('f') ? kOutputKeptFile
                   : hasSwitch('d') ? kOutputDebugger
                                    : kOutputOff;
  if (mode == kOutputOff) return;
  OutMode(mode);
  DebugMode = 1;
}

// The letter must be a lower-case one from a to z, for its distance from a is the index: b sets
// Flags[1].
void setSwitch(char letter, int value) { Flags[letter - 'a'] = static_cast<uint8_t>(value); }

/// Nobody sits there when all changes are dropped, or when the editor ends with a placed board.
void completeSwitches() {
  // This line must come first, since the next one reads the b it may set: w alone gives b and then
  // i, and so does p with k.
  if (hasSwitch('w') || (hasSwitch('p') && hasSwitch('k'))) setSwitch('b', 1);
  if (hasSwitch('b') || hasSwitch('p')) setSwitch('i', 1);
}

/// A connection whose ends lie in one plane or pour needs no track.
void restoreSubnet(DbConn* connection) {
  const int subnet = GeoPinSubnet(connection->fromComp, connection->fromPin);
  // Two pins that both give 0 share nothing, so 0 is ruled out before the comparison; otherwise
  // their connection would be marked as made.
  if (subnet != 0 && subnet == GeoPinSubnet(connection->toComp, connection->toPin))
    connection->flags |= kConnThroughPlane;
}

void offerToEmptyLog() {
  // Only a log that fails the test leads to the question, and only OK empties it.
  if (LogTest() != 1 && UAskOkCancel(LangStr(kLogIsLarge))) LogReset();
}

void listenToOtherPrograms() {
  if (platform::listenToPrograms())
    platform::postWhenReadable(platform::programMessageHandle(), ApplicWindow, kProgramsWrote);
}

void startRecorder() {
  if (hasSwitch('c') && !RecorderOpen("TEST.REC")) ComErrVoid(34167);
}

/// The desktop has sized the frame meanwhile, which counts before windows are placed in it.
void settleFrame() {
  platform::pollKeys();
  platform::Message message;
  // Both limits are WM_SIZE, so only size messages are taken out here; others stay in the queue
  // for the message loop.
  while (platform::takeMessage(message, ApplicWindow, platform::WM_SIZE, platform::WM_SIZE))
    platform::dispatchMessage(message);
}

/// The modes in which the person likes to begin. Below placing that reconnects, edits are checked.
void enterPreferredModes() {
  // Runs with b or p are no person's either: completeSwitches has set i for them.
  const bool isPerson = !hasSwitch('i') && !hasSwitch('e') && !hasSwitch('n') && !hasSwitch('l');
  const bool reconnects = prefs.instantaneousReconnMode;
  if (isPerson && (reconnects || prefs.activateOnLineDrc)) UPostCommand(cmd::kOnlineChecks);
  if (isPerson && reconnects) UPostCommand(cmd::kPlaceMode);
  // The preference is cleared before the command goes out, so its handler finds 0 and not the
  // loaded value.
  if (std::exchange(prefs.allowCompEdits, 0)) sendToFrame(cmd::kComponentEdits);
}

}  // namespace

void placeFirstWindow() {
  if (void* const child = activeWindow()) {
    if (prefs.fullWindow) {
      platform::maximiseWindow(child);
    } else if (!hasSwitch('d')) {
      // Restored first, so that the move applies to a window in its normal state. With switch d
      // the window keeps the place it has.
      platform::restoreWindow(child);
      platform::moveWindow(child, platform::clientRect(ClientWindow));
    }
  }
  USetCursor(kCursorArrow);
}

int FrameCreateClient() {
  UMenuInit(ApplicWindow);
  UMenuRefresh();
  ClientWindow = platform::createClientArea(ApplicWindow,
                                            {.background = kWorkspace, .procedure = ClientWndProc},
                                            cmd::kWindowPopup, cmd::kFirstWindowInMenu);
  if (!ClientWindow) return 0;
  platform::showWindow(ClientWindow);
  // Size messages that came earlier found no area to lay out, so the layout is run once by hand.
  FrameArrange(ApplicWindow, platform::kSizeRestored, 0);
  return 1;
}

// The order matters: DllInit needs the frame, and the switches must be completed before b and i
// are asked about. After a return of 0 the caller still runs FrameShutDown, which does nothing
// unless the library was held.
int InitFrame(int showState) {
  createFrame(showState);
  if (DllInit(kLibraryVersion, editorInstance, ApplicWindow, FatalRestart, kTitle) != 1) return 0;
  libraryHeld = true;
  startDebugOutput();
  completeSwitches();
  DebugSync(DebugMode, DebugEnabled);
  ToolbarInit();
  StatusInit();
  RegisterSubnetRestorationCallback(restoreSubnet);
  if (!FrameCreateClient()) return 0;

  offerToEmptyLog();
  listenToOtherPrograms();
  startRecorder();
  platform::startTimer(ApplicWindow, kFrameTimer, kTimerPeriod);
  loadStrokeFont();
  if (!LoadStartupBoard()) return 0;
  settleFrame();
  if (!UiFontInit()) return 0;
  setSwitch('n', 0);
  placeFirstWindow();
  // Until here a fault writes no rescue of the board and starts no new editor, since both
  // saveBoard and reasonToEnd look at this.
  startUpComplete = 1;
  if (!hasSwitch('b') && !hasSwitch('e')) tellOfRescues(untitledName());
  if (!hasSwitch('b') && !hasSwitch('l')) tellOfRescues(kFootprintWork);

  enterPreferredModes();
  // With b and p together only UpInit may start the batch, or it would be started twice.
  if (hasSwitch('b') && !hasSwitch('p')) startBatchRouting();
  if (hasSwitch('p') && Ui) UpInit();  // which starts the batch
  return 1;
}

void FrameShutDown() {
  if (DebugMode) OutStr("FrameShutDown:");
  // The flag falls before the work is done, so a fault further down, whose way out calls this
  // function again, does not repeat it.
  if (!std::exchange(libraryHeld, false)) return;
  if (DebugMode) OutStr("FrameShutDown: Ready to do SwClose");
  UHelpQuit();
  RecorderClose();
  // Once these are null, LogOpenWindows returns at once and saveBoard writes no rescue of the
  // board; both have to run before this.
  ApplicWindow = ClientWindow = nullptr;
  if (DebugMode) {
    OutStr("FrameShutDown: SwClose done");
    OutStr("FrameShutDown: done.");
  }
  UDllReset();
}

int NotCompatibleDLL(const char* component, const char* version) {
  constexpr std::string_view kOwnVersion = "9.2.3";
  std::string_view number = version;
  if (!number.empty() && std::isalpha(static_cast<unsigned char>(number.back())))
    number.remove_suffix(1);
  if (number == kOwnVersion) return 0;
  UWarning(LangStr(kIncompatibleTitle), messageText(kIncompatible, component, version).c_str());
  return 1;
}
