// The object map: for each square of the routing grid and each routing layer, all entries of the
// display list whose copper may touch it.
#pragma once

#include <vector>

#include "editor/router/cells.h"
#include "zibdb/geometry.h"

/// Places in the display list, each once.
using ObjList = std::vector<int16_t>;

/// Stands for the edge of the map, and for whatever lies beyond.
constexpr int kMapEdgeIndex = 1;

// Gathers add what may lie within `margin` of the shape and is not in the list yet: the map's edge
// first, then row by row from below. Layer 0 is every routing layer; other layers have nothing.
void ObjMapGatherSeg(Point a, Point b, int layer, int margin, ObjList& list);
void ObjMapGatherBox(Point corner, Point opposite, int layer, int margin, ObjList& list);
void ObjMapGatherArc(const GeoArc& arc, int layer, int margin, ObjList& list);

/// Makes the list what the square under `p` holds.
void ObjMapGetBlock(Point p, int layer, ObjList& list);

enum MarkMode : int { kMarkFixed = 0, kMarkRippable = 1, kMarkErase = 2 };

// The same shapes into the object map and the maze, or out of them. mapping.h has whole objects.
void ObjMapMarkSeg(int entry, Point a, Point b, int layer, int halfWidth, MarkMode mode);
void ObjMapMarkBox(int entry, Point corner, Point opposite, int layer, int margin, MarkMode mode);
void ObjMapMarkArc(int entry, const GeoArc& arc, int layer, int halfWidth, MarkMode mode);
