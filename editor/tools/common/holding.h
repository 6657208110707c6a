// The mode of the tools that hold whole records: they are moved, put down and let go alike.
#pragma once

#include "editor/edits/names.h"
#include "editor/tools/common/session.h"

namespace tools {

/// What differs from tool to tool.
struct Holder {
  ChoiceHandler handler;
  int idlePrompt, heldPrompt;
  int (*pickMore)();  ///< at the pointer; 1 when something was there
  int (*dialog)();    ///< on what is held; 1 for OK
  void (*shift)(Point way);
  bool (*changeLevel)(int layer);  ///< false: refused, and let go
};

/// For whatever the tool does not answer itself: while it holds nothing, and in its mode.
int idleCommand(const Holder& tool, int event);
int holdingCommand(const Holder& tool, int command);

inline bool areCopies = false;  ///< what is held
bool hasMoved();                ///< with the pointer, since it was taken up or that came back

/// Copies of the held records take their place on the pointer. New ones are put down first, but for
/// copies that nobody has moved: they are those that are asked for.
template <class Record>
int holdCopies(const Holder& tool, int kind, int (*find)(const char*)) {
  const std::vector<AltView> entries = editEntries(kind);
  if (entries.empty() || !hasRoomFor(kind, int(entries.size()))) return 1;
  if (areCopies && isFollowing() && !hasMoved()) return 1;
  hideEdit();
  std::vector<Record> copies(entries.size());
  AltView view;
  for (size_t i = 0; i < entries.size(); ++i) AltLoad(entries[i].index, &view, &copies[i]);
  if (isNew(entries.front()))
    commitToolEdit();
  else
    cancelToolEdit();
  openEdit();
  std::string name = std::to_string(recordCount(kind) + 1);
  for (size_t i = 0; i < copies.size(); ++i) {
    const int id = recordCount(kind) + 1 + int(i);
    name = edits::freeName(find, name), copies[i].name = edits::createName(name);
    name = nextName(name);  // this one is not in the table yet
    copies[i].uid = DbCreateUID();
    putInEdit(kind, id, &copies[i], int{kAltCreated} | kAltPicked);
    AltLoadPtr(AltGetObj(kind, id))->view.turn = entries[i].turn;
  }
  Ui->followsPointer = true;
  tool.handler(IDM_DRAG_INIT);
  return areCopies = true;
}

// The dimension tool and the block tool pick with these too. 1 when something was picked.
int TextToolPick();
int textPickBox();
int UaPick();
int obsPickArea(bool withComponents);

}  // namespace tools
