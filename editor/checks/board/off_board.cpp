// Copper that is not on the board at all. What lies on the outline or near it is found by the
// spacing check, which knows only neighbours.
#include "editor/checks/board/board_checks.h"
#include "editor/clearances/markers.h"
#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

class Outlines {
 public:
  bool exist() const { return !all_.empty(); }
  Party party() const { return Party::obstacle(all_.front().id); }

  /// A panel has several.
  bool leaveOut(Point place) const {
    return std::ranges::none_of(all_, [&](const Placed& outline) {
      return obstacleShape(outline.id, outline.component).holds(place);
    });
  }

 private:
  const std::vector<Placed> all_ = placedObstacles([](const DbObs& obstacle) {
    return obstacle.kind == kObsBoardOutline && obstacle.cornerCount > 2;
  });
};

/// One marker at most. Copper that hangs together leaves the board only by crossing its outline,
/// so the place where each stretch of it begins is enough.
void checkConnection(int id, const Outlines& outlines) {
  const DbConn& connection = latestConn(id);
  for (int i = 0; i < lastCorner(connection); i = nextCorner(connection, i)) {
    const DbCrn& corner = connection.corner[i];
    const bool begins = (corner.layer || corner.via) && (i == 0 || !connection.corner[i - 1].layer);
    if (!begins || !outlines.leaveOut(placeOf(corner))) continue;
    addMarker({corner.layer ? kErrTrackSpacing : kErrViaSpacing, placeOf(corner), corner.layer,
               Party::connection(id, i), outlines.party()},
              kMarkerOfCheck);
    return;
  }
}

}  // namespace

void checkCopperOffBoard() {
  const Outlines outlines;
  if (!outlines.exist()) return;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) checkConnection(id, outlines);
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& via = latestComp(id);
    if (!(via.freeVia & kFreeViaOrTestPoint) || !outlines.leaveOut({via.x, via.y})) continue;
    addMarker({kErrViaSpacing, {via.x, via.y}, 0, Party::pad(via, 1), outlines.party()},
              kMarkerOfCheck);
  }
}
