// What a person sees of the router's work. Nothing here changes what it does, and without somebody
// watching nothing here does anything.
#pragma once

#include <chrono>

#include "zibdb/records.h"

/// Lets something happen twenty times a second at most, and only while somebody is watching.
class Glance {
 public:
  bool isDue();

 private:
  std::chrono::steady_clock::time_point last_;
};

void hideSpan(const DbConn& connection);  ///< the goal's, while it is being routed
void showSpan(const DbConn& connection);

void showGhost(const DbConn& path);  ///< thin and straightened, in place of the one before
