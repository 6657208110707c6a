// Mouse and keys become commands of the running mode and tool, on a cursor point that snaps to the
// grid.
//
// A drag begins with the left button or the space bar and ends with its release. Another button
// and Escape break it off.
#include <chrono>
#include <cstdlib>
#include <optional>
#include <thread>
#include <utility>

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "platform/keys.h"
#include "platform/pointer.h"
#include "zibdb.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kEdge = 7;        ///< pixels; beyond, the view follows the mouse
constexpr int kPanPause = 700;  ///< milliseconds
constexpr int kTremble = 3;     ///< pixels that a hand moves while it clicks
constexpr int kEdgeTimer = 1;
constexpr int kModifiers = platform::kShiftHeld | platform::kCtrlHeld;

enum class Drag { None, Mouse, SpaceBar };

struct MouseState {
  Drag drag = Drag::None;
  Point pressedAt;  ///< where the drag began, off the grid
  int pressedWhen = 0;
  bool hasBegun = false;  ///< what rests has come along, or the drag found it on the pointer
  bool isClick = false;   ///< of the button, for which something is being selected
  int refusals = 0;
  int arrowStep = 1;  ///< grid steps that the next arrow key moves; a held key gets faster
  bool atEdge = false;
  uint32_t pannedAt = 0;
  uint32_t aimLostAt = 0;        ///< when the view has last followed the hand, see missesAim
  platform::Point followedFrom;  ///< where the pointer was then
  bool hasMissed = false;        ///< the last press meant nothing
  platform::WindowId waitsIn = nullptr;  ///< whose upper edge the pointer has reached
  platform::WindowId window = nullptr;   ///< that has last heard of a move
  platform::Point pixel;                 ///< to there,
  Point place;                           ///< and what lay there
};
MouseState mouse;

/// The nearest point of a grid that begins at the datum. Halfway lies nearer to the datum.
int snap(int value, int datum, int grid) {
  const int64_t half = (grid - 1) / 2;
  const int64_t distance = int64_t{value} - datum;
  return clamped(datum + (distance + (distance < 0 ? -half : half)) / grid * grid);
}

bool isNearEdge(platform::Point at) {
  const platform::Rect client = platform::clientRect(Ui->block->window);
  return at.x <= kEdge || at.y <= kEdge || at.x >= client.right - kEdge ||
         at.y >= client.bottom - kEdge;
}

/// A box that is too small to see is a click.
bool takesViewAlong() { return prefs.autoPan && (Mode.choice || Ui->dragBoxDrawn); }

void stopWaiting() {
  if (mouse.waitsIn) platform::stopTimer(std::exchange(mouse.waitsIn, nullptr), kEdgeTimer);
}

/// The pointer comes to the middle of the view, and what lies under it comes along.
void follow(platform::Point at) {
  UPostCommand(cmd::kPanToCursor);
  if (mouse.drag != Drag::None) return;
  mouse.aimLostAt = platform::messageTime();
  mouse.followedFrom = at;
}

/// Over the upper edge leads the way to the menu bar: there the view waits whether the hand stays.
/// A timer tells, since a hand that rests sends no moves.
void followMouse(platform::Point at) {
  if (!takesViewAlong() || !isNearEdge(at)) return leaveEdge();
  const bool wasThere = std::exchange(mouse.atEdge, true);
  if (at.y <= kEdge && mouse.drag == Drag::None) {
    const platform::WindowId window = Ui->block->window;
    if (std::exchange(mouse.waitsIn, window) != window)
      platform::startTimer(window, kEdgeTimer, kPanPause);
    return;
  }
  stopWaiting();
  const uint32_t now = platform::messageTime();
  if (!wasThere || now - mouse.pannedAt <= kPanPause) return;
  mouse.pannedAt = now;
  follow(at);
}

void takeGrid() {
  const dbView header = boardHeader();
  if (Ui->gridX <= 0) Ui->gridX = std::max(int{header.routingGrid}, 1);
  if (Ui->gridY <= 0) Ui->gridY = std::max(int{header.routingGrid}, 1);
}

