// Stands in for the sliding of segments until it is built.
#include "editor/routing/hand.h"

void SplitInit(int) { dropHeld(); }
