// Drawing and reshaping an outline. Level 1 holds it as the last click left it; each move of the
// pointer makes level 2 anew from that, and a click merges the two.
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/new_corner.h"
#include "editor/tools/obstacles/held_outline.h"
#include "messages/base.h"
#include "messages/tools.h"

using namespace tools;

namespace {

using namespace texts::vertex_editing;

constexpr int kCommands[] = {cmd::kFinish, cmd::kArc, cmd::kEditSegment, cmd::kExchangeEnds};

enum class Dragging { Corner, Arc, Segment };
Dragging dragging = Dragging::Corner;
bool cornerWasInserted = false;  ///< and has not been put down: a moving segment does without it
std::optional<Point> pickedAt;   ///< until what is dragged of a stored outline has left its place
Point clickedAt;                 ///< where it was taken up

void follow(Outline& o) {
  const Point to = toFrame(snapped(), o.entry.turn);
  if (isCircle(*o.record))
    moveTo(o[0], to), moveTo(o[2], to);
  else if (dragging == Dragging::Segment)
    moveSeg(o, to);
  else if (dragging == Dragging::Arc || o.isCentre(o.held))
    moveArc(o, to);
  else
    moveCorner(o, to);
}

int mouseMove() {
  USetCursor(kCursorCommand);
  hideEdit();
  discardSteps();
  AltPush();
  Outline o;
  if (o.count() == 0) return UiUpdateStatus(), 1;
  if (!isStill(pickedAt)) follow(o);
  o.store();
  showEditAs(kDrawGhost);
  if (dragging == Dragging::Arc || o.holdsCurve())
    UiUpdateStatus();
  else
    uaShowStatus(o, dragging == Dragging::Segment);
  return 1;
}

// ---------------------------------------------------------------- ending

int uaEnd() {
  for (const int command : kCommands) UMenuSetState(command, kMenuGreyed);
  becomeIdle();
  if (Ui->tool == kBlockTool) BlockTool(cmd::kBlockOutlineDrawn);
  return 1;
}

/// Without needless corners.
bool makesShape() {
  const Outline o;
  ObsReduce(o.record.get());
  return o.count() >= (ObsIsClosed(o.record.get()) && !isCircle(*o.record) ? 4 : 2);
}

/// Leaves out needless corners. Whether the rest makes a shape, and not the one that is stored.
bool makesNewShape() {
  Outline o;
  ObsReduce(o.record.get());
  o.store();
  return makesShape() && !o.isAsStored();
}

/// The block tool takes its outline from the open edit.
int obsVertexCommit() {
  hideEdit();
  mergeSteps();
  if (!makesNewShape())
    cancelToolEdit();
  else if (Ui->tool != kBlockTool)
    commitToolEdit();
  return uaEnd();
}

/// Has change(outline) done to level 1; it gives the message that refuses, or 0.
template <class Change>
int reshape(Change change) {
  hideEdit();
  discardSteps();
  int refusal;
  {
    Outline o;
    refusal = o.count() > 0 ? change(o) : 0;
    if (refusal == 0) o.store();
  }
  mouseMove();
  if (refusal != 0) refuse(refusal);
  return 1;
}

int uaSelect() {
  Ui->flags &= ~kWinBoxDrag;
  mouseMove();
  if (pickedAt && cornerWasInserted) return 1;  // it has not been pulled out of its segment yet
  hideEdit();
  mergeSteps();
  Outline o;
  if (o.count() == 0) {
    if (!ObsPickValid(o.record.get())) return refuse(kWouldBeHidden), 1;
    o[0] = {};
    moveTo(o[0], toFrame(snapped(), o.entry.turn));
    o[1] = o[0];
    o.record->cornerCount = 2;
    o.held = 1;
    UStatusPrompt(kPrompt);
  } else if (o.holdsCurve() || (!isNew(o.entry) && dragging != Dragging::Corner)) {
    return obsVertexCommit();
  } else {
    obsCrnAdd(o);
  }
  cornerWasInserted = false;
  o.store();
  return mouseMove();
}

int obsAddBox() {
  hideEdit();
  discardSteps();
  Outline o;
  if (!isNew(o.entry) || isCircle(*o.record) || o.count() >= 3) return uaSelect();
  makeRectangle(*o.record, dragBox());
  toFrame(*o.record, o.entry.turn);
  o.store();
  return obsVertexCommit();
}

int UaVertex() {
  if (const Outline shown; shown.count() < 3 || isCircle(*shown.record))
    return refuse(kCannotClose), 1;
  hideEdit();
  discardSteps();
  Outline o;
  if (!closeSquarely(o)) return UBeep(), mouseMove();
  o.store();
  return obsVertexCommit();
}

// ---------------------------------------------------------------- commands

int doAdd(Outline& o) {
  if (isNew(o.entry)) return kNoCornerInNew;
  if (dragging == Dragging::Segment) return kNoCornerInSegment;
  if (isCircle(*o.record)) return kNoCornerInCircle;
  if (dragging == Dragging::Arc || o.isCentre(o.held)) return kNoCornerInArc;
  cornerWasInserted = obsCrnAdd(o);
  return 0;
}

int doExchange(Outline& o) {
  if (o.count() < 2 || dragging != Dragging::Corner || o.holdsCurve()) return kCannotExchange;
  exchangeEnds(o);
  cornerWasInserted = false;
  return 0;
}

int segModeToggle(Outline& o) {
  if (isNew(o.entry) || isCircle(*o.record)) return 0;
  if (std::exchange(cornerWasInserted, false) || o.isCentre(o.held)) {
    ObsCrnDelete(o.record.get(), o.held);
    o.held = std::max(o.held - 1, 0);
  }
  dragging = Dragging::Segment;
  return 0;
}

/// The line that is being drawn ends where the pointer is, and bulges; without one, the last does.
void endLineForArc(Outline& o) {
  moveTo(o[o.held], crnSnapAngle(o, toFrame(snapped(), o.entry.turn)));
  if (placeOf(o[o.held]) == placeOf(o[o.held - 1])) ObsCrnDelete(o.record.get(), o.held--);
}

int beginArc(Outline& o) {
  pickedAt.reset();
  if (o.holdsCurve() || dragging == Dragging::Arc) return 0;
  if (dragging == Dragging::Segment && o.held < o.last() && o.duplicate(o.held)) {
    ++o.held;
    cornerWasInserted = true;
  } else if (o.held == o.last() && o.count() > 2 && placeOf(o[o.held]) == placeOf(o[o.held - 1])) {
    endLineForArc(o);
  }
  dragging = Dragging::Arc;
  return 0;
}

int deleteCorner() {
  hideEdit();
  discardSteps();
  const Outline o;
  if (dragging != Dragging::Corner || isCircle(*o.record))
    return reshape([](Outline&) { return kCannotDelete; });
  cornerWasInserted = false;
  if (o.count() - 1 >= (o.isClosed() ? 4 : 3))
    return reshape([](Outline& outline) { return removeCorner(outline), 0; });
  isNew(o.entry) ? cancelToolEdit() : deleteAllHeld();
  return uaEnd();
}

/// The last corner of one that is being drawn; what the board has is left as it was.
int takeBack() {
  constexpr int kFirstWithPointer = 2;
  if (const Outline o; isNew(o.entry) && o.count() > kFirstWithPointer)
    return dragging == Dragging::Corner && !isCircle(*o.record)
               ? reshape([](Outline& outline) { return removeCorner(outline), 0; })
               : reshape([](Outline&) { return kCannotDelete; });
  hideEdit();
  cancelToolEdit();
  return uaEnd();
}

/// But for the corner that a click on a side has added.
bool hasStoredShape() {
  Outline o;
  ObsReduce(o.record.get());
  ObsCalcMinMax(o.record.get());
  return o.isAsStored();
}

/// A line that is being drawn was closed only because its former kind is.
void openAgain() {
  Outline o;
  if (!isNew(o.entry) || o.isOfClosedKind() || o.held != o.last() - 1) return;
  --o.record->cornerCount;
  o.store();
}

/// By a hand that may tremble. What is carried lies further away.
bool wasOnlyClicked() { return hasStoredShape() && distance(pointer(), clickedAt) <= pickRadius(); }

/// An outline that was only clicked is not being drawn: it is stored at OK. A line that has become
/// a pour has no area yet, and stays in hand. What has its shape is let go when the dialog is
/// cancelled.
int editProperties() {
  hideEdit();
  discardSteps();
  const bool endsAtOk = wasOnlyClicked();
  bool accepted;
  {
    const PictureHold hold;
    EditLevel step;
    const bool wasClosed = Outline().isClosed();
    accepted = UeObs();
    if (accepted && wasClosed) openAgain();
    if (accepted) step.keep();
    UStatusText(LangStr(accepted ? texts::shared::kChanged : texts::shared::kCancelled));
  }
  const bool ends = accepted ? endsAtOk && makesShape() : hasStoredShape();
  return ends ? obsVertexCommit() : mouseMove();
}

int begin() {
  if (Mode.choice == ObsAddChoice) return 1;
  for (const int command : kCommands) UMenuSetState(command, kMenuEnabled);
  Mode.choice = ObsAddChoice;
  dragging = Dragging::Corner;
  cornerWasInserted = false;
  pickedAt = clickedAt = pointer();
  if (isNew(AltLoadPtr(1)->view)) pickedAt.reset();
  UStatusPrompt(kPrompt);
  return reshape([](Outline& o) { return needsCorner(o) ? doAdd(o) : 0; });
}

/// What is dragged goes back, and the whole outline is held with what lies at the pointer.
int pickMore() {
  const AltView held = AltLoadPtr(1)->view;
  if (isNew(held)) return 1;
  const FollowedId id(kKindObstacle, held.id);
  ObsAddChoice(IDM_LET_GO);
  openEdit();
  AltLoadPtr(pickRecord(kKindObstacle, id, ObsGetPtr(id)).index)->view.turn = held.turn;
  Ui->followsPointer = false;
  ObsTool(IDM_DRAG_INIT);
  return Mode.choice(IDM_EXTEND);
}

int showMenu() {
  using namespace cmd;
  const int angles = prefs.anyAngleRouting ? kFixedAngles : kAnyAngle;
  if (Ui->tool == kBlockTool) return showToolMenu({kFinish, kDelete, angles});
  return showToolMenu({kProperties, kNewItem, kDelete, kSeparator, kFinish, kEditSegment, kArc,
                       kExchangeEnds, angles});
}

}  // namespace

