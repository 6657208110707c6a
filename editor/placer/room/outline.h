// The outlines and areas that rule placing, where they lie on the board, and the rules between
// them.
#pragma once

#include <vector>

#include "editor/placer/room/boxes.h"
#include "zibdb/latest.h"
#include "zibdb/overlay.h"

/// A closed shape with straight edges; arcs have become chords.
struct ClosedShape {
  Extents box;
  std::vector<Point> corners;  ///< the last one is the first again
  bool isBox = false;          ///< it fills its box

  bool holds(Point p) const;  ///< its edge counts
  bool holds(const ClosedShape& inner) const;
  bool meets(const ClosedShape& other) const;
  bool holds(const Extents& inner) const;
  bool meets(const Extents& other) const;
};

/// What lies inside; that of a box around it is `areaOf`.
double surfaceOf(const ClosedShape& shape);

struct PlOutline : ClosedShape {
  int component = 0;  ///< 0: the board's own
  int obstacle = 0;
  int kind = 0;   ///< ObstacleKind
  int layer = 0;  ///< 0: all
  int value = 0;  ///< a component's height, an area's height limit or its group
  int insertOrder = 0;

  bool isKeepIn() const {
    return kind == kObsBoardOutline || kind == kObsComponentKeepIn || kind == kObsGroupKeepIn;
  }
  bool isOn(int other) const { return layer == 0 || other == 0 || layer == other; }
};

/// Whether it takes up room of its own.
inline bool isPresent(const DbComp& component) {
  return component.cluster == 0 && !(component.flags & kCompNotPlaced);
}

/// Whether automatic placement must leave it where it is. Free vias stand on their copper.
inline bool isPinnedDown(const DbComp& component) {
  return component.flags & (kCompNotSelectable | kCompLocked | kCompFixed) ||
         component.freeVia & kFreeViaOrTestPoint;
}

/// Moves its origin there, and its extents with it.
void putOrigin(DbComp& component, Point origin);

/// The placement grid in base units; the routing grid where there is none.
Point placementStep();

bool rulesPlacing(int obstacleKind);

/// `record` is the obstacle of the board, or of the component that stands at `place`.
PlOutline outlineOf(int obstacle, const DbObs& record, int component, const DbComp& place);

/// Its own and its footprint's that rule placing, as the open edit has them.
std::vector<PlOutline> outlinesOf(int component, const DbComp& place);
/// The board's own of the kinds that are wanted, by id. An opening in the board counts as a
/// keep-out for all components.
std::vector<PlOutline> boardOutlines(bool (*wanted)(int kind) = rulesPlacing);

/// Whether an area has a say about a component of this height and group.
bool areaApplies(int kind, int value, int height, int group);

/// Whether `other` lets `mine`, of a component of that group, lie where it does.
bool testObsObs(const PlOutline& mine, int group, const PlOutline& other);
/// Grows with the area of `mine`'s box that is where it should not be.
double PlTreeScoreObsObs(const PlOutline& mine, int group, const PlOutline& other);

/// From the tree: what reaches into the box on that layer, and all keep-ins. They stay valid until
/// the tree is changed.
std::vector<const PlOutline*> outlinesNear(const Extents& box, int layer);
/// Those of other components within two steps of the placement grid around its own; none without.
std::vector<const PlOutline*> placementOutlinesAround(int component, const DbComp& place);
