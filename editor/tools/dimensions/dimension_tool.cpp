// Placing dimensions. Level 1 holds the one that is being replaced, as deleted; each move of the
// pointer builds the new one in level 2.
#include <optional>

#include "editor/shell/frame/windows.h"
#include "editor/tools/common/holding.h"
#include "editor/tools/dimensions/dimension.h"

using namespace tools;

namespace {

enum Text { kStartPrompt = 62001, kEndPrompt = 62002 };

struct Placing {
  std::string name;
  Point start;
  Zone direction = kAnyZone;  ///< of an absolute one, when the person has turned it
  Zone lastZone = kLeft;
  bool missesOutline = false;
};
Placing placing;
bool waitsForStart = false;  ///< the next click begins a dimension, whatever lies there
std::optional<Point> target;
Ghost targetMark([] {
  if (target) DrawTargetMark(target->x, target->y, kDrawGhost, kMarkCentre);
});

const DbObs* boardOutline() {
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id))
    if (ObsGetPtr(id)->kind == kObsBoardOutline) return ObsGetPtr(id);
  return nullptr;
}

Extents boardBox() { return boardOutline() ? extentsOf(*boardOutline()) : Extents{0, 0, 0, 0}; }

/// Inside the board and beyond its corners, the last one holds.
Zone zoneOf(Point p) {
  const Extents box = boardBox();
  const int key = (p.x < box.xMin   ? 1
                   : p.x > box.xMax ? 3
                                    : 2) +
                  (p.y < box.yMin   ? 6
                   : p.y > box.yMax ? 0
                                    : 3);
  if (key % 2 == 0) placing.lastZone = Zone(key);
  return placing.lastZone;
}

std::vector<Point> snapCandidates() {
  std::vector<Point> points;
  for (int id = 1; prefs.snapToPadDimension && id <= boardHeader().componentCount; ++id)
    for (int pad = padCountOf(*CompGetPtr(id)); pad >= 1; --pad)
      points.push_back(padPlace(id, pad));
  if (!prefs.snapToBrdoutDimension) return points;
  if (const DbObs* outline = boardOutline())
    for (int i = 0; i < outline->cornerCount; ++i) points.push_back(placeOf(outline->corner[i]));
  else if (!std::exchange(placing.missesOutline, true))
    UMessage("Board outline not found");
  return points;
}

/// The measured coordinate becomes that of the nearest pad or corner of the outline in view.
Point snap(Point p, Zone zone) {
  const dbView& header = boardHeader();
  const Extents view{header.viewLeft, header.viewBottom, header.viewRight, header.viewTop};
  const bool measuresX = zone == kAbove || zone == kBelow;
  const auto rank = [=](Point c) {
    const int64_t dx = std::abs(int64_t{c.x} - p.x), dy = std::abs(int64_t{c.y} - p.y);
    return measuresX ? std::pair{dx, dy} : std::pair{dy, dx};
  };
  std::optional<Point> best;
  for (const Point candidate : snapCandidates())
    if (contains(view, candidate) && (!best || rank(candidate) < rank(*best))) best = candidate;
  targetMark.hide();
  target = best;
  return !best ? p : measuresX ? Point{best->x, p.y} : Point{p.x, best->y};
}

void buildRelative() {
  const int step = std::abs(rotationStep());
  Point end = snapped();
  const Point way = wayBetween(placing.start, end);
  const int angle = normalisedAngle((DbCalcAngle(way.x, way.y) + (step - 1) / 2) / step * step);
  Zone zone = zoneOf(end);
  if (step == kQuarterTurn && angle % (kFullTurn / 2) == 0)
    end.y = placing.start.y, zone = kAbove;
  else if (step == kQuarterTurn)
    end.x = placing.start.x, zone = kLeft;
  dimBuildRelative(placing.name, placing.start, snap(end, zone), angle);
}

void hideBand() { hideEdit(), targetMark.hide(); }
void showBand() { showEditAs(kDrawGhost), targetMark.show(); }

int rebuild() {
  const auto build = [] {
    discardSteps();
    AltPush();
    if (!prefs.absoluteDimension) return buildRelative();
    const Zone zone = placing.direction != kAnyZone ? placing.direction : zoneOf(snapped());
    dimBuildAbsolute(placing.name, snap(snapped(), zone), zone);
  };
  redrawAround(hideBand, build, showBand);
  return trackPointer(kCursorCommand);
}

int end(void (*endEdit)()) {
  hideBand();
  endEdit();
  waitsForStart = false;
  becomeIdle(kStartPrompt);
  return 1;
}

/// The tips of the arrows of the dimension in the edit; the tool takes on its style.
std::vector<Point> endsOfHeld() {
  std::vector<Point> ends;
  for (const AltView& entry : editEntries(kKindObstacle)) {
    const DbObs& line = recordOf<DbObs>(entry);
    const std::string name = NameStr(line.name);
    if (!isSelected(entry) || line.cornerCount < 2 || !(name.ends_with('A') || name.ends_with('D')))
      continue;
    ends.push_back(placeOf(line.corner[1]));
    WinSetLayer(line.layer);
    if (line.cornerCount > 2) prefs.openArrowDimension = line.kind != kObsCopperArea;
  }
  prefs.absoluteDimension = ends.size() == 1;
  std::ranges::stable_sort(ends, {}, [](Point p) { return distance(p, snapped()); });
  return ends.empty() ? std::vector{snapped()} : ends;
}

