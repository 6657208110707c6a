/*
 * Turns the percentages of the strategy into the step, via and hop costs that the wave looks up in
 * `costs`, and picks a via type for each pair of layers. ViaUsableInit() has to come first: it
 * clears the tables, finds the usable vias and runs PrepCost(). That works in a fixed order, plain
 * steps, vias, hop, cells and via picks, because later stages read the results of earlier ones.
 * PrepNet() then fits the layers and vias to one net.
 */
#include "editor/router/maze/costs.h"

#include "editor/base/lookups.h"
#include "editor/router/maze/cost_tables.h"
#include "editor/router/router.h"
#include "zibdb.h"

namespace {

constexpr int kDearestCell = 4076;  ///< two of them, and a little, still fit the wave's queue
constexpr int kUsualStep = 11;

bool mayUseAllVias() { return boardHeader().flags & kBoardAllVias; }

StepCost plainCostOf(int layer) {
  const DbSf& strategy = UrState.strategy;
  const int base = CostScale(strategy.layerCost[layer], 1, kUsualStep, kDearestCell);
  // Below 50 the layer prefers vertical tracks: a bias of 25 on base 11 gives h = 22 and v = 5.
  // The limit keeps 100 - bias from going negative.
  const int bias = std::min<int>(strategy.layerDirection[layer], 100);
  return {.h = CostScale(100 - bias, 2, base, kDearestCell),
          .v = CostScale(bias, 2, base, kDearestCell)};
}

/// A via costs what it would take to walk round it, on every layer.
void priceVias(int percent) {
  std::ranges::fill(costs.via, kDearestVia);
  for (const int via : costs.usableVias) {
    int length = 0, cost = 1;
    for (const int layer : maze.copperLayers) {
      const DbThruLev& pad = *ThruGetLevPtr(via, layer);
      if (pad.shape == kShapeNone) continue;
      const int64_t reach = int64_t{LevGetPtr(layer)->trackToVia} / 2 + pad.left;
      // Rounded up to whole grid steps: reach 17 on grid 10 gives 2, so with h 22 and v 5 the way
      // round is 2 * 27 * 2 = 108, which adds 140 to the cost.
      const int steps = std::clamp(floorDivided(reach + UrState.grid - 1, UrState.grid), 0, 1000);
      const int around = 2 * (plainCost(layer).h + plainCost(layer).v) * steps;
      length += around;
      cost += int(std::min<int64_t>(int64_t{around} * 65 / 50, kDearestVia));
    }
    costs.viaLength[via] = length;
    costs.via[via] = CostScale(percent, 1, cost, kDearestVia);
    costs.via[0] = std::min(costs.via[0], costs.via[via]);
  }
  // Type 1 sets the general price here, as viasFor() then gives net 0 that type alone.
  if (!mayUseAllVias() && costs.usableVias.size() > 1) costs.via[0] = costs.via[1];
}

/// A channel between two pads is for tracks that run through it the layer's own way.
void priceCells(int layer, int hop) {
  const StepCost plain = plainCost(layer);
  const bool prefersVertical = UrState.strategy.layerDirection[layer] < 50;
  const int cheap = prefersVertical ? plain.v : plain.h, dear = prefersVertical ? plain.h : plain.v;
  // At 0 percent a channel costs `cheap`, at 50 `dear`, and above that up to kDearestCell: with 5
  // and 22, 25 percent gives 5 + 8 = 13.
  const int bottle = cheap + CostScale(UrState.strategy.layerBottleneck[layer], 0, dear - cheap,
                                       kDearestCell - cheap);
  for (int kind = 1; kind < kCostClasses; ++kind) {
    const auto bits = uint8_t(kind << 4);
    StepCost cost = plain;
    if ((bits & kVerticalChannel) && plain.h >= plain.v)
      cost = {bottle > dear ? bottle : plain.h, bottle};
    else if ((bits & kHorizontalChannel) && plain.h <= plain.v)
      cost = {bottle, bottle > dear ? bottle : plain.v};
    // Plain costs are at least 2, so half of one is still at least 1.
    if (bits & kCellSolid) cost = {cost.h / 2, cost.v / 2};
    costs.step[layer][kind] = isHopCell(bits) ? StepCost{hop, hop} : cost;
  }
}

/// A net whose list has nothing but test points may use all other vias.
std::vector<int> viasFor(int net) {
  if (costs.usableVias.size() == 1) return {costs.usableVias.front()};  // GCC 14 warns of a copy
  std::vector<int> listed, others;
  for (const int via : costs.usableVias) {
    DbAttr attribute;
    if (net == 0 ? via != 1 && !mayUseAllVias()
                 : AttrGet(kAttrNetVia, kKindNet, net, via, &attribute)) {
      if (net != 0 && !isTestPoint(via)) listed.push_back(via);
    } else {
      others.push_back(via);
    }
  }
  return listed.empty() ? others : listed;
}

}  // namespace

