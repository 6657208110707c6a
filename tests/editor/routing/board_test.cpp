// Via stitching, the commands for layers, and jumpers: all from the menu.
#include "../sheets/sheet_session.h"
#include "editor/pour/pour.h"
#include "platform/files.h"
#include "support/copper.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace script = platform::script;

namespace {

constexpr int kJumperLayer = 5;

class BoardCommands : public SheetSession {
 protected:
  BoardCommands() {
    // This size of 60 returns in the test about the pads of wires, which are expected to take it
    // over.
    definePadstack(1, 60);
    FrViaSetupDatabase();
  }

  /// From a new component's pad to another's.
  int route(const std::vector<Bend>& bends, const char* net = "N1") {
    const auto pad = [&](Point at) {
      // The count grows with each component, so the names run U1, U2 and so on and do not repeat.
      const std::string name = "U" + std::to_string(recordCount(kKindComponent) + 1);
      return PadOf{board.component(name.c_str(), at).pad({0, 0}), 1};
    };
    // The pad of the first bend is made before that of the last, so on an empty board the route
    // runs from component 1 to component 2. Several tests count on these numbers.
    const PadOf from = pad(bends.front().at), to = pad(bends.back().at);
    return addRoute(from, to, bends, net);
  }

  static std::vector<int> layersOf(int connection) {
    std::vector<int> layers;
    // Gives one layer for each piece, taken from the corner where it begins; 0 stands for a piece
    // that is not routed. The last corner begins no piece and is left out.
    for (const DbCrn& corner : segmentsOf(*ConnGetPtr(connection))) layers.push_back(corner.layer);
    return layers;
  }

  int area(int kind, const char* net) {
    const int id =
        board.obstacle({{2000, 1000}, {8000, 1000}, {8000, 4000}, {2000, 4000}}, 0, kind);
    const ScratchObs obstacle;
    ObsGet(id, obstacle.get());
    // The net is set in a second step, through a scratch copy, because the call that makes the
    // obstacle takes none.
    obstacle->net = int16_t(Board::net(net));
    ObsPut(id, obstacle.get());
    return id;
  }

  void stitchAtPitch(int pitch) {
    // The pitch comes in base units, while the preferences are in inches. A value that is not
    // positive is passed on as it is, which one test uses on purpose.
    prefs.frviaXPitch = prefs.frviaYPitch = pitch * boardHeader().baseUnitInches;
    prefs.frviaSpacing = 200 * boardHeader().baseUnitInches;
    prefs.frviaTolerance = 0;
    // A window that is already open is kept, so a test can choose a tool or draw a box first and
    // see what the command makes of it.
    if (!window) open();
    choose(cmd::kViaArray);
  }

  void clickAt(int x, int y) {
    script::click(window, pixelOf(x, y));
    // The click has to be dealt with before the caller looks at the board.
    script::settle();
  }

  /// Jumpers of 1800 and 2400; the pads of the second run from right to left.
  void setUpJumpers(int layerFlags = 0) {
    DbLev layer = *LevGetPtr(kJumperLayer);
    layer.flags = int16_t(kLayerJumper | layerFlags);
    LevPut(kJumperLayer, &layer);
    changeHeader([](dbView& header) { header.flags &= ~kPendingJumpers; });
    board.footprint("SHORT", {{0, 0}, {1800, 0}});
    // Pad 1 is on the right at 2500 and pad 2 at 100, both 50 off the axis. A wire is therefore
    // placed correctly only if its pads are reckoned with, not just its origin. The line makes
    // this a footprint with an obstacle of its own, which SHORT does not have.
    board.obstacle({{0, 0}, {2400, 0}}, board.footprint("LONG", {{2500, 50}, {100, 50}}));
    for (const auto& [place, name, length] : {std::tuple{1, "SHORT", 1800}, {2, "LONG", 2400}}) {
      // Each entry ties a length on the jumper layer to a footprint by name. The places 1 and 2
      // are taken here, so a test that adds a length uses 3.
      const DbAttr entry{kAttrJumperLength, kKindLayer,       kDesign, 0,      kJumperLayer,
                         int16_t(place),    NameCreate(name), 0,       length, {}};
      AttrPut(&entry);
    }
  }

  static Point padOf(const char* component, int pad) {
    DbSymPad placed;
    SymGetPadIdx(CompFind(component), pad, &placed);
    return {placed.x, placed.y};
  }

