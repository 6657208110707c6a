/*
 * Carries new record ids into whatever refers to them. The IdMap of a removal reaches
 * renumberReferences, which first rewrites stored records and owners, then hands the map to
 * AttrRenumber and AltRenumber. deleteRecords picks the removal for a kind; for obstacles and
 * texts it feeds the resulting map straight back into renumberReferences. The calls also run the
 * other way: when a footprint or component is gone, the obstacles and texts it owned are deleted
 * too. All of this works on activeDb.
 */
#include "zibdb/core/references.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/color_table.h"
#include "zibdb/core/component_table.h"
#include "zibdb/core/connection_table.h"
#include "zibdb/core/error_table.h"
#include "zibdb/core/footprint_table.h"
#include "zibdb/core/net_table.h"
#include "zibdb/core/obstacle_table.h"
#include "zibdb/core/padstack_table.h"
#include "zibdb/core/report_table.h"
#include "zibdb/core/text_table.h"

namespace {

/// Obstacles or texts of footprints (`sign` 1) or components (-1) follow their owners.
template <class Record>
void renumberOwners(int kind, OwnedTable<Record>& records, int sign, const IdMap& map) {
  // Deletion waits until the loop is over, because it renumbers the very table that is being
  // walked.
  std::vector<int> orphans;
  for (int id = 1; id <= records.count(); ++id) {
    const Record* record = records.at(id);
    if (!record || !map.deleted(sign * record->owner)) continue;
    // The stored record may lag behind an edit that has already given it a living owner. It goes
    // only when its latest version names a deleted owner too.
    if (map.deleted(sign * latest(kind, id, record)->owner)) {
      orphans.push_back(id);
    } else {
      records.setOwner(id, 0);  // until the edit stores it with its new owner
    }
  }
  if (!orphans.empty()) deleteRecords(kind, orphans);
  // Owners of the other sign and the 0 set above stay as they are. With sign -1 and component 7
  // now 5, owner -7 is looked up as 7 and becomes -5, while footprint owner 7 is left alone.
  records.changeOwners(
      [&](int owner) { return sign * owner > 0 ? sign * map.live(sign * owner) : owner; });
}

/// Rewrites the ids of one kind in stored records, where they stand.
class StoredReferences {
 public:
  StoredReferences(int kind, const IdMap& map) : kind_(kind), count_(map.oldCount), to_(map.to) {
    // Ids 1 to oldCount are resolved once, narrowed to the 16 bits that KindRenumberRefs takes.
    for (int id = 1; id <= count_; ++id) to_[id] = int16_t(map.live(id));
  }

  template <class Record>
  void renumberIn(int recordKind, RecordTable<Record>& records) const {
    for (int id = 1; id <= records.count(); ++id) {
      Record* record = records.at(id);
      if (record) KindRenumberRefs(kind_, to_.data(), count_, recordKind, record);
    }
  }

 private:
  int kind_, count_;
  std::vector<int16_t> to_;
};

void renumberStored(int kind, const IdMap& map) {
  DbBlock& db = *activeDb;
  const StoredReferences references(kind, map);
  switch (kind) {
    case kKindLayer:
      references.renumberIn(kKindPadstack, db.padstacks->records);
      references.renumberIn(kKindNet, db.nets->records);
      references.renumberIn(kKindConnection, db.connections->records);
      references.renumberIn(kKindObstacle, db.obstacles->records);
      references.renumberIn(kKindText, db.texts->records);
      references.renumberIn(kKindColorRule, db.colorRules->records);
      references.renumberIn(kKindReport, db.reports->records);
      references.renumberIn(kKindError, db.errors->records);
      // Keys derived from the old ids no longer fit the rewritten records.
      db.errors->records.forgetKeys();
      break;
    case kKindPadstack:
      references.renumberIn(kKindFootprint, db.footprints->records);
      break;
    case kKindFootprint:
      references.renumberIn(kKindFootprint, db.footprints->records);
      references.renumberIn(kKindComponent, db.components->records);
      db.components->records.forgetKeys();
      renumberOwners(kKindObstacle, db.obstacles->records, 1, map);
      renumberOwners(kKindText, db.texts->records, 1, map);
      break;
    case kKindPackage:
      references.renumberIn(kKindComponent, db.components->records);
      break;
    case kKindComponent:
      renumberClusters(map);
      renumberConnectionEnds(map);
      renumberOwners(kKindObstacle, db.obstacles->records, -1, map);
      renumberOwners(kKindText, db.texts->records, -1, map);
      break;
    case kKindNet:
      references.renumberIn(kKindConnection, db.connections->records);
      references.renumberIn(kKindObstacle, db.obstacles->records);
      for (int id = 1; id <= db.obstacles->records.count(); ++id) {
        DbObs* obstacle = db.obstacles->records.at(id);
        // Obstacles mark the absence of a net with kNoNet, so a 0 left by the rewriting is
        // replaced.
        if (obstacle && obstacle->net == 0) obstacle->net = kNoNet;
      }
      ConnNetRelink();
      break;
  }
}

}  // namespace

void renumberReferences(int kind, const IdMap& map) {
  const bool isInRecords = kind >= kKindLayer && kind <= kKindNet;  // others only in what follows
  if (isInRecords) renumberStored(kind, map);
  AttrRenumber(kind, map.to.data(), map.newCount);
  AltRenumber(kind, map.to.data(), map.oldCount);
  if (kind == kKindComponent || kind == kKindNet || kind == kKindConnection) {
    activeDb->header.marks &= ~kMarkFreeViaNetsValid;
  }
  activeDb->header.modified = 1;
}

void deleteRecords(int kind, const std::vector<int>& ids) {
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
  }
  // The highest id goes first, so that closing a gap cannot shift ids still waiting: of 3 and 7,
  // deleting 3 first could turn 7 into 6.
  std::vector<int> descending = ids;
  std::sort(descending.begin(), descending.end(), std::greater<>());
  for (const int id : descending) KindDelete(kind, id);
}
