// What comes together at a free via, and whether it can be joined there.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "zibdb/geometry/connections/live_connections.h"

/// The via that a free via becomes.
struct NewVia {
  uint8_t padstack;
  int16_t flags;  ///< CornerFlag
};

/// Connections by id. A leg leads away from the free via, a loop returns to it.
struct Meeting {
  int freeVia = 0;
  int net = 0;
  NewVia joint{};
  std::vector<int> legs;  ///< the first one is joined with each of the others
  std::vector<int> loops;
  std::vector<int> doubles;  ///< run as one of the legs does
};

/// Nothing when the connections cannot all be joined. `waiting` are the free vias that are going
/// to be vias as well.
std::optional<Meeting> meetingAt(int freeVia, const LiveConnections& connections,
                                 const std::set<int>& waiting);

bool isRealPad(int component, const std::set<int>& waiting);
int farEnd(const DbConn& connection, int freeVia);

/// Two ends at one place without copper between them, as at a via in a pad.
bool isPoint(const DbConn& connection);

/// Copy a connection, turned to begin or to end at the free via.
void copyFrom(int freeVia, int id, DbConn& way);
void copyTo(int freeVia, int id, DbConn& way);
