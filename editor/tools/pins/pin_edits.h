// Changes of the picked pin's pad, in the open edit. The edit's first component is the picked one,
// and its entry's key2 the pin. Obstacles that are tied to a pin share its fate.
#pragma once

#include "zibdb/numbers.h"
#include "zibdb/pin.h"

Pin pickedPin();
bool pickedPinIsNew();

bool isPourSeed(Pin pin);  ///< as the board has it
void putPourSeed(Pin pin, bool isSeed);

void pickPinObstacles();
void pinMoveTo(Point place);  ///< in the footprint
void pinGoBack();             ///< to where the board has it
void pinRotatePad();
void pinDelete();
/// Opens an edit with a new last pin, like pin `model` (0: the first of all). False: refused.
bool pinAppend(int component, int model);
bool pinOverlapsAnother();
