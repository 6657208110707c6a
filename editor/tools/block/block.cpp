/*
 * Gathers records and pieces of track into one block, then moves, turns, locks, deletes and draws
 * them together. The state is shared in `block`: selected components, obstacles and texts are
 * entries of the open edit, while tracks are held apart by connection. BlockCreateMasterFP must
 * come first, and BlockRevert must write the tracks back before BlockRemoveMasterFP drops them.
 * Shifts only add up in `pending` until settle applies them, so whatever reads or writes positions
 * settles first.
 */
#include "editor/tools/block/block.h"

#include <map>

#include "editor/edits/component_edits.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/pour_fills.h"
#include "editor/sheets/sheets.h"
#include "editor/tools/block/carried_track.h"
#include "editor/tools/components/picking.h"
#include "editor/tools/obstacles/outlines.h"

using namespace tools;

namespace {

struct Block {
  std::map<int, CarriedTrack> tracks;  ///< by connection: all that the block changes
  Extents box;
  Point pivot;
  Point pending;  ///< what a large block has moved without its records
};
Block block;

constexpr int kMostDrawn = 1500;  ///< records; of more only the box follows the pointer

// ---------------------------------------------------------------- selecting

bool mayTake(const DbComp& component) {
  // Unplaced components stay out whatever the preferences say; those only lift the tests for locks
  // and visibility.
  return !(component.flags & kCompNotPlaced) &&
         (prefs.blockSelectLocked || !(component.flags & (kCompLocked | kCompFixed))) &&
         (prefs.blockSelectInvisible || CompPickVisible(&component));
}
// Obstacles that belong to an owner are refused even when invisible ones are allowed, and so are
// texts below.
bool mayTake(const DbObs& obstacle) {
  return obstacle.owner == 0 && !(obstacle.flags & kObsNotInExtents) &&
         (prefs.blockSelectInvisible ||
          (LevelIsVisible(obstacle.layer, 1) && ObsPickValid(&obstacle)));
}
bool mayTake(const DbText& text) {
  return text.owner == 0 && !(text.flags & kTextNotInExtents) &&
         (prefs.blockSelectInvisible || (LevelIsVisible(text.layer, 1) && TextPickValid(&text)));
}

/// From here on the block draws it: a paint leaves out what the edit has.
CarriedTrack& carried(int id) {
  if (!AltGetObj(kKindConnection, id)) {
    addConnectionToEdit(id);
    AltLoadPtr(AltGetObj(kKindConnection, id))->view.flags = kAltContext | kAltUndrawn;
  }
  // An existing track is kept with all that was taken and moved. References into a map stay valid
  // when others are added, so callers may hold the result.
  return block.tracks.try_emplace(id, *ConnGetPtr(id)).first->second;
}

// Tries the region on a copy first, so that a connection with nothing inside it does not enter the
// edit.
void takeTrack(int id, const Region& region, bool breakTracks) {
  CarriedTrack track(*ConnGetPtr(id));
  track.take(region, breakTracks);
  if (track.hasTaken()) carried(id) = std::move(track);
}

template <class Record>
void takeRecords(int kind, const Region& region) {
  const Scratch<Record> record;
  for (int id = 1; id <= recordCount(kind); ++id) {
    KindGet(kind, id, record.get());
    if (region.has(boxOf(*record)) && mayTake(*record)) BlockAddItem(kind, id);
  }
}

// The null pointers passed below are never read; they only tell the lambda which record type to
// use.
void measure() {
  block.box = {};
  const auto addAll = [&]<class Record>(int kind, const Record*) {
    for (const AltView& entry : editEntries(kind))
      if (isSelected(entry)) include(block.box, boxOf(recordOf<Record>(entry)));
  };
  addAll(kKindComponent, static_cast<DbComp*>(nullptr));
  addAll(kKindObstacle, static_cast<DbObs*>(nullptr));
  addAll(kKindText, static_cast<DbText*>(nullptr));
  for (const auto& [id, track] : block.tracks) include(block.box, track.boxOfTaken());
}

/// On the grid, so that what is on it stays there through quarter turns.
void findPivot() {
  measure();
  // The minimum of 1 prevents a division by zero. Dividing and multiplying back drops the rest:
  // with a grid of 25, a centre at 130 gives 125.
  const int grid = std::max(Ui->gridX, 1);
  const Point centre = isEmpty(block.box) ? Point{} : centreOf(block.box);
  block.pivot = {centre.x / grid * grid, centre.y / grid * grid};
}

// ---------------------------------------------------------------- moving

/// Turns all about the pivot, and brings the records where the block has moved.
void settle(int angle = 0) {
  // Taking `pending` and clearing it in one step keeps a second call from applying the same shift
  // again.
  const Point way = std::exchange(block.pending, {}), pivot = block.pivot;
  if (way == Point{} && angle == 0) return;
  const auto carry = [=](Point p) { return moved(turnedAbout(p, pivot, angle), way); };
  // Turning about the pivot equals turning about zero and then shifting by where zero lands. With
  // the pivot at (100, 0) and a quarter turn that takes (1, 0) to (0, 1), zero lands on (100,
  // -100), and the pivot itself comes back to (100, 0).
  const Point origin = carry({});
  changeSelected<DbComp>(kKindComponent, [&](DbComp& part, const AltView& entry) {
    moveComponent(part, wayBetween({part.x, part.y}, carry({part.x, part.y})));
    // Free vias and test points change place in a turn but keep their own rotation.
    if (angle == 0 || part.freeVia & kFreeViaOrTestPoint) return;
    part.rotation = int16_t(normalisedAngle(part.rotation + angle));
    CompExtentsFromAlt(entry.id, &part);
  });
  changeSelected<DbObs>(kKindObstacle, [&](DbObs& obstacle, const AltView&) {
    ObsRotate(&obstacle, origin.x, origin.y, angle);
  });
  changeSelected<DbText>(kKindText, [&](DbText& text, const AltView&) {
    TextRotate(&text, origin.x, origin.y, angle);
    text.rotation = int16_t(normalisedAngle(text.rotation));
  });
  for (auto& [id, track] : block.tracks) track.carry(carry);
  // The pivot follows the shift alone, since a turn leaves it in place. Repeated turns therefore
  // share one centre.
  block.pivot = moved(pivot, way);
  AltInvalidatePours(0);
  measure();
}

// ---------------------------------------------------------------- single objects

struct Hit {
  // The nearest object so far; kind 0 means none. An offer must be strictly closer to win, so at
  // equal distance the earlier one stays. With a pick radius of 10 the score starts at 12: a piece
  // on the current layer counts up to 11, one on another layer only up to 9.
  int kind = 0, id = 0, segment = 0;
  int score = pickRadius() + 2;

