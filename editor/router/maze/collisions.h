// What a planned piece of copper would come too close to in the routing window. The candidates come
// from the object map and are measured exactly.
//
// The piece is the segment from `a` to `b` on `layer`, with `extra` as its half width, and keeps
// the clearances of `objClass`. Every call empties its list first.
#pragma once

#include "editor/clearances/object_list.h"
#include "editor/router/maze/object_map.h"

/// Which way the piece is moving: what lies wholly behind it is no blocker.
enum Towards : int {
  kTowardsAnywhere = 0,
  kTowardsUp = 1,
  kTowardsDown = 2,
  kTowardsLeft = 4,
  kTowardsRight = 8,
};

/// Everything too close, of any net.
void MapSegCollisions(Point a, Point b, int objClass, int layer, int extra, ObjList& list);

/// Only the candidates: near the segment, or with `isRect` near the rectangle of these corners.
void MapCollide(Point a, Point b, int objClass, int layer, int extra, bool isRect, ObjList& list);

/// The candidates near the copper of corners `first` to `last`.
void MapGatherConn(const DbConn* connection, int first, int last, ObjList& list);

/// What is in the way of a piece of the connection at `entry`, its own net apart. 1: all of it may
/// be pushed; the list has it, pads first. 0: the list's only object is fixed, or is the goal.
/// `transposed`: the caller has x and y exchanged, also in `towards`, which is left or right then.
int GatherBlockers(Point a, Point b, int objClass, int layer, int extra, int entry, ObjList& list,
                   bool transposed = false, int towards = kTowardsAnywhere);

/// Whether no object of another net is in its way. The goal's new path may be.
bool isClearOfObjects(Point a, Point b, int objClass, int layer, int extra, int entry);

/// 1 when nothing is in its way.
int GatherIsEmpty(Point a, Point b, int objClass, int layer, int extra, int entry,
                  bool transposed = false);
