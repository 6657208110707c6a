// Where the pads of placed components lie, and whether that is on the board.
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"
#include "zibdb/placed_pads.h"

namespace {

/// The sum of two angles as a pad rectangle holds it.
int16_t padAngle(int rotation, int shapeAngle) {
  // The sum is made non-negative and loses a turn only when it would not fit into 16 bits, so it
  // may still be more than one full turn.
  int angle = rotation + shapeAngle;
  while (angle < 0) angle += kFullTurn;
  return int16_t(angle > INT16_MAX ? angle - kFullTurn : angle);
}

// The edges count as inside.
bool contains(const DbComp& component, int x, int y) {
  return x >= component.xMin && x <= component.xMax && y >= component.yMin && y <= component.yMax;
}

bool hasShape(int padstack, int layer) {
  DbThruLev shape;
  ThruGetLev(padstack, layer, &shape);
  return shape.shape != kShapeNone;
}

bool isWithin(const DbObs& outline, const DbComp& component) {
  return IntPointPoly(component.xMin, component.yMin, &outline) != 0 &&
         IntPointPoly(component.xMin, component.yMax, &outline) != 0 &&
         IntPointPoly(component.xMax, component.yMin, &outline) != 0 &&
         IntPointPoly(component.xMax, component.yMax, &outline) != 0;
}

}  // namespace

void CompPadLoc(int component, int pin, int layer, DbSymPad* pad, PadRect* rect) {
  const int count = requireDb(5230205, 127).header.componentCount;
  // A component that exists only in the open edit has an id above the count, so the edit is asked
  // before the id is refused.
  const bool isKnown = component <= count || AltGetObj(kKindComponent, component) != 0;
  if (component < 1 || !isKnown) ComErrInt(5230054, component);
  const auto* placed = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  SymGetPadFromAlt(placed, pin, pad);

  DbThruLev shape;
  ThruGetLev(pad->padstack, layer, &shape);
  padExtents({pad->x, pad->y}, shape, placed->rotation).storeIn(*rect);
  rect->shape = shape.shape;
  rect->flags = shape.flags;
  const int angle = padAngle(placed->rotation, shape.angle);
  // An angle of 0 says that the extents already describe the turned pad exactly. Otherwise the
  // angle is kept, made up of the component's rotation and the shape's own.
  rect->angle = isExactWhenTurned(shape, angle) ? int16_t{0} : int16_t(angle);
}

// Turns the four corners of the shape's rectangle and returns the box around them, whatever the
// shape is. The distances to the left and bottom are positive and are negated here. With 20 to the
// left and right and 10 to the top and bottom, a quarter turn gives a box 20 wide and 40 high.
void PadShapeRotatedExtent(int x, int y, const DbThruLev* shape, int angle, int* xMin, int* yMin,
                           int* xMax, int* yMax) {
  if (shape->shape == kShapeNone) ComErrInt(5230097, 0);
  if (shape->shape > kShapeAnnulus) ComErrInt(5230098, shape->shape);
  const double c = DbCos(angle), s = DbSin(angle);
  Extents box;
  for (const double dx : {-double(shape->left), double(shape->right)}) {
    for (const double dy : {-double(shape->bottom), double(shape->top)}) {
      box.add({clamped(int64_t{x} + truncated(dx * c - dy * s)),
               clamped(int64_t{y} + truncated(dx * s + dy * c))});
    }
  }
  *xMin = box.xMin, *yMin = box.yMin, *xMax = box.xMax, *yMax = box.yMax;
}

void CompPadRot(int x, int y, const DbThruLev* shape, int angle, int* xMin, int* yMin, int* xMax,
                int* yMax) {
  PadShapeRotatedExtent(x, y, shape, angle, xMin, yMin, xMax, yMax);
}

// The search starts after the component passed in, so 0 starts at the beginning and passing the
// last hit finds the next component. Further pads of that same component are not reported. When
// nothing is found, both outputs keep their values.
int CompPadAtPoint(int x, int y, int layer, int* component, int* pin) {
  const dbView& header = requireDb(5230201, 61).header;
  if (*component < 0 || *component > header.componentCount) ComErrInt(5230040, *component);
  if (layer < 0 || layer > header.layerCount) ComErrInt(5230042, layer);
  for (int id = *component + 1; id <= header.componentCount; ++id) {
    const DbComp& placed = *CompGetPtr(id);
    // The extents rule out most components without reading their pads, so they have to be up to
    // date for a pad to be found.
    if (placed.footprint == 0 || !contains(placed, x, y)) continue;
    const int pads = SymPads(placed.footprint);
    for (int i = 1; i <= pads; ++i) {
      DbSymPad pad;
      SymGetPad(&placed, i, &pad);
      // The point must be exactly the pad's position, not just somewhere on its copper. Layer 0
      // accepts a pad on any layer.
      if (pad.x != x || pad.y != y || (layer != 0 && !hasShape(pad.padstack, layer))) continue;
      *component = id;
      *pin = i;
      return 1;
    }
  }
  return 0;
}

// Also writes to the component: its rotation is reduced to less than a turn and its extents are
// worked out anew. Pass a copy if the original is to stay as it is.
int CompIsOffBoard(DbComp* component) {
  const int footprints = requireDb(5230234, 721).header.footprintCount;
  const int footprint = component->footprint;
  if ((footprint < 0 || footprint > footprints) && AltGetObj(kKindFootprint, footprint) == 0) {
    ComErrInt(5230028, footprint);
  }
  component->rotation = int16_t(component->rotation % kFullTurn);
  Extents extents = copperExtents(*component, latestFootprint(footprint));
  // Extents to which nothing was added have their minimum above their maximum. A component without
  // copper is then judged by its origin alone.
  if (extents.xMin > extents.xMax) extents.add({component->x, component->y});
  extents.storeIn(*component);

  bool hasOutline = false;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (obstacle.kind != kObsBoardOutline) continue;
    if (isWithin(obstacle, *component)) return 0;
    hasOutline = true;
  }
  // Lying within one board outline is enough. A board that has no outline has no outside, so the
  // answer is then 0.
  return hasOutline;
}
