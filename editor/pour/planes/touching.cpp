#include "editor/pour/planes/touching.h"

#include <map>
#include <vector>

#include "editor/base/box_grid.h"
#include "editor/pour/planes/planes.h"
#include "editor/pour/planes/subnets.h"
#include "zibdb.h"
#include "zibdb/disjoint_sets.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/layer_table.h"
#include "zibdb/pin.h"

namespace pour {
namespace {

/// Of one net, on each layer that carries tracks.
class NetCopper {
 public:
  void add(const DbConn& connection);
  void add(const ObstacleShape& drawn);
  void joinPins();

 private:
  struct Shape {
    Figure figure;
    Extents box;
    int layer;
    int piece;  ///< what holds together: a track, a pad, a plated via
  };

  void add(int piece, int layer, const Figure& figure) {
    shapes_.push_back({figure, figure.extents(), layer, piece});
    area_.add({shapes_.back().box.xMin, shapes_.back().box.yMin});
    area_.add({shapes_.back().box.xMax, shapes_.back().box.yMax});
  }
  void addPad(Pin pin);
  DisjointSets groups() const;

  std::vector<Shape> shapes_;
  std::map<Pin, int> pieceOfPad_;
  std::vector<std::pair<ObstacleShape, int>> solids_;  ///< with their pieces
  Extents area_;
  int pieces_ = 0;
};

void NetCopper::addPad(Pin pin) {
  if (pin.component <= 0 || pin.pad <= 0 || pieceOfPad_.contains(pin)) return;
  const int piece = pieceOfPad_[pin] = pieces_++;
  const std::optional<PlacedPad> pad = placedPad(pin.component, pin.pad);
  for (int layer = 1; pad && layer <= boardHeader().layerCount; ++layer)
    if (carriesTracks(layer))
      if (const std::optional<Figure> figure = pad->figure(layer)) add(piece, layer, *figure);
}

void NetCopper::add(const DbConn& connection) {
  addPad({connection.fromComp, connection.fromPin});
  addPad({connection.toComp, connection.toPin});
  static std::vector<CopperPiece> pieces;
  copperPieces(RouteCorners(connection), 0, connection.cornerCount - 1, pieces);
  for (const CopperPiece& copper : pieces) {
    const int via = connection.corner[copper.corner].via;
    const int piece = pieces_++;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      if (!carriesTracks(layer) || (!copper.isVia() && layer != copper.layer)) continue;
      const std::optional<Figure> figure = pieceFigure(connection, copper, layer);
      if (!figure) continue;
      const bool isWhole = !copper.isVia() || GeoViaTouchesLevs(via, layer, layer);
      add(isWhole ? piece : pieces_++, layer, *figure);
    }
  }
}

void NetCopper::add(const ObstacleShape& drawn) {
  const int piece = pieces_++;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (carriesTracks(layer))
      for (const ObstacleShape::Edge& edge : drawn.edgesOn(layer)) add(piece, layer, edge.figure);
  if (drawn.kind == kObsSolidCopper) solids_.emplace_back(drawn, piece);
}

DisjointSets NetCopper::groups() const {
  DisjointSets groups(pieces_);
  BoxGrid grid(area_, int(shapes_.size()));
  for (int i = 0; i < int(shapes_.size()); ++i) {
    const Shape& shape = shapes_[i];
    grid.visit(shape.box, [&](int index, const Extents&) {
      const Shape& other = shapes_[index];
      if (other.layer == shape.layer &&
          groups.groupOf(other.piece) != groups.groupOf(shape.piece) &&
          gap(other.figure, shape.figure) == 0)
        groups.join(other.piece, shape.piece);
    });
    grid.add(shape.box, i);
  }
  for (const auto& [solid, piece] : solids_)
    for (const Shape& shape : shapes_) {
      const Figure::Spot& spot = shape.figure.spot[0];
      if (solid.isOn(shape.layer) && solid.holds({rounded(spot.x), rounded(spot.y)}))
        groups.join(piece, shape.piece);
    }
  return groups;
}

void NetCopper::joinPins() {
  DisjointSets joined = groups();
  std::map<int, int> subnetOfGroup;
  for (const auto& [pin, piece] : pieceOfPad_) {
    int& subnet = subnetOfGroup[joined.groupOf(piece)];
    subnet = GeoSubnetAlias(subnet, GeoPinSubnetMake(pin.component, pin.pad));
  }
}

}  // namespace

void joinTouchingCopper(const std::set<int>& nets) {
  std::map<int, NetCopper> copperOf;
  for (const int net : nets)
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id))
      copperOf[net].add(*ConnGetPtr(id));
  const auto hasNet = [](const DbObs& obstacle) {
    return isAmong(kDrawnCopper, obstacle.kind) && obstacle.net != 0 && obstacle.net != kNoNet;
  };
  for (const auto& [id, component] : placedObstacles(hasNet)) {
    const auto copper = copperOf.find(netOfObstacle(*ObsGetPtr(id), component));
    if (copper != copperOf.end()) copper->second.add(obstacleShape(id, component));
  }
  for (auto& [net, copper] : copperOf) copper.joinPins();
}

}  // namespace pour
