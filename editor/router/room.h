// What shoving, tidying and fan-out all go by: the map, the checks, and a few questions about where
// there is room for a via. For the files of those three rooms only.
#pragma once

#include <cstring>

#include "editor/base/octant.h"
#include "editor/clearances/clearances.h"
#include "editor/clearances/net_rules.h"
#include "editor/router/mapping.h"
#include "editor/router/maze/collisions.h"
#include "editor/router/maze/costs.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/search.h"
#include "editor/router/routing_window.h"
#include "editor/router/switches.h"
#include "zibdb.h"
#include "zibdb/copper.h"

inline bool isFastPass() { return passFlags() & kPassFast; }
inline bool diagonalsAllowed() { return UrState.strategy.flags & kStrategyDiagonals; }
inline bool isJumperLayer(int layer) {
  return layer && (MzLevTable[layer].levFlags & kLayerJumper);
}
inline bool isPlaneNet(int net) { return net > 0 && (NetGetPtr(net)->flags & kNetPlaneLayers); }
inline int clearanceOn(int layer, ObjClass a, ObjClass b) {
  return MzLevTable[layer].clearance[a][b];
}

/// Of the disc that holds the via's copper on that layer, which may be that of its hole alone. 0
/// where it has none, and without a via.
int viaRadius(int padstack, int layer);

bool isOnViaGrid(Point at);

/// Whether a via would be too near a pad of its own net, which no gather of blockers sees.
bool isOnOwnPad(int padstack, Point at, int net);

/// The padstack of the via that another connection of its net has exactly there; 0: none. `self` is
/// its connection's list index.
int ownViaAt(Point at, int self);

/// Whether nothing that stays where it is forbids the via: the window, keep-outs, its net's pads.
bool viaMayStand(int padstack, Point at, int net);

/// Whether no other net is too near it on any layer. `self` is its connection's list index.
bool isFreeForVia(int padstack, Point at, int self);

/// The connections that the open edit has changed and that are in the map.
std::vector<AltView> mappedConnectionsOfEdit();
