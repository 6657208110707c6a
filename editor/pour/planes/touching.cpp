// Most of a net hangs together already, since its tracks end in its pads. So only pieces that do
// not, and whose boxes meet, are measured.
#include "editor/pour/planes/touching.h"

#include <map>
#include <vector>

#include "editor/pour/planes/planes.h"
#include "editor/pour/planes/subnets.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/pin.h"

namespace pour {
namespace {

struct Shape {
  int layer;
  Figure figure;
};

/// Copper of one subnet: a pad, some corners of a connection, or what was drawn.
struct Piece {
  Extents box = {};
  int subnet = 0;
  uint32_t layers = copperLayers();  ///< it has copper on no others
  std::optional<PlacedPad> pad = {};
  const DbConn* connection = nullptr;
  int first = 0, last = 0;  ///< its corners
  Placed drawn = {};

  /// That of the track which leads to the corner, or on from it.
  int layerAt(int i) const { return connection->corner[i == last && i > first ? i - 1 : i].layer; }
  /// A via without a plated hole belongs to its track only.
  bool isOn(int layer, int i) const {
    return layer == layerAt(i) || GeoViaTouchesLevs(connection->corner[i].via, layer, layer);
  }
  std::vector<Shape> shapesNear(const Piece& other) const;
};

// Tracks and drawn edges are limited to those near the other's box, and layers to those that both
// have, which keeps the comparison in areOne short.
std::vector<Shape> Piece::shapesNear(const Piece& other) const {
  std::vector<Shape> shapes;
  std::vector<CopperPiece> tracks;
  if (connection) copperPieces(RouteCorners(*connection), first, last, tracks, &other.box);
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!(layers & other.layers & layerBits(layer))) continue;
    const auto add = [&](const std::optional<Figure>& figure) {
      if (figure) shapes.push_back({layer, *figure});
    };
    if (pad) add(pad->figure(layer));
    for (const CopperPiece& track : tracks)
      if (isOn(layer, track.corner)) add(pieceFigure(*connection, track, layer));
    if (drawn.id != 0)
      for (const ObstacleShape::Edge& edge :
           obstacleShape(drawn.id, drawn.component).edgesOn(layer))
        if (areWithin(edge.box, other.box)) add(edge.figure);
  }
  return shapes;
}

/// Whether the piece is an area that begins beneath one of them.
bool liesBeneath(const Piece& piece, const std::vector<Shape>& shapes) {
  // Drawn copper is compared by its edges, so a shape wholly inside an area overlaps none of them.
  // One spot is enough to tell: had the shape crossed an edge, areOne would have returned before.
  if (piece.drawn.id == 0) return false;
  const ObstacleShape& drawn = obstacleShape(piece.drawn.id, piece.drawn.component);
  return drawn.kind == kObsSolidCopper && std::ranges::any_of(shapes, [&](const Shape& shape) {
           const Figure::Spot& spot = shape.figure.spot[0];
           return drawn.isOn(shape.layer) && drawn.holds({rounded(spot.x), rounded(spot.y)});
         });
}

bool areOne(const Piece& a, const Piece& b) {
  const std::vector<Shape> ofA = a.shapesNear(b), ofB = b.shapesNear(a);
  for (const Shape& one : ofA)
    for (const Shape& other : ofB)
      if (one.layer == other.layer && overlap(one.figure, other.figure)) return true;
  return liesBeneath(a, ofB) || liesBeneath(b, ofA);
}

using Reaches = std::vector<int>;  ///< by padstack

Reaches reachOfPadstacks() {
  // Entry 0 stands for a corner without a via, so addTracks can look up a reach unchecked.
  Reaches reaches{0};
  for (int id = 1; id <= boardHeader().padstackCount; ++id) reaches.push_back(viaReach(id));
  return reaches;
}

void addPad(std::vector<Piece>& pieces, Pin pin, const Reaches& reachOf) {
  const std::optional<PlacedPad> pad = placedPad(pin.component, pin.pad);
  if (!pad) return;
  // A square that extends 20 each way has its corners 28 from the centre; half as much again gives
  // 30 and covers them.
  const int reach = reachOf[pad->padstack] * 3 / 2;  // at any angle
  pieces.push_back({.box = boxAround(pad->at, pad->at, reach),
                    .subnet = GeoPinSubnetMake(pin.component, pin.pad),
                    .layers = GeoLayersOfPin(pin.component, pin.pad).value_or(~0u) & copperLayers(),
                    .pad = pad});
}

