// The goal's span. For the files of this room only.
#pragma once

#include "zibdb/records.h"

/// Whether the goal's two corners are a span of that connection.
bool hasSpan(const DbConn& connection);

/// Makes it reach from the first to the last segment in the window that may be routed anew.
/// Where locked corners cut that in pieces it is the first piece with a gap, else the first.
void ConnSpanInWindow(const DbConn& connection);

/// Whether a locked corner lies between those two: a path in their place would lose it.
bool hasLockBetween(const DbConn& connection, int first, int last);
