// The dialogs for settings, and the fan-out.
#include "editor/clearances/design_checks.h"
#include "editor/dialogs/fanout/dispersion.h"
#include "editor/edits/connection_corners.h"
#include "editor/pour/pour.h"
#include "editor/router/router_state.h"
#include "editor/shell/settings/settings_section.h"
#include "messages/dialogs.h"
#include "messages/sheets.h"
#include "platform/reader.h"
#include "support/copper.h"
#include "support/markers.h"
#include "tests/editor/dialogs/demo_dialogs.h"
#include "zibdb/left_to_planes.h"

namespace {

// Plays scripted steps on the settings, verification, print and fan-out commands, then checks what
// they leave in the stored preferences, the board records, the markers and the files. A script is
// one comma-separated string of control numbers and values, which run() feeds to the dialog that
// the command opens, and lastBox() gives the message that came last. The fan-out tests take a
// count or a snapshot first, through fanOutsAt(), recordCount() or board(), and compare it after
// the command and often again after an undo. Dialogs and commands share globals such as Ui, Flags
// and drcRulesInForce, so the order of steps within a test matters.
class Settings : public DemoDialogs {
 protected:
  static int stored(const char* key) { return SettingsSection("PREFERENCES").number(key); }

  /// Those that begin with a track to a via at a pad of the component.
  static int fanOutsAt(const char* name) {
    // A set, because several connections may start at one pad and it counts as a single fan-out.
    std::set<int> pads;
    const ScratchConn connection;
    const int component = CompFind(name);
    for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id)) {
      ConnGet(id, connection.get());
      // Turns only the scratch copy, so that corner[0] and fromPin belong to the component
      // whichever way the record is stored. Without this, half of the test below would look at the
      // far end.
      if (connection->fromComp != component) ConnReverse(connection.get());
      const bool leadsToVia = hasVia(*connection) || FrViaIsFreeVia(connection->toComp, 0);
      // The layer of a corner describes the segment that begins there, and 0 means that it has no
      // track. A via further along does not count if the connection leaves the pad unrouted.
      if (connection->corner[0].layer != 0 && leadsToVia) pads.insert(connection->fromPin);
    }
    return int(pads.size());
  }
};

TEST_F(Settings, ThoseOfTheBoardMakeItAskToBeSaved) {
  const struct {
    int command;
    const char* change;
  } cases[] = {{cmd::kTestPointSettings, "set 63150 1, set 63160 50"},
               {cmd::kFanoutSettings, "set 61377 250"},
               {cmd::kRouteSettings, "click 61132"}};
  // Each change is made twice, first with Cancel and then with OK, so that the mark is shown to
  // come from OK and not from opening the dialog.
  for (const auto& one : cases) {
    // Cleared in every round, since the OK of the round before has left it set.
    changeHeader([](dbView& header) { header.modified = 0; });
    run(one.command, std::string(one.change) + ", " + kCancel);
    EXPECT_FALSE(boardHeader().modified) << one.change;
    run(one.command, std::string(one.change) + ", " + kOk);
    EXPECT_TRUE(boardHeader().modified) << one.change;
  }
  EXPECT_EQ(stored("TEST_PT_PITCH"), mils(50));
  EXPECT_EQ(fanoutSettings().distance, mils(250));
}

TEST_F(Settings, RouteSettingsChooseTheTool) {
  command(cmd::kOnlineChecks);
  // The tool is read from Ui below, so the route window has to be the current one. The command is
  // given again if the first time led to another window.
  if (Ui->kind != kRouteWindow) command(cmd::kOnlineChecks);
  run(cmd::kRouteSettings, "click 61146, click 61113, set 61170 1, " + kOk);
  EXPECT_EQ(stored("DEGREE90ROUTING"), 1);
  EXPECT_EQ(Ui->tool, kViaPathTool);
  // An OK without a change must not fall back to another tool.
  run(cmd::kRouteSettings, kOk);
  EXPECT_EQ(Ui->tool, kViaPathTool);
}

