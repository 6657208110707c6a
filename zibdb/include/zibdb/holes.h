// The holes of the board. They are the shapes of padstacks on the drill layer.
#pragma once

#include <optional>
#include <vector>

#include "zibdb/numbers.h"

/// Round, or an oblong for a slot; nothing when the padstack is not drilled.
std::optional<DbThruLev> holeOf(const DbThru& padstack);
/// Copper on several layers that no plated hole joins.
bool isBare(int padstack);
/// Whether copper on several layers would be joined. A board without a drill layer has no holes to
/// ask for.
bool joinsLayers(const DbThru& padstack);
/// Of a copper layer that has got the pads of another one: those that no plated hole joins to them.
/// How deep blind vias go, nobody has said.
void removeUnjoinedPads(int layer);
bool isBlind(int padstack);             ///< has no copper on an outer layer
int halfSizeOf(const DbThruLev& hole);  ///< of its drill
/// Half the size that a drill drawing on that layer marks: of the hole, or of what the padstack has
/// there. 0 when it has no mark.
int markedHalfSize(const DbThru& padstack, int drawing);

struct Hole {
  Point from, to;  ///< the same but for slots
  int halfSize;
  int padstack;
  bool isPlated;
  bool isVia;
};

/// Each place and size once. `undrilledVia`: the padstack of a via that has no hole, else 0.
std::vector<Hole> boardHoles(int* undrilledVia = nullptr);
