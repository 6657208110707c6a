#include "zibdb/core/tables/error_table.h"

#include <cstring>

#include "zibdb.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/color_table.h"

namespace {

struct ErrorType {
  int name;  ///< message id
  bool isSpacing;
};

constexpr ErrorType kTypes[] = {
    {},
    {22071, false},
    {22072, true},
    {22073, true},
    {22074, true},
    {22075, false},
    {22076, true},
    {22077, true},
    {22078, false},
    {22079, false},
    {22080, false},
    {22081, false},
    {22082, false},
    {22083, true},
    {22084, false},
    {22085, false},
    {22086, false},
    {22087, false},
    {22088, false},
    {22089, false},
    {22090, true},
    {22092, false},
    {22093, false},
    {22095, false},
    {22096, true},
    {22097, false},
    {22098, false},
    {22099, false},
    {22062, false},
    {22063, true},
    {22064, true},
    {22065, true},
    {22066, false},
    {22067, false},
    {22089, false},
};
constexpr int kLastType = int(std::size(kTypes)) - 1;

RecordTable<DbError>& markers(int place = __builtin_LINE()) {
  return requireDb(22011, place).errors->records;
}

/// Another marker with the same bytes.
int findEqual(RecordTable<DbError>& records, const DbError& marker, int except) {
  const int content = contentValue(marker);
  int id = records.find(Key::kContent, content);
  while (id != 0 && (id == except || std::memcmp(records.at(id), &marker, sizeof marker) != 0)) {
    id = records.find(Key::kContent, content, id);
  }
  return id;
}

}  // namespace

void DbErrorInit() { markers().clear(); }

void DbErrorClose() { markers().clear(); }

int DbErrorCreate() {
  auto& records = markers();
  return records.count() < kMaxErrors ? records.append() : 0;
}

void DbErrorDelete(int id) {
  auto& records = markers();
  if (!records.has(id)) ComErrInt(22060, id);
  renumberReferences(kKindError, records.remove({id}, Gap::kFillWithLast));
}

void DbErrorGet(int id, DbError* out) {
  auto& records = markers();
  if (!records.has(id)) ComErrInt(22049, id);
  const DbError* stored = records.at(id);
  *out = stored ? *stored : DbError{};
}

int DbErrorPut(int id, const DbError* marker) {
  auto& records = markers();
  if (!records.has(id)) ComErrInt(22050, id);
  if (marker->type < 1 || marker->type > kLastType) ComErrInt(22051, marker->type);
  if (marker->layer > activeDb->header.layerCount) ComErrInt(22056, marker->layer);
  if (findEqual(records, *marker, id) != 0) {
    DbErrorDelete(id);
    return 0;
  }
  records.store(id, *marker);
  return 1;
}

int ErrorTypeName(int type) {
  if (type < 1 || type > kLastType) ComErrInt(22091, type);
  return kTypes[type].name;
}

int ErrorIsSpacing(int type) {
  if (type < 1 || type > kLastType) ComErrInt(22093, type);
  return kTypes[type].isSpacing;
}

int ErrorPickValid(const DbError* marker) { return pickableByRules({kRuleError, marker->layer}); }

void DbErrorOut(const DbError* marker, const char* prefix) {
  const char* type = LangStr(ErrorTypeName(marker->type));
  OutFormat("%s: Error type = %s", prefix, type);
  OutFormat("%s: x=%d, y=%d, lev=%d", type, marker->x, marker->y, marker->layer);
}

void DbErrorCpy(DbError* to, const DbError* from) { *to = *from; }
