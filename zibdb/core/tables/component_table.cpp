/*
 * Stores the components of a board, finds them by name, uid or footprint and keeps their extents
 * in step with their copper and obstacles. A deletion takes the record out at once, but the change
 * of ids is gathered in `pending` while an edit is open. CompRenumberApply then carries it to the
 * records that refer to components. Until that happens the table and everything else count
 * differently, so CompSort finishes the deletions before it moves ids itself.
 */
#include "zibdb/core/tables/component_table.h"

#include "messages/library.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::database;

using Components = RecordTable<DbComp>;

// The public functions call this before they use activeDb, as requireDb checks for the database.
Components& components(int place = __builtin_LINE()) {
  return requireDb(214101, place).components->records;
}

/// The free-via module keeps a count of its own.
void countFreeVias() {
  dbView& header = activeDb->header;
  header.freeViaComponentCount = header.componentCount;
  header.marks &= ~kMarkFreeViaNetsValid;
}

void clearTable() {
  components().clear();
  activeDb->components->pending.reset();
  activeDb->header.freeViaComponentCount = 0;
}

/// Writes the extents into the record, or its origin when there are none, and widens the board.
void storeExtents(const Extents& extents, DbComp& record) {
  // A minimum above the maximum means that nothing was added. The record shrinks to a point, and
  // the board is not widened.
  if (extents.xMin > extents.xMax) {
    record.xMin = record.xMax = record.x;
    record.yMin = record.yMax = record.y;
    return;
  }
  extents.storeIn(record);
  DbExtendMinMax(record.xMin, record.yMin);
  DbExtendMinMax(record.xMax, record.yMax);
}

/// Adds the obstacles that belong to this component alone; false when it has none.
bool addOwnObstacles(int id, Extents& extents) {
  const auto& obstacles = activeDb->obstacles->records;
  // Obstacles of one component are listed under its negative id: those of component 7 under -7.
  const int first = obstacles.first(-id);
  for (int own = first; own != 0; own = obstacles.next(own)) {
    const ScratchObs placed;
    ObsGetAbs(own, id, placed.get());
    extents.add({placed->xMin, placed->yMin});
    extents.add({placed->xMax, placed->yMax});
  }
  return first != 0;
}

}  // namespace

void CompInit() {
  // Initialising expects an empty table; a first record is an error.
  if (components().at(1)) ComErrInt(21400, 1);
  clearTable();
}

void CompClose() { clearTable(); }

int CompCreate() {
  Components& table = components();
  if (table.count() >= kMaxComponents) UFatalError(21412, LangStr(kTooManyComponents));
  const int id = table.append();
  table.store(id, DbComp{});
  // append has to come first, as the free-via count is copied from the component count.
  countFreeVias();
  return id;
}

DbComp* CompGetPtr(int id) {
  Components& table = components();
  if (!table.has(id)) ComErrInt(21424, id);
  return table.at(id);
}

void CompGet(int id, DbComp* out) {
  Components& table = components();
  if (!table.has(id)) ComErrInt(21420, id);
  *out = *table.at(id);
}

void CompPut(int id, DbComp* record) {
  Components& table = components();
  const dbView& header = activeDb->header;
  if (!table.has(id)) ComErrInt(21427, id);
  // 0 is allowed and means that the component has no footprint yet.
  if (record->footprint < 0 || record->footprint > header.footprintCount) {
    ComErrInt(21434, record->footprint);
  }
  // The limit is the highest possible id, not the present count, so a cluster may name a component
  // that does not exist; renumberClusters deals with that.
  if (record->cluster < 0 || record->cluster > kMaxComponents) ComErrInt(21435, record->cluster);
  // One and a quarter turns become a quarter. The remainder keeps its sign, so a negative rotation
  // stays negative.
  record->rotation = int16_t(record->rotation % kFullTurn);
  if (record->uid == 0) record->uid = DbCreateUID();

  // Trusted extents are taken from the record as they are, and the board is widened to hold them.
  if (activeDb->extentsTrusted) {
    DbExtendMinMax(record->xMin, record->yMin);
    DbExtendMinMax(record->xMax, record->yMax);
    table.store(id, *record);
  } else if (record->footprint == 0) {
    table.store(id, *record);
  } else {
    // Works out the extents of the copper first; they are stored before the obstacles are looked
    // up and then grow by these.
    Extents extents = copperExtents(*record, activeDb->footprints->records.at(record->footprint));
    storeExtents(extents, *record);
    table.store(id, *record);  // its obstacles are placed by the stored record
    if (addOwnObstacles(id, extents)) {
      // The obstacles have widened `extents`, so record and board limits are brought up to date a
      // second time.
      storeExtents(extents, *record);
      table.store(id, *record);
    }
  }
  if (record->freeVia & kFreeViaOrTestPoint) activeDb->header.marks &= ~kMarkFreeViaNetsValid;
}

