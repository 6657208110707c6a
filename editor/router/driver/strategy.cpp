/*
 * Keeps the routing strategy within its ranges and moves the routing window over the board. The
 * working copy lives in UrState, and window sizes follow from it and from a divisor that
 * halveWindows doubles. nextWindow steps the centre along the first direction and, when that row
 * is used up, along the second. It then stores the centre in the header and the directions with
 * the strategy, so the two stay in step.
 */
#include "editor/router/strategy.h"

#include <cstring>
#include <span>
#include <utility>

#include "editor/router/maze/maze.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/corners.h"

namespace {

constexpr int16_t kSmallestMap = 28, kLargestMap = 500;

/// In squares of the grid.
struct WindowSize {
  int width, height, overlapX, overlapY;
};

// The divisor shrinks a side no further than the smallest map: a width of 100 gives 50 squares at
// divisor 2, but 28 at divisor 4, where 25 would be too small. Overlaps may shrink to 0.
WindowSize windowOf(const DbSf& strategy) {
  const auto side = [](int squares) {
    return std::max<int>(squares / UrState.windowDivisor, kSmallestMap);
  };
  const auto overlap = [](int squares) { return std::max(squares / UrState.windowDivisor, 0); };
  return {side(strategy.mapWidth), side(strategy.mapHeight), overlap(strategy.overlapX),
          overlap(strategy.overlapY)};
}

// A side out of range becomes the largest map, not the nearest bound: 20 turns into 500, just as
// 600 does.
void clean(DbSf& strategy) {
  for (int16_t* side : {&strategy.mapWidth, &strategy.mapHeight})
    if (*side < kSmallestMap || *side > kLargestMap) *side = kLargestMap;
  using Bytes = std::span<uint8_t>;
  for (const Bytes percentages :
       {Bytes(strategy.viaCost), Bytes(strategy.hopCost), Bytes(strategy.searchLimit),
        Bytes(strategy.iterate), Bytes(strategy.layerDirection), Bytes(strategy.layerCost),
        Bytes(strategy.layerBottleneck)})
    for (uint8_t& percent : percentages) percent = std::min<uint8_t>(percent, 100);
  strategy.name[sizeof strategy.name - 1] = 0;

  // One direction has to be vertical and the other horizontal, or both axes of the sweep would
  // move the window along the same line. A sweep of the whole board is left as it is.
  auto& [first, second] = strategy.startDirection;
  if (first == kSweepWholeBoard) return;
  if (!isVertical(first) && !isHorizontal(first)) first = kSweepUp;
  if (isVertical(first) && !isHorizontal(second)) second = kSweepLeft;
  if (isHorizontal(first) && !isVertical(second)) second = kSweepUp;
}

Extents mapAround(Point centre, const DbSf& strategy) {
  const int64_t grid = std::max(int{boardHeader().routingGrid}, 1);
  // Clearing the lowest bit starts the map on an even grid line. With a grid of 10, a centre at
  // 1050 and 28 squares, 105 - 14 = 91 becomes 90, so the map runs from 900 to 1180.
  const auto begin = [&](int middle, int squares) {
    return ((middle / grid - squares / 2) & ~int64_t{1}) * grid;
  };
  const WindowSize size = windowOf(strategy);
  const int64_t left = begin(centre.x, size.width), low = begin(centre.y, size.height);
  return {clamped(left), clamped(low), clamped(left + size.width * grid),
          clamped(low + size.height * grid)};
}

/// One step, unless the window reaches the edge of `board` on that side already.
bool stepWindow(Point& centre, int direction, const Extents& board) {
  constexpr int kShortestStep = 12;
  const DbSf& strategy = UrState.strategy;
  // The inner box decides, not the map: the map's rim may already lie beyond the edge while the
  // inner box has still to get there.
  const Extents inner = innerBoxOf(mapAround(centre, strategy));
  const bool hasMore = direction == kSweepLeft    ? inner.xMin > board.xMin
                       : direction == kSweepRight ? inner.xMax < board.xMax
                       : direction == kSweepDown  ? inner.yMin > board.yMin
                                                  : inner.yMax < board.yMax;
  if (!hasMore) return false;
  const WindowSize size = windowOf(strategy);
  const int squares =
      isVertical(direction) ? size.height - size.overlapY : size.width - size.overlapX;
  const int sign = direction == kSweepLeft || direction == kSweepDown ? -1 : 1;
  // Overlap and both margins are taken off the step. A side of 100 with an overlap of 10 and a
  // margin of 4 moves 82 squares. The lower limit keeps a large overlap from stopping or reversing
  // the sweep.
  const int way =
      clamped(int64_t{sign} * std::max(squares - 2 * UrState.margin, kShortestStep) * UrState.grid);
  const Point next = moved(centre, isVertical(direction) ? Point{0, way} : Point{way, 0});
  // A centre that did not change counts as no step, or the same window would come up again.
  return std::exchange(centre, next) != next;
}

// Flips both bits of the axis, so exactly one of them must be set on entry.
uint8_t oppositeOf(int direction) {
  return uint8_t(direction ^
                 (isVertical(direction) ? kSweepUp | kSweepDown : kSweepLeft | kSweepRight));
}

/// `axis` 0 is the first direction's, 1 the second's.
bool stepAlong(int axis, Point& centre) {
  const dbView& header = boardHeader();
  const Extents area = areaToRoute();
  uint8_t& direction = UrState.strategy.currentDirection[axis];
  // A row runs from the first window to one edge, then from the first window to the other. When
  // the direction is back at its start both legs are done, and centre and direction stand ready
  // for the next row.
  for (int leg = 0; leg < 2; ++leg) {
    if (stepWindow(centre, direction, area)) return true;
    if (isVertical(direction))
      centre.y = header.firstWindowY;
    else
      centre.x = header.firstWindowX;
    direction = oppositeOf(direction);
    if (direction == UrState.strategy.startDirection[axis]) break;
  }
  return false;
}

}  // namespace

