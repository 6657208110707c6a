// What all parts of the router share: how it is set up (UrState), and the connection that it is
// working on (MzGoal). docs/router.md tells how they play together.
#pragma once

#include <type_traits>

#include "editor/edits/held_span.h"
#include "zibdb/extents.h"

/// A place in the maze: half a routing grid from its neighbours, counted from the map's corner.
struct Cell {
  int x = 0, y = 0;
  friend bool operator==(const Cell&, const Cell&) = default;
};

/// What a pass of a strategy does (DbSf::passFlags).
enum PassFlag : int {
  kPassHeuristic = 0x0001,  ///< memory-array patterns in place of the maze
  kPassMaze = 0x0002,
  kPassNearest = 0x0004,       ///< set while running: what fails keeps its best partial route
  kPassBeyondWindow = 0x0010,  ///< also connections that leave the window
  kPassCleanUp = 0x0040,
  kPassCheckAndRip = 0x0080,
  kPassCheckAll = 0x0100,
  kPassReduceVias = 0x0200,  ///< routed connections with a via are routed again
  kPassFast = 0x0400,
  kPassFanout = 0x0800,
  kPassEnabled = 0x1000,
  kPassDone = 0x2000,
};
constexpr int kLastPass = 4;   ///< pass 0 is the interactive one
constexpr int kLastSweep = 8;  ///< and so is strategy entry 0

/// Where a sweep moves its window (DbSf::startDirection, currentDirection).
enum SweepDirection : uint8_t {
  kSweepUp = 1,
  kSweepDown = 2,
  kSweepLeft = 4,
  kSweepRight = 8,
  kSweepWholeBoard = 0x10,  ///< no windows: from one unrouted connection to the next
};

/// DbSf::flags
enum StrategyFlag : int { kStrategyDiagonals = 0x01, kStrategyChamfers = 0x02 };

enum RouteMode : int {
  kModeSteering = 0,  ///< the wave grows from the source only
  kModeOneConnection = 2,
  kModeWindow = 3,
  kModeSweep = 4,  ///< window by window
  kModeWholeBoard = 5,
  kModeSelection = 2000,  ///< an area or a component
};

/// How hard other copper is pushed.
enum ShoveLevel : int {
  kShoveNone = 0,
  kShoveShallow = 100,
  kShoveMedium = 200,
  kShoveDeep = 300,
  kShoveSecondChance = 400,
};

constexpr int kGivenUp = 999999999;  ///< as a path's cost
constexpr int kMostHops = 48;

/// The span that is routed or held, and how.
struct RouteGoal : HeldSpan {
  int crnCount = 0;
  int ripBack = 0;   ///< 1: the span may grow over routed copper; 0: it stays as given
  int pickFlag = 0;  ///< the pick lay on a corner
  int reconnecting = 0;
  int routeWidth = 0;

  // The ends of the search.
  Point srcPoint, tgtPoint;
  Cell srcCell, tgtCell;
  int srcLayer = 0, tgtLayer = 0;  ///< 0: any
  int srcSide = 0, tgtSide = 0;    ///< 0 inside the window, else 1 to 9 as on a telephone's keys
  bool layerEnable[kMaxLayers + 2] = {};  ///< the net may use it

  // What the search may do.
  int costEstimate = 0;  ///< no wave grows beyond this cost
  int iterateLimit = 1;  ///< attempts for one connection
  int shoveLevel = kShoveDeep;
  int viaSeeding = 0;     ///< it may change layers
  int limitAttempts = 0;  ///< two attempts, with the fast wave
  int nearestFlag = 0;    ///< a partial route is being installed
  int inHop = 0;          ///< a ripped connection is being routed again
  int ripFail = 0;        ///< the shove may rip up what it cannot push

  // What it found.
  Cell meet;
  int meetLayer = 0;
  uint8_t meetDir1 = 0, meetDir2 = 0;  ///< the marks of the source's and the target's wave there
  int pathCost = 0;
  int hopCount = 0;  ///< the connections that the path crosses, from entry 1 on
  int16_t hopObj[kMostHops + 1] = {}, hopCrn[kMostHops + 1] = {};

  // The run.
  int routeMode = kModeSteering;
  int passIndex = 0;
  int routedCount = 0, attemptedCount = 0, remainingCount = 0;
  int nextObjIndex = 0;  ///< of the ranked connections, 0 when they are used up
  int areaState = 0;     ///< the picked component
};
static_assert(std::is_trivially_copyable_v<RouteGoal>, "hops and steering save it whole");
inline RouteGoal MzGoal;

struct RouterState {
  bool allocated = false;       ///< from UrAlloc to UrClose
  bool routeWindowMap = false;  ///< for the route window, with a map; a quadtree clears it
  bool mapReady = false;        ///< from mzInit to mzClose
  bool mapValid = false;        ///< the map holds what the display list names
  bool routerReady = false;     ///< the strategy has an enabled pass,
  bool pushEnabled = false;     ///< one that needs the maze,
  bool hopEnabled = false;      ///< one that may rip up
  bool anyLayerFlag8 = false;   ///< the board has a jumper layer

  DbSf strategy{};  ///< a copy of the current entry

  // Where the map lies. Its corner is a multiple of two grids; routes stay in the inner box.
  Extents mapBox{0, 0, 0, 0}, innerBox{0, 0, 0, 0};
  int margin = 6;  ///< squares of the grid between the two, on each side; two cells make a square
  int grid = 2;
  int cellsX = 0, cellsY = 0;
  bool mapPinned = false;  ///< a batch places it: it does not follow the view
  int windowDivisor = 1;   ///< where windows of the strategy's size hold too many objects

  int lastUnrouted = 0;  ///< the connection that findNextUnrouted found last

  bool fastMode = false;     ///< a fast pass is attempting: nothing is checked, nothing fails
  bool loopPrevent = false;  ///< the same path has come back three times
};
inline RouterState UrState;

/// Where tracks may be changed: everywhere, unless online checks know only the routing window.
inline Extents routableArea() {
  constexpr Extents kEverywhere{INT_MIN, INT_MIN, INT_MAX, INT_MAX};
  return UrState.routeWindowMap ? UrState.innerBox : kEverywhere;
}

/// The router's working copy of the goal's connection.
inline DbConn curConn;

/// The word of the pass that is running.
inline int passFlags() { return UrState.strategy.passFlags[MzGoal.passIndex]; }
