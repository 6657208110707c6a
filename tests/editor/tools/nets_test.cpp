// The connection tool, copied routes, and the commands for whole nets.
#include "editor/router/router_state.h"
#include "editor/sheets/sheet.h"
#include "tests/editor/tools/at_work.h"

namespace {

using Pins = std::set<std::string>;

// The board has net A from U1.1 to U2.1 and net B from U1.3 to U2.2. The pads of U1 lie 400 mils
// apart from 2000, 2000 on, and U2.1 is at 6000, 3000.
class Connections : public AtWork {
 protected:
  /// Net A as a chain: U1.1, U2.1, U3.1, U3.2.
  void lengthenA() {
    const int u3 = board.component("U3", {8000, 1000}).pad({0, 0}).pad({1000, 0});
    board.connect({u2, 1}, {u3, 1}, "A");
    board.connect({u3, 1}, {u3, 2}, "A");
  }
  // Leaves an answer for the next question about a name, so it comes before the click that asks.
  // Several calls are used up in their order.
  static void name(const std::string& net) { script::dialog("set 63341 " + net + ", " + kOk); }
};

TEST_F(Connections, AFreePinJoinsTheNetWhichIsShownMeanwhile) {
  start(kConnectionTool);
  const StoredBoard before;
  // A spot beside U1.1, looked at before, during and after, to see whether net A is shown.
  const auto plain = at(2000, 2060);
  clicks({{2400, 2000}, {6000, 3000}});
  EXPECT_NE(at(2000, 2060), plain);
  command(cmd::kZoomIn), command(IDM_LET_GO), command(IDM_LET_GO);
  EXPECT_TRUE(pinsInNets().contains("U1.2 A"));
  EXPECT_EQ(at(2000, 2060), plain);
  expectUndoTo(before);
}

TEST_F(Connections, ANewNetIsProposedAndUndoneWithThem) {
  start(kConnectionTool);
  const StoredBoard before;
  // Confirms without typing, so the net gets the name the dialog proposes.
  script::dialog(kOk);
  clicks({{2400, 2000}, {3200, 2000}}), command(IDM_LET_GO);
  EXPECT_TRUE(pinsInNets().contains("U1.4 NET_3"));
  expectUndoTo(before);
}

TEST_F(Connections, UndoTakesBackTheLastPin) {
  start(kConnectionTool);
  const StoredBoard before;
  name("B");
  // U1.2 has no net, U2.1 is in A and U1.3 in B, so the third click joins the nets and the undo
  // must part them again while the first two pins stay in A.
  clicks({{2400, 2000}, {6000, 3000}, {2800, 2000}}), command(cmd::kUndo), command(IDM_LET_GO);
  EXPECT_TRUE(pinsInNets().contains("U1.2 A"));
  EXPECT_TRUE(pinsInNets().contains("U1.3 B")) << "it had joined the two";
  expectUndoTo(before);
  clicks({{2400, 2000}, {6000, 3000}}), command(cmd::kUndo), command(cmd::kUndo);
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Connections, TwoNetsBecomeOne) {
  start(kConnectionTool);
  name("B");
  // One pin of each net is clicked, and the name given above goes to the pins of both.
  clicks({{2000, 2000}, {2800, 2000}}), command(IDM_LET_GO);
  EXPECT_EQ(pinsInNets(), (Pins{"U1.1 B", "U1.3 B", "U2.1 B", "U2.2 B"}));
}

TEST_F(Connections, ASplitNeedsTwoNames) {
  lengthenA();
  start(kConnectionTool), command(cmd::kDeleteConnection);
  const StoredBoard before;
  // The first name is given and the second refused, which must leave the net whole.
  name("LEFT"), script::dialog(kCancel);
  // Halfway between U2.1 at 6000, 3000 and U3.1 at 8000, 1000, so the chain parts into two pins on
  // either side.
  click({7000, 2000});
  EXPECT_EQ(StoredBoard().changesSince(before), "");
  name("SAME"), name("SAME");
  click({7000, 2000});
  EXPECT_EQ(script::boxes().back().text, "Cannot use the same name for both sides");
  EXPECT_EQ(StoredBoard().changesSince(before), "");

  name("LEFT"), name("A");  // the old name goes to the second side
  click({7000, 2000});
  const Pins pins = pinsInNets();
  // Four pins of A and two of B remain; two of the four now have the name LEFT. The four
  // connections have become three.
  EXPECT_EQ(pins.size(), 6u);
  EXPECT_EQ(std::ranges::count_if(pins, [](auto& pin) { return pin.ends_with(" A"); }), 2);
  EXPECT_EQ(header().connectionCount, 3);
  expectUndoTo(before);
}

TEST_F(Connections, OpenEndsHoldNoNetTogether) {
  lengthenA();
  // Both new connections are made to U2.2 and then lose that end. If it still counted as a common
  // pin, U1.1 and U2.1 would hang together after the one between them is deleted.
  for (const PadOf pin : {PadOf{u1, 1}, PadOf{u2, 1}})
    ConnGetPtr(board.connect(pin, {u2, 2}, "A"))->toComp = 0;
  start(kConnectionTool), command(cmd::kDeleteConnection);
  name("LEFT"), name("RIGHT");
  click({4000, 2500});
  const Pins pins = pinsInNets();
  EXPECT_TRUE(pins.contains("U1.1 LEFT") && pins.contains("U2.1 RIGHT"))
      << testing::PrintToString(pins);
}

TEST_F(Connections, ATrackThatIsOnlyPickedGetsNoVia) {
  route(1, {{2000, 2000}, {2400, 2000}, {3000, 2000}, {4000, 2000}, {6000, 3000}});
  // A corner's layer holds for the piece that starts there, so the track changes layer at 4000,
  // 2000 without a via. The click lands on the piece just before that.
  ConnGetPtr(1)->corner[3].layer = 2;
  start(kRouteTool), click({3500, 2000});
  ASSERT_NE(MzGoal.connIndex, 0);
  command(IDM_LET_GO);
  EXPECT_FALSE(hasVia(*ConnGetPtr(1)));
}

TEST_F(Connections, ALoopStaysWhenItsTrackIsPickedOrDeletedAndUndone) {
  const Point knot{3000, 2500};
  // The track passes the knot twice, as its second and fifth corner, with a loop in between. The
  // click at 4500, 2500 falls on the piece that leaves the loop.
  route(1, {{2000, 2000}, knot, {3500, 3000}, {3500, 2600}, knot, {5000, 2500}, {6000, 3000}});
  start(kRouteTool);
  const StoredBoard before;
  click({4500, 2500});
  EXPECT_NE(MzGoal.connIndex, 0);
  command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard().changesSince(before), "");

