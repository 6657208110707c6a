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
