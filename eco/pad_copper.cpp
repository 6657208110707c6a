/*
 * Gathers the figures of chosen pads, layer by layer, and tests other copper against them. The
 * pads must be added before a question is asked, as an empty collection meets nothing. The public
 * tests make figures of a via, pad, obstacle or track and pass them to the private meets, where
 * reach_ decides whether nearness counts. cutFrom uses the same tests to unroute parts of a
 * connection, and changes only the caller's record.
 */
#include "eco/pad_copper.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/copper.h"

void PadCopper::add(Pad pad) {
  if (!pads_.insert(pad).second) return;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (LevGetPtr(layer)->flags & (kLayerDocument | kLayerDrill | kLayerUnused)) continue;
    if (const auto figure = Figure::pad(pad.first, pad.second, layer))
      copper_.emplace_back(layer, *figure);
  }
}

bool PadCopper::meets(int layer, const Figure& figure, int32_t DbLev::*spacing) const {
  return std::ranges::any_of(copper_, [&](const auto& own) {
    if (own.first != layer) return false;
    // A gap of 0 counts for either reach. For kTooNear, a gap that rounds to 7 meets a spacing of
    // 8, and one that rounds to 8 does not.
    const double between = gap(own.second, figure);
    return between == 0 || (reach_ == kTooNear && rounded(between) < LevGetPtr(layer)->*spacing);
  });
}

bool PadCopper::meetsVia(Point at, int padstack) const {
  return std::ranges::any_of(copper_, [&](const auto& own) {
    const DbThruLev& shape = ThruGetPtr(padstack)->level[own.first];
    return shape.shape != kShapeNone &&
           meets(own.first, Figure::pad(at, shape, 0), &DbLev::padToVia);
  });
}

bool PadCopper::meetsPad(Pad other) const {
  return std::ranges::any_of(copper_, [&](const auto& own) {
    const auto figure = Figure::pad(other.first, other.second, own.first);
    return figure && meets(own.first, *figure, &DbLev::padToPad);
  });
}

bool PadCopper::meets(const DbObs& placed) const {
  const ObstacleShape shape = shapeOf(placed);
  bool met = false;
  for (const auto& [layer, own] : copper_) {
    if (placed.layer != 0 && placed.layer != layer) continue;
    for (const ObstacleShape::Edge& edge : shape.edges)
      met |= meets(layer, edge.figure, &DbLev::trackToPad);
    // A pad deep inside a filled shape is far from its edges, so a point of the pad is tested as
    // well.
    met |= isFilledKind(placed.kind) &&
           IntPointPoly(rounded(own.spot[0].x), rounded(own.spot[0].y), &placed) != 0;
  }
  return met;
}

bool PadCopper::meetsRoute(RouteCorners route) const {
  for (int i = 0; i <= route.last(); i = nextCorner(route, i)) {
    if (route[i].via && meetsVia(placeOf(route[i]), route[i].via)) return true;
    if (i < route.last() && meets(route[i].layer, trackFigure(route, i), &DbLev::trackToPad))
      return true;
  }
  return false;
}

bool PadCopper::cutFrom(DbConn& connection) const {
  bool isCut = false;
  DbCrn* const corner = connection.corner;
  std::set<int> lostVias;
  for (int i = 0; i < connection.cornerCount; ++i) {
    if (corner[i].via == 0 || !meetsVia(placeOf(corner[i]), corner[i].via)) continue;
    corner[i].via = 0;
    lostVias.insert(i);
    isCut = true;
  }
  // With corners 0 to 3, a via lost at corner 2 takes track 2-3 with it, while 1-2 may stay. At
  // corner 3 no track begins, so 2-3 goes instead.
  for (int i = 0, end; i + 1 < connection.cornerCount; i = end) {
    end = nextCorner(connection, i);
    // A track goes with its via, or the connection would count as routed across the break.
    const bool isBroken =
        lostVias.contains(i) || (end == connection.cornerCount - 1 && lostVias.contains(end));
    if (!isBroken && !meets(corner[i].layer, trackFigure(connection, i), &DbLev::trackToPad))
      continue;
    for (int k = i; k < end; ++k) corner[k].layer = 0;
    isCut = true;
  }
  return isCut;
}
