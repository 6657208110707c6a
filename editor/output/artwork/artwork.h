// What a plot shows, as plain shapes: made once from the board, then written by any device.
//
// The walk over the board gives base units. `placed` takes them to inches on the film, where all
// devices work. Nothing here knows a pixel.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

#include "editor/pour/pour.h"

/// Why something cannot be written truly. Nothing is written then; the text is for the person.
struct Refusal : std::runtime_error {
  using std::runtime_error::runtime_error;
};

namespace art {

struct Spot {
  double x = 0, y = 0;
  friend bool operator==(const Spot&, const Spot&) = default;
};

/// A pad that stands square: round, a rectangle or an oblong.
struct Flash {
  PadShape shape;
  Spot at;
  double width, height;
};

/// With round ends, as the next.
struct Stroke {
  Spot from, to;
  double width;
};

/// Counter-clockwise, at most half a turn.
struct Arc {
  Spot from, centre, to;
  double width;

  double radius() const;
  double sweep() const;  ///< radians
};

struct Area {
  std::vector<Spot> corners;  ///< the last is joined to the first
};

struct Mark {
  std::variant<Flash, Stroke, Arc, Area> shape;
  int layer = 0;
  uint32_t color = 0;
  bool isFill = false;  ///< of a pour or copper area
};

struct Box {
  Spot low, high;
};

struct Artwork {
  std::vector<Mark> marks;
  /// A plane: the marks are what is taken out of the copper inside `outline`.
  bool isNegative = false;
  std::vector<Spot> outline;       ///< empty when the board has none
  std::vector<PlaneJoint> joints;  ///< the pins and vias that join it

  Box box() const;  ///< around the centre lines of all marks
};

/// From the datum: mirrored, turned, scaled and shifted, in this order.
struct Placement {
  bool mirrored = false;
  int degrees = 0;  ///< counter-clockwise; quarter turns only
  int multiplier = 1, divisor = 1;
  int shiftX = 0, shiftY = 0;  ///< base units
};
Placement placementOf(const DbReport& job);

Artwork placed(Artwork artwork, const Placement& placement);

}  // namespace art
