// For what writes the tables directly and cannot be undone.
#pragma once

#include "zibdb/overlay.h"

/// There is nothing to undo afterwards: the undo buffer's records would not fit the board any more.
inline void forgetUndo() {
  AltClearRevert();
  AltPush();
  AltPop(0);
}
