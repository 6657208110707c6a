#include "zibdb/core/merge/layers.h"

#include <cmath>
#include <cstddef>
#include <cstring>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/database.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"
#include "zibdb/tools.h"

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

void LayerMerge::strategy(DbSf& record) {
  const DbSf from = record;
  for (int i = 1; i <= kMaxLayers; i++) {
    const int layer = merge_.layers[i];
    if (layer == 0) continue;
    record.layerUse[layer] = from.layerUse[i];
    record.layerDirection[layer] = from.layerDirection[i];
    record.layerCost[layer] = from.layerCost[i];
    record.layerBottleneck[layer] = from.layerBottleneck[i];
  }
  storeRecord(*merge_.file, kKindRoutingStrategy);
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
  int match = LevFind(merge_.file->name(0));
  if (match == 0) match = LevNickFind(merge_.file->name(1));
  if (match != 0) {
    merge_.layers.set(position, match);
    if (record.flags & kLayerUnused) unusedInFile_.insert(match);
    if (!(merge_.flags & kLoadLayerWidths)) return;
    DbLev board;
    LevGet(match, &board);
    const bool isOther = (board.flags ^ record.flags) & (kLayerUnused | kLayerPlane);
    if (isOther && !(record.flags & kLayerUnused)) usedOtherwise_.insert(match);
    if (isUnusedInFile(match) || merge_.scope.leavesRules(board.uid, record.uid)) return;
    std::memcpy(&board.padToPad, &record.padToPad,
                offsetof(DbLev, size8) - offsetof(DbLev, padToPad));
    return LevPut(match, &board);
  }
  if (!merge_.file->hasHeader()) return;
  const int created = LevCreate();
  if (created == 0) return;
  merge_.file->createNames(&record);
  record.uid = 0;
  LevPut(created, &record);
  merge_.layers.set(position, created);
  newLayers_.push_back(created);
  reportMerge(messageText(texts::merged_layers::kAdded, merge_.file->name(0)));
}

/// The copper joins what it did in the file as soon as somebody gives the layer its type there.
void LayerMerge::warnOfOtherUse(int layer) {
  if (usedOtherwise_.erase(layer) == 0) return;
  const DbLev& board = *LevGetPtr(layer);
  const int message = board.flags & kLayerUnused  ? texts::merged_layers::kIsUnused
                      : board.flags & kLayerPlane ? texts::merged_layers::kIsPlane
                                                  : texts::merged_layers::kIsNoPlane;
  reportMerge(messageText(message, NameStr(board.name)));
}

/// The pair of a new layer may come after it in the file.
void LayerMerge::pairNewLayers() {
  for (const int layer : newLayers_) {
    DbLev record;
    LevGet(layer, &record);
    record.pairedLayer = uint8_t(merge_.layers[record.pairedLayer]);
    LevPut(layer, &record);
  }
  newLayers_.clear();
}

void LayerMerge::colorRule(DbColor& record) {
  if (record.layer != 0xFF && record.layer != 0) {
    record.layer = uint8_t(merge_.layers[record.layer]);
    if (record.layer == 0) return;
  }
  storeRecord(*merge_.file, kKindColorRule);
}
