// The copper of a net that has lost its pins stays on the board as obstacles.
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/geometry/connectivity/net_trace.h"
#include "zibdb/geometry/shapes/quad_tree.h"
#include "zibdb/scratch.h"

namespace {

/// An arc without a direction is at most a quarter of a circle.
int16_t directionOf(const CopperTrack& arc) {
  if (arc.arc & kCornerArcCentre) return arc.arc;
  constexpr int kAbove = 1 | 2;
  // Both ends of such an arc share a quadrant, which tells on which side of the centre it runs.
  const int quadrants = quadrantsOf(arc.a.x, arc.a.y, arc.centre.x, arc.centre.y) &
                        quadrantsOf(arc.b.x, arc.b.y, arc.centre.x, arc.centre.y);
  const bool goesLeft = arc.b.x < arc.a.x;
  // Above the centre, going left is counterclockwise; below it, going right is. From (0, 10) to
  // (10, 0) around (0, 0) the arc goes right above the centre, so it is clockwise.
  const bool isTurnedLeft = goesLeft == ((quadrants & kAbove) != 0);
  return int16_t(arc.arc | (isTurnedLeft ? kCornerCounterClockwise : kCornerClockwise));
}

// Must come before addCorner, which copies width and layer from the obstacle and counts on from
// its corner count.
void begin(DbObs* obstacle, int layer, int width) {
  DbDefault(kKindObstacle, obstacle, 0);
  obstacle->name = -1;
  obstacle->kind = kObsTrack;
  obstacle->flags = kObsLooseTrack;
  obstacle->layer = uint8_t(layer);
  obstacle->width = width;
  obstacle->cornerCount = 0;
}

void addCorner(DbObs* obstacle, Point at, int flags = 0, int via = 0) {
  DbCrn& corner = obstacle->corner[obstacle->cornerCount++];
  corner = {};
  moveTo(corner, at);
  corner.width = obstacle->width;
  corner.layer = obstacle->layer;
  corner.flags = int16_t(flags);
  corner.via = uint8_t(via);
}

}  // namespace

// One scratch obstacle serves for all calls, so `visit` must take what it needs before it returns.
void visitObstacles(const NetCopper& copper, const std::function<void(DbObs* obstacle)>& visit) {
  const ScratchObs obstacle;
  for (const CopperTrack& track : copper.tracks) {
    begin(obstacle.get(), track.layer, track.width);
    addCorner(obstacle.get(), track.a);
    if (track.arc != 0) {
      obstacle->flags |= kObsArcs;
      // The centre stands between the two ends and carries the direction.
      addCorner(obstacle.get(), track.centre, directionOf(track));
    }
    addCorner(obstacle.get(), track.b);
    visit(obstacle.get());
  }
  for (const CopperVia& via : copper.vias) {
    int halfSize;
    ThruRoutingExtent(via.padstack, &halfSize);
    begin(obstacle.get(), lowestLayer(via.layers), halfSize);
    // A via is a single corner whose width is its half size.
    addCorner(obstacle.get(), via.at, 0, via.padstack);
    visit(obstacle.get());
  }
}
