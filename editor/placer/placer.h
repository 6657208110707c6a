// Placing components: the tools, the density window, the batch placer and the ratsnest.
#pragma once

#include "zibdb/records.h"

int CompTool(int event);
int MatrixTool(int event);
int DensityCommand(int command);  ///< kind handler of the density window

void UpStartBatch();
int autoChoice(int command);
void autoBusy();
int UpSwap(int command);

int UpInit();  ///< 1 when the current window is ready for placing
void UpClose();
int SelectCriteriaDialog();
int PlNext(int16_t* list, int maximum);
void UpSelectionBuild();
void PlaceComponents(uint8_t* selection, int a, int b, int c);
void PackComponents(uint8_t* selection);
void RenameComponents(int primary, int secondary, uint8_t* selection);

// The tree of what stands in the way of components.
int PlTreeTestComp(int component, DbComp* record, int mode);  ///< 0 when it may stand there
void PlTreeMapAlt(int unmap);
void PlTreeClose();

// Ratsnest pairs.
void PairInit();
void PairSelect(uint8_t* selection);
void PairUpdate();
void PairPinCollect(int component, int pin, void* list);
void PairCollect(int component, void* list, int flag);
void PairNetCollect(int net, void* list);
void PairGateCollect(int component, int pin, void* list);
void PairClose();
void PairDrag(int x, int y, int dx, int dy, int flag, void* list);
