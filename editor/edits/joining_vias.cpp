// A via is needless where its track goes on on the same layer, unless other copper hangs on it: a
// fan-out leaves vias that lead from surface pads to a pour.
#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/running_sweep.h"

namespace {

/// The layer of the track at that corner.
int layerAt(const DbConn& connection, int corner) {
  const int after = corner < lastCorner(connection) ? connection.corner[corner].layer : 0;
  return after != 0 || corner == 0 ? after : connection.corner[corner - 1].layer;
}

/// Whether that connection has a track on another layer which meets the via, and none of its own.
bool needsVia(const DbConn& other, const DbCrn& via, int layer) {
  bool meets = false;
  for (int i = 0; i < other.cornerCount; ++i) {
    if (placeOf(other.corner[i]) != placeOf(via)) continue;
    if (other.corner[i].via) return false;
    const int beside = layerAt(other, i);
    meets |= beside != 0 && beside != layer && hasShapeOn(via.via, beside);
  }
  return meets;
}

/// A pour, an area or a line of the net.
bool liesInDrawnCopper(const DbCrn& via, int net, int layer) {
  const Figure centre = Figure::disc(placeOf(via));
  const auto holdsIt = [&](const Placed& placed) {
    const ObstacleShape& shape = obstacleShape(placed.id, placed.component);
    const bool isInside = !isAmong(kCopperLines, shape.kind) && shape.holds(placeOf(via));
    for (int other = 1; other <= boardHeader().layerCount; ++other) {
      if (other == layer || !hasShapeOn(via.via, other) || !shape.isOn(other)) continue;
      const auto touches = [&](const auto& edge) { return gap(edge.figure, centre) == 0; };
      if (isInside || std::ranges::any_of(shape.edgesOn(other), touches)) return true;
    }
    return false;
  };
  const auto mayJoin = [](const DbObs& obstacle) {
    return isAmong(kDrawnCopper | kindSet(kObsCopperPour), obstacle.kind) && obstacle.net != 0;
  };
  return std::ranges::any_of(placedObstacles(mayJoin), [&](const Placed& placed) {
    return netOfObstacle(*ObsGetPtr(placed.id), placed.component) == net && holdsIt(placed);
  });
}

/// Whether copper of the net lies under the via on a layer that its track does not have.
bool joinsOtherCopper(const DbConn& connection, int corner) {
  const DbCrn& via = connection.corner[corner];
  const int layer = layerAt(connection, corner), net = connection.net;
  if (!via.via || layer == 0 || net <= 0) return false;
  return GeoPadPlaneMask(via.x, via.y, via.via, net, ~GeoLevBit(layer)) != 0 ||
         std::ranges::any_of(latestConnectionsOfNet(net),
                             [&](int id) { return needsVia(latestConn(id), via, layer); }) ||
         liesInDrawnCopper(via, net, layer);
}

}  // namespace

bool hasJoiningVia(const DbConn& connection, int first, int last) {
  if (isSweepRunning()) return false;  // it gives the pours back what it has cut off
  for (int i = first; i <= last; ++i)
    if (joinsOtherCopper(connection, i)) return true;
  return false;
}

bool keepsVia(const DbConn& connection, int corner) {
  const DbCrn& via = connection.corner[corner];
  return (via.flags & kCornerLocked) || hasTestPoint(via) ||
         hasJoiningVia(connection, corner, corner);
}