void selectStrategy(int entry) {
  changeHeader([&](dbView& header) { header.strategyEntry = uint8_t(entry); });
  readStrategy();
}

void readStrategy() {
  DbSf stored;
  SfGet(&stored);
  UrState.strategy = stored;
  clean(UrState.strategy);
  // Written back only if cleaning changed something.
  if (std::memcmp(&stored, &UrState.strategy, sizeof stored) != 0) writeStrategy();
}

/// What the router notes for itself is no change that a person would have to be asked about.
void writeStrategy() {
  const int16_t modified = boardHeader().modified;
  // A copy is stored, so kPassNearest stays in force in UrState though it is not saved.
  DbSf strategy = UrState.strategy;
  for (int16_t& word : strategy.passFlags) word &= ~kPassNearest;
  SfPut(&strategy);
  changeHeader([&](dbView& header) { header.modified = modified; });
}

// False once both sides are at the smallest map, so repeated halving ends: from 500 squares at
// divisor 1 it succeeds five times.
bool halveWindows() {
  const WindowSize size = windowOf(UrState.strategy);
  if (std::max(size.width, size.height) <= kSmallestMap) return false;
  UrState.windowDivisor *= 2;
  return true;
}

// Takes the stored strategy afresh and cleans it without writing it back; the divisor in UrState
// still applies. The box is set before the grid is initialised.
int placeMap(Point centre) {
  DbSf strategy;
  SfGet(&strategy);
  clean(strategy);
  UrState.mapBox = mapAround(centre, strategy);
  return mzGridInit();
}

// The box round all connections, widened by a full window on each side and cut to the board's
// extents. Without connections it is the whole board.
Extents areaToRoute() {
  const dbView& header = boardHeader();
  if (header.connectionCount == 0) return boxOf(header);
  Extents joined;
  for (int id = 1; id <= header.connectionCount; ++id) extend(joined, *ConnGetPtr(id));
  const WindowSize size = windowOf(UrState.strategy);
  joined = grown(joined, int64_t{size.width} * header.routingGrid,
                 int64_t{size.height} * header.routingGrid);
  return {std::max(joined.xMin, header.xMin), std::max(joined.yMin, header.yMin),
          std::min(joined.xMax, header.xMax), std::min(joined.yMax, header.yMax)};
}

bool hasConnections(Point centre) {
  const Extents map = mapAround(centre, UrState.strategy);
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    if (!areWithin(connection, map)) continue;
    const std::span corners = cornersOf(connection);
    // Boxes sort out the distant segments cheaply. The distance then settles slanted ones, whose
    // box can reach into the map while the line itself passes outside a corner.
    for (size_t i = 1; i < corners.size(); ++i)
      if (areWithin(boxAround(placeOf(corners[i - 1]), placeOf(corners[i])), map) &&
          DistSegRect(corners[i - 1].x, corners[i - 1].y, corners[i].x, corners[i].y, map.xMin,
                      map.yMin, map.xMax, map.yMax) == 0)
        return true;
  }
  return false;
}

bool nextWindow() {
  Point centre{boardHeader().currentWindowX, boardHeader().currentWindowY};
  if (DebugMode)
    OutFormat("nextWindow: completed window at [%s,%s]", BaseToStr(centre.x), BaseToStr(centre.y));
  // The second axis is tried only after the first has failed and gone back to its starting place.
  // If both fail, the centre is at the first window again.
  const bool hasMoved = stepAlong(0, centre) || stepAlong(1, centre);
  changeHeader([&](dbView& header) {
    header.currentWindowX = centre.x;
    header.currentWindowY = centre.y;
  });
  writeStrategy();
  return hasMoved;
}
