// Random nets, judged by a checker that knows nothing of how they are traced.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <random>
#include <set>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

// These have to stay consecutive from 1, since RandomNet computes the padstack of a pin from
// random bits.
constexpr int kThrough = 1, kVia = 2, kTopPad = 3, kBottomPad = 4;
// Well above the pad size of 1000, so pins at different grid places keep apart.
constexpr int kGrid = 4000;

enum class Style {
  kUnrouted,
  kClean,  ///< connections are routed from pin to pin or not at all
  kWild,   ///< they change layers without vias and stop on the way
  kOblique,
};

// GoogleTest finds this function by the type of its argument and uses it to print the parameter.
// The names must keep the order of Style, whose value is the index.
void PrintTo(Style style, std::ostream* out) {
  constexpr const char* kNames[] = {"unrouted", "clean", "wild", "oblique"};
  *out << kNames[int(style)];
}

class RandomNet {
 public:
  RandomNet(int seed, Style style, int mostPins = 8) : random_(seed), style_(style) {
    definePadstack(kThrough, 1000);
    definePadstack(kVia, 500);
    definePadstack(kTopPad, 1000, 1);
    definePadstack(kBottomPad, 1000, 2);
    // Gives 2 to mostPins pins.
    const int pins = 2 + pick(mostPins - 1);
    // No two pins share a place, which lets a later check tell a pin by its coordinates alone. The
    // grid has 12 * 12 = 144 places, enough for the 60 pins asked for at most.
    std::set<std::pair<int, int>> taken;
    while (int(pins_.size()) < pins) {
      const Point at = place();
      if (!taken.insert({at.x, at.y}).second) continue;
      const std::string name = "U" + std::to_string(pins_.size());
      // The sum runs over 1 to 4. The number of the via padstack is replaced by a through pad
      // below, so through pads come up twice as often as those on one layer.
      const int padstack = style == Style::kClean ? kThrough : kThrough + 2 * pick(2) + pick(2);
      const int pad = padstack == kVia ? kThrough : padstack;
      pins_.push_back({board.component(name.c_str(), at).pad({0, 0}, pad), 1});
      places_.push_back(at);
    }
    // Joining each pin to an earlier one connects them all. The extra connections after that, two
    // at most, may form loops, repeat a pair or lead from a pin to itself.
    for (int i = 1; i < pins; ++i) connect(i, pick(i));
    for (int extra = pick(3); extra > 0; --extra) connect(pick(pins), pick(pins));
  }

  int id() { return board.net("N1"); }

  Board board{"random", 2};

 private:
  int pick(int count) { return int(random_() % unsigned(count)); }
  Point place() { return {kGrid * pick(12), kGrid * pick(12)}; }

  /// The next bend on the way to `to`: level, upright or at 45 degrees.
  Point bendTo(Point from, Point to) {
    const int dx = to.x - from.x, dy = to.y - from.y;
    switch (pick(3)) {
      case 0:
        return {to.x, from.y};
      case 1:
        return {from.x, to.y};
      default: {
        // The diagonal ends where the shorter distance is used up: from 0, 0 towards 12000, -4000
        // the step is 4000 and the bend lies at 4000, -4000.
        const int step = std::min(std::abs(dx), std::abs(dy));
        return {from.x + (dx < 0 ? -step : step), from.y + (dy < 0 ? -step : step)};
      }
    }
  }

  void connect(int from, int to) {
    // About a third of the clean connections stay unrouted.
    if (style_ == Style::kUnrouted || (style_ == Style::kClean && pick(3) == 0)) {
      board.connect(pins_[from], pins_[to]);
    } else if (style_ == Style::kClean) {
      const int first = 1 + pick(2), second = 1 + pick(2);
      // The track runs level first, then upright. A via is placed at the corner only if the layer
      // changes there.
      const Bend corner{{places_[to].x, places_[from].y}, second, first == second ? 0 : kVia};
      addRoute(pins_[from], pins_[to], {{places_[from], first}, corner, {places_[to]}});
    } else {
      wander(from, to);
    }
  }

