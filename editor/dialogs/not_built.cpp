// Stands in for the property and setup dialogs until they are built.
#include "editor/dialogs/component_edits.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"
#include "editor/views/views.h"

namespace {
// Gives the entry points of the dialogs fixed answers without opening a form or changing a record,
// and lists the commands that belong to them. Some of these functions, such as UeNet and UeLevel,
// have the same signatures as the working dialogs, so one program can link only one of the two
// definitions.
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
// For editPinNet a 0 means cancelled, so its edit would be dropped.
int UePinNet() { return 0; }
int UeComp() { return 0; }
int CompObjCommand(int) { return 0; }
// Answers 0 to all commands, even to IDM_INIT.
int ConnObjCommand(int) { return 0; }
int ColorViewProc(int) { return 0; }
void UiPrintDialog() { ScreenPrint(0, ""); }  // one of the dialog's choices
int UeThru() { return 0; }
int UeFrVia() { return 0; }
int UeNetReconnDialog() { return 0; }
int UeNetLayersDialog() { return 0; }
int UeNetWidthsDialog() { return 0; }
int UeNetLayerValuesDialog() { return 0; }
int UeTextSelect() { return 0; }
int UeObsSelect() { return 0; }
int UeThruSelect() { return 0; }
int UiFrViaSelectDialog() { return 0; }
int UiRouteOptions() { return 0; }
int UiFanoutOptions() { return 0; }
int UiDrcOptions() { return 0; }
int UiTestPointOptions() { return 0; }
int UiFrViaArrayDialog() { return 0; }
int UiJumperSetup() { return 0; }
int UiPolarArray() { return 0; }
int UiFanoutBoard() { return 0; }
int UcCompCopy() { return 0; }
int UcCompSymSelect() { return 0; }
// Answers 1, unlike most of its neighbours, so a caller that tests for 0 goes on.
int UiCleanupOptions() { return 1; }
void UiVerifyBoardDesign() {}
int verifyFromToolbar = 0;
int UiFanoutSweeps() { return 1; }
void UiFanoutArea() {}
void UiFanoutComponent() {}
int UcCompDelete(int) { return 0; }
// The component passed in is left as it is.
bool UcCompSymChange(DbComp*, int, int, int) { return false; }
bool UcCompSymRefresh(int, int, int) { return false; }
void UcSymBrowseSetDb(int) {}
int UcSymBrowseCallback(int, int, int) { return 0; }
// All three results are written, so none of the pointers may be null.
void UcSymBrowseResult(int* pick, int* chosen, int* replaced) { *pick = *chosen = *replaced = 0; }
void UcConnAltRepair() {}
void UcConnJoinAtPin(int, int, int, int, int) {}
void UcConnAddPin(int, int, int) {}
