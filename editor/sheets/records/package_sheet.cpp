// The sheet of electrical packages, each with its pins. They come and go with the schematic.
#include "editor/edits/commit.h"
#include "editor/edits/names.h"
#include "editor/sheets/records/part_selection.h"
#include "editor/sheets/sheet_dialog.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::package_sheet;

// Lists packages with their pins and edits the selected ones through a dialog of its own, without
// the engine's `load` step. `packDialog` takes the selection, `describe` fills the form from one
// pin, and `change` writes what was entered to the selected packages and pins as a single edit.
// Adding and deleting are answered with a message, since packages follow the schematic. These
// numbers must match the order of `kColumns`, because the dialog asks by them which columns are
// selected.
enum ColumnNumber { kPackageName, kGateName, kPinName, kGateGroup, kPinGroup, kPinType };
// The type takes the low four bits of `pinType`; `kPinTypes` is the mask for them, not a type of
// its own.
enum PinType { kUntyped = 0, kSource = 1, kLoad = 2, kTerminator = 4, kPinTypes = 0x0F };
constexpr int kNamesAndGroups = 31, kWithinComponent = 1, kNameWidth = 20;

// Returns a copy, so changing it does not touch the database. The row must be a pin's, with `sub`
// of at least 1.
DbPackPin pinIn(Row row) {
  DbPackPin pin;
  PackGetPad(row.id, row.sub, &pin);
  return pin;
}

std::string title(Row row) {
  return row.sub ? messageText(msg::kPinRow, row.sub)
                 : messageText(msg::kPackageRow, nameOf(kKindPackage, row.id));
}

constexpr BitText kTypes[] = {
    {kSource, msg::kIsSource}, {kLoad, msg::kIsLoad}, {kTerminator, msg::kIsTerminator}};

constexpr Column kColumns[] = {
    {msg::kName, Align::Left, title},
    {msg::kGate, Align::Centre, [](Row row) { return nameText(pinIn(row).gateName); },
     kSubRowsOnly},
    {msg::kPin, Align::Centre, [](Row row) { return nameText(pinIn(row).pinName); }, kSubRowsOnly},
    {msg::kGateGroup, Align::Centre, [](Row row) { return std::to_string(pinIn(row).gateGroup); },
     kSubRowsOnly},
    {msg::kPinGroup, Align::Centre, [](Row row) { return std::to_string(pinIn(row).pinGroup); },
     kSubRowsOnly},
    {msg::kType, Align::Centre,
     [](Row row) { return textOfFirstBit(pinIn(row).pinType, kTypes, msg::kIsUntyped); },
     kSubRowsOnly},
};

// ---------------------------------------------------------------- the dialog

constexpr Option kTypeButtons[] = {{msg::kSourceButton, kSource},
                                   {msg::kTerminatorButton, kTerminator},
                                   {msg::kLoadButton, kLoad},
                                   {msg::kUntypedButton, kUntyped}};
constexpr FlagBox kWithinBox[] = {{msg::kWithinBox, kWithinComponent}};

/// `first`: the pin whose values are shown.
void describe(Form& form, const PartSelection& chosen, Row first) {
  // The count includes the packages' own rows, so a package selected together with one of its pins
  // is already two rows and gets no field for the pin name.
  const int rows = chosen.count();
  const auto enabled = [=](int column) { return enabledFor(column, rows); };
  const std::string name = nameOf(kKindPackage, first.id);
  const DbPackPin pin = pinIn(first);
  form.note(rows == 1 ? messageText(msg::kOnePin, name, first.sub)
                      : messageText(msg::kManyPins, chosen.parts));
  form.column([&] {
    // A name belongs to one package, so the field is left out as soon as rows of two packages are
    // selected.
    if (chosen.records == 1) form.edit(msg::kNameField, kNameWidth, name, enabled(kPackageName));
    form.edit(msg::kGateField, kNameWidth, nameText(pin.gateName), enabled(kGateName));
    if (rows == 1) form.edit(msg::kPinField, kNameWidth, nameText(pin.pinName), enabled(kPinName));
  });
  form.column([&] {
    form.edit(msg::kGateGroupField, kNumberWidth, std::to_string(pin.gateGroup),
              enabled(kGateGroup));
    form.edit(msg::kPinGroupField, kNumberWidth, std::to_string(pin.pinGroup), enabled(kPinGroup));
  });
  const int types = enabled(kPinType);
  form.radioGroup(msg::kTypeGroup, kTypeButtons, pin.pinType & kPinTypes, types, ud::kTwoInRow);
  const ScratchPack head;
  // The box shows a flag of the package, not of the pin, so the header has to be read as well.
  PackGetHeader(first.id, head.get());
  form.boxes(kWithinBox, head->flags, rows);
}

/// Nothing when it is left as it is.
std::optional<int> typedName(const Form& form, int field) {
  const std::string name = form.text(field);
  // An empty field gives no value, and `change` then keeps the old name; a name cannot be cleared
  // this way.
  return name.empty() ? std::optional<int>() : edits::createName(name);
}

