// Vias of connections as components of their own, and back.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numeric>
#include <string>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

/// The way of a connection, read from the end that makes it the smaller text.
std::string wayOf(int connection) {
  // Works on a scratch copy, so that reversing it below leaves the board as it is.
  ScratchConn record;
  ConnGet(connection, record.get());
  // Captures the record by reference, so the same call gives the other direction once the record
  // is reversed.
  const auto text = [&] {
    std::string way = std::to_string(record->fromComp) + "-" + std::to_string(record->toComp) + ":";
    for (int i = 0; i < record->cornerCount; ++i) {
      const DbCrn& c = record->corner[i];
      // No track leaves the last corner, so its width means nothing and is written as 0. Otherwise
      // equal routes could differ in text.
      const bool isLast = i == record->cornerCount - 1;
      for (const int part :
           {c.x, c.y, int{c.via}, int{c.flags}, isLast ? 0 : c.width, int{c.layer}}) {
        way += " " + std::to_string(part);
      }
    }
    return way;
  };
  const std::string there = text();
  ConnReverse(record.get());
  return std::min(there, text());
}

// A board with the pins A and B 90000 apart on net 1, and one via padstack. The tests turn vias of
// routes into free vias and back, and compare the routes as text or as copper.
class FreeViaConversion : public testing::Test {
 protected:
  FreeViaConversion() {
    definePadstack(1, 500);
    a = {board.component("A", {0, 0}).pad({0, 0}), 1};
    b = {board.component("B", {90000, 0}).pad({0, 0}), 1};
    FrViaSetupDatabase();
  }

  static int connections() { return activeDb->header.connectionCount; }
  static void changeCorner(int connection, int corner, int flags) {
    ConnGetPtr(connection)->corner[corner].flags = int16_t(flags);
  }
  // The undo can itself be undone, so a second call brings back what the first took away.
  static void undo() {
    ASSERT_EQ(AltUndo(0), 1);
    AltPop(1);
  }

  Board board;
  PadOf a, b;
};

TEST_F(FreeViaConversion, RestoresTheRoute) {
  // Vias stand at corners 1, 3 and 4, with a plain bend, a changed width and a third layer between
  // them, so that a mix-up at any joint shows in the text.
  const int route = addRoute(a, b,
                             {{{0, 0}},
                              {{10000, 10000}, 2, 1},
                              {{20000, 10000}, 2},
                              {{30000, 0}, 1, 1, 600},
                              {{60000, 0}, 3, 1},
                              {{90000, 0}}});
  // The lock has to pass to the free via made from this corner, ~FV2, and return to the corner
  // afterwards.
  changeCorner(route, 3, kCornerLocked);
  const std::string before = wayOf(route);
  SymDelete(FrViaPadstackFootprint(1));  // it comes back when it is needed
  // Four ways back that must give the same route: by board, by net, from one of the connections,
  // and via by via.
  const std::function<int()> ways[] = {
      [] { return FrViaConvertAllFreeToConn(3, 0, 0); },
      [] { return FrViaConvertNetFreeToConn(1, kFreeVia, 0, 0); },
      [] { return FrViaConvertCompleteConnToConn(2, 3, 0, 0); },
      [] {  // one after the other, the middle one first
        // Starting in the middle joins two inner pieces first, which touch neither pin.
        int converted = 0;
        for (const char* name : {"~FV2", "~FV1", "~FV3"}) {
          converted += FrViaConvertFreeToConn(FrViaFind(name), 3, 0, 0);
        }
        return converted;
      },
  };
  for (const auto& convertBack : ways) {
    // Three vias cut the route into four connections. ASSERT is used because the rest of the round
    // builds on that.
    ASSERT_EQ(FrViaConvertCompleteConnToFree(route, 3, 0), 3);
    EXPECT_EQ(FrViaGetCount(1, kFreeVia), 3);
    EXPECT_EQ(connections(), 4);
    DbComp middle;
    FrViaGet(FrViaFind("~FV2"), &middle);
    EXPECT_EQ((Point{middle.x, middle.y}), (Point{30000, 0}));
    EXPECT_TRUE(middle.flags & kCompLocked);
    EXPECT_FALSE(FrViaIsUnrouted(FrViaFind("~FV3")));

    undo();
    EXPECT_EQ(FrViaGetCount(0, 3), 0);
    EXPECT_EQ(wayOf(route), before);
    undo();  // takes the undo back

    EXPECT_EQ(convertBack(), 3);
    ASSERT_EQ(connections(), 1);
    // The text does not depend on direction, so it does not matter from which end the joined route
    // is stored.
    EXPECT_EQ(wayOf(1), before);
    EXPECT_EQ(FrViaGetCount(0, 3), 0);
  }
}

