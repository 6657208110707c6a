// Boxes, dialogs, file dialogs, other programs and cursors.
#pragma once

#include "records.h"

// ---------------------------------------------------------------- boxes and interruption
// In batch mode no box is shown and every question counts as answered yes.

void UMessage(const char* text);
void UWarning(const char* caption, const char* text);
int UAskOkCancel(const char* text);
int UAskYesNo(const char* text);
int UAskString(const char* prompt, const char* initial, char* text);  ///< at most 255 characters
void UBeep();
void* UMessageOwner(void* window);  ///< the window that owns a box opened from `window`
void UWaitCursor();

/// Long work clears the key states, polls between its steps and stops at any other answer than 0:
/// 27 when Escape was pressed now, 1 when it was since the states were cleared.
void UClearKeyStates();
int AskInterrupt();
int AskInterruptKeys();            ///< the letters I and O interrupt too
void UStopRequest(int requested);  ///< 1: the next poll finds an interruption

/// A waiting box with (withCancel 1) or without a Cancel button.
void UMessageOpen(const char* text, int withCancel);
void UMessageSetText(const char* text);
void UMessageClose();

// ---------------------------------------------------------------- dialogs described in code
// UDCreate begins a dialog, the adders fill it in reading order, UDRun shows it and ends it.

using DialogCallback = int (*)(int reason);  ///< 1 for OK: the dialog closes when it returns 1

int UDCreate(DialogCallback callback, int titleId, const char* title);
int UDAddItem(int kind, int id, const char* text, int row, int enabled);
int UDAddEdit(int kind, int id, int row, int width, const char* text, int number, int enabled);
int UDAddSpace(int row);
int UDRun();  ///< not 0 when it was closed with OK
int UDGetText(int id, char* text, int size);

// ---------------------------------------------------------------- batch tools

/// Runs EcoMain as a program without a visible window; the result is its exit code.
int ToolWinMain(void* instance, void* previous, const char* commandLine, int showState);
void ToolFatalCleanup(int status);
void EcoMain();  ///< the program's own: all its work, from the command line

// ---------------------------------------------------------------- other programs

/// Names of the messages that the programs send each other.
constexpr const char* kFileMessage = "quorbent";  ///< its number is a FileMessageType
constexpr const char* kSelectInSchematic = "ZorvaBrekToPikSimpleSelect";
constexpr const char* kSelectOnBoard = "ZorvaPikToBrekSimpleSelect";
enum FileMessageType { kNetlistWritten = 1, kBoardWritten = 2 };

/// Tells all running programs of the suite about a file, by its full path.
void BroadcastAtom(int type, const char* file);
void ProbeSchematic(const char* probe);

/// Starts a program of the suite or of the search path and does not wait for it. The arguments
/// are split at blanks outside double quotes; no shell sees them. 0 when it cannot be started.
int IpcSpawn(const char* program, const char* arguments);
void RunNotepad(const char* file);  ///< shows a text file
int UFileTimestamp(const char* path);

// ---------------------------------------------------------------- preferences and help

void UGetProfileString(const char* section, const char* key, char* value, int size);
void USetProfileString(const char* section, const char* key, const char* value);
int UGetProfileBool(const char* section, const char* key);

void UPostCommand(int id);   ///< to the current window
int USetCursor(int number);  ///< 0 to 8; returns the previous one
int UGetTicks();             ///< milliseconds

enum HelpCommand { kHelpContext = 1, kHelpQuit = 2, kHelpFinder = 11 };  ///< finder: the contents
void UHelp(int command, int data);
void UHelpContext(int id);
int UHelpObjectKind(int kind);  ///< help on a part of a window's edge; 0 when there is none
void UHelpQuit();
