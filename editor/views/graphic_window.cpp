// The window that shows a board: design, density and library windows are all of this one sort.
//
// Whatever a message makes the editor do may close the window. Nothing here looks at its records
// again before asking whether they are still there.
#include <cstdio>
#include <memory>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/options.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "platform/keys.h"
#include "zibdb.h"

using namespace platform;

// GraphicWindowProc makes the window current, lets the library manager's hook go first, then
// passes the message to onOther and from there, if unknown, to onPointer; their verdict picks the
// default procedure or a result of 0 or 1. A view comes up in two stages: GraphicsCreateWindow
// makes the window and attaches its WinBlock, and a later IDM_ALLOC has the tools accept or refuse
// it. IDM_DEALLOC takes back the second stage, WM_DESTROY both. Between messages the state lies in
// currentGraphicWindow, lastActivated and view.allocated of each block.
WindowId currentGraphicWindow = nullptr;

namespace {

using namespace texts::views;

constexpr int kMovesAfterChange = 3;  ///< without the crosshair
constexpr int kExpertClass = 2;

// The view that was accepted last: takeUp sets it, mere activation does not. destroyView clears
// it, so it does not outlive its window.
WindowId lastActivated = nullptr;

// The result serves as window class and as icon name. For a kind besides these three there is no
// name to return, only the error.
const char* classOf(int kind) {
  switch (kind) {
    case kDesignWindow:
      return "I_DETAILWINDOW";
    case kDensityWindow:
      return "H_DENSITYWINDOW";
    case kLibraryWindow:
      return "J_LIBWINDOW";
    default:
      ComErrInt(34292, kind);
  }
}

// ---------------------------------------------------------------- activation

/// Graphic windows are large and share one zoom: only one is open at a time.
void minimiseOtherViews(WindowId window) {
  for (WindowId const other : childrenOf(ClientWindow)) {
    // Children without a block and those that are not graphic stay as they are.
    const WinBlock* block = WinBlockOf(other);
    if (other != window && block && block->record.graphic && !isMinimised(other))
      minimiseWindow(other);
  }
}

void takeUp(WinBlock& block) {
  // From here on activateView returns early for this window, so a repeated IDM_ALLOC does no harm.
  block.view.allocated = true;
  lastActivated = block.window;
  invalidate(block.window);
  UMenuRefresh();
  UpdateWindowCaption();
}

void refuse(WinBlock& block) {
  // Read and cleared in one step, so that a later refusal does not show an old reason.
  const int reason = std::exchange(block.record.pendingMessage, 0);
  // The text is finished before the window goes: destroying it leads to destroyView, which frees
  // the block whose title is used here.
  char text[600];
  if (reason)
    std::snprintf(text, sizeof text, "%s", LangStr(reason));
  else
    std::snprintf(text, sizeof text, LangStr(kWindowRefused), block.title);
  // A window marked to be kept is only minimised for a userClass of 0 or 1; from 2 on it is
  // destroyed like the others.
  if (block.keep && prefs.userClass < kExpertClass)
    minimiseWindow(block.window);
  else
    destroyWindow(block.window);
  UMessage(text);
}

/// `turn` has made the window current.
void activateView(WindowId window, const ScopedWindow& turn) {
  // A minimised view stays unallocated. takeUpWaitingView makes up for it at the first input after
  // it was restored.
  if (!isBoardLoaded() || isMinimised(window) || WinBlockOf(window)->view.allocated) return;
  minimiseOtherViews(window);
  // Minimising the others and running the command can each close this window, so `turn` is asked
  // after both, and the block is looked up only then.
  const int accepted = turn ? UiRouteCommand(IDM_ALLOC) : 0;
  if (!turn) return;
  WinBlock& block = *WinBlockOf(window);
  accepted ? takeUp(block) : refuse(block);
}

// Leaves view.allocated set. onCommand clears it once it knows that the window is still there;
// destroyView need not, as it frees the block.
void deactivateView(WinBlock& block) {
  if (!block.view.allocated) return;
  UiRouteCommand(IDM_DEALLOC);
}

// ---------------------------------------------------------------- end

void activateAgain() {
  if (WindowId const active = activeWindow()) activateChildFrame(active);
}

void destroyView(WindowId window) {
  if (lastActivated == window) lastActivated = nullptr;
  // This function owns the block from here on, but the window keeps pointing to it until
  // setWindowData below, because IDM_DEALLOC and endModeOf still run for this window.
  std::unique_ptr<WinBlock> block(WinBlockOf(window));
  if (!block) return activateAgain();
  if (block->record.kind == kLibraryWindow && LibManIsOpen()) LibManClose();
  {
    // The inner scope ends `turn` while the block it was made from still exists.
    const ScopedWindow turn(block.get());
    deactivateView(*block);
    if (currentGraphicWindow == window) {
      endModeOf(window);
      currentGraphicWindow = nullptr;
      UMenuInvalidate();
    }
  }
  // The pointer goes before the block does, so a message that arrives during the rest of the
  // destruction cannot reach freed memory.
  setWindowData(window, 0, nullptr);
  block.reset();
  activateAgain();
}

// WM_CLOSE is reported as done afterwards. The default procedure would destroy even a window that
// was only to be minimised.
void closeView(WindowId window) {
  const WinBlock* block = WinBlockOf(window);
  if (block && block->keep)
    minimiseWindow(window);
  else
    destroyWindow(window);
}

// ---------------------------------------------------------------- messages

intptr_t onCommand(WindowId window, int command) {
  ScopedWindow turn(WinBlockOf(window));
  // Allocation and its opposite are dealt with here and do not reach WinGraph as commands of the
  // window.
  if (command == IDM_ALLOC) {
    activateView(window, turn);
    return 0;
  }
  if (command == IDM_DEALLOC) {
    deactivateView(*WinBlockOf(window));
    if (turn) WinBlockOf(window)->view.allocated = false;
    return 0;
  }
  Ui->inCommand = true;
  UStatusFollowWindow(window);
  const int handled = WinGraph(command);
  // Set through Ui but cleared through the window's own block: the command may have made another
  // window current, or closed this one.
  if (turn) WinBlockOf(window)->record.inCommand = false;
  return handled;
}

void onMouseMove(WindowId window, intptr_t packedPoint) {
  UserActive = 1;
  if (helpPickMode) {
    USetCursor(kCursorHelp);
    return;
  }
  const ScopedWindow turn(WinBlockOf(window));
  doMouseMove(packedPoint);
}

void onMouseLeave(WindowId window, bool isCovered) {
  eraseCrosshair();
  leaveEdge();
  const ScopedWindow turn(WinBlockOf(window));
  // When the view is merely covered, pointerLeft is not called, so what is being carried does not
  // go back.
  if (!isCovered) pointerLeft();
}

void onActivate(WindowId window, WindowId left, WindowId activated) {
  if (window == lastActivated) pauseCrosshair(kMovesAfterChange);
  UMenuInvalidate();
  if (left == window && activated != window) {
    // Going over to the library manager ends nothing: the mode goes on and this view remains
    // currentGraphicWindow.
    if (activated && className(activated) == "VANTRY_LIBMAN") return;
    endModeOf(window);
    currentGraphicWindow = nullptr;
    return;
  }
  ScopedWindow turn(WinBlockOf(window));
  // Ending the command may close the window, hence the question right after it.
  UEndCommand();
  if (!turn) return;
  currentGraphicWindow = window;
  if (isMinimised(window)) return;
  // The command is sent, not posted, so the view has been accepted or refused by the time this
  // returns.
  if (WinBlockOf(window)->view.allocated)
    UMenuRefresh();
  else
    sendMessage(window, WM_COMMAND, IDM_ALLOC);
}

void toggleCrosshair(WindowId window) {
  if (prefs.fullScreenCursor) {
    eraseCrosshair();
    prefs.fullScreenCursor = 0;
    return;
  }
  prefs.fullScreenCursor = 1;
  // A key message carries no position, so the mouse is asked for it.
  const Point at = fromScreen(window, mousePosition());
  FullCursorDraw(kCrosshairStart, at.x, at.y);
}

/// The keyboard repeats a key that is held.
bool isHeld(uint32_t keyData) { return (keyData & 0xFFFF) > 1 || keyData & kKeyWasDown; }

bool onKeyDown(WindowId window, intptr_t wParam, intptr_t lParam) {
  const int key = static_cast<int>(wParam);
  const auto keyData = static_cast<uint32_t>(lParam);
  // Only the repeats of C start panning; its first press goes to GraphicKeyDown like any other
  // key. The equals sign toggles the crosshair only if GraphicKeyDown has not used it up.
  if (characterOf(key) == 'C' && isHeld(keyData)) return PanKey(window);
  if (GraphicKeyDown(key, keyData)) return true;
  if (characterOf(key) != '=') return false;
  toggleCrosshair(window);
  return true;
}

/// The two buttons besides the left one. The person may have exchanged them.
bool letsGo(int message) {
  const bool isRight = message == WM_RBUTTONDOWN || message == WM_RBUTTONDBLCLK;
  // With microsoftStyle 0 the right button gives true == true and lets go, while the middle one
  // gives false == true and opens the context menu. With 1 the two change places.
  return isRight == !prefs.microsoftStyle;
}

void onOtherButton(int message, intptr_t keys) {
  if (!Ui) return;
  const bool twice = message == WM_RBUTTONDBLCLK || message == WM_MBUTTONDBLCLK;
  if (letsGo(message)) return twice ? doubleClickLetGo(keys) : pressLetGo();
  // The first press has already opened the menu.
  if (twice) return;
  setFocus(Ui->block->window);
  WinGraph(IDM_CONTEXT_MENU);
}

/// A dialog keeps the focus when the mouse passes over a view; the library manager does not.
void takeFocusUnderMouse(WindowId window) {
  constexpr int kAncestors = 2;
  WindowId looked = focusWindow();
  // Looks at the focus window and at most two of its ancestors, three windows in all, and stops
  // early if the view itself is among them.
  for (int i = 0; looked && looked != window && i <= kAncestors; ++i) {
    const std::string name = className(looked);
    // The class name that Windows gives its dialog boxes.
    if (name == "#32770") return;
    if (name == "VANTRY_LIBMAN") return setFocus(window);
    looked = parentOf(looked);
  }
}

/// In the design window, that of its tool.
int helpTopicOf(const WinBlock& block) {
  const WinRecord& view = block.record;
  return isDesignKind(view.kind) && view.tool != kNoTool ? view.tool : view.kind;
}

/// What a message has done beyond its default treatment.
enum class Then { Default, Done, Handled };

Then onPointer(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  switch (message) {
    case WM_SETCURSOR:
      if (!helpPickMode) return Then::Default;
      USetCursor(kCursorHelp);
      return Then::Done;
    case WM_NCHITTEST:
      takeFocusUnderMouse(window);
      return Then::Default;
    case WM_NCMOUSEMOVE:
      UStatusFollowWindow(nullptr);
      eraseCrosshair();
      return Then::Default;
    case WM_NCLBUTTONDOWN:
      if (helpPickMode && UHelpObjectKind(static_cast<int>(wParam))) setHelpPick(0);
      return Then::Default;
    case WM_MOUSEMOVE:
      onMouseMove(window, lParam);
      // The move may have closed the window.
      if (isWindow(window)) trackCrosshair(window, unpackedPoint(lParam));
      return Then::Default;
    case WM_LBUTTONDOWN:
      // While help is being picked, the click chooses a topic and does not reach the tools.
      if (helpPickMode) return helpOnPicked(helpTopicOf(*WinBlockOf(window))), Then::Done;
      pressLeft(wParam, lParam);
      return Then::Default;
    case WM_LBUTTONUP:
      releaseLeft();
      return Then::Done;
    case WM_LBUTTONDBLCLK:
      doubleClickLeft(wParam, lParam);
      return Then::Done;
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDBLCLK:
      onOtherButton(message, wParam);
      return Then::Done;
    default:
      return Then::Default;
  }
}

Then onOther(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  switch (message) {
    case WM_DESTROY:
      destroyView(window);
      return Then::Default;
    case WM_CLOSE:
      closeView(window);
      return Then::Done;
    case WM_SIZE:
      pauseCrosshair(kMovesAfterChange);
      return Then::Default;
    case WM_MOUSELEAVE:
      // Windows itself sends this message with wParam 0, which counts as really having left.
      onMouseLeave(window, wParam);
      return Then::Default;
    case WM_KILLFOCUS:  // also when a menu or dialog opens
      eraseCrosshair();
      leaveEdge();
      return Then::Default;
    case WM_TIMER:
      stayedAtEdge();
      return Then::Done;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      return onKeyDown(window, wParam, lParam) ? Then::Done : Then::Default;
    case WM_KEYUP:
      keyReleased(static_cast<int>(wParam));
      return Then::Default;
    case WM_SYSKEYUP:
      // Kept from the default procedure, which would activate the menu bar when Alt or F10 is
      // released.
      return Then::Done;
    case WM_COMMAND:
      // The command is in the low word. One that WinGraph reports as handled answers the sender
      // with 1; otherwise the default procedure answers.
      return onCommand(window, static_cast<int>(wParam & 0xFFFF)) ? Then::Handled : Then::Default;
    case WM_HSCROLL:
      UserActive = 1;
      HScrollView(static_cast<int>(wParam), static_cast<int>(lParam));
      return Then::Done;
    case WM_VSCROLL:
      UserActive = 1;
      VScrollView(static_cast<int>(wParam), static_cast<int>(lParam));
      return Then::Done;
    case WM_MDIACTIVATE:
      // wParam is the window that loses activation, lParam the one that gains it.
      onActivate(window, WindowId(wParam), WindowId(lParam));
      return Then::Default;
    default:
      return onPointer(window, message, wParam, lParam);
  }
}

/// What reaches a window in the background came from there before another one was in front.
bool isInput(int message) {
  // Mouse moves are left out, so merely passing over a view does not take up a waiting one.
  // onMouseMove sets up its own turn.
  switch (message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
    case WM_KEYUP:
    case WM_HSCROLL:
    case WM_VSCROLL:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDBLCLK:
      return true;
    default:
      return false;
  }
}

void reloadSheets() {
  for (WindowId const other : childrenOf(ClientWindow)) {
    const WinBlock* block = WinBlockOf(other);
    if (!block || block->record.graphic) continue;
    invalidate(other);
    // Letting go happens at once, while the posted IDM_ALLOC waits in the queue for the message
    // loop.
    sendMessage(other, WM_COMMAND, IDM_DEALLOC);
    postMessage(other, WM_COMMAND, IDM_ALLOC);
  }
}

}  // namespace

