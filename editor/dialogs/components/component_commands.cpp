// What a sheet or the query window does with its selected components.
#include <algorithm>

#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/footprint_change.h"
#include "editor/edits/settling.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/mirror.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

using namespace texts::component_commands;
using texts::shared::kNoRoomForPadstacks;

// Carries out the commands for selected components. CompObjCommand looks the command up in
// kCommands, and run has the selection loaded into an open edit before it calls the handler. From
// then on the handler has to see to the end of that edit: it commits, comes here to drop it with a
// message, or leaves this to UcCompCopy and UcCompDelete. Sheets are redrawn only after the
// records have changed.
void cancel() {
  UStatusText(LangStr(texts::shared::kCancelled));
  AltPop(0);
}

bool altHasFreeVia() {
  return std::ranges::any_of(editEntries(kKindComponent),
                             [](const AltView& entry) { return FrViaIsFreeVia(entry.id, 0); });
}

void editProperties() {
  const bool hadFreeVia = altHasFreeVia();
  if (!UeComp()) return cancel();
  // Asked before and after the dialog, because an edit can turn a component into a free via or
  // back, and both change which rows a sheet shows. The second look has to come while the edit is
  // still open.
  const bool changesRows = hadFreeVia || altHasFreeVia();
  commitProperties(kKindComponent);
  if (changesRows && Ui && !Ui->graphic) WinRedraw(1);
}

void changeFootprint() { UcCompSymSelect() ? commitProperties(kKindComponent) : cancel(); }

/// Free vias have no side, and nor has a component without a footprint of its own.
std::vector<int> componentsWithSides() {
  std::vector<int> ids;
  for (const AltView& entry : selectedEntries(kKindComponent))
    if (headOf(CompGetPtr(entry.id)->footprint).original != 0) ids.push_back(entry.id);
  return ids;
}

void compMirrorSelected() {
  const std::vector<int> ids = componentsWithSides();
  // The edit that run loaded is dropped first, so that it does not stay open behind the message.
  if (ids.empty()) return AltPop(0), UStatusBeep(LangStr(kNothingSelected));
  // Picks the wording by number: one component is named, three give the second message with the
  // count 3.
  const auto about = [&](int one, int many) {
    return ids.size() == 1 ? messageText(one, componentName(ids[0]))
                           : messageText(many, ids.size());
  };
  // All or nothing: if the person declines, or the second of three footprints has no room, isDone
  // is false and cancel drops the whole edit, with the components already mirrored.
  const bool isDone = attempt([&] {
    confirm(0, about(kMirrorOne, kMirrorSoMany));
    const BusyCursor busy;
    const ScratchSym footprint;
    for (const int id : ids) {
      SymGet(CompGetPtr(id)->footprint, footprint.get());
      if (!canMirror(*footprint)) refuse(0, kNoRoomForPadstacks);
      MirrorComp(id, 1);
    }
    // Waits until all components are mirrored, since a connection may run between two of them. It
    // precedes settling, which needs the routes back on their pads.
    UcConnAltRepair();
    if (areChecksOnline()) settleOrRefuse(0);
  });
  if (!isDone) return cancel();
  const std::string report = about(kOneMirrored, kSoManyMirrored);
  commitEdit();
  WinRedraw(1);
  UStatusText(report.c_str());
}

void copySelected() {
  if (!UcCompCopy()) return;
  WinRedraw(1);
  // The new component is the last record, so the count is also its number.
  SendProbe(kKindComponent, recordCount(kKindComponent), 0, 0);
}

void deleteSelected() {
  const int probed = Ui->probed.id;
  if (!UcCompDelete(1)) return;
  // Moves to the row before the deleted one, but not past the end: probed 7 with 9 left gives 6,
  // probed 10 with 5 left gives 5.
  SendProbe(kKindComponent, std::min(probed - 1, recordCount(kKindComponent)), 0, 0);
  WinRedraw(1);
  PlTreeClose();
}

struct Command {
  int id;
  int status;  ///< message, while it runs
  void (*run)();
};

constexpr Command kCommands[] = {
    {IDM_DEFAULT, texts::shared::kEditing, editProperties},
    {cmd::kProperties, texts::shared::kEditing, editProperties},
    {cmd::kOppositeSide, texts::shared::kEditing, compMirrorSelected},
    {cmd::kChangeFootprint, texts::shared::kEditing, changeFootprint},
    {cmd::kNewItem, texts::shared::kAdding, copySelected},
    {cmd::kDelete, texts::shared::kDeleting, deleteSelected},
};

void run(const Command& command) {
  if (!Ui || LibManUsesOwnDb()) return;
  const bool isLoaded = UiRouteCommand(IDM_LOAD_ALT);
  // A new item needs no selection: without one, UcCompCopy makes a new component in place of a
  // copy.
  if (!isLoaded && command.id != cmd::kNewItem) return UStatusBeep(LangStr(kNothingSelected));
  UStatusAnnounce(LangStr(command.status));
  command.run();
  UStatusClearMenuHelp();
}

int showContextMenu() {
  const bool edits = !LibManUsesOwnDb(), hasRows = Ui->selectedCount > 0;
  std::vector<int> items;
  if (edits && hasRows) items = {cmd::kProperties, cmd::kNewItem, cmd::kDelete};
  if (edits && !hasRows) items = {cmd::kNewItem};
  items.insert(items.end(), {cmd::kSelectAll, cmd::kSelectRelatedRows, cmd::kAddRelatedRows});
  if (edits && hasRows && Ui->toolFlags == 0)
    items.insert(items.end(), {0, cmd::kChangeFootprint, cmd::kOppositeSide});
  items.push_back(cmd::kUndo);
  showPopup(items);
  return 1;
}

}  // namespace

}  // namespace dialogs

int CompObjCommand(int command) {
  using namespace dialogs;
  if (command == IDM_INIT) return 1;
  if (command == IDM_CONTEXT_MENU) return showContextMenu();
  const auto known = std::ranges::find(kCommands, command, &Command::id);
  if (known == std::end(kCommands)) return 0;
  // The answer 1 means that the command is known here, not that it succeeded: run may have turned
  // it down.
  run(*known);
  return 1;
}
