// The menu of work that runs by itself: each item prepares an area or a tool, then leads to the
// command that does it.
#pragma once

#include "editor/shell/commands.h"

constexpr bool isAutoMenuCommand(int command) {
  return command >= cmd::kAutoRefreshAll && command <= cmd::kAutoPostProcess;
}
void FrameMenuRelay(int command);