TEST_F(Settings, AViaArrayIsCheckedAndStoredInInches) {
  // One script presses OK three times in the same dialog: a refusal keeps it open for the next
  // value. 10002 mils is 10.002 inches and just too much, a tolerance of 51 is refused, and 50 is
  // accepted.
  run(cmd::kViaArraySettings,
      "set 64659 10002, " + kOk + ", click 57468, set 64667 51, " + kOk + ", set 64667 50, " + kOk);
  // The two refusals are the last two boxes, because the accepted OK shows none. An extra message
  // there would shift both checks.
  EXPECT_EQ(script::boxes().end()[-2].text, "X pitch must be between 0.001 and 10.0 inches");
  EXPECT_EQ(lastBox(), "Tolerance cannot be greater than spacing");
  EXPECT_NEAR(SettingsSection("PREFERENCES").real("FRVIA_X_PITCH"), 0.01, 1e-6);
  EXPECT_EQ(stored("FRVIA_PERIPHERY_ONLY"), 1);
}

TEST_F(Settings, VerificationRunsTheChosenChecksAndCountsTheMarkers) {
  run(cmd::kCheckDesign, "click 63204, set 63140 1, " + kOk);
  // The mask picks three rules out of the whole word, because rules without a box in this dialog
  // keep their bits whatever is clicked.
  EXPECT_EQ(drcRulesInForce & (kDrcPadExits | kDrcNetRules | kDrcPlanes), kDrcPadExits);
  EXPECT_EQ(stored("DO_ROUTE_SPACE_CHECK"), 0);
  EXPECT_TRUE(lastBox().starts_with("Verify Board Design: "));
  // The summary has to name the checks that were left out, or a short list of errors would read as
  // a full verification.
  for (const char* leftOut : {"routing spacing was not", "placement spacing was not"})
    EXPECT_NE(lastBox().find(leftOut), std::string::npos) << leftOut;
}

TEST_F(Settings, VerificationOfTheWindowSaysThatTheRestWasNotChecked) {
  // Both values are tried, so the sentence must appear with the limit to the window and be absent
  // without it.
  for (const bool isOnlyWindow : {true, false}) {
    run(cmd::kCheckDesign, "set 63200 " + std::to_string(isOnlyWindow) + ", " + kOk);
    EXPECT_EQ(lastBox().find("the router's map") != std::string::npos, isOnlyWindow) << lastBox();
  }
}

TEST_F(Settings, WhoOpensTheChecksSwitchesOffOnlyWhatTheyUntick) {
  const int before = drcRulesInForce;
  run(cmd::kCheckDesign, "click 63204, " + kCancel);
  EXPECT_EQ(drcRulesInForce, before);
  // The first button ticks the boxes and the second unticks them. The rule for silk in holes must
  // survive both, so the dialog may write back only the bits that it shows.
  for (const char* button : {"click 63202, ", "click 63204, "}) {
    run(cmd::kCheckDesign, button + kOk);
    EXPECT_TRUE(drcRulesInForce & kDrcSilkInHoles) << "it has no box";
  }
}

TEST_F(Settings, ADrawingAlwaysGoesToAFile) {
  // The name is typed without an extension and then follows the chosen format: .dxf after the
  // first choice, .prn after the second, with the folder kept. The OK between them is refused for
  // the scale, which leaves the dialog open for the second half.
  run(cmd::kPrint,
      "set 31902 1, set 31907 ./plots/demo, set 31902 0, click 31925, see 31907, "
      "set 7371 11, " +
          kOk + ", click 31901, see 31907, " + kCancel);
  EXPECT_EQ(script::seen(), (std::vector<std::string>{"./plots/demo.dxf", "./plots/demo.prn"}));
  EXPECT_EQ(lastBox(), LangStr(texts::print_dialog::kScaleRange));
  // The dialog before was cancelled, so its folder must not be remembered, and without a typed
  // name the drawing becomes demo.dxf.
  run(cmd::kPrint, "click 31925, " + kOk);
  EXPECT_TRUE(contentOf("demo.dxf").find("ENTITIES") != std::string::npos);
  // This is the Greek letter U+03BC. The micro sign U+00B5 looks the same but names another file,
  // so the character has to reach the file system unchanged.
  run(cmd::kPrint, "set 31907 \u03BC.dxf, " + kOk);
  EXPECT_TRUE(std::filesystem::exists("\u03BC.dxf")) << "a folder is not found by another letter";
}

