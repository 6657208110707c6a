// The copper of a net as its connections hold it, for tests. It is worked out from the records
// alone, by plain geometry, so that it can judge what the library makes of them.
#pragma once

#include <initializer_list>
#include <vector>

#include "support/board.h"

constexpr int kAllLayers = 0;

/// Gives padstack `id` a round shape on one layer, or on all that carry tracks.
void definePadstack(int id, int radius, int layer = kAllLayers);

/// A new package with one pin of that type.
int packageOf(int pinType);

/// A corner of a route and what leads on from there.
struct Bend {
  Point at;
  int layer = 1;  ///< 0: unrouted
  int via = 0;
  int width = 480;
};

/// Stores a route as it is given. The ends are where the pads are unless `corners` say more.
int addRoute(PadOf from, PadOf to, const std::vector<Bend>& corners, const char* net = "N1");

struct TrackPiece {
  Point a, b;
  int layer;
  int width = 0;
};
struct ViaPlace {
  Point at;
  int padstack;
};
struct CopperImage {
  std::vector<TrackPiece> tracks;  ///< straight ones
  std::vector<ViaPlace> vias;      ///< free ones too
};

CopperImage copperOf(int net);
CopperImage copperOfObstacles();

/// Whether every point of the tracks and every via of `a` is in `b`, to a few units.
bool holdsAll(const CopperImage& b, const CopperImage& a);

struct PinGroups {
  std::vector<PadOf> pins;
  std::vector<int> group;  ///< by pin
  int count = 0;

  bool joined(PadOf a, PadOf b) const;
};

/// Pins that copper joins, wherever tracks of a layer touch or cross.
PinGroups groupsByTouch(int net);
/// Pins that the connections join by common corners; with `links`, also by unrouted pieces.
PinGroups groupsByCorners(int net, bool links);

int unroutedPieces(int net);
std::vector<int> connectionsOf(int net);  ///< by id
