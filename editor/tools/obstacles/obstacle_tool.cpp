// The obstacle tool: adds obstacles, and moves, turns and copies whole ones.
#include <cmath>

#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/names.h"
#include "editor/edits/pour_fills.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/holding.h"
#include "editor/tools/obstacles/outlines.h"
#include "messages/tools.h"
#include "zibdb/lengths.h"

using namespace tools;

namespace {

using namespace texts::obstacle_tool;

// ---------------------------------------------------------------- whole obstacles

template <class Change>
void changeObstacles(Change change) {
  changeSelected<DbObs>(kKindObstacle, [&](DbObs& obstacle, const AltView& entry) {
    change(obstacle, entry.turn);
    ObsCalcMinMax(&obstacle);
  });
  // Once for all of them, after the last change.
  ObsAltInvalidatePours();
}

void shift(Point way) {
  changeObstacles([=](DbObs& obstacle, int component) {
    // The way is given on the board, but an obstacle of a part has its corners in the part's
    // turned frame, so the way is turned back by the part's rotation. With an angle of 0,
    // ObsRotate is a plain move.
    const Point own = turned(way, component != 0 ? -latestComp(component).rotation : 0);
    ObsRotate(&obstacle, own.x, own.y, 0);
  });
}

/// What stays in place, on the board: the middle of one obstacle, the lower left of several.
Point referencePoint() {
  const std::vector<AltView> entries = editEntries(kKindObstacle);
  const ScratchObs placed;
  Extents box;
  int64_t x = 0, y = 0, count = 0;
  for (AltView entry : entries) {
    AltLoad(entry.index, &entry, placed.get());
    toBoard(*placed, entry.turn);
    const int last = placed->cornerCount - 1;
    const bool closes = last > 0 && placeOf(placed->corner[0]) == placeOf(placed->corner[last]);
    // A closed outline repeats its first corner, which must count once, or the middle would be
    // drawn towards it. Without corners, last is -1 and the span is empty.
    for (const DbCrn& corner : std::span(placed->corner, last + !closes))
      box.add(placeOf(corner)), x += corner.x, y += corner.y, ++count;
  }
  // Half a unit goes to the even one, or each turn would shift the middle.
  const auto mean = [&](int64_t sum) { return int(std::nearbyint(double(sum) / double(count))); };
  return entries.size() == 1 && count > 0 ? Point{mean(x), mean(y)} : Point{box.xMin, box.yMin};
}

template <class Change>
int changeInPlace(Change change) {
  changeEdit([&] {
    // The change works about the board's origin, so that several obstacles keep their places to
    // each other. What lay around (100, 0) may land around (0, 100); the second referencePoint()
    // finds that, and shift() brings it back by (100, -100).
    const Point before = referencePoint();
    changeObstacles([&](DbObs& obstacle, int component) {
      toBoard(obstacle, component);
      change(obstacle);
      toFrame(obstacle, component);
    });
    shift(wayBetween(referencePoint(), before));
  });
  return 1;
}

int ObsToolChoice(int command);

bool changeLevel(int layer) {
  // Looks at the entries before any is changed, so a refusal leaves none of them on the new layer.
  for (const AltView& entry : editEntries(kKindObstacle)) {
    const int kind = recordOf<DbObs>(entry).kind;
    if (layer != 0 || !mayHaveNet(kind)) continue;
    ObsToolChoice(IDM_LET_GO);
    return refuse(kind == kObsTrack ? kTrackNeedsLayer : kCopperNeedsLayer), false;
  }
  changeEdit(
      [=] { changeObstacles([=](DbObs& obstacle, int) { obstacle.layer = uint8_t(layer); }); });
  return true;
}

constexpr Holder kTool{ObsToolChoice, kPickPrompt, kDropPrompt, UaPick, UeObs, shift, changeLevel};

int deleteEntire() {
  const std::vector<AltView> entries = editEntries(kKindObstacle);
  const size_t created = std::ranges::count_if(entries, isNew);
  // Stored obstacles are deleted before the rest is let go. With a new one among them
  // deleteAllHeld() is not called, and a mixture of both gets the message.
  if (created == 0) deleteAllHeld();
  ObsToolChoice(IDM_LET_GO);
  if (created != 0 && created != entries.size()) refuse(kNewAndOld);
  return 1;
}

int ObsToolChoice(int command) {
  // Without an open edit the switch sees 0, but holdingCommand() still gets the command itself.
  switch (AltGetDepth() > 0 ? command : 0) {
    case cmd::kRotate:
      return changeInPlace([](DbObs& obstacle) { ObsRotate(&obstacle, 0, 0, rotationStep()); });
    case cmd::kMirror:
    case cmd::kOppositeLayer:
      return changeInPlace([=](DbObs& obstacle) {
        // kMirror puts the old layer back after MirrorObs; kOppositeLayer keeps the one that
        // MirrorObs leaves.
        const uint8_t layer = obstacle.layer;
        MirrorObs(&obstacle, 0);
        if (command == cmd::kMirror) obstacle.layer = layer;
      });
    case cmd::kNewItem:
      return holdCopies<DbObs>(kTool, kKindObstacle, ObsFind);
    case cmd::kDelete:
      return deleteEntire();
    default:
      return holdingCommand(kTool, command);
  }
}

// ---------------------------------------------------------------- new obstacles

/// New obstacles are like the one that the person edited last. What came along with a part is not
/// theirs. Null when there is none.
const DbObs* obsTemplateUpdate() {
  constexpr int kNeverModels[] = {kObsBoardOutline, 6, kObsGrid, kObsPourFill, kObsAnyKind};
  // Kept as a uid and looked up at each call, so a model that is gone gives null and not a stale
  // record. If the obstacle edited last does not qualify, the earlier model stays.
  static int uid = 0;
  if (const int id = AltGetLast(kKindObstacle)) {
    const DbObs& last = *ObsGetPtr(id);
    if (last.owner == drawingOwner() && !isOneOf(kNeverModels, last.kind) &&
        !(last.flags & (kObsDimension | kObsNotInExtents)))
      uid = last.uid;
  }
  const int id = uid != 0 ? ObsFindUID(uid) : 0;
  return id != 0 ? ObsGetPtr(id) : nullptr;
}

bool hasOutline() { return hasOutlineAnywhere() || inLibrary(); }

void describeNew(DbObs& obstacle) {
  constexpr double kOutlineWidth = 0.05, kLineWidth = 0.008;  // inches
  DbDefault(kKindObstacle, &obstacle, boardHeader().obstacleCount + 1);
  obstacle.width = usualLength(kLineWidth);
  obstacle.flags = kObsWithComponent;
  obstacle.owner = drawingOwner();
  // Changes the current layer itself, not just that of the obstacle.
  if (Ui->layer > boardHeader().layerCount) Ui->layer = 1;
  obstacle.layer = uint8_t(Ui->layer);
  const DbObs* const model = obsTemplateUpdate();
  // A board without an outline gets that first, whatever the model is.
  if (!hasOutline()) {
    obstacle.kind = kObsBoardOutline, obstacle.layer = 0;
    obstacle.width = usualLength(kOutlineWidth);
  } else if (model) {
    obstacle.width = model->width, obstacle.fillPitch = model->fillPitch;
    obstacle.kind = model->kind, obstacle.fill = model->fill, obstacle.fillAngle = model->fillAngle;
    if (model->kind == kObsCopperPour) obstacle.clearance = model->clearance;
    if (model->net > 0) obstacle.net = model->net;
    // Other kinds stay on the current layer.
    if (isForWholeBoard(model->kind)) obstacle.layer = model->layer;
  }
  // Has to follow the model, from which the kind may come: a track as model while layer 0 is
  // current gives a keep-out without a net.
  if (obstacle.layer == 0 && mayHaveNet(obstacle.kind))
    obstacle.kind = kObsRouteKeepOut, obstacle.net = kNoNet;
  obstacle.name = edits::createFreeName(ObsFind, NameStr(obstacle.name));
  obstacle.uid = DbCreateUID();
}

enum class Start { Later, Here, AsBox };

int obsAddNew(Start start) {
  if (!hasFootprintToEdit() || !hasRoomFor(kKindObstacle)) return 1;
  const ScratchObs obstacle;
  describeNew(*obstacle);
  // With Start::Later the outline has no corner yet, and uaSelect() makes this check at the first
  // click.
  if (start != Start::Later && !ObsPickValid(obstacle.get())) return refuse(kWouldBeHidden), 1;
  const Point here = snapped();
  beginOutline(*obstacle, drawingComponent(), start == Start::Here ? &here : nullptr);
  // The edit is open but its outline has no corners; this command fills it with the dragged box
  // and commits it.
  if (start == Start::AsBox) return ObsAddChoice(IDM_END_DRAG);
  if (start == Start::Later) Ui->flags |= kWinBoxDrag, UStatusPrompt(kDrawPrompt);
  return 1;
}

}  // namespace

