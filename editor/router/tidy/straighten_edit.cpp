// Straightens the connections of the open edit, three times over: one that has moved may have made
// room for another.
#include "editor/router/room.h"
#include "editor/router/router.h"
#include "editor/router/tidy/route_ends.h"
#include "editor/router/tidy/straightener.h"
#include "editor/router/tidy/tidy.h"

namespace {

// The ends are settled before the straightener is built on the route, so its exit scores are
// measured on the adjusted ends.
void shorten(int index, DbConn& route, bool backwards) {
  dropEndVias(index, route);
  adjustPadExits(index, route);
  Straightener straightener(index, route);
  // Each pass searches from the front, so a reversed route is worked on from its other end. The
  // second reversal restores the direction; without it the route would be stored back to front.
  if (backwards) straightener.reverse();
  straightener.StraightenConn();
  if (backwards) straightener.reverse();
}

void polish(int index, DbConn& route) {
  Straightener straightener(index, route);
  straightener.removeAcuteCorners();
  straightener.chamferConn();
}

// Improves a copy and replaces the stored connection only when the two differ.
template <class Improve>
void improveEach(const std::vector<AltView>& entries, Improve improve) {
  DbConn route;
  for (const AltView& entry : entries) {
    const auto* const stored = static_cast<const DbConn*>(AltLoadPtr(entry.index)->record);
    ConnCpy(&route, stored);
    improve(entry.obj, route);
    if (!ConnCmp(&route, stored)) replaceConnection(entry.obj, &route);
  }
}

}  // namespace

int StraightenAlt() {
  OutStr("StraightenAlt: starting");
  const std::vector<AltView> entries = mappedConnectionsOfEdit();
  improveEach(entries, [](int index, DbConn& route) { shorten(index, route, false); });
  improveEach({entries.rbegin(), entries.rend()},
              [](int index, DbConn& route) { shorten(index, route, true); });
  improveEach(entries, polish);
  OutStr("StraightenAlt: done");
  return 1;
}

void straightenConnCopy(int objIndex, DbConn* connection) {
  if (!UrObjValid || !UrState.mapValid) return;
  // A negative index is looked up as entry 0, so UrObj is not called with it.
  const bool isListed =
      objIndex <= UrObjLast() && UrObj(std::max(objIndex, 0)).kind == kConnectionEntry;
  if (isListed) Straightener(objIndex, *connection).StraightenConn();
}
