// The order in which the pins of high-speed nets are joined.
#include <gtest/gtest.h>

#include <algorithm>

#include "support/board.h"
#include "support/copper.h"

namespace {

// The values other than kLoad are handed to packageOf to find the package that marks a pin as this
// type.
enum Type { kLoad = 0, kSource = 1, kTerminator = 4 };

struct ChainedPin {
  const char* name;
  Type type;
  Point at;
};

class HighSpeed : public ::testing::Test {
 protected:
  // The net follows the high-speed rule from the start, so the tests differ only in their pins and
  // routes.
  HighSpeed() {
    definePadstack(1, 1000);
    DbNet record;
    NetGet(board.net("N1"), &record);
    record.reconnection = kReconnectEcl;
    NetPut(board.net("N1"), &record);
  }

  // Each pin is linked to the one placed before it. The first links thus follow the order of the
  // list, and tracing has to find the chain by itself.
  void place(const std::vector<ChainedPin>& chained) {
    for (const ChainedPin& pin : chained) {
      const int component = board.component(pin.name, pin.at).pad({0, 0});
      DbComp record;
      CompGet(component, &record);
      // A load keeps the package that the board gave its component.
      if (pin.type != kLoad) record.package = int16_t(packageOf(pin.type));
      CompPut(component, &record);
      if (!pins.empty()) board.connect(pins.back(), {component, 1});
      pins.push_back({component, 1});
    }
  }

  /// The links as pairs of names, in alphabetical order.
  std::vector<std::string> trace() {
    TraceNetReconn(board.net("N1"));
    std::vector<std::string> links;
    for (const int id : connectionsOf(board.net("N1"))) {
      const DbConn& connection = *ConnGetPtr(id);
      std::string from = NameStr(CompGetPtr(connection.fromComp)->name);
      std::string to = NameStr(CompGetPtr(connection.toComp)->name);
      // Ordering the two names makes the result independent of the direction in which a connection
      // is stored.
      if (to < from) std::swap(from, to);
      // A star marks a connection whose first segment is copper; layer 0 is a mere link.
      links.push_back(from + to + (connection.corner[0].layer ? "*" : ""));
    }
    std::sort(links.begin(), links.end());
    return links;
  }

  Board board;
  std::vector<PadOf> pins;
};

using Links = std::vector<std::string>;

TEST_F(HighSpeed, AChainRunsFromTheTerminatorOverTheLoadsToTheSource) {
  place({{"S", kSource, {90000, 0}},
         {"C", kLoad, {60000, 0}},
         {"A", kLoad, {20000, 0}},
         {"T", kTerminator, {0, 0}},
         {"B", kLoad, {40000, 0}}});
  EXPECT_EQ(trace(), (Links{"AB", "AT", "BC", "CS"}));
  // Tracing a chain that is already in order must change nothing.
  EXPECT_EQ(trace(), (Links{"AB", "AT", "BC", "CS"}));
}

TEST_F(HighSpeed, RoutedConnectionsStayAndTheChainGoesThroughThem) {
  place({{"S", kSource, {90000, 0}},
         {"A", kLoad, {20000, 0}},
         {"B", kLoad, {50000, 0}},
         {"T", kTerminator, {0, 0}}});
  // The bend at 20000, 9000 makes this a real route from A to B. It must keep its star while the
  // chain enters it at A and leaves it at B.
  addRoute(pins[1], pins[2], {{{20000, 0}}, {{20000, 9000}}, {{50000, 0}}});
  EXPECT_EQ(trace(), (Links{"AB*", "AT", "BS"}));
}

TEST_F(HighSpeed, SourcesStartChainsWithoutTerminatorsAndAreJoined) {
  place({{"S", kSource, {0, 0}},
         {"A", kLoad, {10000, 0}},
         {"B", kLoad, {-9000, 50000}},
         {"Z", kSource, {0, 50000}}});
  // Each source takes the load near it, A for S and B for Z, and the link SZ then joins the two
  // chains.
  EXPECT_EQ(trace(), (Links{"AS", "BZ", "SZ"}));
}

TEST_F(HighSpeed, APinThatNoChainTookIsPutBetweenItsNeighbours) {
  place({{"T", kTerminator, {0, 0}},
         {"A", kLoad, {20000, 0}},
         {"S", kSource, {30000, 0}},
         {"B", kLoad, {10000, 90000}}});
  const Links links = trace();
  // Four pins need three links. B lies far from the others, and being in two of the links means
  // that it sits inside the chain instead of hanging from its end. Which neighbours it gets is
  // left open.
  EXPECT_EQ(links.size(), 3u);
  EXPECT_EQ(std::count_if(links.begin(), links.end(),
                          [](const std::string& link) { return link.find('B') != link.npos; }),
            2);
}

TEST_F(HighSpeed, ARoutedRingOfPinsIsLeftAsItIs) {
  place({{"A", kLoad, {0, 0}},
         {"B", kLoad, {20000, 0}},
         {"C", kLoad, {0, 20000}},
         {"T", kTerminator, {-90000, 0}}});
  const Point corner[] = {{0, 0}, {20000, 0}, {0, 20000}};
  // The remainder closes the ring: after A to B and B to C, the last route leads from C back to A.
  for (int i = 0; i < 3; ++i) {
    addRoute(pins[i], pins[(i + 1) % 3], {{corner[i]}, {{9000, 9000}}, {corner[(i + 1) % 3]}});
  }
  // Four links on four pins show that the ring keeps its loop, with T tied to A, the nearest
  // corner.
  EXPECT_EQ(trace(), (Links{"AB*", "AC*", "AT", "BC*"}));
}

}  // namespace
