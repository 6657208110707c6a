// One Undo takes back a whole run, though it is made of hundreds of edits: the board from before it
// lies in the undo file.
#include <utility>

#include "editor/base/grid_doubling.h"
#include "editor/router/commands/run.h"
#include "editor/shell/commands.h"
#include "editor/shell/menus/menus.h"
#include "zibdb.h"

namespace {
bool isBoardKept = false;
}

void keepBoardForUndo() {
  if (!std::exchange(isBoardKept, true)) AltPushUndoFile(gridDoubled);
}

void offerUndoOfRun() {
  if (!std::exchange(isBoardKept, false)) return;
  AltPopUndoFile();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}