void takeUpWaitingView() {
  // Nothing is taken up while an edit is open.
  WindowId const window = isBoardLoaded() && AltGetDepth() == 0 ? activeWindow() : nullptr;
  const WinBlock* block = window ? WinBlockOf(window) : nullptr;
  if (!block || !block->record.graphic || isMinimised(window)) return;
  // With the manager open on its own database only a library window has its board, otherwise only
  // the other kinds have.
  const bool hasItsBoard =
      !LibManIsOpen() || LibManUsesOwnDb() == (block->record.kind == kLibraryWindow);
  // An allocated view on the wrong board gets the command too, and LibManChildHook sees it before
  // onCommand does. WM_COMMAND is not input, so the nested call does not come back here.
  if (!block->view.allocated || !hasItsBoard) sendMessage(window, WM_COMMAND, IDM_ALLOC);
}

intptr_t GraphicWindowProc(WindowId window, int message, intptr_t wParam, intptr_t lParam) {
  // Must come before the block is looked up, since taking up a view can end in its destruction.
  if (isInput(message)) takeUpWaitingView();
  if (printSurface || !WinBlockOf(window)) return defaultProcedure(window, message, wParam, lParam);
  MsgHistoryAdd(window, message, wParam, lParam);
  WinMakeCurrent(window);
  if (LibManChildHook(window, message, wParam, lParam)) return 0;
  if (message == WM_DRAWITEM || message == WM_MEASUREITEM)
    return OwnerDrawMenu(window, message, wParam, lParam);
  if (message == WM_PAINT) {
    const CrosshairPause crosshair;
    TimeThePaint(window, message, wParam, lParam);
    return 0;
  }
  // A key may bring another window to the front, which has to stay the current one.
  WinBlock* const block = WinBlockOf(window);
  const ScopedWindow turn(isInput(message) && Ui != &block->record ? block : nullptr);
  const Then then = onOther(window, message, wParam, lParam);
  // The next message finds out anew where the view is: another one may move it.
  if (isWindow(window) && UiView && !printSurface) ViewDcPrepare(0);
  if (then == Then::Default) return defaultProcedure(window, message, wParam, lParam);
  // Handled gives 1, Done gives 0.
  return then == Then::Handled;
}