  static std::vector<DbError> jumperMarkers() {
    std::vector<DbError> markers;
    DbError marker;
    // The marker is read first and then judged by its type, so markers that a design check leaves
    // in the same table are passed over.
    for (int id = 1; id <= recordCount(kKindError); ++id)
      if (DbErrorGet(id, &marker); marker.type == 27) markers.push_back(marker);
    return markers;
  }
};

}  // namespace

TEST_F(BoardCommands, AClickStitchesACopperAreaToItsNetAsOneEdit) {
  route({{{500, 500}, 0}, {{500, 4500}, 0}}, "GND");
  route({{{9500, 500}, 0}, {{9500, 4500}, 0}}, "VCC");
  // The area belongs to VCC although GND was routed first, so a command that simply took the first
  // net would be caught.
  area(kObsCopperArea, "VCC");
  open();
  choose(kComponentTool);
  stitchAtPitch(1000);
  clickAt(5000, 2500);
  const int vias = FrViaGetCount(0, kFreeVia);
  // At a pitch of 1000, an area of 6000 by 3000 has at least 5 by 2 grid points strictly inside
  // it, so more than 8 vias can be expected wherever the grid begins.
  EXPECT_GT(vias, 8);
  EXPECT_EQ(FrViaGetCount(NetFind("VCC"), kFreeVia), vias);
  // Each via brings a connection of its own into the net, beside the two routes.
  EXPECT_EQ(recordCount(kKindConnection), 2 + vias);
  EXPECT_EQ(AltGetDepth(), 0);
  choose(cmd::kUndo);
  // One undo takes back the vias and their connections together, which leaves the four parts that
  // the two routes began with.
  EXPECT_EQ(recordCount(kKindComponent), 4);
  EXPECT_EQ(recordCount(kKindConnection), 2);
}

TEST_F(BoardCommands, ABoxIsStitchedButNoPourAndALargeBoxAsksFirst) {
  area(kObsCopperPour, "GND");
  stitchAtPitch(60);
  // The click falls on the edge of the pour. It must place nothing, which the count of components
  // below confirms.
  clickAt(2000, 2500);
  script::answer(platform::Answer::Cancel);
  // A box of 8000 by 4000 at a pitch of 60 has room for roughly 133 by 66 vias, nearly 9000. The
  // question comes before the work, and Cancel leaves the board without a single via.
  drag(pixelOf(1000, 500), pixelOf(9000, 4500));
  EXPECT_TRUE(lastBox().starts_with("This operation may take")) << lastBox();
  EXPECT_EQ(recordCount(kKindComponent), 0);

  stitchAtPitch(-5);  // the usual tenth of an inch instead
  drag(pixelOf(1000, 2000), pixelOf(9000, 4500));
  EXPECT_EQ(prefs.frviaXPitch, 0.1);
  EXPECT_EQ(FrViaGetCount(NetFind("GND"), kFreeVia), 1);
}

TEST_F(BoardCommands, NoViaStandsBesideTheBoard) {
  route({{{4500, 500}, 0}, {{4500, 4500}, 0}}, "GND");
  stitchAtPitch(500);
  // The box starts at x = -3000, well to the left of the board, so the view is widened before the
  // drag.
  choose(cmd::kZoomOut), clickAt(5000, 2500), choose(IDM_LET_GO);
  drag(pixelOf(-3000, 2000), pixelOf(3000, 7000));
  EXPECT_GT(FrViaGetCount(NetFind("GND"), kFreeVia), 4);
  for (int id = 1; id <= recordCount(kKindComponent); ++id) {
    const DbComp& part = *CompGetPtr(id);
    // The box reaches beyond x = 0 and y = 5000, so about half of its width and two fifths of its
    // height lie beside the board.
    EXPECT_TRUE(part.x > 0 && part.y < 5000) << part.x << "," << part.y;
  }
}

