// What back annotation needs to know after a renaming or a swap: what a component or a pin was when
// the schematic last saw it. However often it changes, the first state is kept.
#pragma once

#include "zibdb/records.h"

/// Of a component (pin 0), or of the pin whose net lies at this one now.
DbAttr formerName(int component, int pin);
/// Into the open edit, for that component and pin.
void putFormerName(DbAttr former, int component, int pin);