  void wander(int from, int to) {
    std::vector<Bend> bends{{places_[from], pick(3)}};
    // Makes one to four bends, of which the last heads for the target pin and the others for
    // random places.
    for (int i = pick(4); i >= 0; --i) {
      const Point target = i == 0 ? places_[to] : place();
      const Point at = style_ == Style::kOblique ? target : bendTo(bends.back().at, target);
      Bend bend{at, bends.back().layer};
      if (pick(2) == 0) {
        // Layer 0 turns the next stretch into a link, so a route can stop on the way and go on
        // elsewhere. In one case out of five no via is set, even if the layer changes.
        bend.layer = pick(3);
        if (pick(5) != 0) bend.via = kVia;
      }
      bends.push_back(bend);
    }
    // The last bends of a route lie on a level and an upright line, so that it arrives.
    bends.push_back({{places_[to].x, bends.back().at.y}, bends.back().layer});
    bends.push_back({places_[to]});
    addRoute(pins_[from], pins_[to], bends);
  }

  std::mt19937 random_;
  Style style_;
  std::vector<PadOf> pins_;
  std::vector<Point> places_;
};

// Each record is the id and the raw bytes of the connection, so a difference in number, direction
// or flags shows as well. Only the size for the corners in use is read; what lies behind them does
// not count.
std::vector<std::string> recordsOf(int net) {
  std::vector<std::string> records;
  for (const int id : connectionsOf(net)) {
    const DbConn& c = *ConnGetPtr(id);
    records.push_back(
        std::to_string(id) + ":" +
        std::string(reinterpret_cast<const char*>(&c), size_t(connectionSize(c.cornerCount))));
  }
  return records;
}

/// Set TRACE_SEEDS to try more nets than usual.
int seeds(int usual) {
  const char* more = std::getenv("TRACE_SEEDS");
  return more ? std::atoi(more) : usual;
}

class RandomNets : public ::testing::TestWithParam<Style> {};

TEST_P(RandomNets, KeepTheirCopperAndJoinAllPins) {
  for (int seed = 1; seed <= seeds(100); ++seed) {
    SCOPED_TRACE(seed);
    RandomNet net(seed, GetParam());
    const int id = net.id();
    const CopperImage before = copperOf(id);
    const PinGroups touching = groupsByTouch(id);

    TraceNetReconn(id);
    // The check is made both ways: the first finds lost copper, the second copper that was added.
    ASSERT_TRUE(holdsAll(copperOf(id), before));
    ASSERT_TRUE(holdsAll(before, copperOf(id)));
    ASSERT_EQ(groupsByCorners(id, true).count, 1);
    if (GetParam() != Style::kOblique) {
      std::vector<int> group = groupsByCorners(id, false).group;
      group.resize(touching.group.size());  // free vias may have joined the pins
      ASSERT_EQ(group, touching.group);
    }
    if (GetParam() == Style::kClean) {
      // Joining n separate groups takes n - 1 links, so more would be needless and fewer would
      // leave pins apart.
      ASSERT_EQ(unroutedPieces(id), touching.count - 1);
    }
    const auto records = recordsOf(id);
    // A traced net must be stable: further runs may not change a byte or a number.
    for (int i = 0; i < 3; ++i) TraceNetReconn(id);
    ASSERT_EQ(recordsOf(id), records) << "traced again";
    ASSERT_TRUE(holdsAll(copperOf(id), before));
  }
}

