// The menu of work that runs by itself: each item prepares an area or a tool, then leads to the
// command that does it.
#pragma once

void FrameMenuRelay(int command);
