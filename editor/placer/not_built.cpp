// Stands in for the placement of components until it is built; the density window is there.
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{
    kComponentTool,
    cmd::kPlaceMode,
    cmd::kNextComponent,
    cmd::kAutoPlaceSelected,
    cmd::kAutoPlaceComponents,
    cmd::kAutoMatrix,
    cmd::kMakeCluster,
    cmd::kPlaceSelection,
    cmd::kFix,
    cmd::kBreakCluster,
    cmd::kPlaceNext,
    cmd::kPlaceInMatrix,
    cmd::kPack,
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
};
}
