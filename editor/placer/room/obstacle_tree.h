// May a component stand here, and how good is the spot?
//
// The tree holds every outline and area that has a say in placing, where it lies on the board as
// the open edit has it. Components that are clustered or not placed are not in it. It is made when
// it is first asked and again when the tables have changed; changes within an edit must be told.
#pragma once

#include <vector>

#include "zibdb/extents.h"

struct PlacedObstacle {
  int component;  ///< 0: the board's own
  int obstacle;
};
using PlacedObstacles = std::vector<PlacedObstacle>;

void PlTreeInit();  ///< anew
void PlTreeClose();
int PlTreeExists();

/// Enters a component or an obstacle as `record` has it, or takes it out.
void PlTreeMap(int kind, int id, const void* record, int remove);
/// Follows the open edit; with `undo` goes back to what its innermost level has found.
void PlTreeMapAlt(int undo);
/// Before the innermost level is discarded: goes back for what that level has written.
void PlTreeUnmapLast();

/// What reaches into the box on that layer (0: on any), and all keep-ins.
PlacedObstacles PlTreeGather(const Extents& box, int layer);

/// 0 when the component may stand where `record` says, else an obstacle that forbids it; -1 when
/// it carries a keep-in itself. `conflicts` receives all that forbid it.
int PlTreeTestComp(int component, const DbComp* record, PlacedObstacles* conflicts = nullptr);

/// 0 is best. Overlaps count; with `channels` also neighbours that are too near or out of line.
double PlTreeScoreComp(int component, const DbComp* record, int channels);

/// Marks conflicts: with mode 1 of every component, else of the edit's and of those they run into.
/// The markers get `markerFlags`. Returns how many components are in conflict.
int CheckPlace(int mode, int markerFlags = 0);
/// The same for those of a list, as the board is stored; those they run into only with flags.
void markOverlaps(const std::vector<int>& parts, int markerFlags);
void PlaceErrorsDelete();
