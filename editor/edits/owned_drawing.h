// The obstacles and texts that belong to footprints and components, as the open edit has them.
// An owner is a footprint, or minus a component.
#pragma once

#include <set>
#include <unordered_map>
#include <vector>

#include "zibdb/records.h"

namespace edits {

/// For one operation, in one level: while it lives, drawing enters the edit through it only.
class OwnedDrawing {
 public:
  OwnedDrawing();

  void remove(int owner) { removeBut(owner, {}); }

  enum Copy {
    kAsItIs,
    kMirrored,       ///< for a component on the bottom
    kWithComponent,  ///< of a component that is copied: marked so, and numbered
  };
  /// Refuses when the tables have no room for it.
  void copy(int from, int to, Copy how = kAsItIs);
  /// Gives a component what its new footprint draws. Its own names stay on layers where that shows
  /// none. When its `former` footprint has a new drawing, they also stay as they are on those where
  /// somebody has moved, changed or deleted one.
  void replace(int component, int former, int footprint, Copy how);
  /// For the copy of a component: the drawing of its model.
  void UcCompAttached(int model, int component) { copy(-model, -component, kWithComponent); }
  void requireRoom(int owner, int copies) const;

 private:
  struct Table {
    int kind;
    int nextId;  ///< for new records; it counts down, so that those made meanwhile do not meet it
    std::unordered_map<int, std::vector<int>> edited = {};  ///< ids by owner
  };

  void removeBut(int owner, const std::set<int>& texts);
  static std::vector<int> idsOf(const Table& table, int owner);
  static int takeId(Table& table);
  template <class Record>
  static void copyOf(Table& table, const std::vector<int>& ids, int to, Copy how);

  Table obstacles_{kKindObstacle, kMaxObstacles};
  Table texts_{kKindText, kMaxTexts};
};

}  // namespace edits
