/*
 * Checks how tracks are tidied on a small mapped board. One group of tests proposes a way as
 * curConn, calls a single step such as connReduce, ConnUnwind or connSplitAtWindow on it, and
 * compares the corners that are left. The other group routes real connections, maps the board,
 * puts the chosen ones through AltPut and then runs StraightenAlt or CleanAlt, which take no
 * arguments. Their results are read back through latestConn and places, and faults() must stay
 * empty where a test asks for it.
 */
#include "editor/router/tidy/tidy.h"

#include "editor/router/shove/push.h"
#include "support/mapped_board.h"

namespace {

class Tidying : public MappedBoard {
 protected:
  // Puts the record back just as it stands, so the connection counts as altered without any change
  // to its shape. The passes take no id, so this is how a test tells them where to begin. Call it
  // after map().
  static void touch(int id) { AltPut(kKindConnection, id, UrObjFindConn(id), ConnGetPtr(id)); }
  // Counts corners with the padstack kVia alone; a via of another padstack would not show up here.
  static int vias(int id) {
    return int(std::ranges::count(cornersOf(latestConn(id)), kVia, &DbCrn::via));
  }
};

TEST_F(Tidying, ReducingKeepsOnlyWhatSaysSomething) {
  const int id = unrouted({10, 10}, {50, 50});
  map();
  const struct {
    const char* name;
    Way before, after;
  } cases[] = {
      {"an L", {{1, 1}, {5, 1}, {5, 5}}, {{1, 1}, {5, 1}, {5, 5}}},
      {"a straight run", {{1, 1}, {2, 2}, {4, 4}, {5, 5}}, {{1, 1}, {5, 5}}},
      {"a spike", {{1, 1}, {9, 1}, {5, 1}, {5, 5}}, {{1, 1}, {5, 1}, {5, 5}}},
      {"a loop",
       {{1, -3}, {5, 1}, {7, 1}, {7, 3}, {5, 3}, {5, 1}, {9, -3}},
       {{1, -3}, {5, 1}, {9, -3}}},
      {"one via twice",
       {{1, 1}, {5, 1, 1, kVia}, {5, 1, 2, kVia}, {5, 5}},
       {{1, 1}, {5, 1, 2, kVia}, {5, 5}}},
      {"a loop before the via at the end",
       {{1, -3}, {5, 1}, {7, 1}, {7, 3}, {5, 3}, {5, 1, 1, kVia}},
       {{1, -3}, {5, 1, 1, kVia}}},
      {"a via too few", {{1, 1}, {5, 1, 2}, {5, 5}}, {{1, 1}, {5, 1, 2, kVia}, {5, 5}}},
      {"a via too many", {{1, 1}, {5, 1, 1, kVia}, {5, 5}}, {{1, 1}, {5, 1}, {5, 5}}},
  };
  // In the spike, the track runs on from 5 to 9 and comes back, so the corner at 9 goes. In the
  // loop, it returns to (5, 1) after three more corners, and all that lies between the two visits
  // goes.
  for (const auto& [name, before, after] : cases) {
    propose(id, before);
    connReduce(&curConn);
    // This has to be an ASSERT, because the next line reads corner 1 of both ways and means
    // something only if their corners match.
    ASSERT_EQ(places(curConn), places(after)) << name;
    EXPECT_EQ(curConn.corner[1].via, after[1].via) << name;
  }
}

/// Nothing joins a track on layer 2 to a pad that is on layer 1 only.
TEST_F(Tidying, AnOpenJoinUnderAPadStaysOpenAtBothEnds) {
  board.padstack(kSmallPad, kShapeNone, 0, 0, 2);
  const int id = unrouted({10, 10}, {50, 50});
  map();
  // The open join has no length: it is a piece on layer 0 between two corners at the same place,
  // once at the first pad and once at the last. For the second round, the other proposal replaces
  // the first.
  for (const bool atStart : {true, false}) {
    propose(id, {{10, 10, 0}, {10, 10, 2}, {50, 50}});
    if (!atStart) propose(id, {{10, 10, 2}, {50, 50, 0}, {50, 50}});
    connReduce(&curConn);
    // A piece on layer 0 is unrouted, so this asks that at least one such piece is left. Dropping
    // it as a repeated point would make the track look joined to the pad.
    EXPECT_FALSE(std::ranges::all_of(segmentsOf(curConn), &DbCrn::layer)) << atStart;
  }
}

TEST_F(Tidying, AConnectionIsCutWhereItCrossesItself) {
  const int id = unrouted({10, 10}, {50, 50});
  map();
  propose(id, {{1, 5}, {9, 5}, {9, 8}, {5, 8}, {5, 1}});
  int corner = 0;
  // The last piece runs down x = 5 from 8 to 1 and meets the first piece, on y = 5, at (5, 5).
  // That point replaces the three corners of the loop, and its index, 1, comes back through the
  // last argument.
  EXPECT_TRUE(ConnUnwind(&curConn, 0, 4, &corner));
  EXPECT_EQ(places(curConn), places({{1, 5}, {5, 5}, {5, 1}}));
  EXPECT_EQ(corner, 1);
}

TEST_F(Tidying, ASplitLiesOnTheWindowAndKeepsTheLock) {
  const int id = unrouted({10, 10}, {50, 50});
  map();
  propose(id, {{20, 0}, {20, 100}, {108, 110}, {128, 130}});
  curConn.corner[0].flags = kCornerLocked;
  // The corner that was number 2, (108, 110), is number 3 afterwards, because (20, 6) was inserted
  // before it; the result is its new index. The second new corner, (112, 114), lies 4 along the
  // diagonal from (108, 110) and so does not bend the track.
  EXPECT_EQ(connSplitAtWindow(&curConn, 2), 3);
  EXPECT_EQ(places(curConn),
            places({{20, 0}, {20, 6}, {20, 100}, {108, 110}, {112, 114}, {128, 130}}));
  EXPECT_EQ(curConn.corner[0].flags, kCornerLocked);
}

TEST_F(Tidying, AFullConnectionRefusesAnotherCorner) {
  // The count alone makes the connection full; the corners themselves need no content for the
  // refusal.
  curConn.cornerCount = kMostCornersByInsertion;
  EXPECT_FALSE(insertCorner(curConn, 5, {}));
}

TEST_F(Tidying, StairsBaysAndNeedlessViasGo) {
  const int stair = route({{20, 20}, {25, 20}, {25, 23}, {28, 23}, {28, 26}, {31, 26}, {31, 32}});
  const int bay = route({{20, 40}, {25, 40}, {25, 43}, {30, 43}, {30, 40}, {40, 40}});
  const int dive = route({{20, 60}, {30, 60, 2, kVia}, {40, 60, 1, kVia}, {50, 60}});
  const int locked = route({{20, 80}, {25, 80}, {25, 83}, {30, 83}, {30, 80}, {40, 80}});
  const int roundPad = route({{60, 40}, {65, 40}, {65, 42}, {75, 42}, {75, 40}, {80, 40}});
  // The pad stands on the straight line that the last track avoids by a detour of 2. That detour
  // looks like the bay above, but removing it would run the track through the pad, which faults()
  // would report.
  pad({70, 40}, kBigPad);
  ConnGetPtr(locked)->corner[2].flags = kCornerLocked;
  map();
  // The ids follow each other because the five routes were made one after the other, so a new
  // route among them is covered too.
  for (int id = stair; id <= roundPad; ++id) touch(id);
  StraightenAlt();
  // From (20, 20) to (31, 32) it is 11 by 12, so one diagonal does not reach the end; a diagonal
  // and a short straight piece do, with three corners.
  EXPECT_EQ(latestConn(stair).cornerCount, 3);
  EXPECT_EQ(places(bay), places({{20, 40}, {40, 40}}));
  EXPECT_EQ(vias(dive), 0);
  EXPECT_EQ(std::ranges::count(places(locked), place({25, 83})), 1);
  EXPECT_EQ(faults(), "");
}

TEST_F(Tidying, RightAnglesAreChamferedOnRequestButNotInAFastPass) {
  strategy.flags = kStrategyChamfers;
  const int id = route({{20, 20}, {40, 20}, {40, 40}});
  map();
  touch(id);
  UrState.fastMode = true;
  StraightenAlt();
  EXPECT_EQ(latestConn(id).cornerCount, 3);
  UrState.fastMode = false;
  StraightenAlt();
  const std::vector<Point> corners = places(id);
  // Looks for two neighbouring corners that differ in both x and y, which means a slanting piece
  // where there were only right angles.
  EXPECT_TRUE(std::ranges::adjacent_find(corners, [](Point a, Point b) {
                return a.x != b.x && a.y != b.y;
              }) != corners.end());
  EXPECT_EQ(faults(), "");
}

TEST_F(Tidying, TwoWaysToOnePointBecomeOne) {
  const PadOf hub = pad({20, 20});
  const int a = route(hub, pad({50, 30}), {{20, 20}, {30, 20}, {30, 30}, {50, 30}}, "N");
  const int b = route(hub, pad({40, 50}), {{20, 20}, {20, 30}, {40, 30}, {40, 50}}, "N");
  map();
  touch(a);
  CleanAlt();
  // The two ways leave the hub in different directions and meet again on y = 30, which closes a
  // loop. The test leaves open which of them gives way; it asks that both take the same first
  // corner and keep their far ends.
  EXPECT_EQ(places(a)[1], places(b)[1]);
  EXPECT_EQ(places(a).back(), place({50, 30}));
  EXPECT_EQ(places(b).back(), place({40, 50}));
}

TEST_F(Tidying, ViasOfOneNetThatCrowdEachOtherBecomeOne) {
  for (const double y : {20, 60}) {
    const PadOf hub = pad({20, y});
    // Vias 1 apart must end up in one place. The pair that is 3 apart only has to come out without
    // faults and with one via for each track.
    const double apart = y == 20 ? 1 : 3;
    route(hub, pad({40, y + 20}), {{20, y}, {40, y, 2, kVia}, {40, y + 20}}, y == 20 ? "A" : "B");
    route(hub, pad({40 + apart, y - 10}), {{20, y}, {40 + apart, y, 2, kVia}, {40 + apart, y - 10}},
          y == 20 ? "A" : "B");
  }
  map();
  touch(1);
  touch(3);
  CleanAlt();
  const auto viaOf = [](int id) {
    return placeOf(*std::ranges::find(cornersOf(latestConn(id)), kVia, &DbCrn::via));
  };
  EXPECT_EQ(viaOf(1), viaOf(2));
  EXPECT_EQ(faults(), "");
  for (int id = 1; id <= 4; ++id) EXPECT_TRUE(isRouted(id) && vias(id) == 1) << id;
}

TEST_F(Tidying, CrowdedViasBecomeOneWhicheverConnectionIsTheNewOne) {
  const std::pair<Way, Way> pairs[] = {
      {{{20, 20}, {40, 20}, {40, 20.25}, {41, 20.25, 2, kVia}, {41, 10}},
       {{20, 20}, {40, 20, 2, kVia}, {40, 21, 2}, {38, 23, 2}, {38, 30}}},
      {{{20, 40}, {20, 45}, {40, 45, 2, kVia}, {40, 36}},
       {{20, 40},
        {20, 45},
        {40.5, 45, 2, kVia},
        {41, 45.5, 2},
        {41, 46, 2},
        {41.25, 46.25, 2},
        {41.25, 52}}},
      {{{20, 60}, {40, 60, 2, kVia}, {40, 66, 2}, {37, 66, 1, kVia}, {30, 66}},
       {{20, 60},
        {40.5, 60, 2, kVia},
        {40.5, 62, 2},
        {41, 62.5, 2},
        {41, 65, 2},
        {40.5, 65.5, 2},
        {40.5, 75}}},
      {{{20, 90}, {20, 85}, {40, 85, 2, kVia}, {40, 78}},
       {{20, 90}, {20, 87}, {30, 87}, {30, 85}, {40.5, 85, 2, kVia}, {50, 85}}}};
  for (const auto& [first, second] : pairs) {
    const PadOf hub = pad(first.front());
    // Naming the net after its hub gives each pair a net of its own, so a via can be joined only
    // with that of its partner.
    const std::string net = "N" + std::to_string(hub.component);
    for (const Way& way : {first, second}) route(hub, pad(way.back()), way, net);
  }
  map();
  const auto viaOf = [](int id) {
    return placeOf(*std::ranges::find(cornersOf(latestConn(id)), kVia, &DbCrn::via));
  };
  for (int changed = 1; changed <= boardHeader().connectionCount; ++changed) {
    const Trial trial;
    touch(changed);
    CleanAlt();
    // The pairs were routed in turn, so an odd id has its partner after it and an even id before
    // it: 3 belongs to 4, and 4 to 3.
    EXPECT_EQ(viaOf(changed), viaOf(changed % 2 ? changed + 1 : changed - 1)) << changed;
    EXPECT_EQ(faults(), "");
  }
}

/// Neither can be mended by moving one via at a time and asking for a clean connection.
TEST_F(Tidying, CrowdedViasBecomeOneThoughMoreThanTwoAreInvolved) {
  const PadOf left = pad({20, 20}), right = pad({60, 20});
  // Both ends of this track have a via that is 1 away from that of another track, so two
  // neighbours are involved at once.
  const int both =
      route(left, right, {{20, 20}, {20, 30, 2, kVia}, {60, 30, 1, kVia}, {60, 20}}, "A");
  route(left, pad({10, 31}), {{20, 20}, {20, 31, 2, kVia}, {10, 31}}, "A");
  route(right, pad({70, 31}), {{60, 20}, {60, 31, 2, kVia}, {70, 31}}, "A");
  const PadOf hub = pad({40, 60});
  // This track and the next use the same hole at (40, 70). Moving it for one of them alone would
  // leave the other behind.
  const int shared = route(hub, pad({60, 70}), {{40, 60}, {40, 70, 2, kVia}, {60, 70}}, "B");
  route(hub, pad({60, 80}), {{40, 60}, {40, 70, 2, kVia}, {50, 70, 2}, {60, 80}}, "B");
  route(hub, pad({20, 71}), {{40, 60}, {40, 71, 2, kVia}, {20, 71}}, "B");
  map();
  touch(both);
  touch(shared);

  CleanAlt();

  std::set<std::pair<int, int>> places;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    for (const DbCrn& corner : cornersOf(latestConn(id)))
      if (corner.via) places.emplace(corner.x, corner.y);
  }
  // The vias start at six places. Net A keeps one at each end of the long track and net B keeps
  // one, which makes three; the set counts a shared hole once.
  EXPECT_EQ(places.size(), 3u);
  EXPECT_EQ(faults(), "");
}

