// What other tables hold for a layer: it is copied to a new layer, and goes with a deleted one.
#include <algorithm>

#include "zibdb.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/error_table.h"
#include "zibdb/core/tables/layer_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/core/tables/report_table.h"
#include "zibdb/core/tables/strategy_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/scratch.h"

namespace {

// LevDelete turns down a board that has no more layers than this and returns 0.
constexpr int kFewestLayers = 2;

/// Shows every table by layer of every routing strategy to `change`.
template <class Change>
void changeStrategies(Change&& change) {
  // SfGet and SfPut take no index: which strategy they work on is set by this entry of the header.
  // The loop counts in the header itself, through the reference, so the old value has to be put
  // back at the end.
  uint8_t& entry = activeDb->header.strategyEntry;
  const uint8_t before = entry;
  DbSf strategy;
  for (entry = 0; entry < kRoutingStrategies; ++entry) {
    SfGet(&strategy);
    // These four arrays are indexed by layer number, so one change fits them all.
    for (uint8_t* byLayer : {strategy.layerUse, strategy.layerDirection, strategy.layerCost,
                             strategy.layerBottleneck}) {
      change(byLayer);
    }
    SfPut(&strategy);
  }
  entry = before;
}

/// Stores all padstacks and nets again, which derives anew what depends on their layers.
template <class ChangePadstack, class ChangeNet>
void storeAgain(ChangePadstack&& changePadstack, ChangeNet&& changeNet) {
  DbThru padstack;
  for (int id = 1; id <= activeDb->header.padstackCount; ++id) {
    ThruGet(id, &padstack);
    changePadstack(padstack);
    ThruPut(id, &padstack);
  }
  DbNet net;
  for (int id = 1; id <= activeDb->header.netCount; ++id) {
    NetGet(id, &net);
    changeNet(net);
    NetPut(id, &net);
  }
}

template <class Record>
std::vector<int> recordsOn(int layer, const RecordTable<Record>& records) {
  // The ids are gathered in full before the caller deletes anything, so deleting cannot disturb
  // the walk. Ids for which the table gives null are passed over.
  std::vector<int> ids;
  for (int id = 1; id <= records.count(); ++id) {
    const Record* record = records.at(id);
    if (record && record->layer == layer) ids.push_back(id);
  }
  return ids;
}

/// Unroutes the segments on a layer. Neighbours among them become one.
bool unroute(DbConn* connection, int layer) {
  bool changed = false;
  DbCrn* corner = connection->corner;
  for (int i = 0; i < connection->cornerCount - 2; ++i) {
    if (corner[i].layer == layer && corner[i + 1].layer == layer) {
      ConnCrnDelete(connection, i + 1, 1);
      changed = true;
    }
  }
  // A corner holds the layer of the segment that starts at it, and 0 stands for unrouted. The last
  // corner starts no segment, so it is left as it is.
  for (int i = 0; i < connection->cornerCount - 1; ++i) {
    if (corner[i].layer != layer) continue;
    corner[i].layer = 0;
    changed = true;
  }
  return changed;
}

void unrouteConnections(int layer) {
  Scratch<DbConn> connection;
  for (int id = activeDb->header.connectionCount; id > 0; --id) {
    ConnGet(id, connection.get());
    if (unroute(connection.get(), layer)) ConnPutChecked(id, connection.get());
  }
}

void dropFromReports(int layer) {
  auto& reports = activeDb->reports->records;
  for (int id = 1; id <= reports.count(); ++id) {
    DbReport* report = reports.at(id);
    if (!report) continue;
    // Entries start at index 1, and a negative count is taken as none. With three entries on
    // layers 2, 5, 2 and layer 2 going, the 5 moves to the front, end - kept is 2, the count
    // becomes 1 and the two freed entries are reset.
    DbColor* end = report->layer + 1 + std::max<int>(report->layerCount, 0);
    DbColor* kept = std::remove_if(report->layer + 1, end,
                                   [layer](const DbColor& shown) { return shown.layer == layer; });
    report->layerCount = int16_t(report->layerCount - (end - kept));
    std::fill(kept, end, DbColor{});
  }
}

/// Deletes what lies on a layer and nowhere else.
void clearLayer(int layer) {
  // Has to run while the layer still has its old number, because the records are matched by it.
  DbBlock& db = *activeDb;
  unrouteConnections(layer);
  deleteRecords(kKindObstacle, recordsOn(layer, db.obstacles->records));
  deleteRecords(kKindText, recordsOn(layer, db.texts->records));
  deleteRecords(kKindColorRule, recordsOn(layer, db.colorRules->records));
  deleteRecords(kKindError, recordsOn(layer, db.errors->records));
  dropFromReports(layer);
}

/// A layer without a colour is not shown.
void copyColors(int from, int to) {
  // Read once, so rules created by the loop are not visited in turn.
  const int count = activeDb->header.colorRuleCount;
  for (int id = 1; id <= count; ++id) {
    DbColor rule;
    DbColorGet(id, &rule);
    if (rule.layer != from) continue;
    rule.layer = uint8_t(to);
    // A rule that the target layer already has is overwritten rather than doubled. If none can be
    // created, that colour is left out.
    if (const int copy = DbColorFind(&rule) ? DbColorFind(&rule) : DbColorCreate())
      DbColorPut(copy, &rule);
  }
  // Sorted only after the loop, which goes by id.
  DbColorSort();
}

/// Takes a layer out of the table; those above it move down.
IdMap removeLayer(int layer) {
  DbBlock& db = *activeDb;
  // With 4 layers and layer 2 going, the map sends 2 to 4, 3 to 2 and 4 to 3, with a new count of
  // 3: the deleted layer ends up past the count.
  IdMap map(db.header.layerCount);
  map.newCount = map.oldCount - 1;
  map.move(layer, map.oldCount);
  for (int above = layer + 1; above <= map.oldCount; ++above) map.move(above, above - 1);

  DbLev* slot = db.layers->layer;
  // Slots 3 and 4 move to 2 and 3 in that example. Slot 4 keeps its contents, as slots above the
  // count do.
  std::copy(slot + layer + 1, slot + map.oldCount + 1, slot + layer);
  for (int i = 0; i <= map.newCount; ++i)
    slot[i].pairedLayer = uint8_t(map.live(slot[i].pairedLayer));
  db.header.layerCount = int16_t(map.newCount);
  return map;
}

}  // namespace

