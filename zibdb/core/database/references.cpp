/*
 * Carries the id changes of one table to whatever holds the former ids: stored records first, then
 * attributes, then the undo overlay. The table itself has already moved its records when the map
 * arrives here. Renumbering and deleting call each other: a deleted footprint or component takes
 * its obstacles and texts along, and their deletion starts a renumbering of its own. All of it
 * works on activeDb.
 */
#include "zibdb/core/database/references.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/tables/attribute_table.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/error_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/core/tables/report_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/geometry/free_vias/free_via_state.h"

namespace {

/// Obstacles or texts of footprints (`sign` 1) or components (-1) follow their owners.
template <class Record>
void renumberOwners(int kind, OwnedTable<Record>& records, int sign, const IdMap& map) {
  // Stored owners are still former ids here, so the deleted ones can be looked up. The ids are
  // gathered before any owner is changed or any record deleted, since both could upset the walk.
  std::vector<int> drawn;
  for (const int owner : map.deletedIds()) {
    for (int id = records.first(sign * owner); id != 0; id = records.next(id)) drawn.push_back(id);
  }
  std::vector<int> orphans;
  for (const int id : drawn) {
    // The open edit's copy decides. If footprint 5 is deleted but the edit has moved this obstacle
    // to footprint 7, which stays, the obstacle survives. Copies in the overlay still hold former
    // owner ids at this point, as the map wants them.
    if (map.deleted(sign * latest(kind, id, records.at(id))->owner)) {
      orphans.push_back(id);
    } else {
      records.setOwner(id, 0);  // until the edit stores it with its new owner
    }
  }
  // Comes after the loop because it can give the remaining obstacles or texts new ids, which would
  // make those in `drawn` wrong.
  deleteRecords(kind, orphans);
  if (!map.moved) return;
  // Owners of the other sign pass unchanged. With sign -1 and component 5 now 3, owner -5 becomes
  // -3, while footprint owner 4 stays 4.
  records.changeOwners(
      [&](int owner) { return sign * owner > 0 ? sign * map.live(sign * owner) : owner; });
}

/// Rewrites the ids of one kind in stored records, where they stand.
class StoredReferences {
 public:
  // The map gives deleted records ids above the new count, which stored records must not hold, so
  // a copy is changed. When 2 of 5 records is deleted and the gap closed, the map has 2 to 5 and 3
  // to 2; here 2 goes to 0, or to kNoNet for nets.
  StoredReferences(int kind, const IdMap& map) : kind_(kind), map_(map), to_(map.to) {
    const int16_t none = kind == kKindNet ? kNoNet : 0;
    for (const int id : map.deletedIds()) to_[id] = none;
  }

  template <class Record>
  void follow(int recordKind, RecordTable<Record>& records) const {
    for (int id = 1; id <= records.count(); ++id) {
      if (Record* record = records.at(id)) renumber(recordKind, record);
    }
  }

  void follow(int recordKind, std::vector<DbColor>& records) const {
    for (DbColor& record : records) renumber(recordKind, &record);
  }

  /// The same for records that can be found by the id that they hold.
  template <class Record>
  void follow(int recordKind, RecordTable<Record>& records, Key key) const {
    // After a move nearly any record may need a new id, so all are rewritten in place and the
    // stale key is dropped afterwards. Otherwise only references to deleted ids matter; these are
    // found by key, and `change` keeps the keys right. The inner loop ends because each rewritten
    // record is no longer found under the old id.
    if (map_.moved) {
      follow(recordKind, records);
      records.forgetKey(key);
      return;
    }
    for (const int gone : map_.deletedIds()) {
      while (const int id = records.find(key, gone)) {
        records.change(id, [&](Record& record) { renumber(recordKind, &record); });
      }
    }
  }

 private:
  void renumber(int recordKind, void* record) const {
    KindRenumberRefs(kind_, to_.data(), map_.oldCount, recordKind, record);
  }

