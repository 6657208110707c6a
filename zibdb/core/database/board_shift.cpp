// Coordinates have a working range. A board that leaves it is moved, or made coarser when it is
// too large, such that its origin stays on all grids.
#include <algorithm>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/files.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kInchLimit = 0x3FFFFFF, kOtherLimit = 0x55FFFFF;

const dbView& header() { return activeDb->header; }

bool isMetric() { return header().flags & kBoardMetric; }

int64_t boardWidth() { return int64_t{header().xMax} - header().xMin; }
int64_t boardHeight() { return int64_t{header().yMax} - header().yMin; }

/// A grid that is not set takes the routing grid.
void completeGrids() {
  dbView h = header();
  const double unit = h.baseUnitInches;
  if (h.routingGrid < 2)
    h.routingGrid =
        std::max(1, truncated((isMetric() ? 2 / (unit * 25.4) : 0.025 / unit) + 0.4999));
  if (h.placementGridX <= 0) h.placementGridX = h.placementGridY = h.routingGrid;
  if (h.detailGridX <= 0) h.detailGridX = h.detailGridY = h.routingGrid;
  DbPut(&h);
}

bool datumIsOnGrids() {
  completeGrids();
  const dbView& h = header();
  for (const int grid : {int{h.routingGrid}, int{h.placementGridX}, int{h.detailGridX}})
    if (h.datumX % grid != 0 || h.datumY % grid != 0) return false;
  return true;
}

void evenRoutingGrid() {
  if (header().routingGrid % 2 != 0) activeDb->header.routingGrid++;
}

/// The smallest step that keeps everything on its grid, the routing grid when that is too far.
int gridStep(int limit) {
  const dbView& h = header();
  int step = h.routingGrid;
  for (const int grid : {int{h.placementGridX}, int{h.detailGridX}}) {
    step = BaseLCM(step, grid);
    if (step <= 0 || step > limit / 20) step = h.routingGrid;
  }
  return step;
}

/// Moves the lower left corner to just above the origin.
void moveToOrigin(int limit, int step) {
  const auto way = [&](int low, int datum) {
    const int64_t shift = int64_t{limit / 512} - low;
    return int64_t{shift - (datum + shift) % step};
  };
  const dbView& h = header();
  int64_t x = way(h.xMin, h.datumX), y = way(h.yMin, h.datumY);
  const auto far = [&](int64_t shift) { return shift >= limit / 256 || shift <= -(limit / 256); };
  if (h.xMin >= 0 && h.yMin >= 0 && !far(x) && !far(y)) return;
  // A coarse grid may lead below the origin. The next repair would move the board back again.
  if (h.xMin + x < 0) x = int64_t{limit / 512} - h.xMin;
  if (h.yMin + y < 0) y = int64_t{limit / 512} - h.yMin;
  DbScale(1.0, int(x), int(y));
}

void shrinkIntoRange(int limit) {
  while (std::max(boardWidth(), boardHeight()) > limit - limit / 10) {
    const int resolution = header().resolution;
    const bool mayShrink = isPossibleUnit(header().baseUnitInches * 10);
    if (mayShrink && isMetric() && resolution % 10 == 0) {
      DbScale(0.1, 0, 0);
    } else if (mayShrink && !isMetric() && resolution >= 4 && resolution / 2 % 2 == 0) {
      DbScale(0.5, 0, 0);
    } else {
      evenRoutingGrid();
      return;
    }
  }
}

void pullIntoRange(int limit) {
  const auto down = [&](int high) { return high > limit ? -(high - limit + limit / 20) : 0; };
  const auto up = [&](int low) { return low < -limit ? -(low + limit) + limit / 20 : 0; };
  if (header().xMax > limit || header().yMax > limit)
    DbScale(1.0, down(header().xMax), down(header().yMax));
  if (header().xMin < -limit || header().yMin < -limit)
    DbScale(1.0, up(header().xMin), up(header().yMin));
}

/// Puts the datum on the grids, and an odd routing grid on even ground by doubling the board.
void alignDatum(int limit) {
  const bool roomToDouble = std::max(boardWidth(), boardHeight()) < limit / 2 - limit / 10 &&
                            isPossibleUnit(header().baseUnitInches / 2);
  const double factor = header().routingGrid % 2 != 0 && roomToDouble ? 2 : 1;
  const int step = gridStep(limit);
  const int x = header().datumX % step, y = header().datumY % step;
  int dx = 0, dy = 0;
  if (x != 0 || y != 0) {
    const bool left = int64_t{header().xMin} - x >= 0 && int64_t{header().yMin} - y >= 0;
    dx = left ? -x : step - x;
    dy = left ? -y : step - y;
  }
  if (factor != 1 || dx != 0 || dy != 0) DbScale(factor, dx, dy);
}

}  // namespace

void DbShift() {
  if (header().xMin == kNoCoordinate) return;
  activeDb->extentsTrusted = 0;
  const bool inch = header().resolution % 60 == 0 && !isMetric();
  const int limit = inch ? kInchLimit : kOtherLimit;
  if (!datumIsOnGrids() && isMetric() && header().routingGrid % 2 != 0) {
    evenRoutingGrid();
    completeGrids();
  }
  moveToOrigin(limit, gridStep(limit));
  shrinkIntoRange(limit);
  pullIntoRange(limit);
  alignDatum(limit);
}