TEST_F(BoardCommands, ABoxThatIsThereIsStitchedAtOnceAlsoWithOnlineChecks) {
  route({{{500, 500}, 0}, {{500, 4500}, 0}}, "GND");
  open();
  choose(cmd::kOnlineChecks);
  choose(kNoTool);
  drag(pixelOf(2000, 1500), pixelOf(8000, 3500));
  // The box was drawn before the command was chosen, so no click or drag follows: choosing the
  // command is enough.
  stitchAtPitch(1000);
  const int vias = FrViaGetCount(NetFind("GND"), kFreeVia);
  EXPECT_GT(vias, 8);

  // Components 1 and 2 are the pads of the route, so 3 is the first via. Made into a test point,
  // it is the one that goes, and its connection goes with it.
  DbComp testPoint = *CompGetPtr(3);
  testPoint.freeVia = kTestPoint;
  CompPut(3, &testPoint);
  choose(cmd::kDeleteAllTestPoints);
  EXPECT_EQ(recordCount(kKindComponent), 2 + vias - 1);
  EXPECT_EQ(recordCount(kKindConnection), 1 + vias - 1);
}

TEST_F(BoardCommands, StitchingNeedsANet) {
  stitchAtPitch(1000);
  EXPECT_TRUE(lastBox().starts_with("Net not defined")) << lastBox();
  // A refused command must not stay chosen, or the next click would still go to it.
  EXPECT_EQ(Mode.choice, nullptr);
}

TEST_F(BoardCommands, ALayerIsUnroutedWithOrWithoutItsLockedTracks) {
  const int id = route({{{1000, 1000}, 1},
                        {{2000, 1000}, 2, 1},
                        {{3000, 2000}, 0},
                        {{4000, 1000}, 2},
                        {{5000, 1000}, 1, 1},
                        {{6000, 2000}, 0}});
  const ScratchConn locked;
  ConnGet(id, locked.get());
  // Corner 3 begins the second track on layer 2, the one from 4000 to 5000, so that is the piece
  // the lock protects.
  locked->corner[3].flags |= kCornerLocked;
  ConnPut(id, locked.get());
  openSheet(kLayerSheet);
  click(1, 0);
  choose(cmd::kUnrouteUnlocked);
  // The unlocked piece from 2000 to 3000 opens and merges with the open piece behind it, so five
  // pieces become four.
  EXPECT_EQ(layersOf(id), (std::vector{1, 0, 2, 1}));
  choose(cmd::kUnrouteRows);
  // Without the word unlocked, the command takes the locked piece as well. The open pieces merge
  // again, and neither via has two layers left to join.
  EXPECT_EQ(layersOf(id), (std::vector{1, 0, 1}));
  EXPECT_FALSE(hasVia(*ConnGetPtr(id)));
  choose(cmd::kUndo);
  EXPECT_EQ(layersOf(id), (std::vector{1, 0, 2, 1}));
}

TEST_F(BoardCommands, LayersAreCopiedAndDeletedButTwoStay) {
  openSheet(kLayerSheet);
  choose(cmd::kOnlineChecks);
  const int count = boardHeader().layerCount;
  click(0, 0);
  choose(cmd::kNewItem);
  ASSERT_EQ(boardHeader().layerCount, count + 1);
  EXPECT_EQ(cell(count, 0), "TOP2");
  EXPECT_STREQ(Ui->block->status, "Added layer TOP2.");
  EXPECT_NE(LevGetPtr(count + 1)->uid, LevGetPtr(1)->uid);
  // The copy also gets the pads of the padstacks, not just a row in the sheet.
  EXPECT_TRUE(ThruIsDefined(1, count + 1));
  DbObs copper{};
  // The comma sets the layer first and then asks for the color of the same obstacle on it.
  const auto colorOn = [&](int layer) { return copper.layer = uint8_t(layer), ObsColor(&copper); };
  EXPECT_EQ(colorOn(count + 1), colorOn(1));
  EXPECT_LT(colorOn(count + 1), kColorHidden) << "it can be seen";

  // The window is set to the last layer, whose number is count + 1. Once a layer is deleted that
  // number would lie beyond the end, so the window has to come back to count at most.
  WinBlockOf(window)->record.layer = count + 1;
  click(4, 0);
  choose(cmd::kDelete);
  EXPECT_TRUE(lastBox().starts_with("Delete layer INNER1")) << lastBox();
  EXPECT_LE(WinBlockOf(window)->record.layer, count);
  choose(cmd::kUndo);
  EXPECT_EQ(boardHeader().layerCount, count);

  // The heading stands for all rows, so this asks to delete every layer. The refusal must leave
  // the count alone and no edit level open.
  click(kHeading, 0);
  choose(cmd::kDelete);
  EXPECT_EQ(lastBox(), "A board needs at least two layers.");
  EXPECT_EQ(boardHeader().layerCount, count);
  EXPECT_EQ(AltGetDepth(), 0);
}

