/*
 * Keeps a table of what each layer of the active board allows and shows, with entry 0 summing up
 * the routing layers. MzLevTableInit() builds it along with routingLayers, and refreshSpacings()
 * renews the distances alone. Both serve one database at a time: builtForBoard remembers which,
 * and a refresh does nothing while another one is active.
 */
#include "zibdb/layer_table.h"

#include "zibdb.h"
#include "zibdb/color_rules.h"

MzLevEntry MzLevTable[kMaxLayers + 2];
std::vector<int> routingLayers;

namespace {

int builtForBoard = 0;  ///< its database; 0: there is no table yet

bool isOfActiveBoard() {
  return builtForBoard != 0 && builtForBoard == GetActiveDatabase() && boardHeader().loaded;
}

/// The last rule for the layer's tracks decides.
bool isVisible(int layer) {
  // A layer that no rule speaks of stays hidden.
  bool visible = false;
  for (int id = 1; const DbColor* const rule = shownRule(id); ++id)
    if ((rule->rule == kRuleLayer || rule->rule == kRuleConnection) &&
        (rule->layer == kEveryLayer || rule->layer == layer))
      visible = !(rule->value & kColorHidden);
  return visible;
}

void readClearances(int layer) {
  const DbLev& rules = *LevGetPtr(layer);
  // Rows and columns are track, pad and via, in that order, and the matrix is symmetric. Track
  // distances of 8, 6 and 10 give the track row a maximum of 10.
  const int matrix[kClassCount][kClassCount] = {
      {rules.trackToTrack, rules.trackToPad, rules.trackToVia},
      {rules.trackToPad, rules.padToPad, rules.padToVia},
      {rules.trackToVia, rules.padToVia, rules.viaToVia}};
  MzLevEntry& entry = MzLevTable[layer];
  for (int row = 0; row < kClassCount; ++row) {
    std::ranges::copy(matrix[row], entry.clearance[row]);
    entry.rowMax[row] = std::max(0, std::ranges::max(matrix[row]));
  }
  entry.netSpacing.clear();
}

void raiseSpacing(int layer, int net, int spacing) {
  MzLevEntry& entry = MzLevTable[layer];
  // Indexed by net, which must not be negative; nets skipped by the growth get 0, which means no
  // spacing of their own.
  if (size_t(net) >= entry.netSpacing.size()) entry.netSpacing.resize(net + 1);
  entry.netSpacing[net] = std::max(entry.netSpacing[net], spacing);
  // The row maxima have to cover the widest spacing of any net, so a net rule raises all of them,
  // whatever the class.
  for (int& margin : entry.rowMax) margin = std::max(margin, spacing);
}

void readNetSpacings() {
  AttrSearch(kAttrNetSpacing, kKindNet, 0, 0);
  for (DbAttr rule; AttrNext(&rule);) {
    const int layer = rule.minorId;
    if (rule.majorId < 1 || layer < 1 || layer > boardHeader().layerCount) continue;
    raiseSpacing(layer, rule.majorId, rule.value);
    if (isRoutingLayer(layer)) raiseSpacing(0, rule.majorId, rule.value);
  }
}

void sumUpRoutingLayers() {
  MzLevEntry& all = MzLevTable[0];
  // Starts afresh so that distances that have become smaller do not linger; only the visibility,
  // which is not derived from the spacings, is carried over.
  all = {.colorVisible = all.colorVisible, .netSpacing = {}};
  for (const int layer : routingLayers) {
    const MzLevEntry& entry = MzLevTable[layer];
    for (int row = 0; row < kClassCount; ++row) {
      all.rowMax[row] = std::max(all.rowMax[row], entry.rowMax[row]);
      for (int column = 0; column < kClassCount; ++column) {
        int& largest = all.clearance[row][column];
        largest = std::max(largest, entry.clearance[row][column]);
      }
    }
  }
}

}  // namespace

void MzLevTableInit() {
  DbSf strategy;
  SfGet(&strategy);
  const int layerCount = boardHeader().layerCount;
  // Has to be set before refreshSpacings() below, which returns at once for a table of another
  // database.
  builtForBoard = GetActiveDatabase();
  std::ranges::fill(MzLevTable, MzLevEntry{});
  routingLayers.clear();
  for (int layer = 1; layer <= kMaxLayers + 1; ++layer) {
    MzLevEntry& entry = MzLevTable[layer];
    entry.levFlags = layer <= layerCount ? LevGetPtr(layer)->flags : int16_t{kLayerUnused};
    if (!isRoutingLayer(layer)) continue;
    entry.routeEnable = strategy.layerUse[layer];
    routingLayers.push_back(layer);
  }
  for (int layer = 0; layer <= layerCount; ++layer)
    MzLevTable[layer].colorVisible = isVisible(layer);
  refreshSpacings();
}

void MzLevTableUpdate() {
  if (isOfActiveBoard()) MzLevTableInit();
}

void refreshSpacings() {
  if (!isOfActiveBoard()) return;
  // The order matters: the first step clears the net spacings, the second sums up the plain
  // clearances and wipes entry 0, and the net rules then raise both the layers and entry 0.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) readClearances(layer);
  sumUpRoutingLayers();
  readNetSpacings();
}
