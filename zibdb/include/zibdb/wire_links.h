// A jumper is a part with two pads and a wire between them. Its two pins are joined without copper.
#pragma once

#include "zibdb/latest.h"

/// The connection that stands for the wire: from one pad of a jumper to the other.
inline bool isWireLink(const DbConn& connection) {
  return connection.fromComp > 0 && connection.fromComp == connection.toComp &&
         connection.fromPin != connection.toPin &&
         (latestComp(connection.fromComp).freeVia & kJumper);
}