struct TidyingTwoKindsOfVias : MappedBoard {
  TidyingTwoKindsOfVias() : MappedBoard(2) {}
};

TEST_F(TidyingTwoKindsOfVias, AViaThatTheNetHasThereServesWhateverItsPadstack) {
  const PadOf hub = pad({20, 20});
  const int old = route(
      hub, hub,
      {{20, 20, 2}, {20, 26, 1, kSmallPad}, {20, 32, 2, kSmallPad}, {20, 26, 2}, {20, 20}}, "N");
  const int added = route(pad({26, 38}), hub, {{26, 38}, {22, 38}, {20, 36}, {20, 20}}, "N");
  map();
  // This fixture does not derive from Tidying, so the call that touch() makes is written out.
  AltPut(kKindConnection, added, UrObjFindConn(added), ConnGetPtr(added));
  CleanAlt();
  std::map<std::pair<int, int>, int> padstacks;
  for (const int id : {old, added}) {
    for (const DbCrn& c : cornersOf(latestConn(id)))
      if (c.via) {
        // The first via met at a place sets the padstack for that place, and a later one there
        // must agree with it. A via that is alone at its place is compared with itself.
        EXPECT_EQ(padstacks.try_emplace({c.x, c.y}, c.via).first->second, c.via);
      }
  }
  EXPECT_EQ(faults(), "");
}

TEST_F(Tidying, NetsThatShareAPinAreNotJoined) {
  const PadOf hub = pad({20, 20});
  const int a = route(hub, pad({50, 30}), {{20, 20}, {30, 20}, {30, 30}, {50, 30}}, "A");
  const int b = route(hub, pad({40, 50}), {{20, 20}, {20, 30}, {40, 30}, {40, 50}}, "B");
  map();
  touch(a);
  CleanAlt();
  // These are the same ways as in TwoWaysToOnePointBecomeOne, so the nets alone keep them apart
  // here.
  EXPECT_NE(places(a)[1], places(b)[1]);
}

}  // namespace
