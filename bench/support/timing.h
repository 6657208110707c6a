// How long things take.
#pragma once

#include <chrono>
#include <cstdio>
#include <ctime>

/// Processor time, which a busy machine does not lengthen as it does that of the clock on the wall.
template <class Act>
double secondsOf(Act act) {
  const std::clock_t start = std::clock();
  act();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

/// By the clock on the wall: waiting for the disk counts.
template <class Act>
double millisecondsOf(Act&& act) {
  const auto start = std::chrono::steady_clock::now();
  act();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  return time.count();
}

/// Prints the time under the name of what was done, and returns it.
template <class Act>
double timed(const char* what, Act&& act) {
  const double time = millisecondsOf(act);
  std::printf("  %-38s %8.1f ms\n", what, time);
  return time;
}
