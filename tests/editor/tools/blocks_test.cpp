// The block tool.
#include "editor/edits/edited_connections.h"
#include "tests/editor/tools/at_work.h"

namespace {

class Blocks : public AtWork {
 protected:
  // Net A becomes a track with one bend, 1000 up and 4000 to the right, 5000 long in all.
  Blocks() { route(1, {{2000, 2000}, {2000, 3000}, {6000, 3000}}); }

  // Takes hold of the block at (5000, 1500) and drops it again; just the difference between the
  // two points counts. A block must have been picked before.
  void moveBy(Point way) {
    point({5000, 1500}), command(cmd::kFollowPointer), click(moved({5000, 1500}, way));
  }

  /// Of net A, whichever way its connection runs.
  static int routedLength() {
    int length = 0;
    for (int id = ConnNetFirst(Board::net("A")); id != 0; id = ConnNetNext(id))
      for (const DbCrn& c : segmentsOf(*ConnGetPtr(id)))
        if (c.layer != 0) length += DistPointPoint(c.x, c.y, (&c)[1].x, (&c)[1].y);
    return length;
  }
  static Places viasOf(const char* net) {
    Places places;
    for (int id = ConnNetFirst(Board::net(net)); id != 0; id = ConnNetNext(id))
      for (const DbCrn& c : cornersOf(*ConnGetPtr(id)))
        if (c.via != 0) places.push_back(placeOf(c));
    return places;
  }
};

TEST_F(Blocks, TheWholeBoardMovesAsOne) {
  // Set before the move, to show below that moving a block leaves the net's own setting alone.
  DbNet net = *NetGetPtr(1);
  net.reconnection = kReconnectNone;
  NetPut(1, &net);
  start(kBlockTool);
  const StoredBoard before;
  command(cmd::kBlockSelectAll), moveBy({500, 200});
  EXPECT_EQ(originOf(u2), (Point{6500, 3200}));
  EXPECT_EQ(placesOf(ConnGetPtr(1)), (Places{{2500, 2200}, {2500, 3200}, {6500, 3200}}));
  EXPECT_EQ(placeOf(ObsGetPtr(1)->corner[0]), (Point{500, 200}));
  EXPECT_EQ(NetGetPtr(1)->reconnection, kReconnectNone);
  expectUndoTo(before);
}

TEST_F(Blocks, TracksAreCutAtTheOutlineOrLeftWhole) {
  start(kBlockTool);
  const StoredBoard before;
  const auto pins = pinsInNets();
  for (const int breaks : {1, 0}) {
    prefs.blockBreakTracks = breaks;
    box({5000, 2500}, {7000, 3500}), moveBy({0, 1000});
    EXPECT_EQ(originOf(u2), (Point{6000, 4000}));
    // The box cuts the track at x = 5000. With breaks, the piece up to U2 moves to y = 4000 and
    // colours the first point; without, the track stays at y = 3000 and both points look alike.
    EXPECT_EQ(at(5500, 4000) != at(5500, 4500), breaks);
    // Cut, it is 1000 + 3000 + 1000; whole, it is untouched.
    EXPECT_EQ(routedLength(), 5000);
    EXPECT_EQ(pinsInNets(), pins);
    expectUndoTo(before);
  }
}

TEST_F(Blocks, AViaInAPadWithoutATrackGoesWithThePad) {
  const ScratchConn connection;
  ConnGet(2, connection.get());
  // The end of the unrouted connection at U2's second pad.
  connection->corner[1].via = 1;
  ConnPut(2, connection.get());
  start(kBlockTool);
  box({5000, 2500}, {7000, 3500}), command(cmd::kRotate), moveBy({500, 1000});
  // Had the block just been shifted, U2 would be here; the turn moves its origin too, so the via
  // is compared with the pad's actual place.
  ASSERT_NE(originOf(u2), (Point{6500, 4000})) << "it has turned";
  EXPECT_EQ(viasOf("B"), Places{placeOf(Pin{u2, 2})});
  start(kComponentTool);
  click(originOf(u2)), command(cmd::kRotate), click({7000, 1000});
  EXPECT_EQ(viasOf("B"), Places{placeOf(Pin{u2, 2})});
}

TEST_F(Blocks, ADeletedTrackTakesTheViasInItsPadsAlong) {
  const ScratchConn connection;
  ConnGet(1, connection.get());
  // Both ends of the bent track, which lie in U1's and U2's first pads.
  connection->corner[0].via = connection->corner[2].via = 1;
  ConnPut(1, connection.get());
  start(kBlockTool);
  const StoredBoard before;
  click({4000, 3000}, script::kShift), command(cmd::kDelete);
  EXPECT_EQ(routedLength(), 0);
  EXPECT_EQ(viasOf("A"), Places());
  expectUndoTo(before);
}

TEST_F(Blocks, ItsRatsnestGoesAlongAndLeavesNoTrace) {
  start(kBlockTool);
  const auto untouched = freshPicture();
  // (4600, 2500) is the middle between the pads at (2800, 2000) and (6400, 3000). Two pixels above
  // and below are looked at as well, and compared with an empty spot of the board.
  const auto inkOnOldLine = [&] {  // of net B, halfway
    const platform::Point middle = pixelOf(4600, 2500);
    int ink = 0;
    for (int dy = -2; dy <= 2; ++dy)
      ink += surface().pixelAt(middle.x, middle.y + dy) != at(500, 4500);
    return ink;
  };
  ASSERT_GT(inkOnOldLine(), 0);
  box({5000, 2500}, {7000, 3500}), command(cmd::kFollowPointer), point({7000, 5000});
  EXPECT_EQ(inkOnOldLine(), 0);
  command(cmd::kRedraw);
  const auto repainted = picture();
  EXPECT_EQ(inkOnOldLine(), 0);
  // Going away and back must draw the same picture as the full repaint, so nothing is left behind
  // on the way.
  point({6000, 1000}), point({7000, 5000});
  EXPECT_TRUE(picture() == repainted);
  command(IDM_LET_GO);
  EXPECT_TRUE(picture() == untouched);
}

TEST_F(Blocks, SingleThingsJoinAndLeave) {
  prefs.blockBreakTracks = 1;
  start(kBlockTool);
  // U2 and the horizontal segment join. The vertical segment and U1, hit on its fourth pad, are
  // clicked twice and so leave again.
  for (const Point p :
       Places{{6000, 3000}, {4000, 3000}, {2000, 2500}, {2000, 2500}, {3200, 2000}, {3200, 2000}})
    click(p, script::kShift);
  moveBy({0, 1000});
  EXPECT_EQ((Places{originOf(u1), originOf(u2)}), (Places{{2000, 2000}, {6000, 4000}}));
  EXPECT_NE(at(4000, 4000), at(4000, 4500));
  EXPECT_NE(at(2000, 2500), at(4000, 4500));
}

TEST_F(Blocks, APolygonIsDeletedInOneStep) {
  prefs.anyAngleRouting = 1;
  start(kBlockTool);
  const StoredBoard before;
  // A triangle around both pads of U2; letting go closes it instead of dropping it.
  clicks({{5000, 2000}, {8500, 2500}, {5500, 4500}}), command(IDM_LET_GO);
  command(cmd::kDelete);
  EXPECT_EQ(header().componentCount, 1);
  EXPECT_EQ(header().obstacleCount, 1);
  expectUndoTo(before);
}

TEST_F(Blocks, AnotherToolKeepsWhatRestsAndDropsWhatIsDrawnOrFollows) {
  start(kBlockTool);
  const StoredBoard before;
  for (const int tool : {kTextTool, kBlockTool}) {
    // An outline that is still being drawn is lost when the tool changes, also when the block tool
    // is chosen again.
    command(kBlockTool), clicks({{5000, 2000}, {8000, 2000}, {8000, 4500}}), command(tool);
    EXPECT_FALSE(isEditing());
    // A turned block that follows the pointer goes back to where it was, turn included.
    command(kBlockTool), command(cmd::kBlockSelectAll), command(cmd::kRotate);
    command(cmd::kFollowPointer), point({5000, 1500}), command(tool);
    EXPECT_FALSE(isEditing());
    EXPECT_EQ(StoredBoard(), before);
    // The same turn on a block at rest is kept and can be undone as one step.
    command(kBlockTool), command(cmd::kBlockSelectAll), command(cmd::kRotate), command(tool);
    EXPECT_FALSE(isEditing());
    expectUndoTo(before);
  }
}

}  // namespace
