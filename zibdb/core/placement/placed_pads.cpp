/*
 * Works out where the pads of a placed component lie on the board and how far their copper
 * reaches. A footprint holds pads relative to its own origin; placedPoint turns them by the
 * component's rotation and then shifts them to its position. The SymGet functions find the
 * footprint, in the tables or in the open edit, and hand out copies moved this way. Pads are
 * numbered from 1.
 */
#include "zibdb/placed_pads.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"

namespace {

/// The component's footprint, which must exist; null when it was never stored.
const DbSym* footprintOf(const DbComp& component, int error) {
  const auto& footprints = requireDb(5226501, error).footprints->records;
  if (!footprints.has(component.footprint)) ComErrInt(error, component.footprint);
  return footprints.at(component.footprint);
}

// Overwrites the pad's footprint position with its board position, so a second call on the same
// pad would move it again.
void placePad(const DbComp& component, DbSymPad& pad) {
  const Point place = placedPoint(component, {pad.x, pad.y});
  pad.x = place.x;
  pad.y = place.y;
}

// A footprint that was not stored and a pad number outside 1 to padCount end in the same error.
void copyPad(const DbComp& component, const DbSym* footprint, int pad, DbSymPad* out, int error) {
  if (!footprint || pad < 1 || pad > footprint->padCount) ComErrInt(error, pad);
  *out = footprint->pad[pad];
  placePad(component, *out);
}

}  // namespace

// The first four shapes count as exact at any angle, the others only at whole quarter turns.
bool isExactWhenTurned(const DbThruLev& shape, int angle) {
  switch (shape.shape) {
    case kShapeNone:
    case kShapeRound:
    case kShapeThermal:
    case kShapeAnnulus:
      return true;
    default:
      return angle % kQuarterTurn == 0;
  }
}

Point placedPoint(const DbComp& component, Point p) {
  const Point offset = turned(p, component.rotation);
  return {component.x + offset.x, component.y + offset.y};
}

Extents padExtents(Point centre, const DbThruLev& shape, int angle) {
  angle += shape.angle;
  Extents extents;
  if (!isExactWhenTurned(shape, angle)) {
    PadShapeRotatedExtent(centre.x, centre.y, &shape, angle, &extents.xMin, &extents.yMin,
                          &extents.xMax, &extents.yMax);
    return extents;
  }
  // The sides are listed counterclockwise, so a quarter turn moves each reach on by one place, and
  // & 3 wraps negative indices too. Reaches of 10, 20, 30, 40 after one quarter turn give 40 to
  // the left, 10 down, 20 to the right and 30 up.
  const int reach[4] = {shape.left, shape.bottom, shape.right, shape.top};
  const int turns = angle / kQuarterTurn;
  extents.xMin = centre.x - reach[-turns & 3];
  extents.yMin = centre.y - reach[(1 - turns) & 3];
  extents.xMax = centre.x + reach[(2 - turns) & 3];
  extents.yMax = centre.y + reach[(3 - turns) & 3];
  return extents;
}

// Without a footprint, or when no pad has a shape on any layer, the extents come back as a new
// Extents starts out.
Extents copperExtents(const DbComp& component, const DbSym* footprint) {
  Extents all;
  const int layers = activeDb->header.layerCount;
  for (int i = 1; footprint && i <= footprint->padCount; ++i) {
    const DbSymPad& pad = footprint->pad[i];
    const Point centre = placedPoint(component, {pad.x, pad.y});
    for (int layer = 1; layer <= layers; ++layer) {
      DbThruLev shape;
      ThruGetLev(pad.padstack, layer, &shape);
      if (shape.shape == kShapeNone) continue;
      const Extents own = padExtents(centre, shape, component.rotation);
      all.add({own.xMin, own.yMin});
      all.add({own.xMax, own.yMax});
    }
  }
  return all;
}

void SymGetPad(const DbComp* component, int pad, DbSymPad* out) {
  copyPad(*component, footprintOf(*component, 5226070), pad, out, 5226074);
}

void SymGetPadIdx(int component, int pad, DbSymPad* out) {
  const auto& components = requireDb(5226501, 5226071).components->records;
  const DbComp* record = components.at(component);
  if (!components.has(component) || !record) ComErrInt(5226071, component);
  copyPad(*record, footprintOf(*record, 5226071), pad, out, 5226074);
}

void SymGetPadFromAlt(const DbComp* component, int pad, DbSymPad* out) {
  // A footprint changed in the open edit takes precedence over the one in the tables.
  const bool inEdit = AltGetObj(kKindFootprint, component->footprint) != 0;
  const DbSym* footprint =
      inEdit ? latestFootprint(component->footprint) : footprintOf(*component, 5226571);
  copyPad(*component, footprint, pad, out, 5226574);
}

// Returns one more than the number of pads: 9 for 8 pads, and 1 for a footprint that was not
// stored. It fills the pads only and leaves padCount in `out` as it was.
int SymGetAllPads(const DbComp* component, DbSym* out) {
  const DbSym* footprint = footprintOf(*component, 5226171);
  const int pads = footprint ? footprint->padCount : 0;
  for (int i = 1; i <= pads; ++i) {
    out->pad[i] = footprint->pad[i];
    placePad(*component, out->pad[i]);
  }
  return pads + 1;
}

// The pads must still be in footprint coordinates, and padCount must be set.
void SymTranslateAllPads(const DbComp* component, DbSym* pads) {
  for (int i = 1; i <= pads->padCount; ++i) placePad(*component, pads->pad[i]);
}
