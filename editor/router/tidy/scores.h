// How good a route and its ways out of its pads look. Lower is better.
#pragma once

#include "zibdb/numbers.h"

/// Its runs against their layers' directions, and heavy fines for bad jumpers and off-grid vias.
int64_t connStraightScore(const DbConn& route);

/// How far a segment runs against the direction of its layer.
int64_t runAcrossLayer(const DbCrn* corner);

/// At the route's start: 0 for a straight way out that is allowed and leads past no neighbour.
int exitScore(const DbConn& route);
int endExitScore(const DbConn& route);  ///< the same at its end

/// The two directions, more when they tie, in which something of another net is nearest, if near.
int blockedExitDirs(Point at, int layer, int net);

/// Within this of a pad a track is still on its way out.
int nearDistance();
