// The loop that all of the editor runs in, and what other programs send into it.
#pragma once

/// Where the launcher enters. Gives the exit status.
extern "C" int EditorEntry(void* instance, void* previous, const char* commandLine, int showState);

/// Until somebody posts the end; the exit status. Whenever the queue has run empty the frame gets
/// IDM_IDLE once, then the active window gets it for each step of the busy handler.
int runMessageLoop();

/// What other programs have sent is acted on here only, never while a dialog is open: it may
/// replace the board.
void readProgramMessages();

extern void* editorInstance;
