// Where a test point may stand, and the check that nets have theirs.
#pragma once

#include <optional>
#include <vector>

#include "editor/base/box_grid.h"

bool isTestPadstack(int padstack);  ///< 0 is none
bool tpMultiLayer(int padstack);    ///< unless it is on exactly one routing layer

/// The test points of the board, for keeping the pitch between them.
class TestPointMap {
 public:
  TestPointMap();

  void add(Point at, int padstack, int component = 0);

  struct Neighbour {
    int distance;
    int component;  ///< 0: a via of a connection
  };
  /// The nearest that is within the pitch of one at that place, and on a layer with it.
  std::optional<Neighbour> tooNear(Point at, int padstack) const;

 private:
  struct Spot {
    uint32_t layers;
    int component;
  };
  std::vector<Spot> spots_;
  BoxGrid grid_;
};

/// Whether a pad is too near for a test point there or, `withVias`, a via. It needs the index.
bool tpSpotBlocked(Point at, int padstack, bool withVias);

/// Marks nets that lack their test point, and test points that are too near or covered.
void tpCheckAll();
