// Pins that change their nets, with the pin tool and from the nets sheet.
#include "editor/edits/connection_corners.h"
#include "editor/pour/pour.h"
#include "support/copper.h"
#include "tests/editor/dialogs/demo_dialogs.h"
#include "zibdb/exact_distances.h"

namespace {

class Pins : public DemoDialogs {
 protected:
  // Lets go of the pin at the end, so that the next call starts with nothing held. The steps
  // answer the dialog that the properties command opens for the clicked pad.
  static void movePin(const char* component, int pad, const std::string& steps) {
    command(kPinTool);
    click(padOf(component, pad));
    properties(steps);
    command(IDM_LET_GO);
  }

  static void changeList(const char* net, const std::string& steps) {
    select(kNetSheet, NetFind, {net});
    run(cmd::kNetPins, steps);
  }

  /// Tracks and vias of the net that are nearer to the pad than another net's may be.
  static int copperAt(const char* component, int pad, const char* net) {
    int count = 0;
    for (int id = ConnNetFirst(NetFind(net)); id != 0; id = ConnNetNext(id)) {
      // The end of a segment is the corner stored right behind `from`, so `from` has to refer into
      // the connection itself; a copy of the corner would have no neighbour.
      for (const DbCrn& from : segmentsOf(*ConnGetPtr(id))) {
        // A corner with layer 0 starts no copper, but it may still carry a via. Layer 1 then
        // serves for the pad's shape and the clearance, and the track is left out of the count
        // below.
        const int layer = from.layer != 0 ? from.layer : 1;
        const auto copper = Figure::pad(CompFind(component), pad, layer);
        const auto isNear = [&](const Figure& other, int room) {
          return copper && gap(*copper, other) < room;
        };
        const Figure track = Figure::line(placeOf(from), placeOf((&from)[1]), from.width);
        // The conditions add 0 or 1, so a corner whose track and via are both too near counts
        // twice.
        count += from.layer != 0 && isNear(track, LevGetPtr(layer)->trackToPad);
        count +=
            from.via != 0 && isNear(Figure::pad(placeOf(from), ThruGetPtr(from.via)->level[1], 0),
                                    LevGetPtr(layer)->padToVia);
      }
    }
    return count;
  }
};

TEST_F(Pins, OneChangesItsNetAndLeavesNoCopperOfTheFormerOnItsPad) {
  const auto before = board();
  std::set<std::string> former = pinsOf("XTAL2"), ground = pinsOf("GND");
  // OK without a change must leave the board as it was, or the comparison after the undo below
  // would prove nothing.
  movePin("Y1", 1, kOk);
  EXPECT_EQ(changesSince(before), "");

  // The unknown net is refused with a message and the dialog stays open, so the steps go on with a
  // second try. The name is found in small letters too.
  movePin("Y1", 1, "set 64606 nowhere, " + kOk + ", set 64606 gnd, " + kOk);
  EXPECT_EQ(lastBox(), "There is no net nowhere.");
  ground.insert(former.extract("Y1.1"));
  EXPECT_EQ(pinsOf("XTAL2"), former);
  EXPECT_EQ(pinsOf("GND"), ground);
  EXPECT_TRUE(allEndOnTheirPads());
  EXPECT_EQ(copperAt("Y1", 1, "XTAL2"), 0);
  EXPECT_TRUE(hasTrack(*ConnGetPtr(ConnNetFirst(NetFind("XTAL2"))))) << "the rest is kept";
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Pins, OneThatLeavesTakesNoViaOutOfAnotherPad) {
  const int id = ConnNetFirst(NetFind("XTAL2"));
  const ScratchConn track;
  ConnGet(id, track.get());
  // The connection is turned until Y1 is its start. Its last corner then lies on the pad at the
  // other end, and the via that is put there has to survive when Y1 leaves.
  if (track->toComp == CompFind("Y1")) ConnReverse(track.get());
  track->corner[lastCorner(*track)].via = 1;
  ConnPut(id, track.get());
  movePin("Y1", 1, "set 64606 gnd, " + kOk);
  EXPECT_EQ(copperOf(NetFind("XTAL2")).vias.size(), 1u);
  EXPECT_TRUE(allEndOnTheirPads());
}

TEST_F(Pins, NoneOfANetIsLeftWithItsCopper) {
  for (const char* net : {"VCC", "RESET"}) {
    for (const std::string& name : pinsOf(net)) {
      // A name such as Y1.1 is cut at the dot: Y1 is the component, and what follows the dot is
      // the name of the pin, which need not be the number of its pad.
      const std::string component = name.substr(0, name.find('.'));
      changeList(net, "set 64601 " + name + ", click 64620, set 56460 1, " + kOk);
      const int pad =
          edits::compPadByPinName(CompFind(component.c_str()), name.substr(component.size() + 1));
      EXPECT_FALSE(pinsOf(net).contains(name));
      EXPECT_EQ(copperAt(component.c_str(), pad, net), 0) << name;
      // Puts the pin back, so that the next one leaves a complete net again.
      command(cmd::kUndo);
    }
  }
}

TEST_F(Pins, ATrackAndAViaThatOnlyPassOverThePadGoToo) {
  const ScratchConn passing;
  const int id = ConnNetFirst(NetFind("L1"));
  ConnGet(id, passing.get());
  const Point pad = padOf("J2", 6);
  DbCrn over = passing->corner[0], via = over;
  // Two corners are put in behind the first: one 300 mils before the pad and one 20 mils beyond
  // it. The segment between them crosses the pad without ending there, and the via at the second
  // leads on to layer 2.
  moveTo(over, moved(pad, {-mils(300), 0}));
  moveTo(via, moved(pad, {mils(20), 0}));
  via.via = 1, via.layer = 2;
  ASSERT_TRUE(replaceCorners(*passing, 1, 0, {over, via}));
  ConnPut(id, passing.get());
  movePin("J2", 6, "set 64606 L1, " + kOk);
  // Makes sure that there is copper near the pad at first; otherwise the count of 0 below would
  // mean nothing.
  ASSERT_GT(copperAt("J2", 6, "L1"), 0);

  movePin("J2", 6, "set 64606 -, set 64630 0, " + kOk);
  EXPECT_EQ(copperAt("J2", 6, "L1"), 0);
  EXPECT_EQ(pinsOf("L1"), (std::set<std::string>{"D2.2", "R2.2"}));
}

TEST_F(Pins, AFreeViaOnThePadIsAskedAbout) {
  // The dialog takes places that count from the datum, so the pad is given as its way from there.
  const Point pad = wayBetween({boardHeader().datumX, boardHeader().datumY}, padOf("R2", 2));
  selectComponents({});
  Ui->toolFlags = kFreeVia;
  run(cmd::kNewItem,
      filledText("set 57083 L1, set 57439 %s, set 57443 %s, ",
                 {std::string(UiUnitsFromBase(pad.x)), std::string(UiUnitsFromBase(pad.y))}) +
          kOk);
  // The answer is for the question about the via; the `kCancel` in the steps then closes the
  // dialog, which is still open.
  script::answer(platform::Answer::Cancel);
  changeList("L1", "set 64601 R2.2, click 64620, " + kOk + ", " + kCancel);
  EXPECT_EQ(lastBox(), "Via ~FV1 of net L1 stays on the pad. Continue?");
  EXPECT_TRUE(pinsOf("L1").contains("R2.2"));
}

TEST_F(Pins, AnAreaAndAPadThatTouchItAreAskedAboutToo) {
  const Point pad = padOf("R2", 2);
  const auto isAskedAbout = [&](const std::string& what) {
    const auto before = board();
    script::answer(platform::Answer::Cancel);
    movePin("R2", 2, "set 64606 GND, " + kOk + ", " + kCancel);
    EXPECT_EQ(lastBox(), what + " of net L1 stays on the pad. Continue?");
    EXPECT_EQ(changesSince(before), "");
  };
  DbComp neighbour = part("D2");
  // D2 is shifted by the distance between the two pads, so its pad 2 comes to lie exactly on that
  // of R2. It is put back before the area is tried, so that the second question can have no other
  // cause.
  const Point way = wayBetween(padOf("D2", 2), pad);
  neighbour.x += way.x, neighbour.y += way.y;
  const DbComp stored = part("D2");
  CompPut(CompFind("D2"), &neighbour);
  isAskedAbout("Pad D2.2");
  neighbour = stored;
  CompPut(CompFind("D2"), &neighbour);

  const ScratchObs area;
  DbDefault(kKindObstacle, area.get(), 0);
  area->kind = kObsCopperArea, area->layer = 1, area->net = int16_t(NetFind("L1"));
  area->name = NameCreate("UNDER");
  // The corners make a square of 400 mils with the pad at its centre. `cornerCount` grows as they
  // are stored.
  for (const Point corner : {Point{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
    moveTo(area->corner[area->cornerCount++],
           moved(pad, {corner.x * mils(200), corner.y * mils(200)}));
  ObsPut(ObsCreate(), area.get());
  isAskedAbout("Copper UNDER");
}

TEST_F(Pins, BuildANetOneByOneAndAreAskedAboutWhenItsLastGoes) {
  const int unrouted = countOpenConnections();
  open(kNetSheet);
  run(cmd::kNewItem, "set 57505 NEW, " + kOk);
  ASSERT_NE(NetFind("NEW"), 0);
  open(kDesignWindow);
  movePin("R2", 2, "set 64606 NEW, " + kOk);
  // L1 had two pins. When R2.2 goes, D2.2 would be left alone and leaves as well, so the net
  // becomes empty and the question comes up.
  EXPECT_EQ(lastBox(), "Net L1 will have no pins. Continue?");
  EXPECT_EQ(pinsOf("NEW"), std::set<std::string>{"R2.2"});
  EXPECT_EQ(countOpenConnections(), unrouted) << "a single pin needs no track";
  // A net with a single pin has no connection that could carry it, so it is also checked after
  // saving and loading.
  command(cmd::kMinimiseConnections), command(cmd::kSave), command(cmd::kClose);
  script::files({here("demo.ZIB")}), command(cmd::kOpen);
  EXPECT_EQ(pinsOf("NEW"), std::set<std::string>{"R2.2"});
  movePin("D2", 2, "set 64606 NEW, " + kOk);
  EXPECT_EQ(pinsOf("NEW"), (std::set<std::string>{"D2.2", "R2.2"}));

  // NEW is now in the position of L1 above: without R2.2 it would lose D2.2 too. Refusing has to
  // keep both pins.
  script::answer(platform::Answer::Cancel);
  movePin("R2", 2, "set 64606 GND, " + kOk + ", " + kCancel);
  EXPECT_EQ(pinsOf("NEW"), (std::set<std::string>{"D2.2", "R2.2"}));
}

TEST_F(Pins, TheLastStaysInItsNetWhenOpenEndsAreKept) {
  // With 56460 set, D2.2 stays behind alone in L1. Without it, the removal of R3.2 also frees
  // D3.2, and L2 is empty. That leaves both pins free for the list below.
  movePin("R2", 2, "set 64606 -, set 56460 1, " + kOk);
  EXPECT_EQ(pinsOf("L1"), std::set<std::string>{"D2.2"});
  movePin("R3", 2, "set 64606 -, " + kOk);
  EXPECT_EQ(pinsOf("L2").size(), 0u);

  // Three tries in one dialog: a pin that does not exist, a pin of another net, and a list that is
  // accepted. The first two leave the dialog open and give the last two messages.
  changeList("L1", "set 64601 r2.2 R3.7, " + kOk + ", set 64601 R2.1, " + kOk +
                       ", set 64601 r2.2 R3.2 D3.2, " + kOk);
  EXPECT_EQ(script::boxes().end()[-2].text, "There is no pin R3.7.");
  EXPECT_EQ(lastBox(), "Pin R2.1 belongs to net Q1.");
  EXPECT_EQ(pinsOf("L1"), (std::set<std::string>{"D2.2", "D3.2", "R2.2", "R3.2"}));
}

TEST_F(Pins, AListMayBeLongerThanAName) {
  constexpr size_t kLongestName = 255;
  movePin("R2", 2, "set 64606 -, " + kOk);
  // Each round adds 5 characters, so the loop ends at 260, after 52 repeats. A pin that is named
  // again and again still joins the net once.
  std::string list;
  while (list.size() <= kLongestName) list += "D2.2 ";
  changeList("L1", "set 64601 " + list + "R2.2, " + kOk + ", " + kCancel);
  EXPECT_EQ(pinsOf("L1"), (std::set<std::string>{"D2.2", "R2.2"}));
}

}  // namespace
