// The frame's own window and the area inside it: who gets which message.
#include "editor/shell/frame/frame_window.h"

#include <deque>
#include <optional>

#include "editor/base/preferences.h"
#include "editor/router/router_commands.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/fatal_restart.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/message_loop.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menu_bar.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/options.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/shell.h"
#include "platform/faults.h"
#include "platform/ipc.h"
#include "platform/menus.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"

using namespace platform;

void* ApplicWindow = nullptr;
void* ClientWindow = nullptr;
int toolbarHeight = 0;
int infoHeight = 0;
int UserActive = 0;
int helpPickMode = 0;

namespace {

using namespace texts::frame;

constexpr int kAreaHelp = 34108;  ///< help context

int lastMenuItem = 0;  ///< under the pointer, for F1

// Filled when kProgramsWrote arrives and emptied by readProgramMessages, so that a message is
// acted on at a time the editor chooses and not in the middle of another one.
std::deque<ProgramMessage> fromPrograms;

// ---------------------------------------------------------------- commands and keys

/// Frame and options first, then the active window.
int offerCommand(int command) {
  // These two come before anybody is offered the command, so its receiver finds the run and the
  // waiting view already dealt with.
  stopRunFor(command);
  takeUpWaitingView();
  if (FrameCommand(command)) return 1;
  void* const child = activeWindow();
  // Without an active window the command counts as unused; otherwise any answer but 0 means that
  // the window has used it.
  return child && sendMessage(child, WM_COMMAND, command) != 0;
}

/// Nobody had a use for it. The list of windows is left to the platform.
void tellOfUnusedItem(int command) {
  const bool namesWindow = command >= cmd::kFirstWindowInMenu && command < cmd::kHelpPopup;
  // Only a command that has an item in the menu bar earns the beep; others pass in silence.
  if (namesWindow || !hasItem(menuBar(), command)) return;
  UStatusBeep(LangStr(Ui && isDesignKind(Ui->kind) ? kNoUseWithTool : kNoUseInWindow));
}

intptr_t onCommand(intptr_t wParam, intptr_t lParam) {
  // Only the low 16 bits name the command: 0x17594 is taken as 0x7594.
  const int command = static_cast<int>(wParam & 0xFFFF);
  // Nobody did anything when the loop reports that nothing waits.
  if (command == IDM_IDLE) return FrameCommand(command);
  lastMenuItem = 0;
  UStatusClearMenuHelp();
  UserActive = 1;
  // In this mode the command is spent on the question: its number serves as the help context, and
  // nobody is offered it.
  if (helpPickMode) {
    helpOnPicked(command);
    return 1;
  }
  if (DebugMode) OutFormat("FrameWndProc:FrameCommnad %ld", static_cast<long>(command));
  if (offerCommand(command)) return 1;
  tellOfUnusedItem(command);
  return defaultProcedure(ApplicWindow, WM_COMMAND, wParam, lParam);
}

void onMenuSelect(int item, int selection) {
  // Anything that is not a plain item leaves 0 behind, so F1 then beeps and does not explain the
  // item passed before.
  const bool isItem = selection == kMenuItem && item != 0;
  lastMenuItem = isItem ? item : 0;
  if (isItem)
    UStatusMenuHelp(item);
  else
    UStatusClearMenuHelp();
}

void onF1InMenu() {
  if (lastMenuItem)
    UHelpContext(lastMenuItem);
  else
    UStatusBeep(LangStr(kNoMenuItem));
}

/// Alt with these letters belongs to commands, not to the menu bar.
bool isCommandLetter(intptr_t letter) {
  return letter == 'D' || letter == 'M' || letter == 'S' || letter == 'Z' || letter == 'd' ||
         letter == 'm' || letter == 's' || letter == 'z';
}

void onActivate(bool activated) {
  constexpr int kMovesAfterActivation = 3;
  if (!prefs.fullScreenCursor) return;
  if (activated) return pauseCrosshair(kMovesAfterActivation);
  fullCursor.skip = -1;  // off until the frame is active again
  eraseCrosshair();
}

// ---------------------------------------------------------------- the end

intptr_t onClose() {
  // Every refusal returns before anything is taken down, so a cancelled close leaves the editor as
  // it was. Only after that are the backups forgotten, and the timer is stopped before the window
  // goes.
  if (LibManIsOpen() && !LibManClose()) return 0;
  if (FileMaybeSave(1) != 1) return 0;
  if (!hasSwitch('b')) forgetBackups(CurrentBoardName);  // a batch may have failed to save
  stopTimer(ApplicWindow, kFrameTimer);
  destroyWindow(ApplicWindow);
  return 0;
}

/// The desktop asks. Who answers No to saving wants no rescue either. Under a dialog the library
/// manager stays, for the session may go on after all; its footprint is rescued at the end.
intptr_t onSessionEnd() {
  // Declared out here so that the visit lasts until the function returns: under a dialog another
  // database may be active, and the question about saving has to concern the board's.
  std::optional<DatabaseVisit> toBoard;
  if (UDIsOpen())
    toBoard.emplace(), activateIfOpen(BoardDb);
  else if (LibManIsOpen() && !LibManClose())
    return 0;
  if (FileMaybeSave(0) != 1) return 0;
  // WM_ENDSESSION runs saveOpenWork, which sees this mark, forgets the backups and writes no
  // rescue of the board.
  giveUpChanges();
  return 1;
}

void onDestroy() {
  // The tool is told to let go while Ui still points to it; only then are the pointers cleared and
  // the views closed.
  if (Ui) UiRouteCommand(IDM_LET_GO);
  Ui = nullptr;
  UiView = nullptr;
  const bool chains = hasSwitch('s');
  const bool endsAtOnce = hasSwitch('k');
  UiClose();
  FrameShutDown();
  if (chains) Chain();
  // The process ends right here, so neither ParseClose nor the rest of the message loop is
  // reached. Chain has to come before it.
  if (endsAtOnce) endProcess(exitStatus);
  ParseClose();
  postQuit(exitStatus);
}

// ---------------------------------------------------------------- layout

void* childOfClass(const char* name) {
  // The first match counts. Null is a normal result, as the toolbar may not have been made yet,
  // and FrameArrange checks for it.
  for (void* child : childrenOf(ApplicWindow))
    if (className(child) == name) return child;
  return nullptr;
}

/// A window that fills the area goes on filling it.
void arrangeClientArea(const Rect& place) {
  // Measured before the move, as the old size is what tells which windows filled the area. If it
  // grows from 800 by 600 to 1000 by 700, a child of 800 by 600 grows along and one of 400 by 300
  // stays. Only the size is compared, not the position.
  const Rect before = clientRect(ClientWindow);
  moveWindow(ClientWindow, place);
  const Rect after = clientRect(ClientWindow);
  for (WindowId const child : childrenOf(ClientWindow)) {
    const Rect window = windowRect(child);
    const bool fills = window.width() == before.width() && window.height() == before.height();
    if (fills && !isMinimised(child) && !isMaximised(child)) moveWindow(child, after);
  }
}

intptr_t onHelpClick(int context) {
  helpOnPicked(context);
  return 0;
}

// ---------------------------------------------------------------- the frame's messages
// Each of these answers some messages; what gives no answer has its default treatment.

using Answered = std::optional<intptr_t>;

Answered answerLife(int message, intptr_t wParam) {
  switch (message) {
    case WM_CLOSE:
      return onClose();
    case WM_DESTROY:
      onDestroy();
      return 0;
    case WM_QUERYENDSESSION:
      return onSessionEnd();
    case WM_ENDSESSION:
      if (!wParam) return {};  // the session goes on after all
      // The rescue must come first: FrameShutDown clears ApplicWindow, without which saveBoard
      // writes no board.
      saveOpenWork();
      FrameShutDown();
      ParseClose();
      return 0;
    case WM_TIMER:
      // The merge has its own timer; every other one, such as the frame's with its 30 seconds,
      // refreshes the notes and drives the backup.
      if (wParam == kMergeTimer) return lookAtMerge(), 0;
      keepNotesFresh();
      AutoBackupTick();
      return 0;
    case kProgramsWrote:
      // Takes everything that is waiting, so one notice is enough for several messages.
      while (std::optional<ProgramMessage> told = nextProgramMessage())
        fromPrograms.push_back(std::move(*told));
      return 0;
    default:
      return {};
  }
}

Answered answerWindow(int message, intptr_t wParam, intptr_t lParam) {
  constexpr int kMovesAfterSizing = 8;
  switch (message) {
    case WM_SIZE:
      pauseCrosshair(kMovesAfterSizing);
      FrameArrange(ApplicWindow, static_cast<int>(wParam), lParam);
      return 0;
    case WM_ACTIVATE:
      onActivate(wParam != 0);
      return 1;
    case WM_NCMOUSEMOVE:
      eraseCrosshair();
      return 1;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      // A key without a command stays unanswered, so the platform can still use it.
      if (!doKeyDown(static_cast<int>(wParam), static_cast<uint32_t>(lParam))) return {};
      return 0;
    case WM_SYSCOMMAND:
      if (wParam != SC_KEYMENU || !isCommandLetter(lParam)) return {};
      return 0;
    default:
      return {};
  }
}

Answered answerPointer(int message, intptr_t wParam) {
  switch (message) {
    case WM_MOUSEMOVE:
      UserActive = 1;
      [[fallthrough]];
    case WM_SETCURSOR:
    case WM_INITMENU:
      // No answer is given although the cursor is set, so the default treatment of these messages
      // still follows.
      if (helpPickMode) USetCursor(kCursorHelp);
      return {};
    case WM_NCLBUTTONDOWN:
      UserActive = 1;
      // The help mode ends only when the part of the frame that was hit has help of its own;
      // otherwise the mode stays and the click does its usual work.
      if (!helpPickMode || !UHelpObjectKind(static_cast<int>(wParam))) return {};
      setHelpPick(0);
      return 0;
    case WM_RBUTTONDOWN:
      // With this preference the right button is swallowed before the help mode is looked at, so
      // it does not end that mode. Without it, the click ends the mode and is still passed on.
      if (prefs.microsoftStyle) return 0;
      if (helpPickMode) setHelpPick(0);
      return {};
    default:
      return {};
  }
}

Answered answerMenu(int message, intptr_t wParam, intptr_t lParam) {
  switch (message) {
    case WM_COMMAND:
      return onCommand(wParam, lParam);
    case WM_DRAWITEM:
    case WM_MEASUREITEM:
      return OwnerDrawMenu(ApplicWindow, message, wParam, lParam);
    case WM_MENUSELECT:
      onMenuSelect(static_cast<int>(wParam), static_cast<int>(lParam));
      return 0;
    case WM_ENTERIDLE:
      onF1InMenu();
      return 0;
    case kHelpRequest:
      if (wParam)
        UHelpContext(static_cast<int>(wParam));
      else
        UHelp(::kHelpFinder, 0);
      return 0;
    default:
      return {};
  }
}

}  // namespace

