// Routes that need no maze: from a surface-mount pad to a via beside it, and along the pin rows of
// memory arrays.
#pragma once

#include "zibdb/records.h"

/// Gives `connection`, a copy of connection `id` that starts at the pad, a short track and a via,
/// by the header's fan-out settings. Needs the quadtree. 1 when it did, else it stays as it was.
int FanoutFindPath(int id, DbConn* connection);

/// 1 when the connection runs along a grid line with at most one pad in its way; with `jog`, with
/// exactly one, which belongs to a component at its ends.
int MemClassify(int jog, const DbConn* connection);

/// After MemClassify: the path of the goal's connection, straight or around that pad; `jog` picks
/// the side. 0 when the pad stands at an odd angle.
int memArrayPath(int jog, DbConn* connection);
