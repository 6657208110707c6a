// The board's file: opening, saving, merging, backups, and what other programs send.
#pragma once

bool isBoardLoaded();  ///< the active database holds a board
int FileDispatch(int command);
int LoadStartupBoard();  ///< 0: the editor ends
void NewUntitledBoard();
void leaveOwnFolders();       ///< for the home folder, where a new board is begun
int FileMaybeSave(int mode);  ///< offers to save what has changed; 0: do not go on
/// These two give 1 when all of the board is in a file. `checks`: then offers back annotation.
int FileSave(int checks, int oldForm, int ask);  ///< under the board's name unless `ask`
int FileSaveAs(int, int);                        ///< in a chosen form
void FileSaveSilent();                           ///< the strategy, under its own name
/// Between these two the board carries its own grid and map limits, as files must.
void checkEnvironment();
void restoreEnvironment();
extern "C" char* ReturnCurrentZibFilename();
extern char CurrentBoardName[];

int EmergencySave(const char* path);  ///< 1 when written
void AutoBackupTick();
/// Offers to update the board when its netlist has changed, or takes up that other one. 1 when the
/// engineering-change program was started; its result comes back through PartnerMessage.
int RevmarkCheck(const char* netlist);
int RunRevmark(const char* netlist);

/// The merge program has no window. While it runs, this timer of the frame has the editor look
/// whether it has ended, and tell why it refused.
constexpr int kMergeTimer = 2;
void lookAtMerge();
bool takeEndOfMerge();  ///< true once, when that into the open board has ended well
void tellOfMerge();     ///< what it has cost and warns of, once the merged board is open
void forgetMerge();     ///< the person goes on without it
void BackAnnotate();    ///< hands the saved board to the schematic program and closes it

// Messages from other programs.
int PartnerMessage(int type, const char* file);
void openWrittenMeanwhile();  ///< a board that they wrote while something was held here
void takeUpMerge();           ///< also when its message was lost, as with an emptied folder
int ZorvaProbe(int number, const char* object);
void FindSchematicWindow();    ///< places the frame beside the schematic tool
extern char pendingNetlist[];  ///< the file that the last message named, for command 30084
