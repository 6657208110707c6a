// Weighty nets come first, then wide tracks, then buses (three or more connections between the same
// two components), then the short and straight before the long and slanted.
#include "editor/router/driver/ranking.h"

#include <cstdlib>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "editor/clearances/markers.h"
#include "editor/edits/connection_corners.h"
#include "editor/pour/pour.h"
#include "editor/router/driver/needless_tracks.h"
#include "editor/router/maze/search.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"
#include "zibdb/scratch.h"

namespace {

/// The keys, in the order in which they count.
struct Rank {
  int weight;
  int width;  ///< on a single-sided board the size of its net
  int pair;   ///< its two components; later the rank of its bus
  int ends;
  int direction;
  int distance;
  int entry;

  auto keys() const { return std::tie(weight, width, pair, ends, direction, distance); }
};
using Ranks = std::span<Rank>;

void sortRanks(Ranks ranks) { std::ranges::stable_sort(ranks, {}, &Rank::keys); }

// ---------------------------------------------------------------- which connections are taken

bool connInWindow(const DbConn& connection) {
  const auto span =
      cornersOf(connection).subspan(MzGoal.crn1Index, MzGoal.crn2Index - MzGoal.crn1Index + 1);
  const auto isIn = [](const DbCrn& corner) { return isInside(placeOf(corner), UrState.innerBox); };
  const auto isViaIn = [&](const DbCrn& corner) { return corner.via && isIn(corner); };
  const auto isGapIn = [](const DbCrn& corner) { return corner.layer == 0 && mzSegInMap(&corner); };
  const bool hasWork = passFlags() & kPassReduceVias
                           ? std::ranges::any_of(span, isViaIn)
                           : (passFlags() & kPassCleanUp) ||
                                 std::ranges::any_of(span.first(span.size() - 1), isGapIn);
  return hasWork &&
         ((passFlags() & kPassBeyondWindow) || (isIn(span.front()) && isIn(span.back())));
}

/// The corners of the window (1, 3, 7, 9 as on a telephone's keys) that a line between two places
/// outside it may be led round; two digits are two corners.
constexpr int kCornersBetween[10][10] = {
    {},
    {0, 0, 0, 0, 1, 0, 3, 0, 7, 37},
    {0, 0, 0, 0, 1, 0, 3, 1, 0, 3},
    {0, 0, 0, 0, 0, 0, 0, 19, 9, 0},
    {0, 0, 1, 1, 0, 0, 0, 0, 7, 7},
    {},
    {0, 3, 3, 0, 0, 0, 0, 9, 9, 0},
    {0, 0, 1, 19, 0, 0, 9, 0, 0, 0},
    {0, 7, 0, 9, 7, 0, 9, 0, 0, 0},
    {0, 37, 3, 0, 7, 0, 0, 0, 0, 0},
};

/// A line that only cuts a corner which the sweep is moving towards is left to the later windows.
bool rankEdgeFix(const DbConn& connection) {
  const int corners = kCornersBetween[MzGoal.srcSide][MzGoal.tgtSide];
  if (corners == 0 || MzGoal.srcLayer != 0 || MzGoal.tgtLayer != 0) return false;
  const Extents& box = UrState.innerBox;
  const struct {
    int key, directions;
    Point place;
  } ahead[] = {{9, kSweepRight | kSweepDown, {box.xMax, box.yMin}},
               {7, kSweepLeft | kSweepDown, {box.xMin, box.yMin}},
               {3, kSweepRight | kSweepUp, {box.xMax, box.yMax}},
               {1, kSweepLeft | kSweepUp, {box.xMin, box.yMax}}};
  for (const auto& [key, directions, place] : ahead) {
    if (!(UrState.strategy.currentDirection[0] & directions)) continue;
    if (corners % 10 != key && corners / 10 != key) continue;
    const ScratchConn led;
    ConnCpy(led.get(), &connection);
    const int first = MzGoal.crn1Index;
    led->corner[first].layer = led->corner[first].via = 0;
    if (replaceCorners(*led, first + 1, MzGoal.crn2Index - first - 1,
                       {cornerLike(led->corner[first], place)}))
      replaceConnection(MzGoal.objIndex, led.get());
    return true;
  }
  return false;
}

bool isTaken(const DbConn& connection) {
  if (connection.fromComp == 0 || connection.toComp == 0 || GeoConnPlaneDone(&connection) ||
      isLeftToPours(MzGoal.connIndex))
    return false;
  MzGoal.ripBack = 1;
  return ConnEndsInMap(&connection) && connInWindow(connection) && !isKept(MzGoal.connIndex) &&
         !rankEdgeFix(connection);
}

// ---------------------------------------------------------------- the keys

/// Makes the keys of the connection whose ends the goal has.
class KeyMaker {
 public:
  KeyMaker() {
    const dbView& header = boardHeader();
    for (int id = 1; id <= header.errorCount; ++id) {
      DbError marker;
      DbErrorGet(id, &marker);
      if (marker.type == kErrPlaneNotReached && marker.kind1 == kKindComponent)
        undispersed_.emplace(marker.object1, marker.detail1);
    }
    netSizes_.resize(header.netCount + 1);
    for (int id = 1; id <= header.connectionCount; ++id) ++netSizes_[netOf(*ConnGetPtr(id))];
  }

