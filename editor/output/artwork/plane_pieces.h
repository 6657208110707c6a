// In how many pieces the copper of a plane comes out of its film.
#pragma once

#include <span>

#include "editor/output/artwork/artwork.h"

namespace art {

/// A pin or via that joins the plane by the copper around its hole.
struct Joint {
  Point at;
  int radius;
};

/// For each joint a number that it shares with those in the same piece of copper.
std::vector<int> piecesOf(const Artwork& plane, std::span<const Joint> joints);

}  // namespace art
