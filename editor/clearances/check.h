// What a check is told by whoever runs it: where to look, by which rules, and what becomes of a
// violation.
#pragma once

#include "editor/clearances/design_checks.h"
#include "editor/clearances/markers.h"
#include "editor/clearances/object_list.h"

/// Each object once, as in the display list. A connection's `sub` is the corner of one of its parts
/// that were found; a `net` is 0 or a real one.
using MzGatherList = std::vector<UrObjEntry>;

struct CornerSpan {
  int first = 0, last = 0;
};

/// What there is to check, and the way to what lies near it: the whole board (board_index.h), or
/// the routing window (router/routing_window.h).
class CheckScope {
 public:
  virtual bool isWholeBoard() const = 0;

  virtual std::vector<int> connections() const = 0;  ///< their ids
  /// Where copper is unrouted to make room (edits/ripping.h): the corners that may lose theirs.
  virtual CornerSpan judgedSpan(int /*id*/, const DbConn& connection) const {
    return {0, connection.cornerCount - 1};
  }
  virtual std::vector<UrObjEntry> pads() const = 0;
  /// The obstacles and texts on routing layers; of the obstacles at least those that are copper or
  /// keep it out.
  virtual std::vector<UrObjEntry> drawings() const = 0;

  /// All that may be too close to the copper of corners `first` to `last`.
  virtual void gatherNearSpan(const DbConn&, int first, int last, MzGatherList&) const = 0;
  /// The same for an object of that class which has this box on the layer.
  virtual void gatherNearBox(const Extents&, int objClass, int layer, MzGatherList&) const = 0;

  /// Of a connection (UrObjFlag); null when it is not in the scope.
  virtual uint8_t* marks(int connection) const = 0;
  virtual void noteFailure(int /*connection*/) const {}

  // A part of a board has an edge. Beyond it nothing is judged, and near it nothing changes.
  virtual bool holds(Point) const { return true; }
  virtual bool mayChangeAt(Point) const { return true; }
  virtual void splitAtEdge(DbConn&) const {}  ///< corners where the connection crosses it

  /// What failed in kCheckMap, so that it is not tried again.
  virtual void CheckMapMark(const Extents& /*spot*/, int /*layer*/) const {}

  /// Puts the connection into the open edit, and finds it there from now on.
  virtual void replace(int id, const DbConn& changed) const = 0;

 protected:
  ~CheckScope() = default;
};

enum CheckMode : int {
  kCheckReport = 0,  ///< a violation becomes a marker, and is counted
  kCheckTest = 1,    ///< the check fails at once
  kCheckMap = 2,     ///< it fails, and its scope is told of every spot
  kCheckCount = 3,
};

struct Check {
  const CheckScope& scope;
  CheckMode mode = kCheckTest;
  int rules = drcRulesInForce;  ///< DrcRule
  bool reportsAll = false;      ///< every violation, not just the worst between two things
  bool ownNetPasses = false;    ///< its vias may be as near as they like
  bool changesOnly = false;     ///< CheckAlt leaves it at the changed spans
  int markerFlags = kMarkerOfCheck;
  std::vector<Violation>* list = nullptr;  ///< gets them in kCheckReport; the board no markers

  mutable int errorCount = 0;  ///< what it has marked or counted

  bool isRecording() const { return mode == kCheckReport || mode == kCheckCount; }
};

/// Counts it, and marks it in kCheckReport. One that is marked already is not counted again.
void CheckAddError(const Check&, const Violation& found);

/// Deals with it as the mode says; `spot` is what kCheckMap tells. True when the check shall answer
/// "passed" and go on, because every violation is wanted.
bool violation(const Check&, const Violation& found, const Extents& spot);

/// Deletes the markers that the checks made, or `all`, where the scope may change anything.
void CheckClearErrors(const CheckScope&, int all);
