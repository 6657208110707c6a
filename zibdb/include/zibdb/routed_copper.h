// Pads, vias and tracks: where their copper lies and how it is measured.
#pragma once

#include <vector>

#include "zibdb/boxes.h"
#include "zibdb/corners.h"
#include "zibdb/exact_distances.h"
#include "zibdb/latest.h"
#include "zibdb/layer_table.h"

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

/// The corners of a connection, or of loose copper, which has them alike.
struct RouteCorners : std::span<const DbCrn> {
  RouteCorners(std::span<const DbCrn> corners) : span(corners) {}
  RouteCorners(const DbConn& connection) : span(cornersOf(connection)) {}
  explicit RouteCorners(const DbObs& loose) : span(loose.corner, size_t(loose.cornerCount)) {}

  int last() const { return int(size()) - 1; }
};

/// Whether an arc begins at that corner; the next one is its centre then.
inline bool startsArc(RouteCorners corners, int i) {
  return i + 2 < int(corners.size()) && isArc(corners[i + 1]);
}

/// Where the segment or arc from that corner ends.
inline int nextCorner(RouteCorners corners, int i) { return i + (startsArc(corners, i) ? 2 : 1); }

/// The arc that begins at the corner. It takes the shorter way round; only half a circle needs to
/// be told which way it goes.
GeoArc connArcGet(RouteCorners corners, int i);

/// The segment or arc that begins at the corner. Half an odd width is rounded down.
Figure trackFigure(RouteCorners corners, int i);
Extents trackBox(RouteCorners corners, int i);
double trackLength(RouteCorners corners, int i);

/// Whether tracks are widened where they meet pads and vias: the board asks for it, and the person
/// has not switched it off.
bool hasTeardrops();

/// The lines that widen the segment from corner `i` at its ends: none on a board without teardrops,
/// else two for each.
std::vector<Figure> teardropsOf(const DbConn& connection, int i);

/// A via, a segment or arc on a routing layer, or a line of its teardrops.
struct CopperPiece {
  Extents box;
  int corner;
  int layer;         ///< 0: the via
  int teardrop = 0;  ///< which line of teardropsOf, from 1; 0: none

  bool isVia() const { return layer == 0; }
  ObjClass objClass() const { return isVia() ? kViaClass : kTrackClass; }
};

/// Makes `pieces` the copper of corners `first` to `last`, vias first. With `near` only what meets
/// that box.
void copperPieces(const DbConn& connection, int first, int last, std::vector<CopperPiece>& pieces,
                  const Extents* near = nullptr);
/// The same without teardrops, which loose copper never has.
void copperPieces(RouteCorners corners, int first, int last, std::vector<CopperPiece>& pieces,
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

/// That of the first connection which ends there, 0 none.
int netOfPad(int component, int pin);
