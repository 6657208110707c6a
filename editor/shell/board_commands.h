// The board's file: opening, saving, merging, backups, and what other programs send.
#pragma once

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
int PartnerMessage(int type, const char* file);
int ZorvaProbe(int number, const char* object);
void FindSchematicWindow();    ///< places the frame beside the schematic tool
extern char pendingNetlist[];  ///< the file that the last message named, for command 30084
