// The board's colour rules as a sheet, the dialog for a new one, and the files that hold them.
#include <algorithm>
#include <charconv>
#include <cstring>
#include <utility>

#include "editor/base/grid_doubling.h"
#include "editor/dialogs/forms/dialog_lists.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/edits/commit.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/copper_changes.h"

namespace {

using namespace dialogs;
using namespace texts::color_sheet;

/// What a rule can colour. The text is also the id of its radio button.
struct Subject {
  int text;
  // What a DbColor stores as its rule. Several entries share kRuleObstacle or kRuleText, and for
  // those only the kind tells them apart.
  int rule;
  int kind = 0;  ///< of obstacle or text
  // When false, describe leaves the layer out and readLayer refuses a named layer.
  bool takesLayer = true;
};

// clang-format off
constexpr Subject kSubjectList[] = {
    {kWholeLayer, kRuleLayer},        {kConnections, kRuleConnection},   {kPads, kRulePad},
    {kVias, kRuleVia},          {kFreeVias, kRuleFreeVia},      {kHighlight, kRuleHighlight},
    {kErrorMarkers, kRuleError},        {kBackground, kRuleDefault, 0, false},
    {kGrid, kRuleGrid, 0, false}, {kDatumAndTargets, kRuleTarget, 0, false}, {kRoutingBox, kRuleRouteWindow, 0, false},
    {kBoardOutline, kRuleObstacle, 4},  {kFreeTracks, kRuleObstacle, 0},  {kCopperAreas, kRuleObstacle, 1},
    {kCopperPours, kRuleObstacle, 18}, {kPourCutOuts, kRuleObstacle, 17}, {kDrawings, kRuleObstacle, 7},
    {kOpenLines, kRuleObstacle, 2},  {kPlacementOutlines, kRuleObstacle, 10}, {kInsertionOutlines, kRuleObstacle, 11},
    {kPlacementMatrix, kRuleObstacle, 12}, {kViaKeepOuts, kRuleObstacle, 3},  {kTrackKeepOuts, kRuleObstacle, 20},
    {kRouteKeepOuts, kRuleObstacle, 5},  {kHeightKeepIns, kRuleObstacle, 8},  {kHeightKeepOuts, kRuleObstacle, 9},
    {kGroupKeepIns, kRuleObstacle, 13}, {kGroupKeepOuts, kRuleObstacle, 14},
    {kFreeTexts, kRuleText, kTextFree},      {kReferences, kRuleText, kTextReference},
    {kValues, kRuleText, kTextValue},     {kFootprintNames, kRuleText, kTextFootprint},
    {kPackageNames, kRuleText, kTextPackage},   {kPinNames, kRuleText, kTextPinName, false},
    {kAttributeTexts, kRuleText, kTextAttribute}, {kCustomTexts, kRuleText, kTextCustom}};
// clang-format on

constexpr uint32_t kPalette[] = {0x000000, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFF00FF,
                                 0xFFFF00, 0xFFFFFF, 0x7F7F7F, 0x00007F, 0x007F00, 0x7F0000,
                                 0x007F7F, 0x7F007F, 0x7F7F00, 0xC0C0C0};
// Colour i has the command 30460 + 2 * i, so the sixteen colours take the even numbers 30460 to
// 30490. ColorViewProc reverses this sum, so the two must change together.
constexpr int kFirstPaletteCommand = 30460;  ///< of the context menu; every second number
constexpr int kColours = std::size(kPalette);
// Keeps the 24 colour bits of a value and drops the flags above them, such as kColorHidden.
constexpr uint32_t kRgb = 0x00FFFFFF;
constexpr int kColourFileMode = 2;  ///< layers and colour rules

// Set by commit and by loadRules, cleared by renewViews.
bool viewsAreStale = false;  ///< they take the new colours when the sheet is left

// A copy: changing it leaves the board alone until it goes into an edit with putInEdit.
DbColor ruleAt(int id) {
  DbColor rule;
  DbColorGet(id, &rule);
  return rule;
}

std::string describe(const DbColor& rule) {
  const bool hasKinds = rule.rule == kRuleObstacle || rule.rule == kRuleText;
  // The kind has a meaning only for obstacles and texts. For other rules it is taken as 0, the
  // kind that their entries in kSubjectList have, so that the search can find them.
  const int kind = !hasKinds || (rule.rule == kRuleText && rule.kind > kTextValue) ? 0 : rule.kind;
  const auto subject = std::ranges::find_if(
      kSubjectList, [&](const Subject& one) { return one.rule == rule.rule && one.kind == kind; });
  const bool isKnown = subject != std::end(kSubjectList);
  std::string text = isKnown ? LangStr(subject->text) : messageText(kUnknownRule, rule.rule, kind);
  // The same text labels a radio button, where an ampersand marks the access key. In a cell of the
  // sheet it would only be a stray character.
  std::erase(text, '&');
  if (rule.layer == kEveryLayer || (isKnown && !subject->takesLayer)) return text;
  // A rule can name a layer that this board does not have, for instance when its file came from a
  // board with more layers. It then shows the bare number: layer 6 on a board of four reads "(6)".
  const bool hasLayer = rule.layer <= boardHeader().layerCount;
  return text + " (" + (hasLayer ? layerName(rule.layer) : std::to_string(rule.layer)) + ")";
}

/// A new rule can be asked for from any window.
std::vector<Row> selectedRules() {
  // The rows of another sheet hold ids of other records, which would be mistaken for rules here.
  // So without the colour sheet in front the answer is empty, and callers must cope with that.
  return Ui && Ui->kind == kColorSheet ? selectedRows() : std::vector<Row>{};
}

int renewViews(int) {
  // The exchange clears the mark as it reads it, so when deactivating is followed by deallocating,
  // the views are rebuilt once and not twice.
  if (!std::exchange(viewsAreStale, false)) return 1;
  ViewReinitAll();
  return 1;
}

/// Commits the level that is open.
void commit(const std::string& status) {
  // Must be read before commitEdit, which can add or remove rules. The comparison below tells
  // WinRedraw whether the number of rows has changed or only their contents.
  const int rulesBefore = recordCount(kKindColorRule);
  commitEdit();
  followColors();
  viewsAreStale = true;
  if (Ui && Ui->kind == kColorSheet) {
    WinRedraw(recordCount(kKindColorRule) != rulesBefore);
  } else {
    // Without the sheet in front there is no later moment of leaving it, so the views take the
    // colours at once.
    renewViews(0);
  }
  UStatusText(status.c_str());
  UStatusClearMenuHelp();
}

// ---------------------------------------------------------------- changing the selected rules

/// Opens a level with them, in the colours that `next` gives; how many differ.
template <class Next>
int recolour(Next next) {
  // The level stays open on return, even when the count is 0, so each caller has to go on to
  // commit. `next` is called twice for a rule that changes and must give the same answer both
  // times.
  int changed = 0;
  AltPush();
  for (const Row& row : selectedRules()) {
    const uint32_t value = ruleAt(row.id).value;
    // Rules that would stay the same are kept out of the edit and out of the count: with three
    // selected and one already in that colour, the result is 2. The whole value is compared, so a
    // hidden rule that is given its own plain colour does count as changed.
    if (next(value) == value) continue;
    recolourRule(row.id, next(value));
    ++changed;
  }
  return changed;
}

bool hasSelection() {
  if (selectedRules().empty()) UStatusBeep(LangStr(kNothingSelected));
  return !selectedRules().empty();
}

void chooseColour() {
  const std::vector<Row> rows = selectedRules();
  // The dialog starts from the colour of a single rule, without its flags. With several rules
  // there is no common colour to start from, so it begins at black.
  uint32_t colour = rows.size() == 1 ? ruleAt(rows[0].id).value & kRgb : 0;
  uint32_t custom[kColours];
  // UDColor takes an array that it may write to, and kPalette is constant, so it gets a copy.
  std::ranges::copy(kPalette, custom);
  // Cancelling returns before recolour has opened a level, so there is nothing to close.
  if (!UDColor(&colour, custom)) return UStatusText(LangStr(texts::shared::kCancelled));
  recolour([&](uint32_t) { return colour & kRgb; });
  commit(LangStr(texts::shared::kChanged));
}

void takeFromPalette(int index) {
  // The message is an argument of commit, so recolour runs first, opens the level and counts. Only
  // then does commit close that level.
  if (hasSelection())
    commit(messageText(kSoManyChanged, recolour([&](uint32_t) { return kPalette[index]; })));
}

void hideOrShow() {
  const auto toggled = [](uint32_t value) {
    // Flips the hidden flag and keeps the colour: 0x0000FF gains the flag, and a second call gives
    // 0x0000FF again. Each rule flips by itself, so in a mixed selection the hidden ones appear
    // and the others vanish.
    return (value & kRgb) | (value & kColorHidden ? 0 : kColorHidden);
  };
  if (hasSelection()) commit(messageText(kSoManyChanged, recolour(toggled)));
}

void deleteRules() {
  if (!hasSelection()) return;
  AltPush();
  for (const Row& row : selectedRules()) {
    const DbColor rule = ruleAt(row.id);
    // The rules are only marked as deleted here. All of them share one level, which commit then
    // closes in a single step.
    putInEdit(kKindColorRule, row.id, &rule, kAltDeleted);
  }
  commit(LangStr(kDeleted));
}

// ---------------------------------------------------------------- a new rule

int readLayer(const Form& form, const Subject& subject) {
  const std::string name = form.text(kLayer);
  // A dash is what the combo box starts with, so a rule covers every layer unless the user picks
  // one.
  if (name.empty() || name == "-") return kEveryLayer;
  // Layer 0 is accepted by its name and before the test below, so it is open also to subjects that
  // take no layer.
  if (name == layerName(0)) return 0;
  if (!subject.takesLayer) refuse(kLayer, kTakesNoLayer);
  int layer = findTyped(LevFind, name);
  // What is not a layer's name is read as a number. from_chars leaves 0 when there are no digits,
  // so "abc" is refused as unknown, while "9" on a board of four layers becomes 9 and fails the
  // range test. A typed "0" is refused as unknown too.
  if (layer == 0) std::from_chars(name.data(), name.data() + name.size(), layer);
  if (layer == 0) refuse(kLayer, kNoSuchLayer);
  if (layer < 0 || layer > boardHeader().layerCount) refuse(kLayer, kLayerRange);
  return layer;
}

DbColor readRule(const Form& form) {
  const auto subject =
      std::ranges::find_if(kSubjectList, [&](auto& one) { return form.isChecked(one.text); });
  // refuse must not return, since the lines below read through `subject`. The 0 stands in place of
  // a control, as no single one is at fault.
  if (subject == std::end(kSubjectList)) refuse(0, kNoSubject);
  const std::vector<Row> rows = selectedRules();
  // A new rule starts as a copy of the first selected one and so takes over its colour. With no
  // selection it starts from a default DbColor.
  DbColor rule = rows.empty() ? DbColor{} : ruleAt(rows[0].id);
  rule.rule = uint8_t(subject->rule);
  rule.kind = uint8_t(subject->kind);
  rule.layer = uint8_t(readLayer(form, *subject));
  // Asked only when rule, kind and layer are filled in. A nonzero answer means that such a rule
  // exists, and a second one is refused.
  if (DbColorFind(&rule) != 0) refuse(kLayer, kRuleExists);
  return rule;
}

void addRule() {
  // Tested before the dialog opens, so that nobody fills in a form for a rule that cannot be
  // added.
  if (recordCount(kKindColorRule) >= kMaxColorRules)
    return UMessage(messageText(kTooManyRules, kMaxColorRules).c_str());
  UStatusAnnounce(LangStr(texts::shared::kAdding));
  Form form(kNewRuleDialog);
  form.group(kSubjects, [&] {
    for (const Subject& one : kSubjectList)
      form.radio(one.text, one.rule == kRuleLayer, 1, kThreeInRow);
  });
  form.combo(kLayer, ud::kDropDown, Form::kListWidth, "-");
  form.addLayers(kLayer, true);
  form.beginAt({kLayer});
  DbColor rule;
  if (!form.run([&] { rule = readRule(form); }))
    return UStatusText(LangStr(texts::shared::kCancelled));
  // Opened only after the form has been accepted, so cancelling leaves no level behind.
  AltPush();
  putInEdit(kKindColorRule, newRecordId(kKindColorRule), &rule, kAltCreated);
  commit(LangStr(kAdded));
}

// ---------------------------------------------------------------- files

/// The questions for files work on the board's own names. Empty when it was cancelled.
template <class Ask>
std::string askForFile(char (&name)[kArgumentSize], Ask ask) {
  // `name` is one of these two global buffers, and both the new extension and the dialog write
  // into it. Copies of both are kept, or the board would go on under the name of a colour file.
  const std::string load = LoadFilename, save = SaveFilename;
  if (*name) UReplaceFileExt(name, ".COL");
  // The chosen path is copied out before the lines below overwrite the buffer that holds it.
  const std::string chosen = ask() ? name : "";
  std::strcpy(LoadFilename, load.c_str());
  std::strcpy(SaveFilename, save.c_str());
  return chosen;
}

void saveRules() {
  const std::string path = askForFile(
      SaveFilename, [] { return UAskSaveFile(LangStr(kSaveTitle), "Color Setup|*.COL", ".COL"); });
  if (!path.empty() && !DbSave(path.c_str(), kColourFileMode))
    UMessage(messageText(texts::shared::kCannotWrite, path).c_str());
}

void loadRules() {
  const std::string path = askForFile(LoadFilename, [] {
    return UAskOpenFile(LangStr(kLoadTitle), "Color Setup|*.COL|Strategy|*.sf|Board|*.zib|",
                        ".COL");
  });
  if (path.empty()) return;
  // A load can replace many records at once, so it is undone through a file and not through an
  // edit level. It must come before the load, to keep the state that undo returns to.
  AltPushUndoFile(gridDoubled);
  const bool isLoaded = DbLoadExtended(path.c_str(), kColourFileMode);
  if (isLoaded) noteRuleChange();  // also when it has no layers, there is something to undo
  // Called after a failed load as well, so that each push has its pop.
  AltPopUndoFile();
  if (isLoaded) {
    markModified();
    enableUndo();
    viewsAreStale = true;
  } else {
    UMessage(messageText(texts::shared::kCannotRead, path).c_str());
  }
  followColors();
  WinRedrawAll();
}

// ---------------------------------------------------------------- the sheet

int paletteCommand(int index) { return kFirstPaletteCommand + 2 * index; }

void showContextMenu() {
  // With nothing selected, the commands that work on a selection and the palette are left out.
  if (selectedRules().empty()) {
    showPopup({cmd::kNewItem, cmd::kLoadColors, cmd::kSaveColors, cmd::kUndo});
    return;
  }
  UMenuBeginPopup();
  for (const int item : std::initializer_list<int>{cmd::kProperties, cmd::kNewItem, cmd::kDelete,
                                                   cmd::kLoadColors, cmd::kSaveColors, cmd::kUndo})
    UMenuAddPopupItem(item);
  UMenuAddPopupSeparator();
  UMenuAddPopupItem(cmd::kLayerVisibility);
  for (int i = 0; i < kColours; ++i) UMenuAddPopupColor(paletteCommand(i), kPalette[i]);
  UMenuTrackPopup();
}

std::vector<Row> sortedRules() {
  // The rows below simply follow the ids from 1 up, so the order seen in the sheet comes from this
  // call alone.
  DbColorSort();
  std::vector<Row> rows;
  for (int id = 1; id <= recordCount(kKindColorRule); ++id) rows.push_back({id});
  return rows;
}

void report(bool) {
  const std::vector<Row> rows = selectedRules();
  showSelected(int(rows.size()),
               rows.size() == 1 ? describe(ruleAt(rows[0].id)) : messageText(kSoMany, rows.size()));
}

// Cells are text, so the colour goes out as the decimal number of the whole value, flags included:
// 0x0000FF becomes "255".
constexpr Column kColumns[] = {
    {kRuleHeading, Align::Left, [](Row row) { return describe(ruleAt(row.id)); }},
    {kColourHeading, Align::Centre,
     [](Row row) { return std::to_string(int32_t(ruleAt(row.id).value)); }, kColourColumn},
};

constexpr Action kActions[] = {
    {IDM_CONTEXT_MENU, just<showContextMenu>},
    {cmd::kLayerVisibility, just<hideOrShow>},
    {cmd::kNewItem, just<addRule>},
    {cmd::kDelete, just<deleteRules>},
    {cmd::kLoadColors, just<loadRules>},
    {cmd::kSaveColors, just<saveRules>},
};

const SheetSpec kSheet{.kind = kKindColorRule,
                       .columns = kColumns,
                       .rows = sortedRules,
                       .prompt = kPrompt,
                       .report = report,
                       .refresh = [] { return rebuildWhenCounted({kKindColorRule}); },
                       .properties = chooseColour,
                       .nothingSelected = kNothingSelected,
                       .actions = kActions};

}  // namespace

int ColorViewProc(int command) {
  // The palette has no entries in kActions and is caught here. Command 30464 lies 4 above the
  // first, and half of that is index 2.
  if (command >= paletteCommand(0) && command < paletteCommand(kColours)) {
    takeFromPalette((command - paletteCommand(0)) / 2);
    return 1;
  }
  // The views are renewed before the sheet handles the command, and the command still goes on to
  // sheetCommand.
  if (command == IDM_DEALLOC || command == IDM_DEACTIVATE) renewViews(command);
  return sheetCommand(kSheet, command);
}
