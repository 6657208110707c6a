/*
 * Lays out small nets between a few pads, changes one track and looks at what becomes of it and of
 * the other tracks in the net. In a Way the third number is the layer, where 0 is unrouted, and
 * the fourth the via. hold() aims MzGoal at a segment and opens a level of changes with AltPush();
 * the call under test then works on that level. Results are read with places() and latestConn()
 * while it is open, or from the board after AltPop(1) has kept it.
 */
#include "editor/edits/reconnect.h"

#include "editor/edits/net_membership.h"
#include "support/mapped_board.h"

namespace {

class Reconnecting : public MappedBoard {
 protected:
  // The segment runs from this corner to the next, so the corner must not be the last one. Each
  // call opens a level, so whatever is stored with AltPut() has to come after it.
  static void hold(int id, int corner) {
    MzGoal.connIndex = id;
    MzGoal.objIndex = 0;
    MzGoal.crn1Index = corner;
    MzGoal.crn2Index = corner + 1;
    AltPush();
  }
  // Builds the new way in curConn first, then opens the level and stores it there. The old way
  // stays beneath, which lets the call under test compare the two.
  void edit(int id, int corner, const Way& way) {
    propose(id, way);
    hold(id, corner);
    AltPut(kKindConnection, id, 0, &curConn);
  }