TEST_F(BoardCommands, ACopyOfACopperLayerHasOnlyPadsThatAHoleLeadsToIt) {
  constexpr int kMask = 3, kDrill = 4;
  for (const auto& [id, flag] :
       {std::pair{1, kLayerRouting}, {kMask, kLayerDocument}, {kDrill, kLayerDrill}}) {
    DbLev layer = *LevGetPtr(id);
    layer.flags = int16_t(flag);
    LevPut(id, &layer);
  }
  const int surface = ThruCreate(), drilled = ThruCreate(), bare = ThruCreate();
  for (const int id : {surface, drilled, bare}) {
    for (const int layer : {1, kMask}) board.padstack(id, kShapeRound, 60, 60, layer);
    // The first padstack has pads on layer 1 and the mask but no hole; the other two also have a
    // hole on the drill layer, and the last of these is not plated.
    if (id != surface) board.padstack(id, kShapeRound, 30, 30, kDrill);
  }
  ThruGetPtr(bare)->flags |= kPadstackNonPlated;
  openSheet(kLayerSheet);
  const auto padsOnCopyOf = [&](int layer) {
    // Rows count from 0 and layers from 1. The copy is added at the end, so the layers that are
    // still to be copied keep their numbers.
    click(layer - 1, 0), choose(cmd::kNewItem);
    const int copy = boardHeader().layerCount;
    return std::array{ThruIsDefined(surface, copy), ThruIsDefined(drilled, copy),
                      ThruIsDefined(bare, copy)};
  };
  // Parts that change sides or come from a library have nothing there, but for their inner pads.
  const auto libraryNameOfLast = [] {
    const DbLev& copy = *LevGetPtr(boardHeader().layerCount);
    EXPECT_EQ(copy.pairedLayer, 0);
    return std::string(NameStr(copy.libraryName));
  };
  // Copper on the copy is reached only through a plated hole, so the padstack without a hole and
  // the one that is not plated get no pad. A document layer has no such condition, and its copy
  // has all three.
  EXPECT_EQ(padsOnCopyOf(1), (std::array{0, 1, 0}));
  EXPECT_EQ(libraryNameOfLast(), "INNER");
  EXPECT_EQ(padsOnCopyOf(kMask), (std::array{1, 1, 1}));
  EXPECT_EQ(libraryNameOfLast(), NameStr(LevGetPtr(boardHeader().layerCount)->name));
  padsOnCopyOf(kDrill);
  EXPECT_EQ(libraryNameOfLast(), NameStr(LevGetPtr(kDrill)->libraryName)) << "holes go with it";
}

TEST_F(BoardCommands, ALayersPropertiesAreEditedAndUndone) {
  openSheet(kLayerSheet);
  choose(cmd::kOnlineChecks);
  // Row 4 is layer 5, as the rows count from 0.
  click(4, 0);
  edit("set 57244 1, key Enter");
  EXPECT_TRUE(LevGetPtr(5)->flags & kLayerJumper);
  choose(cmd::kUndo);
  EXPECT_FALSE(LevGetPtr(5)->flags & kLayerJumper);
}

