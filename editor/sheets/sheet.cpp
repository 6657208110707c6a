// The engine behind every SheetSpec: lists the rows, keeps their selection in step with the probed
// object, and hands the commands on.
#include "editor/sheets/sheet.h"

#include <algorithm>
#include <numeric>

#include "editor/placer/placer.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/window/grid.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/probed_objects.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

// Builds a sheet from its `SheetSpec` and answers the commands sent to its window. `sheetCommand`
// is the way in: the sheet's own actions come first, then building, loading and the common
// commands, and what is left goes to `objectCommands`. `build` notes the state that it listed, and
// `isOutOfDate` compares this note with the present one. Probes travel both ways: `onProbe`
// selects rows for an object probed elsewhere, while `probeFromSheet` sends one out and marks the
// grid so that its own selection survives.
Listed listedNow(const SheetSpec& spec) {
  return {GetActiveDatabase(), spec.kind ? recordCount(spec.kind) : 0, boardHeader().layerCount,
          spec.fingerprint ? spec.fingerprint() : 0};
}

// ---------------------------------------------------------------- building

/// Not while somebody holds ids: a mode, or an open edit.
void sortTable(const SheetSpec& spec) {
  if (!spec.sort || recordCount(spec.kind) < 2 || isEditing() || Mode.busy) return;
  std::vector<int> before(recordCount(spec.kind));
  std::iota(before.begin(), before.end(), 1);
  // Made before the sort, so that it can follow each record to its new id. Afterwards `ids[i]` is
  // the new id of the record that was `i + 1`.
  const FollowedIds after(spec.kind, before);
  const auto modified = boardHeader().modified;  // another order is nothing to be saved
  spec.sort(0);
  changeHeader([=](dbView& header) { header.modified = modified; });
  // With the order unchanged the old ids still hold, and neither the other views nor the probe
  // need to hear of it.
  if (after.ids == before) return;
  UrObjInvalidate();
  PlTreeClose();
  ProbedObject probed = Ui->probed;
  // The probed id is about to serve as an index, so it must be a valid one of the sorted kind.
  if (probed.kind != spec.kind || !KindIdValid(spec.kind, probed.id)) return;
  probed.id = after.ids[probed.id - 1];
  setProbedEverywhere(probed);
}

void addColumns(EditGrid& grid, const SheetSpec& spec) {
  constexpr int kSampledRows = 64;
  for (const Column& column : spec.columns) {
    std::string heading = LangStr(column.heading);
    // The fit below may skip the row with the longest name, so such columns widen their heading to
    // the known longest text.
    if (column.longest) EditPadHeading(heading, column.longest());
    EditAddColumn(grid, heading, column.flags);
  }
  // Looks at roughly 64 rows of a long sheet: 1000 rows give a step of 15, 40 rows a step of 1.
  // The step is always odd, so it meets both kinds of row where records and single parts
  // alternate.
  fitColumns(grid, 0, grid.rowCount(), (grid.rowCount() / kSampledRows) | 1);
}

// ---------------------------------------------------------------- following the probe

void addProbedRows(const SheetSpec& spec, bool withEdit) {
  ProbedObject object = Ui->probed;
  std::vector<Row> rows;
  const auto collect = [&] {
    // The probe may name something that no longer exists, and `follow` reads the record without
    // checking.
    const bool exists = isThere({.kind = object.kind, .id = object.id, .pin = object.pin});
    return exists && spec.follow(object, rows);
  };
  if (!spec.follow || !collect()) return;
  // The records of an open edit that are of the probed kind are followed as well, each with the
  // pin number of the probe.
  for (const AltView& entry : withEdit ? editEntries(object.kind) : std::vector<AltView>()) {
    object.id = entry.id;
    collect();
  }
  addToSelection(rows, spec.followedColumns);
  // With false the selection is only described; true would send another probe in answer to this
  // one.
  if (spec.report) spec.report(false);
}

void selectProbedRows(const SheetSpec& spec, bool withEdit) {
  EditDeselectAll();
  addProbedRows(spec, withEdit);
}

void onProbe(const SheetSpec& spec, const EditGrid& grid) {
  // A sheet that follows edits selects anew while edit entries exist, even if the probe came from
  // the sheet itself.
  if (spec.followsEdit && AltGetMax() > 0) return selectProbedRows(spec, true);
  const bool keeps = grid.keepsSelection || SheetRefreshFlag;
  // A selection to be kept still gives way when it is empty and no edit is open.
  if (!keeps || (Ui->selectedCount == 0 && AltGetDepth() == 0)) selectProbedRows(spec, false);
}

int build(const SheetSpec& spec, EditGrid& grid) {
  EditSheetFree();
  // Must come before the rows are listed, since they hold ids that the sort may change.
  sortTable(spec);
  std::vector<Row> rows = spec.rows ? spec.rows() : rowsUpTo(recordCount(spec.kind));
  // A message raised while listing ends the build before the grid takes on the spec or any rows.
  if (Ui->pendingMessage) return 0;
  grid.spec = &spec;
  grid.listed = listedNow(spec);
  EditSheetAlloc(grid, std::move(rows));
  measure(grid);
  addColumns(grid, spec);
  measure(grid);
  if (AltGetDepth() == 0) addProbedRows(spec, false);
  return 1;
}

// ---------------------------------------------------------------- commands

void showRows(const EditGrid& grid) {
  // The redraw range counts from the top visible row, and may reach past the last row of the
  // sheet.
  const int end = std::min(Ui->topRow + Ui->redrawEnd, grid.rowCount());
  for (int row = Ui->topRow + Ui->redrawFirst; row < end; ++row)
    for (int column = 0; column < grid.columnCount(); ++column) ShowCell(grid, row, column);
}