void addTracks(std::vector<Piece>& pieces, const DbConn& connection, const Reaches& reachOf) {
  const DbCrn* const corner = connection.corner;
  const int end = connection.cornerCount - 1;
  // Splits the connection into runs of joined copper. The next run starts at the corner where the
  // last one ended; after a run of one corner the start moves on by one, or the loop would stand
  // still. If corner 0 leads to corner 2, the runs are 0 to 2 and then from 2 on.
  for (int first = 0, last; first <= end; first = std::max(last, first + 1)) {
    last = reachFrom(connection, first);
    if (first == last && corner[first].via == 0) continue;
    Piece& run = pieces.emplace_back(
        Piece{.layers = 0, .connection = &connection, .first = first, .last = last});
    // Runs at the ends take the subnet stored in the end corner. One between two gaps starts with
    // 0 and gets a subnet when it touches something.
    if (first == 0 || last == end) run.subnet = subnetOf(corner[first == 0 ? 0 : end]);
    run.box.addCorners(corner + first, last - first + 1);
    int reach = 0;
    for (int i = first; i <= last; ++i) {
      const int via = corner[i].via, layer = run.layerAt(i);
      reach = std::max({reach, corner[i].width / 2, reachOf[via]});
      // A via that touches its track's layer puts the run on all copper layers; otherwise the
      // corner adds just that of its track.
      run.layers |= via && GeoViaTouchesLevs(via, layer, layer) ? copperLayers() : layerBits(layer);
    }
    // The sweep in joinPieces relies on boxes that take in the width of the copper, not just the
    // corner points.
    run.box = grown(run.box, reach);
  }
}

// Sweeps from left to right: once a piece begins beyond the right edge of the present one, so do
// those after it, and the inner loop can end. Layers, boxes and subnets are compared first, since
// areOne is the costly part.
void joinPieces(std::vector<Piece>& pieces) {
  std::ranges::sort(pieces, {}, [](const Piece& piece) { return piece.box.xMin; });
  for (size_t i = 0; i < pieces.size(); ++i) {
    Piece& piece = pieces[i];
    for (size_t k = i + 1; k < pieces.size() && pieces[k].box.xMin <= piece.box.xMax; ++k) {
      Piece& other = pieces[k];
      if (!(piece.layers & other.layers) || !areWithin(piece.box, other.box)) continue;
      const int subnet = GeoSubnetRoot(piece.subnet);
      // Two pieces with subnet 0 are not known to be joined, so they are measured as well.
      if ((subnet != 0 && subnet == GeoSubnetRoot(other.subnet)) || !areOne(piece, other)) continue;
      const int joined = GeoSubnetAlias(subnet, other.subnet);
      // The alias is 0 if neither had a subnet; then both get a new one. Pieces joined earlier
      // follow through their root.
      piece.subnet = other.subnet = joined != 0 ? joined : GeoSubnetNew();
    }
  }
}

}  // namespace

// Each net is measured on its own list of pieces, so copper of different nets is not compared.
void joinTouchingCopper(const std::set<int>& nets) {
  if (nets.empty()) return;
  std::map<int, std::vector<Placed>> drawnOf;
  const auto hasNet = [](const DbObs& obstacle) {
    return isAmong(kDrawnCopper, obstacle.kind) && obstacle.net != 0 && obstacle.net != kNoNet;
  };
  for (const Placed& drawn : placedObstacles(hasNet))
    drawnOf[netOfObstacle(*ObsGetPtr(drawn.id), drawn.component)].push_back(drawn);
  const Reaches reachOf = reachOfPadstacks();
  std::vector<Piece> pieces;
  for (const int net : nets) {
    pieces.clear();
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
      const DbConn& connection = *ConnGetPtr(id);
      // A pin where several connections end is added once for each. The copies share one subnet,
      // so they are not measured against each other.
      eachEnd(connection, [&](Pin pin) { addPad(pieces, pin, reachOf); });
      addTracks(pieces, connection, reachOf);
    }
    for (const Placed& drawn : drawnOf[net]) {
      const Extents& box = obstacleShape(drawn.id, drawn.component).box;
      pieces.push_back({.box = box, .drawn = drawn});
    }
    joinPieces(pieces);
  }
}

}  // namespace pour
