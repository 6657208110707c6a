// Unique ids: they stay with a record when its id changes.
#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "zibdb/core/open_database.h"
#include "zibdb/core/scratch.h"
#include "zibdb/database.h"

namespace {

// The member pointer selects the record count in the header, so one loop can serve all the kinds.
struct UidKind {
  int kind;
  int16_t dbView::*count;
};

/// The kinds whose records have unique ids, all at the same offset.
constexpr UidKind kUidKinds[] = {
    {kKindComponent, &dbView::componentCount},
    {kKindNet, &dbView::netCount},
    {kKindObstacle, &dbView::obstacleCount},
    {kKindText, &dbView::textCount},
};
// One shared offset lets uidOf and setUid work on a record without knowing its kind. If the field
// moves in one of the four structures, the assertion below stops the build.
constexpr size_t kUidOffset = offsetof(DbComp, uid);
static_assert(kUidOffset == offsetof(DbNet, uid) && kUidOffset == offsetof(DbObs, uid) &&
              kUidOffset == offsetof(DbText, uid));

int uidOf(const void* record) {
  int32_t uid;
  std::memcpy(&uid, static_cast<const char*>(record) + kUidOffset, sizeof uid);
  return uid;
}

void setUid(void* record, int32_t uid) {
  std::memcpy(static_cast<char*>(record) + kUidOffset, &uid, sizeof uid);
}

}  // namespace

// The counter may wrap around in a hostile file; 0 always means "none yet".
int DbCreateUID() {
  dbView& header = requireDb(5200501, 1150).header;
  // The counter runs downwards and is unsigned here because signed overflow is undefined. From -1
  // it goes to -2; from 1 it would reach 0, which is skipped, so the result is -1.
  uint32_t next = uint32_t(header.uidCounter) - 1;
  if (next == 0) --next;
  header.uidCounter = int32_t(next);
  return header.uidCounter;
}

// Brings the counter down to the lowest uid in use: with the counter at -5 and a record at -9, the
// next new uid is -10. The buffer of an obstacle serves all four kinds and must be large enough
// for each.
void DbLowerUIDCounter() {
  dbView& header = requireDb(5200502, 1170).header;
  Scratch<DbObs> record;
  for (const UidKind& kind : kUidKinds) {
    for (int id = 1; id <= header.*kind.count; ++id) {
      KindGet(kind.kind, id, record.get());
      header.uidCounter = std::min(int{header.uidCounter}, uidOf(record.get()));
    }
  }
}

void DbFixUIDs() {
  if (!activeDb) return;
  // Must come first, or a new uid could equal that of a record further on.
  DbLowerUIDCounter();
  Scratch<DbObs> record;
  for (const UidKind& kind : kUidKinds) {
    // Uids need to differ within a kind only, so each kind starts with an empty set.
    std::unordered_set<int> seen;
    for (int id = 1; id <= activeDb->header.*kind.count; ++id) {
      KindGet(kind.kind, id, record.get());
      const int uid = uidOf(record.get());
      // The first holder keeps its uid. With the counter at 0, uids of 7, 7 and 0 become 7, -1 and
      // -2.
      if (uid != 0 && seen.insert(uid).second) continue;
      setUid(record.get(), DbCreateUID());
      KindPut(kind.kind, id, record.get());
    }
  }
}
