/*
 * Frees the fills that an open edit has made stale, and deletes or redraws the markers for pads
 * that were not poured. The two invalidating functions walk the edit's entries and report whether
 * any fill was dropped. One judges obstacles by their shape; the other takes stored obstacles and
 * components as they come and can also work out subnets again. The marker function looks for a
 * pour in the edit and does nothing without one.
 */
#include "editor/edits/pour_fills.h"

#include "editor/base/preferences.h"
#include "editor/edits/edit_entries.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/marker_types.h"

using namespace edits;

namespace {

bool hasFill(const DbObs& obstacle) {
  return obstacle.kind == kObsCopperPour || obstacle.kind == kObsCopperArea;
}

bool ownsFill(int component) {
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id))
    if (hasFill(*ObsGetPtr(id))) return true;
  return false;
}

// The last match wins, so this is the pour that entered the edit latest, even if it is there as
// deleted.
const DbObs* newestPour() {
  const DbObs* pour = nullptr;
  for (const AltView& entry : editEntries(kKindObstacle))
    if (recordOf<DbObs>(entry).kind == kObsCopperPour) pour = &recordOf<DbObs>(entry);
  return pour;
}

}  // namespace

int ObsAltInvalidatePours() {
  bool dropped = false;
  for (const AltView& entry : editEntries(kKindObstacle)) {
    const DbObs& obstacle = recordOf<DbObs>(entry);
    if (!hasFill(obstacle)) continue;
    const bool staysOnBoard = obstacle.owner == 0 && !(entry.flags & (kAltCreated | kAltDeleted));
    // With |= the call is made for each obstacle; a short-circuiting || would stop freeing after
    // the first success.
    dropped |= (staysOnBoard ? GeoFillFreeIfChanged(&obstacle) : GeoFillFree(obstacle.uid)) != 0;
  }
  return dropped;
}

int AltInvalidatePours(int withSubnets) {
  const auto isStored = [](const AltView& entry) {
    return !(entry.flags & (kAltCreated | kAltDeleted)) && KindIdValid(entry.kind, entry.id);
  };
  bool dropped = false;
  for (const AltView& entry : editEntries(kKindObstacle)) {
    const DbObs& obstacle = recordOf<DbObs>(entry);
    if (isStored(entry) && hasFill(obstacle)) dropped |= GeoFillFree(obstacle.uid) != 0;
  }
  for (const AltView& entry : editEntries(kKindComponent))
    if (isStored(entry) && ownsFill(entry.id)) dropped |= GeoFillsFreeComp(entry.id);
  if (withSubnets && prefs.connectThruPours) {
    changeSelected<DbConn>(kKindConnection, [](DbConn& connection, const AltView&) {
      // A connection with an open end is passed over, as it lacks a component there.
      if (KindIdValid(kKindComponent, connection.fromComp) &&
          KindIdValid(kKindComponent, connection.toComp))
        GeoConnSubnets(&connection);
    });
  }
  return dropped;
}

void pourMarkersRefresh(int mode) {
  const DbObs* const pour = newestPour();
  if (!pour) return;
  const int uid = pour->uid;
  // Compares with what is stored, so it has to be asked before the commit.
  const bool hasChanged = mode == 1 && GeoObsChanged(pour);
  // Downwards, so that whatever a deletion does to the ids above it, those have been visited.
  for (int id = boardHeader().errorCount; id >= 1; --id) {
    DbError marker;
    DbErrorGet(id, &marker);
    if (marker.type != kErrPadNotPoured) continue;
    if (mode != 1) {
      DrawError(&marker, kDrawNormal);
    } else if (hasChanged && marker.object2 == uid) {
      DrawError(&marker, kDrawErase);
      DbErrorDelete(id);
    }
  }
}
