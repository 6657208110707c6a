// Stands in for the placement of components until it is built; the density window is there.
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/unbuilt.h"

namespace {
const UnbuiltCommands commands{
    kComponentTool, kMatrixTool, cmd::kPlaceMode, cmd::kAutoplace, cmd::kNextComponent,
    29620,          29624,       29626,           29632,           30150,
    30154,          30158,       30160,           30164,           30168,
    30170,          30172,       30176,           30186,           34360,
    34364,          34366,       34424,           34430,           34440,
    34452,          34454,       34458,           34460,           34488,
    44004};
}

int CompTool(int) { return 0; }
int MatrixTool(int) { return 0; }
void UpStartBatch() {}
int SelectCriteriaDialog() { return 0; }
void PlTreeClose() {}
void PairUpdate() {}
void PairPinCollect(int, int, void* list) { *static_cast<int*>(list) = 0; }
void PairCollect(int, void* list, int) { *static_cast<int*>(list) = 0; }
void PairNetCollect(int, void* list) { *static_cast<int*>(list) = 0; }
void PairClose() {}