// Takes over the block: it is deleted here when the library manager cannot be made, and otherwise
// by destroyView. After a result of 0 the caller must not touch it.
int GraphicsCreateWindow(WinBlock* block, int minimised) {
  const char* const name = classOf(block->record.kind);
  extendRenderer();
  const bool isLibrary = block->record.kind == kLibraryWindow;
  // The manager comes first because its width decides where the library window begins.
  const int managerWidth = isLibrary ? CreateLibraryManager() : 0;
  if (isLibrary && !managerWidth) {
    delete block;
    return 0;
  }
  WindowId const window = createChildFrame(ClientWindow,
                                           {.className = name,
                                            .title = block->title,
                                            .place = clientRect(ClientWindow),
                                            .style = kHorizontalScroll | kVerticalScroll,
                                            .background = rgb(0, 0, 0),
                                            .procedure = GraphicWindowProc,
                                            .icon = name},
                                           minimised);
  if (!window) ComErrInt(34242, 0);
  block->window = block->view.window = window;
  // Until this line the window has no block, so the messages of its creation go to the default
  // procedure.
  setWindowData(window, 0, block);
  if (isLibrary) {
    const Rect area = clientRect(ClientWindow);
    moveWindow(window, {managerWidth, 0, area.right, area.bottom});
  }
  if (!minimised) {
    activateChildFrame(window);
    // If the activation above has already brought the view up, this second request finds it
    // allocated and does nothing.
    postMessage(window, WM_COMMAND, IDM_ALLOC);
  }
  WinMakeCurrent(window);
  currentGraphicWindow = window;
  if (isLibrary) reloadSheets();
  OutStr("GraphicsCreateWindow: done");
  return 1;
}