  void offer(int away, int layer, int ofKind, int ofId, int ofSegment = 0) {
    constexpr int kOtherLayer = 2;
    if (layer != 0 && layer != Ui->layer) away += kOtherLayer;
    if (away < score) score = away, kind = ofKind, id = ofId, segment = ofSegment;
  }
};

// Connections come before obstacles, and obstacles before texts: a later kind is tried only when
// the earlier ones gave no hit. Tracks of the block are measured in their carried shape, because
// the table still has the old one.
Hit drawingAtPointer() {
  Hit hit;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const auto known = block.tracks.find(id);
    const auto near = known != block.tracks.end()
                          ? known->second.nearest(pointer())
                          : CarriedTrack(*ConnGetPtr(id)).nearest(pointer());
    if (near) hit.offer(near->distance, near->layer, kKindConnection, id, near->segment);
  }
  const ScratchObs obstacle;
  for (int id = 1; hit.kind != kKindConnection && id <= boardHeader().obstacleCount; ++id) {
    AltGet(kKindObstacle, id, obstacle.get());
    for (int i = 0; i + 1 < obstacle->cornerCount && mayTake(*obstacle); ++i)
      hit.offer(distanceToPiece(*obstacle, i, pointer()), obstacle->layer, kKindObstacle, id);
  }
  if (hit.kind != 0) return hit;
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    DbText t;
    AltGet(kKindText, id, &t);
    if (mayTake(t))
      hit.offer(DistPointRect(Ui->mouseX, Ui->mouseY, t.xMin, t.yMin, t.xMax, t.yMax), t.layer,
                kKindText, id);
  }
  return hit;
}

}  // namespace

void BlockCreateMasterFP() {
  block = {};
  openEdit();
}

void BlockRemoveMasterFP() { block = {}; }

// Components go first, since adding one enters its connections with nothing taken; takeTrack then
// replaces those that have pieces inside. Without an outline there is no edge to break tracks at,
// so they are taken unbroken.
int BlockCreate(const DbObs* outline, bool breakTracks) {
  const Region region{outline};
  takeRecords<DbComp>(kKindComponent, region);
  takeRecords<DbObs>(kKindObstacle, region);
  takeRecords<DbText>(kKindText, region);
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    takeTrack(id, region, breakTracks && outline);
  findPivot();
  return !isEmpty(block.box);
}

