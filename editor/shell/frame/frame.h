// The frame: the window around all others, and what everybody may ask of it.
//
// Commands reach it as WM_COMMAND. What neither it nor the options take goes to the active window.
#pragma once

#include "platform/menus.h"
#include "platform/windows.h"

extern void* ApplicWindow;  ///< the frame; null before it opens and after it has shut down
extern void* ClientWindow;  ///< the area in which the other windows live

/// Height of the bars over and under the area, 0 while there is none. Whoever makes the bar sets
/// it.
extern int toolbarHeight;
extern int infoHeight;

/// Set by everything a person does; the timed backup counts only such time, and clears it.
extern int UserActive;

/// While set, the next click or command is asked about, not carried out.
extern int helpPickMode;
void setHelpPick(int on);  ///< with its cursor, or the arrow again
/// For whoever gets such a click: ends the mode and opens the help.
void helpOnPicked(int context);

/// The database of the board. Whoever replaces it by another one calls
/// noteBoardDatabase at once; after a fault it is what gets saved, whatever is active then.
extern int BoardDb;
void noteBoardDatabase();  ///< the active database is the board's from now on

int InitFrame(int showState);              ///< 1, or 0 after telling why the editor cannot start
extern "C" int FrameCommand(int command);  ///< 1 when the frame has used it
int doKeyDown(int virtualKey, uint32_t keyData);  ///< 1 when the key had a command
void FrameArrange(void* window, int sizeType, intptr_t packedSize);
void OpenWithShell(const char* fileOrAddress);
void WinAreaToVisible();  ///< without a drag box, the visible area counts as one

inline void sendToFrame(int command) {
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, command);
}
/// What a command does that only leads to another one.
template <int command>
void leadsTo() {
  sendToFrame(command);
}
inline void postToFrame(int command) { platform::postCommand(ApplicWindow, command); }

inline void* activeWindow() { return platform::activeChildFrame(ClientWindow); }

// ---------------------------------------------------------------- coming and going

/// What the program ends with, 0 for success. A batch run that fails sets it.
extern int exitStatus;

[[noreturn]] void FatalRestart(int status);  ///< saves the board and starts the editor anew
void FrameShutDown();                        ///< gives the library back, once
void LogOpenWindows();
extern "C" int NotCompatibleDLL(const char* component, const char* version);
