// One way to the records of every kind: the undo overlay and the files know a record by
// its kind number.
#include <array>
#include <cstring>
#include <type_traits>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"

namespace {

/// What a table does for its kind; null where the kind has no such call.
struct KindCalls {
  int kind = 0;
  int16_t dbView::*count = nullptr;  ///< null: no ids
  int (*create)() = nullptr;
  void (*remove)(int id) = nullptr;
  void (*get)(int id, void* record) = nullptr;
  int (*put)(int id, void* record) = nullptr;  ///< 0: the table dropped the record
};

template <auto Call>
int createBy() {
  return Call();
}

template <auto Call>
void removeBy(int id) {
  Call(id);
}

/// Adapts a table's call, which takes its own record type, to records of any kind.
template <auto Call, class Type = decltype(Call)>
struct OfAnyKind;

template <auto Call, class Result, class Record>
struct OfAnyKind<Call, Result (*)(int, Record*)> {
  static void get(int id, void* record) { Call(id, static_cast<Record*>(record)); }
  static int put(int id, void* record) {
    if constexpr (std::is_void_v<Result>) {
      Call(id, static_cast<Record*>(record));
      return 1;
    } else {
      return Call(id, static_cast<Record*>(record));
    }
  }
};

template <auto Call>
constexpr auto getBy = OfAnyKind<Call>::get;
template <auto Call>
constexpr auto putBy = OfAnyKind<Call>::put;

/// Makes another routing strategy the current one for a while.
class CurrentStrategy {
 public:
  explicit CurrentStrategy(int entry) : before_(activeDb->header.strategyEntry) {
    activeDb->header.strategyEntry = uint8_t(entry);
  }
  ~CurrentStrategy() { activeDb->header.strategyEntry = before_; }
  CurrentStrategy(const CurrentStrategy&) = delete;
  CurrentStrategy& operator=(const CurrentStrategy&) = delete;

