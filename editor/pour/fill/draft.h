// A fill while it is being made: what its steps share.
#pragma once

#include "editor/pour/fill/fill.h"
#include "editor/pour/fill/surroundings.h"

namespace pour {

/// Thrown out of any step when Escape was pressed.
struct Interruption {};
/// Thrown when the copper would touch what it must stay away from.
struct NoClearance {};

constexpr int kNobody = -1;

struct Piece {
  Curve curve;
  Stroke::Role role;
  int source;  ///< the neighbour that it borders or ties
  double width;
};

struct KeepOff {
  Region region;
  int source;  ///< a neighbour; nobody: the margin inside the zone's own outline
  bool hasBorder;
  bool stopsTies;
};

struct Touch {
  const Neighbour* copper;  ///< of the zone's net
  std::vector<int> islands;
};

/// The long lists. One fill hands them on to the next: fresh memory costs more than the geometry.
struct Lists {
  Surroundings around;
  std::vector<KeepOff> keepOffs;
  std::vector<Piece> pieces;
};

struct Draft : Lists {
  Draft(const DbObs& zone, const Units& units, std::shared_ptr<const Polygon> outline);
  ~Draft();

  const DbObs& zone;
  const Units& units;
  const Region inside;
  const int net;  ///< 0: none
  const double width;
  const Clearances clearances;

  Grid keepOffGrid;
  std::vector<int> tied;  ///< own pads and vias that have a ring
  std::vector<Touch> touches;

  bool isolatesOwnTracks() const { return zone.flags & kObsIsolatesOwn; }
  bool growsFromSeedsOnly() const { return zone.flags & kObsFromSeedsOnly; }
  bool isOwn(const Neighbour& other) const {
    return net != 0 && other.net == net && !other.isNoConnect;
  }
  double tieWidthFor(const Neighbour& land) const;

  void add(const Piece& piece);  ///< throws bad_alloc beyond what a fill may take
  void step();                   ///< from every long loop: looks for Escape now and then

 private:
  unsigned steps_ = 0;
};

bool isSeedPin(const Neighbour& pad);

/// How near the tip of a tie must come to the centre line of its ring: their copper overlaps.
inline double tieReach(const Draft& draft, double tieWidth) {
  return std::max(draft.width, tieWidth) / 2;
}

void GeoCheckClearance(double clearance);  ///< throws NoClearance
void makeKeepOffs(Draft& draft);
void layBorders(Draft& draft);
void layScanLines(Draft& draft);
void GeoAddTies(Draft& draft);
void GeoAreaSubnets(Draft& draft);    ///< finds the touches
void GeoIslandsRemove(Draft& draft);  ///< the same, and drops the islands that have no seed
std::vector<DbError> GeoPourPadCheck(const Draft& draft);  ///< own pads that nothing reaches

}  // namespace pour