// The history comes first, so it also holds messages that the library manager takes for itself.
// Then the four groups are asked in turn until one answers. An answer of 0 counts as one; only an
// empty one lets the message go on to the next group and at last to the default.
intptr_t FrameWndProc(void* window, int message, intptr_t wParam, intptr_t lParam) {
  MsgHistoryAdd(window, message, wParam, lParam);
  if (LibManFrameFilter(window, message, wParam, lParam) == 1) return 1;
  Answered answer = answerMenu(message, wParam, lParam);
  if (!answer) answer = answerPointer(message, wParam);
  if (!answer) answer = answerWindow(message, wParam, lParam);
  if (!answer) answer = answerLife(message, wParam);
  return answer ? *answer : defaultProcedure(window, message, wParam, lParam);
}

intptr_t ClientWndProc(void* window, int message, intptr_t wParam, intptr_t lParam) {
  switch (message) {
    case WM_SETCURSOR:
      if (!helpPickMode) break;
      USetCursor(kCursorHelp);
      // Answering here keeps the default treatment from replacing the help cursor.
      return 1;
    case WM_MOUSEMOVE:
      if (helpPickMode)
        USetCursor(kCursorHelp);
      else
        UStatusClearMenuHelp();
      break;
    case WM_CONTEXTMENU:
      return UiRouteCommand(IDM_CONTEXT_MENU);
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      if (doKeyDown(static_cast<int>(wParam), static_cast<uint32_t>(lParam))) return 0;
      break;
    case WM_LBUTTONDOWN:
      if (helpPickMode) return onHelpClick(kAreaHelp);
      break;
    case WM_RBUTTONDOWN:
      if (prefs.microsoftStyle) return 0;
      if (!helpPickMode) break;
      setHelpPick(0);
      return 0;
    default:
      break;
  }
  return defaultProcedure(window, message, wParam, lParam);
}