int CompFind(const char* name) { return components().find(Key::kName, NameFind(name)); }
int CompFindUID(int uid) { return components().find(Key::kUid, uid); }

int CompSymNext(int after, int footprint) {
  Components& table = components();
  if (after < 0) ComErrInt(21493, after);
  if (!activeDb->footprints->records.has(footprint)) ComErrInt(21494, footprint);
  return table.find(Key::kFootprint, footprint, after);
}

int CompGetPinPadstack(int component, int pin) {
  Components& table = components();
  // During an edit a component may be known to AltGetObj without being in the table; it is an
  // error only if both lack it.
  if (AltGetObj(kKindComponent, component) == 0 && !table.has(component)) {
    ComErrInt(21489, component);
  }
  const DbComp* record = latest<const DbComp>(kKindComponent, component, table.at(component));
  if (record->footprint == 0) return 0;
  DbSymPad pad;
  SymGetPadFromAlt(record, pin, &pad);
  return pad.padstack;
}

int CompSort(int id) {
  Components& table = components();
  // References still hold the ids from before the deletions, whereas the map of the sort starts
  // from the present ones. Applying it first would send them to wrong components.
  finishComponentDeletions();
  const std::optional<IdMap> map = table.sortByName();
  // Without a map no id has changed, and the given one still holds.
  if (!map) return id;
  renumberReferences(kKindComponent, *map);
  return map->live(id);
}

namespace {

/// Takes the records out; everything else still holds the ids from before.
void removeComponents(const std::vector<int>& ids) {
  std::optional<IdMap>& pending = activeDb->components->pending;
  IdMap map = components().remove(ids, Gap::kCloseUp);
  if (pending) {
    // Several deletions in one edit are joined into one map, which leads from the ids before the
    // first to those after the last.
    pending->append(map);
  } else {
    pending = std::move(map);
  }
  countFreeVias();
}

}  // namespace

void deleteComponents(const std::vector<int>& ids) {
  removeComponents(ids);
  CompRenumberApply();
}

void CompDelete(int id) {
  if (!components().has(id)) ComErrInt(21450, id);
  removeComponents({id});
  // At depth 0 no edit is open, so references follow at once. Otherwise finishComponentDeletions
  // has to do it later.
  if (AltGetDepth() == 0) CompRenumberApply();
}

void CompRenumberApply() {
  components();
  // Calling this with nothing to apply is an error; finishComponentDeletions tests for it first.
  if (!activeDb->components->pending) ComErrInt(21436, 0);
  const IdMap map = std::move(*activeDb->components->pending);
  // `pending` is emptied before the references change, so code that runs meanwhile finds no
  // deletion left to finish.
  activeDb->components->pending.reset();
  renumberReferences(kKindComponent, map);
}

void finishComponentDeletions() {
  if (activeDb->components->pending) CompRenumberApply();
}

void renumberClusters(const IdMap& map) {
  Components& table = components();
  // When the remaining ids stay as they are, only members of deleted clusters need a new head.
  if (!map.moved) {
    for (const int gone : map.deletedIds()) {
      const int16_t head = int16_t(table.find(Key::kCluster, gone));
      // Each change takes a component out of the cluster searched for, so the loop ends. If 4 is
      // gone and 6 and 9 were its members, both get head 6.
      while (const int id = table.find(Key::kCluster, gone)) {
        table.change(id, [head](DbComp& component) { component.cluster = head; });
      }
    }
    return;
  }
  std::vector<int16_t> head(IdMap::kIds);
  for (int id = 1; id < IdMap::kIds; ++id) head[id] = int16_t(map.live(id));
  for (int id = 1; id <= table.count(); ++id) {
    int16_t& cluster = table.at(id)->cluster;
    if (cluster <= 0) continue;
    // Ids are walked upwards, so the first member met is the lowest. With head 5 gone and members
    // 3 and 8, component 3 becomes the head and 8 follows it.
    if (head[cluster] == 0) head[cluster] = int16_t(id);
    cluster = head[cluster];
  }
  // The clusters were written straight into the records, past the index of this key, which would
  // otherwise still list the old ones.
  table.forgetKey(Key::kCluster);
}
