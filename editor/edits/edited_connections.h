// The connections of pins and nets as the open edit has them, and the edits of their ends.
#pragma once

#include <unordered_map>
#include <vector>

#include "zibdb/corners.h"
#include "zibdb/pin.h"

/// The connections that the net has in the open edit.
std::vector<int> latestConnectionsOfNet(int net);

void addConnectionToEdit(int id);  ///< unchanged, unless it is there; it leaves the screen

namespace edits {

inline bool hasFreeEnd(const DbConn& connection) {
  return connection.fromComp == 0 || connection.toComp == 0;
}

std::vector<Pin> pinsOfNet(int net);            ///< rising, without free ends
void turnTowards(DbConn& connection, Pin pin);  ///< so that it is the `to` end

/// Puts an unrouted piece of no length between the `from` end and the copper. A record without
/// room for a corner gives up its first segment instead.
void loosenFromEnd(DbConn& connection);
void loosenToEnd(DbConn& connection);

/// Enters a connection as it is, unless the edit has it; in the route window with its place in the
/// router's list.
void bringIntoEdit(int connection);

/// For one operation, in one level: while it lives, ends change through it only.
class EditedConnections {
 public:
  EditedConnections();

  enum State {
    kLive,
    kCutOff,  ///< from a pin to a free end; it goes with the commit unless it is made live again
    kDeleted,
  };
  static State stateOf(int id);
  static const DbConn& get(int id);  ///< until it is put again

  // Without the deleted ones, with those that are cut off; in the order of the edit's entries,
  // then of the table's lists.
  std::vector<int> at(int component) const;
  std::vector<int> at(Pin pin) const;
  std::vector<int> of(int net) const;

  static constexpr int kSeveralNets = -1;
  int netAt(Pin pin) const;  ///< 0 none

  void put(int id, const DbConn& connection, State state = kLive);
  void add(const DbConn& connection);  ///< refuses when the table is full

 private:
  void enter(int id);

  // Where entries have been; they may have left since.
  std::unordered_map<int, std::vector<int>> byComponent_, byNet_;
  int nextId_;
};

}  // namespace edits
