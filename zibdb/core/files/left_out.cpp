#include "zibdb/core/files/left_out.h"

#include <algorithm>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"

namespace {

/// The ids that a kind's records have in the file. Empty when all are in it.
template <class IsLeftOut>
std::vector<int16_t> idsWithout(int kind, IsLeftOut isLeftOut) {
  std::vector<int16_t> ids = IdMap::sameIds();
  int16_t next = 0;
  for (int id = 1; id <= recordCount(kind); ++id) ids[id] = isLeftOut(id) ? 0 : ++next;
  return next == recordCount(kind) ? std::vector<int16_t>{} : ids;
}

bool isCopyWithoutDrawing(int footprint) {
  const DbSym* const record = activeDb->footprints->records.at(footprint);
  return record && record->original != 0 && !ObsSymFirst(footprint) && !TextSymFirst(footprint);
}

}  // namespace

LeftOut::LeftOut() {
  std::vector<bool> hangs(recordCount(kKindComponent) + 1), isUsed(IdMap::kIds);
  for (const AltView& entry : editEntries(kKindComponent))
    if (entry.flags & kAltExists && KindIdValid(kKindComponent, entry.id)) hangs[entry.id] = true;
  for (int id = 1; id <= recordCount(kKindComponent); ++id)
    if (!hangs[id]) isUsed[CompGetPtr(id)->footprint] = true;
  idsInFile_[kKindComponent] = idsWithout(kKindComponent, [&](int id) { return bool(hangs[id]); });
  idsInFile_[kKindFootprint] = idsWithout(
      kKindFootprint, [&](int id) { return !isUsed[id] && isCopyWithoutDrawing(id); });
}

int LeftOut::countOf(int kind) const {
  const std::vector<int16_t>& ids = idsInFile_[kind];
  return ids.empty() ? 0 : int(std::count(ids.begin() + 1, ids.begin() + recordCount(kind) + 1, 0));
}

void LeftOut::renumber(int kind, void* record) const {
  for (const int moved : {kKindFootprint, kKindComponent})
    if (!idsInFile_[moved].empty() && kind >= kKindFootprint && kind <= kKindAttribute)
      KindRenumberRefs(moved, idsInFile_[moved].data(), recordCount(moved), kind, record);
}
