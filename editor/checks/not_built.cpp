// Stands in for the design checks until they are built: nothing is checked and nothing marked.
#include "editor/checks/checks.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{
    cmd::kAutoTestPoints,  cmd::kAutoCleanUp,      cmd::kCheckPlacement,
    cmd::kCleanUp,         cmd::kCheckSpacing,     cmd::kCheckWindowSpacing,
    cmd::kCheckRules,      cmd::kCheckConnections, cmd::kCheckWindowConnections,
    cmd::kPlaceTestPoints, cmd::kTuneLengths};
}

// Some of these have the name and parameters of functions in the checks themselves,
// NetRoutedLength among them, so a program can link one set or the other but not both.
int drcAfterEdit(int, int) { return 0; }
double NetRoutedLength(int, int) { return 0; }
// 0 is the answer for a net without a test point.
int tpNetCheck(int) { return 0; }
void checkSpacingAll() {}
int checkDesignRules() { return 0; }
void checkConnsAll() {}
void checkPlacementAll(int) {}
void designCheckCommand(int) {}
void dfmCleanupAll() {}
int NetLengthTune() { return 1; }
void tpAutoAdd() {}
void tpClearAll() {}
int checkCommand(int) { return 0; }
int deleteConnMarkers(int) { return 1; }
int checkConnShowErrors(int, int, const DbConn*, int) { return 1; }
void notifyMarkersChanged() {}
int NetCheck(int) { return 1; }
// 0 means no padstack, and the placer takes no spot as free for it.
int tpPadstack(int) { return 0; }
int tpNetHasRule(int) { return 0; }
int tpPadstackPick(const DbConn*, int) { return 0; }
int tpCornerPadstack(const DbConn*, int) { return 0; }
// 0 means that no component covers the spot.
int tpOverComp(int, int, int) { return 0; }
