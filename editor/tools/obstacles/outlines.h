// Obstacles in the edit. An entry's `turn` is the component in whose frame the obstacle lies, its
// `key2` the corner that is held.
#pragma once

#include "editor/tools/common/session.h"
#include "zibdb/obstacle_kinds.h"

namespace tools {

int setAnyAngle(int command);  ///< 1

/// The outlines of parts lie on layers of their own, so an area for parts that lies on the current
/// layer would stop none.
inline bool isForWholeBoard(int kind) {
  return isAmong(kindSet(kObsBoardOutline, kObsComponentKeepIn, kObsComponentKeepOut,
                         kObsGroupKeepIn, kObsGroupKeepOut),
                 kind);
}

/// On the global layer it would lie on every film.
inline bool mayHaveNet(int kind) {
  return isAmong(kCopperAreas | kindSet(kObsTrack, kObsCopperPour), kind);
}

/// Else its width is a height or the number of a group.
inline bool hasLineWidth(int kind) {
  return !isAmong(kindSet(kObsComponentKeepIn, kObsComponentKeepOut, kObsPlacementOutline,
                          kObsGroupKeepIn, kObsGroupKeepOut),
                  kind);
}

/// To the segment from corner `index`; beside the centre of an arc, to that arc.
int distanceToPiece(const DbObs& outline, int index, Point p);
void obsReverse(DbObs& outline);
void makeRectangle(DbObs& outline, const Extents& box);

/// Opens an edit with that new obstacle; with `start` its drawing has begun there.
void beginOutline(DbObs& outline, int component, const Point* start);

inline bool isCentre(const DbObs& outline, int index) {
  return isArcCentre(outline.corner, index, outline.cornerCount);
}
inline bool isCircle(const DbObs& outline) { return outline.flags & kObsCircle; }

}  // namespace tools
