// A new bend in an unrouted segment, which follows the pointer until a click.
#include <optional>

#include "editor/base/no_change.h"
#include "editor/edits/connection_corners.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

// Shows the held segment as two unrouted legs that meet at the snapped pointer place, and stores
// them on a click. bendInit tidies and reverses the held connection, then makes bendChoice the
// mode's command handler. Each move builds the bend afresh from the stored connection through
// bendAt, so earlier positions leave no trace, and only bendInstall puts the bend on the board.
std::optional<Point> popupPoint;  ///< where the pointer was when the popup opened

/// In the table, like the reversal: neither is anything to undo. The same segment stays held.
void dropRepeatedPoints() {
  const NoChange sameTrack;
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  int held = MzGoal.crn1Index;
  // Runs backwards so that an erased corner shifts only those already looked at; starting at last
  // - 2 keeps the end corner from being erased.
  for (int i = lastCorner(*route) - 2; i >= 0; --i) {
    const DbCrn &a = route->corner[i], &b = route->corner[i + 1];
    if (a.layer != 0 || b.layer != 0 || b.via || placeOf(a) != placeOf(b)) continue;
    eraseCorners(*route, i + 1);
    // With corner 2 held and i = 1, corner 2 goes and the held segment starts at 1.
    held -= i < held;
  }
  ConnPut(MzGoal.connIndex, route.get());
  holdSegmentAt(held);
}

/// The held segment, or arc, as two unrouted ones over the place. Its first corner, -1 without
/// room.
int bendAt(Point place, DbConn& bent) {
  ConnGet(MzGoal.connIndex, &bent);
  int k = MzGoal.crn1Index;
  // With an arc over corners 2, 3 and 4, holding either 2 or 3 erases corner 3 and leaves k at 2.
  if (isArc(bent.corner[k])) eraseCorners(bent, k--);
  if (isArc(bent.corner[k + 1])) eraseCorners(bent, k + 1);
  bent.corner[k].layer = bent.corner[k].via = bent.corner[k + 1].via = 0;
  return insertCorner(bent, k, place) ? k : -1;
}

void follow() {
  const ScratchConn bent;
  const int k = bendAt(snappedPoint(), *bent);
  if (k >= 0) showBand(*bent, k, k + 2);
  USetCursor(kCursorCommand);
  UiUpdateStatus();
}

void bendInstall() {
  const ScratchConn bent;
  const Point place = snappedPoint();
  const int k = bendAt(place, *bent);
  // At either end one of the legs would have no length.
  if (k < 0 || place == placeOf(bent->corner[k]) || place == placeOf(bent->corner[k + 2]))
    return UBeep();
  if (std::ranges::none_of(cornersOf(*bent), isArc)) bent->flags &= ~kConnArc;
  EditLevel level;
  putHeld(*bent);
  commitHandEdit(level);
}

/// To where the line is straight.
void goBack() {
  const int k = MzGoal.crn1Index;
  const DbCrn& start = heldConn().corner[k - isArc(heldConn().corner[k])];
  Ui->mouseX = Ui->snappedX = start.x;
  Ui->mouseY = Ui->snappedY = start.y;
  follow();
}

void show() {
  const int k = MzGoal.crn1Index;
  Ui->gridX = Ui->gridY = userGrid();
  showHeldWithout(k - isArc(heldConn().corner[k]), k + 1 + isArc(heldConn().corner[k + 1]));
  follow();
}

int bendChoice(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      // The first move after the popup only puts the cursor back, so the bend does not jump to
      // where the menu was used.
      if (const auto back = std::exchange(popupPoint, {}))
        CursorToBoardPoint(back->x, back->y);
      else
        follow();
      return 1;
    case IDM_POINTER_LEFT:
      return goBack(), 1;
    case IDM_START_DRAG:
    case IDM_MOUSE_DRAG:
      return refuseDragBox();
    case IDM_LET_GO:
      dropHeld();
      return 1;
    case cmd::kUndo:
      return undoInMode();
    case IDM_EXPOSE:
      if (readyForStep()) show();
      return 1;
    case IDM_RELEASE:
      hideBand();
      return 1;
    case IDM_CONTEXT_MENU:
      popupPoint = pickPoint();
      showRoutePopup({cmd::kUndo});
      return 1;
    case cmd::kBend:
      return 1;
    default:
      if (!isRoutingClick(command) && command != cmd::kFinish) return 0;
      if (readyForStep()) bendInstall();
      dropHeld();
      return 1;
  }
}

}  // namespace

void bendInit() {
  if (!readyForStep()) return;
  dropRepeatedPoints();
  // Reversal turns corner i into last - i: with last corner 5, the segment from 1 to 2 then starts
  // at 3. Repeated points must be gone before, since they change the last index.
  holdSegmentAt(lastCorner(heldConn()) - MzGoal.crn2Index);
  reverseHeld();
  popupPoint.reset();
  Mode = {bendChoice, nullptr};
  show();
}