int ObsAddChoice(int command) {
  if (PictureHold::isHeld()) return command == IDM_MOUSE_MOVE;
  if (AltGetDepth() == 0) return Mode.choice = nullptr, 0;  // another window has ended the edit
  switch (command) {
    case IDM_DRAG_INIT:
      return begin();
    case IDM_MOUSE_MOVE:
      return mouseMove();
    case IDM_POINTER_LEFT:  // a new one has no place to go back to, and stays
      if (isNew(AltLoadPtr(1)->view)) return 0;
      returnPointer(), pickedAt = pointer();
      return mouseMove();
    case IDM_END_DRAG:
      return obsAddBox();
    case IDM_SELECT:
    case cmd::kFollowPointer:
      return uaSelect();
    case IDM_EXTEND:
      return pickMore();
    case IDM_LET_GO:
      return hideEdit(), discardSteps(), obsVertexCommit();
    case IDM_SYNC:  // it is stored when it has been drawn
      return 1;
    case IDM_EXPOSE:
      if (Outline().count() > 0) showEditAs(kDrawGhost);
      return 1;
    case IDM_RELEASE:
      return hideEdit(), 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
      return Ui->tool == kBlockTool ? UaVertex() : editProperties();
    case IDM_CONTEXT_MENU:
      return showMenu();
    case cmd::kArc:
      return reshape(beginArc);
    case cmd::kEditSegment:
      return reshape(segModeToggle);
    case cmd::kFinish:
      return UaVertex();
    case cmd::kExchangeEnds:
      return reshape(doExchange);
    case cmd::kAnyAngle:
    case cmd::kFixedAngles:
      return setAnyAngle(command);
    case cmd::kNewItem:
      return reshape(doAdd);
    case cmd::kDelete:
      return deleteCorner();
    case cmd::kUndo:
      return takeBack();
    default:
      return 0;
  }
}

void tools::makeRectangle(DbObs& outline, const Extents& box) {
  const auto [left, bottom, right, top] = box;
  const DbCrn corners[] = {newCorner({left, bottom}), newCorner({left, top}),
                           newCorner({right, top}), newCorner({right, bottom}),
                           newCorner({left, bottom})};
  outline.cornerCount = int16_t(std::ranges::copy(corners, outline.corner).out - outline.corner);
}

void tools::beginOutline(DbObs& outline, int component, const Point* start) {
  outline.cornerCount = start ? 2 : 0;
  if (start) moveTo(outline.corner[0], toFrame(*start, component));
  outline.corner[1] = outline.corner[0];
  openEdit();
  putInEdit(kKindObstacle, boardHeader().obstacleCount + 1, &outline,
            int{kAltCreated} | kAltPicked);
  AltLoadPtr(1)->view.key2 = start ? 1 : 0;
  AltLoadPtr(1)->view.turn = int16_t(component);
  Ui->followsPointer = true;
  ObsAddChoice(IDM_DRAG_INIT);
}
