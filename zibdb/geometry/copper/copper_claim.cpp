/*
 * Holds copper claimed for nets, as figures by layer, and tells which other copper meets it. The
 * add methods fill copper_, and areas_ for the insides of filled shapes; the questions about a
 * via, pad, shape or route are broken into figures and put to the meets that takes a layer. reach_
 * sets what counts: contact alone, or spacing too. cutFrom and cutViasFrom use the same answers to
 * strip a connection of what is in the way, without storing it.
 */
#include "zibdb/copper_claim.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/lengths.h"

namespace {

template <class Visit>
void eachCopperLayer(Visit visit) {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!(LevGetPtr(layer)->flags & (kLayerDocument | kLayerDrill | kLayerUnused))) visit(layer);
}

// `end` is the corner where the next track starts, and keeps its layer. The centre of an arc lies
// between and loses its layer with the track.
void unroute(DbConn& connection, int from, int end) {
  for (int i = from; i < end; ++i) connection.corner[i].layer = 0;
}

}  // namespace

void CopperClaim::add(Pin pad, int net, FormerNet former) {
  add(pad, PlacedPad(*CompGetPtr(pad.component), pad.pad), net, former);
}

void CopperClaim::add(Pin pad, const PlacedPad& placed, int net, FormerNet former) {
  // A pad counts once: adding it again with another net changes nothing.
  if (!pads_.insert(pad).second) return;
  eachCopperLayer([&](int layer) {
    if (const auto figure = placed.figure(layer))
      add(layer, *figure, placed.objClass(), net, former);
  });
}

void CopperClaim::add(const DbConn& route, int net, FormerNet former) {
  for (int i = 0; i < route.cornerCount; ++i) {
    const DbCrn& corner = route.corner[i];
    if (corner.via == 0) continue;
    eachCopperLayer([&](int layer) {
      if (const ViaShape via = viaShape(corner.via, layer))
        add(layer, via.figure(placeOf(corner)), kViaClass, net, former);
    });
  }
  for (int i = 0; i + 1 < route.cornerCount; i = nextCorner(route, i)) {
    const int layer = route.corner[i].layer;
    if (layer == 0) continue;
    add(layer, trackFigure(route, i), kTrackClass, net, former);
    for (const Figure& line : teardropsOf(route, i)) add(layer, line, kTrackClass, net, former);
  }
}

void CopperClaim::add(const ObstacleShape& drawn, int net, FormerNet former) {
  eachCopperLayer([&](int layer) {
    for (const ObstacleShape::Edge& edge : drawn.edgesOn(layer))
      add(layer, edge.figure, drawn.objClass(), net, former);
  });
  // The edges are added in any case, the inside only when the net is new: net 3 with former net 3
  // adds no area.
  if (isFilledKind(drawn.kind) && former != net) areas_.emplace_back(drawn, net);
}

/// All of the figure, or its edges meet.
bool CopperClaim::covers(const ObstacleShape& drawn, const Figure& figure) {
  // One spot will do only because the callers compare edges as well: a figure partly inside would
  // meet an edge.
  return drawn.holds({rounded(figure.spot[0].x), rounded(figure.spot[0].y)});
}

bool CopperClaim::meets(int layer, const Figure& figure, ObjClass kind, int net) const {
  for (const auto& [area, own] : areas_)
    if ((own == 0 || own != net) && area.isOn(layer) && covers(area, figure)) return true;
  const std::vector<Piece>& copper = copper_[layer];
  if (copper.empty()) return false;
  const Extents box = figure.extents();
  // The margin must be no smaller than the spacings objSpacing can give for this kind, or pieces
  // too near would be dropped by their boxes before the gap is measured.
  const int margin = reach_ == kTooNear ? MzLevTable[layer].rowMax[kind] : 0;
  return std::ranges::any_of(copper, [&](const Piece& own) {
    if (!own.keepsOff(net) || !areWithin(own.box, box, margin + 1)) return false;
    const double between = gap(own.figure, figure);
    if (between == 0 || reach_ == kTouching) return between == 0;
    // Copper that changed nets is held to spacing only against its former net. If it went from 3
    // to 5, net 3 is new to it, while net 8 was foreign before and counts on contact alone.
    return (!own.former || (net != 0 && net == own.former)) &&
           isTooClose(between, objSpacing(layer, own.kind, own.net, kind, net)) &&
           !hasBeenAsNear(layer, figure, net, own.net, between);
  });
}