TEST_F(FreeViaConversion, TakesMarkedViasOnly) {
  const int route =
      addRoute(a, b, {{{0, 0}, 1, 1}, {{30000, 0}, 2, 1}, {{60000, 0}, 1, 1}, {{90000, 0}, 0, 1}});
  // Corner 1 stays unmarked and must remain an ordinary via. Corners 0 and 3 lie in the pads of A
  // and B.
  for (const int corner : {0, 2, 3}) changeCorner(route, corner, kCornerFreeVia);

  EXPECT_EQ(FrViaConvertNetConnToFree(1, kFreeVia, kCornerFreeVia), 3);
  EXPECT_EQ(connections(), 4);  // at the pads they are joined where they are
  // The only via left in a connection is the unmarked one, so a second call finds nothing.
  EXPECT_EQ(FrViaConvertNetConnToFree(1, kFreeVia, kCornerFreeVia), 0);

  EXPECT_EQ(FrViaConvertNetFreeToConn(1, 3, kCornerFreeVia, 0), 3);
  ASSERT_EQ(connections(), 1);
  const DbConn& restored = *ConnGetPtr(1);
  ASSERT_EQ(restored.cornerCount, 4);
  for (int corner = 0; corner < 4; ++corner) {
    EXPECT_EQ(restored.corner[corner].via, 1);
    // The mark comes back with the three vias, and corner 1 is still without flags.
    EXPECT_EQ(restored.corner[corner].flags, corner == 1 ? 0 : kCornerFreeVia);
  }
}

TEST_F(FreeViaConversion, BringsADeadEndBackToItsStart) {
  addRoute(a, b, {{{0, 0}}, {{30000, 0}, 0, 1}, {{90000, 0}}});
  FrViaConvertAllConnToFree(3, 0);
  // Takes away the piece from the free via to B, so that only the track from A is left.
  ConnDelete(ConnFind(b.component, 1, 0));

  EXPECT_EQ(FrViaConvertAllFreeToConn(3, 0, 0), 1);

  const DbConn& deadEnd = *ConnGetPtr(1);
  ASSERT_EQ(deadEnd.cornerCount, 3);
  // A connection needs two ends, so from the via it goes back to A as a bare link. That gives
  // three corners: A, the via and A again.
  EXPECT_EQ(deadEnd.toComp, a.component);
  EXPECT_EQ(deadEnd.corner[0].layer, 1);
  EXPECT_EQ(deadEnd.corner[1].via, 1);
  EXPECT_EQ(deadEnd.corner[1].layer, 0);
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(deadEnd.corner[i].flags & kCornerLatched);
}

/// A star of free vias, some of them dead ends, a ring and two tracks that run alike.
TEST_F(FreeViaConversion, LosesNoCopperWhereManyMeet) {
  const PadOf c{board.component("C", {40000, 50000}).pad({0, 0}), 1};
  PadOf via[5];
  const Point at[5] = {{40000, 0}, {40000, 20000}, {60000, 20000}, {20000, 20000}, {60000, 40000}};
  for (int i = 0; i < 5; ++i) {
    DbComp record;
    via[i] = {FrViaCreate(), 1};
    // The record is filled with defaults first, so only the fields that make it a free via at its
    // place have to be set.
    DbDefault(kKindComponent, &record, via[i].component);
    record.freeVia = kFreeVia;
    record.footprint = int16_t(FrViaPadstackFootprint(1));
    record.x = at[i].x, record.y = at[i].y;
    FrViaPut(via[i].component, &record);
  }
  addRoute(via[1], via[2], {{at[1], 2}, {at[2]}});
  addRoute(via[1], via[3], {{at[1], 1}, {at[3]}});
  addRoute(a, via[0], {{{0, 0}}, {at[0]}});
  // The same track as the one before, stored the other way round.
  addRoute(via[0], a, {{at[0]}, {{0, 0}}});
  addRoute(b, via[0], {{{90000, 0}}, {at[0]}});
  addRoute(via[0], via[1], {{at[0], 2}, {at[1]}});
  addRoute(via[1], c, {{at[1], 1}, {{40000, 50000}}});
  // The ring leaves the third via and returns to it, with no pin on its way.
  addRoute(via[2], via[2], {{at[2], 1}, {{70000, 20000}}, {{70000, 30000}}, {at[2]}});
  addRoute(via[2], via[4], {{at[2], 0}, {at[4]}});
  const CopperImage before = copperOf(1);

  EXPECT_EQ(FrViaConvertAllFreeToConn(3, 0, 0), 5);

  const CopperImage after = copperOf(1);
  EXPECT_TRUE(holdsAll(after, before));
  // The other direction of the check: no track may be added. The vias are left out of this
  // comparison.
  EXPECT_TRUE(holdsAll(before, {after.tracks, {}}));
  for (const Point place : at) {
    EXPECT_TRUE(std::ranges::any_of(after.vias, [&](const ViaPlace& v) { return v.at == place; }));
  }
  EXPECT_EQ(groupsByCorners(1, true).count, 1);
  EXPECT_EQ(FrViaGetCount(0, 3), 0);
  EXPECT_EQ(connections(), 4);
}

