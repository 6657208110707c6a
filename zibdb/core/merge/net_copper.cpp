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

void dropLooseTracks(DbConn& route, bool hasStart, bool hasEnd) {
  const int last = std::max(route.cornerCount - 1, 0);
  int reach = 0, back = last;
  while (hasStart && reach < last && route.corner[reach].layer != 0) ++reach;
  while (hasEnd && back > 0 && route.corner[back - 1].layer != 0) --back;
  for (int i = reach; i < back; ++i) route.corner[i].layer = 0;
  dropLoneVias(route);
}

bool isOutdated(const CopperTakenUp& takenUp, const CopperThere& there, DbConn& route) {
  if (!hasTrack(route) && !hasVia(route)) return false;
  RouteParts gone = takenUp.partsOf(route, there);
  const RouteParts stay = there.partsOf(route);
  for (int i = 0; i < route.cornerCount; i = nextCorner(route, i)) {
    const bool isVia = route.corner[i].via != 0 && !stay.vias.contains(i);
    const bool isTrack =
        i + 1 < route.cornerCount && route.corner[i].layer != 0 && !stay.tracks.contains(i);
    if ((isVia && !gone.vias.contains(i)) || (isTrack && !gone.tracks.contains(i))) return false;
  }
  std::erase_if(gone.vias, [&](int i) { return stay.vias.contains(i); });
  std::erase_if(gone.tracks, [&](int i) { return stay.tracks.contains(i); });
  takeOut(gone, route);
  return !gone.vias.empty() || !gone.tracks.empty();
}

bool readNewCopper(int connection, const CopperThere& there, DbConn& route) {
  ConnGet(connection, &route);
  takeOut(there.partsOf(route), route);
  return hasTrack(route) || hasVia(route);
}

bool haveTrackAt(Pin pad, const Connections& connections) {
  return std::ranges::any_of(connections, [&](int id) {
    const DbConn& route = *ConnGetPtr(id);
    const std::span<const DbCrn> tracks = segmentsOf(route);
    return !tracks.empty() && ((fromPin(route) == pad && tracks.front().layer != 0) ||
                               (toPin(route) == pad && tracks.back().layer != 0));
  });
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

void joinIfFinished(JoinedPins& joined, int connection) {
  const DbConn& route = *ConnGetPtr(connection);
  if (isFinished(route)) joined.join(route);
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
