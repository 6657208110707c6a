// Where a search may begin and end, and how each such place is joined to its pad.
#pragma once

#include <vector>

#include "editor/router/maze/maze.h"

/// The two ends of a search, as their waves mark cells.
enum Side : uint8_t { kTargetSide = 0, kSourceSide = kCellSourceSide };

/// One for each seed.
struct Exit {
  enum Kind : uint8_t {
    kPadCentre,
    kPadStub,  ///< straight out of a pad that is off the grid or turned, then across to the cell
    kWindowCrossing,  ///< of the track to an end outside the window
    kWindowEdge,      ///< facing such an end that has no track yet
    kRoutedCorner,
  };

  Kind kind;
  Side side;
  int component, pin;  ///< where the way leads
  /// Along this connection, from that corner on: to its end, or from minus that corner to its
  /// start.
  int connection = 0, corner = 0;
  Cell cell = {};
  int layer = 0;
  Point bend = {};  ///< of a stub
};

/// The directions in which a search may leave a pad. The goal's own two pads are also open on a
/// long side where they have no neighbour, as the last pin of a row is.
int waysOutOf(int component, int pin, int layer);

/// Whether the goal may end at other pads and tracks instead, that are joined to its own pad.
bool hasSharedEnd(const DbConn& goal, bool atStart);

/// seedExits; `forced`: also where the way out of a pad lies under another net's track.
int seedEnds(bool forced);
bool hasCoveredExits();  ///< the last seeding has left such a way out

/// Those of the last seedExits, in the order of their making.
const std::vector<Exit>& exitRecords();
