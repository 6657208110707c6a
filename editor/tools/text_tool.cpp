// The text tool. An entry's `turn` is the component that places its text, 0 for the board.
#include <cstring>

#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/names.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/settings/options.h"
#include "editor/tools/common/holding.h"
#include "messages/tools.h"
#include "zibdb/lengths.h"

using namespace tools;

namespace {

using namespace texts::text_tool;

// A negative owner is a component, so -7 gives 7, and 0 is the board. A positive owner is a
// footprint, for which the first component using it is taken.
int placerOf(const DbText& text) {
  return text.owner <= 0 ? -text.owner : CompSymNext(0, text.owner);
}

/// Where the text is seen; empty when it cannot be picked.
Extents pickBoxOf(int id) {
  DbText text;
  // Texts that belong to a footprint can be picked only in the library.
  if (AltGet(kKindText, id, &text) || (text.owner > 0 && !inLibrary())) return {};
  if (Ui->tool == kDimensionTool && !(text.flags & kTextDimension)) return {};
  if (!LevelIsVisible(text.layer, 1) || !TextPickValid(&text)) return {};
  if (const int component = placerOf(text)) {
    const DbComp& owner = latestComp(component);
    // A component's text is stored in the component's frame. It is expanded first, then measured,
    // and then turned to where it is seen, so the box fits the text as shown.
    if (!inLibrary()) TextExpand(&text, &owner, 1);
    TextCalcMinMax(&text);
    TextRotate(&text, owner.x, owner.y, owner.rotation);
  }
  // A text of a single blank shows nothing to click on.
  return std::strcmp(text.text, " ") == 0 ? Extents{} : boxOf(text);
}

DbText take(int id) {
  DbText text;
  TextGet(id, &text);
  // The placer is kept in the entry, because changeTexts hands it to each change to tell board
  // texts from those of components.
  AltLoadPtr(pickRecord(kKindText, id, &text).index)->view.turn = int16_t(placerOf(text));
  if (Ui->tool == kDimensionTool) TouchSuffixSiblings(kKindText, &text);
  return text;
}

// The box is worked out again after every change, so callers need only set place, rotation or
// layer.
template <class Change>
void changeTexts(Change change) {
  changeSelected<DbText>(kKindText, [&](DbText& text, const AltView& entry) {
    change(text, entry.turn);
    TextCalcMinMax(&text);
  });
}

void place(DbText& text, Point at) { text.x = at.x, text.y = at.y; }

// The way is given as seen on the board, so it is turned back by the component's rotation: for a
// component with a quarter turn, a way along x becomes one along y.
void shift(Point way) {
  changeTexts([=](DbText& text, int component) {
    const int rotation = component != 0 ? latestComp(component).rotation : 0;
    place(text, moved({text.x, text.y}, turned(way, -rotation)));
  });
}

// Texts placed by components are left out, as their coordinates lie in another frame.
Extents boxOfBoardTexts() {
  Extents box;
  for (const AltView& entry : editEntries(kKindText))
    if (entry.turn == 0) include(box, boxOf(recordOf<DbText>(entry)));
  return box;
}

void rotateText() {
  // The box is taken once, before the first text changes. Board texts turn as a group and the box
  // keeps its lower left corner: in a box from 0,0 to 40,10 a text at 0,0 goes to 10,0 and one at
  // 40,10 to 0,40. Other texts turn in their own place.
  changeTexts([box = boxOfBoardTexts()](DbText& text, int component) {
    text.rotation = int16_t(NextRotation(text.rotation));
    if (component == 0) place(text, {box.xMin + box.yMax - text.y, box.yMin + text.x - box.xMin});
  });
}

void mirrorAllText(bool keepsLayer) {
  changeTexts([=, box = boxOfBoardTexts()](DbText& text, int component) {
    const uint8_t layer = text.layer;
    MirrorText(&text, 0);
    // MirrorText may change the layer, so the old one is put back when only the mirroring is
    // wanted.
    if (keepsLayer) text.layer = layer;
    if (component != 0) return;
    const Point low{box.xMin, box.yMin};
    Point own = turned(wayBetween(low, {text.x, text.y}), -text.rotation);
    // Places are mirrored within the common box, along the text's own direction. For an unturned
    // text at x 110 in a box from 100 to 140, 10 from the left becomes 30, which gives x 130.
    own.x = turned(wayBetween(low, {box.xMax, box.yMax}), -text.rotation).x - own.x;
    place(text, moved(low, turned(own, text.rotation)));
  });
}

bool changeLevel(int layer) {
  changeEdit([=] { changeTexts([=](DbText& text, int) { text.layer = uint8_t(layer); }); });
  return true;
}

/// The outline of the component whose text is held alone shows where that text belongs.
void drawOwner(bool isHighlighted) {
  if (AltGetMax() != 1 || PictureHold::isHeld()) return;
  // Only a negative owner, which is a component, gives a number above 0 here; texts of the board
  // or of a footprint have no outline to show.
  const int component = -recordOf<DbText>(AltLoadPtr(1)->view).owner;
  if (component <= 0) return;
  const ScratchObs outline;
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) {
    ObsGet(id, outline.get());
    if (outline->kind != kObsComponentOutline && outline->kind != kObsPlacementOutline) continue;
    outline->owner = int16_t(-component);
    if (!isHighlighted) ViewDrawObs(outline.get(), kDrawErase, 1);
    ViewDrawObs(outline.get(), isHighlighted ? kDrawHighlight : kDrawNormal, 1);
  }
}

