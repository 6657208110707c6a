// From the board to the marks of one plot.
#pragma once

#include <span>

#include "editor/output/artwork/artwork.h"

namespace art {

/// What a plane is to become.
enum class Planes {
  kAlone,   ///< a film of its own, to make copper from
  kMingled  ///< its cut-outs among all else, for a person to look at
};

/// What these colour rules show: the last rule that matches a thing decides, and what lies on the
/// global layer is shown unless a rule hides it. Throws a Refusal. Pours must have been refilled.
Artwork artworkOf(std::span<const DbColor> rules, Planes planes);

}  // namespace art