TEST_F(Settings, PartsOfFinePitchAreFannedOutFirst) {
  const std::vector<int> order = dialogs::fanoutRank();
  EXPECT_EQ(order.front(), CompFind("U1"));
  EXPECT_EQ(edits::baseNameOf(CompGetPtr(order.back())->footprint), "HOLE3");
}

TEST_F(Settings, TheFanOutGivesOpenPadsAViaOnceAndMarksTheOthers) {
  // A fan-out adds copper to the pins of a net but must neither take a pin from it nor give it
  // one.
  const std::set<std::string> ground = pinsOf("GND");
  const int before = fanOutsAt("U1");
  command(cmd::kAutoFanoutBoard);
  EXPECT_GT(fanOutsAt("U1"), before);
  EXPECT_EQ(pinsOf("GND"), ground);
  EXPECT_TRUE(allEndOnTheirPads());
  // The second run starts from this state and must find nothing to do: no second via at a pad, and
  // no second marker at a pad that failed before.
  const auto fannedOut = board();
  const int markers = recordCount(kKindError);
  command(cmd::kAutoFanoutBoard);
  EXPECT_EQ(changesSince(fannedOut), "");
  EXPECT_EQ(recordCount(kKindError), markers);
}

TEST_F(Settings, OneComponentIsFannedOutByAClickOnItsPad) {
  // U1 is the control: a fan-out of one component must leave the count of the others as it is.
  const int others = fanOutsAt("U1"), own = fanOutsAt("U3");
  command(cmd::kAutoFanoutComponent);
  click(padOf("U3", 8));
  command(IDM_LET_GO);
  EXPECT_GT(fanOutsAt("U3"), own);
  EXPECT_EQ(fanOutsAt("U1"), others);
  command(cmd::kUndo);
  EXPECT_EQ(fanOutsAt("U3"), own);
}

