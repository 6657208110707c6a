// Something follows the pointer, and the person picks more with Ctrl held.
#include "editor/edits/edit_entries.h"
#include "platform/keys.h"
#include "tests/editor/tools/at_work.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/last_edit.h"

namespace {

// Two places in board units where the tool finds an item each. The name only labels failures.
struct Pair {
  const char* name;
  int tool;
  Point one, other;
};

// These points must agree with what the fixtures put on the board: {1000, 4000} is where "World"
// is written, and the outlines are hit at their first corners. Parts, pads and blocks share the
// same two points.
constexpr Pair kPairs[] = {{"parts", kComponentTool, {2000, 2000}, {6000, 3000}},
                           {"texts", kTextTool, {4000, 800}, {1000, 4000}},
                           {"outlines", kObstacleTool, {7000, 500}, {3000, 4000}},
                           {"pads", kPinTool, {2000, 2000}, {6000, 3000}},
                           {"blocks", kBlockTool, {2000, 2000}, {6000, 3000}}};

class PickingMore : public AtWork {
 protected:
  PickingMore() {
    write("World", {1000, 4000});
    // Closed triangles: the first corner is repeated as the fourth, and it is also the point at
    // which the test picks them.
    for (const Point at : Places{{7000, 500}, {3000, 4000}})
      board.obstacle({at, {at.x + 900, at.y}, {at.x + 900, at.y + 900}, at});
    route(1, {{2000, 2000}, {2000, 2700}, {6000, 2700}, {6000, 3000}});
    prefs.allowCompEdits = 1;
  }

  /// One follows the pointer to the other.
  void pickBoth(const Pair& pair) {
    // Blocks need Ctrl from the first click on; for the other tools a plain click picks the first
    // item.
    click(pair.one, pair.tool == kBlockTool ? script::kCtrl : script::kNone);
    // The command switches following on and off, so it is sent only when nothing follows yet.
    // Otherwise it would end what the click began.
    if (!Ui->followsPointer) command(cmd::kFollowPointer);
    click(pair.other, script::kCtrl);
  }

  static int pickedRecords() {
    int count = 0;
    // Alternate records are numbered from 1, and one counts only if its picked flag is set.
    for (int i = 1; i <= AltGetMax(); ++i) count += (AltLoadPtr(i)->view.flags & kAltPicked) != 0;
    return count;
  }

  /// With a hand that begins slowly.
  void carry(Point from, Point way) {
    point(from);
    script::pressButton(window, pixelOf(from.x, from.y));
    // The first step of 30 is too short to count as a drag. The second goes the whole way, and the
    // distance must still be measured from where the button went down.
    for (const Point to : {moved(from, {30, 0}), moved(from, way)})
      script::moveMouse(window, pixelOf(to.x, to.y)), script::settle();
    script::releaseButton(window, pixelOf(from.x + way.x, from.y + way.y)), script::settle();
  }
};

TEST_F(PickingMore, BringsBackWhatWasOnlyCarriedAndAllOfItRests) {
  start(kComponentTool);
  // The plus signs make plain ints, so that the list has one type together with 0. Inside the loop
  // this name hides the fixture's window, while pickBoth and command still use the member.
  for (const int window : {0, +cmd::kOnlineChecks, +cmd::kPlaceMode}) {
    if (window) command(window);
    for (const Pair& pair : kPairs) {
      SCOPED_TRACE(pair.name + (", window " + std::to_string(window)));
      command(pair.tool);
      const StoredBoard before;
      const unsigned edit = numberOfLastEdit();
      const auto untouched = freshPicture();
      pickBoth(pair);
      EXPECT_FALSE(Ui->followsPointer);
      // Two pads are expected to share one picked record; every other pair has one for each item.
      EXPECT_EQ(pickedRecords(), pair.tool == kPinTool ? 1 : 2);
      key(platform::VK_ESCAPE);
      EXPECT_EQ(AltGetDepth(), 0);
      EXPECT_EQ(StoredBoard().changesSince(before), "");
      EXPECT_EQ(numberOfLastEdit(), edit);
      EXPECT_TRUE(picture() == untouched);
    }
    // The same command once more switches the mode off, so that the next round starts without it.
    if (window) command(window);
  }
}

// The parts stand off the grid, each in its own way.
TEST_F(PickingMore, LeavesWhatWasPutDownAndDoesNotDependOnWhatWasCarried) {
  constexpr Point kThird{8000, 4000}, kWay{0, 700};
  const Pair& parts = kPairs[0];
  // The qualified name is needed because the new variable already hides the function within its
  // own initialiser.
  const Places moved{::moved(parts.one, kWay), ::moved(parts.other, kWay)};
  board.component("U3", kThird).pad({0, 0});
  // With a grid of 700, x = 2000 lies 600 past a grid line and x = 6000 lies 400 past one. A way
  // of exactly one grid step must keep both remainders, so neither part may snap.
  changeHeader([](dbView& header) { header.placementGridX = header.placementGridY = 700; });
  const auto moveBoth = [&](int first) {
    click(parts.one, first), click(parts.other, script::kCtrl);
    // The carry puts both parts down 700 further on. The third is then only picked, and letting go
    // must not take the finished move back.
    carry(parts.other, kWay), click(kThird, script::kCtrl);
  };
  start(kComponentTool);
  const StoredBoard before;
  moveBoth(script::kCtrl), command(IDM_LET_GO);
  EXPECT_EQ((Places{originOf(u1), originOf(u2)}), moved);
  const StoredBoard after;
  // This also resets the board, so the second round starts from the same place and can be compared
  // with the first. The two differ only in whether the first click holds Ctrl.
  expectUndoTo(before);
  moveBoth(script::kNone), command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard().changesSince(after), "");
  expectUndoTo(before);
  moveBoth(script::kNone), script::dialog(kOk), command(cmd::kSelectAll);
  EXPECT_EQ((Places{originOf(u1), originOf(u2)}), moved);
}