void snapCursor() {
  takeGrid();
  const dbView header = boardHeader();
  const int formerX = Ui->snappedX, formerY = Ui->snappedY;
  const bool held = Ui->flags & kWinCursorHeld;
  Ui->snappedX = held ? Ui->mouseX : snap(Ui->mouseX, header.datumX, Ui->gridX);
  Ui->snappedY = held ? Ui->mouseY : snap(Ui->mouseY, header.datumY, Ui->gridY);
  // From one end of the world to the other it is further than a length can be.
  Ui->relativeX = clamped(int64_t{Ui->snappedX} - header.datumX);
  Ui->relativeY = clamped(int64_t{Ui->snappedY} - header.datumY);
  Ui->movedX = clamped(int64_t{Ui->movedX} + Ui->snappedX - formerX);
  Ui->movedY = clamped(int64_t{Ui->movedY} + Ui->snappedY - formerY);
}

/// Also where a hand that trembles has crossed the middle between two points of the grid.
bool stayedInPlace() {
  const auto [x, y] = mouse.pressedAt;
  const bool isSamePoint = std::abs(int64_t{Ui->snappedX} - Ui->pressX) < Ui->gridX &&
                           std::abs(int64_t{Ui->snappedY} - Ui->pressY) < Ui->gridY;
  return isSamePoint || (std::abs(ViewPixelX(Ui->mouseX) - ViewPixelX(x)) <= kTremble &&
                         std::abs(ViewPixelY(Ui->mouseY) - ViewPixelY(y)) <= kTremble);
}

/// The picked objects come along from here on, drawn in full.
void initialiseDrag() {
  mouse.hasBegun = true;
  Ui->anchorX = Ui->snappedX;
  Ui->anchorY = Ui->snappedY;
  WinGraph(IDM_DRAG_INIT);
  if (Ui) WinGraph(cmd::kFollowPointer);
}

void moveCursor(Point to) {
  Ui->mouseX = to.x;
  Ui->mouseY = to.y;
  snapCursor();
}

/// What rests comes along from where the button was pressed: there the pointer is until it follows.
void takeAlong() {
  if (mouse.hasBegun) return initialiseDrag();  // it was put to rest meanwhile, or never follows
  if (stayedInPlace()) return;
  const Point here{Ui->mouseX, Ui->mouseY};
  moveCursor(mouse.pressedAt);
  initialiseDrag();
  if (!Ui) return;
  Ui->movedX = Ui->movedY = 0;
  moveCursor(here);
}

void dragOn() {
  if (Ui->dragBoxShown) DragBoxToggle();
  Ui->releaseX = Ui->snappedX;
  Ui->releaseY = Ui->snappedY;
  if (AltGetDepth() == 0 || Ui->flags & kWinBoxDrag) {
    DragBoxToggle();
  } else if (prefs.microsoftStyle && !Ui->followsPointer) {
    takeAlong();
  }
  if (Ui) WinGraph(IDM_MOUSE_DRAG);
}

void beginDrag(Drag drag, int command) {
  stopWaiting();
  mouse.drag = drag;
  mouse.pressedAt = {Ui->mouseX, Ui->mouseY};
  mouse.pressedWhen = int(platform::messageTime());
  mouse.hasBegun = Ui->followsPointer;
  if (Ui->dragBoxShown) DragBoxToggle();  // while its corners are still known
  Ui->pressX = Ui->releaseX = Ui->snappedX;
  Ui->pressY = Ui->releaseY = Ui->snappedY;
  platform::grabMouse(Ui->block->window);
  WinGraph(command);
}

void order(int& low, int& high) {
  if (low > high) std::swap(low, high);
}

void selectHere() {
  Ui->anchorX = Ui->snappedX;
  Ui->anchorY = Ui->snappedY;
  WinGraph(IDM_SELECT);
}

/// Only what a box or a click with Ctrl has caught rests.
void followUnlessHolding() {
  if (Ui && AltGetDepth() == 0 && !Mode.choice) Ui->followsPointer = true;
}

