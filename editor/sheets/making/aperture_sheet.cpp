// The sheet of the apertures with which a board is plotted.
#include <set>

#include "editor/edits/commit.h"
#include "editor/output/devices/apertures.h"
#include "editor/output/output.h"
#include "editor/sheets/file_name.h"
#include "editor/sheets/making/aperture_dialog.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::aperture_sheet;

// Lists the apertures and carries out the commands given in their sheet, which arrive through the
// table of actions. Changing and adding both open an edit, run the aperture dialog on it and then
// commit or drop it, while deleting commits without a dialog. Reading a list goes past that path
// and so enables Undo and redraws by itself.
std::string shapeText(Row row) {
  // Indexed by the stored shape, so the order must follow its values. Entry 0 also serves numbers
  // beyond the table, such as 8.
  constexpr int kShapes[] = {msg::kNoShape,   msg::kRound, msg::kSquare,  msg::kOblong,
                             msg::kRectangle, msg::kOval,  msg::kThermal, msg::kAnnular};
  const DbDcode aperture = apertureOf(row.id);
  if (aperture.kind == kApertureDraw) return LangStr(msg::kDraw);
  return LangStr(kShapes[aperture.shape < std::size(kShapes) ? aperture.shape : 0]);
}

// The order must match ColumnNumber in the aperture dialog, which enables its fields by these
// positions.
constexpr Column kColumns[] = {
    {msg::kCode, Align::Centre,
     [](Row row) { return "D" + std::to_string(apertureOf(row.id).number); }},
    {msg::kFirst, Align::Right,
     [](Row row) { return lengthText(sizesOf(apertureOf(row.id)).first); }},
    {msg::kSecond, Align::Right,
     [](Row row) { return lengthText(sizesOf(apertureOf(row.id)).second); }},
    {msg::kShape, Align::Right, shapeText},
};

int load() { return loadSelected(kKindDcode, BeforeLoading::EndMode); }

// Expects an open edit. Cancelling pops it, and with it an aperture that addAperture() has only
// proposed.
void editLoaded(bool addsRow) {
  if (!runApertureDialog()) return AltPop(0);
  commitEdit();
  WinRedraw(addsRow);
}

void properties() {
  if (load()) editLoaded(false);
}

/// The one after the highest; at the limit the lowest that is free. 0: there is none.
int freeNumber() {
  // The number before the first one is put in, so that the set is never empty and an empty table
  // begins at kFirstDcode.
  std::set<int> used{kFirstDcode - 1};
  for (int id = 1; id <= recordCount(kKindDcode); ++id) used.insert(apertureOf(id).number);
  int number = *used.rbegin() + 1;
  // With 10, 11 and 13 used and a limit of 13, the next would be 14; the search starts again at 10
  // and stops at 12.
  if (number > highestAllowedDcode()) number = kFirstDcode;
  while (used.contains(number)) ++number;
  // If no gap is left the loop has run past the limit, and the result is 0. A full table gives 0
  // too, even with numbers free.
  return number <= highestAllowedDcode() && recordCount(kKindDcode) < kMaxDcodes ? number : 0;
}

void addAperture() {
  constexpr double kUsualSize = 0.01;  // inches
  const int size = usualLength(kUsualSize);
  const std::vector<Row> rows = selectedRows();
  // The first selected aperture is the model, else a round draw of the usual size. Its number is
  // replaced below in either case.
  DbDcode aperture = rows.empty() ? DbDcode{0, kApertureDraw, kShapeRound, size, size, 0, 0}
                                  : apertureOf(rows[0].id);
  aperture.number = static_cast<int16_t>(freeNumber());
  // Leaves before an edit is opened, so there is nothing to undo here.
  if (aperture.number == 0) return UStatusBeep(LangStr(msg::kTableFull));
  discardEdits();
  AltPush();
  // The id is one past the last record. The kAltCreated flag makes the dialog enable all its
  // fields.
  putInEdit(kKindDcode, recordCount(kKindDcode) + 1, &aperture, kAltCreated);
  editLoaded(true);
}

void deleteApertures() {
  if (!load()) return;
  AltSetFlag(kAltDeleted);
  commitEdit();
  WinRedraw(1);
}

std::string askList(FileUse use, const char* board, const char* title) {
  // The extension is cut off in a copy, since `board` is the very buffer under which the board is
  // loaded or saved.
  char name[kArgumentSize];
  writePath(name, board);
  ComDeleteFileExt(name);
  return askFile(use, std::string(name) + ".APP", title, "Listing|*.APP", ".APP");
}

void readList() {
  const std::string path = askList(FileUse::Open, LoadFilename, LangStr(msg::kReadTitle));
  if (path.empty()) return;
  if (GerberAppRead(path.c_str(), 0))
    UMenuSetState(cmd::kUndo, kMenuEnabled);
  else
    UMessage(messageText(texts::shared::kFaultsInList, path).c_str());
  // Redrawn after faults as well as after success.
  WinRedraw(1);
}

void writeList() {
  const std::string path = askList(FileUse::Save, SaveFilename, LangStr(msg::kWriteTitle));
  // Both a cancelled question and a successful write end here without a message.
  if (path.empty() || GerberAppWrite(path.c_str())) return;
  UMessage(messageText(texts::shared::kCannotWrite, path).c_str());
}

void popup() {
  std::vector<int> items{cmd::kNewItem};
  // Properties and Delete need a selection; without one the menu begins with New.
  if (Ui->selectedCount > 0) items = {cmd::kProperties, cmd::kNewItem, cmd::kDelete};
  items.insert(items.end(), {cmd::kLoadApertures, cmd::kSaveApertures, cmd::kSaveOutputApertures});
  showPopup(items);
}

constexpr Action kActions[] = {
    {IDM_CONTEXT_MENU, just<popup>},
    {cmd::kNewItem, just<addAperture>},
    {cmd::kNewAperture, just<addAperture>},
    {cmd::kDelete, just<deleteApertures>},
    {cmd::kLoadApertures, just<readList>},
    {cmd::kSaveApertures, just<writeList>},
    {cmd::kSaveOutputApertures, just<GerberFmtWrite>},
};

const SheetSpec kApertures{
    .kind = kKindDcode,
    .columns = kColumns,
    .sort = AppSort,
    .prompt = msg::kPrompt,
    .refresh = [] { return rebuildWhenEdited(kKindDcode); },
    .properties = properties,
    .nothingSelected = msg::kNoneSelected,
    .actions = kActions,
};

}  // namespace

int AperViewProc(int command) { return sheetCommand(kApertures, command); }
