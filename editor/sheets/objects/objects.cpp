/*
 * Holds the steps that the object commands share: loading the selection into an edit level,
 * checking for room, cancelling, deleting, and showing the result. A command enters through
 * `runObjectCommand`, which looks it up in the caller's table. The action then usually calls
 * `loadFor`, and must end the level by a commit or a discard; `cancelEdit`, `refuseUsed` and a
 * failed `hasRoomFor` discard it themselves.
 */
#include "editor/sheets/objects/objects.h"

#include "editor/edits/commit.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::objects;

int capacityOf(int kind) {
  switch (kind) {
    case kKindPadstack:
      return kMaxPadstacks;
    case kKindFootprint:
      return kMaxFootprints;
    case kKindObstacle:
      return kMaxObstacles;
    default:
      return kMaxTexts;
  }
}

}  // namespace

bool loadFor(Doing doing, int otherwise) {
  // A command that was handled but left no level open counts as a failure too.
  const bool loaded = UiRouteCommand(IDM_LOAD_ALT) && AltGetDepth() > 0;
  if (loaded || !otherwise)
    UStatusAnnounce(LangStr(static_cast<int>(doing)));
  else
    UStatusBeep(LangStr(otherwise));
  return loaded;
}

void cancelEdit() {
  discardEdits();
  UStatusText(LangStr(texts::shared::kCancelled));
}

bool hasRoomFor(int kind, int count) {
  // Exactly full is still allowed: with a capacity of 100 and 98 records, 2 more fit and 3 do not.
  if (recordCount(kind) + count <= capacityOf(kind)) return true;
  discardEdits();
  UStatusBeep(messageText(msg::kNoRoom, capacityOf(kind)).c_str());
  return false;
}

void commitDeletion() {
  AltSetFlag(kAltDeleted);
  commitEdit();
}

void rebuildAndProbe(int kind, int id, int part) {
  WinRedraw(1);
  // Callers pass the id before a deleted one, which is 0 after deleting the first; that becomes 1.
  SendProbe(kind, std::max(id, 1), part, 0);
}

void refuseUsed(int message, int kind, int id) {
  cancelEdit();
  UMessage(LangStr(message));
  SendProbe(kind, id, 0, 0);
  UiQueryUpdate();
}

int showObjectPopup(std::vector<int> items, const std::vector<int>& beforeUndo) {
  items.insert(items.end(), {cmd::kSelectAll, cmd::kSelectRelatedRows, cmd::kAddRelatedRows});
  items.insert(items.end(), beforeUndo.begin(), beforeUndo.end());
  items.push_back(cmd::kUndo);
  return showPopup(items);
}

int runObjectCommand(std::span<const Action> actions, int command) {
  if (command == IDM_INIT) return 1;  // their items are in the menu bar for good
  if (command == IDM_DEFAULT) command = cmd::kProperties;
  for (const Action& action : actions) {
    if (action.command != command) continue;
    action.act(command);
    return 1;
  }
  return 0;
}