  int kind_;
  const IdMap& map_;
  std::vector<int16_t> to_;
};

void renumberStored(int kind, const IdMap& map) {
  DbBlock& db = *activeDb;
  const StoredReferences references(kind, map);
  switch (kind) {
    case kKindLayer:
      references.follow(kKindPadstack, db.padstacks->records);
      references.follow(kKindNet, db.nets->records);
      references.follow(kKindConnection, db.connections->records);
      references.follow(kKindObstacle, db.obstacles->records);
      references.follow(kKindText, db.texts->records);
      references.follow(kKindColorRule, db.colorRules->records);
      references.follow(kKindColorRule, db.colorRules->standIns);
      references.follow(kKindReport, db.reports->records);
      references.follow(kKindError, db.errors->records);
      // Markers are also found by a hash over all their bytes, which a new layer id changes.
      db.errors->records.forgetKeys();
      break;
    case kKindPadstack:  // one in use is not deleted
      if (map.moved) references.follow(kKindFootprint, db.footprints->records);
      break;
    case kKindFootprint:
      references.follow(kKindFootprint, db.footprints->records, Key::kOriginal);
      references.follow(kKindComponent, db.components->records, Key::kFootprint);
      renumberOwners(kKindObstacle, db.obstacles->records, 1, map);
      renumberOwners(kKindText, db.texts->records, 1, map);
      for (int16_t& footprint : db.freeVias->footprints) footprint = int16_t(map.live(footprint));
      break;
    case kKindPackage:
      references.follow(kKindComponent, db.components->records);
      break;
    case kKindComponent:
      renumberClusters(map);
      renumberConnectionEnds(map);
      renumberOwners(kKindObstacle, db.obstacles->records, -1, map);
      renumberOwners(kKindText, db.texts->records, -1, map);
      break;
    case kKindNet:  // a deleted one has no connections any more
      references.follow(kKindObstacle, db.obstacles->records, Key::kNet);
      // If only the last nets went, the others keep their ids and connections need no rewriting.
      if (!map.moved) break;
      references.follow(kKindConnection, db.connections->records);
      ConnNetRelink();
      break;
  }
}

}  // namespace

void renumberReferences(int kind, const IdMap& map) {
  const bool isInRecords = kind >= kKindLayer && kind <= kKindNet;  // others only in what follows
  if (isInRecords) renumberStored(kind, map);
  if (!map.moved) {
    activeDb->attributes->forget(kind, map.deletedIds());
  } else {
    // Unlike stored records, attributes and overlay get the map as it is, with deleted records
    // above the new count.
    AttrRenumber(kind, map.to.data(), map.newCount);
  }
  // Must follow renumberStored, which compares owners in the overlay's copies with former ids.
  AltRenumber(kind, map.to.data(), map.oldCount);
  if (kind == kKindComponent || kind == kKindNet || kind == kKindConnection) {
    activeDb->header.marks &= ~kMarkFreeViaNetsValid;
  }
  activeDb->header.modified = 1;
}

void deleteRecords(int kind, const std::vector<int>& ids) {
  if (ids.empty()) return;
  DbBlock& db = *activeDb;
  switch (kind) {
    case kKindFootprint:
      return deleteFootprints(ids);
    case kKindComponent:
      return deleteComponents(ids);
    case kKindNet:
      return deleteNets(ids);
    case kKindConnection:
      return deleteConnections(ids);
    case kKindObstacle:
      return renumberReferences(kind, db.obstacles->records.remove(ids));
    case kKindText:
      return renumberReferences(kind, db.texts->records.remove(ids));
    case kKindError:
      // Only the last marker moves for each gap: deleting 2 of 5 makes marker 5 the new 2.
      return renumberReferences(kind, db.errors->records.remove(ids, Gap::kFillWithLast));
  }
  // From the highest id down, so that a deletion that closes its gap cannot shift ids still
  // waiting: with 3 deleted before 7, the 7 could already be 6.
  std::vector<int> descending = ids;
  std::sort(descending.begin(), descending.end(), std::greater<>());
  for (const int id : descending) KindDelete(kind, id);
}
