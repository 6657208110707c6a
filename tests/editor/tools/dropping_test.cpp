// With online checks on, whatever puts parts down leaves no copper of two nets together.
#include <QApplication>
#include <QTimer>
#include <QWidget>

#include "at_work.h"
#include "editor/base/preferences.h"
#include "messages/base.h"
#include "platform/keys.h"
#include "support/conflicts.h"
#include "support/copper.h"

namespace {

// These tests drive the component tool with scripted clicks and commands and then read the board
// database to see what became of tracks, places and conflicts. A test lays out its parts and
// tracks, changes to the window it needs, picks something up with one click and puts it down with
// another. Afterwards AltGetDepth() tells whether something still hangs on the pointer, and a
// StoredBoard taken beforehand shows whether letting go or undoing brings the old board back.
class Dropping : public AtWork {
 protected:
  /// A routed connection of a net of its own, between two new parts.
  int track(const std::string& net, const Places& places, bool isLocked = false) {
    // The two parts are named after the net with 1 and 2 appended, so net C uses up the names C1
    // and C2. Places between the first and the last become corners without a pad.
    const int a = board.component((net + "1").c_str(), places.front()).pad({0, 0});
    const int b = board.component((net + "2").c_str(), places.back()).pad({0, 0});
    const int id = board.connect({a, 1}, {b, 1}, net.c_str());
    route(id, places);
    // Without a lock the span has length 0 and the loop does nothing; with it every corner is
    // flagged, both ends included.
    for (DbCrn& corner : std::span(ConnGetPtr(id)->corner, isLocked ? places.size() : 0))
      corner.flags |= kCornerLocked;
    return id;
  }
  static DbConn& trackOf(const char* net) { return *ConnGetPtr(ConnNetFirst(NetFind(net))); }
  static bool isRouted(const char* net) {
    // Layer 0 marks a segment without copper, so a single such segment makes the whole connection
    // count as unrouted.
    return std::ranges::all_of(segmentsOf(trackOf(net)), [](const DbCrn& c) { return c.layer; });
  }

  // Follows the chain of connections at part a until one has b at either end. The chain ends with
  // 0, which therefore means that the two are not joined directly.
  static int connectionBetween(int a, int b) {
    int id = ConnCompFirst(a);
    while (id != 0 && ConnGetPtr(id)->fromComp != b && ConnGetPtr(id)->toComp != b)
      id = ConnCompNext(a, id);
    return id;
  }

