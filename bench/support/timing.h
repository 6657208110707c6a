// Processor time, which a busy machine does not lengthen as it does that of the clock on the wall.
#pragma once

#include <ctime>

template <class Act>
double secondsOf(Act act) {
  const std::clock_t start = std::clock();
  act();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}
