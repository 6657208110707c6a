// Zoom modes that wait for a click or a box. They lie over the running edit, which goes on
// afterwards.
#pragma once

#include "editor/shell/dispatch/modes.h"

int ZoomInMode(int command);
int ZoomOutMode(int command);
int ZoomWindowMode(int command);

void beginZoomMode(ChoiceHandler mode);
void endZoomMode();
