// Placing components: the tools, the density window, the batch placer and the ratsnest.
#pragma once

#include "zibdb/records.h"

int CompTool(int event);
int MatrixTool(int event);
int DensityCommand(int command);  ///< kind handler of the density window

void UpStartBatch();
int SelectCriteriaDialog();
void PlTreeClose();  ///< forgets what stands in the way of components

// Ratsnest pairs.
void PairUpdate();
void PairPinCollect(int component, int pin, void* list);
void PairCollect(int component, void* list, int flag);
void PairNetCollect(int net, void* list);
void PairClose();
void ClassifySym(int footprint);  ///< by the grid of its pins; stores the class
