// Stands in for the phases and commands of placement until they are built.
#include "editor/placer/placer.h"

int ClusterAssign(const Selection&, int, int, int) { return 0; }
int ClusterPlace(const Selection&, int, int) { return 0; }
int PlaceComponents(const Selection&, int, int, int) { return 0; }
int MemoryPlace(const Selection&, int) { return 0; }
void PackComponents(const Selection&) {}
void SwapPins(const Selection&) {}
void RenameComponents(int, int, const Selection&) {}
int PlNext(int*, int) { return 0; }
int PlClearAlt() { return 0; }
void swapComp() {}
void placeInMatrix() {}
int UpSwap(int) { return 0; }
