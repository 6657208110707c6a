// What lies on a layer around a pour: placed on the board, in pour units, with its nets.
// Nothing else of the filling looks at the board's tables: what is left out here, neither the fill
// nor its check keeps off.
#pragma once

#include <functional>

#include "editor/pour/shapes/region.h"
#include "editor/pour/shapes/units.h"

namespace pour {

struct Neighbour {
  enum Sort {
    kText,
    kPad,
    kVia,
    kTrack,
    kZoneEdge,    ///< of another pour or a copper area
    kZoneInside,  ///< what those edges enclose
    kCutOut,
  };

  Sort sort = kText;
  Shape shape{};
  int net = 0;                     ///< 0: none
  int subnet = 0;                  ///< as of the last build
  int kind = 0, id = 0, part = 0;  ///< its record, and the pad or corner of that

  // Pads and vias.
  Vec origin{};
  Vec centre{}, size{};
  int angle = 0;
  bool isRound = false;
  bool isDirect = false;     ///< copper runs into it without ties
  bool isNoConnect = false;  ///< foreign even to its own net
  bool hasWideTies = false;

  // Zones and cut-outs.
  bool isPour = false;
  int priority = 0;
  double clearance = 0;
};

struct Surroundings {
  std::vector<Neighbour> neighbours;
  std::vector<Vec> trackEnds;  ///< where connections of the zone's net end on the layer
};

/// How far a pour's copper stays from other copper. Filling and checking both ask here.
class Clearances {
 public:
  Clearances(const DbObs& pour, const Units& units);

  double from(const Neighbour& neighbour) const;
  double fromTrackOf(int net) const { return std::max({own_, track_, ofNet(net)}); }
  double largest() const;

 private:
  double ofNet(int net) const { return net < int(byNet_.size()) ? byNet_[net] : 0; }

  std::vector<double> byNet_;
  int net_;
  double own_;  ///< what the pour asks for, or its net
  double pad_, via_, track_;
};

/// All that reaches into `window` on the layer of the zone, but for the zone itself. It is
/// added to `found`.
Surroundings surroundingsOf(const DbObs& zone, const Box& window, const Units& units,
                            Surroundings found = {});
/// Only the pads, vias and tracks of one net.
std::vector<Neighbour> copperOfNet(int net, int layer, const Box& window, const Units& units);

int netOf(const DbObs& obstacle);  ///< 0: none
double strokeWidthOf(const DbObs& zone, const Units& units);
const DbLev& layerOf(const DbObs& obstacle);  ///< the first for what lies on all

/// Visits the obstacles of the board and of its components that `wanted` picks, in their places.
void eachPlacedObstacle(const std::function<bool(const DbObs&)>& wanted,
                        const std::function<void(int id, DbObs& placed)>& visit);
/// The same for all pours and copper areas.
void GeoPoursWalk(const std::function<void(int id, DbObs& placed)>& visit);

}  // namespace pour
