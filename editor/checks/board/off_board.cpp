// Copper that is not on the board at all. What lies on the outline or near it is found by the
// spacing check, which knows only neighbours.
#include "editor/checks/board/board_checks.h"
#include "editor/clearances/board_outlines.h"
#include "editor/clearances/markers.h"
#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// One marker at most. Copper that hangs together leaves the board only by crossing its outline,
/// so the place where each stretch of it begins is enough.
void checkConnection(int id, const BoardOutlines& outlines) {
  const DbConn& connection = latestConn(id);
  for (int i = 0; i < lastCorner(connection); i = nextCorner(connection, i)) {
    const DbCrn& corner = connection.corner[i];
    const bool begins = (corner.layer || corner.via) && (i == 0 || !connection.corner[i - 1].layer);
    if (!begins || !outlines.leaveOut(placeOf(corner))) continue;
    addMarker({corner.layer ? kErrTrackSpacing : kErrViaSpacing, placeOf(corner), corner.layer,
               Party::connection(id, i), Party::obstacle(outlines.first())},
              kMarkerOfCheck);
    return;
  }
}

}  // namespace

void checkCopperOffBoard() {
  const BoardOutlines outlines;
  if (!outlines.exist()) return;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) checkConnection(id, outlines);
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& via = latestComp(id);
    if (!(via.freeVia & kFreeViaOrTestPoint) || !outlines.leaveOut({via.x, via.y})) continue;
    addMarker(
        {kErrViaSpacing, {via.x, via.y}, 0, Party::pad(via, 1), Party::obstacle(outlines.first())},
        kMarkerOfCheck);
  }
}
