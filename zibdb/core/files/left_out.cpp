/*
 * Works out once, on construction, which components and footprints are left out and which ids the
 * others get in the file. The tables stay as they are, and later answers come from the id maps
 * built then, so they fit only while the tables do not change.
 */
#include "zibdb/core/files/left_out.h"

#include <utility>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"

namespace {

bool isCopyWithoutDrawing(int footprint) {
  const DbSym* const record = activeDb->footprints->records.at(footprint);
  return record && record->original != 0 && !ObsSymFirst(footprint) && !TextSymFirst(footprint);
}

}  // namespace

LeftOut::LeftOut() {
  std::vector<bool> hangs(IdMap::kIds), isUsed(IdMap::kIds);
  for (const AltView& entry : editEntries(kKindComponent))
    if (entry.flags & kAltExists) hangs[entry.id] = true;
  // Components left out do not count as users, so a copy that only they stand on can go too.
  for (int id = 1; id <= recordCount(kKindComponent); ++id)
    if (!hangs[id]) isUsed[CompGetPtr(id)->footprint] = true;
  leaveOut(kKindComponent, [&](int id) { return bool(hangs[id]); });
  leaveOut(kKindFootprint, [&](int id) { return !isUsed[id] && isCopyWithoutDrawing(id); });
}

template <class IsLeftOut>
void LeftOut::leaveOut(int kind, IsLeftOut isLeftOut) {
  std::vector<int16_t> ids = IdMap::sameIds();
  int16_t next = 0;
  // The ids close up: of four components with the second left out, the map reads 1, 0, 2, 3.
  for (int id = 1; id <= recordCount(kind); ++id) ids[id] = isLeftOut(id) ? 0 : ++next;
  if (next < recordCount(kind)) idsInFile_[kind] = std::move(ids);
}

int LeftOut::countOf(int kind) const {
  int count = 0;
  for (int id = 1; id <= recordCount(kind); ++id) count += holds(kind, id);
  return count;
}

void LeftOut::renumber(int kind, void* record) const {
  if (kind < kKindFootprint || kind > kKindAttribute) return;  // nothing else refers to them
  for (const auto& [moved, ids] : idsInFile_)
    KindRenumberRefs(moved, ids.data(), recordCount(moved), kind, record);
}