  void checkOnline() {
    // The command leads to another window, so the tool is chosen once more there before anything
    // is clicked.
    start(kComponentTool), command(cmd::kOnlineChecks), command(kComponentTool);
  }
};

TEST_F(Dropping, OnlyWhatIsInTheWayIsUnrouted) {
  track("C", {{3000, 4000}, {9000, 4000}});
  // D runs along y 1100 and E along y 1160, side by side from x 7000 to 9000 and 60 apart. This
  // conflict exists before the part moves and must cost neither track its copper.
  track("D", {{7000, 400}, {7000, 1100}, {9400, 1100}, {9400, 400}});
  track("E", {{6600, 2000}, {6600, 1160}, {9000, 1160}, {9000, 2000}});  // too close to D
  checkOnline();
  const Conflicts known = conflictsOfBoard();
  // U2 is put down at (5500, 4000), which lies on C between x 3000 and 9000.
  click({6000, 3000}), command(cmd::kRotate), click({5500, 4000});
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_FALSE(isRouted("C"));
  EXPECT_TRUE(isRouted("D") && isRouted("E"));
  EXPECT_EQ(conflictsOfBoard(), known);
}

TEST_F(Dropping, ALockedTrackKeepsThePartOnThePointer) {
  track("C", {{3000, 4000}, {9000, 4000}}, true);
  checkOnline();
  // A StoredBoard takes its picture where it is declared, so this line has to stay after the setup
  // and before the first click.
  const StoredBoard before;
  click({6000, 3000}), click({5500, 4000});
  EXPECT_GT(AltGetDepth(), 0);
  EXPECT_TRUE(status().ends_with(LangStr(texts::shared::kNoRoomHere))) << status();
  command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Dropping, EscapeAtTheQuestionKeepsThePartOnThePointer) {
  track("C", {{3000, 4000}, {9000, 4000}});
  checkOnline();
  click({6000, 3000}), point({5500, 4000});
  prefs.userClass = 0;  // it asks
  // Nothing settles between the click and the key, so the key is already queued when the click is
  // handled.
  script::click(window, pixelOf(5500, 4000));
  script::pressKey(window, platform::VK_ESCAPE);  // waits in the queue while the question is open
  QTimer person;
  // The question opens while settle() is running, so the test can answer it only from a timer that
  // fires meanwhile. Ticks before the question is visible do nothing.
  person.callOnTimeout([] {
    for (const QWidget* shown : QApplication::topLevelWidgets())
      if (shown->isVisible() && shown->windowTitle() == LangStr(texts::shared::kRipUp))
        platform::latchKeyPress(platform::VK_ESCAPE);
  });
  person.start(1);
  script::settle();
  EXPECT_GT(AltGetDepth(), 0);
  EXPECT_TRUE(isRouted("C"));
}

TEST_F(Dropping, PartsSwapTheirStoredPlacesWhereverTheyHang) {
  const int r1 = board.component("R1", {3000, 3500}).pad({0, 0}).pad({400, 0});
  const int r2 = board.component("R2", {8000, 1500}).pad({0, 0}).pad({400, 0});
  checkOnline();
  // R1 hangs at (4000, 800) when the swap is chosen, yet R2 has to go to (3000, 3500), where R1 is
  // stored, and not to the pointer.
  click({3000, 3500}), point({4000, 800}), command(cmd::kSwap), click({8000, 1500});
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(originOf(r1), (Point{8000, 1500}));
  EXPECT_EQ(originOf(r2), (Point{3000, 3500}));
}

/// R1 hangs beside its place, and its second pad would come to lie on the track.
TEST_F(Dropping, EscapeAfterASwapWithoutRoomMovesNothing) {
  track("C", {{3000, 4000}, {9000, 4000}}, true);
  // At R2's place (8000, 3500) the second pad, 500 further in y, would come to (8000, 4000), on
  // the locked track.
  board.component("R1", {3000, 2900}).pad({0, 0}).pad({0, 500});
  board.component("R2", {8000, 3500}).pad({0, 0});
  checkOnline();
  const StoredBoard before;
  click({3000, 2900}), point({4500, 2700}), command(cmd::kSwap), click({8000, 3500});
  EXPECT_GT(AltGetDepth(), 0);
  EXPECT_TRUE(status().ends_with(LangStr(texts::shared::kNoRoomHere))) << status();
  command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

/// All that hangs on a net's only pin is such a track. It runs out, and back over itself.
TEST_F(Dropping, TheOnlyPinOfANetTakesItsStubAlong) {
  const Point place{3000, 3500};
  const int part = board.component("R1", place).pad({0, 0});
  const int stub = board.connect({part, 1}, {part, 1}, "S");
  const auto around = [&](const Places& ways) {
    Places places;
    for (const Point way : ways) places.push_back(moved(place, way));
    return places;
  };
  const auto copper = [&] {
    // Pieces are measured from the part's origin, so moving part and stub together leaves the set
    // equal. Sorting the two ends makes the direction irrelevant, and a segment that runs back
    // over another falls together with it.
    std::set<std::pair<std::pair<int, int>, std::pair<int, int>>> pieces;
    for (int id = ConnNetFirst(NetFind("S")); id != 0; id = ConnNetNext(id)) {
      for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id))) {
        if (corner.layer == 0) continue;
        const Point a = wayBetween(originOf(part), placeOf(corner)),
                    b = wayBetween(originOf(part), placeOf((&corner)[1]));
        pieces.insert(std::minmax(std::pair{a.x, a.y}, std::pair{b.x, b.y}));
      }
    }
    return pieces;
  };
  start(kComponentTool);
  // 0 stands for the window the test starts in. The plus signs turn the enumerators into int, so
  // that the list has one type.
  for (const int otherWindow : {0, +cmd::kOnlineChecks, +cmd::kPlaceMode}) {
    if (otherWindow) command(otherWindow), command(kComponentTool);
    // The shapes yield 1, 2 and 4 pieces: straight out and back, out and back round a bend, and a
    // closed loop.
    for (const Places& ways :
         {Places{{}, {0, -600}, {}}, Places{{}, {0, -600}, {300, -900}, {0, -600}, {}},
          Places{{}, {0, -600}, {600, -600}, {600, -300}, {}}}) {
      route(stub, around(ways));
      const StoredBoard before;
      const auto whole = copper();
      click(place), click({3700, 3900});
      EXPECT_EQ(originOf(part), (Point{3700, 3900})) << status();
      EXPECT_EQ(copper(), whole) << "of " << ways.size() << " corners, in window " << Ui->kind;
      // The undo also returns the part to its first place, where the next shape is routed and
      // clicked.
      expectUndoTo(before);
    }
    if (otherWindow) command(otherWindow), command(kComponentTool);
  }
}

