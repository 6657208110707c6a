// The copper of some pads, and what must go so that other copper keeps off it.
#pragma once

#include <set>
#include <utility>
#include <vector>

#include "zibdb/copper.h"

using Pad = std::pair<int, int>;  ///< component and pad

class PadCopper {
 public:
  /// What is in their way: copper that touches them, or also that within the layer's spacing.
  enum Reach { kTouching, kTooNear };

  explicit PadCopper(Reach reach) : reach_(reach) {}

  void add(Pad pad);
  bool has(Pad pad) const { return pads_.contains(pad); }

  bool meetsVia(Point at, int padstack) const;
  bool meetsPad(Pad other) const;
  bool meets(const DbObs& placed) const;
  bool meetsRoute(RouteCorners route) const;  ///< any of its tracks and vias

  /// Unroutes the segments and takes away the vias that meet them; whether there were any.
  bool cutFrom(DbConn& connection) const;

 private:
  bool meets(int layer, const Figure& figure, int32_t DbLev::*spacing) const;

  const Reach reach_;
  std::set<Pad> pads_;
  std::vector<std::pair<int, Figure>> copper_;  ///< with its layer
};
