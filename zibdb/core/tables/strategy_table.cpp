/*
 * Holds several routing strategies and one placement strategy for the open database. The header's
 * strategyEntry picks the routing strategy that SfGet and SfPut work on, so it has to be set
 * before either is called. Both puts check their values first, then compare with what is stored,
 * and mark the database as modified only if something differs.
 */
#include "zibdb/core/tables/strategy_table.h"

#include <algorithm>
#include <cstring>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

namespace {

constexpr int kMaxWindow = 500;

// The values are unsigned, so only the upper bound needs a test.
void checkPercentages(const uint8_t* first, int count, int code) {
  for (int i = 0; i < count; ++i) {
    if (first[i] > 100) ComErrInt(code, first[i]);
  }
}

void limitWindow(int16_t& size) {
  // A size out of range becomes the largest one, not the nearest: both 0 and 501 turn into 500.
  if (size < 1 || size > kMaxWindow) size = kMaxWindow;
}

void limitOverlap(int16_t& squares) { squares = std::clamp<int16_t>(squares, 0, kMaxWindow); }

/// But for what SfGet derives, and the size of the map, which every route window adjusts.
bool choosesAlike(DbSf a, const DbSf& b, int layers) {
  // The first strategy is passed by value, so the fields that do not count can be overwritten with
  // those of the other before the bytes are compared.
  a.mapWidth = b.mapWidth, a.mapHeight = b.mapHeight;
  a.layerCount = b.layerCount, a.usedLayers = b.usedLayers;
  std::copy(b.layerUse + layers + 1, std::end(b.layerUse), a.layerUse + layers + 1);
  return std::memcmp(&a, &b, sizeof a) == 0;
}

}  // namespace

void SfInit() {
  StrategyTable& strategies = *requireDb(5250201, 61).strategies;
  for (int entry = 0; entry < int(strategies.routing.size()); ++entry) {
    DbDefault(kKindRoutingStrategy, &strategies.routing[entry], entry);
  }
}

// Only checks that a database is open; the strategies keep their values.
void SfClose() { requireDb(5250202, 82); }

void SfGet(DbSf* strategy) {
  const DbBlock& db = requireDb(5250203, 93);
  if (db.header.strategyEntry >= kRoutingStrategies) ComErrInt(5250031, db.header.strategyEntry);
  // Keeps the indexes below within layerUse whatever the header says.
  const int layers = std::clamp<int>(db.header.layerCount, 0, kMaxLayers);
  *strategy = db.strategies->routing[db.header.strategyEntry];
  uint8_t* const use = strategy->layerUse;
  std::fill(use + layers + 1, std::end(strategy->layerUse), 0);
  strategy->layerCount = int16_t(layers);
  // Counts the layers whose use is not 0: with four layers and one of them at 0 the result is 3.
  strategy->usedLayers = int16_t(layers - std::count(use + 1, use + layers + 1, 0));
}

void SfPut(DbSf* strategy) {
  DbBlock& db = requireDb(5250204, 118);
  if (db.header.strategyEntry >= kRoutingStrategies) ComErrInt(5250032, db.header.strategyEntry);
  limitWindow(strategy->mapWidth);
  limitWindow(strategy->mapHeight);
  limitOverlap(strategy->overlapX);
  limitOverlap(strategy->overlapY);
  checkPercentages(strategy->viaCost, 5, 5250044);
  checkPercentages(strategy->searchLimit, 5, 5250046);
  checkPercentages(strategy->hopCost, 5, 5250048);
  checkPercentages(strategy->iterate, 5, 5250050);
  const int layers = std::clamp<int>(db.header.layerCount, 0, kMaxLayers);
  checkPercentages(strategy->layerCost + 1, layers, 5250052);
  checkPercentages(strategy->layerDirection + 1, layers, 5250054);
  checkPercentages(strategy->layerBottleneck + 1, layers, 5250058);
  // A length equal to the size of the field means that the name has no terminating zero.
  const int length = int(strnlen(strategy->name, sizeof strategy->name));
  if (length == sizeof strategy->name) ComErrInt(5250056, length);
  // Flag 2 does not stand without flag 1. This is settled before the comparison, so it does not by
  // itself count as a change.
  if (strategy->flags & 2) strategy->flags |= 1;
  DbSf& stored = db.strategies->routing[db.header.strategyEntry];
  if (!choosesAlike(stored, *strategy, layers)) db.header.modified = 1;
  stored = *strategy;
}

void PsInit() {
  DbDefault(kKindPlacementStrategy, &requireDb(5224201, 41).strategies->placement, 0);
}

void PsClose() { requireDb(5224202, 52).strategies->placement = {}; }

void PsGet(DbPs* strategy) { *strategy = requireDb(5224203, 63).strategies->placement; }

void PsPut(const DbPs* strategy) {
  DbBlock& db = requireDb(5224204, 74);
  // Passes run from 1 to 11; entry 0 is not checked.
  for (int pass = 1; pass < 12; ++pass) {
    const int first = strategy->percent1[pass], second = strategy->percent2[pass];
    if (first < 0 || first > 100) ComErrInt(5224044, first);
    if (second < 0 || second > 100) ComErrInt(5224046, second);
    const int clusters = strategy->clusterCount[pass];
    if (clusters < 0) ComErrInt(5224048, clusters);
  }
  // The comparison has to come before the copy, after which both would be equal.
  if (std::memcmp(&db.strategies->placement, strategy, sizeof *strategy)) db.header.modified = 1;
  db.strategies->placement = *strategy;
}