void finishBox() {
  if (!(Ui->flags & kWinBoxDrag)) Ui->followsPointer = false;
  Ui->anchorX = Ui->releaseX;
  Ui->anchorY = Ui->releaseY;
  order(Ui->pressX, Ui->releaseX);
  order(Ui->pressY, Ui->releaseY);
  if (UiRouteCommand(IDM_END_DRAG) == 0 && Ui && !Ui->dragBoxShown) DragBoxToggle();
  followUnlessHolding();
}

/// What is held already follows until its tool has found more.
void extendSelection() {
  if (AltGetDepth() == 0) Ui->followsPointer = false;
  WinGraph(IDM_EXTEND);
  followUnlessHolding();
}

/// Of a double click. It is taken out of the queue.
std::optional<platform::Message> waitForSecondPress() {
  constexpr std::chrono::milliseconds kPause(2);
  constexpr int kPress = platform::WM_LBUTTONDBLCLK;
  platform::Message press;
  while (!platform::takeMessage(press, Ui->block->window, kPress, kPress)) {
    if (UGetTicks() - mouse.pressedWhen > platform::doubleClickTime()) return {};
    std::this_thread::sleep_for(kPause);
  }
  return press;
}

/// Whether it would have met the drawing, had the view not followed: the hand has gone on from
/// there as far as the pointer has from the middle.
bool isMeantForDrawing(platform::Point click) {
  const dbView header = boardHeader();
  const int x = mouse.followedFrom.x + click.x - ViewPixelX(header.viewCentreX);
  const int y = mouse.followedFrom.y + click.y - ViewPixelY(header.viewCentreY);
  return platform::clientRect(Ui->block->window).contains({x, y});
}

/// With something in hand, the view may follow a person who is on the way to a scroll bar. The
/// click for that means nothing, nor does the next one at once: who scrolls clicks more than once.
bool missesAim(platform::Point click) {
  constexpr uint32_t kReaction = 400;
  const uint32_t now = platform::messageTime();
  mouse.hasMissed =
      takesViewAlong() && now - mouse.aimLostAt <= kReaction && !isMeantForDrawing(click);
  if (mouse.hasMissed) mouse.aimLostAt = now;
  return mouse.hasMissed;
}

}  // namespace

bool askAboutClicked(const char* question) {
  const bool isClick = std::exchange(mouse.isClick, false);
  const auto second = isClick ? waitForSecondPress() : std::nullopt;
  if (!UAskOkCancel(question)) return ++mouse.refusals, false;
  if (second) platform::postMessage(second->window, second->number, second->wParam, second->lParam);
  return true;
}

int refusalsOfClicked() { return mouse.refusals; }

// ---------------------------------------------------------------- moving

void doMouseMove(intptr_t packedPoint) {
  if (!Ui) return;
  if (!UiView || !isBoardLoaded()) {
    USetCursor(kCursorCross);
    return;
  }
  UStatusFollowWindow(Ui->block->window);
  if (!UiView->surface) ViewDcPrepare(1);
  const platform::Point at = platform::unpackedPoint(packedPoint);
  mouse.window = Ui->block->window;
  mouse.pixel = at;
  mouse.place = {Ui->mouseX, Ui->mouseY};
  if (ViewPixelX(Ui->mouseX) == at.x && ViewPixelY(Ui->mouseY) == at.y) return;
  // A grabbed mouse may leave the view to the left and above.
  if (at.x < 0 || at.y < 0) {
    OutFormat("doMouseMove: pt.%c overflow: returning", at.x < 0 ? 'x' : 'y');
    return;
  }
  if (!(Ui->flags & kWinCursorHeld)) {
    Ui->mouseX = ViewBoardX(at.x);
    Ui->mouseY = ViewBoardY(at.y);
    mouse.place = {Ui->mouseX, Ui->mouseY};
  }
  followMouse(at);
  MouseTrack();
}

void leaveEdge() {
  mouse.atEdge = false;
  stopWaiting();
}

