/*
 * Turns components over to the other side of the board. MirrorComp handles one component together
 * with its footprint and the drawings it owns, MirrorSym a footprint with its pads, and MirrorThru
 * a padstack. Coordinates are reflected in x only, and layers are exchanged for their paired ones
 * through otherSide. Changed records go to the tables or, when `overlay` is set, to the open edit,
 * which MirrorComp then requires. New padstacks come from ThruCreate in both cases, so canMirror
 * can tell beforehand whether there is room for them.
 */
#include "zibdb/mirror.h"

#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

namespace {

const std::string kMirroredSuffix = "-M";

// Layer 0 and a layer without a pair stay where they are.
int otherSide(int layer) {
  if (layer == 0) return 0;
  const int pair = LevGetPtr(layer)->pairedLayer;
  return pair ? pair : layer;
}

// Angle 0 is kept apart so that it does not become kFullTurn, which is the same direction under
// another number.
int reflected(int angle) { return angle ? kFullTurn - angle : 0; }

// Whatever is not set in the loop stays as in `from`, including the name, the uid and the levels
// outside 1 to layerCount.
DbThru mirroredPadstack(const DbThru& from) {
  DbThru mirrored = from;
  for (int layer = 1; layer <= activeDb->header.layerCount; layer++) {
    const DbThruLev& source = from.level[otherSide(layer)];
    DbThruLev& level = mirrored.level[layer];
    level.shape = source.shape;
    level.angle = int16_t(reflected(source.angle));
    level.left = source.right;
    level.bottom = source.bottom;
    level.right = source.left;
    level.top = source.top;
  }
  return mirrored;
}

/// No other padstack has it: a merge knows them by their names.
int nameOfMirrored(int name) {
  // The old name is cut short so that the suffix fits. For VIA20 the candidates are VIA20-M,
  // VIA20-M2, VIA20-M3 and so on, until ThruFind knows none of that name.
  const auto withSuffix = [&](const std::string& suffix) {
    return std::string(platform::fitting(NameStr(name), kMaxNameLength - suffix.size())) + suffix;
  };
  std::string free = withSuffix(kMirroredSuffix);
  for (int number = 2; ThruFind(free.c_str()); ++number)
    free = withSuffix(kMirroredSuffix + std::to_string(number));
  return NameCreate(free.c_str());
}

/// An edit sees what it has changed itself, the tables do not.
void put(int kind, int id, void* record, int overlay) {
  if (overlay)
    AltPut(kind, id, 0, record);
  else
    KindPut(kind, id, record);
}

// Both kinds are reflected about x = 0, as MirrorSym does with the pads. For a text that means
// shifting by twice its own x: 40 becomes 40 - 80 = -40.
bool mirrorIfOwned(int kind, void* record, int component) {
  if (kind == kKindObstacle) {
    auto* obstacle = static_cast<DbObs*>(record);
    if (obstacle->owner != -component) return false;
    MirrorObs(obstacle, 0);
    return true;
  }
  auto* text = static_cast<DbText*>(record);
  if (kind != kKindText || text->owner != -component) return false;
  MirrorText(text, text->x);
  return true;
}

void mirrorEditedDrawing(int component) {
  const Scratch<DbSym> record;
  // The limit is read once and the count runs down, so an entry appended by a put would not be
  // mirrored a second time.
  for (int i = AltGetMax(); i >= 1; i--) {
    AltView view;
    GetAltView(i, &view);
    if (view.flags & kAltDeleted || (view.kind != kKindObstacle && view.kind != kKindText))
      continue;
    AltLoad(i, &view, record.get());
    if (mirrorIfOwned(view.kind, record.get(), component))
      AltPut(view.kind, view.id, view.obj, record.get());
  }
}

/// What the component owns in the tables, lowest id first.
std::vector<int> ownDrawing(int kind, int component) {
  // The ids are gathered before anything is written, so the puts in mirrorStoredDrawing do not
  // disturb the walk along the chain.
  std::vector<int> ids;
  if (component > activeDb->header.componentCount) return ids;  // made in the open edit
  if (kind == kKindObstacle) {
    int id = ObsCompFirst(component);
    for (; id && ObsGetPtr(id)->owner == -component; id = ObsNext(id)) ids.push_back(id);
  } else {
    for (int id = TextCompFirst(component); id; id = TextNext(id)) ids.push_back(id);
  }
  return {ids.rbegin(), ids.rend()};
}

void mirrorStoredDrawing(int kind, int component, int overlay) {
  const Scratch<DbSym> record;
  for (const int id : ownDrawing(kind, component)) {
    // A record the edit already holds has been through mirrorEditedDrawing; mirroring it again
    // would turn it back.
    if (overlay && AltGet(kind, id, record.get())) continue;
    KindGet(kind, id, record.get());
    if (mirrorIfOwned(kind, record.get(), component)) put(kind, id, record.get(), overlay);
  }
}

}  // namespace

