// Error reports: the one way in which the library fails.
#include "zibdb/base.h"

uint8_t DebugMode = 0;
uint8_t DebugEnabled = 0;
