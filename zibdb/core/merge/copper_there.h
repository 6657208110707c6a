// The copper that a net has on the board before a file brings its own.
//
// A part of a board comes back with the tracks that it left with. They are not new, so nothing
// gives way to them. Some of them look otherwise in the file: where its board lacked a part, there
// may be a via in the place of the pad.
#pragma once

#include <vector>

#include "zibdb/copper_claim.h"

class CopperThere {
 public:
  struct Track {
    Point a, b, centre;  ///< the centre of an arc, else `a`
    int layer, width;
  };

  void add(const DbConn& route);
  void add(Point at, int padstack) { vias_.push_back({at, padstack}); }  ///< of a via or a pad

  /// Whether there is a via, or a pad that joins the same layers.
  bool hasVia(Point at, int padstack) const;
  /// What of that route is there as well. Whoever takes parts out of a board straightens small
  /// steps of the tracks that stay, so these may lie aside by so much, within the copper.
  RouteParts partsOf(RouteCorners route, double inches = 0.002) const;

 private:
  struct Via {
    Point at;
    int padstack;
  };

  bool joins(Point at, int layer, int other) const;
  static Track trackOf(RouteCorners route, int i);
  static bool isArc(const Track& track) { return track.centre != track.a; }
  bool holds(const Track& track, int reach) const;

  std::vector<Track> tracks_;
  std::vector<Via> vias_;
};
