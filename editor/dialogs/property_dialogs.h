// The dialogs for the properties of records, and those for settings.
//
// A property dialog edits what its caller has put into the open edit, as far as the current
// window's selected columns allow. It gives 1 when it was accepted; the caller then commits its
// level, or else discards it.
#pragma once

#include "zibdb/records.h"

// ---------------------------------------------------------------- properties

extern "C" {
int UeLevel();
int UeText();
int UeSym();   ///< pads by the entry's key2: -1 those with kPadEdited, 0 all, else that one
int UeThru();  ///< layers by the entry's key2: -1 those with kPadSelected, 0 all, else that one
int UeObs();
int UeNet();
int UePinNet();  ///< the edit's first net, or else the probed pin of its first component
int UeComp();    ///< UeFrVia while the window's toolFlags say free vias or test points
}
int UeFrVia();

// Parts of the net dialog, on the nets of the open edit.
int UeNetReconnDialog();
int UeNetLayersDialog();
int UeNetWidthsDialog();
int UeNetLayerValuesDialog();  ///< spacings

// ---------------------------------------------------------------- selection by criteria
// What matches is put into the open edit.

int UeTextSelect();
int UeObsSelect();
int UeThruSelect();         ///< puts every padstack, key2 -1; matching layers have kPadSelected
int UiFrViaSelectDialog();  ///< in a graphic window it marks the matches and commits by itself

// ---------------------------------------------------------------- commands of what is selected

int CompObjCommand(int command);  ///< components; 1 when handled
int ConnObjCommand(int command);  ///< a pin or a connection

/// Replaces the open edit by one with a copy of its first component, or with a new component. In a
/// graphic window it stays open, elsewhere it is committed. 0: there is no copy and no edit.
int UcCompCopy();
/// Deletes the edit's components and joins their nets around them. In a graphic window the caller
/// commits or discards. 0 when the person declined.
int UcCompDelete(int ask);
/// Asks for a footprint that all components of the edit may take, and gives it to them: 1.
int UcCompSymSelect();

// ---------------------------------------------------------------- settings; 1 when accepted

int UiRouteOptions();
int UiFanoutOptions();
int UiDrcOptions();
int UiTestPointOptions();
int UiCleanupOptions();
int UiFrViaArrayDialog();  ///< into prefs.frvia...
int UiJumperSetup();

// ---------------------------------------------------------------- work that begins with a dialog

void UiPrintDialog();
int UiPolarArray();

void UiVerifyBoardDesign();
extern int verifyFromToolbar;  ///< set by the toolbar: the check runs without its options dialog

int UiFanoutBoard();
void UiFanoutArea();       ///< what the current window shows
void UiFanoutComponent();  ///< begins the mode in which one is picked
int UiFanoutSweeps();      ///< those that the strategies ask for; 0: autorouting must not go on