  const PadOf a = pad({10, 10}), b = pad({60, 10}), c = pad({30, 40});
};

TEST_F(Reconnecting, AFollowerKeepsItsViaWhereTheSharedTrackHasMoved) {
  const int goal = route(b, a, {{60, 10, 0}, {30, 10}, {10, 10}}, "N");
  const int follower = route(c, a, {{30, 40, 2}, {30, 10, 1, kVia}, {10, 10}}, "N");
  edit(goal, 2, {{60, 10, 0}, {30, 12}, {12, 12}, {10, 10}});
  // The track now has more corners, so the goal is aimed anew at the segment from (30, 12) to (12,
  // 12).
  MzGoal.crn1Index = 1, MzGoal.crn2Index = 2;
  removeEditLoops(MzGoal, routableArea());
  EXPECT_EQ(places(follower), places({{30, 40}, {30, 12}, {12, 12}, {10, 10}}));
  EXPECT_EQ(latestConn(follower).corner[1].via, kVia);
}

TEST_F(Reconnecting, TheRestIsAimedAtTheNearestTrack) {
  const int goal = route(a, b, {{10, 10}, {20, 10}, {20, 25, 0}, {60, 10}}, "N");
  route(c, b, {{30, 40}, {30, 25}, {60, 25}, {60, 10}}, "N");
  hold(goal, 2);
  EXPECT_EQ(UrRecon(MzGoal, 0, 1), kReconnected);
  // The loose end at (20, 25) is 10 away from the other track at (30, 25). The gap goes there and
  // the way then follows that track to c, instead of leading to b at (60, 10).
  EXPECT_EQ(places(goal), places({{10, 10}, {20, 10}, {20, 25}, {30, 25}, {30, 40}}));
  EXPECT_EQ(latestConn(goal).toComp, c.component);
  EXPECT_EQ(latestConn(goal).corner[2].layer, 0);
  EXPECT_EQ(latestConn(goal).corner[3].layer, 1);
}

TEST_F(Reconnecting, ATrackOnAnotherLayerIsJoinedOnlyWhereAViaHasRoom) {
  const int goal = route(a, b, {{10, 10, 2}, {30, 10, 2}, {30, 25, 0}, {60, 10}}, "N");
  route(c, b, {{30, 40}, {30, 25}, {60, 25}, {60, 10}}, "N");
  map();
  const auto getsJoined = [&] {
    hold(goal, 2);
    UrRecon(MzGoal, 0, 1);
    const bool isJoined = isRouted(goal);
    EXPECT_EQ(faults(), "");
    // Drops the changes, so that the second attempt starts from the same tracks.
    AltPop(0);
    return isJoined;
  };
  EXPECT_TRUE(getsJoined());
  // Ends at x = 28.7, only 1.3 short of (30, 25), where the via would have to go.
  route({{20, 25}, {28.7, 25}});
  EXPECT_FALSE(getsJoined());
}

TEST_F(Reconnecting, ThePinThatWasLeftStaysInTheNet) {
  const int goal = route(a, b, {{10, 10}, {20, 10}, {20, 35, 0}, {60, 10}}, "N");
  route(c, a, {{30, 40, 0}, {10, 10}}, "N");
  route(b, pad({90, 10}), {{60, 10, 0}, {90, 10}}, "N");
  hold(goal, 2);
  EXPECT_EQ(UrRecon(MzGoal, 0, 1), kReconnectedWithLink);
  AltPop(1);
  // One group means that every pin is still connected, including b and the pad behind it, which
  // the goal no longer reaches.
  EXPECT_EQ(groupsByCorners(Board::net("N"), true).count, 1);
}

TEST_F(Reconnecting, APinThatOnlyLeadsToItselfGetsALinkToAnother) {
  const int goal = route(a, b, {{10, 10}, {20, 10}, {20, 35, 0}, {60, 10}}, "N");
  route(c, a, {{30, 40, 0}, {10, 10}}, "N");
  // A connection from b to b ties it to no other pin, so b would be alone once the goal has left
  // it.
  route(b, b, {{60, 10, 0}, {60, 10}}, "N");
  hold(goal, 2);
  EXPECT_EQ(UrRecon(MzGoal, 0, 1), kReconnectedWithLink);
  AltPop(1);
  EXPECT_EQ(groupsByCorners(Board::net("N"), true).count, 1);
}

TEST_F(Reconnecting, OpenEndsDoNotReachThePinThatWasLeft) {
  const int goal = route(a, b, {{10, 10}, {20, 10}, {20, 35, 0}, {60, 10}}, "N");
  const PadOf d = pad({90, 10});
  route(c, a, {{30, 40, 0}, {10, 10}}, "N");
  route(b, d, {{60, 10, 0}, {90, 10}}, "N");
  // A component of 0 makes these two tracks end in the open. They start at pins but connect
  // nothing, and must not be counted as a way to b.
  ConnGetPtr(route(d, b, {{90, 10}, {90, 30}}, "N"))->toComp = 0;
  ConnGetPtr(route(a, b, {{10, 10}, {10, 30}}, "N"))->toComp = 0;
  hold(goal, 2);
  EXPECT_EQ(UrRecon(MzGoal, 0, 1), kReconnectedWithLink);
  EXPECT_EQ(NetCheck(Board::net("N")), 1);
  AltPop(1);
}

TEST_F(Reconnecting, IsRefusedForHighSpeedNets) {
  const int goal = route(a, b, {{10, 10}, {20, 10}, {20, 25, 0}, {60, 10}}, "N");
  route(c, b, {{30, 40}, {30, 25}, {60, 25}, {60, 10}}, "N");
  NetGetPtr(Board::net("N"))->reconnection = kReconnectEcl;
  hold(goal, 2);
  EXPECT_EQ(UrRecon(MzGoal, 0, 1), kReconnectionRefused);
  // No level is left open, so there is nothing to pop after a refusal.
  EXPECT_EQ(AltGetMax(), 0);
}

TEST_F(Reconnecting, ADuplicateIsLockedAndHasAGap) {
  const int goal = route(a, b, {{10, 10}, {10, 20}, {60, 20}, {60, 10}}, "N");
  hold(goal, 1);
  EXPECT_EQ(UrRecon(MzGoal, 1, 1), kReconnected);
  AltPop(1);
  ASSERT_EQ(boardHeader().connectionCount, 2);
  // The goal keeps its whole track, and the copy, connection 2, has the gap.
  EXPECT_TRUE(isRouted(goal) && !isRouted(2));
  EXPECT_TRUE(std::ranges::all_of(cornersOf(*ConnGetPtr(2)), isHeld));
  EXPECT_EQ(NetGetPtr(Board::net("N"))->reconnection, kReconnectNone);
}

TEST_F(Reconnecting, FollowersTakeTheEditedTrackInTheirOwnDirection) {
  const int goal = route(a, b, {{10, 10}, {10, 20}, {30, 20}, {45, 20}, {60, 20}, {60, 10}}, "N");
  const int follower = route(c, a, {{30, 40}, {30, 20}, {10, 20}, {10, 10}}, "N");
  // A bay in the shared segment, and a corner less elsewhere.
  edit(goal, 1, {{10, 10}, {10, 20}, {15, 25}, {25, 25}, {30, 20}, {60, 20}, {60, 10}});
  removeEditLoops(MzGoal, routableArea());
  // The follower runs from c towards a, against the goal, so it takes the corners of the bay in
  // reverse: (25, 25) before (15, 25).
  EXPECT_EQ(places(follower), places({{30, 40}, {30, 20}, {25, 25}, {15, 25}, {10, 20}, {10, 10}}));
}

TEST_F(Reconnecting, AViaThatMovesPullsNoneOutOfAPad) {
  const int goal = route(a, b, {{10, 10}, {30, 10, 2, kVia}, {60, 10}}, "N");
  // This track ends at a pad of its own at (30, 10), so its via belongs there even though the goal
  // had one at the same place.
  const Way intoPad{{30, 40, 2}, {30, 10, 0, kVia}};
  const int other = route(c, pad({30, 10}), intoPad, "N");
  map();
  edit(goal, 0, {{10, 10}, {30, 15, 2, kVia}, {60, 10}});
  EXPECT_FALSE(removeEditLoops(MzGoal, routableArea()));
  EXPECT_EQ(places(other), places(intoPad));
}

TEST_F(Reconnecting, ALooseEndOnTheOwnTrackCutsTheLoopOff) {
  const int goal = route(a, b, {{10, 10}, {30, 10, 0}, {60, 10}}, "N");
  edit(goal, 1, {{10, 10}, {30, 10}, {30, 20}, {20, 20}, {20, 10, 0}, {60, 10}});
  removeEditLoops(MzGoal, routableArea());
  // The loose end (20, 10) lies on the first segment, from (10, 10) to (30, 10). The track is cut
  // there, the round by (30, 20) goes, and the goal now points at the gap behind corner 1.
  EXPECT_EQ(places(goal), places({{10, 10}, {20, 10}, {60, 10}}));
  EXPECT_EQ(MzGoal.crn1Index, 1);
}

TEST_F(Reconnecting, ArcsAroundOneCentreAreNoLoop) {
  const Way before{{10, 10}, {20, 10}, {20, 20}, {30, 20}, {20, 20}, {20, 30, 0}, {60, 10}};
  const int goal = route(a, b, before, "N");
  propose(goal, before);
  // The point (20, 20) occurs twice, but both times as the centre of an arc and not as a place the
  // track passes. The flags are set before the new corner shifts both by one.
  curConn.corner[2].flags = curConn.corner[4].flags = kCornerArc | kCornerCounterClockwise;
  ASSERT_TRUE(insertCorner(curConn, 0, place({15, 5})));
  hold(goal, 0);
  AltPut(kKindConnection, goal, 0, &curConn);
  removeEditLoops(MzGoal, routableArea());
  EXPECT_EQ(places(goal), places(curConn));
}

}  // namespace
