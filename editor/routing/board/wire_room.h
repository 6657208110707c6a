// Where the pads of new wires may stand among all the copper of the board.
#pragma once

#include <vector>

#include "zibdb/copper.h"

class WireRoom : CopperVisitor {
 public:
  WireRoom();

  /// Whether the pad keeps its spacing to all that is of another net or of none.
  bool has(const PlacedPad& pad, int net) const;
  void take(const PlacedPad& pad, int net);

 private:
  struct Piece {
    Figure figure;
    Extents box;
    ObjClass objClass;
    int net;
  };
  void add(int layer, const Figure& figure, ObjClass objClass, int net) {
    copper_[layer].push_back({figure, figure.extents(), objClass, net});
  }
  void add(const ObstacleShape& drawn, int net);

  void route(const RoutedCopper& route) override;
  void pads(int component, const DbComp& record) override;
  void obstacle(const DbObs& record, int id, int component) override;
  void text(const DbText& record, int id, int component) override;

  std::vector<Piece> copper_[kMaxLayers + 1];
};
