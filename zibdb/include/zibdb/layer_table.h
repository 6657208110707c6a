// What everybody asks about a layer, worked out once: whether it carries routed copper, and the
// room that two pieces of copper must leave between them there.
#pragma once

#include <algorithm>
#include <vector>

#include "zibdb/drawing_tables.h"

/// Obstacles and texts count as tracks, free vias as vias.
enum ObjClass : int { kTrackClass = 0, kPadClass = 1, kViaClass = 2 };
constexpr int kClassCount = 3;

struct MzLevEntry {
  int clearance[kClassCount][kClassCount] = {};  ///< symmetric
  /// No object of the class needs more room from anything, whatever its net: the margin of a
  /// search.
  int rowMax[kClassCount] = {};
  int levFlags = 0;     ///< LayerFlag
  int routeEnable = 0;  ///< the strategy routes here
  int colorVisible = 0;
  std::vector<int> netSpacing;  ///< by net; it ends with the last net that has a rule here
};

/// By layer. Entry 0, for what lies on all layers, has the largest rules of the routing layers.
extern MzLevEntry MzLevTable[kMaxLayers + 2];
extern std::vector<int> routingLayers;  ///< those that may carry routed copper, rising

void MzLevTableInit();    ///< from the active board and its current strategy
void MzLevTableUpdate();  ///< after a change of colours or layers; nothing before the first Init
void refreshSpacings();   ///< the same after a change of clearances

/// Whether tracks may lie on it; not for layer 0. Only planes, drawings, drills and unused layers
/// have none.
inline bool carriesTracks(int layer) {
  return layer != 0 && !(LevGetPtr(layer)->flags & kLayerNoRoutedCopper);
}

/// The same as the table remembers it, where layer 0 is one too.
inline bool isRoutingLayer(int layer) {
  return !(MzLevTable[layer].levFlags & kLayerNoRoutedCopper);
}

/// The net's own rule for the layer; 0 without one, and for what is no net.
inline int netSpacing(int net, int layer) {
  const std::vector<int>& rules = MzLevTable[layer].netSpacing;
  return size_t(net) < rules.size() ? rules[net] : 0;
}

/// The room between two objects: the layer's clearance, or more where one of the nets asks for it.
inline int objSpacing(int layer, int firstClass, int firstNet, int secondClass, int secondNet) {
  return std::max({MzLevTable[layer].clearance[firstClass][secondClass],
                   netSpacing(firstNet, layer), netSpacing(secondNet, layer)});
}
