// What obstacles are called, how they are coloured, and finding them by what they are.
#include <cstring>
#include <string>

#include "messages/library.h"
#include "zibdb.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/obstacle_table.h"

namespace {

using namespace texts::obstacle_kinds;

// The position is the kind number, so the order is fixed: kNameOfCopperPour stands at index 18,
// the kind that kParsedKinds gives for copper pour.
constexpr int kKindNames[] = {
    kNameOfFreeTrack,    kNameOfCopperArea,    kNameOfOpenLine,         kNameOfViaKeepOut,
    kNameOfBoardOutline, kNameOfRouteKeepOut,  kNameOfHiddenLine,       kNameOfDrawing,
    kNameOfHeightKeepIn, kNameOfHeightKeepOut, kNameOfPlacementOutline, kNameOfInsertionOutline,
    kNameOfMatrix,       kNameOfGroupKeepIn,   kNameOfGroupKeepOut,     kNameOfRegion,
    kNameOfBoundary,     kNameOfPourCutOut,    kNameOfCopperPour,       kNameOfSolidCopper,
    kNameOfTrackKeepOut, kNameOfSelection};

/// Messages by which a kind is read back, in the order in which they are tried.
constexpr struct {
  // The first entry whose text matches wins. Kinds that are missing here, such as 2 or 6, have a
  // name but cannot be read back from it.
  int message;
  int kind;
} kParsedKinds[] = {
    {kFreeTrack, 0},    {kCopperArea, 1},    {kCopperPour, 18},       {kPourCutOut, 17},
    {kBoardOutline, 4}, {kDrawing, 7},       {kPlacementOutline, 10}, {kInsertionOutline, 11},
    {kHeightKeepIn, 8}, {kHeightKeepOut, 9}, {kGroupKeepIn, 13},      {kGroupKeepOut, 14},
    {kRouteKeepOut, 5}, {kTrackKeepOut, 20}, {kViaKeepOut, 3},        {kSelection, 21}};

// Flags outside this mask do not make obstacles differ: 0x0001 against 0x0000 counts as equal,
// 0x0002 against 0x0000 does not.
constexpr int kComparedFlags = 0x0F86;

OwnedTable<DbObs>& obstacles(int place = __builtin_LINE()) {
  return requireDb(21501, place).obstacles->records;
}

// Colour and pickability are looked up with the same key, so both follow the same rules.
Colored colored(const DbObs& obs) { return {kRuleObstacle, obs.layer, obs.kind, kObsAnyKind}; }

bool sameCorners(const DbObs& a, const DbObs& b) {
  // Compares whole corners byte by byte, over the count of `a`. The counts must be equal, which is
  // why sameObstacle tests them first and calls this last.
  return std::memcmp(a.corner, b.corner, a.cornerCount * sizeof(DbCrn)) == 0;
}

/// Equal but for name, uid, extents and owner.
bool sameObstacle(const DbObs& a, const DbObs& b) {
  return a.cornerCount == b.cornerCount && a.layer == b.layer && a.kind == b.kind &&
         a.width == b.width && a.fillPitch == b.fillPitch && a.fill == b.fill &&
         a.fillAngle == b.fillAngle && ((a.flags ^ b.flags) & kComparedFlags) == 0 &&
         a.net == b.net && a.trackFlags == b.trackFlags && a.clearance == b.clearance &&
         a.pourOrder == b.pourOrder && sameCorners(a, b);
}

}  // namespace

int ObsKindName(int kind) {
  return kind >= 0 && kind < int(std::size(kKindNames)) ? kKindNames[kind] : kOtherKindName;
}

int ObsKindFromNameString(const char* text) {
  const std::string wanted = text;  // which may lie in a buffer that LangStr takes next
  for (const auto& parsed : kParsedKinds) {
    if (wanted == LangStr(parsed.message)) return parsed.kind;
  }
  // Also the answer for a text that matches nothing, so callers cannot tell the two apart.
  return kObsAnyKind;
}

int ObsColor(const DbObs* obs) { return colorByRules(colored(*obs)); }

int ObsPickValid(const DbObs* obs) {
  // The grid is never pickable, whatever the rules say.
  return obs->kind == kObsGrid ? 0 : pickableByRules(colored(*obs));
}

void ObsGetAbs(int id, int component, DbObs* out) {
  // Called only for its check that a database is open.
  obstacles();
  AltGet(kKindObstacle, id, out);
  // Without a component the obstacle must belong to the board itself, owner 0, and its coordinates
  // are already absolute.
  if (component == 0) {
    if (out->owner != 0) ComErrInt(21581, out->owner);
    return;
  }
  const auto* placed = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  // A negative owner is a component, a positive one a footprint. For component 7, owner -7 is its
  // own obstacle, and owner 3 is valid only if the component uses footprint 3. Owner -8 or 0 is an
  // error.
  if (component != -out->owner) {
    if (out->owner < 1 || out->owner > activeDb->header.footprintCount)
      ComErrInt(21583, out->owner);
    if (placed->footprint != out->owner) ComErrInt(21587, placed->footprint);
  }
  ObsRotate(out, placed->x, placed->y, placed->rotation);
}

int ObsFindSame(int first, int skip, const DbObs* obs, int instanceMode) {
  const auto& records = obstacles();
  const auto isSame = [&](int id, const DbObs& other) {
    return id != skip && sameObstacle(other, *obs);
  };
  const int id = records.findOwned(obs->owner, first, isSame);
  // In mode 1 an obstacle of a component is also looked for among those of its footprint. Other
  // owners have no second place to look.
  if (instanceMode != 1 || obs->owner >= 0) return id;
  const int footprint = CompGetPtr(-obs->owner)->footprint;
  const int shared = footprint == 0 ? 0 : records.findOwned(footprint, first, isSame);
  // The lower id wins and 0 means not found: 12 and 9 give 9, 0 and 9 give 9, 12 and 0 give 12.
  return id == 0 || (shared != 0 && shared < id) ? shared : id;
}

int ObsCheckBoardOutline() {
  auto& records = obstacles();
  // One mark per layer. The result is the id of the first outline whose layer already had one, or
  // 0 if no layer has two.
  bool found[256] = {};
  for (int id = 1; id <= records.count(); ++id) {
    const DbObs* obs = records.at(id);
    if (!obs || obs->kind != kObsBoardOutline) continue;
    if (LevGetPtr(obs->layer)->flags & kLayerDocument) continue;  // a slot
    if (found[obs->layer]) return id;
    found[obs->layer] = true;
  }
  return 0;
}

void ObsOut(const DbObs* obs, const char* prefix, int withCorners) {
  const int resolution = requireDb(21501, __LINE__).header.resolution;
  OutFormat("%s: lev=%d, net=%d, kind=%d, symId=%d, width=%s, crns=%d, flags=%d", prefix,
            obs->layer, obs->net, obs->kind, obs->owner, BaseToStr(obs->width), obs->cornerCount,
            obs->flags);
  for (int i = 0; withCorners && i < obs->cornerCount; ++i) {
    const DbCrn& corner = obs->corner[i];
    // Positions are printed in whole units, with the fraction cut off; the corner width below is
    // printed as stored.
    const int x = corner.x / resolution, y = corner.y / resolution;
    // Flags and width are shown only for a corner that has flags or a width other than the
    // obstacle's.
    if (corner.flags != 0 || corner.width != obs->width) {
      OutFormat("\t[%d,%d], F%d, W%d", x, y, corner.flags, corner.width);
    } else {
      OutFormat("\t[%d,%d]", x, y);
    }
  }
}
