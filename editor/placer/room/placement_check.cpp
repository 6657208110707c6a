// Error markers for components that stand where they may not.
#include "editor/clearances/markers.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

constexpr int kWholeBoard = 1;

// The marker's two parties are pad 0 of the component and the obstacle that it conflicts with.
void mark(Point at, const DbComp& component, int obstacle, int flags) {
  addMarker({kErrPlacement, at, 0, Party::pad(component, 0), Party::obstacle(obstacle)}, flags);
}

// A component's obstacle is stored unplaced and `outlineOf` moves it into position, so its raw
// corners give no spot on the board; the component's box does. Only the board's own obstacles,
// with component 0, are read directly.
Point middleOf(const PlacedObstacle& party) {
  if (party.component != 0) return centreOf(boxOf(latestComp(party.component)));
  const ScratchObs obstacle;
  AltGet(kKindObstacle, party.obstacle, obstacle.get());
  return centreOf(boxOf(*obstacle));
}

// Tests one component as the latest edit has it and returns whether it is in conflict. It gets one
// marker at its centre; with `marksOthers` each conflict that the test collected gets one as well.
bool check(int id, bool marksOthers, int flags) {
  const DbComp component = latestComp(id);
  PlacedObstacles conflicts;
  const int obstacle = PlTreeTestComp(id, &component, marksOthers ? &conflicts : nullptr);
  if (obstacle <= 0) return false;
  mark(centreOf(boxOf(component)), component, obstacle, flags);
  for (const PlacedObstacle& other : conflicts)
    mark(middleOf(other), component, other.obstacle, flags);
  return true;
}

}  // namespace

// Returns the number of components in conflict, not of markers: a component that hits three others
// in an open edit adds 1.
int CheckPlace(int mode, int markerFlags) {
  PlTreeMapAlt(0);
  int count = 0;
  if (mode == kWholeBoard) {
    for (int id = 1; id <= boardHeader().componentCount; ++id)
      count += check(id, false, markerFlags);
    return count;
  }
  // Outside the whole-board mode only components that the edit changed are tested; those it
  // created or deleted are passed over.
  for (const AltView& entry : editEntries(kKindComponent))
    if (!(entry.flags & (kAltCreated | kAltDeleted))) count += check(entry.id, true, markerFlags);
  return count;
}

// Ids of 0 are skipped. With `markerFlags` 0 only the parts themselves are marked, not what they
// conflict with.
void markOverlaps(const std::vector<int>& parts, int markerFlags) {
  PlTreeClose();  // the verdict shall not rest on what the last tool left
  for (const int id : parts)
    if (id != 0) check(id, markerFlags != 0, markerFlags);
}

// The range takes in every type from the first to the last, not just the one that `mark` sets.
void PlaceErrorsDelete() {
  deleteMarkersThat([](const DbError& marker) {
    return marker.type >= kErrPlacement && marker.type <= kErrWrongSide;
  });
}