TEST_P(RandomNets, AreTheSameWhenAnEditTracesThemAndCanBeUndone) {
  for (int seed = 1; seed <= seeds(60); ++seed) {
    SCOPED_TRACE(seed);
    RandomNet net(seed, GetParam());
    const int id = net.id();
    const CopperImage before = copperOf(id);
    const PinGroups touching = groupsByTouch(id);
    const size_t connections = connectionsOf(id).size();

    EditLevel edit;
    ScratchConn connection;
    // All connections of the net are put into the edit unchanged before it is traced there.
    for (const int c : connectionsOf(id)) {
      ConnGet(c, connection.get());
      edit.put(kKindConnection, c, connection.get());
    }
    ReconnAltNet(id);
    // The result of the edit is kept, so that tracing in the tables can be compared with it byte
    // for byte.
    edit.keep();
    ASSERT_TRUE(holdsAll(copperOf(id), before));
    ASSERT_EQ(groupsByCorners(id, true).count, 1);
    const auto records = recordsOf(id);
    TraceNetReconn(id);
    ASSERT_EQ(recordsOf(id), records) << "traced in the tables";

    // Undoing must bring back the number of connections, the copper and the groups of pins, all
    // taken before the edit began.
    ASSERT_EQ(AltUndo(0), 1);
    AltPop(1);
    ASSERT_EQ(connectionsOf(id).size(), connections);
    ASSERT_TRUE(holdsAll(copperOf(id), before));
    ASSERT_TRUE(holdsAll(before, copperOf(id)));
    ASSERT_EQ(groupsByTouch(id).group, touching.group);
  }
}

/// Takes all connections of a net out of the table and has new ones made of their copper.
void rebuildFromTaken(int net) {
  // All copper is handed over before the first connection is deleted. The deletion asks for the
  // first connection anew each time, since the one just removed cannot lead to the next.
  for (const int id : connectionsOf(net)) ReconnAddSeg(ConnGetPtr(id));
  while (ConnNetFirst(net) != 0) ConnDelete(ConnNetFirst(net));
  SegReconn(0);
  SegReconn(net);
}