TEST_F(BoardCommands, TracksBecomeJumpersOrGetAMarker) {
  setUpJumpers();
  open();
  // The pieces on the jumper layer are 2400, 2800 and 1800 long. The first fits LONG and the last
  // SHORT, turned upright; 2800 is more than the longest wire and gets the marker.
  route({{{0, 1000}, 1},
         {{1000, 1000}, kJumperLayer, 1},
         {{3400, 1000}, 1, 1},
         {{4200, 1000}, kJumperLayer, 1},
         {{7000, 1000}, 1, 1},  // too long
         {{8000, 1000}, kJumperLayer, 1},
         {{8000, 2800}, 2, 1},
         {{9000, 2800}, 0}});
  const int obstacles = recordCount(kKindObstacle);
  choose(cmd::kConvertToJumpers);
  ASSERT_EQ(recordCount(kKindComponent), 4);
  // Pad 1 ends up on the left although LONG has it on the right, so the wire was turned to follow
  // the track.
  EXPECT_EQ(padOf("W1", 1), (Point{1000, 1000}));
  EXPECT_EQ(padOf("W1", 2), (Point{3400, 1000}));
  EXPECT_EQ(padOf("W2", 2), (Point{8000, 2800}));
  // The wire has a footprint of its own, a copy of LONG under another name, and the line that
  // belongs to LONG accounts for the one additional obstacle.
  EXPECT_EQ(SymFind("LONG_W1"), CompGetPtr(CompFind("W1"))->footprint);
  EXPECT_EQ(recordCount(kKindObstacle), obstacles + 1);
  std::vector<std::vector<int>> routes;
  for (int id = 1; id <= recordCount(kKindConnection); ++id) routes.push_back(layersOf(id));
  // The track is parted at both wires. Connection 1 keeps the beginning, each wire has an open
  // link between its own pads, connection 3 has the middle with the piece that was too long, and
  // the last one has the end on layer 2.
  EXPECT_EQ(routes, (std::vector<std::vector<int>>{{1}, {0}, {1, kJumperLayer, 1}, {0}, {2}}));
  EXPECT_EQ(ConnGetPtr(1)->corner[1].layer, 0);
  EXPECT_FALSE(hasVia(*ConnGetPtr(1)));

  choose(cmd::kConvertToJumpers);  // the marker is not doubled
  ASSERT_EQ(jumperMarkers().size(), 1u);
  // The marker stands in the middle of the piece from 4200 to 7000 and names connection 3, which
  // holds that piece now.
  EXPECT_EQ(jumperMarkers()[0].x, 5600);
  EXPECT_EQ(jumperMarkers()[0].object1, 3);

  choose(cmd::kDeleteAllJumpers);
  EXPECT_EQ(recordCount(kKindComponent), 2);
  ASSERT_EQ(recordCount(kKindConnection), 1);
  // The parts of the track are joined into one connection again, between the two components it had
  // before.
  EXPECT_EQ(ConnGetPtr(1)->fromComp + ConnGetPtr(1)->toComp, 1 + 2);
}

TEST_F(BoardCommands, ANewJumperIsOne) {
  setUpJumpers();
  open();
  // The steps for the dialog are laid ready before the command that opens it.
  script::dialog("set 57408 W7, set 57423 SHORT, click 31340");
  choose(cmd::kNewJumper);
  clickAt(3000, 2000);
  ASSERT_NE(CompFind("W7"), 0) << lastBox();
  EXPECT_EQ(CompGetPtr(CompFind("W7"))->freeVia, kJumper);
}

TEST_F(BoardCommands, AWireLinkJoinsItsNetForEverybody) {
  setUpJumpers();
  route({{{0, 1000}, 1}, {{1000, 1000}, kJumperLayer, 1}, {{3400, 1000}, 1, 1}, {{9000, 1000}, 0}});
  open();
  choose(cmd::kConvertToJumpers);
  ASSERT_EQ(recordCount(kKindConnection), 3);
  // The link between the pads of the wire has no track, yet it must not count as open, since the
  // wire itself conducts. The refresh, the count and the search for the next connection all have
  // to agree on this.
  EXPECT_EQ(countOpenConnections(), 0);
  choose(cmd::kAutoRefreshAll);
  ASSERT_EQ(recordCount(kKindConnection), 3);
  EXPECT_EQ(ConnGetPtr(2)->fromComp, ConnGetPtr(2)->toComp);
  EXPECT_EQ(countOpenConnections(), 0);
  choose(kRouteTool);
  choose(cmd::kNextConnection);
  EXPECT_EQ(lastBox(), "All enabled nets are fully routed.");
}

TEST_F(BoardCommands, RoutesThatShareTheirHolesShareTheWire) {
  setUpJumpers();
  open();
  route({{{0, 1000}, 1}, {{1000, 1000}, kJumperLayer, 1}, {{3400, 1000}, 1, 1}, {{4400, 1000}, 0}});
  // This track passes the same two holes in the opposite direction, so the holes have to be
  // matched whichever end comes first. One wire serves both tracks, which leaves four track pieces
  // and one link.
  route({{{4400, 2000}, 1}, {{3400, 1000}, kJumperLayer, 1}, {{1000, 1000}, 1, 1}, {{0, 2000}, 0}});
  choose(cmd::kConvertToJumpers);
  EXPECT_EQ(recordCount(kKindComponent), 4 + 1);
  EXPECT_EQ(recordCount(kKindConnection), 4 + 1);
  EXPECT_EQ(countOpenConnections(), 0);
  choose(cmd::kAutoRefreshAll);
  EXPECT_EQ(countOpenConnections(), 0);
}