/// The part at its other end goes first, which locks the connections of planes.
TEST_F(Settings, AFanOutKeepsATrackInTheOpenThatAPersonHasLocked) {
  // Without tracks the connection has just its two ends, which is what the corner numbers below
  // rely on.
  command(cmd::kAutoUnrouteBoard);
  const Pin resistor{CompFind("R2"), 2};
  // Looked up at each use, so that the test does not depend on an id staying the same while the
  // fan-outs edit the board.
  const auto connection = [&] { return ConnFind(resistor.component, resistor.pad, 0); };
  const ScratchConn bare, half;
  ConnGet(connection(), bare.get());
  if (bare->fromComp != resistor.component) ConnReverse(bare.get());
  DbAttr plane;
  AttrGet(kAttrNetPlane, kKindNet, bare->net, LevFind("SSBOT"), &plane);
  plane.value = 1, AttrPut(&plane);
  const Point from = placeOf(bare->corner[0]), to = placeOf(bare->corner[1]);
  // Both points lie straight above or below the pad. With from.y at 0 and to.y at 400, middle is
  // at 100 and end at 200, so the track covers half the height and then stops in the open.
  const Point middle{from.x, (3 * from.y + to.y) / 4}, end{from.x, (from.y + to.y) / 2};
  // Markers name a component by its uid, not by its id, so the id has to be translated first.
  const auto isForIt = [&](const DbError& marker) {
    return marker.object1 == CompGetPtr(resistor.component)->uid && marker.detail1 == resistor.pad;
  };
  constexpr int kNone = -1;
  for (const bool isTurned : {false, true}) {
    for (const int locked : {kNone, 0, 1, 2}) {
      SCOPED_TRACE(testing::Message() << "corner " << locked << (isTurned ? ", turned" : ""));
      // Every round starts again from the bare connection, which discards what the fan-outs of the
      // round before made of it.
      ConnCpy(half.get(), bare.get());
      // The second index counts on the first corner being in already. The order becomes pad,
      // middle, end, far pad.
      ASSERT_TRUE(insertCorner(*half, 0, middle) && insertCorner(*half, 1, end));
      // Corners 0 and 1 carry the two segments with track. Corner 2 stays without a layer, which
      // leaves the rest up to the far pad unrouted.
      half->corner[0].layer = half->corner[1].layer = 1;
      if (locked != kNone) half->corner[locked].flags = kCornerLocked;
      // Turned after locking, so the same place stays locked under a mirrored number: corner 0
      // becomes 3, 1 becomes 2 and 2 becomes 1.
      if (isTurned) ConnReverse(half.get());
      ConnPut(connection(), half.get());

      command(cmd::kAutoFanoutComponent), click(placeOf(Pin{bare->toComp, bare->toPin}));
      command(IDM_LET_GO), command(cmd::kAutoFanoutBoard);
      const auto isEnd = [&](const DbCrn& corner) { return placeOf(corner) == end; };
      // A loose end without a lock is cleared away, while a lock on any one of its three corners
      // keeps the whole track.
      EXPECT_EQ(std::ranges::any_of(cornersOf(*ConnGetPtr(connection())), isEnd), locked != kNone);
      // The bool serves as a number: exactly one marker if the track was kept, although two
      // fan-outs ran, and none otherwise.
      EXPECT_EQ(std::ranges::count_if(markers(), isForIt), locked != kNone) << "no plane";
    }
  }

  // It need not be the net of the whole plane: a pour there does as well.
  plane.value = 0, AttrPut(&plane);
  // The same record is put again for GND on the same layer. The net of the connection now has no
  // plane of its own there, so only the pour below can serve it.
  plane.value = 1, plane.majorId = NetFind("GND"), AttrPut(&plane);
  const ScratchObs pour;
  // Finds the first pour. The loop has no upper bound, so the board of the test must contain one.
  int id = 1;
  while (ObsGetPtr(id)->kind != kObsCopperPour) ++id;
  ObsGet(id, pour.get());
  pour->net = bare->net, pour->layer = plane.minorId;
  ObsPut(id, pour.get());
  GeoFollowBoard();
  command(cmd::kAutoFanoutBoard);
  EXPECT_TRUE(std::ranges::any_of(markers(), isForIt));
}

TEST_F(Settings, AStrategyAsksForTheFanOutOnce) {
  DbSf strategy;
  KindGet(kKindRoutingStrategy, 3, &strategy);
  // Assigned and not added, so this pass has no other duty and is not marked as done from earlier.
  strategy.passFlags[2] = kPassFanout | kPassEnabled;
  KindPut(kKindRoutingStrategy, 3, &strategy);
  const int before = fanOutsAt("U1");
  EXPECT_EQ(UiFanoutSweeps(), 1);
  EXPECT_GT(fanOutsAt("U1"), before);
  // Read again, because the sweep marks the pass in the board's record and the local copy would
  // still show the old flags.
  KindGet(kKindRoutingStrategy, 3, &strategy);
  EXPECT_TRUE(strategy.passFlags[2] & kPassDone);
}

TEST_F(Settings, AFanOutWithoutRoomLeavesMarkersUntilItSucceeds) {
  // A distance of 1 mil leaves no room for a via beside a pad, which makes the fan-out fail on
  // purpose.
  run(cmd::kFanoutSettings, "set 61377 1, set 61345 1, " + kOk);
  command(cmd::kAutoFanoutBoard);
  const int failed = recordCount(kKindError);
  // Without a failure here the comparison with the second run would prove nothing.
  EXPECT_GT(failed, 0);
  run(cmd::kFanoutSettings, "set 61377 300, " + kOk);
  command(cmd::kAutoFanoutBoard);
  // Markers of pads that now succeed have to go, so the count falls instead of growing with each
  // run.
  EXPECT_LT(recordCount(kKindError), failed);
  EXPECT_GT(FrViaGetCount(NetFind("GND"), kFreeVia), 0);
  EXPECT_TRUE(allEndOnTheirPads());
}

