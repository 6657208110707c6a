// Changing routed copper on trial: what clean-up, length tuning and test points have in common.
// All of it needs the router's index, and keeps that up to date.
#pragma once

#include <vector>

#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "zibdb/board_tables.h"

/// A connection as a value. Copying takes only the corners that it has.
struct Route : DbConn {
  explicit Route(const DbConn& other) { ConnCpy(this, &other); }
  Route(const Route& other) : Route(static_cast<const DbConn&>(other)) {}
  Route& operator=(const Route& other) {
    ConnCpy(this, &other);
    return *this;
  }

  int last() const { return cornerCount - 1; }
  Point at(int index) const { return placeOf(corner[index]); }
  void move(int index, Point to) { moveTo(corner[index], to); }
  /// Splits the segment from corner `after`; false when there is no room for another corner.
  [[nodiscard]] bool split(int after, Point place) { return insertCorner(*this, after, place); }
  bool runsAs(const DbConn& other) const;  ///< with the same layers, widths and vias
};

/// Whether the person or its net wants the connection left alone.
inline bool isProtected(const DbConn& connection) {
  return connection.flags & (kConnNotSelectable | kConnNoShove | kConnNoRipUp);
}

/// Whether it has a plane or a pour, which any of its vias may be there to reach.
bool hasZone(int net);

/// Whether the copper that `changed` has and the connection has not keeps all clearances.
/// `ownNetPasses`: as in Check.
bool keepsClearances(int id, const DbConn& changed, bool ownNetPasses = false);

/// Whether all that the connection joins would stay joined. Beside its two ends that is copper of
/// its net that it only touches, where the net's connections do not join that anyway.
bool keepsJoins(int id, const DbConn& changed);

/// Into the open edit and the index.
void install(int id, const DbConn& changed);
