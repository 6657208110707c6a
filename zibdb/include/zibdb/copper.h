// All copper of a board, as everybody sees it: checks, router, pours, films, tapes and the merge.
//
//   struct Vias : CopperVisitor {
//     void route(const RoutedCopper& route) override { ... }  // with its net, tracks and vias
//     void pads(int component, const DbComp& record) override { ... }
//     void obstacle(const DbObs& record, int id, int component) override { ... }
//     void text(const DbText& record, int id, int component) override { ... }
//   };
//
// Nobody walks the tables for it: what is copper for one is so for all, and where somebody has to
// treat something otherwise that has a name in CopperQuery. routed_copper.h and drawn_copper.h tell
// where each piece lies; they are taken along here.
#pragma once

#include <algorithm>

#include "zibdb/drawn_copper.h"
#include "zibdb/routed_copper.h"

// ------------------------------------------------------------------------------ the whole board

/// A connection, or loose copper, which is kept as an obstacle.
struct RoutedCopper {
  RouteCorners corners;
  Extents box;  ///< of its record, which has not all of its width
  int net;      ///< 0 none
  int id;
  const DbConn* connection;  ///< null: loose copper, and `id` is its obstacle's
};

struct CopperQuery {
  enum State : uint8_t {
    kStored,
    kPartsEdited,  ///< parts lie where the open edit has them, all else as it is stored
    kEdited,       ///< as the open edit has it, but without what that has created
  };
  State state = kStored;
  bool unplaced = false;  ///< also the parts that do not lie on the board yet
  ObstacleKinds kinds = kEveryKind;
  uint32_t layers = ~0u;  ///< bit L: obstacles and texts on layer L; those on all always come
};

/// Bit L for layer L; all bits for layer 0.
inline uint32_t layerBits(int layer) { return layer == 0 ? ~0u : 1u << layer; }
uint32_t copperLayers();  ///< those that may carry routed copper

class CopperVisitor {
 public:
  virtual ~CopperVisitor() = default;
  virtual void route(const RoutedCopper& route) = 0;
  virtual void pads(int component, const DbComp& record) = 0;
  // Those of a part as seen from its origin: drawn_copper.h brings them to their places.
  virtual void obstacle(const DbObs& record, int id, int component) = 0;
  virtual void text(const DbText& record, int id, int component) = 0;
};

/// Routes, pads, obstacles, texts, each by their ids.
void eachCopper(const CopperQuery& query, CopperVisitor& visitor);
/// Only the routes, as they are stored.
void eachRoute(const std::function<void(const RoutedCopper&)>& visit);

// ---------------------------------------------------------------------------------- measuring

/// From edge to edge; negative where the two overlap.
inline double signedGap(Figure a, Figure b) {
  const double rims = a.radius + b.radius;
  a.radius = b.radius = 0;
  return gap(a, b) - rims;
}

/// Distances count in whole units. What touches is too close even where no room is asked for.
inline bool isTooClose(double gap, int spacing) { return gap < std::max(spacing, 1) - 0.5; }

inline Point midpointOf(Point a, Point b) { return {middle(a.x, b.x), middle(a.y, b.y)}; }