void change(const Form& form, const std::vector<Row>& rows) {
  const std::string typed = form.text(msg::kNameField);
  const int named = typed.empty() ? 0 : PackFind(typed.c_str());
  // Comparing with the first row is enough, because the name field exists only when one package is
  // selected. Typing the package's present name again is accepted.
  if (named != 0 && named != rows[0].id) refuse(msg::kNameField, msg::kNameTaken);
  // The fields are read before `AltPush`, so no edit level has been opened while an entry can
  // still be refused. A value that is not given leaves the old one in each selected pin.
  const auto gateGroup = form.number(msg::kGateGroupField, 0, 100),
             pinGroup = form.number(msg::kPinGroupField, 0, 5000), type = form.chosen(kTypeButtons),
             name = typedName(form, msg::kNameField), gate = typedName(form, msg::kGateField),
             pinName = typedName(form, msg::kPinField);
  const ScratchPack package;
  AltPush();
  // The outer loop takes one package at a time and the inner one its rows, so changes to several
  // pins meet in one copy and are put once. This needs the rows of a package to be adjacent.
  for (auto row = rows.begin(); row != rows.end();) {
    const int id = row->id;
    AltGet(kKindPackage, id, package.get());
    package->name = name.value_or(package->name);
    // The flag is set for the package as a whole, but only when the type column is part of the
    // selection.
    if (isColumnSelected(kPinType)) form.flags(kWithinBox).applyTo(package->flags);
    for (; row != rows.end() && row->id == id; ++row) {
      // The package's own row has no pin behind it; selected alone, it lets only the name and the
      // flag change.
      if (row->sub == 0) continue;
      DbPackPin& pin = package->pin[row->sub];
      pin.gateName = gate.value_or(pin.gateName);
      pin.pinName = pinName.value_or(pin.pinName);
      pin.gateGroup = gateGroup.value_or(pin.gateGroup);
      pin.pinGroup = pinGroup.value_or(pin.pinGroup);
      // Bits above the type survive: 0x12 with the terminator type chosen becomes 0x14.
      if (type) pin.pinType = (pin.pinType & ~kPinTypes) | *type;
    }
    AltPut(kKindPackage, id, 0, package.get());
  }
  commitEdit();
}

void packDialog() {
  const PartSelection chosen(kKindPackage);
  // The first row must exist; the engine calls this only when the selected count is not 0. A
  // package's own row is replaced by pin 1, so rows {3,0} and {3,4} show the values of pin 1 of
  // package 3.
  const Row first{chosen.rows[0].id, std::max(chosen.rows[0].sub, 1)};
  Form form(msg::kTitle);
  describe(form, chosen, first);
  runProperties(form, [&] { change(form, chosen.rows); });
}

// ---------------------------------------------------------------- the sheet

std::vector<Row> rows() {
  std::vector<Row> rows;
  for (int id = 1; id <= recordCount(kKindPackage); ++id) addGroup(rows, id, PackPads(id));
  return rows;
}

// The argument can be ignored: the engine passes false only after following a probe, and this
// sheet has no `follow`. The probe names the package even when a pin is selected.
void probeFirst(bool) {
  if (const std::vector<Row> rows = selectedRows(); !rows.empty())
    SendProbe(kKindPackage, rows[0].id, 0, 0);
}

// Being listed in `kActions`, this runs instead of the engine's own answer to `IDM_INIT`, so it
// has to enable the find command itself.
void initMenus() {
  UMenuSetState(cmd::kNewItem, kMenuGreyed);
  UMenuSetState(cmd::kDelete, kMenuGreyed);
  UMenuSetState(cmd::kFind, kMenuEnabled);
}

void popup() {
  Ui->selectedCount > 0 ? showPopup({cmd::kProperties, cmd::kSelectAll})
                        : showPopup({cmd::kSelectAll, cmd::kUndo});
}

void refuseDeleting() {
  // An empty selection gets its own text; otherwise the message gives the reason for the refusal.
  UStatusBeep(Ui->selectedCount == 0 ? LangStr(msg::kNoneSelected)
                                     : LangStr(msg::kDeletedBySchematic));
}

// The engine tries these before its own commands, which is how the context menu here can offer
// more than the common one.
constexpr Action kActions[] = {
    {IDM_INIT, just<initMenus>},
    {IDM_CONTEXT_MENU, just<popup>},
    {cmd::kNewItem, [](int) { return UStatusBeep(LangStr(msg::kAddedBySchematic)), 1; }},
    {cmd::kDelete, just<refuseDeleting>},
};

const SheetSpec kPackages{
    .kind = kKindPackage,
    .columns = kColumns,
    .rows = rows,
    .fingerprint = [] { return fingerprintOfParts(kKindPackage); },
    .report = probeFirst,
    .followedColumns = kNamesAndGroups,
    .choose = [] { chooseByPattern(msg::kNoneSelected); },
    .refresh = [] { return rebuildWhenEdited(kKindPackage); },
    .properties = packDialog,
    .nothingSelected = msg::kNoneSelected,
    .actions = kActions,
};

}  // namespace

int PackViewProc(int command) { return sheetCommand(kPackages, command); }