TEST_F(BoardCommands, ATrackWhoseWireHasNoRoomForItsPadsStays) {
  setUpJumpers();
  definePadstack(3, 300);
  changeFootprint(SymFind("SHORT"), [](DbSym& wire) { wire.pad[1].padstack = 3; });
  open();
  const auto jump = [&](int y, const char* net) {
    return route({{{0, y}, 1, 0, 40},
                  {{1000, y}, kJumperLayer, 1, 40},
                  {{2800, y}, 1, 1, 40},
                  {{3800, y}, 0}},
                 net);
  };
  // The track of N4 is 800 away from N1 but 1200 away from N2. N3 is 1000 away from N2 and fails
  // because the wire of N2, with its large pad, is already there.
  const int besideTrack = jump(1000, "N1"), alone = jump(3000, "N2"), besideWire = jump(4000, "N3");
  route({{{0, 1800}, 1, 0, 40}, {{3800, 1800}, 0}}, "N4");
  choose(cmd::kConvertToJumpers);
  EXPECT_STREQ(Ui->block->status, "1 jumpers made, 2 failed.");
  EXPECT_EQ(padOf("W1", 1), (Point{1000, 3000}));
  EXPECT_EQ(layersOf(besideTrack), (std::vector{1, kJumperLayer, 1}));
  EXPECT_EQ(layersOf(alone), (std::vector{1}));
  EXPECT_EQ(layersOf(besideWire), (std::vector{1, kJumperLayer, 1}));
  EXPECT_EQ(jumperMarkers().size(), 2u);
}

TEST_F(BoardCommands, WiresGiveTheDesignCheckNothingNewToFind) {
  setUpJumpers();
  definePadstack(3, 300);
  changeFootprint(SymFind("SHORT"),
                  [](DbSym& wire) { wire.pad[1].padstack = wire.pad[2].padstack = 3; });
  board.obstacle({{-2000, 0}, {9000, 0}, {9000, 23000}, {-2000, 23000}, {-2000, 0}}, 0,
                 kObsBoardOutline);
  const auto jump = [&](int y, const char* net) {
    return route({{{-500, 1000 + y}, 1, 0, 40},
                  {{1000, y}, kJumperLayer, 1, 40},
                  {{2800, y}, 1, 1, 40},
                  {{4300, 1000 + y}, 0}},
                 net);
  };
  // Each of these has something in the way at one end: the outline at y = 0, a second wire at the
  // same hole, a via, or the pad of a part. The names of the nets tell which.
  std::vector<int> crowded{jump(750, "OUTLINE"), jump(4000, "HOLE"), jump(8000, "VIA"),
                           jump(11000, "PAD")};
  // This piece starts at (2800, 4000), where the first wire of the net HOLE would end. Both are of
  // one net, yet neither is made.
  crowded.push_back(route({{{4300, 4000}, 1, 0, 40},
                           {{2800, 4000}, kJumperLayer, 1, 40},
                           {{2800, 5800}, 1, 1, 40},
                           {{4300, 6300}, 0}},
                          "HOLE"));
  route({{{4300, 8000}, 1, 0, 40}, {{2800, 8000}, 2, 1, 40}, {{2800, 9500}, 0}}, "VIA");
  route({{{4300, 11000}, 1, 0, 40}, {{2800, 11000}, 0}}, "PAD");
  crowded.push_back(route({{{-500, 21000}, 1, 0, 40},
                           {{1000, 20000}, kJumperLayer, 1, 40},
                           {{3400, 20000}, 1, 1, 40},
                           {{4900, 21000}, 0}},
                          "PART"));
  board.component("X1", {1000, 20000});
  // A positive owner is a footprint and a negative one a component. Both get the same outline, so
  // LONG cannot be placed at X1 without the two overlapping.
  for (const int owner : {SymFind("LONG"), -CompFind("X1")})
    board.obstacle({{800, 0}, {1600, 0}, {1600, 100}, {800, 100}}, owner, kObsPlacementOutline, 0);
  const int alone = jump(14000, "ALONE");
  open();
  const auto found = [this] {
    script::dialog("click 31340");
    choose(cmd::kCheckDesign);
    // The conversion leaves markers of its own for the tracks it could not convert. They are taken
    // off, so the counts before and after compare what the check itself found.
    return boardHeader().errorCount - std::ssize(jumperMarkers());
  };
  const auto before = found();
  choose(cmd::kConvertToJumpers);
  EXPECT_STREQ(Ui->block->status, "1 jumpers made, 6 failed.");
  for (const int id : crowded) EXPECT_EQ(layersOf(id), (std::vector{1, kJumperLayer, 1})) << id;
  EXPECT_EQ(layersOf(alone), (std::vector{1}));
  EXPECT_EQ(jumperMarkers().size(), 6u);
  EXPECT_EQ(found(), before);
}