int tools::setAnyAngle(int command) {
  prefs.anyAngleRouting = command == cmd::kAnyAngle;
  // Of the two commands, the one already in force is disabled.
  UMenuEnable(cmd::kAnyAngle, !prefs.anyAngleRouting);
  UMenuEnable(cmd::kFixedAngles, prefs.anyAngleRouting);
  return 1;
}

int ObsTool(int event) {
  switch (event) {
    case IDM_END_DRAG:
      UEndCommand();
      // Comes before the pick opens the next edit, so that the model is what was edited until now.
      obsTemplateUpdate();
      if (obsPickArea(inLibrary() || prefs.allowCompEdits)) return ObsToolChoice(IDM_DRAG_INIT);
      return Ui->followsPointer = true, 0;  // the box stays, for a new obstacle to fill
    case IDM_SELECT:
      UEndCommand();
      obsTemplateUpdate();
      // A click on an empty spot starts a new obstacle there, unless autoTool is set: then 0 is
      // returned and nothing is begun.
      if (!UaPick()) return prefs.autoTool ? 0 : obsAddNew(Start::Here);
      return isFollowing() ? ObsAddChoice(IDM_DRAG_INIT) : ObsToolChoice(IDM_DRAG_INIT);
    case IDM_CONTEXT_MENU:
      return showToolMenu(
          {cmd::kNewItem, prefs.anyAngleRouting ? cmd::kFixedAngles : cmd::kAnyAngle, cmd::kUndo});
    case IDM_DRAG_INIT:  // for whole outlines that somebody else has picked
      return ObsToolChoice(event);
    case cmd::kAnyAngle:
    case cmd::kFixedAngles:
      return setAnyAngle(event);
    case cmd::kNewItem: {
      const Start start = Ui->dragBoxShown ? Start::AsBox : Start::Later;
      UEndCommand();
      return obsAddNew(start);
    }
    default:
      return idleCommand(kTool, event);
  }
}
