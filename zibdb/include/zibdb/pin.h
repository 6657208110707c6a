// A pin: a pad of a component, as connections name their ends.
#pragma once

#include <compare>

#include "zibdb/board_tables.h"
#include "zibdb/numbers.h"

struct Pin {
  int component = 0;  ///< 0: a free end, or a node of the net
  int pad = 0;
  friend auto operator<=>(const Pin&, const Pin&) = default;
};

/// In the open edit. Of a component that has no such pad: its own place.
Point placeOf(Pin pin);
Point padPlace(const DbComp& component, int pad);

inline Pin fromPin(const DbConn& connection) { return {connection.fromComp, connection.fromPin}; }
inline Pin toPin(const DbConn& connection) { return {connection.toComp, connection.toPin}; }
inline void setFromPin(DbConn& connection, Pin pin) {
  connection.fromComp = int16_t(pin.component), connection.fromPin = int16_t(pin.pad);
}
inline void setToPin(DbConn& connection, Pin pin) {
  connection.toComp = int16_t(pin.component), connection.toPin = int16_t(pin.pad);
}

template <class Visit>
void eachEnd(const DbConn& connection, Visit visit) {  ///< without free ones
  if (connection.fromComp != 0) visit(fromPin(connection));
  if (connection.toComp != 0) visit(toPin(connection));
}

/// A component that is nothing but a via, or a test point: that is its only pin.
inline bool isFreeVia(const DbComp& component) { return component.freeVia & kFreeViaOrTestPoint; }
inline bool isFreeVia(int component) { return isFreeVia(*CompGetPtr(component)); }