TEST_F(BoardCommands, PadsOfWiresHaveTheViasSizeFromTheFirstConversionOn) {
  setUpJumpers();
  {
    // The library is built and saved in a scope of its own, so this second board is gone before
    // the test goes on with the design.
    Board library("wires.llb");
    definePadstack(3, 120);
    DbThru padstack = *ThruGetPtr(3);
    padstack.name = NameCreate("JUMPER");
    ThruPut(3, &padstack);
    library.footprint("WIRE", {{0, 0}, {3000, 0}});
    changeFootprint(1, [](DbSym& wire) { wire.pad[1].padstack = wire.pad[2].padstack = 3; });
    ASSERT_EQ(DbSave("wires.llb", 0), 1);
  }
  const std::string path = platform::workingFolder() + "/wires.llb";
  USetProfileString("LIBRARY", path.c_str(), path.c_str());
  // The track below is 3000 long, which matches neither SHORT nor LONG. The design has no
  // footprint WIRE, so it has to come from the library.
  const DbAttr entry{kAttrJumperLength,  kKindLayer, kDesign, 0, kJumperLayer, 3,
                     NameCreate("WIRE"), 0,          3000,    {}};
  AttrPut(&entry);
  route({{{0, 1000}, 1}, {{1000, 1000}, kJumperLayer, 1}, {{4000, 1000}, 1, 1}, {{9000, 1000}, 0}});
  open();
  // In the first run the footprint arrives from the library, where its pads measure 120; in the
  // second it is already in the design. The size has to be 60 both times.
  for (int run = 1; run <= 2; ++run) {
    choose(cmd::kConvertToJumpers);
    ASSERT_NE(CompFind("W1"), 0);
    const int padstack = CompGetPinPadstack(CompFind("W1"), 1);
    EXPECT_STREQ(NameStr(ThruGetPtr(padstack)->name), "JUMPER");
    EXPECT_EQ(ThruGetPtr(padstack)->level[1].left, 60) << "run " << run;
  }
}

TEST_F(BoardCommands, WhatAConversionMarksGoesWithItsUndo) {
  setUpJumpers();
  open();
  route(
      {{{-200, 1000}, 1}, {{1000, 1000}, kJumperLayer, 1}, {{3400, 1000}, 1, 1}, {{100, 1000}, 0}});
  for (const int part : {1, 2})
    board.obstacle({{0, 0}, {800, 0}, {800, 800}, {0, 800}}, -part, kObsPlacementOutline, 0);
  choose(cmd::kConvertToJumpers);
  EXPECT_NE(CompFind("W1"), 0);
  EXPECT_GT(boardHeader().errorCount, 0);
  choose(cmd::kUndo);
  EXPECT_EQ(boardHeader().errorCount, 0);
}

TEST_F(BoardCommands, JumpersKeepToTheirLayersDirectionAndAreUndoneAtOnce) {
  setUpJumpers(kLayerNoVerticalJumpers);
  open();
  choose(cmd::kOnlineChecks);
  // The upright piece is 1800 long and would fit SHORT, but the flag of the layer forbids it and
  // it gets the marker. The level piece of the same length becomes W1.
  route({{{500, 1000}, 1},
         {{1000, 1000}, kJumperLayer, 1},
         {{1000, 2800}, 1, 1},
         {{4000, 2800}, kJumperLayer, 1},
         {{5800, 2800}, 1, 1},
         {{9000, 2800}, 0}});
  choose(cmd::kConvertToJumpers);
  EXPECT_EQ(padOf("W1", 1), (Point{4000, 2800}));
  EXPECT_EQ(jumperMarkers().size(), 1u);
  EXPECT_TRUE(areChecksOnline());
  choose(cmd::kUndo);
  EXPECT_EQ(recordCount(kKindComponent), 2);
  ASSERT_EQ(recordCount(kKindConnection), 1);
  // One undo restores the whole track with its six corners, not just the last step of the
  // conversion.
  EXPECT_EQ(ConnGetPtr(1)->cornerCount, 6);
}