TEST_F(PickingMore, KeepsWhatWasPickedBeforeASave) {
  constexpr Point kThird{8000, 4000};
  board.component("U3", kThird).pad({0, 0});
  start(kComponentTool);
  click(kPairs[0].one, script::kCtrl), click(kPairs[0].other, script::kCtrl);
  carry(kPairs[0].other, {0, 700}), storeWhatRests();
  key(platform::VK_RIGHT), click(kThird, script::kCtrl);
  EXPECT_EQ(pickedRecords(), 3);
}

// In one stroke, however little the mouse tells of it, and not for a hand that only trembles.
TEST_F(PickingMore, ThenGoesAsFarAsThePointer) {
  start(kComponentTool);
  const StoredBoard before;
  for (const Pair& pair : kPairs) {
    SCOPED_TRACE(pair.name);
    // The hand takes hold 40 units beside the second item, so the move has to be counted from
    // there and not from the item's own point.
    const Point from = moved(pair.other, {40, 0});
    const auto moveBoth = [&](auto move) {
      command(pair.tool), pickBoth(pair), point(from), move(), command(IDM_LET_GO);
      const StoredBoard after;
      // Undo is sent only if something changed; after a stroke without effect it would reach back
      // to an earlier edit.
      if (after != before) command(cmd::kUndo);
      return after;
    };
    const auto stroke = [&](Point way) {
      drag(pixelOf(from.x, from.y), pixelOf(from.x + way.x, from.y + way.y));
    };
    for (const Point way : Places{{500, 700}, {70, 0}}) {
      // Leading both items with the follow command sets the standard. One quick stroke and one
      // slow carry over the same way must then give an identical board.
      const StoredBoard led = moveBoth([&] {
        command(cmd::kFollowPointer), point(moved(from, way)), command(cmd::kFollowPointer);
      });
      // Without this, three moves that all did nothing would agree as well.
      EXPECT_NE(led, before);
      EXPECT_EQ(moveBoth([&] { stroke(way); }).changesSince(led), "");
      EXPECT_EQ(moveBoth([&] { carry(from, way); }).changesSince(led), "");
    }
    // A stroke of 30 leaves the board as it was, while 70 above already moves it.
    EXPECT_EQ(moveBoth([&] { stroke({30, 0}); }).changesSince(before), "");
  }
}

// A part's texts lie in its own frame.
TEST_F(PickingMore, TakesTheNamesOfTurnedPartsWhereThePointerGoes) {
  constexpr Point kWay{0, 700};
  // Taken before the texts are written: the new ones are appended, so U1's name gets this number
  // and U2's the next.
  const int first = header().textCount + 1, second = first + 1;
  // The negative number ties the text to its part. With the part turned by a quarter, a way of {0,
  // 700} on the board points elsewhere in the part's frame, so a missing conversion would show.
  for (const int part : {u1, u2})
    CompGetPtr(part)->rotation = kQuarterTurn, write("NAME", {400, 400}, -part);
  const auto places = [&](Point way) {
    const DbText one = placedText(first, u1), other = placedText(second, u2);
    return Places{moved({one.x, one.y}, way), moved({other.x, other.y}, way)};
  };
  // The lambda reads the records anew at each call, so the goal has to be worked out before
  // anything moves.
  const Places wanted = places(kWay);
  start(kTextTool);
  click(places({})[0]), click(places({})[1], script::kCtrl);
  carry(places({})[1], kWay), command(IDM_LET_GO);
  EXPECT_EQ(places({}), wanted);
}

TEST_F(PickingMore, IsNotForWhatIsNewNorBesideEverything) {
  constexpr Point kNothing{9500, 4500};
  const Pair &parts = kPairs[0], &texts = kPairs[1];
  start(kTextTool);
  const StoredBoard before;
  script::dialog("set 51829 NEW, " + kOk), command(cmd::kNewText);
  click(texts.one, script::kCtrl), key(platform::VK_ESCAPE);
  EXPECT_EQ(StoredBoard().changesSince(before), "") << "it had no place yet";

  command(kComponentTool), click(kNothing, script::kCtrl);
  // Ctrl with a click on empty board neither drops the part nor lets it go, so the plain click
  // that follows can still put it down.
  click(parts.one), click(kNothing, script::kCtrl), click(moved(parts.one, {0, 500}));
  EXPECT_EQ(originOf(u1), moved(parts.one, {0, 500})) << "it follows the pointer all the time";
}

}  // namespace