TEST_P(RandomNets, KeepTheirCopperWhenTheyAreRebuiltFromSegments) {
  for (int seed = 1; seed <= seeds(40); ++seed) {
    // The first two functions start from connections still in the table, the third from copper
    // taken out of it. All three must meet the same conditions.
    for (const auto rebuild : {ReconnNet, SegReconn, rebuildFromTaken}) {
      for (const int type : {kReconnectHorizontal, kReconnectEcl}) {
        SCOPED_TRACE("seed " + std::to_string(seed) + ", type " + std::to_string(type));
        RandomNet net(seed, GetParam());
        const int id = net.id();
        NetGetPtr(id)->reconnection = uint8_t(type);
        const CopperImage before = copperOf(id);
        const PinGroups touching = groupsByTouch(id);

        rebuild(id);
        ASSERT_TRUE(holdsAll(copperOf(id), before));
        ASSERT_EQ(groupsByCorners(id, true).count, 1);
        if (GetParam() != Style::kOblique) {  // tracks that cross on a pad get a stub
          ASSERT_TRUE(holdsAll(before, copperOf(id)));
          ASSERT_EQ(groupsByTouch(id).group, touching.group);
        }
        // The high-speed rule puts pins in a row, so the fewest links and an unchanged second run
        // are asked only of the horizontal rule.
        if (type == kReconnectEcl) continue;
        if (GetParam() == Style::kClean) {
          ASSERT_EQ(unroutedPieces(id), touching.count - 1);
        }
        const auto records = recordsOf(id);
        // Whichever way the net was rebuilt, another run from the table must reproduce its records
        // exactly.
        ReconnNet(id);
        ASSERT_EQ(recordsOf(id), records);
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(All, RandomNets,
                         ::testing::Values(Style::kClean, Style::kWild, Style::kOblique));

// --------------------------------------------------------------------------- the shortest links

struct Place {
  Point at;
  // One bit for each layer: 1 for layer 1, 2 for layer 2, 3 for both.
  int layers;
};

std::vector<Place> placesOf(int net) {
  std::vector<Place> places;
  for (const PadOf pin : groupsByTouch(net).pins) {
    DbSymPad pad;
    SymGetPadIdx(pin.component, pin.pad, &pad);
    const int layers = pad.padstack == kTopPad ? 1 : pad.padstack == kBottomPad ? 2 : 3;
    places.push_back({{pad.x, pad.y}, layers});
  }
  return places;
}

// The squared distance, plus the penalty if the pads share no layer. Two pads 4000 apart in both x
// and y score 32000000; if one is on top only and the other at the bottom only, 1 & 2 is 0 and the
// penalty is added. Doubles keep the squares from overflowing.
double scoreBetween(const Place& a, const Place& b, double penalty) {
  const double dx = double(a.at.x) - b.at.x, dy = double(a.at.y) - b.at.y;
  return dx * dx + dy * dy + ((a.layers & b.layers) ? 0 : penalty);
}

/// Scores of the minimum spanning tree, sorted.
std::vector<double> shortestTree(const std::vector<Place>& places, double penalty) {
  std::vector<double> distance(places.size(), std::numeric_limits<double>::max());
  std::vector<double> tree;
  std::vector<bool> done(places.size());
  // Each round puts the place at into the tree, updates the distance of those outside and takes
  // the nearest as the next. Starting the count at 1 gives one link fewer than places.
  for (size_t at = 0, count = 1; count < places.size(); ++count) {
    done[at] = true;
    size_t next = 0;
    double best = std::numeric_limits<double>::max();
    for (size_t i = 0; i < places.size(); ++i) {
      if (done[i]) continue;
      distance[i] = std::min(distance[i], scoreBetween(places[at], places[i], penalty));
      if (distance[i] < best) best = distance[i], next = i;
    }
    tree.push_back(best);
    at = next;
  }
  // All shortest trees of the same places have the same sorted scores, so ties cannot upset the
  // comparison.
  std::sort(tree.begin(), tree.end());
  return tree;
}

double halfWayRound() {
  const dbView header = boardHeader();
  // The first operand widens the whole sum to 64 bits. It is halved as an integer before it
  // becomes a double: a board of 44000 by 44000 gives 88004 / 2 = 44002.
  return double((int64_t{header.xMax} - header.xMin + 2 + header.yMax - header.yMin + 2) / 2);
}

class UnroutedNets : public ::testing::TestWithParam<int> {};

TEST_P(UnroutedNets, AreLinkedByTheShortestTree) {
  for (int seed = 1; seed <= seeds(60); ++seed) {
    SCOPED_TRACE(seed);
    RandomNet net(seed, Style::kUnrouted, 60);
    DbNet record;
    NetGet(net.id(), &record);
    record.reconnection = uint8_t(GetParam());
    NetPut(net.id(), &record);
    const std::vector<Place> places = placesOf(net.id());

    TraceNetReconn(net.id());

    std::vector<double> links;
    const double penalty = halfWayRound();
    for (const int id : connectionsOf(net.id())) {
      const DbConn& c = *ConnGetPtr(id);
      const auto find = [&](const DbCrn& corner) {
        // Each pin has a place of its own, so the coordinates of a corner name exactly one pin and
        // with it the layers of its pad.
        return *std::find_if(places.begin(), places.end(), [&](const Place& p) {
          return p.at == Point{corner.x, corner.y};
        });
      };
      // An unrouted connection is a single link, so corners 0 and 1 are its two ends.
      links.push_back(scoreBetween(find(c.corner[0]), find(c.corner[1]), penalty));
    }
    std::sort(links.begin(), links.end());
    ASSERT_EQ(links, shortestTree(places, penalty));
  }
}

// RandomNet makes no pin a source or a terminator, and for such pins the high-speed rule must give
// the same shortest tree as the standard one.
INSTANTIATE_TEST_SUITE_P(StandardAndHighSpeed, UnroutedNets,
                         ::testing::Values(kReconnectStandard, kReconnectEcl));

}  // namespace
