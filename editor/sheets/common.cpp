// What most sheets do alike.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "editor/sheets/sheet.h"
#include "editor/sheets/window/grid.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/options.h"
#include "editor/views/probed_objects.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::sheets;

int nameIdOf(int kind, int id) {
  // The result is a name id for NameStr, not text. Nothing here tests the id, so nameOf asks
  // KindIdValid first and longestName stays between 1 and recordCount.
  const Scratch<DbSym> record;  // room for every kind; all begin with their name
  if (kind == kKindFootprint)
    SymGetHeader(id, record.get());
  else if (kind == kKindObstacle)
    return ObsGetPtr(id)->name;
  else
    KindGet(kind, id, record.get());
  return record->name;
}

}  // namespace

std::string nameOf(int kind, int id) {
  return KindIdValid(kind, id) ? NameStr(nameIdOf(kind, id)) : "";
}

int longestName(int kind) {
  size_t longest = 0;
  for (int id = recordCount(kind); id >= 1; --id)
    longest = std::max(longest, std::strlen(NameStr(nameIdOf(kind, id))));
  return static_cast<int>(longest);
}

std::string yesOrNo(bool yes) { return LangCache(yes ? msg::kYes : msg::kNo); }

// The order of the texts matters: the first entry that shares a bit with the flags wins. Without a
// match the text is that of `otherwise`, or empty when that is 0.
std::string textOfFirstBit(int flags, std::span<const BitText> texts, int otherwise) {
  for (const BitText& text : texts)
    if (flags & text.bit) return LangStr(text.message);
  return otherwise ? LangStr(otherwise) : "";
}

std::vector<Row> rowsUpTo(int count) {
  std::vector<Row> rows;
  for (int id = 1; id <= count; ++id) rows.push_back({id});
  return rows;
}

// The head is part 0 and the parts count from 1, so two parts give rows 0, 1 and 2 of the same id.
// All carry the given flags, and only the head has kGroupHead as well.
void addGroup(std::vector<Row>& rows, int id, int parts, int flags) {
  rows.push_back({id, 0, flags | kGroupHead});
  for (int part = 1; part <= parts; ++part) rows.push_back({id, part, flags});
}

// Weighting by id makes the sum change when a part moves between records: 3 and 1 parts on records
// 1 and 2 give 5, while 1 and 3 give 7.
int64_t fingerprintOfParts(int kind) {
  int64_t sum = 0;
  for (int id = recordCount(kind); id >= 1; --id) sum += int64_t{id} * partsOf(kind, id);
  return sum;
}

// ---------------------------------------------------------------- the selection

void showPrompt(int message) {
  WinBlock& block = *Ui->block;
  if (block.window == activeWindow())
    UStatusText(LangStr(message));
  else  // for when the pointer comes over it
    std::snprintf(block.status, sizeof block.status, "%s", LangStr(message));
  UStatusPrompt(message);
}

// With nothing selected the text is ignored and the sheet's own prompt comes back, if a grid is
// built and has one.
void showSelected(int count, const std::string& text) {
  if (count > 0) {
    UStatusText(text.c_str());
    UStatusPrompt(msg::kChooseCommand);
  } else if (const EditGrid* const grid = builtGrid(); grid && grid->spec->prompt) {
    showPrompt(grid->spec->prompt);
  }
}

// Message `one` is filled with the name of the record and `many` with the number of rows. A probe
// names just the first row, and its last argument tells that there are more.
void reportSelection(int one, int many, bool probe) {
  const std::vector<Row> rows = selectedRows();
  if (rows.empty()) return showSelected(0, "");
  const int kind = kindOfRows(), count = static_cast<int>(rows.size());
  if (probe) probeFromSheet(kind, rows[0].id, 0, count > 1);
  showSelected(count,
               count == 1 ? messageText(one, nameOf(kind, rows[0].id)) : messageText(many, count));
}

void selectChosen(const std::vector<Row>& rows, int noneFound) {
  selectRows(rows, builtGrid()->spec->followedColumns);
  // The count is read after selecting, so rows that were asked for but did not become selected
  // also lead to the beep. The grid must be built, which both callers test after their dialog.
  if (Ui->selectedCount == 0) UStatusBeep(LangStr(noneFound));
}

void chooseByDialog(int (*dialog)(), int noneFound) {
  // The dialog's finds are read back as edit entries, so this level has to be opened before the
  // dialog runs and last until the loop is done.
  const EditLevel matches;
  if (!dialog() || !builtGrid()) return;
  std::vector<Row> rows;
  for (const AltView& entry : editEntries(kindOfRows())) rows.push_back({entry.id});
  selectChosen(rows, noneFound);
}

void chooseByPattern(int noneFound) {
  if (!NamePatternAsk() || !builtGrid()) return;
  const int kind = kindOfRows();
  // The strict match goes first, and the loose one is tried only when that selected nothing. The
  // beep for no match can therefore come only from the second pass.
  for (const int strict : {1, 0}) {
    std::vector<Row> rows;
    for (int id = 1; id <= recordCount(kind); ++id)
      if (NamePatternMatch(nameOf(kind, id).c_str(), strict)) rows.push_back({id, kWholeRecord});
    if (!strict) return selectChosen(rows, noneFound);
    selectRows(rows, builtGrid()->spec->followedColumns);
    if (Ui->selectedCount > 0) return;
  }
}

// ---------------------------------------------------------------- edits

void discardEdits() {
  while (AltGetDepth() > 0) AltPopKeepingUndo(0);
}

int loadSelected(int kind, BeforeLoading before) {
  const BusyCursor busy;
  // The rows are copied before the mode ends or the edits are dropped, so neither step can change
  // what is loaded. Those steps happen even when nothing is selected and 0 is returned.
  const std::vector<Row> rows = selectedRows();
  before == BeforeLoading::EndMode ? UEndCommand() : discardEdits();
  if (rows.empty()) return 0;
  AltPush();
  const Scratch<DbSym> record;
  for (const Row row : rows) {
    AltGet(kind, row.id, record.get());
    // Each record is put back unaltered, which makes it an entry of the new level. On success that
    // level is still open for the caller.
    AltPut(kind, row.id, 0, record.get());
  }
  AltSetFlag(kAltLoaded);
  return 1;
}

// An entry of these kinds with one of the three flags asks for new rows; an edit without them
// changes only what existing rows show.
Refresh rebuildWhenCounted(std::initializer_list<int> kinds) {
  for (const int kind : kinds)
    for (const AltView& entry : editEntries(kind))
      if (entry.flags & (kAltCreated | kAltDeleted | kAltExists)) return Refresh::Rebuild;
  return Refresh::Repaint;
}

// Stricter than rebuildWhenCounted: an entry of this kind is enough, whatever its flags.
Refresh rebuildWhenEdited(int kind) {
  return editEntries(kind).empty() ? Refresh::Repaint : Refresh::Rebuild;
}

// A 0 among the commands becomes a separator.
int showPopup(const std::vector<int>& commands) {
  UMenuBeginPopup();
  for (const int command : commands)
    command ? UMenuAddPopupItem(command) : UMenuAddPopupSeparator();
  UMenuTrackPopup();
  return 1;
}
