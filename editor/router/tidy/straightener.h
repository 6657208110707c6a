// Straightens a copy of one connection by small rewrites: a few corners give way to fewer, or a
// right angle to a chamfer. A rewrite is taken when its new corners lie on the grid, it breaks no
// rule, and it makes neither the route nor its exits score worse. The board is not touched.
#pragma once

#include <optional>
#include <span>
#include <unordered_set>

#include "editor/edits/connection_corners.h"

/// The corners between which a connection is neither held, nor arc, nor unrouted at its ends.
struct FreeRange {
  int first = 0, last = 0;
};
FreeRange freeRangeOf(const DbConn& route);

/// Whether the track turns back by more than a right angle at this inner corner.
bool isAcuteAt(const DbConn& route, int corner);

class Straightener {
 public:
  Straightener(int index, DbConn& route) : index_(index), route_(route) {}

  // Each tells whether it changed the route.
  bool StraightenConn();
  bool removeAcuteCorners();
  bool chamferConn();
  bool restraightenAt(int corner);  ///< chamfers the first of the next two corners that can be

  void reverse();

 private:
  enum Shortcut { kToNext, kFromPrevious, kJoinAny, kJoinDiagonal };

  /// Corners `first` to `last` and what is to stand for them, beginning and ending at their places.
  struct Rewrite {
    int first, last;
    std::initializer_list<DbCrn> corners;
    bool onlyBlunt = false;  ///< it may make no acute corner
  };

  bool straightenPass(Shortcut);
  bool shortcutToNext(int a, int b);
  bool shortcutFromPrev(int a, int b);
  bool joinAtIntersection(int a, int b, bool anyPair);
  bool chamferCorner(int a, int leg);
  bool chamferAll(int leg);
  bool cutFirstCorner();

  std::optional<int> layerForLeg(int own, int other, Point from, Point to) const;
  bool isUsable(int corner) const;
  bool accept(const Rewrite&);
  bool mayReplace(const Rewrite&) const;
  bool fitVias(const Rewrite&);
  bool keepsRules(const Rewrite&);
  bool keepsExits(bool atStart, bool atEnd);

  const DbCrn& at(int i) const { return route_.corner[i]; }
  Point place(int i) const { return placeOf(route_.corner[i]); }

  const int index_;
  DbConn& route_;
  DbConn trial_;
  std::optional<int64_t> score_;  ///< of the route; like the next it is worked out when needed
  std::optional<int> exitScore_[2];
  bool exitsMaySuffer_ = false;
  std::unordered_set<uint64_t> refused_;  ///< rewrites that break a rule; the board does not change
};
