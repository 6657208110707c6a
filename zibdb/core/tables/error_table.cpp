/*
 * Stores the error markers of a database and looks up the name and spacing property of their
 * types. DbErrorPut keeps a marker out when another has the same bytes: it deletes the id that was
 * to be filled, so callers have to go by its result. Deleting moves the last marker into the gap.
 */
#include "zibdb/core/tables/error_table.h"

#include <algorithm>
#include <cstring>

#include "messages/library.h"
#include "zibdb.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/marker_types.h"

namespace texts::marker_types {
constexpr int kErrOtherRule = kErrDesignRule;  // people read the same
}

namespace {

struct ErrorType {
  int number;
  int name;  ///< message id
  bool isSpacing;
};

// clang-format off
constexpr ErrorType kTypes[] = {
    {},
#define ROW(name, number, isSpacing) {number, texts::marker_types::name, isSpacing},
    MARKER_TYPES(ROW)
#undef ROW
};
// clang-format on
static_assert(std::ranges::all_of(kTypes, [](const ErrorType& one) {
  // A row's position has to be its number, because ErrorTypeName and ErrorIsSpacing index kTypes
  // with the type directly.
  return one.number == &one - kTypes;
}));

bool isKnown(int type) { return type >= 1 && type < kMarkerTypeEnd; }

RecordTable<DbError>& markers(int place = __builtin_LINE()) {
  return requireDb(22011, place).errors->records;
}

/// Another marker with the same bytes.
int findEqual(RecordTable<DbError>& records, const DbError& marker, int except) {
  // The content value only narrows the search, and memcmp decides. `except` keeps a marker from
  // being found as its own duplicate.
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
  // A full table yields 0 here, not an error report, so the caller has to test the result.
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
  if (!isKnown(marker->type)) ComErrInt(22051, marker->type);
  if (marker->layer > activeDb->header.layerCount) ComErrInt(22056, marker->layer);
  if (findEqual(records, *marker, id) != 0) {
    // With five markers and a duplicate at 3, marker 5 becomes 3, so after a result of 0 the id
    // passed in may belong to another marker.
    DbErrorDelete(id);
    return 0;
  }
  records.store(id, *marker);
  return 1;
}

int ErrorTypeName(int type) {
  if (!isKnown(type)) ComErrInt(22091, type);
  return kTypes[type].name;
}

int ErrorIsSpacing(int type) {
  if (!isKnown(type)) ComErrInt(22093, type);
  return kTypes[type].isSpacing;
}

int ErrorPickValid(const DbError* marker) { return pickableByRules({kRuleError, marker->layer}); }

void DbErrorOut(const DbError* marker, const char* prefix) {
  const char* type = LangStr(ErrorTypeName(marker->type));
  OutFormat("%s: Error type = %s", prefix, type);
  OutFormat("%s: x=%d, y=%d, lev=%d", type, marker->x, marker->y, marker->layer);
}

void DbErrorCpy(DbError* to, const DbError* from) { *to = *from; }
