// The room that some copper takes, and what must go so that other copper keeps off it.
#pragma once

#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "zibdb/drawn_copper.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

/// Some vias and segments of a route, by the corners where they stand or begin.
struct RouteParts {
  std::set<int> vias, tracks;
};

class CopperClaim {
 public:
  /// What is in its way: copper that touches it, or also that within the spacing. For that
  /// MzLevTable must be the board's.
  enum Reach { kTouching, kTooNear };

  explicit CopperClaim(Reach reach) : reach_(reach) {}

  /// The net in which copper lay in the same place before; nothing for copper that is new there.
  ///
  /// Whatever is near to such copper has been so all the time, so it need not go. If the copper has
  /// changed its net, two things must: what touches it, and what is near of its former net, which
  /// could lie nearer than others may. New tracks that lead there may come as near to its
  /// neighbours as it is itself.
  using FormerNet = std::optional<int>;

  // Copper of this net is not in the way; with 0, that of any net is.
  void add(Pin pad, int net = 0, FormerNet former = {});  ///< where it lies now
  void add(Pin pad, const PlacedPad& placed, int net = 0, FormerNet former = {});
  void add(const DbConn& route, int net, FormerNet former = {});
  void add(const ObstacleShape& drawn, int net, FormerNet former = {});

  bool has(Pin pad) const { return pads_.contains(pad); }
  bool meetsVia(Point at, int padstack, int net = 0) const;
  bool meetsPad(Pin other, int net = 0) const;
  bool meets(const ObstacleShape& drawn, int net = 0) const;
  bool meetsRoute(RouteCorners route, int net = 0) const;  ///< any of its tracks and vias

  /// Unroutes the segments and takes away the vias that meet it; whether there were any.
  bool cutFrom(DbConn& connection, const RouteParts& except = {}) const;
  /// The same for vias, with the tracks at them.
  bool cutViasFrom(DbConn& connection, const RouteParts& except = {}) const;

 private:
  struct Piece {
    Figure figure;
    Extents box;
    ObjClass kind;
    int net;
    FormerNet former;

    bool keepsOff(int other) const { return (net == 0 || net != other) && former != net; }
  };
  void add(int layer, const Figure& figure, ObjClass kind, int net, FormerNet former = {}) {
    copper_[layer].push_back({figure, figure.extents(), kind, net, former});
  }
  bool meets(int layer, const Figure& figure, ObjClass kind, int net) const;
  bool hasBeenAsNear(int layer, const Figure& figure, int net, int own, double between) const;
  static bool covers(const ObstacleShape& drawn, const Figure& figure);

  const Reach reach_;
  std::set<Pin> pads_;
  std::vector<Piece> copper_[kMaxLayers + 1];
  std::vector<std::pair<ObstacleShape, int>> areas_;  ///< with their nets
};
