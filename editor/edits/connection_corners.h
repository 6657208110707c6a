// Rewriting the corners of one connection in place: what the router, the tools and the dialogs
// all do to a copy before they store it.
#pragma once

#include <initializer_list>
#include <span>
#include <utility>

#include "zibdb/corners.h"
#include "zibdb/layer_table.h"

// ------------------------------------------------------------------------------------ corners

/// Puts `corners` in the place of `count` corners from `first` on. False, and nothing changed, when
/// the connection would have too many. They must not lie in the connection itself.
[[nodiscard]] bool replaceCorners(DbConn& connection, int first, int count,
                                  std::span<const DbCrn> corners);
[[nodiscard]] inline bool replaceCorners(DbConn& connection, int first, int count,
                                         std::initializer_list<DbCrn> corners) {
  return replaceCorners(connection, first, count, std::span(corners.begin(), corners.size()));
}

/// Splits the segment from corner `after` at `place`: a new corner without via or flags, with that
/// segment's layer and width. Corner `after` stays as it is. False when there is no room.
[[nodiscard]] bool insertCorner(DbConn& connection, int after, Point place);

/// Unlike ConnCrnDelete it leaves the width of the segment before them alone.
void eraseCorners(DbConn& connection, int first, int count = 1);

/// A corner without via or flags at `place`, whose segment is like that of `model`.
inline DbCrn cornerLike(const DbCrn& model, Point place) {
  return {place.x, place.y, model.width, 0, model.layer, 0, model.subnet, 0};
}

inline int lastCorner(const DbConn& connection) { return connection.cornerCount - 1; }

/// Whether the segment from corner `index` is one half of an arc.
inline bool isArcPiece(const DbConn& connection, int index) {
  return isArc(connection.corner[index]) || isArc(connection.corner[index + 1]);
}

/// An arc, the segment after one, or a segment between two held corners: the router leaves it be.
inline bool isFixedSegment(const DbConn& connection, int index) {
  const DbCrn* const corner = connection.corner + index;
  return (isHeld(corner[0]) && isHeld(corner[1])) || isArcPiece(connection, index) ||
         (index > 0 && isArc(corner[-1]));
}

/// Whether the via at that corner stays also where the route goes on on the same layer: it is
/// locked, a test point, or joins other copper.
bool keepsVia(const DbConn& connection, int corner);

/// Whether a via at corners `first` to `last` joins the track to other copper of its net, as to a
/// pour on another layer. Never while the autorouter runs.
bool hasJoiningVia(const DbConn& connection, int first, int last);

void unrouteConnection(DbConn& connection);  ///< only its two ends stay

/// Exchanges x and y of every corner.
void transposeCorners(DbConn& connection);

// ------------------------------------------------------------------------------------- widths

/// Gives routed segments the widths that their net asks for on their layers. Where it has no such
/// rule: with `useNetWidth` the net's width, else the one they have. Only for connections that
/// carry net rules, and not between two locked corners.
void ConnFixWidth(DbConn* connection, int useNetWidth);

/// The same from the rules by layer alone, for every connection; not from a locked corner on.
void applyLayerWidths(DbConn* connection);

/// The net's width rule for that layer, else `otherwise`.
int widthOnLayer(int net, int layer, int otherwise);

// -------------------------------------------------------------------------------- simplifying

/// Makes one of unrouted segments in a row; how many corners went.
int joinUnroutedSegments(DbConn& connection);

/// Removes corners and vias that say nothing, and small loops; mends the vias at changes of layer.
/// 1 when anything changed.
int connReduce(DbConn* connection);

/// The same, and also the last corner of a straight run that ends at a change of layer or width.
/// A via that the router has moved along its own track leaves a stub there.
bool reduceRoute(DbConn* connection);

/// Makes the vias at corners `from` to `to` fit their layers. 0 when none does, or when an end's
/// pad is not on its segment's layer.
int ViaAssignConn(DbConn* connection, int from, int to);

/// Cuts out the loops where a segment before corner `lastCrn` crosses a later one from `firstCrn`
/// on. 1 when it did; `newCorner` is then the corner at the last crossing.
int ConnUnwind(DbConn* connection, int firstCrn, int lastCrn, int* newCorner);

// ------------------------------------------------------------------------ the routing window

/// Adds a corner wherever a track crosses the edge of the inner window. Returns where corner
/// `index` has gone.
int connSplitAtWindow(DbConn* connection, int index);

/// The same for one segment that leaves the window; 1 when it got a corner.
int splitSegAtWindow(DbConn* connection, int segment);
