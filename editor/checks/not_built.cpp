// Stands in for the design checks until they are built: nothing is checked and nothing marked.
#include "editor/checks/checks.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{cmd::kAutoTestPoints,
                               cmd::kAutoFanoutBoard,
                               cmd::kAutoFanoutWindow,
                               cmd::kAutoFanoutComponent,
                               cmd::kAutoCleanUp,
                               cmd::kCheckPlacement,
                               cmd::kCleanUp,
                               cmd::kCheckSpacing,
                               cmd::kCheckWindowSpacing,
                               cmd::kCheckRules,
                               cmd::kCheckConnections,
                               cmd::kCheckWindowConnections,
                               cmd::kPlaceTestPoints,
                               cmd::kTuneLengths,
                               cmd::kFanoutBoard,
                               cmd::kFanoutWindow,
                               cmd::kFanoutComponent};
}

int drcAfterEdit(int, int) { return 0; }
int countDrcMarkers(int) { return 0; }
double NetRoutedLength(int, int) { return 0; }
int tpNetCheck(int) { return 0; }