void stayedAtEdge() {
  const platform::WindowId window = std::exchange(mouse.waitsIn, nullptr);
  platform::stopTimer(window, kEdgeTimer);
  if (!Ui || Ui->block->window != window || mouse.drag != Drag::None || !takesViewAlong()) return;
  const platform::Point at = platform::fromScreen(window, platform::mousePosition());
  if (!platform::clientRect(window).contains(at) || at.y > kEdge) return;
  follow(at);
}

bool pointerLeft() {
  if (!Ui || !UiView || mouse.drag != Drag::None) return false;
  mouse.window = nullptr;  // or a key would take what is held there again
  const bool wentBack = Mode.choice && Mode.choice(IDM_POINTER_LEFT);
  if (wentBack && Ui) UiUpdateStatus();
  return wentBack;
}

void MouseTrack() {
  snapCursor();
  if (mouse.drag != Drag::None) {
    dragOn();
    if (!Ui || !prefs.microsoftStyle) return;
  }
  if (panRunning)
    UiUpdateStatus();
  else
    WinGraph(IDM_MOUSE_MOVE);
}

// ---------------------------------------------------------------- buttons

void MouseEndDrag(bool normally) {
  if (!Ui) return;
  const bool hadBox = Ui->dragBoxDrawn;  // what was too small to see is a click
  if (Ui->dragBoxShown) DragBoxToggle();
  Ui->movedX = Ui->movedY = 0;
  const Drag ended = std::exchange(mouse.drag, Drag::None);
  if (ended == Drag::None) return;
  platform::releaseMouse();
  if (!normally) {
    WinGraph(IDM_LET_GO);
    if (Ui) Ui->followsPointer = true;
    return;
  }
  if (stayedInPlace() || (!hadBox && AltGetDepth() == 0)) {
    const Meanwhile<bool> clicking(mouse.isClick, ended == Drag::Mouse);
    return selectHere();
  }
  const bool movesEdit = Mode.choice && AltGetDepth() != 0 && !(Ui->flags & kWinBoxDrag);
  if (movesEdit && (Ui->followsPointer || !prefs.microsoftStyle)) {
    WinGraph(cmd::kFollowPointer);
    return;
  }
  finishBox();
}

void pressLeft(intptr_t keys, intptr_t packedPoint) {
  constexpr int kMovesWithoutCrosshair = 3;
  pauseCrosshair(kMovesWithoutCrosshair);
  if (!Ui || missesAim(platform::unpackedPoint(packedPoint))) return;
  const bool extends = keys & kModifiers;
  if (!extends && mouse.drag != Drag::None) MouseEndDrag(false);
  doMouseMove(packedPoint);
  if (!Ui) return;
  if (extends) return extendSelection();
  beginDrag(Drag::Mouse, keys & platform::kAltHeld ? IDM_START_DRAG_ALT : IDM_START_DRAG);
}

void releaseLeft() {
  if (!mouse.hasMissed) MouseEndDrag(true);
}

void doubleClickLeft(intptr_t keys, intptr_t packedPoint) {
  if (mouse.hasMissed) return pressLeft(keys, packedPoint);  // the first that may count
  if (mouse.drag != Drag::None) MouseEndDrag(false);
  if (!Ui) return;
  if (keys & kModifiers)
    UBeep();
  else
    WinGraph(IDM_DEFAULT);
}

void pressLetGo() {
  platform::setFocus(Ui->block->window);
  if (mouse.drag != Drag::None)
    MouseEndDrag(false);
  else
    WinGraph(IDM_LET_GO);
  if (Ui && Ui->dragBoxShown) DragBoxToggle();
}

void doubleClickLetGo(intptr_t keys) {
  platform::setFocus(Ui->block->window);
  if (mouse.drag != Drag::None) MouseEndDrag(false);
  if (!Ui) return;
  if (keys & kModifiers)
    UStatusBeep(LangStr(texts::shared::kNoUseHere));
  else
    WinGraph(IDM_MODE);
}

// ---------------------------------------------------------------- keys