  command(kConnectionTool), command(cmd::kDeleteConnection);
  click({4500, 2500});
  EXPECT_EQ(header().connectionCount, 1);
  expectUndoTo(before);
}

TEST_F(Connections, TheyPassADisconnectedPinBy) {
  lengthenA();
  start(kConnectionTool), command(cmd::kDisconnectPin);
  const StoredBoard before;
  click({6000, 3000});
  // U2.1 has left the net, and its two neighbours are joined directly: two connections become one,
  // so four become three.
  EXPECT_EQ(pinsInNets(), (Pins{"U1.1 A", "U3.1 A", "U3.2 A", "U1.3 B", "U2.2 B"}));
  EXPECT_EQ(header().connectionCount, 3);
  expectUndoTo(before);
}

// They lie beside the grid, and the first pad reaches over the one that is meant.
TEST_F(Connections, ARouteIsCopiedTurnedOntoPinsOfOneNet) {
  // A and B are connections 1 and 2, so this is the third. Its pins lie 800 mils apart, side by
  // side; pins 2 and 3 of the new part are as far apart, one above the other.
  board.connect({u1, 2}, {u1, 4}, "C");
  route(3, {{2400, 2000}, {2400, 1500}, {3200, 1500}, {3200, 2000}});
  const int u3 = board.component("U3", {8030, 1040}).pad({60, 0}).pad({0, 0}).pad({0, 800});
  board.connect({u3, 2}, {u3, 3}, "D");
  start(kRouteTool);
  const StoredBoard before;
  point({2400, 2000});
  // The box that a drag would have left. It takes in the piece at 1500 but not the pins at 2000.
  Ui->pressX = 2300, Ui->pressY = 1400, Ui->releaseX = 3300, Ui->releaseY = 1600;
  ASSERT_EQ(UrCopyRoutes(), 1);
  EXPECT_NE(status().find("place the copy"), std::string::npos) << status();
  // Not yet turned, the copy does not fit these pins, and the click must change nothing.
  click({8000, 1000});
  EXPECT_EQ(StoredBoard(), before);
  // A quarter turn makes the step 0, -500 into 500, 0 and the span 800, 0 into 0, 800. From 8030,
  // 1040 that gives the corners below, though the click is 30 and 40 mils beside the pin.
  command(cmd::kRotate), command(cmd::kFirstLayer + 2), click({8000, 1000});
  const DbConn& copy = *ConnGetPtr(ConnNetFirst(Board::net("D")));
  EXPECT_TRUE(std::ranges::is_permutation(
      placesOf(&copy), Places{{8030, 1040}, {8530, 1040}, {8530, 1840}, {8030, 1840}}));
  EXPECT_EQ(copy.corner[0].layer, 2);
  EXPECT_EQ(header().connectionCount, 4);
  expectUndoTo(before);
  // Placing a copy, and even undoing it, leaves the command ready for another until it is let go.
  EXPECT_EQ(Mode.choice, UrCopyRoutesChoice);
  command(IDM_LET_GO);
  EXPECT_EQ(status().find("place the copy"), std::string::npos) << status();
}

