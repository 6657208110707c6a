// Visiting and deleting the markers of the design checks.
#include "editor/clearances/markers.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"

using namespace tools;

namespace {

using namespace texts::error_tool;

// Adds the marker to the edit and shows its type in the status line. The copy returned lets the
// callers go to its place or layer without reading it again.
DbError take(int id) {
  const DbError marker = markerOf(id);
  openEdit();
  pickRecord(kKindError, id, &marker);
  SendProbe(kKindError, id, 0, 0);
  UStatusSetPrefix(LangStr(ErrorTypeName(marker.type)));
  return marker;
}

bool ErrorPickNearest() {
  constexpr double kReach = 0.1;  // inches
  // One more than the reach, so that a marker at exactly that score still passes the strict
  // comparison below.
  int best = 0, least = lengthOfInches(kReach) + 1;
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    const DbError marker = markerOf(id);
    // Markers already in the edit are passed over, so extending the choice at the same spot
    // reaches the next nearest.
    if (AltGetObj(kKindError, id) || !ErrorPickValid(&marker)) continue;
    // Each layer of difference counts like one unit of distance. A marker 40 away and two layers
    // off scores 42 and still beats one 43 away on the layer shown. Layer 0 adds nothing.
    const int score = distance(pointer(), {marker.x, marker.y}) +
                      (marker.layer != 0 ? std::abs(marker.layer - Ui->layer) : 0);
    if (score < least) least = score, best = id;
  }
  if (best == 0) return false;
  // A layer number above the board's count is cut to the last layer, and 0 leaves the window on
  // the layer it has.
  const int layer = std::min<int>(take(best).layer, boardHeader().layerCount);
  if (layer != 0) WinSetLayer(layer);
  return true;
}

bool ErrorPickBox(bool onlyInBox, int spared = 0) {
  openEdit();
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    const DbError marker = markerOf(id);
    const bool isThere = !onlyInBox || isInside({marker.x, marker.y}, dragBox());
    if (isThere && !(marker.flags & spared) && ErrorPickValid(&marker))
      pickRecord(kKindError, id, &marker);
  }
  // Has to precede the depth checks below, which take an open edit as the sign that something was
  // picked.
  closeEditIfEmpty();
  UStatusSetPrefix("");
  if (AltGetDepth() == 0) UBeep();
  return AltGetDepth() > 0;
}

bool ErrorStepNext() {
  static int position = 0;
  if (boardHeader().errorCount == 0) return refuse(kNoMarkers), false;
  // Kept between calls, so three markers are visited as 1, 2, 3, 1. If the count has since dropped
  // below the position, the round starts again at 1.
  position = position < boardHeader().errorCount ? position + 1 : 1;
  const DbError marker = take(position);
  Ui->flags |= kWinCentreMark;
  ZoomToKeepCursor(marker.x, marker.y, boardHeader().viewWidth, boardHeader().viewHeight);
  movePointerTo({marker.x, marker.y});
  return true;
}

// Handles events while markers are held. IDM_DRAG_INIT makes it the mode's choice, and the group
// ending in becomeIdle gives that up again.
int ErrorToolChoice(int command) {
  switch (command) {
    case IDM_DRAG_INIT:
      Mode.choice = ErrorToolChoice;
      Ui->followsPointer = false;
      UStatusPrompt(kHeldPrompt);
      [[fallthrough]];
    case IDM_EXPOSE:
      return showEdit(), 1;
    case IDM_RELEASE:
      return hideEdit(), 1;
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorCommand);
    case IDM_EXTEND:
      // Finding no further marker lets go of those already held.
      return ErrorToolChoice(ErrorPickNearest() ? IDM_EXPOSE : IDM_LET_GO);
    case cmd::kDelete:
      deleteAllHeld();
      [[fallthrough]];
    case IDM_SELECT:  // goes on to the tool, which picks anew
    case IDM_LET_GO:
    case IDM_DEFAULT:
    case cmd::kProperties:
      cancelToolEdit();
      becomeIdle();
      return command != IDM_SELECT;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kDelete});
    case cmd::kFirstLayer:
      return refuse(kHeldPrompt), 1;
    default:
      return command == cmd::kFollowPointer;
  }
}

}  // namespace

// Deletes markers rather than leaving them picked: those in the drag box, or with `inArea` 0 those
// of the whole board. Markers with kMarkerFollows set are spared. The result is 0 if there is no
// window or nothing was picked.
int ErrorSelectArea(int inArea) {
  UEndCommand();
  if (!Ui || !ErrorPickBox(inArea, kMarkerFollows)) return 0;
  deleteAllHeld();
  becomeIdle();
  return 1;
}

int ErrorTool(int event) {
  switch (event) {
    case IDM_INIT:
      promptWhileIdle(boardHeader().errorCount > 0 ? kPickPrompt : kNoMarkers);
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return useDetailGrid(), 1;
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorIdle);
    case IDM_SELECT:
    case IDM_EXTEND:
      UEndCommand();
      return ErrorPickNearest() && ErrorToolChoice(IDM_DRAG_INIT);
    case IDM_END_DRAG:
    case cmd::kSelectNext:
    case cmd::kNextError:
      UEndCommand();
      // Both ways leave the picked markers in an open edit, which ErrorToolChoice then takes over.
      if (event == IDM_END_DRAG ? ErrorPickBox(true) : ErrorStepNext())
        ErrorToolChoice(IDM_DRAG_INIT);
      return 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
    case cmd::kDelete:
      if (Ui->inCommand) return refuse(kNonePicked), 1;
      // The event goes straight to the branch that ends the edit, so picking and letting go happen
      // in one call and Mode.choice need not be set.
      return ErrorPickNearest() ? ErrorToolChoice(event) : 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kSelectNext, cmd::kUndo});
    default:
      return 0;
  }
}
