// What a step, a via and a crossing cost in the current pass, and which via joins two layers.
#pragma once

#include "editor/base/via_pick.h"

/// Turns the percentages of that pass of the current strategy into costs, and makes it the goal's.
void PrepCost(int pass);

/// 50 per cent is `base`, less is in proportion, more grows without bound; within `low` to `high`.
int CostScale(int percent, int low, int base, int high);

/// Of half a grid over free board, along x when `level`, else along y.
int freeStepCost(int layer, bool level);

/// Of a via type; entry 0 is the cheapest that the router may use.
int viaCost(int viaType);

void ViaPickInit(
    int net);  ///< what viaPick answers, by that net's list of vias; 0 for nets without one