void BlockAddItem(int kind, int id, int segment, bool breakTracks) {
  if (kind == kKindConnection) return carried(id).setTaken(segment, breakTracks, true);
  const ScratchSym record;
  AltGet(kind, id, record.get());
  // Clearing the context flag is what selects an entry; BlockRemoveItem sets it again and leaves
  // the entry in the edit.
  AltLoadPtr(pickRecord(kind, id, record.get()).index)->view.flags &= ~kAltContext;
  if (kind != kKindComponent) return;
  // The component's connections join too, even with no piece taken, because only tracks held in
  // the block are written back.
  for (int other = ConnCompFirst(id); other != 0; other = ConnCompNext(id, other))
    if (ConnGetPtr(other)->cornerCount >= 2) carried(other);
}

void BlockRemoveItem(int kind, int id, int segment, bool breakTracks) {
  if (kind == kKindConnection) return carried(id).setTaken(segment, breakTracks, false);
  AltLoadPtr(AltGetObj(kind, id))->view.flags |= kAltContext;
}

// Settling first lets the pointer be compared with where things are drawn. A component wins over
// drawings unless it may not be taken. The pivot is found anew afterwards, as the box has changed.
int blockPick() {
  settle();
  Hit hit{kKindComponent, componentAtPointer().component};
  if (hit.id == 0 || !mayTake(latestComp(hit.id))) hit = drawingAtPointer();
  if (hit.id == 0) return 0;
  const int entry = AltGetObj(hit.kind, hit.id);
  const bool isIn = hit.kind == kKindConnection ? carried(hit.id).isTaken(hit.segment)
                                                : entry != 0 && isSelected(AltLoadPtr(entry)->view);
  (isIn ? BlockRemoveItem : BlockAddItem)(hit.kind, hit.id, hit.segment, prefs.blockBreakTracks);
  findPivot();
  return 1;
}

void blockShift(Point way) { block.pending = moved(block.pending, way); }

void blockTurn() { settle(NextRotation(0)); }

void blockLock() {
  UpSetSelFlag(cmd::kLock);
  for (auto& [id, track] : block.tracks) track.lockTaken();
}

// Records are marked deleted, but a connection stays and only loses the routing of its taken
// pieces.
void blockDelete() {
  for (int index = 1; index <= AltGetMax(); ++index)
    if (AltView& entry = AltLoadPtr(index)->view; isSelected(entry)) entry.flags |= kAltDeleted;
  for (auto& [id, track] : block.tracks) track.unrouteTaken();
}

void drawBlock(int mode) {
  // Above the limit a ghost is just the box shifted by `pending`, so moving the pointer does not
  // touch the records. Other modes settle and draw everything.
  if (mode == kDrawGhost && AltGetMax() > kMostDrawn) {
    const Point low = moved({block.box.xMin, block.box.yMin}, block.pending);
    const Point high = moved({block.box.xMax, block.box.yMax}, block.pending);
    return DrawRectColor(low.x, low.y, high.x, high.y, kPaletteWhite, mode);
  }
  settle();
  Ui->flags |= kWinContextEntries;  // what has left the block again is still to be seen
  DrawAlt(mode);
  Ui->flags &= ~kWinContextEntries;
  const ScratchConn connection;
  for (const auto& [id, track] : block.tracks) {
    ConnGet(id, connection.get());
    track.writeInto(*connection);
    if (mode == kDrawGhost)
      DrawOneConn(connection.get());
    else
      DrawConnPart(connection.get(), mode == kDrawErase, 0, connection->cornerCount - 1, 0);
    if (mode == kDrawHighlight) track.highlightTaken(*connection);
  }
}

// Settles first, or a shift still pending would be lost for the tracks and records. Each track is
// written into a fresh copy from the table, and clearing the flags turns its entry from undrawn
// context into a regular part of the edit. A net torn in several connections is returned once.
std::set<int> BlockRevert() {
  settle();
  std::set<int> torn;
  const ScratchConn connection;
  for (const auto& [id, track] : block.tracks) {
    ConnGet(id, connection.get());
    if (track.writeInto(*connection)) torn.insert(connection->net);
    AltLoadPtr(AltPut(kKindConnection, id, 0, connection.get()))->view.flags = 0;
  }
  return torn;
}
