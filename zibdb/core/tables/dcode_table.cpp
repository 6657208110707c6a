/*
 * Stores the D-codes of a database by id. Deleting and sorting can give D-codes new ids, and both
 * hand the resulting map to renumberReferences so that references follow.
 */
#include "zibdb/core/tables/dcode_table.h"

#include "zibdb.h"
#include "zibdb/core/database/references.h"

namespace {

constexpr int kFirstNumber = 10;
constexpr int kLastNumber = 2001;

RecordTable<DbDcode>& dcodes(int place = __builtin_LINE()) {
  return requireDb(5248201, place).dcodes->records;
}

int numberOf(int id) { return activeDb->dcodes->records.at(id)->number; }

}  // namespace

void DbDcodeInit() { dcodes().clear(); }

void DbDcodeClose() { dcodes().clear(); }

int DbDcodeCreate() {
  auto& records = dcodes();
  if (records.count() >= kMaxDcodes) ComErrRam(5248031);
  const int id = records.append();
  // A default record is stored at once because DbDcodeGet and numberOf dereference the record of
  // an id without a null test.
  records.store(id, DbDcode{});
  return id;
}

void DbDcodeDelete(int id) {
  auto& records = dcodes();
  if (!records.has(id)) ComErrInt(5248037, id);
  renumberReferences(kKindDcode, records.remove({id}, Gap::kCloseUp));
}

void DbDcodeGet(int id, DbDcode* out) {
  auto& records = dcodes();
  if (!records.has(id)) ComErrInt(5248040, id);
  *out = *records.at(id);
}

void DbDcodePut(int id, const DbDcode* dcode) {
  auto& records = dcodes();
  if (!records.has(id)) ComErrInt(5248042, id);
  if (dcode->number < kFirstNumber || dcode->number > kLastNumber)
    ComErrInt(5248043, dcode->number);
  records.store(id, *dcode);
}

int DbDcodeSort(int id) {
  // Without a map the ids stand as they were. Otherwise the caller gets the new id of the D-code
  // it passed, so it can go on with the same one.
  const std::optional<IdMap> map = dcodes().sortByValue(numberOf);
  if (!map) return id;
  renumberReferences(kKindDcode, *map);
  return map->live(id);
}

void DbDcodeOut(const DbDcode* dcode, const char* prefix) {
  OutFormat("%s: D%d, kind = %d, shape = %d, width = %d, height = %d", prefix, dcode->number,
            dcode->kind, dcode->shape, dcode->width, dcode->height);
}
