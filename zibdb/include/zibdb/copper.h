// What a board has of copper, where it lies and how it is measured: pads, vias and tracks,
// obstacles and texts; and the one rule for "too close".
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "zibdb/boxes.h"
#include "zibdb/corners.h"
#include "zibdb/exact_distances.h"
#include "zibdb/latest.h"
#include "zibdb/layer_table.h"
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

// ----------------------------------------------------------------------- obstacles and texts

/// Whether its inside is part of it.
inline bool hasInside(int kind) {
  return kind == kObsCopperArea || kind == kObsViaKeepOut || kind == kObsRouteKeepOut ||
         kind == kObsSolidCopper || kind == kObsTrackKeepOut;
}

struct ObstacleShape {
  struct Edge {
    Figure figure;  ///< with the obstacle's width; arcs stay arcs
    Extents box;
    Point middle;  ///< between its ends
    int corner;
  };

  int kind = 0, layer = 0, width = 0;
  int net = 0;      ///< 0 none
  int tiedPin = 0;  ///< the pin of its component whose net it has, 0 none
  Point start;      ///< its first corner
  Extents box;      ///< with its width
  std::vector<Edge> edges;

  bool isOn(int other) const { return layer == 0 || other == 0 || layer == other; }
  bool holds(Point p) const;  ///< within its outline's centre line

  /// Whether the point is on its wrong side: inside an area, or outside the board's outline.
  bool excludes(Point p) const {
    return kind == kObsBoardOutline ? edges.size() > 0 && !holds(p) : hasInside(kind) && holds(p);
  }
  /// Copper that is tied to a pin is a part of its pad.
  ObjClass objClass() const { return tiedPin ? kPadClass : kTrackClass; }
};

ObstacleShape shapeOf(const DbObs& placed);

/// An obstacle of the board (`component` 0) or of that component, as the open edit has both. Shapes
/// are remembered; this one is good until the board or the edit changes.
const ObstacleShape& obstacleShape(int id, int component);
void forgetObstacleShapes();

/// The same for a text, with what it shows there and the box of that.
DbText placedText(int id, int component);

/// An obstacle or text at one of its places: those of a footprint have one in each component.
struct Placed {
  int id, component;
};
std::vector<Placed> placedObstacles(const std::function<bool(const DbObs&)>& isWanted);
std::vector<Placed> placedTexts(const std::function<bool(int layer)>& isWanted);
