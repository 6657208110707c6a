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

// ---------------------------------------------------------------- batch tools

/// Runs the main routine of a program without a visible window; the result is its exit code.
int ToolWinMain(void* instance, void* previous, const char* commandLine, int showState);
void ToolFatalCleanup(int status);