void refresh(const SheetSpec& spec) {
  const Refresh wanted = spec.refresh ? spec.refresh() : Refresh::Repaint;
  if (wanted != Refresh::None) WinRedraw(wanted == Refresh::Rebuild);
}

void choose(const SheetSpec& spec) {
  spec.choose();
  if (spec.report && Ui->selectedCount > 0) spec.report(true);
}

void showProperties(const SheetSpec& spec) {
  if (Ui->selectedCount == 0) return UStatusBeep(LangStr(spec.nothingSelected));
  spec.properties();
  UStatusClearMenuHelp();
}

/// False: not one that the engine knows for this sheet.
bool commonCommand(const SheetSpec& spec, const EditGrid& grid, int command) {
  // A case whose function the spec lacks returns false, so the command can still reach
  // `objectCommands`.
  switch (command) {
    case cmd::kRedraw:
      return showRows(grid), true;
    case IDM_ALT_NOTIFY:
      return refresh(spec), true;
    case IDM_PROBE_REQUEST:
      return spec.report && (spec.report(true), true);
    case IDM_PROBE_NOTIFY:
      return spec.follow && (onProbe(spec, grid), true);
    case cmd::kSelectRelatedRows:
      return spec.follow && (selectProbedRows(spec, false), true);
    case cmd::kAddRelatedRows:
      return spec.follow && (addProbedRows(spec, false), true);
    case cmd::kSelectAll:
      return spec.choose ? choose(spec) : EditSelectAll(), true;
    case cmd::kFind:
      return spec.choose && (choose(spec), true);
    case IDM_DEFAULT:
    case cmd::kProperties:
      return spec.properties && (showProperties(spec), true);
    case IDM_CONTEXT_MENU:
      if (spec.properties && Ui->selectedCount > 0) showPopup({cmd::kProperties});
      return spec.properties != nullptr;
    default:
      return false;
  }
}

// Opening, closing and the like must work without rows; for these commands `sheetCommand` does not
// ask for the columns to be built.
bool needsRows(int command) {
  constexpr int kOwn[] = {IDM_ALLOC, IDM_DEALLOC, IDM_DEACTIVATE, IDM_INIT, IDM_LET_GO};
  return !isOneOf(kOwn, command);
}

}  // namespace

/// While an edit is open its selection must stay, and another database may be active for a while.
bool isOutOfDate(const EditGrid& grid) {
  // The fingerprint notices a change in the parts that leaves the number of records the same.
  return AltGetDepth() == 0 && !LibBrowseWindow() && !UDIsOpen() &&
         grid.listed != listedNow(*grid.spec);
}

int sheetCommand(const SheetSpec& spec, int command) {
  EditGrid* const grid = Ui ? gridOf(Ui->block) : nullptr;
  // A grid without a spec has not been built yet and is accepted, or the first `IDM_ALLOC` could
  // never reach `build`.
  const bool isOwnWindow = grid && (!grid->spec || grid->spec == &spec);
  if (isOwnWindow && needsRows(command) && !EditBuildColumns()) return 1;
  // An action found here ends the search whatever it returns, and it runs even when the current
  // window is not this sheet's. An entry for `IDM_INIT` therefore replaces the branch below.
  for (const Action& action : spec.actions)
    if (action.command == command) return action.act(command);
  if (!isOwnWindow) return 0;
  if (command == IDM_ALLOC) return build(spec, *grid);
  if (command == IDM_LOAD_ALT) return spec.load ? spec.load() : 0;
  if (command == IDM_INIT) {
    UMenuSetState(cmd::kFind, spec.choose ? kMenuEnabled : kMenuGreyed);
    const bool hasStatus = *Ui->block->status;
    if (spec.prompt) hasStatus ? UStatusPrompt(spec.prompt) : showPrompt(spec.prompt);
    if (spec.objectCommands) spec.objectCommands(command);
    return 1;
  }
  if (command == IDM_DEALLOC || (grid->built && commonCommand(spec, *grid, command))) return 1;
  return spec.objectCommands ? spec.objectCommands(command) : 0;
}

int rowCount() {
  const EditGrid* const grid = builtGrid();
  return grid ? grid->rowCount() : 0;
}

std::string cellText(int row, int column) {
  const EditGrid& grid = *builtGrid();
  const Row shown = grid.rows[row];
  const int kind = grid.spec->kind;
  const Column& of = grid.spec->columns[column];
  // The board may have changed under a sheet that cannot be built anew yet.
  const bool isGone = grid.listed.database != GetActiveDatabase() ||
                      (kind && (!KindIdValid(kind, shown.id) ||
                                (shown.sub && shown.sub > partsOf(kind, shown.id))));
  return isGone || (of.flags & kSubRowsOnly && shown.sub == 0) ? "" : of.cell(shown);
}

void probeFromSheet(int kind, int id, int part, bool keepSelection) {
  EditGrid* const grid = builtGrid();
  const bool tellsSchematic = !keepSelection && (kind == kKindComponent || kind == kKindNet);
  // The notice of this probe reaches `onProbe` as well, which reads the mark. It is cleared right
  // after sending, so later probes move the selection again.
  grid->keepsSelection = keepSelection;
  SendProbe(kind, id, part, tellsSchematic);
  grid->keepsSelection = false;
}

int kindOfRows() { return builtGrid()->spec->kind; }