int TextToolChoice(int command);
constexpr Holder kTool{TextToolChoice, kPickPrompt, kDropPrompt, TextToolPick,
                       UeText,         shift,       changeLevel};

int TextToolChoice(int command) {
  // Without an open edit the command is replaced by 0, so no case here acts on records that are no
  // longer held.
  switch (AltGetDepth() > 0 ? command : 0) {
    case IDM_EXPOSE:
      return hideEdit(), drawOwner(true), showEdit(), 1;
    case IDM_RELEASE:
      return hideEdit(), drawOwner(false), 1;
    case cmd::kRotate:
      return changeEdit(rotateText), 1;
    case cmd::kMirror:
    case cmd::kOppositeLayer:
      return changeEdit([=] { mirrorAllText(command == cmd::kMirror); }), 1;
    case cmd::kNewItem:
      return holdCopies<DbText>(kTool, kKindText, TextFind);
    case cmd::kDelete:
      // If any held text is new, nothing is deleted from the board and letting go drops the edit's
      // copies.
      if (std::ranges::none_of(editEntries(kKindText), isNew)) deleteAllHeld();
      return TextToolChoice(IDM_LET_GO);
    default:
      return holdingCommand(kTool, command);
  }
}

int textCreateNew() {
  UEndCommand();
  if (!hasFootprintToEdit() || !hasRoomFor(kKindText)) return 1;
  const int id = boardHeader().textCount + 1;
  DbText text;
  newRecord(kKindText, &text, id);
  text.name = edits::createFreeName(TextFind, NameStr(text.name));
  text.layer = uint8_t(Ui->layer);
  text.owner = drawingOwner();
  place(text, toFrame(snapped(), drawingComponent()));
  openEdit();
  putInEdit(kKindText, id, &text, int{kAltCreated} | kAltPicked);
  // Has to be set as in `take`, or later moves would treat a component's text as one of the board.
  AltLoadPtr(AltGetObj(kKindText, id))->view.turn = int16_t(placerOf(text));
  Ui->followsPointer = true;
  // Declining the dialog drops the new text together with the edit.
  if (!UeText()) return cancelToolEdit(), 1;
  return TextToolChoice(IDM_DRAG_INIT);
}

}  // namespace

// Each text is scored by its distance from the pointer plus the number of layers between it and
// the current one; the lowest score within the pick radius wins. A text 4 away on the current
// layer beats one 3 away that is two layers off, with 4 against 5. On a tie the lower number
// stays.
int tools::TextToolPick() {
  int best = 0, least = pickRadius() + 1;
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    const Extents box = pickBoxOf(id);
    if (isEmpty(box)) continue;
    DbText text;
    TextGet(id, &text);
    const int score =
        DistPointRect(Ui->mouseX, Ui->mouseY, box.xMin, box.yMin, box.xMax, box.yMax) +
        std::abs(text.layer - Ui->layer);
    if (score < least) least = score, best = id;
  }
  if (best == 0) return 0;
  openEdit();
  const DbText text = take(best);
  SendProbe(kKindText, best, 0, 0);
  std::string prefix = messageText(kTextPrefix, text.text);
  if (text.owner < 0) prefix += filledText("(\"%s\") ", {NameStr(CompGetPtr(-text.owner)->name)});
  // The prefix describes one text, so it is cleared when the edit holds more than that.
  UStatusSetPrefix(AltGetMax() == 1 ? prefix.c_str() : "");
  if (text.layer != 0) WinSetLayer(text.layer);
  return 1;
}

int tools::textPickBox() {
  openEdit();
  for (int id = 1; id <= boardHeader().textCount; ++id)
    if (areWithin(pickBoxOf(id), dragBox())) take(id);
  // The edit is opened before it is known whether the box catches a text, so an empty one is
  // closed again and reported by a beep.
  closeEditIfEmpty();
  if (AltGetDepth() == 0) return UBeep(), 0;
  SendProbe(kKindText, AltGetFirst(kKindText), 0, 0);
  return 1;
}

bool isOnText() {
  int id = boardHeader().textCount;
  while (id > 0 && !isInside(pointer(), pickBoxOf(id))) --id;
  return id > 0;
}

int TextTool(int event) {
  switch (event) {
    case IDM_END_DRAG:
      UEndCommand();
      // A box that catches nothing still uses up the event.
      return textPickBox() ? TextToolChoice(IDM_DRAG_INIT) : 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kNewItem, cmd::kUndo});
    case cmd::kNewItem:
      return textCreateNew();
    default:
      return idleCommand(kTool, event);
  }
}
