// Until their own files are there, these calls do nothing, so that boards can be loaded. A real
// definition takes the place of a weak one when the library is linked; this file goes with the
// last of them.
#include "zibdb/geometry.h"

#define AWAITED __attribute__((weak))

AWAITED void NetSegRepair() {}
