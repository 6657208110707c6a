// The menu of work that runs by itself: each item prepares an area or a tool, then leads to the
// command that does it.
#pragma once

constexpr bool isAutoMenuCommand(int command) { return command >= 29604 && command <= 29698; }
void FrameMenuRelay(int command);
