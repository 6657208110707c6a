// Stands in for the property and setup dialogs until they are built.
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"
#include "editor/views/views.h"

namespace {
const UnbuiltCommands commands{kColorSheet,
                               cmd::kColors,
                               cmd::kPalette,
                               cmd::kProperties,
                               cmd::kPolarArray,
                               cmd::kAutoPolarArray,
                               cmd::kCheckDesign,
                               cmd::kRouteSettings,
                               cmd::kFanoutSettings,
                               cmd::kTestPointSettings,
                               cmd::kViaArraySettings,
                               cmd::kJumperSettings};
}

int UeLevel() { return 0; }
int UeText() { return 0; }
int UeSym() { return 0; }
int UeObs() { return 0; }
int UeNet() { return 0; }
int UePinNet() { return 0; }
int UeComp() { return 0; }
int CompObjCommand(int) { return 0; }
int ConnObjCommand(int) { return 0; }
int ColorViewProc(int) { return 0; }
void UiPrintDialog() { ScreenPrint(0, ""); }  // one of the dialog's choices
void UiRouteOptions() {}
void UiFanoutOptions() {}
void UiTestPointOptions() {}
void UiFrViaArrayDialog() {}
void UiJumperSetup() {}
void UiPolarArray() {}
void UiVerifyBoardDesign() {}
int verifyFromToolbar = 0;
int UiFanoutSweeps() { return 1; }
