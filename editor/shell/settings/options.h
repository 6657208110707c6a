// The Options menu, the command recorder, the last messages, and names that belong together.
#pragma once

#include <cstdint>

namespace platform {
struct Message;
}

int UiOptionsCommand(int command);  ///< 1 when it has used the command

int RecorderOpen(const char* file);
void RecorderMenu(int command);
void RecorderClose();
extern int RecorderActive;

void MsgHistoryAdd(void* window, int message, intptr_t wParam, intptr_t lParam);
void MsgHistoryDump();
void UTraceMessage(const char* text, int message, intptr_t wParam, intptr_t lParam);

void DebugBoxShow(int id);  ///< 10000: a box that shows the commands it gets
int DebugBoxMessage(const platform::Message& message);  ///< 1 when it was for that box

int NamePatternAsk();
/// Strict: the pattern is as long as the name, but for '?' at its end.
int NamePatternMatch(const char* name, int strict);
/// Takes the other parts of a lettered group, such as a dimension, into the open edit.
int TouchSuffixSiblings(int kind, const void* record);
