// The push: the one way in which a shove makes room, and the state that all its steps share.
//
// A push sweeps a line across a narrow band and moves whatever other nets have there one step on;
// what is moved pushes in its turn. Every push is worked out along x. For one along y the caller
// exchanges x and y, and says so with its Plane.
//
// A push that fails leaves the neighbours that it had already moved where they are: they are legal
// there. Only a Trial takes anything back.
#pragma once

#include "editor/edits/connection_corners.h"
#include "editor/router/room.h"

/// A layer, seen straight or with x and y exchanged.
struct Plane {
  int layer = 0;
  bool transposed = false;

  /// From the board into this view, and back.
  Point flip(Point p) const { return transposed ? Point{p.y, p.x} : p; }
  Extents flip(const Extents& e) const {
    return transposed ? Extents{e.yMin, e.xMin, e.yMax, e.xMax} : e;
  }
  Plane crosswise() const { return {layer, !transposed}; }
};

/// The upright line from (x, y1) to (x, y2) wants `reach` and its clearance free on side `dir`.
struct Sweep {
  Plane plane;
  int x, y1, y2;
  int reach;
  int dir;  ///< +1 or -1
  ObjClass kind;
  int self;  ///< display-list index of the connection that wants the room
};

/// One ShovePath.
struct Shove {
  bool failed = false;
  bool stitchedAny = false;
  bool aligning = false;  ///< the pushes only serve good looks: they stay shallow and never jump
  bool compPushEnabled = false;
  bool jumpAllowed = true;   ///< a track may be led round a pad or via that stops it
  bool ripFallback = false;  ///< what cannot be pushed is ripped up, for a hop

  Shove() { reference.cornerCount = built.cornerCount = 0; }

  DbConn reference;  ///< the path before the current step, as a line without width
  DbConn built;      ///< what is cleared of it

  int depth = 0;      ///< pushes within pushes
  int callsLeft = 0;  ///< of the outermost push

  /// Whether the path is wanted as far as it gets.
  static bool takesAnything() { return MzGoal.nearestFlag || UrState.fastMode; }
  /// Whether little is tried once something has failed.
  static bool givesUpEarly() { return MzGoal.limitAttempts || isOn(kRtAlwaysRip); }
  /// Whether the board wants no corner off the grid.
  static bool keepsToGrid() { return boardHeader().flags & kBoardShoveOnGrid; }
};

/// A level of the edit and its marks in the map; both are taken back unless it is kept.
class Trial {
 public:
  Trial() { AltPush(); }
  ~Trial() {
    if (!kept_) MapAltUndo();
    AltPop(kept_);
  }
  Trial(const Trial&) = delete;
  Trial& operator=(const Trial&) = delete;

  void keep() { kept_ = true; }

 private:
  bool kept_ = false;
};

/// Makes a connection a hard obstacle to all pushes for as long as this lives.
class Immovable {
 public:
  explicit Immovable(int index) : index_(index), flags_(UrObj(index).flags) {
    UrObj(index).flags |= kEntryChanged;
  }
  ~Immovable() { UrObj(index_).flags = flags_; }
  Immovable(const Immovable&) = delete;
  Immovable& operator=(const Immovable&) = delete;

 private:
  int index_;
  uint8_t flags_;
};

// ------------------------------------------------------------------------------------ pushing

/// 0 when the band is clear; else the display-list index of what stays, 1 for a limit or the edge.
int MzPush(Shove&, const Sweep&);

/// Pushes in both directions; `dir` does not count.
void pushBothWays(Shove&, Sweep);
/// The same along both axes, for the goal's track at a point of the board.
void pushAround(Shove&, int layer, Point at, int halfWidth);

/// Pushes in direction `dir` for a via at `at`, on all of its layers.
bool pushForVia(Shove&, int padstack, Point at, bool transposed, int dir, int self);

/// Moves a connection clear of a sweep, or rips it up there.
bool PushConn(Shove&, const Sweep&, int index);

/// Moves the component of a pad one step on, with its tracks.
bool pushComponent(Shove&, const Sweep&, int padIndex);

// ------------------------------------------------------------------------------------ looking

/// Whether no other net is too near to copper from `a` to `b`, which are seen in `plane`.
bool isFree(Plane plane, Point a, Point b, int halfWidth, int self, ObjClass kind = kTrackClass);

/// The box of a pad, or of a via near `at` without a track on this layer, grown by the clearance
/// that a track of `self` needs. Nothing for other objects: no track gets round those.
std::optional<Extents> boxToJump(Plane plane, int index, Point at, int self);

// ----------------------------------------------------------------- the steps of clearing a path

bool ClearAllVias(Shove&, DbConn& path);
bool ClearSeg(Shove&, DbConn& path);
bool ClearAllJumpers(Shove&, DbConn& path);