 private:
  uint8_t before_;
};

void getStrategy(int entry, void* record) {
  const CurrentStrategy current(entry);
  SfGet(static_cast<DbSf*>(record));
}

int putStrategy(int entry, void* record) {
  const CurrentStrategy current(entry);
  DbSf before;
  SfGet(&before);
  SfPut(static_cast<DbSf*>(record));
  if (std::memcmp(&before, record, sizeof before) != 0) activeDb->header.modified = 1;
  return 1;
}

void getPlacement(int, void* record) { PsGet(static_cast<DbPs*>(record)); }

int putPlacement(int, void* record) {
  PsPut(static_cast<DbPs*>(record));
  return 1;
}

void getAttribute(int, void* record) {
  auto* attribute = static_cast<DbAttr*>(record);
  const DbAttr wanted = *attribute;
  AttrGet(wanted.key, wanted.majorKind, wanted.majorId, wanted.minorId, attribute);
}

int putAttribute(int, void* record) {
  AttrPut(static_cast<DbAttr*>(record));
  return 1;
}

void getPinMap(int, void* record) {
  auto* entry = static_cast<DbPinMap*>(record);
  const DbPinMap wanted = *entry;
  PinMapGet(wanted.component, wanted.pinName, entry);
}

int putPinMap(int, void* record) {
  PinMapPut(static_cast<DbPinMap*>(record));
  return 1;
}

bool sameWay(const DbConn& a, const DbConn& b) {
  return a.fromComp == b.fromComp && a.toComp == b.toComp && a.fromPin == b.fromPin &&
         a.toPin == b.toPin && a.cornerCount == b.cornerCount &&
         !std::memcmp(a.corner, b.corner, a.cornerCount * sizeof(DbCrn));
}

/// Storing clears the mark that a plane joins the ends; a connection that comes as it is keeps
/// it. One between two net nodes is deleted instead.
int putConnection(int id, void* record) {
  auto* connection = static_cast<DbConn*>(record);
  const int count = activeDb->header.connectionCount;
  const DbConn* stored = id >= 1 && id <= count ? ConnGetPtr(id) : nullptr;
  const bool throughPlane =
      (connection->flags & kConnThroughPlane) && stored && sameWay(*connection, *stored);
  ConnPutChecked(id, connection);
  if (activeDb->header.connectionCount < count) return 0;
  if (throughPlane) ConnGetPtr(id)->flags |= kConnThroughPlane;
  return 1;
}

void deletePackage(int id) {
  if (!KindIdValid(kKindPackage, id)) ComErrInt(5227047, id);
  ComErrInt(5227048, id);
}

constexpr KindCalls kCalls[] = {
    {kKindRoutingStrategy, nullptr, nullptr, nullptr, getStrategy, putStrategy},
    {kKindPlacementStrategy, nullptr, nullptr, nullptr, getPlacement, putPlacement},
    {kKindLayer, &dbView::layerCount, createBy<LevCreate>, removeBy<LevDelete>, getBy<LevGet>,
     putBy<LevPut>},
    {kKindPadstack, &dbView::padstackCount, createBy<ThruCreate>, removeBy<ThruDelete>,
     getBy<ThruGet>, putBy<ThruPut>},
    {kKindFootprint, &dbView::footprintCount, createBy<SymCreate>, removeBy<SymDelete>,
     getBy<SymGet>, putBy<SymPut>},
    {kKindPackage, &dbView::packageCount, nullptr, deletePackage, getBy<PackGet>, putBy<PackPut>},
    {kKindComponent, &dbView::componentCount, createBy<CompCreate>, removeBy<CompDelete>,
     getBy<CompGet>, putBy<CompPut>},
    {kKindNet, &dbView::netCount, createBy<NetCreate>, removeBy<NetDelete>, getBy<NetGet>,
     putBy<NetPut>},
    {kKindConnection, &dbView::connectionCount, createBy<ConnCreate>, removeBy<ConnDelete>,
     getBy<ConnGet>, putConnection},
    {kKindObstacle, &dbView::obstacleCount, createBy<ObsCreate>, removeBy<ObsDelete>, getBy<ObsGet>,
     putBy<ObsPut>},
    {kKindText, &dbView::textCount, createBy<TextCreate>, removeBy<TextDelete>, getBy<TextGet>,
     putBy<TextPut>},
    {kKindNote, &dbView::noteCount},
    {kKindColorRule, &dbView::colorRuleCount, createBy<DbColorCreate>, removeBy<DbColorDelete>,
     getBy<DbColorGet>, putBy<DbColorPut>},
    {kKindAttribute, nullptr, nullptr, nullptr, getAttribute, putAttribute},
    {kKindReport, &dbView::reportCount, createBy<DbReportCreate>, removeBy<DbReportDelete>,
     getBy<DbReportGet>, putBy<DbReportPut>},
    {kKindError, &dbView::errorCount, createBy<DbErrorCreate>, removeBy<DbErrorDelete>,
     getBy<DbErrorGet>, putBy<DbErrorPut>},
    {kKindDcode, &dbView::dcodeCount, createBy<DbDcodeCreate>, removeBy<DbDcodeDelete>,
     getBy<DbDcodeGet>, putBy<DbDcodePut>},
    {kKindPinMap, nullptr, nullptr, nullptr, getPinMap, putPinMap},
};

constexpr auto kCallsByKind = [] {
  std::array<KindCalls, kKindUnknown> byKind{};
  for (const KindCalls& calls : kCalls) byKind[calls.kind] = calls;
  return byKind;
}();

/// The calls of a kind, all null for one that has none.
const KindCalls& callsOf(int kind) {
  return kCallsByKind[kind > 0 && kind < int(kCallsByKind.size()) ? kind : 0];
}

}  // namespace

int KindCreate(int kind) {
  const auto create = callsOf(kind).create;
  if (!create) ComErrInt(5220029, kind);
  return create();
}

void KindDelete(int kind, int id) {
  const auto remove = callsOf(kind).remove;
  if (!remove) ComErrInt(5220039, kind);
  remove(id);
}

void KindGet(int kind, int id, void* record) {
  requireDb(5220201, 169);
  const auto get = callsOf(kind).get;
  if (!get) ComErrInt(5220049, kind);
  get(id, record);
}

int KindPut(int kind, int id, void* record) {
  requireDb(5220204, 265);
  const auto put = callsOf(kind).put;
  if (!put) ComErrInt(5220059, kind);
  return put(id, record);
}

int recordCount(int kind) {
  const KindCalls& calls = callsOf(kind);
  if (calls.kind == 0) ComErrInt(5220534, kind);
  return calls.count ? requireDb(5220205, 301).header.*calls.count : 0;
}

int KindIdValid(int kind, int id) {
  const int count = recordCount(kind);
  return id >= 1 && id <= count;
}

int64_t tableBytes() {
  if (!activeDb || !activeDb->header.loaded) return 0;
  const Scratch<DbSym> record;
  int64_t bytes = 0;
  for (int kind = kKindPadstack; kind <= kKindText; ++kind) {
    for (int id = recordCount(kind); id > 0; --id) {
      KindGet(kind, id, record.get());
      bytes += DbSizeOf(kind, record.get());
    }
  }
  return bytes;
}