  Rank rankOf(const DbConn& connection) const {
    const int net = netOf(connection);
    const auto [lower, higher] = std::minmax(connection.fromComp, connection.toComp);
    const int64_t room =
        MzLevTable[0].clearance[kTrackClass][kTrackClass] + int64_t{2} * MzGoal.routeWidth;
    return {.weight = 100 - (net ? NetGetPtr(net)->weight : 0),
            .width = isMultiLayer ? -clamped((room - 1) / UrState.grid) : netSizes_[net],
            .pair = lower << 16 | higher,
            .ends = endsKey(connection),
            .direction = directionKey(connection),
            .distance = distanceKey(),
            .entry = MzGoal.objIndex};
  }

  const bool isMultiLayer = LevRoutingCount() > 1;

 private:
  static int netOf(const DbConn& connection) { return std::max<int>(connection.net, 0); }

  /// Pins that found no room for a fan-out via go first, then ends that are bound to one layer.
  int endsKey(const DbConn& connection) const {
    constexpr uint8_t kByClasses[4][4] = {{0x21, 0x33, 0x44, 0x99},  // high digit: on one layer
                                          {0x33, 0x77, 0x88, 0xBB},
                                          {0x44, 0x88, 0x65, 0xAA},
                                          {0x99, 0xBB, 0xAA, 0xCC}};
    const bool isUrgent =
        undispersed_.contains({CompGetPtr(connection.fromComp)->uid, connection.fromPin}) ||
        undispersed_.contains({CompGetPtr(connection.toComp)->uid, connection.toPin});
    const auto classOf = [&](int side, int layer) {
      return isUrgent ? 0 : side ? 3 : layer ? 1 : 2;
    };
    const int digits = kByClasses[classOf(MzGoal.srcSide, MzGoal.srcLayer)]
                                 [classOf(MzGoal.tgtSide, MzGoal.tgtLayer)];
    return MzGoal.srcLayer == MzGoal.tgtLayer ? digits >> 4 : digits & 0xF;
  }

  /// Its length, with the shorter of its two extents counted tenfold.
  static int directionKey(const DbConn& connection) {
    const Point way = wayBetween(MzGoal.tgtPoint, MzGoal.srcPoint);
    int64_t dx = way.x / UrState.grid, dy = way.y / UrState.grid;
    if (dx < 0 || (dx == 0 && connection.fromComp > connection.toComp)) dx = -dx, dy = -dy;
    const int falls = dy < 0;
    dy = std::abs(dy);
    return clamped(falls + (dx < dy ? dy + 10 * dx : dx + 10 * dy + 2));
  }

  static int distanceKey() {
    const dbView& header = boardHeader();
    if (header.firstWindowX == kNoCoordinate) return 0;
    const Cell centre = cellOf({header.firstWindowX, header.firstWindowY});
    const auto nearer = [](int64_t a, int64_t b, int to) {
      return std::min(std::abs(a - to), std::abs(b - to));
    };
    return clamped(nearer(MzGoal.srcCell.x, MzGoal.tgtCell.x, centre.x) +
                   nearer(MzGoal.srcCell.y, MzGoal.tgtCell.y, centre.y));
  }

