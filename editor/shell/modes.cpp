#include "editor/shell/modes.h"

ModeSlots Mode;