/// Net A runs routed, open, open, routed, open; it is selected in the sheet.
class Nets : public AtWork {
 protected:
  Nets() {
    route(1, {{2000, 2000}, {2000, 2500}, {2500, 2600}, {3000, 2500}, {4000, 2500}, {6000, 3000}});
    change([](DbConn& c) { c.corner[1].layer = c.corner[2].layer = c.corner[4].layer = 0; });
  }
  // Works on a copy of connection 1, which is net A, and stores it again as a whole.
  static void change(void (*change)(DbConn&)) {
    const ScratchConn connection;
    ConnGet(1, connection.get());
    change(*connection);
    ConnPut(1, connection.get());
  }
  // The sheet is opened by the first call and kept for later ones. Its row is selected anew for
  // each command, which must leave nothing in the hand.
  void onA(int id) {
    if (!window) UWindowCreate(kNetSheet, 0, 0), window = activeWindow(), script::settle();
    selectRows({{NetFind("A"), kWholeRecord}}, -1);
    command(id);
    EXPECT_EQ(AltGetDepth(), 0);
  }
  // Looked up at each call, because a command may have changed the connection since.
  static const DbConn& a() { return *ConnGetPtr(ConnNetFirst(NetFind("A"))); }
};

TEST_F(Nets, EachWayOfUnroutingLeavesItsOwn) {
  onA(cmd::kUnlock);
  const StoredBoard before;
  // Of six corners, the first command drops the one between two open pieces. The second also
  // removes the routed piece between gaps, leaving the start, 2000, 2500 and the end. The others
  // leave the two ends. Undoing gives each the same start, without locks.
  for (const auto& [id, corners] : {std::pair{cmd::kRemoveLooseCorners, 5},
                                    {cmd::kUnrouteBetweenGaps, 3},
                                    {cmd::kUnroutePartial, 2},
                                    {cmd::kUnrouteRows, 2},
                                    {cmd::kUnrouteUnlocked, 2}}) {
    onA(id);
    EXPECT_EQ(a().cornerCount, corners) << id;
    expectUndoTo(before);
  }
}

TEST_F(Nets, LockedCopperStaysAlsoBehindAnOpenStart) {
  // With the first piece open too, the one from 3000 to 4000 is the last with copper, so
  // hasTrack() depends on it alone.
  change([](DbConn& c) { c.corner[0].layer = 0; });
  onA(cmd::kLock), onA(cmd::kUnrouteUnlocked);
  EXPECT_TRUE(hasTrack(a()));
  onA(cmd::kUnlock), onA(cmd::kUnrouteUnlocked);
  EXPECT_FALSE(hasTrack(a()));
}

TEST_F(Nets, WidthsColourAndRoutingAreSet) {
  DbNet net = *NetGetPtr(1);
  net.minWidth = 60, net.maxWidth = 90;
  NetPut(1, &net);
  onA(cmd::kForceWidths), onA(30460 + 2 * 4 + 1), onA(cmd::kToggleRouting);
  EXPECT_EQ(a().corner[0].width, 60);
  EXPECT_EQ(NetGetPtr(NetFind("A"))->color, 0x00FFFF);
  EXPECT_TRUE(NetGetPtr(NetFind("A"))->flags & kNetNotSelectable);
}

TEST_F(Nets, AnAssignedViaReplacesTheOthers) {
  constexpr int kOther = 2;
  Board withTwoVias("vias", kOther);
  const int part = withTwoVias.component("U1", {2000, 2000}).pad({0, 0}).pad({4000, 0});
  route(withTwoVias.connect({part, 1}, {part, 2}, "A"), {{2000, 2000}, {4000, 3000}, {6000, 2000}});
  // The track changes layer at this corner with the first via, which the assignment must exchange
  // for the second.
  change([](DbConn& c) { c.corner[1].via = 1, c.corner[1].layer = 2; });
  script::dialog("set 64592 1, " + kOk);
  onA(cmd::kAssignVias);
  EXPECT_EQ(a().corner[1].via, kOther);
  EXPECT_TRUE(script::boxes().back().text.starts_with("Total of 1 via replaced"));
  DbAttr rule;
  EXPECT_TRUE(AttrGet(kAttrNetVia, kKindNet, NetFind("A"), kOther, &rule));
}

TEST_F(Nets, OneIsCopiedAndDeleted) {
  onA(cmd::kNewItem);
  EXPECT_EQ(header().netCount, 3);
  const StoredBoard before;
  // Holds for one question: the first deletion is refused, the second goes through.
  script::answer(platform::Answer::Cancel);
  onA(cmd::kDelete);
  EXPECT_EQ(StoredBoard(), before);
  onA(cmd::kDelete);
  EXPECT_EQ(pinsInNets(), (Pins{"U1.3 B", "U2.2 B"}));
  expectUndoTo(before);
}

}  // namespace