/// To copper that is in the net `own` now. The tracks of a pad may be a little wider than it.
bool CopperClaim::hasBeenAsNear(int layer, const Figure& figure, int net, int own,
                                double between) const {
  // A piece 5 thousandths of an inch away is excused if copper now in the same net, but formerly
  // in one other than `net`, lies within 6.
  const int hair = lengthOfInches(0.001);
  return std::ranges::any_of(copper_[layer], [&](const Piece& there) {
    return there.former && there.former != net && there.net == own &&
           gap(there.figure, figure) <= between + hair;
  });
}

bool CopperClaim::meetsVia(Point at, int padstack, int net) const {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    const ViaShape via = viaShape(padstack, layer);
    if (via && meets(layer, via.figure(at), kViaClass, net)) return true;
  }
  return false;
}

bool CopperClaim::meetsPad(Pin other, int net) const {
  const PlacedPad placed(*CompGetPtr(other.component), other.pad);
  for (int layer = 1; placed && layer <= boardHeader().layerCount; ++layer) {
    const auto figure = placed.figure(layer);
    if (figure && meets(layer, *figure, placed.objClass(), net)) return true;
  }
  return false;
}

bool CopperClaim::meets(const ObstacleShape& drawn, int net) const {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    for (const ObstacleShape::Edge& edge : drawn.edgesOn(layer))
      if (meets(layer, edge.figure, drawn.objClass(), net)) return true;
    if (!isFilledKind(drawn.kind) || !drawn.isOn(layer)) continue;
    // The edge test misses a piece wholly inside a filled shape. Lying inside is enough here,
    // whatever the spacing.
    for (const Piece& own : copper_[layer])
      if (own.keepsOff(net) && covers(drawn, own.figure)) return true;
  }
  return false;
}

bool CopperClaim::meetsRoute(RouteCorners route, int net) const {
  for (int i = 0; i <= route.last(); i = nextCorner(route, i)) {
    if (route[i].via && meetsVia(placeOf(route[i]), route[i].via, net)) return true;
    if (i < route.last() && meets(route[i].layer, trackFigure(route, i), kTrackClass, net))
      return true;
  }
  return false;
}

bool CopperClaim::cutFrom(DbConn& connection, const RouteParts& except) const {
  // Vias go first: tracks that lose their layer with them are then skipped as unrouted.
  bool isCut = cutViasFrom(connection, except);
  for (int i = 0, end; i + 1 < connection.cornerCount; i = end) {
    end = nextCorner(connection, i);
    const int layer = connection.corner[i].layer;
    const auto meetsClaim = [&](const Figure& figure) {
      return meets(layer, figure, kTrackClass, connection.net);
    };
    if (layer == 0 || except.tracks.contains(i) ||
        !(meetsClaim(trackFigure(connection, i)) ||
          std::ranges::any_of(teardropsOf(connection, i), meetsClaim)))
      continue;
    unroute(connection, i, end);
    isCut = true;
  }
  return isCut;
}

bool CopperClaim::cutViasFrom(DbConn& connection, const RouteParts& except) const {
  std::set<int> lost;
  for (int i = 0; i < connection.cornerCount; ++i) {
    DbCrn& corner = connection.corner[i];
    if (corner.via == 0 || except.vias.contains(i) ||
        !meetsVia(placeOf(corner), corner.via, connection.net))
      continue;
    corner.via = 0;
    lost.insert(i);
  }
  // A lost via takes the track that starts at it. With corners 0 to 3 and no arcs, via 1 takes
  // track 1 to 2 and leaves 0 to 1; no track starts at via 3, so it takes 2 to 3.
  for (int i = 0, end; i + 1 < connection.cornerCount; i = end) {
    end = nextCorner(connection, i);
    // A track goes with its via, or the connection would count as routed across the break.
    if (lost.contains(i) || (end == connection.cornerCount - 1 && lost.contains(end)))
      unroute(connection, i, end);
  }
  return !lost.empty();
}
