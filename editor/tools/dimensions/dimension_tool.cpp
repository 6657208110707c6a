// Placing dimensions. Level 1 holds the one that is being replaced, as deleted; each move of the
// pointer builds the new one in level 2.
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/holding.h"
#include "editor/tools/dimensions/snapping.h"
#include "messages/tools.h"

using namespace tools;

namespace {

using namespace texts::dimension_tool;

// What begin fixes and each rebuild uses again: the same name and start, while only the other end
// follows the pointer.
struct Placing {
  std::string name;
  Point start;
  Zone direction = kAnyZone;      ///< of an absolute one, when the person has turned it
  std::optional<Point> pickedAt;  ///< until the one that is replaced changes
};
Placing placing;
bool waitsForStart = false;  ///< the next click begins a dimension, whatever lies there

/// Each sort of point remembers the side of the board where it was last.
struct {
  // Handed to dimZoneOf by reference, one for each sort of point, so that one sort does not
  // disturb the memory of another.
  Zone start = kLeft, chainedStart = kLeft, relative = kLeft, absolute = kLeft;
} lastZone;

bool snapsToTargets() { return prefs.snapToPadDimension || prefs.snapToBrdoutDimension; }
Point snappedStart(Zone& memory) { return dimSnap(snapped(), dimZoneOf(snapped(), memory)); }

void buildRelative() {
  const int step = std::abs(rotationStep());
  Point end = snapped();
  const Point way = wayBetween(placing.start, end);
  // Rounds the direction to the nearest multiple of the step by whole-number division. For a step
  // of 90 units, 45 gives 0 and 46 gives 90; normalisedAngle brings a full turn back into range.
  const int angle = normalisedAngle((DbCalcAngle(way.x, way.y) + (step - 1) / 2) / step * step);
  Zone zone = dimZoneOf(end, lastZone.relative);
  // With quarter turns the end is first brought level with the start or straight above or below
  // it, so that the length is measured along one axis. The zone is set to match that axis instead
  // of following the pointer.
  if (step == kQuarterTurn && angle % (kFullTurn / 2) == 0)
    end.y = placing.start.y, zone = kAbove;
  else if (step == kQuarterTurn)
    end.x = placing.start.x, zone = kLeft;
  dimBuildRelative(placing.name, placing.start, dimSnap(end, zone), angle);
}

void hideBand() { hideEdit(), dimHideTarget(); }
void showBand() { showEditAs(kDrawGhost), dimShowTarget(); }

int rebuild() {
  // From here on the replaced dimension counts as changed, so a caller that wants pickedAt must
  // set it after this call.
  placing.pickedAt.reset();
  if (Ui->layer == 0) WinSetLayer(Ui->previousLayer);  // or it would be copper on every film
  const auto build = [] {
    // Drops the previous attempt and opens a fresh level for the next, while level 1 with the
    // deleted original stays.
    discardSteps();
    AltPush();
    if (!prefs.absoluteDimension) return buildRelative();
    // A direction that the person has turned to wins over the side where the pointer is.
    const Zone zone =
        placing.direction != kAnyZone ? placing.direction : dimZoneOf(snapped(), lastZone.absolute);
    dimBuildAbsolute(placing.name, dimSnap(snapped(), zone), zone);
  };
  redrawAround(hideBand, build, showBand);
  return trackPointer(kCursorCommand);
}

int dimCancel() {
  // The picture is taken away while the edit that it shows still exists.
  hideBand();
  cancelToolEdit();
  waitsForStart = false;
  return becomeIdle(), 1;
}

int dimInstall() {
  hideBand();
  commitToolEdit();
  // After the commit nothing is left to drop; the call resets the waiting state and makes the tool
  // idle.
  return dimCancel();
}

int dimModeMenu() {
  checkMenuItem(cmd::kDimensionGridless, prefs.snapToGridlessDimension);
  checkMenuItem(cmd::kDimensionOnGrid, prefs.snapToGridDimension);
  checkMenuItem(cmd::kDimensionAtOutlines, prefs.snapToBrdoutDimension);
  checkMenuItem(cmd::kDimensionAtPads, prefs.snapToPadDimension);
  checkMenuItem(cmd::kDimensionRelative, !prefs.absoluteDimension);
  checkMenuItem(cmd::kDimensionAbsolute, prefs.absoluteDimension);
  return 1;
}

/// The tips of the arrows of the dimension in the edit, the nearer one first. The tool takes on its
/// style.
std::vector<Point> endsOfHeld() {
  std::vector<Point> ends;
  const ScratchObs line;
  for (AltView entry : editEntries(kKindObstacle)) {
    AltLoad(entry.index, &entry, line.get());
    const std::string name = NameStr(line->name);
    // A and D are the two arrows of a relative dimension; the single tick of an absolute one ends
    // in A as well.
    const bool isTip = name.ends_with('A') || name.ends_with('D');
    if (!isSelected(entry) || line->cornerCount < 2 || !isTip) continue;
    // The corners are in the frame of a component: the one being drawn for a positive owner,
    // otherwise the one whose number is the negated owner.
    toBoard(*line, line->owner > 0 ? drawingComponent() : -line->owner);
    ends.insert(name.ends_with('D') ? ends.begin() : ends.end(), placeOf(line->corner[1]));
    WinSetLayer(line->layer);
    // Only an arrow has more than two corners, and a closed one is a copper area.
    if (line->cornerCount > 2) prefs.openArrowDimension = line->kind != kObsCopperArea;
  }
  // The result is never empty, and callers take front() or back() without asking.
  if (ends.empty()) return {snapped()};
  // One end means an absolute dimension, two a relative one. Settings and menu are touched only
  // when that changes the mode.
  if (std::exchange(prefs.absoluteDimension, ends.size() == 1) != (ends.size() == 1))
    dimSaveModes(), dimModeMenu();
  std::ranges::stable_sort(ends, {}, [](Point p) { return distance(p, snapped()); });
  return ends;
}

int showMenu(std::vector<int> items) {
  items.insert(
      items.end(),
      {kSeparator, checkedIf(!prefs.absoluteDimension, cmd::kDimensionRelative),
       checkedIf(prefs.absoluteDimension, cmd::kDimensionAbsolute), kSeparator, cmd::kUndo});
  return showToolMenu(items);
}

// Declared ahead because begin installs it as the handler and it calls begin for the next
// dimension.
int DimensionToolChoice(int command);

int begin(Point start) {
  // A relative dimension needs the most: arrow, line and extension at each end. Room for them and
  // the text is checked before the edit opens.
  constexpr int kMembers = 6;
  if (!hasRoomFor(kKindObstacle, kMembers) || !hasRoomFor(kKindText)) return dimCancel();
  openEdit();
  placing.name = dimFreeName();
  placing.start = start;
  placing.direction = kAnyZone;
  Ui->flags |= kWinBoxDrag;
  Mode.choice = DimensionToolChoice;
  UStatusPrompt(kEndPrompt);
  return rebuild();
}

/// Not when it is new.
bool replacesAnother() {
  // An entry that is not new can only be the original, held as deleted in level 1.
  return std::ranges::any_of(editEntries(kKindObstacle),
                             [](const AltView& entry) { return !isNew(entry); });
}

int DimensionToolChoice(int command) {
  if (PictureHold::isHeld()) return command == IDM_MOUSE_MOVE;
  // Without an edit there is nothing to place: the tool tidies up and reports the command as not
  // handled.
  if (AltGetDepth() == 0) return dimCancel(), 0;
  switch (command) {
    case IDM_MOUSE_MOVE:
      // After a pick the original shape stays until the pointer leaves the place of the click.
      return isStill(placing.pickedAt) ? trackPointer(kCursorCommand) : rebuild();
    case IDM_POINTER_LEFT:
      if (!replacesAnother()) return 0;
      // pickedAt is set last, because rebuild clears it.
      returnPointer(), rebuild(), placing.pickedAt = pointer();
      return 1;
    case IDM_SELECT:
      // A second click without a move in between leaves the picked dimension as it was.
      if (isStill(placing.pickedAt)) return dimCancel();
      [[fallthrough]];
    case IDM_END_DRAG:
      // Built once more at the present pointer, so that what is stored matches the click and not
      // the last move.
      return rebuild(), dimInstall();
    case IDM_LET_GO:
      return dimCancel();
    case IDM_EXPOSE:
      return showBand(), 1;
    case IDM_RELEASE:
      return hideBand(), 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
      return redrawAround(hideBand, dimPropertiesDialog, rebuild), 1;
    case IDM_CONTEXT_MENU:
      if (!prefs.absoluteDimension)
        return showMenu({cmd::kProperties, cmd::kNewItem, cmd::kDelete});
      return showMenu({cmd::kProperties, cmd::kNewItem, cmd::kDelete, cmd::kRotate});
    case cmd::kRotate:
      if (!prefs.absoluteDimension) return 1;
      // Steps through the sides by their key numbers: from none to 8, then 8 % 8 + 2 = 2, then 4,
      // 6 and 8 again.
      placing.direction =
          placing.direction == kAnyZone ? kBelow : Zone(placing.direction % kBelow + 2);
      return rebuild();
    case cmd::kNewItem: {  // the next one begins where this one ends
      // Read before dimInstall, which empties the edit that the ends are taken from.
      const Point near = endsOfHeld().front();
      dimInstall();
      return begin(snapsToTargets() ? snappedStart(lastZone.chainedStart) : near);
    }
    case cmd::kDelete:
      // Dropping the steps removes the new dimension, and the commit then carries out the deletion
      // in level 1. For one that is new, nothing remains to be stored.
      return hideBand(), discardSteps(), dimInstall();
  }
  const int layer = layerOfCommand(command);
  return layer > 0 ? (WinSetLayer(layer), rebuild()) : command == IDM_EXTEND;
}

// A text is tried only when no obstacle was picked.
bool pickAtPointer() { return UaPick() || TextToolPick(); }

int holdPicked(bool picked) {
  if (!picked) {
    dimCancel();
    return UStatusBeep(LangStr(kNoneHere)), 1;
  }
  UStatusPrompt(kHeldPrompt);
  // What is held is handled by the idle tool's events, not by those for placing, and it does not
  // follow the pointer.
  Mode.choice = DimensionTool;
  Ui->followsPointer = false;
  return showEdit(), 1;
}

int click() {
  // A click while something is held lets it go and picks nothing new.
  if (AltGetDepth() > 0) return dimCancel();
  if (!hasFootprintToEdit()) return 1;
  dimForgetMissingOutline();
  // When a start is awaited, the pick is not even tried.
  if (waitsForStart || !pickAtPointer()) return begin(snappedStart(lastZone.start));
  // The far end becomes the fixed start, so the end near the pointer is the one that moves. The
  // ends are read before the entries are marked as deleted, since endsOfHeld skips what is not
  // selected.
  const Point far = endsOfHeld().back();
  AltSetFlag(kAltDeleted);
  PaintAlt();
  begin(far);
  // Set after begin, whose rebuild clears it.
  placing.pickedAt = pointer();
  return 1;
}

int setMode(int command) {
  if (command == cmd::kDimensionRelative || command == cmd::kDimensionAbsolute) {
    prefs.absoluteDimension = command == cmd::kDimensionAbsolute;
  } else {
    // The four ways of snapping exclude each other: the command sets its own and clears the rest.
    prefs.snapToGridlessDimension = command == cmd::kDimensionGridless;
    prefs.snapToGridDimension = command == cmd::kDimensionOnGrid;
    prefs.snapToBrdoutDimension = command == cmd::kDimensionAtOutlines;
    prefs.snapToPadDimension = command == cmd::kDimensionAtPads;
  }
  dimSaveModes();
  return dimModeMenu();
}

}  // namespace