int showModes() {
  checkMenuItem(cmd::kDimensionGridless, prefs.snapToGridlessDimension);
  checkMenuItem(cmd::kDimensionOnGrid, prefs.snapToGridDimension);
  checkMenuItem(cmd::kDimensionAtOutlines, prefs.snapToBrdoutDimension);
  checkMenuItem(cmd::kDimensionAtPads, prefs.snapToPadDimension);
  checkMenuItem(cmd::kDimensionRelative, !prefs.absoluteDimension);
  checkMenuItem(cmd::kDimensionAbsolute, prefs.absoluteDimension);
  return 1;
}

int showMenu(std::vector<int> items) {
  items.insert(
      items.end(),
      {kSeparator, checkedIf(!prefs.absoluteDimension, cmd::kDimensionRelative),
       checkedIf(prefs.absoluteDimension, cmd::kDimensionAbsolute), kSeparator, cmd::kUndo});
  return showToolMenu(items);
}

int DimensionToolChoice(int command);

int begin(Point start) {
  constexpr int kMembers = 6;
  if (!hasRoomFor(kKindObstacle, kMembers) || !hasRoomFor(kKindText)) return end(cancelToolEdit);
  openEdit();
  placing.name = dimFreeName();
  placing.start = start;
  placing.direction = kAnyZone;
  Ui->flags |= kWinBoxDrag;
  Mode.choice = DimensionToolChoice;
  UStatusPrompt(kEndPrompt);
  return rebuild();
}

int DimensionToolChoice(int command) {
  if (PictureHold::isHeld()) return command == IDM_MOUSE_MOVE;
  if (AltGetDepth() == 0) return end(cancelToolEdit), 0;
  switch (command) {
    case IDM_MOUSE_MOVE:
      return rebuild();
    case IDM_END_DRAG:
    case IDM_SELECT:
      return rebuild(), end(commitToolEdit);
    case IDM_LET_GO:
      return end(cancelToolEdit);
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
      placing.direction =
          placing.direction == kAnyZone ? kBelow : Zone(placing.direction % kBelow + 2);
      return rebuild();
    case cmd::kNewItem: {  // the next one begins where this one ends
      const Point near = endsOfHeld().front();
      return end(commitToolEdit), begin(near);
    }
    case cmd::kDelete:
      return hideBand(), discardSteps(), end(commitToolEdit);
  }
  const int layer = layerOfCommand(command);
  return layer > 0 ? (WinSetLayer(layer), rebuild()) : command == IDM_EXTEND;
}

bool pickAtPointer() { return UaPick() || TextToolPick(); }

int holdPicked(bool picked) {
  if (!picked)
    return end(cancelToolEdit), UStatusBeep("Unable to find a dimension object at this location"),
           1;
  Mode.choice = DimensionTool;
  Ui->dragInitialised = false;
  return showEdit(), 1;
}

int click() {
  if (AltGetDepth() > 0) return end(cancelToolEdit);
  if (!hasFootprintToEdit()) return 1;
  placing.missesOutline = false;
  if (waitsForStart || !pickAtPointer()) return begin(snap(snapped(), zoneOf(snapped())));
  const Point far = endsOfHeld().back();
  AltSetFlag(kAltDeleted);
  PaintAlt();
  return begin(far);
}

int setMode(int command) {
  if (command == cmd::kDimensionRelative || command == cmd::kDimensionAbsolute) {
    prefs.absoluteDimension = command == cmd::kDimensionAbsolute;
  } else {
    prefs.snapToGridlessDimension = command == cmd::kDimensionGridless;
    prefs.snapToGridDimension = command == cmd::kDimensionOnGrid;
    prefs.snapToBrdoutDimension = command == cmd::kDimensionAtOutlines;
    prefs.snapToPadDimension = command == cmd::kDimensionAtPads;
  }
  dimSaveModes();
  return showModes();
}

}  // namespace

int DimensionTool(int event) {
  if (event >= cmd::kDimensionOnGrid && event <= cmd::kDimensionAbsolute) return setMode(event);
  switch (event) {
    case IDM_INIT:
      return UStatusPrompt(kStartPrompt), showModes();
    case IDM_MOUSE_MOVE:
      return trackPointer(waitsForStart || AltGetDepth() > 0 ? kCursorCommand : kCursorIdle);
    case IDM_END_DRAG:
      end(cancelToolEdit);
      return !hasFootprintToEdit() || holdPicked(obsPickArea(inLibrary()) || textPickBox());
    case IDM_SELECT:
      return click();
    case IDM_EXTEND:
      return !hasFootprintToEdit() || holdPicked(pickAtPointer());
    case IDM_LET_GO:
      return end(cancelToolEdit);
    case IDM_EXPOSE:
      return showEdit(), 1;
    case IDM_RELEASE:
      return hideEdit(), 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
      dimPropertiesDialog();
      if (AltGetDepth() > 0) UMessage("Edit will apply to next new dimension object.");
      return showModes();
    case IDM_CONTEXT_MENU:
      return showMenu({cmd::kProperties, cmd::kNewItem, cmd::kDelete, kSeparator,
                       checkedIf(prefs.snapToGridlessDimension, cmd::kDimensionGridless),
                       checkedIf(prefs.snapToGridDimension, cmd::kDimensionOnGrid),
                       checkedIf(prefs.snapToBrdoutDimension, cmd::kDimensionAtOutlines),
                       checkedIf(prefs.snapToPadDimension, cmd::kDimensionAtPads)});
    case cmd::kNewItem:
      if (AltGetDepth() > 0) return 1;
      waitsForStart = true;
      return prefs.absoluteDimension || Ui->dragBoxShown ? click() : trackPointer(kCursorCommand);
    case cmd::kDelete:
      return AltGetDepth() > 0 || pickAtPointer() ? end(deleteAllHeld) : holdPicked(false);
    default:
      return 0;
  }
}
