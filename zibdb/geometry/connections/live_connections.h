// The connections as they are going to be: those of the board with the changes of the open edit.
#pragma once

#include <set>
#include <unordered_map>
#include <vector>

#include "zibdb/edit_level.h"
#include "zibdb/latest.h"

bool hasConnection(int id);  ///< the board or the open edit
std::vector<int> latestConnectionsOf(int net);

/// Finds connections by their ends. While it is in use, all changes must go through it.
class LiveConnections {
 public:
  LiveConnections();

  std::vector<int> at(int component) const;
  void put(int id, const DbConn& record);
  void remove(int id);

 private:
  void enter(int id);
  void leave(int id);

  std::unordered_map<int, std::set<int>> edited_;  ///< by component, those that the edit holds
};
