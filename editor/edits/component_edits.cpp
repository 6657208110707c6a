/*
 * Keeps the extents of components and the ends of their connections in step with the open edit,
 * reading records through it and putting changed connections back into it.
 */
#include "editor/edits/component_edits.h"

#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/edited_copper.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/edit_level.h"
#include "zibdb/extents.h"
#include "zibdb/pin.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"

void moveComponent(DbComp& component, Point way) {
  const Point origin = moved({component.x, component.y}, way);
  const Point low = moved({component.xMin, component.yMin}, way);
  const Point high = moved({component.xMax, component.yMax}, way);
  component.x = origin.x, component.y = origin.y;
  Extents{low.x, low.y, high.x, high.y}.storeIn(component);
}

void CompExtentsFromAlt(int id, DbComp* component) {
  Extents box;
  if (component->footprint != 0) {
    const ScratchSym footprint;
    AltGet(kKindFootprint, component->footprint, footprint.get());
    box = copperExtents(*component, footprint.get());
  }
  const ScratchObs placed;
  // An id that is not valid has no obstacles of its own to walk through, so only the footprint
  // counts.
  const int first = KindIdValid(kKindComponent, id) ? ObsCompFirst(id) : 0;
  for (int obstacle = first; obstacle != 0; obstacle = ObsNext(obstacle)) {
    AltGet(kKindObstacle, obstacle, placed.get());
    ObsRotate(placed.get(), component->x, component->y, component->rotation);
    extend(box, *placed);
  }
  // With neither copper nor obstacles the box is still inside out; it then shrinks to the origin.
  if (box.xMin > box.xMax) box.add({component->x, component->y});
  box.storeIn(*component);
}

void unrouteMovedParts() {
  const ScratchConn connection;
  for (const int part : changedCopper(kKindComponent)) {
    // A connection between two moved parts comes up twice, which does no harm, as the second round
    // finds it straight already.
    for (int id = ConnCompFirst(part); id != 0; id = ConnCompNext(part, id)) {
      AltGet(kKindConnection, id, connection.get());
      if (connection->cornerCount < 2) continue;
      unrouteConnection(*connection);
      // After unrouting, corner 1 is the former last one. An end without a component stays where
      // it was.
      if (connection->fromComp != 0) moveTo(connection->corner[0], placeOf(fromPin(*connection)));
      if (connection->toComp != 0) moveTo(connection->corner[1], placeOf(toPin(*connection)));
      putInEdit(kKindConnection, id, connection.get(), 0);
    }
  }
}