  std::set<std::pair<int, int>> undispersed_;  ///< uid and pin
  std::vector<int> netSizes_;
};

// ---------------------------------------------------------------- buses

constexpr int kSmallestBus = 3;
enum BusRank : int { kUnevenBus = 0x2000000, kBetweenComponents = 0x4000000, kNoBus = 0x8000000 };

/// How many from the first on have the same key.
size_t runLength(Ranks ranks, int Rank::*key) {
  return std::ranges::find_if(ranks, [&](const Rank& r) { return r.*key != ranks[0].*key; }) -
         ranks.begin();
}

int64_t average(Ranks ranks, int Rank::*key) {
  int64_t sum = 0;
  for (const Rank& rank : ranks) sum += rank.*key;
  return sum / int64_t(ranks.size());
}

/// A straight bus is routed across from one side, and of those in one line the outer ones first.
void busOrder(Ranks bus) {
  const auto connectionOf = [](const Rank& rank) { return ConnGetPtr(UrObj(rank.entry).id); };
  const auto model = cornersOf(*connectionOf(bus[0]));
  const bool alongX = model.front().y == model.back().y;
  if (!alongX && model.front().x != model.back().x) return;
  for (Rank& rank : bus) {
    const DbConn& connection = *connectionOf(rank);
    const DbCrn& end =
        connection.corner[connection.fromComp <= connection.toComp ? 0 : lastCorner(connection)];
    rank.pair = alongX ? connection.corner[0].y : connection.corner[0].x;
    rank.distance = alongX ? end.x : end.y;
  }
  sortRanks(bus);
  for (Ranks rest = bus; !rest.empty();) {
    const Ranks line = rest.first(runLength(rest, &Rank::pair));
    const int64_t centre = average(line, &Rank::distance);
    for (Rank& rank : line) rank.distance = -clamped(std::abs(rank.distance - centre));
    rest = rest.subspan(line.size());
  }
}

void busKey(Ranks bus) {
  const int members = int(bus.size()), pair = bus[0].pair;
  int key = uint8_t(pair) != uint8_t(pair >> 16) ? kBetweenComponents : 0;
  key += int(std::min<int64_t>(average(bus, &Rank::direction) / members, kUnevenBus - 1));
  if (runLength(bus, &Rank::direction) == bus.size())
    busOrder(bus);
  else
    key = members <= kSmallestBus ? kNoBus : key + kUnevenBus;
  for (Rank& rank : bus) rank.pair = key;
}

/// Of the connections between two components: three or more that run alike, brought to the front,
/// or else all.
Ranks busAmong(Ranks group) {
  for (size_t first = 0; first < group.size(); ++first) {
    const size_t alike = runLength(group.subspan(first), &Rank::direction);
    if (alike < kSmallestBus) continue;
    std::rotate(group.begin(), group.begin() + first, group.begin() + first + alike);
    return group.first(alike);
  }
  return group;
}

/// Whether there is any.
bool busGroups(Ranks ranks) {
  bool found = false;
  while (!ranks.empty()) {
    Ranks taken = ranks.first(runLength(ranks, &Rank::pair));
    if (taken.size() < kSmallestBus) {
      for (Rank& rank : taken) rank.pair = kNoBus;
    } else {
      busKey(taken = busAmong(taken));
      found = true;
    }
    ranks = ranks.subspan(taken.size());
  }
  return found;
}

}  // namespace

void RankRoutes() {
  OutStr("RankRoutes: starting");
  UrObjConnFlagsClear(kEntryDone);
  const KeyMaker keys;
  std::vector<Rank> ranks;
  for (const int index : UrObjConnections()) {
    UrObjEntry& entry = UrObj(index);
    entry.sub = -1;
    MzGoal.objIndex = index;
    MzGoal.connIndex = entry.id;
    const DbConn& connection = *ConnGetPtr(entry.id);
    if (!(entry.flags & (kEntryExcluded | kEntryUnselected)) && isTaken(connection))
      ranks.push_back(keys.rankOf(connection));
    else
      entry.flags |= kEntryDone;
  }
  sortRanks(ranks);
  if (busGroups(ranks) && keys.isMultiLayer) sortRanks(ranks);

  MzGoal.nextObjIndex = MzGoal.objIndex = MzGoal.connIndex = 0;
  MzGoal.remainingCount = int(ranks.size());
  for (auto rank = ranks.rbegin(); rank != ranks.rend(); ++rank)
    UrObj(rank->entry).sub = int16_t(std::exchange(MzGoal.nextObjIndex, rank->entry));
  OutStr("RankRoutes: complete");
}