void LevUpdate(int from, int to) {
  // Gives layer `to` what other tables hold for `from`. The target may be one past the count, to
  // prepare a layer before it is made. The source may be any slot, including the global layer 0.
  const DbBlock& db = requireDb(21378, __LINE__);
  if (from < 0 || from > kMaxLayers) ComErrInt(21345, from);
  if (to < 1 || to > std::min(db.header.layerCount + 1, kMaxLayers)) ComErrInt(21346, to);
  // True only if both layers have the drill flag. A target past the count is not yet a layer, so
  // it cannot become the drill layer here.
  const bool isDrill = db.layers->layer[from].flags & db.layers->layer[to].flags & kLayerDrill;
  if (isDrill && to <= db.header.layerCount) ThruSetDrillLayer(to);
  storeAgain([&](DbThru& padstack) { padstack.level[to] = padstack.level[from]; },
             [&](DbNet& net) {
               // The global layer has no bit in the mask, and the shift below would be by -1.
               if (from == 0) return;
               // Layer n has bit n - 1: copying 3 to 5 reads bit 2 and sets or clears bit 4.
               const int bit = 1 << (to - 1);
               const bool mayUse = net.routeLayers >> (from - 1) & 1;
               net.routeLayers = mayUse ? net.routeLayers | bit : net.routeLayers & ~bit;
             });
  changeStrategies([&](uint8_t* byLayer) { byLayer[to] = byLayer[from]; });
  copyColors(from, to);
}

int LevDelete(int layer) {
  const DbBlock& db = requireDb(21378, __LINE__);
  // A copy, because removeLayer lowers the count in the header. The order below matters: records
  // and strategies are dealt with under the old numbers, then the layers move and references
  // follow, and only then is anything derived from the new table.
  const int count = db.header.layerCount;
  if (layer < 1 || layer > count) ComErrInt(21375, layer);
  if (count <= kFewestLayers) return 0;
  clearLayer(layer);
  changeStrategies([&](uint8_t* byLayer) {
    // With 4 layers and layer 2 going, entries 3 and 4 move to 2 and 3.
    std::copy(byLayer + layer + 1, byLayer + count + 1, byLayer + layer);
  });
  renumberReferences(kKindLayer, removeLayer(layer));
  layersChanged();
  // Nothing is changed by hand here; storing is enough, since NetPut, for one, derives a net's
  // layer settings again. It comes after layersChanged so that the drill layer is already settled.
  storeAgain([](DbThru&) {}, [](DbNet&) {});
  return 1;
}
