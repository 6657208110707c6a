// Pads, vias and tracks as the checks measure them, and the one rule for "too close".
#pragma once

#include <algorithm>

#include "editor/base/boxes.h"
#include "editor/base/latest.h"
#include "editor/router/index/layer_table.h"
#include "zibdb/corners.h"
#include "zibdb/exact_distances.h"
#include "zibdb/overlay.h"

// ---------------------------------------------------------------------------------- measuring

/// From edge to edge; negative where the two overlap.
inline double signedGap(Figure a, Figure b) {
  const double rims = a.radius + b.radius;
  a.radius = b.radius = 0;
  return gap(a, b) - rims;
}

/// Distances count in whole units. What touches is too close even where no room is asked for.
inline bool isTooClose(double gap, int spacing) { return gap < std::max(spacing, 1) - 0.5; }

inline Point midpointOf(Point a, Point b) { return {middle(a.x, b.x), middle(a.y, b.y)}; }

// --------------------------------------------------------------------------------------- vias

/// A via is a disc or a square, whatever its padstack says.
struct ViaShape {
  int radius = 0;  ///< half a square's side; 0: no pad on that layer
  bool square = false;
  int angle = 0;

  explicit operator bool() const { return radius > 0; }
  int reach() const { return square && angle % kQuarterTurn ? radius + radius / 2 : radius; }
  Figure figure(Point at) const;
};
ViaShape viaShape(int padstack, int layer);
int viaReach(int padstack);  ///< the largest on any routing layer

// ------------------------------------------------------------------------------------- tracks

/// Whether an arc begins at that corner; the next one is its centre then.
inline bool startsArc(const DbConn& connection, int corner) {
  return corner + 2 < connection.cornerCount && (connection.corner[corner + 1].flags & kCornerArc);
}

/// Where the segment or arc from that corner ends.
inline int nextCorner(const DbConn& connection, int corner) {
  return corner + (startsArc(connection, corner) ? 2 : 1);
}

/// The arc that begins at the corner. It takes the shorter way round.
GeoArc connArcGet(const DbConn& connection, int corner);

/// The segment or arc that begins at the corner. Half an odd width is rounded down.
Figure trackFigure(const DbConn& connection, int corner);
Extents trackBox(const DbConn& connection, int corner);
double trackLength(const DbConn& connection, int corner);

/// A via, or a segment or arc on a routing layer.
struct CopperPiece {
  Extents box;
  int corner;
  int layer;  ///< 0: the via

  bool isVia() const { return layer == 0; }
  ObjClass objClass() const { return isVia() ? kViaClass : kTrackClass; }
};

/// Makes `pieces` the copper of corners `first` to `last`, vias first. With `near` only what meets
/// that box.
void copperPieces(const DbConn& connection, int first, int last, std::vector<CopperPiece>& pieces,
                  const Extents* near = nullptr);
Extents copperBox(const DbConn& connection);  ///< empty without copper

/// The piece where it has copper on the layer.
std::optional<Figure> pieceFigure(const DbConn& connection, const CopperPiece& piece, int layer);

// --------------------------------------------------------------------------------------- pads

/// One pad of a component where that stands.
struct PlacedPad {
  Point at;
  int padstack = 0;  ///< 0: the component has no such pad
  int flags = 0;     ///< PadFlag
  int rotation = 0;
  bool isFreeVia = false;

  PlacedPad(const DbComp& component, int pin);
  explicit operator bool() const { return padstack != 0; }

  ObjClass objClass() const { return isFreeVia ? kViaClass : kPadClass; }
  DbThruLev shape(int layer) const;
  std::optional<Figure> figure(int layer) const;  ///< nothing where it has no copper
};
