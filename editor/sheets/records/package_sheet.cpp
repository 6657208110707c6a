// The sheet of electrical packages, each with its pins. They come and go with the schematic.
#include "editor/sheets/fields.h"
#include "editor/sheets/records/part_selection.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg {
enum : int {
  kNoneSelected = 55301,
  kNameField = 55310,
  kName = 55312,
  kGate = 55314,
  kPin = 55316,
  kGateGroup = 55318,
  kGateField = 55320,
  kNameTaken = 55321,
  kPinGroup = 55322,
  kType = 55328,
  kPinField = 55330,
  kWithinBox = 55340,
  kPinGroupField = 55350,
  kPackageRow = 55353,
  kPinRow = 55355,
  kTitle = 55359,
  kOnePin = 55360,
  kManyPins = 55362,
  kIsSource = 55371,
  kIsTerminator = 55373,
  kIsLoad = 55372,
  kIsUntyped = 55374,
  kUntypedButton = 55375,
  kGateGroupField = 55380,
  kTypeGroup = 55390,
  kSourceButton = 55395,
  kTerminatorButton = 55399,
  kLoadButton = 55397
};
}

enum ColumnNumber { kPackageName, kGateName, kPinName, kGateGroup, kPinGroup, kPinType };
enum PinType { kUntyped = 0, kSource = 1, kLoad = 2, kTerminator = 4, kPinTypes = 0x0F };
constexpr int kNamesAndGroups = 31, kWithinComponent = 1, kNameWidth = 20;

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

NumberIn typeOf(DbPackPin& pin, int) { return pin.pinType; }

constexpr Field<DbPackPin> kPinFields[] = {
    {kGateGroup, number(msg::kGateGroupField, 0, 100),
     [](DbPackPin& pin, int) -> NumberIn { return pin.gateGroup; }},
    {kPinGroup, number(msg::kPinGroupField, 0, 5000),
     [](DbPackPin& pin, int) -> NumberIn { return pin.pinGroup; }},
    {kPinType, group(msg::kTypeGroup)},
    {kPinType, radio(msg::kSourceButton, kSource, kPinTypes), typeOf},
    {kPinType, radio(msg::kTerminatorButton, kTerminator, kPinTypes), typeOf},
    {kPinType, radio(msg::kLoadButton, kLoad, kPinTypes), typeOf},
    {kPinType, radio(msg::kUntypedButton, kUntyped, kPinTypes), typeOf},
    {kPinType, kGroupEnd},
};

class PackageDialog {
 public:
  void describe() const {
    const int rows = chosen_.count();
    const std::string name = nameOf(kKindPackage, first_.id);
    addHeadline(rows == 1 ? messageText(msg::kOnePin, name, first_.sub)
                          : messageText(msg::kManyPins, chosen_.parts));
    UDBeginGroup(0, ud::kNewRow, 1);
    if (chosen_.records == 1) addName(msg::kNameField, name, usesOf(kPackageName, rows));
    addName(msg::kGateField, nameText(pin_.gateName), usesOf(kGateName, rows));
    if (rows == 1) addName(msg::kPinField, nameText(pin_.pinName), usesOf(kPinName, rows));
    UDEndGroup();
    fields_.add();
    const ScratchPack head;
    PackGetHeader(first_.id, head.get());
    UDAddButton(ud::kCheckBox, msg::kWithinBox, ud::kNewRow, head->flags & kWithinComponent, rows);
  }

  bool accept() {
    const std::string name = chosen_.records == 1 ? typedIn(msg::kNameField) : "";
    const int named = PackFind(name.c_str());
    if (!name.empty() && named != 0 && named != first_.id)
      return refuseField(msg::kNameField, LangStr(msg::kNameTaken));
    if (!fields_.read()) return false;
    const int gate = nameIn(msg::kGateField),
              pin = chosen_.count() == 1 ? nameIn(msg::kPinField) : 0;
    const int within = isColumnSelected(kPinType) ? UDIsButtonChecked(msg::kWithinBox) : -1;
    const ScratchPack package;
    const std::vector<Row>& rows = chosen_.rows;
    AltPush();
    for (auto row = rows.begin(); row != rows.end();) {
      const int id = row->id;
      AltGet(kKindPackage, id, package.get());
      if (!name.empty()) package->name = NameCreate(name.c_str());
      if (within == 0 || within == 1)
        package->flags = int16_t((package->flags & ~kWithinComponent) | within);
      for (; row != rows.end() && row->id == id; ++row)
        if (row->sub != 0) change(package->pin[row->sub], gate, pin);
      AltPut(kKindPackage, id, 0, package.get());
    }
    commitEdit();
    return true;
  }

 private:
  static void addName(int id, const std::string& name, int uses) {
    UDAddEdit(0, id, ud::kNewRow, kNameWidth, name.c_str(), -1, uses);
  }

  static int nameIn(int id) { return typedIn(id).empty() ? 0 : NameCreate(typedIn(id).c_str()); }

  void change(DbPackPin& pin, int gateName, int pinName) const {
    if (gateName) pin.gateName = gateName;
    if (pinName) pin.pinName = pinName;
    fields_.apply(pin, 0);
  }

  const PartSelection chosen_{kKindPackage};
  const Row first_{chosen_.rows[0].id, std::max(chosen_.rows[0].sub, 1)};
  DbPackPin pin_ = pinIn(first_);
  Fields<DbPackPin> fields_{kPinFields, pin_, 0, chosen_.count()};
};

void packDialog() {
  PackageDialog dialog;
  runProperties(
      msg::kTitle, [&] { dialog.describe(); }, [&] { return dialog.accept(); });
}

// ---------------------------------------------------------------- the sheet

std::vector<Row> rows() {
  std::vector<Row> rows;
  for (int id = 1; id <= recordCount(kKindPackage); ++id) addGroup(rows, id, PackPads(id));
  return rows;
}

void probeFirst(bool) {
  if (const std::vector<Row> rows = selectedRows(); !rows.empty())
    SendProbe(kKindPackage, rows[0].id, 0, 0);
}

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
  UStatusBeep(Ui->selectedCount == 0 ? LangStr(msg::kNoneSelected)
                                     : "Use the schematic to delete packages");
}

constexpr Action kActions[] = {
    {IDM_INIT, just<initMenus>},
    {IDM_CONTEXT_MENU, just<popup>},
    {cmd::kNewItem, [](int) { return UStatusBeep("Use the schematic to add packages"), 1; }},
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
