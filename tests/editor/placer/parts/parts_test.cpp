/*
 * Builds small boards, runs placer steps on them and compares the classes, names, nets or
 * positions that result. Helpers read the outcome back from the database by component and pin or
 * by place. Component ids count up from 1 as parts are added, and the first pin swap test relies
 * on that with its literal ids. Steps that change names or nets run inside runPhase.
 */
#include "support/parts.h"

#include <gtest/gtest.h>

#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/pin_exchange.h"
#include "editor/placer/parts/wiring.h"
#include "editor/placer/placer.h"

namespace {

std::string netAt(int component, int pin) {
  return NameStr(NetGetPtr(Wiring().plCompPinNet(component, pin))->name);
}

// Gives the first name and number, as in U500.2, or an empty text where nothing was recorded; pin
// 0 stands for the component itself.
std::string formerly(int component, int pin) {
  DbAttr former;
  if (!AttrGet(kAttrFormerName, kKindComponent, component, pin, &former)) return "";
  return NameStr(former.name) + ("." + std::to_string(former.value));
}

std::string nameAt(Point place) {
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (originOf(id) == inMils(place.x, place.y)) return NameStr(CompGetPtr(id)->name);
  return "";
}

}  // namespace

TEST(Footprints, AreClassedByTheGridOfTheirPads) {
  const struct {
    // Length decides too: one row of 8 is a SIP but one of 17 a connector, and two rows turn from
    // DIP to connector somewhere between 7 and 33.
    int columns, rows, expected;
  } cases[] = {{1, 1, 0},
               {2, 1, kClassDiscrete},
               {8, 1, kClassSip},
               {17, 1, kClassConnector},
               {4, 2, 0},
               {7, 2, kClassDip},
               {33, 2, kClassConnector},
               {6, 4, kClassQil},
               {8, 8, kClassGridArray}};
  PartsBoard board(1000, 1000);
  for (const auto& row : cases) {
    const int id = board.part("P" + std::to_string(&row - cases), {0, 0}, row.columns, row.rows);
    PlClassify();
    EXPECT_EQ(styleOf(*CompGetPtr(id)).footprintClass, row.expected) << &row - cases;
  }
}

TEST(Reconnection, FindsTheShortestTreeAndKeepsPairsThatMoveWhole) {
  // Seven points on one line, out of order: six links of 1000 make 6000, while joining them as
  // listed would take 21000.
  int x[] = {0, 6000, 1000, 5000, 2000, 4000, 3000}, y[7] = {};
  EXPECT_EQ(ReconnLength(Metric::kStandard, x, y, 7), 6000);

  Board board;
  // The pair inside the moved component shifts by 1000 as it is. The other reaches for 500 and now
  // starts at 1000 instead of 1100, which saves 100.
  const auto pairs =
      reconnectedPairs({{1, 1, 1, 2, 0, 100, 0, 0, 1, 0}, {1, 2, 2, 1, 100, 500, 0, 0, 1, 0}},
                       Board::net("N"), {0, 1, 0}, {1000, 0});
  ASSERT_EQ(pairs.size(), 2u);
  EXPECT_EQ(std::pair(pairs[0].fromX, pairs[0].toX), std::pair(1000, 1100));
  EXPECT_EQ(std::pair(pairs[1].fromX, pairs[1].toX), std::pair(1000, 500));
}

TEST(NextComponent, IsTheOneThatWaitsAndIsTiedToTheBoard) {
  PartsBoard board(3000, 3000);
  const int placed = board.part("U1", {500, 500}), loose = board.part("U2", {-2000, 0}, 7, 2);
  const int tied = board.part("R1", {-2000, 0}), locked = board.part("R2", {-2000, 0});
  board.connect({placed, 1}, {tied, 1});
  changeComponent(locked, [](DbComp& c) { c.flags |= kCompLocked; });
  std::vector<int> list(4);
  // Cut to the number returned: the part on the board and the locked one drop out, and the
  // connected part precedes the larger loose one.
  list.resize(PlNext(list.data(), 4));
  EXPECT_EQ(list, (std::vector{tied, loose}));
}

TEST(Renaming, NumbersEachPrefixInReadingOrderAndRemembersFirstNames) {
  PartsBoard board(3000, 3000);
  board.part("R1", {2000, 500}), board.part("R10A", {100, 100}), board.part("R20", {1000, 500});
  board.part("R3", {2000, 2000}), board.part("R4", {1000, 2000}), board.part("123", {100, 900});
  runPhase([] {
    RenameComponents(kRenameLeftwards, kRenameUpwards);
    // Renames what the first run has already numbered, so R20 as the former name shows that the
    // first name survives both.
    RenameComponents(3, 0);
  });
  const std::pair<Point, const char*> expected[] = {{{1000, 2000}, "R1"},
                                                    {{2000, 2000}, "R2"},
                                                    {{1000, 500}, "R3"},
                                                    {{2000, 500}, "R4"},
                                                    {{100, 900}, "123"}};
  for (const auto& [place, name] : expected) EXPECT_EQ(nameAt(place), name);
  EXPECT_EQ(formerly(CompFind("R3"), 0), "R20.0");
}

TEST(PinSwap, UncrossesLinesOnceAndTellsBackAnnotation) {
  PartsBoard board(3000, 3000, 100);
  for (const int x : {500, 2000}) {
    const std::string n = std::to_string(x);
    const int gate = board.part("U" + n, {x, 500}), other = board.part("R" + n, {x, 700});
    board.connect({gate, 1}, {other, 2}, ("A" + n).c_str());
    board.connect({other, 1}, {gate, 2}, ("B" + n).c_str());
  }
  givePackage({1, 3}, 2);
  // The second run finds the lines uncrossed and must not swap them back; the former pins stay as
  // after the first.
  for (int run = 0; run < 2; ++run) {
    runPhase([] { SwapPins({}); });
    EXPECT_EQ(netAt(1, 1) + netAt(1, 2) + netAt(2, 1) + netAt(3, 2), "B500A500B500A2000");
    EXPECT_EQ(formerly(1, 1) + formerly(1, 2) + formerly(3, 1) + formerly(3, 2),
              "U500.2U500.1U2000.2U2000.1");
  }
}

TEST(PinSwap, GatesArePairedByPinNameAndNeedTheirPads) {
  PartsBoard board(3000, 3000);
  const int a = board.part("U1", {500, 500}, 4), b = board.part("U2", {500, 900}, 3);
  givePackage({a, b}, 4);
  board.connect({a, 3}, {b, 1}, "X");
  board.connect({a, 4}, {a, 1}, "Y");
  // Pins 1 and 2 form one gate, 3 and 4 another; U2 has no pad 4, so its second gate cannot take
  // part.
  EXPECT_FALSE(mapGate({a, 1}, {b, 3}));
  // Naming pins 4 and 1 swaps whole gates: U1's pin 4 still goes to pin 2 and its pin 3 to pin 1.
  runPhase([&] { updateConnections(*mapGate({a, 4}, {b, 1})); });
  EXPECT_EQ(netAt(b, 1) + netAt(a, 3) + netAt(b, 2) + netAt(a, 1), "XXYY");
  EXPECT_EQ(formerly(b, 2), "U1.4");
}
