// The board's file: opening, saving, merging, backups, and what other programs send.
#pragma once

#include <cstdint>

int FileDispatch(int command);
int LoadStartupBoard();  ///< 0: the editor ends
void NewUntitledBoard();
int FileMaybeSave(int mode);  ///< offers to save what has changed; 0: do not go on
int FileSave(int checks, int oldFormat);
int FileSaveAs(int a, int b);
/// Between these two the board carries its own grid and map limits, as files must.
void checkEnvironment();
void restoreEnvironment();
extern "C" char* ReturnCurrentZibFilename();
extern char CurrentBoardName[];

int EmergencySave();  ///< "Backup0.zib"; 1 when written
void AutoBackupTick();
int RevmarkCheck(char* netlist);
int RunRevmark(char* netlist);
void BackAnnotate();

// Messages from other programs.
int PartnerMessage(intptr_t type, intptr_t text);
int ZorvaProbe(intptr_t wParam, intptr_t text);
void* FindSchematicWindow();
extern char pendingNetlist[];  ///< the file that the last message named, for command 30084
