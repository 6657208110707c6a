// The copper that one side has of a net, to find what the other one has as well.
//
// A part of a board comes back with the tracks that it left with. They are not new, so nothing
// gives way to them. Some of them look otherwise in the file: where its board lacked a part, there
// may be a via in the place of the pad.
#pragma once

#include <vector>

#include "zibdb/copper_claim.h"

/// Whether the one has copper on all layers on which the other has.
bool joinsLayersOf(int padstack, int other);

class CopperThere {
 public:
  /// Of a net that the file may have only in part.
  explicit CopperThere(bool isPartial) : isPartial_(isPartial) {}

  void add(const DbConn& route);
  void add(Point at, int padstack);  ///< a via or a pad

  /// Whether there is a via, or a pad that joins the same layers.
  bool hasVia(Point at, int padstack) const;
  /// What of that route is there as well.
  RouteParts partsOf(RouteCorners route) const;

 private:
  const bool isPartial_;
  struct Via {
    Point at;
    int padstack;
  };
  struct Piece {
    Figure figure;
    Extents box;
    int layer, width;
  };

  bool holds(const Figure& track, int layer, int width) const;

  std::vector<Via> vias_;
  std::vector<Piece> pieces_;  ///< of tracks and pads
};
