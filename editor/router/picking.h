// From a place on the board to the connection and segment that the goal holds.
#pragma once

#include "zibdb/numbers.h"

/// Holds the segment whose copper on `layer` lies there, else the nearest one within a hundredth of
/// the view, turned so that `crn1Index` is its nearer end; nothing when there is none. `onlyNear`
/// leaves out the former, for a click that others may want.
void grabNearestConn(int x, int y, int layer, bool onlyNear = false);  ///< of the display list
/// Of the board; `objIndex` is 0.
void grabNearestConnAll(int x, int y, int layer, bool onlyNear = false);
/// Where an unrouted segment begins on the held track, next to the click, it is held instead.
void preferUnroutedAt(Point click);
/// The one that this would hold, which stays as it is: routing begins without idle corners.
int nearestConnection(Point place, int layer);

/// That turning, with `routeWidth` and `pickFlag`. 0 when the segment is not in the routing area.
int pickEnd(int x, int y);
int adjustWidth(const DbConn* connection);  ///< for routing the held segment

/// Holds the next connection with work left, at its first such segment; nothing when there is none
/// even after a repair of the board.
void findNextUnrouted();

/// Holds the unrouted segment of the held connection that is nearest to the place. 0 when there is
/// none in the map, or when `net` is a net and not its own.
int pickUnroutedSeg(int x, int y, int net);

/// Whether the place lies inside the pad at the connection's start (`end` 0) or end.
int ptInEndPad(int x, int y, int layer, const DbConn* connection, int end);

/// To segment `i`; `penalty` more when that is copper on another layer than `layer`.
int segDistance(const DbConn* connection, int i, Point place, int layer, int penalty);

struct NetSegment {
  int connection = 0;  ///< 0: none was found
  int corner = -1;
  Point place{kNoCoordinate, kNoCoordinate};
};
/// The nearest copper of the held connection (`onlyCurrent`), or of the others of its net.
NetSegment nearestNetSeg(int x, int y, int layer, int onlyCurrent);

struct NetEnd {
  int component = 0;  ///< 0: none was found
  int pin = 0;
  Point place{kNoCoordinate, kNoCoordinate};
};
/// The nearest pad of the connection's net, if it is nearer than the connection's own last corner.
NetEnd nearestNetEnd(int connection, int x, int y);
