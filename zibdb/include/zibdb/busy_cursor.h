// The hourglass while something takes long, then whatever was there.
#pragma once

#include "zibdb/tools.h"

class BusyCursor {
 public:
  BusyCursor() : before_(USetCursor(kCursorBusy)) {}
  ~BusyCursor() { USetCursor(before_); }
  BusyCursor(const BusyCursor&) = delete;
  BusyCursor& operator=(const BusyCursor&) = delete;

 private:
  const int before_;
};