/// Such as the exposed pad of a chip, whose pins let no track out.
TEST_F(Settings, AFanOutLeavesNoMarkerAtAPadWithAViaOfItsNet) {
  constexpr int kGround = 8, kOtherGround = 13;
  command(cmd::kAutoUnrouteBoard);
  run(cmd::kFanoutSettings, "set 61377 1, " + kOk);
  // A free via is a component too and takes the next id, which is why its id can be foretold here
  // and is asserted once it is placed.
  const int via = boardHeader().componentCount + 1, chip = part("U3").uid;
  const Point pad = padOf("U3", kGround);
  run(cmd::kNewFreeVia, "set 57083 GND, " + kOk), click(pad), command(IDM_LET_GO);
  ASSERT_EQ(boardHeader().componentCount, via);
  // Gives the distance from the middle of a pad to its right edge, measured on layer 1.
  const auto reachOf = [](int component, int number, Point middle) {
    return Figure::pad(component, number, 1)->extents().xMax - middle.x;
  };
  // The distance between the middles at which the two edges just meet. With reaches of 20 and 10
  // it is 30: at 28 the copper overlaps by 2, and at 0 the via sits in the middle of the pad.
  const int touching =
      reachOf(CompFind("U3"), kGround, pad) + reachOf(via, 1, placeOf(Pin{via, 1}));
  const auto hasMarker = [&](int number) {
    return std::ranges::any_of(
        markers(), [&](const DbError& m) { return m.object1 == chip && m.detail1 == number; });
  };
  // Edges that merely meet do not count as connected, so the marker stays there, while an overlap
  // of 2 units is enough to spare the pad.
  for (const int aside : {touching, touching - 2, 0}) {
    DbComp moved = *CompGetPtr(via);
    // Moved along x alone, because the reaches were measured in that direction.
    moved.x = pad.x + aside, moved.y = pad.y, CompPut(via, &moved);
    command(cmd::kAutoFanoutBoard);
    EXPECT_EQ(hasMarker(kGround), aside == touching) << aside;
    EXPECT_TRUE(hasMarker(kOtherGround)) << "it has no via";
  }

  // The net gets a plane, and then that has another net there. A track has left its via behind.
  addRoute({CompFind("C3"), 2}, {CompFind("U3"), kGround},
           {{padOf("C3", 2), 0}, {padOf("U3", kOtherGround), 0, 1}, {pad, 0}}, "GND");
  DbAttr plane;
  AttrGet(kAttrNetPlane, kKindNet, NetFind("GND"), LevFind("GND"), &plane);
  plane.value = 1, AttrPut(&plane);
  // The order matters: the pour of the other net is not taken back, so the round with the intact
  // plane has to come first.
  for (const bool isCutOff : {false, true}) {
    if (isCutOff) {
      const ScratchObs pour;
      int id = 1;
      while (ObsGetPtr(id)->kind != kObsCopperPour) ++id;
      ObsGet(id, pour.get());
      pour->net = NetFind("VCC"), pour->layer = plane.minorId, ObsPut(id, pour.get());
    }
    for (const bool isBatch : {false, true}) {
      // Flags is indexed by letter, so this is the entry for b, at 1. It is reset after the loop,
      // because the array is global and would otherwise affect what runs later.
      Flags['b' - 'a'] = isBatch;
      command(cmd::kAutoFanoutBoard);
      // While the plane is intact neither pad has a marker, even the one that had no via before.
      // Once VCC is poured on that layer, both get one.
      EXPECT_EQ(hasMarker(kGround), isCutOff) << isBatch;
      EXPECT_EQ(hasMarker(kOtherGround), isCutOff) << isBatch;
    }
    Flags['b' - 'a'] = false;
  }
}