/// Through them the heat of a part goes to a plane.
TEST_F(Dropping, APadHoldsViasOfItsNetWhereItsFootprintAllowsThat) {
  constexpr Point kPad{3000, 3500}, kOtherPad{5000, 3500};
  const int part = board.component("Q1", kPad).pad({0, 0}).pad(wayBetween(kPad, kOtherPad));
  const int lead = board.connect({part, 1}, {u1, 1}, "A");
  route(lead, {kPad, {2000, 2500}, {2000, 2000}});
  FrViaSetupDatabase();
  checkOnline();
  const auto holdsViaOf = [&](const std::string& net) {
    // A free via is stored as a component, so a higher count after the click means that the pad
    // has accepted it.
    const int parts = boardHeader().componentCount;
    script::dialog("set 57083 " + net + ", " + kOk), command(cmd::kNewFreeVia);
    click(kPad), command(IDM_LET_GO);
    return boardHeader().componentCount > parts;
  };
  EXPECT_FALSE(holdsViaOf("A"));
  const int shape = CompGetPtr(part)->footprint;
  const ScratchSym footprint;
  SymGet(shape, footprint.get());
  // The permission belongs to the pad of the footprint, not to the part. The record is a copy, so
  // the flag counts only once SymPut has written it back.
  footprint->pad[1].flags |= kPadViasUnder;
  SymPut(shape, footprint.get());
  EXPECT_FALSE(holdsViaOf("B"));
  const CopperImage before = copperOf(NetFind("A"));
  ASSERT_FALSE(before.tracks.empty());
  EXPECT_TRUE(holdsViaOf("A")) << status();
  EXPECT_TRUE(holdsAll(copperOf(NetFind("A")), before)) << "the pad's track has gone";

  // The part is taken by its second pad, because a via now lies on the first.
  click(kOtherPad), click({5000, 3600});
  EXPECT_NE(originOf(part), kPad) << status();
}

/// U2 becomes the first of two that face each other on the track of C.
class PolarArrays : public Dropping {
 protected:
  void make() {
    click({6000, 3000});
    const auto set = [](int field, int length) {
      return "set " + std::to_string(field) + " " + UiUnitsFromBase(length) + ", ";
    };
    // The answers must be waiting before the command opens the dialog.
    script::dialog(set(59415, 6000) + set(59418, 4000) + set(59427, 1000) +
                   "set 59430 0, set 59433 2, " + kOk);
    command(cmd::kPolarArray);
  }
};

TEST_F(PolarArrays, UnrouteWhatIsInTheirWay) {
  track("C", {{3000, 4000}, {9000, 4000}});
  checkOnline();
  const Conflicts known = conflictsOfBoard();
  const int parts = boardHeader().componentCount;
  const StoredBoard before;
  make();
  EXPECT_EQ(AltGetDepth(), 0);
  // U2 itself is the first of the two, so only one part is added.
  EXPECT_EQ(boardHeader().componentCount, parts + 1) << status();
  EXPECT_FALSE(isRouted("C"));
  EXPECT_EQ(conflictsOfBoard(), known);
  expectUndoTo(before);
}

TEST_F(PolarArrays, AreNotMadeWhereTheyHaveNoRoom) {
  track("C", {{3000, 4000}, {9000, 4000}}, true);
  checkOnline();
  const StoredBoard before;
  make();
  EXPECT_TRUE(status().ends_with(LangStr(texts::shared::kNoRoomHere))) << status();
  EXPECT_EQ(AltGetFirst(kKindComponent), u2) << "it stays on the pointer";
  command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

/// The place window joins the nets of what it has moved anew.
TEST_F(Dropping, PlaceModeChangesNothingButWithAnEdit) {
  const int u3 = board.component("U3", {9000, 3000}).pad({0, 0});
  board.connect({u1, 1}, {u3, 1}, "A");  // the shorter way leads by U2
  start(kComponentTool);
  const StoredBoard before;
  // The first command enters the place window and the second leaves it, with no edit between.
  command(cmd::kPlaceMode), command(cmd::kPlaceMode);
  EXPECT_EQ(StoredBoard().changesSince(before), "") << "by looking";

  command(cmd::kPlaceMode), command(kComponentTool);
  click({6000, 3000}), click({6000, 3500});
  const StoredBoard after;
  EXPECT_EQ(originOf(u2), (Point{6000, 3500}));
  // With U2 between them, U1 and U3 are joined by way of U2, so their direct connection has to be
  // gone.
  EXPECT_EQ(connectionBetween(u1, u3), 0) << "the ratsnest is that of the new places";
  command(cmd::kPlaceMode);
  EXPECT_EQ(StoredBoard().changesSince(after), "");
  expectUndoTo(before);
}

}  // namespace
