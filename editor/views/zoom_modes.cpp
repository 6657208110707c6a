#include "editor/views/zoom_modes.h"

#include <utility>

#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/status.h"
#include "editor/tools/common/session.h"
#include "editor/tools/tools.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "zibdb.h"

namespace {

using namespace texts::zoom_modes;

/// The edit under the zoom mode.
struct Below {
  ChoiceHandler handler = nullptr;
  bool holdsTrack = false;
  bool highlightAgain = false;
  bool dragsBoxes = false;  ///< it had kWinBoxDrag itself
  int prompt = 0;
};
Below below;

/// When the tool has finished the track meanwhile, that edit is over, and what is picked next
/// follows the pointer.
Below& whatIsBelow() {
  if (below.holdsTrack && !holdsConnection()) below = {}, Ui->followsPointer = true;
  return below;
}

/// Zooms to the box that was dragged. A tiny one is a click.
bool zoomToBox() {
  constexpr int kTinyShare = 50;
  const int width = Ui->releaseX - Ui->pressX, height = Ui->releaseY - Ui->pressY;
  const dbView header = boardHeader();
  if (width < header.viewWidth / kTinyShare || height < header.viewHeight / kTinyShare)
    return false;
  ZoomToKeepCursor(Ui->pressX + width / 2, Ui->pressY + height / 2, width, height);
  return true;
}

/// The point under the mouse becomes the centre, and the mouse follows it if it can.
void zoomToPoint(int numerator, int denominator) {
  const int x = Ui->snappedX, y = Ui->snappedY;
  const dbView header = boardHeader();
  const auto scaled = [=](int size) { return int64_t{size} * numerator / denominator; };
  const int64_t width = scaled(header.viewWidth), height = scaled(header.viewHeight);
  if (width > kFarthest || height > kFarthest)
    ZoomToKeepCursor(0, 0, 0, 0);
  else
    ZoomToKeepCursor(x, y, static_cast<int>(width), static_cast<int>(height));
  if (!CursorToBoardPoint(x, y)) boardToMouse(x, y);
}

int answer(int command, int numerator, int denominator) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorZoom);
      if (numerator != denominator) UiUpdateStatus();
      return 1;
    case IDM_END_DRAG:
      if (zoomToBox())
        endZoomMode();
      else
        zoomToPoint(numerator, denominator);
      return 1;
    case IDM_EXTEND:  // here it picks nothing that would rest
      if (AltGetDepth() == 0) Ui->followsPointer = true;
      [[fallthrough]];
    case IDM_SELECT:
    case IDM_DEFAULT:
      zoomToPoint(numerator, denominator);
      return 1;
    case IDM_LET_GO:
      endZoomMode();
      return 1;
    case IDM_POINTER_LEFT:
      return whatIsBelow().handler && below.handler(command);
    case IDM_SYNC:
      if (!whatIsBelow().handler) return 1;
      endZoomMode();
      return UiRouteCommand(IDM_SYNC);
    default:
      return 0;
  }
}

}  // namespace

int ZoomInMode(int command) { return answer(command, 1, 2); }
int ZoomOutMode(int command) { return answer(command, 2, 1); }
int ZoomWindowMode(int command) { return answer(command, 1, 1); }

void beginZoomMode(ChoiceHandler mode) {
  if (Mode.choice == ZoomInMode || Mode.choice == ZoomOutMode || Mode.choice == ZoomWindowMode) {
    Mode.choice = mode;  // one takes the place of another
    return;
  }
  UiRouteCommand(IDM_RELEASE);
  if (!Ui) return;
  // To an outline that is being drawn, kFollowPointer would be a click.
  const bool rests = Ui->inCommand && Ui->followsPointer && Mode.choice != ObsAddChoice;
  below = {Mode.choice, holdsConnection(), rests, Mode.choice && Ui->flags & kWinBoxDrag,
           Mode.prompt};
  if (below.highlightAgain) UiRouteCommand(cmd::kFollowPointer);
  USetCursor(kCursorZoom);
  Ui->flags |= kWinBoxDrag;
  Mode.choice = mode;
  Mode.prompt = kPrompt;
  UiUpdateStatus();
}

void endZoomMode() {
  const Below edit = std::exchange(whatIsBelow(), {});
  if (!edit.dragsBoxes) Ui->flags &= ~kWinBoxDrag;
  Mode.choice = edit.handler;
  Mode.prompt = edit.prompt;
  UiRouteCommand(IDM_EXPOSE);
  if (edit.highlightAgain && AltGetDepth() > 0) {
    tools::returnPointer();  // it is held there, and comes with the next move
    UiRouteCommand(cmd::kFollowPointer);
  }
  USetCursor(kCursorIdle);
  UiUpdateStatus();
}