TEST_F(Settings, AFanOutThatOnlyLeavesMarkersIsWhatIsUndone) {
  selectComponents({"R9"});
  // An edit ahead of the fan-out, so that there is an older step which the undo could wrongly take
  // back.
  properties("set 57429 1000, " + kOk);
  const int place = part("R9").x;
  run(cmd::kFanoutSettings, "set 61377 1, " + kOk);
  UWindowCreate(kDesignWindow, 0, 0);
  command(cmd::kAutoFanoutComponent), click(padOf("C5", 1)), command(IDM_LET_GO);
  ASSERT_EQ(recordCount(kKindError), 1);
  // The fan-out added no copper, yet its marker must form an undo step of its own. Otherwise this
  // undo would move R9 back and leave the marker.
  command(cmd::kUndo);
  EXPECT_EQ(recordCount(kKindError), 0);
  EXPECT_EQ(part("R9").x, place);
}

int latchedCorners() {
  int count = 0;
  // Connection ids start at 1 and run up to and including the count in the header.
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    for (const DbCrn& corner : cornersOf(*ConnGetPtr(id)))
      count += (corner.flags & kCornerLatched) != 0;
  return count;
}

TEST_F(Settings, AFanOutOfTheBoardIsOneUndoWithThePlaneNetsThatItDisables) {
  WinSetLayer(LevFind("INNER1"));
  properties("click 57236, " + kOk);
  select(kNetSheet, NetFind, {"CLOCK"});
  // The controls for the layers lie two numbers apart, so layer 3 would be 57606.
  run(cmd::kNetLayers, "set " + std::to_string(57600 + 2 * LevFind("INNER1")) + " 1, " + kOk);
  open(kDesignWindow);
  const auto before = board();
  command(cmd::kAutoFanoutBoard);
  // The fan-out itself switches this net off, so the undo below has to restore the net as well as
  // the copper.
  EXPECT_TRUE(NetGetPtr(NetFind("CLOCK"))->flags & kNetNotSelectable) << lastBox();
  const auto fannedOut = board();
  const int latched = latchedCorners();
  EXPECT_GT(latched, 0);
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
  EXPECT_EQ(recordCount(kKindError), 0);
  // A second undo takes back the first, which brings the whole fan-out back in one step.
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(fannedOut), "");
  EXPECT_EQ(latchedCorners(), latched);  // the autorouter leaves such a fan-out be
}

TEST_F(Settings, AFanOutLeavesANetToItsPlaneForAsLongAsAllPinsReachIt) {
  // Both bits together mean that the fan-out left the net to its plane. The first bit alone means
  // that the net was switched off in another way, and the fan-out must not switch it on again.
  constexpr int kLeft = kNetNotSelectable | kNetLeftToPlanes, kSwitchedOff = kNetNotSelectable;
  const int net = NetFind("CLOCK");
  DbAttr plane;
  AttrGet(kAttrNetPlane, kKindNet, net, LevFind("INNER1"), &plane);
  plane.value = 1, AttrPut(&plane);
  const ScratchObs pour;  // of another net, over the whole board
  int id = 1;
  while (ObsGetPtr(id)->kind != kObsCopperPour) ++id;
  ObsGet(id, pour.get());
  // A pour on INNER2 is no obstacle to a plane on INNER1, so the net is left to the plane if that
  // is asked and stays so later. A pour on INNER1 cuts it off, so kLeft falls back to 0 even when
  // asked, while kSwitchedOff stays.
  const struct {
    const char* layerOfPour;
    bool isAsked;  ///< not to route them further
    int before, after;
  } cases[] = {
      {"INNER2", true, 0, kLeft},
      {"INNER2", false, 0, 0},
      {"INNER2", false, kLeft, kLeft},
      {"INNER1", true, 0, 0},
      {"INNER1", true, kLeft, 0},
      {"INNER1", false, kLeft, 0},
      {"INNER1", true, kSwitchedOff, kSwitchedOff},
  };
  for (const auto& one : cases) {
    pour->layer = uint8_t(LevFind(one.layerOfPour)), ObsPut(id, pour.get());
    DbNet record = *NetGetPtr(net);
    // Replaces just the two bits under test, since the round before has left its own result in
    // them and the other flags must survive.
    record.flags = int16_t((record.flags & ~kLeft) | one.before), NetPut(net, &record);
    run(cmd::kFanoutSettings, "set 61319 " + std::to_string(one.isAsked) + ", " + kOk);
    command(cmd::kAutoFanoutBoard);
    EXPECT_EQ(NetGetPtr(net)->flags & kLeft, one.after)
        << "a pour on " << one.layerOfPour << ", asked " << one.isAsked << ", " << one.before;
  }
}

