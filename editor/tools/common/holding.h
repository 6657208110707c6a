// The mode of the tools that hold whole records: they are moved, put down and let go alike.
#pragma once

#include "editor/tools/common/session.h"

namespace tools {

/// What differs from tool to tool.
struct Holder {
  ChoiceHandler handler;
  int idlePrompt, heldPrompt;
  int (*pickMore)();
  void (*shift)(Point way);
};

/// For whatever the tool's own mode does not answer.
inline int holdingCommand(const Holder& tool, int command) {
  static Point last;
  switch (command) {
    case IDM_DRAG_INIT:
      Mode.choice = tool.handler;
      last = snapped();
      UStatusPrompt(tool.heldPrompt);
      return showEdit(), 1;
    case IDM_MOUSE_MOVE:
      if (PictureHold::isHeld()) return 1;
      if (isFollowing() && snapped() != last)
        changeEdit([&] { tool.shift(wayBetween(last, snapped())); });
      last = snapped();
      return trackPointer(kCursorCommand);
    case IDM_EXTEND:
      return changeEdit(tool.pickMore), 1;
    case IDM_EXPOSE:
      return showEdit(), 1;
    case IDM_RELEASE:
      return hideEdit(), 1;
    case IDM_SELECT:
      return commitToolEdit(), becomeIdle(tool.idlePrompt), 1;
    case IDM_LET_GO:
      return cancelToolEdit(), becomeIdle(tool.idlePrompt), 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kProperties, cmd::kNewItem, cmd::kDelete, kSeparator, cmd::kRotate,
                           cmd::kMirror, cmd::kOppositeLayer, cmd::kFollowPointer, cmd::kUndo});
    default:
      return 0;
  }
}

/// Runs a property dialog on what is held. What rests is let go when that is cancelled.
inline int editHeld(const Holder& tool, int (*dialog)()) {
  int accepted = 0;
  changeEdit([&] { accepted = dialog(); });
  if (!accepted && !isFollowing()) tool.handler(IDM_LET_GO);
  UStatusText(LangStr(accepted ? kChanged : kCancelled));
  return 1;
}

/// A key means what is under the pointer; a menu has nothing there.
inline int pickAndPassOn(const Holder& tool, int command) {
  if (AltGetDepth() > 0) return 0;
  if (Ui->inCommand) return UBeep(), 1;
  if (tool.pickMore()) tool.handler(IDM_DRAG_INIT), tool.handler(command);
  return 1;
}

/// Copies of the held records take their place on the pointer. New ones are put down first.
template <class Record>
int holdCopies(const Holder& tool, int kind, int (*find)(const char*)) {
  const std::vector<AltView> entries = editEntries(kind);
  if (entries.empty() || !hasRoomFor(kind, int(entries.size()))) return 1;
  hideEdit();
  std::vector<Record> copies(entries.size());
  AltView view;
  for (size_t i = 0; i < entries.size(); ++i) AltLoad(entries[i].index, &view, &copies[i]);
  isNew(entries.front()) ? commitToolEdit() : cancelToolEdit();
  openEdit();
  std::string name = std::to_string(recordCount(kind));
  for (size_t i = 0; i < copies.size(); ++i) {
    const int id = recordCount(kind) + 1 + int(i);
    copies[i].name = freeName(name, find);
    copies[i].uid = DbCreateUID();
    putInEdit(kind, id, &copies[i], int{kAltCreated} | kAltPicked);
    AltLoadPtr(AltGetObj(kind, id))->view.turn = entries[i].turn;
  }
  Ui->dragInitialised = true;
  return tool.handler(IDM_DRAG_INIT);
}

// The dimension tool and the block tool pick with these too. 1 when something was picked.
int TextToolPick();
int textPickBox();
int UaPick();
int obsPickArea(bool withComponents);

}  // namespace tools
