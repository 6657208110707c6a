// Most of a net hangs together already, since its tracks end in its pads. So only pieces that do
// not, and whose boxes meet, are measured.
#include "editor/pour/planes/touching.h"

#include <map>
#include <vector>

#include "editor/pour/planes/planes.h"
#include "editor/pour/planes/subnets.h"
#include "zibdb.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/pin.h"

namespace pour {
namespace {

struct Shape {
  int layer;
  Figure figure;
};

/// Copper of one subnet: a pad, some corners of a connection, or what was drawn.
struct Piece {
  Extents box;
  int subnet = 0;
  std::optional<PlacedPad> pad = {};
  const DbConn* connection = nullptr;
  int first = 0, last = 0;  ///< corners
  Placed drawn = {};

  std::vector<Shape> shapesIn(const Extents& window) const;
};

std::vector<Shape> shapesOfTrack(const DbConn& connection, int first, int last,
                                 const Extents& window) {
  std::vector<Shape> shapes;
  std::vector<CopperPiece> pieces;
  copperPieces(RouteCorners(connection), first, last, pieces, &window);
  for (const CopperPiece& piece : pieces) {
    const int corner = piece.corner, via = connection.corner[corner].via;
    const int own = connection.corner[corner == last && corner > first ? corner - 1 : corner].layer;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      if (!carriesTracks(layer) || (layer != own && !GeoViaTouchesLevs(via, layer, layer)))
        continue;
      if (const auto figure = pieceFigure(connection, piece, layer))
        shapes.push_back({layer, *figure});
    }
  }
  return shapes;
}

std::vector<Shape> Piece::shapesIn(const Extents& window) const {
  if (connection) return shapesOfTrack(*connection, first, last, window);
  std::vector<Shape> shapes;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!carriesTracks(layer)) continue;
    if (!pad) {
      for (const ObstacleShape::Edge& edge :
           obstacleShape(drawn.id, drawn.component).edgesOn(layer))
        if (areWithin(edge.box, window)) shapes.push_back({layer, edge.figure});
    } else if (const std::optional<Figure> figure = pad->figure(layer)) {
      shapes.push_back({layer, *figure});
    }
  }
  return shapes;
}

/// Whether the piece is an area that begins beneath one of them.
bool liesBeneath(const Piece& piece, const std::vector<Shape>& shapes) {
  if (piece.drawn.id == 0) return false;
  const ObstacleShape& drawn = obstacleShape(piece.drawn.id, piece.drawn.component);
  return drawn.kind == kObsSolidCopper && std::ranges::any_of(shapes, [&](const Shape& shape) {
           const Figure::Spot& spot = shape.figure.spot[0];
           return drawn.isOn(shape.layer) && drawn.holds({rounded(spot.x), rounded(spot.y)});
         });
}

bool areOne(const Piece& a, const Piece& b) {
  const std::vector<Shape> ofA = a.shapesIn(b.box), ofB = b.shapesIn(a.box);
  for (const Shape& one : ofA)
    for (const Shape& other : ofB)
      if (one.layer == other.layer && overlap(one.figure, other.figure)) return true;
  return liesBeneath(a, ofB) || liesBeneath(b, ofA);
}

void addPad(std::vector<Piece>& pieces, Pin pin) {
  const std::optional<PlacedPad> pad = placedPad(pin.component, pin.pad);
  if (!pad) return;
  const int reach = viaReach(pad->padstack) * 3 / 2;  // at any angle
  pieces.push_back(
      {boxAround(pad->at, pad->at, reach), GeoPinSubnetMake(pin.component, pin.pad), pad});
}

void addTracks(std::vector<Piece>& pieces, const DbConn& connection) {
  const int end = connection.cornerCount - 1;
  for (int first = 0, last; first <= end; first = std::max(last, first + 1)) {
    last = reachFrom(connection, first);
    const DbCrn* const corner = connection.corner;
    if (first == last && corner[first].via == 0) continue;
    Extents box;
    box.addCorners(corner + first, last - first + 1);
    int reach = 0;
    for (int i = first; i <= last; ++i)
      reach = std::max({reach, corner[i].width / 2, corner[i].via ? viaReach(corner[i].via) : 0});
    const int subnet = first == 0 || last == end ? subnetOf(corner[first ? last : 0]) : 0;
    pieces.push_back({grown(box, reach), subnet, {}, &connection, first, last});
  }
}

void joinPieces(std::vector<Piece>& pieces) {
  std::ranges::sort(pieces, {}, [](const Piece& piece) { return piece.box.xMin; });
  for (size_t i = 0; i < pieces.size(); ++i) {
    Piece& piece = pieces[i];
    for (size_t k = i + 1; k < pieces.size() && pieces[k].box.xMin <= piece.box.xMax; ++k) {
      Piece& other = pieces[k];
      const int subnet = GeoSubnetRoot(piece.subnet);
      if (!areWithin(piece.box, other.box)) continue;
      if ((subnet != 0 && subnet == GeoSubnetRoot(other.subnet)) || !areOne(piece, other)) continue;
      const int joined = GeoSubnetAlias(subnet, other.subnet);
      piece.subnet = other.subnet = joined != 0 ? joined : GeoSubnetNew();
    }
  }
}

}  // namespace

void joinTouchingCopper(const std::set<int>& nets) {
  if (nets.empty()) return;
  std::map<int, std::vector<Placed>> drawnOf;
  const auto hasNet = [](const DbObs& obstacle) {
    return isAmong(kDrawnCopper, obstacle.kind) && obstacle.net != 0 && obstacle.net != kNoNet;
  };
  for (const Placed& drawn : placedObstacles(hasNet))
    drawnOf[netOfObstacle(*ObsGetPtr(drawn.id), drawn.component)].push_back(drawn);
  std::vector<Piece> pieces;
  for (const int net : nets) {
    pieces.clear();
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
      const DbConn& connection = *ConnGetPtr(id);
      eachEnd(connection, [&](Pin pin) { addPad(pieces, pin); });
      addTracks(pieces, connection);
    }
    for (const Placed& drawn : drawnOf[net]) {
      const Extents& box = obstacleShape(drawn.id, drawn.component).box;
      pieces.push_back({.box = box, .drawn = drawn});
    }
    joinPieces(pieces);
  }
}

}  // namespace pour
