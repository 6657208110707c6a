// What must be true of a database's header, whoever brings it: a caller or a file.
#pragma once

#include "zibdb/records.h"

/// An error code with the value to report; code 0 means that there is none.
struct HeaderFault {
  int code = 0;
  int value = 0;
  explicit operator bool() const { return code != 0; }
};

/// Checks `header`, gives missing settings their defaults and works out the display digits,
/// unless the display settings are those of `stored`. The header is usable only without fault.
HeaderFault completeHeader(dbView& header, const dbView& stored);

/// Whether a board may have a base unit of so many inches.
constexpr bool isPossibleUnit(double inches) { return inches >= 1e-9 && inches <= 1e3; }

/// Far beyond any board, and small enough for sums of three.
constexpr int32_t kFarthest = 1 << 29;
/// The same inside a footprint, where lengths add up and are turned.
constexpr int32_t kFarthestInFootprint = 1 << 27;