int CostScale(int percent, int low, int base, int high) {
  // A percentage of 50 returns `base`, less scales it down in a line, more raises it ever faster:
  // base 11 gives 5 at 25, 22 at 75 and 55 at 90. Returning at 100 also avoids a division by zero.
  if (percent >= 100) return high;
  const int64_t scaled =
      percent <= 50 ? int64_t{base} * percent / 50 : int64_t{base} * 50 / (100 - percent);
  return int(std::max<int64_t>(low, std::min<int64_t>(scaled, high)));
}

void ViaUsableInit() {
  costs = {};
  viaPicks = {};
  for (int via = 1; via <= maze.viaTypes; ++via)
    if (std::ranges::any_of(maze.copperLayers,
                            [&](int layer) { return ThruIsDefined(via, layer); }))
      costs.usableVias.push_back(via);
  PrepCost(MzGoal.passIndex);
}

void PrepCost(int pass) {
  const DbSf& strategy = UrState.strategy;
  OutFormat("PrepCost: Preparing costs for sweep=%d, pass=%d", boardHeader().strategyEntry, pass);
  MzGoal.passIndex = pass;
  MzGoal.iterateLimit = CostScale(strategy.iterate[pass], 1, 50, 1000);

  StepCost least{kDearestCell, kDearestCell};
  for (const int layer : maze.copperLayers) {
    const StepCost plain = costs.step[layer][0] = plainCostOf(layer);
    if (isRouted(layer)) least = {std::min(least.h, plain.h), std::min(least.v, plain.v)};
  }
  costs.step[0][0] = least;
  priceVias(strategy.viaCost[pass]);

  // Without via types costs.via[0] is just the ceiling, so it is left out.
  const int detour = std::max(10 * (least.h + least.v), maze.viaTypes ? 2 * costs.via[0] : 0);
  const int hop = CostScale(strategy.hopCost[pass], 0, detour, kDearestCell);
  for (const int layer : maze.routedLayers) priceCells(layer, hop);
  OutFormat("PrepCost: hop cost = %d", hop);
  OutFormat("PrepCost: min horz=%d, min vert=%d, min via=%d", least.h, least.v, costs.via[0]);
  ViaPickInit(0);
}

void ViaPickInit(int net) {
  const std::vector<int> vias = viasFor(net);
  for (const int a : maze.copperLayers) {
    for (const int b : maze.copperLayers) {
      // 0 means that no via joins the two layers. The least viaLength wins, and among equals the
      // lowest type.
      int best = 0;
      for (const int via : vias)
        if (a != b && ThruIsDefined(via, a) && ThruIsDefined(via, b) &&
            (best == 0 || costs.viaLength[via] < costs.viaLength[best]))
          best = via;
      viaPicks.via[a][b] = uint8_t(best);
    }
  }
  viaPicks.net = net;
}

void PrepNet(int net) {
  const bool exists = net >= 1 && net <= boardHeader().netCount;
  // Bit 0 is layer 1, so a value of 5 allows layers 1 and 3; a net that does not exist may use all
  // routed layers.
  const int allowed = exists ? NetGetPtr(net)->routeLayers : ~0;
  for (int layer = 1; layer <= kMaxLayers; ++layer)
    MzGoal.layerEnable[layer] = isRouted(layer) && (allowed >> (layer - 1) & 1);
  // Nets without their own list share the picks of net 0, so the table is rebuilt only when the
  // restriction changes.
  const int restriction = exists && (NetGetPtr(net)->flags & kNetViaList) ? net : 0;
  if (restriction != viaPicks.net) ViaPickInit(restriction);
}

int freeStepCost(int layer, bool level) { return level ? plainCost(layer).h : plainCost(layer).v; }

int viaCost(int viaType) { return costs.via[viaType]; }

int MazeLayerBoard(Cell cell, int layer, int code) {
  const bool isUpper = maze.lanes[maze.indexOf(cell, layer)] & kFromUpperPlane;
  // The lane bit kFromUpperPlane lets the same via codes reach further layers. If kCellLastVia
  // were 8, code 3 would mean index 2 or, with the bit, 10; an index past the end falls back to
  // the lower one.
  const size_t upper = code - 1 + kCellLastVia;
  return maze.routedLayers[isUpper && upper < maze.routedLayers.size() ? upper : code - 1];
}

int MoveCost(Cell cell, int layer, int code) {
  if (!maze.has(layer) || code == kCellSeed) return 0;
  if (code >= 1 && code <= kCellLastVia)
    return viaCost(viaPick(layer, MazeLayerBoard(cell, layer, code)));
  const int index = maze.indexOf(cell, layer);
  const StepCost cost = costs.step[layer][CellCostIndex(maze.cells[index], maze.lanes[index])];
  if (code == kCellBackUp || code == kCellBackDown) return cost.v;
  return code == kCellBackRight || code == kCellBackLeft ? cost.h : kDearestStep;
}
