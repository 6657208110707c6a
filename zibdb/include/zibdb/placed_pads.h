// Where the pads of a placed component lie and how far their copper reaches.
#pragma once

#include "zibdb/extents.h"

/// The place on the board of a point given from the component's origin.
Point placedPoint(const DbComp& component, Point p);

/// The rectangle around a pad shape at `centre`, turned by `angle` beyond the shape's own.
Extents padExtents(Point centre, const DbThruLev& shape, int angle);

/// Whether that rectangle is the shape's own: it stands square on the board or looks the same
/// however it is turned.
bool isExactWhenTurned(const DbThruLev& shape, int angle);

/// The rectangle around the copper of all pads on all layers; empty without copper. The
/// footprint may be null.
Extents copperExtents(const DbComp& component, const DbSym* footprint);
