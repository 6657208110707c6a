// How long things take.
#pragma once

#include <chrono>
#include <cstdio>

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
