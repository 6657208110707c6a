// Stands in for the phases and commands of placement until they are built.
#include "editor/placer/placer.h"

void swapComp() {}
void placeInMatrix() {}
int UpSwap(int) { return 0; }