void MirrorObs(DbObs* obstacle, int axis) {
  obstacle->layer = uint8_t(otherSide(obstacle->layer));
  for (int i = 0; i < obstacle->cornerCount; i++) {
    DbCrn& corner = obstacle->corner[i];
    // With an axis of 1000, an x of 300 becomes 1700. kNoCoordinate is a marker, not a place, so
    // it is kept.
    if (corner.x != kNoCoordinate) corner.x = 2 * axis - corner.x;
    // A mirror image runs the other way round, so the two arc directions change places.
    const int arc = corner.flags & kCornerArcCentre;
    if (arc == kCornerClockwise || arc == kCornerCounterClockwise) corner.flags ^= kCornerArcCentre;
  }
}

void MirrorText(DbText* text, int a) {
  text->layer = uint8_t(otherSide(text->layer));
  text->x -= 2 * a;
  text->flags ^= kTextMirrored;
}

// Undoes nameOfMirrored: digits at the end are passed over, and -M must stand right before them.
// VIA20-M2 gives VIA20, while plain VIA20 comes back whole.
std::string nameFromAbove(int padstack) {
  const std::string name = NameStr(ThruGetPtr(padstack)->name);
  const size_t end = name.find_last_not_of("0123456789");
  const size_t suffix = name.rfind(kMirroredSuffix);
  const bool isMirrored = suffix != name.npos && end + 1 == suffix + kMirroredSuffix.size();
  return isMirrored ? name.substr(0, suffix) : name;
}

int MirrorThru(int padstack) {
  const int count = activeDb->header.padstackCount;
  if (padstack < 1 || padstack > count) ComErrInt(5228052, padstack);
  DbThru mirrored = mirroredPadstack(*ThruGetPtr(padstack));
  if (const int same = ThruFindSame(&mirrored)) return same;
  mirrored.name = nameOfMirrored(mirrored.name);
  mirrored.uid = 0;
  // Saved before ThruCreate and put back after ThruPut, so a padstack that is not used yet does
  // not mark the board as modified.
  const int16_t modified = activeDb->header.modified;
  const int id = ThruCreate();
  ThruPut(id, &mirrored);
  activeDb->header.modified = modified;  // until a footprint has it
  return id;
}

bool canMirror(const DbSym& footprint) {
  std::set<int> missing;
  for (int i = 1; i <= footprint.padCount; i++) missing.insert(footprint.pad[i].padstack);
  // The first test assumes that every distinct padstack needs a new one. With 5 padstacks and room
  // for 3 it fails, but if 2 of them already have a mirrored counterpart, the remaining 3 fit.
  const int room = kMaxPadstacks - activeDb->header.padstackCount;
  if (int(missing.size()) <= room) return true;
  std::erase_if(missing, [](int padstack) {
    const DbThru mirrored = mirroredPadstack(*ThruGetPtr(padstack));
    return ThruFindSame(&mirrored) != 0;
  });
  return int(missing.size()) <= room;
}

void MirrorSym(int id, int overlay) {
  if (id < 1 || id > activeDb->header.footprintCount) ComErrInt(5228017, id);
  const ScratchSym footprint;
  AltGet(kKindFootprint, id, footprint.get());
  // The footprint record itself is changed, for whichever components refer to it, so one without
  // an original is refused.
  if (footprint->original == 0) ComErrInt(5282305, id);
  std::map<int, int> mirrored;  // pads share few padstacks
  for (int i = 1; i <= footprint->padCount; i++) {
    DbSymPad& pad = footprint->pad[i];
    // A new map entry starts at 0, which is no padstack id, so MirrorThru runs once for each
    // distinct padstack.
    int& padstack = mirrored[pad.padstack];
    if (padstack == 0) padstack = MirrorThru(pad.padstack);
    pad.x = -pad.x;
    pad.padstack = int16_t(padstack);
  }
  footprint->insertX = -footprint->insertX;
  put(kKindFootprint, id, footprint.get(), overlay);
}

void MirrorComp(int id, int overlay) {
  requireDb(5282201, id);
  if (overlay && AltGetDepth() == 0) ComErrInt(5282303, id);
  DbComp component;
  AltGet(kKindComponent, id, &component);
  MirrorSym(component.footprint, overlay);
  component.rotation = int16_t(reflected(component.rotation));
  component.flags ^= kCompBottom;
  put(kKindComponent, id, &component, overlay);
  // The edited records have to come first: the stored ones are put into the edit afterwards, and
  // this pass would mirror them again.
  if (overlay) mirrorEditedDrawing(id);
  mirrorStoredDrawing(kKindObstacle, id, overlay);
  mirrorStoredDrawing(kKindText, id, overlay);
  if (!overlay) activeDb->header.flags |= kBoardBackAnnotationDue;  // else the save tells
}
