// What placing by hand keeps between its steps: which components are picked, where their drag
// began, and how it is drawn. Windows that place share one such state.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "editor/placer/phases.h"
#include "zibdb/drawing.h"
#include "zibdb/numbers.h"

struct PlaceEditState {
  bool exists = false;  ///< from UpInit to UpClose
  Selection selection;
  int pickCount = 0;  ///< components in the edit, with the members of their clusters

  Point dragOrigin;  ///< where the pointer was when the ratsnest was selected
  Point dragLast;    ///< where the picked components have followed it to
  PairList dragPairs{};

  /// Where the pointer was at the click that picked a part or cluster, until that has left its
  /// place.
  std::optional<Point> pickedAt;

  /// How far they have followed the pointer, and before that each with its first step, by id.
  Point followed;
  std::map<int, Point> firstSteps;
  bool wentBack = false;  ///< since they were taken up
  /// How far what is new has been carried since it was made, or the pointer has left the drawing.
  Point carried;

  /// The window's tool flags before a free via was picked, to which the tool returns.
  std::optional<int> ownFlags;

  bool linesDrawn = false;     ///< `dragPairs` are on the screen
  bool ratsnestShown = false;  ///< that of the whole board
  bool allPairs = true;        ///< a drag shows whole nets, not only what leaves the selection
};
inline PlaceEditState placeEdit;

int UpInit();    ///< 1 when the state exists or could be built
void UpClose();  ///< also does the repairs that edits have left for later
/// Selects the components of the open edit and the members of their clusters, and counts them.
void UpSelectionBuild();
/// After the picked components have changed: selection and pairs anew, the marked nets reconnected.
void refreshPairs();
