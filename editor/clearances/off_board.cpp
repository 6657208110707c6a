// Copper that is not on the board at all. What lies on the outline or near it is found by the
// spacing check, which knows only neighbours.
#include "editor/clearances/board_outlines.h"
#include "editor/clearances/clearances.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// One violation at most. Copper that hangs together leaves the board only by crossing its outline,
/// so the place where each stretch of it begins is enough.
void checkConnection(const Check& check, int id, const BoardOutlines& outlines) {
  const DbConn& connection = latestConn(id);
  for (int i = 0; i + 1 < connection.cornerCount; i = nextCorner(connection, i)) {
    const DbCrn& corner = connection.corner[i];
    const bool begins = (corner.layer || corner.via) && (i == 0 || !connection.corner[i - 1].layer);
    if (!begins || !outlines.leaveOut(placeOf(corner))) continue;
    CheckAddError(check,
                  {corner.layer ? kErrTrackSpacing : kErrViaSpacing, placeOf(corner), corner.layer,
                   Party::connection(id, i), Party::obstacle(outlines.first())});
    return;
  }
}

}  // namespace

void checkCopperOffBoard(const Check& check) {
  const BoardOutlines outlines;
  if (!outlines.exist()) return;
  for (const int id : check.scope.connections()) checkConnection(check, id, outlines);
  for (const UrObjEntry& pad : check.scope.pads()) {
    const DbComp& via = latestComp(pad.id);
    if ((via.freeVia & kFreeViaOrTestPoint) && outlines.leaveOut({via.x, via.y}))
      CheckAddError(check, {kErrViaSpacing,
                            {via.x, via.y},
                            0,
                            Party::pad(via, 1),
                            Party::obstacle(outlines.first())});
  }
}
