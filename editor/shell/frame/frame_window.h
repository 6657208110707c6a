// Messages of the frame, for those who make it and send to it.
#pragma once

#include <cstdint>

#include "platform/messages.h"
#include "zibdb/tools.h"

enum FrameMessage : int {
  kHelpRequest = kHelpMessage,  ///< wParam: the context, 0 for the contents
  kProgramsWrote,
};
constexpr int kFrameTimer = 1;

intptr_t FrameWndProc(void* window, int message, intptr_t wParam, intptr_t lParam);
intptr_t ClientWndProc(void* window, int message, intptr_t wParam, intptr_t lParam);

/// As the person likes it: over the whole area or not.
void placeFirstWindow();
