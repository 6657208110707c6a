// The dialogs for one object's properties and for the settings of routing, fan-out and printing.
#pragma once

#include "zibdb/records.h"

// Each edits what the caller has put into the open edit; 1 when it was accepted.
extern "C" {
int UeLevel();
int UeText();
int UeSym();
int UeObs();
int UeNet();
int UePinNet();
int UeComp();
}

int CompObjCommand(int command);  ///< for the selected component; 1 when handled
int ConnObjCommand(int command);  ///< for the selected pin or connection

int ColorViewProc(int command);  ///< kind handler of the colour sheet

void UiPrintDialog();
void UiRouteOptions();
void UiFanoutOptions();
void UiTestPointOptions();
void UiFrViaArrayDialog();
void UiJumperSetup();
void UiPolarArray();

void UiVerifyBoardDesign();
extern int verifyFromToolbar;  ///< set by the toolbar: the check runs without its options dialog

int UiFanoutSweeps();  ///< 0 when autorouting must not go on
