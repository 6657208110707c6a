// The sheets and the query window, and the commands for the objects selected in them.
#pragma once

#include "zibdb/records.h"

struct ProbedObject;
struct WinBlock;

// Kind handlers.
int StatViewProc(int command);
int LevViewProc(int command);
int ThruViewProc(int command);
int SymViewProc(int command);
int PackViewProc(int command);
int CompViewProc(int command);
int NetViewProc(int command);
int ColorViewProc(int command);
int ObsViewProc(int command);
int TextViewProc(int command);
int PsViewProc(int command);
int SfLayerViewProc(int command);
int SpacingViewProc(int command);
int SfViewProc(int command);
int SweepViewProc(int command);
int DrcViewProc(int command);
int AperViewProc(int command);
int DrillViewProc(int command);

int EditCommand(int command);  ///< of every sheet's window, before its kind handler
void EditSheetFree();          ///< the rows of the current sheet
// Both own the block from here on, also when they give 0.
int EditWindowCreate(WinBlock* block, int minimised);
int QueryWindowCreate(WinBlock* block, int minimised);

/// Makes an object the selected one of every window. 0 for kind 0 or id 0.
int SendProbe(int kind, int id, int subIndex, int broadcast);
extern "C" int UProbe(int kind, int id, int subIndex, int broadcast);
void setProbedEverywhere(const ProbedObject&);  ///< and tells nobody
void UiQueryUpdate();
void QueryFollowBoard();  ///< its report is renewed after the board's copper has changed

// For the selected object; 1 when handled.
int ThruObjCommand(int command);
int SymObjCommand(int command);
int ObsObjCommand(int command);
int TextObjCommand(int command);

/// Set after a Properties edit was committed: the probe that follows leaves selections as they are.
inline int SheetRefreshFlag = 0;
/// commitEdit at the end of Properties: probes the object again, repaints and says "Changed".
void commitProperties(int kind);
void markModified();  ///< after a change of the header or a strategy, which no table notices

/// A length in display units, in one of the shared text buffers.
const char* UiDoubleFromBase(double length);

// Rotations are in 1/60 degree: "90", "10 30'", "10.5", "30'".
int FormatRotation(char* text, int rotation);        ///< at least 12 characters; 1
int ParseRotation(const char* text, int* rotation);  ///< 0 after telling why; may be negative
int ParseRotationDbl(const char* text, double* rotation);
int NextRotation(int rotation);  ///< by the board's step and grid
int RotRound(double rotation);