TEST_F(Settings, WhatIsWrongIsNamedAndNotStored) {
  const struct {
    int command;
    const char* steps;
    std::string message;
  } cases[] = {
      {cmd::kTestPointSettings, "set 63160 1002", "Pitch must be between 0 and 1000 mils"},
      {cmd::kTestPointSettings, "set 63160 wide", "Cannot convert pitch"},
      {cmd::kFanoutSettings, "set 61313 0, set 61333 0", LangStr(texts::fanout::kNothingToDo)},
      {cmd::kFanoutSettings, "set 61356 0, set 61359 0",
       "At least one fanout direction must be checked."},
      {cmd::kFanoutSettings, "set 61377 -5", LangStr(texts::fanout::kNegativeDistance)},
      {cmd::kFanoutSettings, "set 61364 nothing", "Can't find selected via."},
      {cmd::kViaArraySettings, "set 57013 C0603", "Please select a free via padstack."},
      {cmd::kViaArraySettings, "set 57083 nothing", "Cannot find net \"nothing\""},
      {cmd::kViaArraySettings, "set 64673 -1", "Spacing to copper edge cannot be negative"},
      {cmd::kNewColorRule, "set 55111 99", LangStr(texts::color_sheet::kLayerRange)},
      {cmd::kNewColorRule, "set 55111 0", LangStr(texts::color_sheet::kNoSuchLayer)},
      {cmd::kNewColorRule, "set 55111 top", LangStr(texts::color_sheet::kRuleExists)},
      {cmd::kPrint, "set 7295 0, set 7286 left", LangStr(texts::print_dialog::kNoOffsetX)},
      {cmd::kPolarArray, "set 59409 u1", LangStr(texts::polar_dialog::kNameTaken)},
      {cmd::kPolarArray, "set 57423 nothing", LangStr(texts::polar_dialog::kNoSuchFootprint)},
      {cmd::kPolarArray, "set 59427 -500", LangStr(texts::polar_dialog::kNoRadius)},
      {cmd::kPolarArray, "click 59441, set 59433 5, set 59445 90",
       LangStr(texts::polar_dialog::kMoreThanTurn)},
  };
  // One snapshot for the whole table, so a value that any refused dialog lets through to the board
  // shows up at the end.
  const auto before = board();
  for (const auto& one : cases) {
    // The refused OK leaves the dialog open, and the Cancel closes it before the next case opens
    // its own.
    run(one.command, one.steps + (", " + kOk) + ", " + kCancel);
    EXPECT_EQ(lastBox(), one.message) << one.steps;
  }
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Settings, AllAndNoneOfTheCleanUpAreStoredAtOnce) {
  // The button stores its choice at once, so the Cancel does not take it back. The box ticked
  // afterwards is not stored, which is why 0 remains.
  run(cmd::kAutoCleanUp, "click 63204, set 63182 1, " + kCancel);
  EXPECT_EQ(stored("DFM_FLAGS"), 0);
  run(cmd::kAutoCleanUp, "click 63202, " + kCancel);
  EXPECT_EQ(stored("DFM_FLAGS"), kUsualCleanUp);
}