namespace {

int pressSpace(uint32_t keyData) {
  if (platform::isKeyDown(platform::VK_SHIFT) || platform::isKeyDown(platform::VK_CONTROL)) {
    extendSelection();
    return 1;
  }
  if (keyData & platform::kKeyWithAlt) return 0;
  if (mouse.drag == Drag::SpaceBar) return 1;
  if (mouse.drag != Drag::None) MouseEndDrag(false);
  if (Ui) beginDrag(Drag::SpaceBar, IDM_START_DRAG);
  return 1;
}

struct Direction {
  int key;
  int x, y;
};
constexpr Direction kArrows[] = {{platform::VK_LEFT, -1, 0},
                                 {platform::VK_RIGHT, 1, 0},
                                 {platform::VK_UP, 0, 1},
                                 {platform::VK_DOWN, 0, -1}};

const Direction* arrowOf(int key) {
  for (const Direction& arrow : kArrows)
    if (arrow.key == key) return &arrow;
  return nullptr;
}

void moveByArrow(const Direction& arrow) {
  if (!UiView || !isBoardLoaded()) return;
  takeGrid();
  if (!Ui->followsPointer) initialiseDrag();
  if (!Ui) return;
  const bool atEdge = isNearEdge({ViewPixelX(Ui->snappedX), ViewPixelY(Ui->snappedY)});
  const int64_t step = mouse.arrowStep++;
  Ui->mouseX = clamped(Ui->snappedX + arrow.x * step * Ui->gridX);
  Ui->mouseY = clamped(Ui->snappedY + arrow.y * step * Ui->gridY);
  if (!CursorToBoardPoint(Ui->mouseX, Ui->mouseY)) {
    const Overlaid overlaid;
    boardToMouse(Ui->mouseX, Ui->mouseY);
  } else if (prefs.autoPan && atEdge) {
    UPostCommand(cmd::kPanToCursor);
  }
  MouseTrack();
}

/// A zoom, or a save that moves the board, brings another place under a pointer that rests. Where
/// the editor itself has put the cursor point, it stays.
void readRestingPointer() {
  if (mouse.window != Ui->block->window || mouse.place != Point{Ui->mouseX, Ui->mouseY}) return;
  if (UiView && isBoardLoaded() && ViewDcPrepare(1))
    doMouseMove(platform::packed(mouse.pixel.x, mouse.pixel.y));
}

int sendKeyCommand(int key, uint32_t keyData) {
  const int command = UKeyToCommand(key, keyData);
  if (command == 0) return 0;
  if (command == IDM_NULL) return 1;
  if (LibManIsOpen() && LibManFrameFilter(ApplicWindow, platform::WM_COMMAND, command, 0)) return 1;
  if (command == IDM_LET_GO && mouse.drag != Drag::None) {
    MouseEndDrag(false);
    return 1;
  }
  const bool isUsed = FrameCommand(command) || WinGraph(command);
  if (command == IDM_LET_GO && Ui && UiView && Ui->dragBoxShown) DragBoxToggle();
  if (isUsed) return 1;
  if (!(keyData & platform::kKeyWithAlt)) UStatusBeep(LangStr(texts::shared::kNoUseHere));
  return 1;
}

}  // namespace

int GraphicKeyDown(int key, uint32_t keyData) {
  if (Ui) readRestingPointer();
  if (!Ui) return 0;
  if (const Direction* arrow = arrowOf(key)) {
    moveByArrow(*arrow);
    return 1;
  }
  switch (key) {
    case platform::VK_SPACE:
      return pressSpace(keyData);
    case platform::VK_SHIFT:
    case platform::VK_CONTROL:
    case platform::VK_ADD:
      return 1;
    default:
      break;
  }
  // Shift+Z lets the person choose where to zoom, as the menu does.
  if (key == 'Z' && platform::isKeyDown(platform::VK_SHIFT)) Ui->inCommand = true;
  const int used = sendKeyCommand(key, keyData);
  if (Ui) Ui->inCommand = false;
  if (!Ui || !takesViewAlong()) leaveEdge();
  return used;
}

void keyReleased(int key) {
  if (key == platform::VK_SPACE && mouse.drag == Drag::SpaceBar) return MouseEndDrag(true);
  mouse.arrowStep = 1;
  if (key == platform::VK_ADD && Ui) WinGraph(IDM_CONTEXT_MENU);
}
