// Places clusters as wholes. Each is a square bubble with the area of its members, all of whose
// pins lie at its centre. Annealing weighs the nets between bubbles against their overlaps.
#pragma once

#include "editor/placer/annealing/model.h"

/// Anneals the model's clusters, and writes them into the open edit: every member has its origin at
/// its bubble's centre, and the member with most pads as its head.
void BubblePlace(PlacerModel& model, int moves, int cooling);
