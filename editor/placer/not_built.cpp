// Stands in for the placement of components until it is built; the density window is there.
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{kComponentTool,
                               kMatrixTool,
                               cmd::kPlaceMode,
                               cmd::kAutoplace,
                               cmd::kNextComponent,
                               cmd::kAutoPlaceBoard,
                               cmd::kAutoPlaceSelected,
                               cmd::kAutoPlaceComponents,
                               cmd::kAutoMatrix,
                               cmd::kOppositeSide,
                               cmd::kMakeCluster,
                               cmd::kPlaceSelection,
                               cmd::kFix,
                               cmd::kBreakCluster,
                               cmd::kPlaceNext,
                               cmd::kPlaceInMatrix,
                               cmd::kPack,
                               cmd::kChangeFootprint,
                               cmd::kMakeRoom,
                               cmd::kSelectByCriteria,
                               cmd::kSelectGroup,
                               cmd::kEditGroup,
                               cmd::kQueueForPlacement,
                               cmd::kNewComponent,
                               cmd::kCopyPicked,
                               cmd::kNewFreeVia,
                               cmd::kPickFreeVias,
                               cmd::kNewTestPoint,
                               cmd::kPickTestPoints,
                               cmd::kPickComponents,
                               cmd::kStartMatrixTool};
}

int MatrixTool(int) { return 0; }
void UpStartBatch() {}
int SelectCriteriaDialog() { return 0; }
void PlTreeClose() {}
void ClassifySym(int) {}
void PlTreeInit() {}
void PlTreeMapAlt(int) {}
int PlTreeTestComp(int, const DbComp*) { return 0; }
int PlClearAlt() { return 0; }
int PlNext(int*, int) { return 0; }
int PlaceComponents(const Selection&, int, int, int) { return 0; }
void PackComponents(const Selection&) {}
void RenameComponents(int, int, const Selection&) {}
void PlaceClose() {}
void placeInMatrix() {}
void swapComp() {}
int UpSwap(int) { return 0; }
void ReconnPair(NetPairs&, int) {}
void ReconnDragPairs(int, Point, NetPairs&) {}