// Returns 0 only for a key without a command. A key mapped to IDM_NULL is used up in silence, and
// a command that nobody wants still gives 1, after a beep, so the platform does not act on the key
// as well.
int doKeyDown(int virtualKey, uint32_t keyData) {
  const int command = UKeyToCommand(virtualKey, keyData);
  if (DebugMode) OutFormat("FrameCommand: doKeyDown %u", static_cast<unsigned>(command));
  if (command == 0) return 0;
  if (command == IDM_NULL) return 1;
  // Commands from keys do not pass through FrameWndProc as WM_COMMAND, so the library manager has
  // to be asked here to get its turn before the others.
  if (LibManIsOpen() && LibManFrameFilter(ApplicWindow, WM_COMMAND, command, 0)) return 1;
  if (!offerCommand(command)) UStatusBeep(LangStr(texts::shared::kNoUseHere));
  return 1;
}

// The packed size is ignored and the client rectangle read afresh, which is why FrameCreateClient
// can pass 0.
void FrameArrange(void* window, int sizeType, intptr_t) {
  if (sizeType == kSizeMinimised) return;
  const Rect all = clientRect(window);
  if (void* toolbar = childOfClass("ZibTool"))
    moveWindow(toolbar, {all.left, all.top, all.right, all.top + toolbarHeight});
  // What the bars leave over: in a frame of 600 high with a toolbar of 30 and an info bar of 20,
  // the area reaches from 30 to 580.
  if (ClientWindow)
    arrangeClientArea({all.left, all.top + toolbarHeight, all.right, all.bottom - infoHeight});
  if (infoHeight) StatusInit();
}

void setHelpPick(int on) {
  helpPickMode = on;
  askAboutFrames(on != 0);
  USetCursor(on ? kCursorHelp : kCursorIdle);
}

void helpOnPicked(int context) {
  // The mode ends before the help opens, so the next click or command is carried out again.
  setHelpPick(0);
  UHelpContext(context);
}

void readProgramMessages() {
  openWrittenMeanwhile();
  while (!fromPrograms.empty()) {
    // Taken out of the queue before it is acted on: should the handler lead back here, the message
    // is not handled twice. Messages that arrive meanwhile are added at the end and still found by
    // this loop.
    const ProgramMessage told = std::move(fromPrograms.front());
    fromPrograms.pop_front();
    if (told.name == kFileMessage) PartnerMessage(told.number, told.text.c_str());
    // A request to select is dropped, not kept for later, while the library manager denies it.
    if (told.name == kSelectOnBoard && !LibManDenyRequest())
      ZorvaProbe(told.number, told.text.c_str());
  }
  takeUpMerge();
}
