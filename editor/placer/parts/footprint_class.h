// What kind of package a footprint is, judged by the grid and the layers of its pads alone.
#pragma once

#include <vector>

#include "zibdb/numbers.h"

/// What ClassifySym has stored. A component without a footprint has no pads and no class.
struct FootprintStyle {
  int pads = 0;
  int footprintClass = 0;  ///< FootprintClass
  int flags = 0;           ///< FootprintFlag

  bool is(int classes) const { return footprintClass & classes; }
  bool isSurfaceMount() const { return flags & kFootprintSmd; }
};
FootprintStyle styleOf(const DbComp& component);

/// Every component has a footprint of its own; equal ones were copied from the same.
int originalFootprint(const DbComp& component);

/// The layers that a footprint's pads have copper on.
struct PadLayers {
  static constexpr int kSeveral = 0, kNone = -1;

  int only = kNone;  ///< the one layer of all pads, or one of the two above
  bool anyGoesThrough = false;
  bool anyOnBottom = false;

  bool isSurfaceMount() const { return !anyGoesThrough && only != kNone; }
  bool isOnBottom() const { return !anyGoesThrough && anyOnBottom; }
};
PadLayers padLayersOf(int footprint);

enum class PinRows { kNeither, kAlongY, kAlongX };  ///< on the board
PinRows compOrientation(const DbComp& component);

/// How far the pins of two neighbours are out of line; 0 is best.
double ClassCompScore(const DbComp& a, const DbComp& b);