TEST_F(Settings, JumpersNeedTheirLayerAndAreOneUndo) {
  // Without a jumper layer the command opens no dialog but gives a message and goes to the layer
  // sheet, where the next steps are made.
  command(cmd::kJumperSettings);
  EXPECT_EQ(lastBox(), "Please designate a jumper layer, then continue setup.");
  ASSERT_EQ(Ui->kind, kLayerSheet);
  select(kLayerSheet, LevFind, {"SSBOT"});
  properties("click 57244, " + kOk);
  // Taken after the layer is set, so the undo at the end has to stop here and must not take the
  // layer back.
  const auto before = board();
  run(cmd::kJumperSettings, "set 62105 300, " + kCancel);
  EXPECT_EQ(changesSince(before), "");
  // The first OK is refused for a length that is no number. The second is accepted without a box,
  // so the refusal is still the last message.
  run(cmd::kJumperSettings, "set 62105 far, " + kOk + ", set 62105 300, set 62155 w3, " + kOk);
  EXPECT_EQ(lastBox(), LangStr(texts::jumper_dialog::kNoLength));
  run(cmd::kJumperSettings, "see 62105, see 62155, " + kCancel);
  // The length comes back in the units of the display, and the name of the via in capitals.
  EXPECT_EQ(script::seen(), (std::vector<std::string>{UiUnitsFromBase(mils(300)), "W3"}));
  // Length and via were changed in one dialog, so a single undo has to restore both.
  command(cmd::kUndo);
  EXPECT_EQ(changesSince(before), "");
}

TEST_F(Settings, APrintGoesToItsFileBesideTheBoard) {
  const std::string folder = platform::workingFolder();
  std::filesystem::create_directory("elsewhere");
  for (const std::string asOnScreen : {"0", "1"}) {
    // The name has no folder, so it would land here if it were taken relative to the working
    // folder.
    platform::changeWorkingFolder(folder + "/elsewhere");
    run(cmd::kPrint,
        "set 31903 " + asOnScreen + ", set 31902 1, set 31907 page" + asOnScreen + ".pdf, " + kOk);
    // Back before the page is read, so that it is looked for beside the board.
    platform::changeWorkingFolder(folder);
    EXPECT_TRUE(contentOf("page" + asOnScreen + ".pdf").starts_with("%PDF")) << lastBox();
  }
}

TEST_F(Settings, HelpTellsOfTheDialogThatIsOpen) {
  const struct {
    int window, command;
    const char* topic;
  } cases[] = {{kDesignWindow, cmd::kRouteSettings, "Route settings"},
               {kDesignWindow, cmd::kFanoutSettings, "Fan-out settings"},
               {kDesignWindow, cmd::kTestPointSettings, "Test point settings"},
               {kDesignWindow, cmd::kViaArraySettings, "Free via array"},
               {kDesignWindow, cmd::kCheckDesign, "Check design"},
               {kDesignWindow, cmd::kAutoCleanUp, "Clean up design"},
               {kDesignWindow, cmd::kPolarArray, "Polar array"},
               {kDesignWindow, cmd::kNewColorRule, "Color rule"},
               {kDesignWindow, cmd::kPrint, "Print"},
               {kComponentSheet, cmd::kProperties, "Component"},
               {kNetSheet, cmd::kProperties, "Net"},
               {kNetSheet, cmd::kNetPins, "Pins and nets"},
               {kLayerSheet, cmd::kProperties, "Layer"},
               {kPadstackSheet, cmd::kProperties, "Padstack"},
               {kObstacleSheet, cmd::kProperties, "Obstacle"},
               {kTextSheet, cmd::kProperties, "Text"}};
  for (const auto& one : cases) {
    UHelpContext(0);  // a page that a dialog has opened would close with it
    open(one.window);
    // A sheet needs a chosen row before its properties can open. The last record is taken, whose
    // id equals the count because ids start at 1.
    if (!Ui->graphic) selectRows({{recordCount(kindOfRows()), kWholeRecord}}, -1);
    run(one.command, "click 31344, " + kCancel);
    const std::string page = platform::readerText("Vantry Help");
    // The topic is the first line. A page without a line break is compared as a whole, because
    // substr then takes everything.
    EXPECT_EQ(page.substr(0, page.find('\n')), one.topic);
    // Closed each time, so that the next case cannot read the page of this one.
    UHelpQuit();
  }
}

}  // namespace
