// Finding components under the pointer, for the tools that pick more than components.
#pragma once

#include "zibdb/records.h"

struct ComponentHit {
  int component = 0;  ///< 0: none
  int pad = 0;        ///< 0 for a cluster
  int layer = 0;
};
ComponentHit componentAtPointer();

/// Lets the person choose one of the components that wait to be placed; 0 when cancelled.
int initPickDialog(int proposal, int count, const int* candidates);
