#include "zibdb/core/merge/layers.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/color_rules.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/tables/strategy_table.h"
#include "zibdb/database.h"
#include "zibdb/holes.h"
#include "zibdb/last_merge.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"
#include "zibdb/tools.h"

namespace {
std::vector<std::string> takenIntoUse;  ///< in the last merge
}

const std::vector<std::string>& layersTakenIntoUse() { return takenIntoUse; }

void takeTechnology(const FileScope& file) {
  const dbView& from = file.version();
  const bool isMetricFile = from.flags & kBoardMetric;
  if (const bool isMetricBoard = boardHeader().flags & kBoardMetric; isMetricFile != isMetricBoard)
    UWarning(LangStr(texts::database::kWarningTitle),
             LangStr(isMetricFile ? texts::merged_layers::kMetricFile
                                  : texts::merged_layers::kInchFile));
  convertToUnit(unitOf(from));
  dbView board = boardHeader();
  if (from.routingGrid > 0) board.routingGrid = from.routingGrid;
  if (from.placementGridX > 0) board.placementGridX = from.placementGridX;
  if (from.placementGridY > 0) board.placementGridY = from.placementGridY;
  board.viaGrid = from.viaGrid;
  DbPut(&board);
}

void LayerMerge::fanout(const dbView& from) {
  dbView board = boardHeader();
  board.translucent = from.translucent;
  std::memcpy(board.fanout, from.fanout, sizeof board.fanout);
  board.fanoutDistance = rounded(from.fanoutDistance * merge_.factor);
  board.planeFanoutFreeVias = from.planeFanoutFreeVias;
  board.signalFanoutFreeVias = from.signalFanoutFreeVias;
  board.fanoutVia = from.fanoutVia;
  board.fanoutOnlyThatVia = from.fanoutOnlyThatVia;
  DbPut(&board);
}

void LayerMerge::strategy(const DbSf& record) { strategies_.push_back(record); }

/// They come before the layers. The router does as before on those that the file does not know.
void LayerMerge::putStrategies() {
  uint8_t& entry = activeDb->header.strategyEntry;
  for (const DbSf& ofFile : strategies_) {
    DbSf board, merged = ofFile;
    SfGet(&board);
    for (const auto byLayer :
         {&DbSf::layerUse, &DbSf::layerDirection, &DbSf::layerCost, &DbSf::layerBottleneck}) {
      std::ranges::copy(board.*byLayer, merged.*byLayer);
      for (int i = 1; i <= kMaxLayers; i++)
        if (const int layer = merge_.layers[i]) (merged.*byLayer)[layer] = (ofFile.*byLayer)[i];
    }
    for (const int layer : unusedInFile_) merged.layerUse[layer] = board.layerUse[layer];
    SfPut(&merged);
    if (entry < kRoutingStrategies - 1) entry++;
  }
}

void LayerMerge::layer(DbLev& record) {
  const int position = merge_.file->position(kKindLayer) - 1;
  const int last = merge_.file->hasHeader() ? merge_.file->contents().layerCount : kMaxLayers;
  if (position == 0 || position > last) return;
  if (merge_.flags == (kLoadAll | kLoadMerge)) {
    storeRecord(*merge_.file, kKindLayer);
    if (position <= activeDb->header.layerCount) merge_.layers.set(position, position);
    return;
  }
  merge_.file->createNames(&record);
  ofFile_.emplace_back(position, record);
}

/// Two layers of the file never become one: a nickname finds only what no name has found.
void LayerMerge::settle() {
  if (ofFile_.empty()) return;
  std::vector<std::pair<int, DbLev>> layers = std::exchange(ofFile_, {});
  const auto match = [&](int32_t DbLev::*inFile, int32_t DbLev::*onBoard) {
    for (const auto& [position, record] : layers)
      for (int id = 1; id <= boardHeader().layerCount && merge_.layers[position] == 0; id++)
        if (record.*inFile != 0 && LevGetPtr(id)->*onBoard == record.*inFile &&
            !merge_.layers.holds(id))
          merge_.layers.set(position, id), update(id, record);
  };
  if (merge_.scope.isCopy()) match(&DbLev::uid, &DbLev::uid);
  match(&DbLev::name, &DbLev::name);
  match(&DbLev::name, &DbLev::nickname);
  match(&DbLev::nickname, &DbLev::nickname);
  if (!merge_.file->hasHeader() || !(merge_.flags & kLoadLayersByName)) return;
  for (auto& [position, record] : layers)
    if (merge_.layers[position] == 0) merge_.layers.set(position, add(record));
  for (const auto& [position, record] : layers)  // the pair of a new layer may come after it
    if (const int id = merge_.layers[position]; newLayers_.contains(id))
      LevGetPtr(id)->pairedLayer = uint8_t(merge_.layers[record.pairedLayer]);
}

