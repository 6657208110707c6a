#include "editor/edits/component_edits.h"

#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/extents.h"
#include "zibdb/latest.h"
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
  const int first = KindIdValid(kKindComponent, id) ? ObsCompFirst(id) : 0;
  for (int obstacle = first; obstacle != 0; obstacle = ObsNext(obstacle)) {
    AltGet(kKindObstacle, obstacle, placed.get());
    ObsRotate(placed.get(), component->x, component->y, component->rotation);
    extend(box, *placed);
  }
  if (box.xMin > box.xMax) box.add({component->x, component->y});
  box.storeIn(*component);
}
