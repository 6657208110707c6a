// Placing components: the tools, the density window, the batch placer and the ratsnest.
#pragma once

#include "editor/placer/hand/component_tool.h"
#include "editor/placer/hand/pairs.h"
#include "zibdb/records.h"

int MatrixTool(int event);
int DensityCommand(int command);  ///< kind handler of the density window

void UpStartBatch();
int SelectCriteriaDialog();
void PlTreeClose();  ///< forgets what stands in the way of components

void ClassifySym(int footprint);  ///< by the grid of its pins; stores the class
// What placing by hand asks for.
void PlTreeInit();
void PlTreeMapAlt(int undo);
int PlTreeTestComp(int id, const DbComp* component);  ///< 0: it may stand there
int PlClearAlt();
int PlNext(int* components, int most);  ///< how many wait to be placed, the best first
int PlaceComponents(const Selection& selection, int movesPerComp, int coolPercent, int state);
void PackComponents(const Selection& selection);
void RenameComponents(int primaryDir, int secondaryDir, const Selection& selection = {});
void PlaceClose();
void placeInMatrix();
void swapComp();
int UpSwap(int command);  ///< the mode in which pins and gates are swapped

void ReconnPair(NetPairs& list, int net);
/// The net's selected list with the selection moved by `total`, reconnected; empty: as it is.
void ReconnDragPairs(int net, Point total, NetPairs& out);
