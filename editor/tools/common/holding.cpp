#include "editor/tools/common/holding.h"

#include "editor/shell/frame/windows.h"
#include "messages/base.h"

namespace tools {
namespace {

Follower follower;

int follow(const Holder& tool) {
  if (PictureHold::isHeld()) return 1;
  if (const Point way = follower.step(); way != Point{}) changeEdit([&] { tool.shift(way); });
  return trackPointer(kCursorCommand);
}

/// What is new has no place to go back to, and stays.
int goBack(const Holder& tool) {
  if (PictureHold::isHeld()) return 1;
  if (isFollowing() && isNew(AltLoadPtr(1)->view)) return follower.begin(), 0;
  returnPointer();
  if (const Point way = follower.goBack(); way != Point{}) changeEdit([&] { tool.shift(way); });
  return 1;
}

/// After OK the records rest, so that a typed place stays; only new ones go on following. What
/// rests, or was only clicked, is let go when the dialog is cancelled.
int editHeld(const Holder& tool) {
  bool accepted = false;
  changeEdit([&] {
    accepted = tool.dialog();
    if (accepted && !isNew(AltLoadPtr(1)->view)) Ui->followsPointer = false;
  });
  if (!accepted && (!isFollowing() || editChangesNothing())) tool.handler(IDM_LET_GO);
  UStatusText(LangStr(accepted ? texts::shared::kChanged : texts::shared::kCancelled));
  return 1;
}

int moveToLayer(const Holder& tool, int layer) {
  if (!tool.changeLevel(layer)) return 1;
  WinSetLayer(layer);
  return isFollowing() ? trackPointer(kCursorCommand) : tool.handler(IDM_SELECT);
}

/// A key means what is under the pointer; a menu has nothing there.
int pickAndPassOn(const Holder& tool, int command) {
  if (AltGetDepth() > 0) return 0;
  if (Ui->inCommand) return UBeep(), 1;
  if (!tool.pickMore()) return refuse(texts::shared::kNoUseHere), 1;
  tool.handler(IDM_DRAG_INIT);
  return tool.handler(command);
}

}  // namespace

bool hasMoved() { return follower.wayBack() != Point{}; }

int idleCommand(const Holder& tool, int event) {
  switch (event) {
    case IDM_INIT:
      promptWhileIdle(tool.idlePrompt);
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return useDetailGrid(), 1;
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorIdle);
    case IDM_SELECT:
    case IDM_EXTEND:
      UEndCommand();
      return tool.pickMore() && tool.handler(IDM_DRAG_INIT);
    case IDM_DEFAULT:
    case cmd::kProperties:
    case cmd::kMirror:
    case cmd::kRotate:
    case cmd::kOppositeLayer:
    case cmd::kDelete:
      return pickAndPassOn(tool, event);
    default:
      return 0;
  }
}

int holdingCommand(const Holder& tool, int command) {
  if (AltGetDepth() == 0) return becomeIdle(), command == IDM_LET_GO;  // the edit has ended
  switch (command) {
    case IDM_DRAG_INIT:
      Mode.choice = tool.handler;
      areCopies = false;
      follower.begin();
      UStatusPrompt(tool.heldPrompt);
      return tool.handler(IDM_EXPOSE);
    case IDM_MOUSE_MOVE:
      return follow(tool);
    case IDM_POINTER_LEFT:
      return goBack(tool);
    case cmd::kFollowPointer:  // the view has it follow or rest
      return holdHere(), 0;
    case IDM_EXTEND:
      return redrawAround([&] { tool.handler(IDM_RELEASE); }, [&] { pickAlso(tool.pickMore); },
                          showEdit),
             1;
    case IDM_EXPOSE:
      return showEdit(), 1;
    case IDM_RELEASE:
      return hideEdit(), 1;
    case IDM_SELECT:
      return commitToolEdit(), becomeIdle(), 1;
    case IDM_LET_GO:
      return cancelToolEdit(), becomeIdle(), 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
      return editHeld(tool);
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kProperties, cmd::kNewItem, cmd::kDelete, kSeparator, cmd::kRotate,
                           cmd::kMirror, cmd::kOppositeLayer, cmd::kFollowPointer, cmd::kUndo});
    default:
      return layerOfCommand(command) >= 0 && moveToLayer(tool, layerOfCommand(command));
  }
}

}  // namespace tools