TEST_F(FreeViaConversion, LeavesWhatWouldBeTooLong) {
  std::vector<Bend> corners;
  // The route fills a record completely, so it fits again only if joining adds no corner.
  for (int i = 0; i < kMaxCorners; ++i) corners.push_back({{90 * i, i % 2 * 100}});
  corners.back().at = {90000, 0};
  corners[0].via = corners[500].via = 1;
  const std::string before = wayOf(addRoute(a, b, corners));
  FrViaConvertAllConnToFree(3, 0);
  // The via at corner 0 lies in the pad of A and still gets a connection of its own, hence three.
  ASSERT_EQ(connections(), 3);
  EXPECT_EQ(FrViaConvertAllFreeToConn(3, 0, 0), 2);
  EXPECT_EQ(wayOf(1), before);

  FrViaConvertAllConnToFree(3, 0);
  // Only the via at the pad is taken back, which leaves two halves that meet at ~FV2.
  FrViaConvertFreeToConn(FrViaFind("~FV1"), 3, 0, 0);
  for (const int id : {1, 2}) {  // an edit has made both halves longer
    ScratchConn half;
    ConnGet(id, half.get());
    const int corner = half->cornerCount / 2;
    // Each half grows by 100 corners, so joined they would exceed kMaxCorners by 200.
    ConnCrnAdd(half.get(), corner, 100);
    for (int i = 1; i < 100; ++i) half->corner[corner + i].y += i;
    ConnPutChecked(id, half.get());
  }
  const std::string halves[] = {wayOf(1), wayOf(2)};

  // Nothing may be changed when the joined route does not fit: both halves and the free via
  // between them stay.
  EXPECT_EQ(FrViaConvertAllFreeToConn(3, 0, 0), 0);

  EXPECT_EQ(connections(), 2);
  EXPECT_EQ(wayOf(1), halves[0]);
  EXPECT_EQ(wayOf(2), halves[1]);
  EXPECT_EQ(FrViaGetCount(1, 3), 1);
}

TEST_F(FreeViaConversion, IsPartOfAnOpenEdit) {
  const int first = addRoute(a, b, {{{0, 0}}, {{30000, 0}, 2, 1}, {{90000, 0}}});
  const int second = addRoute(a, b, {{{0, 0}}, {{30000, 9000}, 2, 1}, {{90000, 0}}});
  for (const bool kept : {false, true}) {
    EditLevel edit;
    EXPECT_EQ(FrViaConvertCompleteConnToFree(first, 3, 0), 1);
    EXPECT_EQ(FrViaConvertCompleteConnToFree(second, 3, 0), 1);
    // While the level is open the new component is found among its entries, and the last one
    // belongs to the second route.
    const int freeVia = editEntries(kKindComponent).back().id;
    EXPECT_EQ(FrViaConvertFreeToConn(freeVia, 3, 0, 0), 1);
    if (kept) edit.keep();
  }
  // The first route is in two parts and the second is whole again, which makes three.
  EXPECT_EQ(connections(), 3);
  EXPECT_NE(FrViaFind("~FV1"), 0);
  EXPECT_EQ(FrViaGetCount(0, 3), 1);
  // The kept level is one step for the undo, although it holds three conversions.
  undo();
  EXPECT_EQ(connections(), 2);
  EXPECT_EQ(FrViaGetCount(0, 3), 0);
}

TEST_F(FreeViaConversion, TracesTheNetAnewWhenAsked) {
  addRoute(a, b, {{{0, 0}}, {{30000, 0}, 2, 1}, {{90000, 0}}});
  // A bare link beside the routed way, which the trace must recognise as needless.
  addRoute(a, b, {{{0, 0}, 0}, {{90000, 0}}});
  const CopperImage before = copperOf(1);
  FrViaConvertAllConnToFree(3, 0);

  // The last argument asks for the trace. The joined route alone then connects A and B, so one
  // connection is left.
  EXPECT_EQ(FrViaConvertFreeToConn(FrViaFind("~FV1"), 3, 0, 1), 1);

  EXPECT_TRUE(holdsAll(copperOf(1), before));
  EXPECT_EQ(connections(), 1);
  EXPECT_EQ(unroutedPieces(1), 0);
}

}  // namespace
