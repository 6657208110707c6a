// Components in a circle.
#pragma once

#include <string>

#include "editor/edits/footprint_change.h"

namespace dialogs {

using namespace edits;

/// The point of a footprint that lies on the circle.
enum class Anchor { Origin = 1, PadCentre, FirstPad, Insertion };

/// Angles are 1/60 degree, counter-clockwise.
struct PolarArray {
  int footprint = 0;
  std::string firstName;
  int group = 0;
  int count = 1;
  Point centre, first;  ///< on the board
  Anchor anchor = Anchor::Origin;
  double step = 0;
  int startRotation = 0, rotationStep = 0, rotationOffset = 0;
};

/// Puts the members into the open edit. `picked`, when it has the array's footprint, is moved to be
/// the first.
void polarArrayCreate(const PolarArray& array, int picked, FootprintChange& change);

}  // namespace dialogs
