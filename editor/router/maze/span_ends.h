// The goal's span. For the files of this room only.
#pragma once

#include "zibdb/records.h"

/// Whether the goal's two corners are a span of that connection.
bool hasSpan(const DbConn& connection);

/// Makes it reach from the first to the last segment in the window that may be routed anew.
void ConnSpanInWindow(const DbConn& connection);