int DimensionTool(int event) {
  // The range test needs the mode commands to be numbered without others in between.
  if (event >= cmd::kDimensionOnGrid && event <= cmd::kDimensionAbsolute) return setMode(event);
  switch (event) {
    case IDM_INIT:
      return promptWhileIdle(kStartPrompt), dimModeMenu();
    case IDM_MOUSE_MOVE:
      // The start itself is not used yet; the call is made for the target it finds, which is then
      // shown.
      if (waitsForStart && snapsToTargets()) snappedStart(lastZone.start), dimShowTarget();
      return trackPointer(waitsForStart || AltGetDepth() > 0 ? kCursorCommand : kCursorIdle);
    case IDM_END_DRAG:
      dimCancel();
      // What was held is dropped first, so the box begins a new selection. With no footprint to
      // edit the event counts as handled.
      return !hasFootprintToEdit() || holdPicked(obsPickArea(inLibrary()) || textPickBox());
    case IDM_SELECT:
      return click();
    case IDM_EXTEND:
      // What is held is not dropped first here, but a miss lets it all go through holdPicked.
      return !hasFootprintToEdit() || holdPicked(pickAtPointer());
    case IDM_LET_GO:
      return dimCancel();
    case IDM_CLOSE:
      waitsForStart = false;
      return dimHideTarget(), 1;
    case IDM_EXPOSE:
      return showEdit(), 1;
    case IDM_RELEASE:
      return hideBand(), 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
      dimHideTarget();
      dimPropertiesDialog();
      // The settings count for dimensions built from now on; those that are held stay as they are,
      // and the person is told so.
      if (AltGetDepth() > 0) UMessage(LangStr(kForNextOne));
      return dimModeMenu();
    case IDM_CONTEXT_MENU:
      return showMenu({cmd::kProperties, cmd::kNewItem, cmd::kDelete, kSeparator,
                       checkedIf(prefs.snapToGridlessDimension, cmd::kDimensionGridless),
                       checkedIf(prefs.snapToGridDimension, cmd::kDimensionOnGrid),
                       checkedIf(prefs.snapToBrdoutDimension, cmd::kDimensionAtOutlines),
                       checkedIf(prefs.snapToPadDimension, cmd::kDimensionAtPads)});
    case cmd::kNewItem:
      if (AltGetDepth() > 0) return 1;
      waitsForStart = true;
      // An absolute dimension has no second point to wait for, so it begins at once at the
      // pointer. A relative one waits for the click that sets its start.
      return prefs.absoluteDimension || Ui->dragBoxShown ? click() : trackPointer(kCursorCommand);
    case cmd::kDelete:
      if (!hasFootprintToEdit()) return 1;
      // With nothing held, the command deletes what lies at the pointer, and a miss only beeps.
      if (AltGetDepth() == 0 && !pickAtPointer()) return holdPicked(false);
      return deleteAllHeld(), dimCancel();
    default:
      return 0;
  }
}
