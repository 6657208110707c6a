#include "zibdb/core/merge/net_copper.h"

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/holes.h"
#include "zibdb/scratch.h"

void takeOut(const RouteParts& parts, DbConn& route) {
  for (const int i : parts.vias) route.corner[i].via = 0;
  for (const int i : parts.tracks)
    for (int k = i, end = nextCorner(route, i); k < end; ++k) route.corner[k].layer = 0;
}

void dropLoneVias(DbConn& route) {
  int before = 0;
  for (DbCrn& corner : std::span(route.corner, size_t(route.cornerCount))) {
    if (before == 0 && corner.layer == 0) corner.via = 0;
    before = corner.layer;
  }
}

bool isFinished(const DbConn& route) {
  if (route.fromComp == 0 || route.toComp == 0) return false;
  const std::span<const DbCrn> tracks = segmentsOf(route);
  for (size_t i = 0; i < tracks.size(); ++i) {
    const bool changesLayer = i > 0 && tracks[i].layer != tracks[i - 1].layer;
    if (tracks[i].layer == 0 || (changesLayer && tracks[i].via == 0)) return false;
  }
  return true;
}

NetPlanes::NetPlanes(int net) : hasLayer_(!attributesOf(kAttrNetPlane, kKindNet, net).empty()) {
  const auto isPour = [net](const DbObs& drawn) {
    return drawn.kind == kObsCopperPour && drawn.net == net;
  };
  for (const auto& [id, component] : placedObstacles(isPour))
    pours_.push_back(obstacleShape(id, component));
}

bool NetPlanes::hold(Point at, int padstack) const {
  const bool isDrilled = holeOf(*ThruGetPtr(padstack)).has_value();
  return (hasLayer_ && isDrilled) || std::ranges::any_of(pours_, [&](const ObstacleShape& pour) {
           return (isDrilled || hasShapeOn(padstack, pour.layer)) && pour.holds(at);
         });
}

bool NetPlanes::hold(Pin pin) const {
  const PlacedPad placed(*CompGetPtr(pin.component), pin.pad);
  if (isFreeVia(pin.component)) return hold(placed.at, placed.padstack);
  return hasLayer_ && holeOf(*ThruGetPtr(placed.padstack)).has_value();
}

/// Where a route has a gap, two ways are left of it.
std::vector<Way> waysOf(const DbConn& route, const NetPlanes& planes) {
  const int last = route.cornerCount - 1;
  const auto wayAlong = [&](int first, int end) {
    Way way;
    const auto add = [&](Pin pad) {
      if (pad.component == 0) return;
      way.push_back(pad);
      if (planes.hold(pad)) way.push_back(kPlanes);
    };
    if (first == 0) add(fromPin(route));
    if (end == last) add(toPin(route));
    for (int i = first; i <= end; ++i)
      if (const DbCrn& corner = route.corner[i]; corner.via != 0)
        if (planes.hold(placeOf(corner), corner.via)) way.push_back(kPlanes);
    return way;
  };
  int reach = 0, back = last;
  while (reach < last && route.corner[reach].layer != 0) ++reach;
  if (reach == last) return {wayAlong(0, last)};
  while (route.corner[back - 1].layer != 0) --back;
  return {wayAlong(0, reach), wayAlong(back, last)};
}

void settleEnds() {
  const ScratchConn route;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    ConnGet(id, route.get());
    if (route->cornerCount < 2) continue;
    bool isBeside = false;
    const auto settle = [&](Pin pin, DbCrn& end) {
      if (pin.component == 0) return;
      const Point at = PlacedPad(*CompGetPtr(pin.component), pin.pad).at;
      if (at == placeOf(end) || !isSamePlace(at, placeOf(end))) return;
      moveTo(end, at);
      isBeside = true;
    };
    settle(fromPin(*route), route->corner[0]);
    settle(toPin(*route), route->corner[route->cornerCount - 1]);
    if (isBeside) ConnPut(id, route.get());
  }
}