void LayerMerge::update(int id, const DbLev& record) {
  merge_.uidsInFile[LevGetPtr(id)->uid] = record.uid;
  if (record.flags & kLayerUnused) unusedInFile_.insert(id);
  if (!(merge_.flags & kLoadLayerWidths)) return;
  DbLev board;
  LevGet(id, &board);
  const bool isOther = (board.flags ^ record.flags) & (kLayerUnused | kLayerPlane);
  if (isOther && !(record.flags & kLayerUnused)) usedOtherwise_[id] = {record.flags};
  if (isUnusedInFile(id) || merge_.scope.leavesRules(board.uid, record.uid, kSpacings)) return;
  std::memcpy(&board.padToPad, &record.padToPad,
              offsetof(DbLev, size8) - offsetof(DbLev, padToPad));
  LevPut(id, &board);
}

/// The new layer, 0 when there is no room for it. Parts and vias of the board reach it, too.
int LayerMerge::add(DbLev& record) {
  const int id = LevCreate();
  if (id == 0) return 0;
  const int32_t uidInFile = std::exchange(record.uid, 0);
  LevPut(id, &record);
  merge_.uidsInFile[record.uid] = uidInFile;
  newLayers_.insert(id);
  if (!(record.flags & (kLayerDocument | kLayerDrill))) LevUpdate(1, id), removeUnjoinedPads(id);
  reportMerge(messageText(texts::merged_layers::kAdded, NameStr(record.name)));
  return id;
}

void LayerMerge::noteCopper(int layer, const Changed& change) {
  const auto use = usedOtherwise_.find(layer);
  if (use == usedOtherwise_.end()) return;
  use->second.hasCopper = true;
  use->second.hasNews |= merge_.scope.isCopy() && change.inFile && !change.onBoard;
}

/// On a layer that stays as it is, copper joins what it did in the file only once somebody gives
/// the layer its type there.
void LayerMerge::settleUses() {
  takenIntoUse.clear();
  for (const auto& [id, use] : usedOtherwise_) {
    if (!use.hasCopper) continue;
    DbLev board = *LevGetPtr(id);
    const std::string name = NameStr(board.name);
    if (board.flags & kLayerUnused && use.hasNews) {
      board.flags = use.flagsInFile, LevPut(id, &board);
      for (DbSf& strategy : activeDb->strategies->routing) strategy.layerUse[id] = 1;
      takenIntoUse.push_back(name);
      reportMerge(messageText(texts::merged_layers::kIsUsedNow, name));
      continue;
    }
    const int message = board.flags & kLayerUnused  ? texts::merged_layers::kIsUnused
                        : board.flags & kLayerPlane ? texts::merged_layers::kIsPlane
                                                    : texts::merged_layers::kIsNoPlane;
    reportMerge(messageText(message, name));
  }
}

/// Those of the file take their place, but it may have none. A layer that it does not use keeps its
/// own: without a color it would not be shown.
void LayerMerge::forgetColors() const {
  const int16_t& count = activeDb->header.colorRuleCount;
  for (int id = 1; id <= count && count > 1;) {
    DbColor rule;
    DbColorGet(id, &rule);
    const bool isKept = rule.layer != 0 && rule.layer != kEveryLayer &&
                        (isUnusedInFile(rule.layer) || !merge_.layers.holds(rule.layer));
    isKept ? void(id++) : DbColorDelete(id);
  }
}

void LayerMerge::colorRule(DbColor& record) {
  if (record.layer != kEveryLayer && record.layer != 0) {
    record.layer = uint8_t(merge_.layers[record.layer]);
    if (record.layer == 0 || isUnusedInFile(record.layer)) return;
  }
  if (merge_.flags & kLoadColorRules || newLayers_.contains(record.layer))
    storeRecord(*merge_.file, kKindColorRule);
}
