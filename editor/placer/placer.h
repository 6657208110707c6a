// Placing components: the tools, the density window, the batch placer and the ratsnest.
#pragma once

#include <set>

#include "editor/placer/commands/place_commands.h"
#include "editor/placer/parts/pairs.h"
#include "editor/placer/parts/reconnection.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/obstacle_tree.h"
#include "zibdb/records.h"

int MatrixTool(int event);
int DensityCommand(int command);  ///< kind handler of the density window

void UpStartBatch();
bool hasPlacePassWaiting();  ///< else a batch only says so
int SelectCriteriaDialog();
/// They are offered next, and no others, which is no edit; only that they are free to move is.
void chooseForPlacing(const std::set<int>& ids);
void PsOptionsDialog();  ///< of the commands that place by hand
void RenameDirDialog();  ///< in which order components are renamed
