// Unique ids: they stay with a record when its id changes.
#include <algorithm>
#include <limits>
#include <random>
#include <unordered_set>

#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"

namespace {

/// Calls `act` with each table whose records have unique ids.
template <class Act>
void forTablesWithUids(DbBlock& db, Act act) {
  act(db.components->records);
  act(db.nets->records);
  act(db.obstacles->records);
  act(db.texts->records);
}

}  // namespace

// The counter of a damaged board may wrap around; 0 always means "none yet".
int DbCreateUID() {
  dbView& header = requireDb(5200501, 1150).header;
  uint32_t next = uint32_t(header.uidCounter) - 1;
  if (next == 0) --next;
  header.uidCounter = int32_t(next);
  return header.uidCounter;
}

void DbBranchUIDs() {
  constexpr int32_t kFarthest = 1 << 18;  // some ten thousand times, and new parts seldom meet
  constexpr int32_t kLast = std::numeric_limits<int32_t>::min() + 2 * kFarthest;
  int32_t& counter = requireDb(5200501, 1150).header.uidCounter;
  if (counter > kLast) counter -= int32_t(std::random_device()() % kFarthest);
}

void DbLowerUIDCounter() {
  DbBlock& db = requireDb(5200502, 1170);
  int lowest = db.header.uidCounter;
  forTablesWithUids(db, [&](const auto& records) {
    for (int id = 1; id <= records.count(); ++id) {
      if (const auto* record = records.at(id)) lowest = std::min(lowest, int{record->uid});
    }
  });
  db.header.uidCounter = lowest;
}

void DbFixUIDs() {
  if (!activeDb) return;
  DbLowerUIDCounter();
  forTablesWithUids(*activeDb, [](auto& records) {
    std::unordered_set<int> seen;
    for (int id = 1; id <= records.count(); ++id) {
      const auto* record = records.at(id);
      if (!record || (record->uid != 0 && seen.insert(record->uid).second)) continue;
      records.change(id, [](auto& doubled) { doubled.uid = DbCreateUID(); });
    }
  });
}
