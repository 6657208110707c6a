// Somebody gets a part of a board and gives it back: the file knows U1, U2 and the free vias, but
// neither X1 nor X2.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/board.h"
#include "support/copper.h"
#include "support/stored_board.h"
#include "zibdb/attributes.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/lengths.h"
#include "zibdb/net_renaming.h"
#include "zibdb/repair_opened.h"
#include "zibdb/routed_copper.h"

namespace {

enum Part : int16_t { kU1 = 1, kU2, kVia, kX1, kX2 };
constexpr Point kPlaces[] = {
    {}, {100000, 100000}, {200000, 100000}, {150000, 130000}, {150000, 100000}, {250000, 100000}};

/// Every part has pads 1 and 2, one above the other.
Point padAt(PadOf pad) {
  const Point at = kPlaces[pad.component];
  return {at.x, at.y + (pad.pad - 1) * 30000};
}

struct Track {
  const char* net;
  PadOf from, to;
  std::vector<Bend> between = {};
  int layer = 1;
};
using Tracks = std::vector<Track>;

/// The net of the pin was first at pin 2 of that part.
void addHalfOfSwap(Part part, const char* other, int uid) {
  DbAttr former{};
  former.key = kAttrFormerName, former.majorKind = kKindComponent, former.majorId = part;
  former.minorKind = 23, former.minorId = former.value = 2;  // a pin
  former.name = NameCreate(other), former.word = uid;
  AttrPut(&former);
}

void rename(Part id, const char* name) {
  DbComp part = *CompGetPtr(id);
  DbAttr former{};
  const bool hasFormer = AttrGet(kAttrFormerName, kKindComponent, id, 0, &former);
  former.key = kAttrFormerName, former.majorKind = kKindComponent, former.majorId = id;
  former.minorKind = kObjectItself, former.name = part.name, former.word = part.uid;
  if (!hasFormer && !(part.flags & kCompCopied)) AttrPut(&former);  // the schematic has it
  part.name = NameCreate(name);
  CompPut(id, &part);
}

/// As back annotation does, once.
void tellTheSchematic() {
  for (DbAttr former : attributesOf(kAttrFormerName, kKindComponent, 0)) {
    removeAttribute(former);
    former.key = kAttrToldName, former.extra = 1;
    AttrPut(&former);
  }
}

void join(const char* net, PadOf a, PadOf b) {
  addRoute(a, b, {{padAt(a), 0}, {padAt(b), 0}}, net);
}

/// With `isSwapped`, pin 2 of U1 and of X1 have changed places.
void write(const char* path, std::vector<Part> parts, const Tracks& tracks,
           bool isSwapped = false) {
  Board board;
  for (int layer = 1; layer <= header().layerCount; ++layer) LevGetPtr(layer)->uid = layer;
  definePadstack(1, 600);
  FrViaSetupDatabase();
  for (const Part part : parts) {
    const std::string name = (part < kX1 ? "U" : "X") + std::to_string(part);
    if (part != kVia) {
      board.component(name.c_str(), kPlaces[part]).pad({0, 0}).pad({0, 30000});
      continue;
    }
    DbComp via;
    DbDefault(kKindComponent, &via, FrViaCreate());
    via.name = NameCreate("FV1"), via.freeVia = kFreeVia;
    via.footprint = int16_t(FrViaPadstackFootprint(1));
    via.x = kPlaces[kVia].x, via.y = kPlaces[kVia].y;
    FrViaPut(kVia, &via);
  }
  for (const Track& track : tracks) {
    std::vector<Bend> corners{{padAt(track.from), track.layer}};
    corners.insert(corners.end(), track.between.begin(), track.between.end());
    corners.push_back({padAt(track.to), 0});
    addRoute(track.from, track.to, corners, track.net);
  }
  static int uidOfX1 = 0;  // on the board, which is written first
  const bool hasX1 = header().componentCount >= kX1;
  if (hasX1) uidOfX1 = CompGetPtr(kX1)->uid;
  if (isSwapped) {
    if (hasX1) addHalfOfSwap(kX1, "U1", CompGetPtr(kU1)->uid);
    addHalfOfSwap(kU1, "X4", uidOfX1);
  }
  static SaveHistory saves;  // of the board, of which the others are copies
  const bool isBoard = path == std::string("board.ZIB");
  if (!isBoard) activeDb->saves = saves;
  ASSERT_EQ(DbSave(path, 0), 1);
  if (isBoard) saves = activeDb->saves;
}

struct PartOfABoard : testing::Test {
  void SetUp() override { Flags['b' - 'a'] = 1; }  // nobody is shown the report
  void TearDown() override { Flags['b' - 'a'] = 0; }

  static void open(const Tracks& tracks, bool isSwapped = false) {
    write("board.ZIB", {kU1, kU2, kVia, kX1, kX2}, tracks, isSwapped);
    openForWork("board.ZIB");
  }
  static void openForWork(const char* path) {
    ASSERT_EQ(DbLoadExtended(path, 0), 1);
    DbBranchUIDs();
  }
  static void merge(const Tracks& tracks, bool isSwapped = false) {
    const int board = GetActiveDatabase();
    write("part.ZIB", {kU1, kU2, kVia}, tracks, isSwapped);
    SetActiveDatabase(board);
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  }
};

}  // namespace

TEST_F(PartOfABoard, ComesBackAsItWent) {
  const Track both{"BOTH", {kU1, 1}, {kU2, 1}, {{{150000, 80000}}}};
  const Track toX2{"BOTH", {kU2, 1}, {kX2, 1}};
  const struct {
    const char* what;
    Tracks board, file;
  } cases[] = {
      {"a pin that is alone in the file", {both, {"N", {kU1, 2}, {kX1, 2}}}, {both}},
      {"tracks of others that meet in a free via",
       {both, {"N", {kX1, 2}, {kVia, 1}}, {"N", {kVia, 1}, {kX2, 2}}},
       {both}},
      {"a track of others that has always been too near",
       {both, toX2, {"N", {kX1, 2}, {kX2, 2}, {{{150000, 80500}}}}},
       {both}},
      {"another side from a pad of X1 on",
       {{"N", {kU1, 1}, {kX1, 1}}, {"N", {kX1, 1}, {kU2, 1}, {}, 2}},
       {{"N", {kU1, 1}, {kU2, 1}, {{padAt({kX1, 1}), 2, 1}}}}},
  };
  for (const auto& [what, board, file] : cases) {
    SCOPED_TRACE(what);
    open(board);
    const StoredBoard before;
    const auto pins = pinsInNets();
    merge(file);
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

/// Back in A, U1.2 has a track of that net beside it, at the given distance.
TEST_F(PartOfABoard, TakesUpNoTrackThatIsAsNearToAPinAsEver) {
  const Track both{"A", {kU1, 1}, {kU2, 1}, {{{150000, 80000}}}};
  const Track former{"F", {kU1, 2}, {kX1, 1}, {}, 2}, rest{"F", {kX1, 1}, {kX1, 2}};
  const struct {
    const char *what, *net;
    int gap;
    bool stays;
  } cases[] = {{"of others", "N", 30, true},
               {"of others, over the pin", "N", -30, false},
               {"of the net that it leaves", "F", 30, false}};
  for (const auto& [what, net, gap, stays] : cases) {
    SCOPED_TRACE(what);
    const Point pin = padAt({kU1, 2});
    const int above = pin.y + 600 + 240 + gap;
    const TrackPiece beside{{150000, above}, {pin.x, above}, 1};
    open({both,
          former,
          rest,
          {net,
           {kX1, 2},
           {kX2, 2},
           {{beside.a}, {beside.b}, {{pin.x, 160000}}, {{250000, 160000}}}}});
    for (int time = 1; time <= 2; ++time) {
      merge({both, {"A", {kU1, 1}, {kU1, 2}}});
      EXPECT_TRUE(pinsInNets().contains("U1.2 A"));
      EXPECT_EQ(holdsAll(copperOf(NetFind(net)), {{beside}, {}}), stays);
    }
  }
}

/// On the board a link to U1.2 joins it to N, in the file one to U2.1. There U1.2 has left N.
TEST_F(PartOfABoard, LeavesNoFreeViaWithoutNet) {
  const Track n{"N", {kU2, 1}, {kX1, 1}}, b{"B", {kU2, 2}, {kX2, 2}};
  open({n, b, {"N", {kU1, 2}, {kVia, 1}, {}, 0}});
  for (int time = 1; time <= 2; ++time) {
    merge({{"N", {kU2, 1}, {kVia, 1}, {}, 0}, {"B", {kU2, 2}, {kU1, 2}}});
    EXPECT_TRUE(pinsInNets().contains("U1.2 B"));
    EXPECT_EQ(netOfPad(kVia, 1), NetFind("N"));
  }
}

/// U1.2 has an area of copper, and goes from F into B. The rest of F's track would lie on it.
TEST_F(PartOfABoard, LeavesNoTrackOnCopperThatAPinTakesAlong) {
  const auto drawArea = [] {
    const int id = ObsCreate();
    const ScratchObs area;
    DbDefault(kKindObstacle, area.get(), id);
    area->kind = kObsSolidCopper, area->layer = 1, area->owner = -kU1, area->net = -2;
    for (const Point at : {Point{0, 25000}, {20000, 25000}, {20000, 35000}, {0, 35000}, {0, 25000}})
      moveTo(area->corner[area->cornerCount++] = {}, at);
    ObsPut(id, area.get());
  };
  const Track a{"A", {kU1, 1}, {kU2, 1}, {{{150000, 80000}}}};
  write("part.ZIB", {kU1, kU2, kVia}, {a, {"B", {kU1, 2}, {kU2, 2}, {{{150000, 180000}}}}});
  ASSERT_EQ(DbLoadExtended("part.ZIB", 0), 1);
  drawArea();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  open({a, {"F", {kU1, 2}, {kX1, 2}, {{{115000, 130000}}}}, {"B", {kU2, 2}, {kX2, 2}}});
  drawArea();
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_TRUE(pinsInNets().contains("U1.2 B"));
  EXPECT_TRUE(copperOf(NetFind("F")).tracks.empty());
}

/// U1.1 and U2.1 go into a net of their own.
TEST_F(PartOfABoard, TakesNoPinsOfOthersAlongIntoANewNet) {
  open({{"VCC", {kU1, 1}, {kU2, 1}}, {"VCC", {kU2, 1}, {kX1, 1}}, {"VCC", {kX1, 1}, {kX2, 1}}});
  merge({{"RAW", {kU1, 1}, {kU2, 1}}});
  EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U1.1 RAW", "U2.1 RAW", "X4.1 VCC", "X5.1 VCC"}));
}

/// The file is no copy. Its U1 and U2 have fewer pins, so they come beside those of the board.
TEST_F(PartOfABoard, RenamesNoNetsAfterPartsThatItDoesNotUpdate) {
  open({{"VCC", {kU1, 1}, {kU2, 1}}});
  const int board = GetActiveDatabase();
  {
    Board other;
    definePadstack(1, 600);
    other.component("U2", kPlaces[kU2]).pad({0, 0});
    other.component("U1", kPlaces[kU1]).pad({0, 0});
    addRoute({1, 1}, {2, 1}, {{kPlaces[kU2], 0}, {kPlaces[kU1], 0}}, "SIGNAL");
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  }
  SetActiveDatabase(board);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(),
            (std::set<std::string>{"U1.1 VCC", "U2.1 VCC", "U1000.1 SIGNAL", "U2000.1 SIGNAL"}));
}

/// U1 got another number of pins in the copy, and is still U1. There its pin 1 is in a new net, and
/// the net that it had may have been renamed.
TEST_F(PartOfABoard, RenamesNoNetsAfterAPartThatGotOtherPins) {
  for (const std::string name : {"VCC", "VDD"}) {
    SCOPED_TRACE(name);
    open({{"VCC", {kU1, 1}, {kU2, 1}}});
    const int board = GetActiveDatabase();
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    openForWork("part.ZIB");
    deleteRecords(kKindConnection, {1});
    DbNet net = *NetGetPtr(1);
    net.name = NameCreate(name.c_str());
    NetPut(1, &net);
    DbComp part = *CompGetPtr(kU1);
    part.footprint = int16_t(FrViaPadstackFootprint(1));  // one pad
    CompPut(kU1, &part);
    addRoute({kU1, 1}, {kX1, 1}, {{kPlaces[kU1], 0}, {kPlaces[kX1], 0}}, "SIGNAL");
    addRoute({kU2, 1}, {kX2, 1}, {{kPlaces[kU2], 0}, {kPlaces[kX2], 0}}, name.c_str());
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    SetActiveDatabase(board);
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
      EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U2.1 " + name, "X5.1 " + name, "U1.1 SIGNAL",
                                                     "X4.1 SIGNAL"}));
    }
  }
}

/// Both sides have made an X9 with as many pins, and the file lacks X9000, which is no copy of it.
TEST_F(PartOfABoard, ReplacesNoPartThatOnlyIsCalledLikeACopy) {
  const auto make = [](const char* name, int y) {
    DbComp part = *CompGetPtr(kU2);
    part.name = NameCreate(name), part.uid = 0, part.y = y, part.flags |= kCompCopied;
    CompPut(CompCreate(), &part);
  };
  open({{"N", {kU1, 1}, {kU2, 1}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  make("X9", 300000);
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  make("X9", 400000), make("X9000", 500000);
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(header().componentCount, 8);
    EXPECT_EQ(CompGetPtr(CompFind("X9000"))->y, 500000);
  }
}

/// X1 was deleted on the board. Its pad had joined tracks of two layers, and a via does so now.
TEST_F(PartOfABoard, TakesTheViasOutThatStoodForItsPads) {
  const PadOf pad{kX1, 1};
  open({{"A", {kU1, 1}, pad, {}, 1}, {"A", pad, {kX2, 1}, {}, 2}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  deleteRecords(kKindConnection, {1, 2}), deleteRecords(kKindComponent, {kX1});
  const PadOf last{kX1, 1};  // X2 has taken its place in the table
  addRoute({kU1, 1}, last, {{padAt({kU1, 1})}, {padAt(pad), 2, 1}, {padAt({kX2, 1}), 0}}, "A");
  SetActiveDatabase(board);
  ASSERT_EQ(copperOf(NetFind("A")).vias.size(), 1U);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_TRUE(copperOf(NetFind("A")).vias.empty());
  EXPECT_EQ(groupsByTouch(NetFind("A")).count, 1);
}

/// Opening a board drops corners on a straight way, which is no change of anybody's. The copy has
/// moved one far, or by a step of a fine grid.
TEST_F(PartOfABoard, BringsItsTracksAlsoWhenTheBoardWasOpenedSince) {
  for (const int step : {20000, lengthOfInches(0.0015)}) {
    open({{"A", {kU1, 1}, {kU2, 1}, {{{150000, 100000}, 2}}, 2}});
    openForWork("board.ZIB");
    ConnGetPtr(1)->corner[1].y -= step;
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
    repairOpenedBoard();
    ASSERT_EQ(ConnGetPtr(1)->cornerCount, 2);
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(ConnGetPtr(1)->cornerCount, 3);
  }
}

/// Even all nets of the file, and more than it has parts.
TEST_F(PartOfABoard, RenamesANetAsAWhole) {
  open({{"VCC", {kU1, 1}, {kU2, 1}},
        {"N", {kU1, 2}, {kU2, 2}},
        {"VCC", {kU2, 1}, {kX1, 1}},
        {"O", {kX1, 2}, {kX2, 2}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindConnection, {3, 4}), deleteRecords(kKindComponent, {kX1, kX2});
  renameNets({{"VCC", "VDD"}, {"N", "M"}, {"O", "P"}});
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U1.1 VDD", "U2.1 VDD", "X4.1 VDD", "U1.2 M",
                                                 "U2.2 M", "X4.2 P", "X5.2 P"}));
}

/// X5 was deleted in the copy, and one made by hand got its name and its net.
TEST_F(PartOfABoard, ReplacesNoPartByOneOfItsNameAndNet) {
  open({{"N", {kU1, 1}, {kX1, 1}}, {"N", {kX1, 1}, {kX2, 1}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindConnection, {2});
  DbComp part = *CompGetPtr(kX2);
  deleteRecords(kKindComponent, {kX2});
  part.uid = 0, part.y -= 50000, part.flags |= kCompCopied;
  const int made = CompCreate();
  CompPut(made, &part);
  addRoute({kX1, 1}, {int16_t(made), 1}, {{kPlaces[kX1], 0}, {{part.x, part.y}, 0}}, "N");
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(header().componentCount, 6);
    EXPECT_EQ(CompGetPtr(CompFind("X5"))->y, kPlaces[kX2].y);
  }
}

/// The board and the copy have each got C1 from the schematic. There it has got another net since.
TEST_F(PartOfABoard, KnowsAPartThatBothGotFromTheSchematic) {
  const auto makePart = [] {
    const int id = CompCreate();
    DbComp part = *CompGetPtr(kU2);
    part.name = NameCreate("C1"), part.uid = 0, part.y -= 50000;
    CompPut(id, &part);
    addRoute({kX1, 1}, {id, 1}, {{kPlaces[kX1], 0}, {{part.x, part.y}, 0}}, "A");
    return id;
  };
  open({{"A", {kU1, 1}, {kX1, 1}}, {"B", {kU2, 1}, {kX1, 2}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  makePart();
  openForWork("part.ZIB");
  addRoute({kX1, 2}, {makePart(), 2}, {{padAt({kX1, 2}), 0}, {{0, 0}, 0}}, "B");
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(header().componentCount, 6);
    EXPECT_TRUE(pinsInNets().contains("C1.1 A") && pinsInNets().contains("C1.2 B"));
  }
}

/// U1 and X1 are in the same nets. X1 was deleted in the copy, and U1 on the board, where X1 got
/// its name, and the schematic knows. So which of them U1 is in the copy would be a guess.
TEST_F(PartOfABoard, ReplacesNoTwin) {
  open({{"A", {kU2, 1}, {kU1, 1}},
        {"B", {kU2, 2}, {kU1, 2}},
        {"A", {kU2, 1}, {kX1, 1}},
        {"B", {kU2, 2}, {kX1, 2}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindConnection, {3, 4}), deleteRecords(kKindComponent, {kX1});
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  deleteRecords(kKindConnection, {1, 2});
  rename(kU1, "U9"), rename(kX1, "U1");
  tellTheSchematic();
  deleteRecords(kKindComponent, {kU1});
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(header().componentCount, 4);
    EXPECT_EQ(CompGetPtr(CompFind("U1"))->x, kPlaces[kX1].x);
  }
}

/// Whether it is older than the file or newer: X1 has the other half.
TEST_F(PartOfABoard, KeepsBothHalvesOfASwapOrNone) {
  const Tracks before{{"A", {kU2, 1}, {kU1, 2}}, {"B", {kU2, 2}, {kX1, 2}}},
      after{{"A", {kU2, 1}, {kX1, 2}}, {"B", {kU2, 2}, {kU1, 2}}};
  for (const bool isOnBoard : {false, true})
    for (const bool isInFile : {false, true}) {
      SCOPED_TRACE(std::to_string(isOnBoard) + std::to_string(isInFile));
      open(isOnBoard ? after : before, isOnBoard);
      const StoredBoard copper;
      const auto pins = pinsInNets();
      merge({isInFile ? after[1] : before[0]}, isInFile);
      EXPECT_EQ(pinsInNets(), pins);
      EXPECT_EQ(StoredBoard().changesSince(copper), "");
      const auto halves = attributesOf(kAttrFormerName, kKindComponent, 0);
      ASSERT_EQ(halves.size(), isOnBoard ? 2u : 0u);
      for (const DbAttr& half : halves)
        EXPECT_EQ(half.word, CompGetPtr(half.majorId == kU1 ? kX1 : kU1)->uid);
    }
}

/// U1 and U2 have changed names on one side, which has told the schematic. On the other side, its
/// netlist has given the nets of the one to the other. The file may lack U2.
TEST_F(PartOfABoard, KeepsPartsWhereTheSchematicWasToldTheirNames) {
  const Tracks before{{"A", {kU1, 1}, {kX1, 1}}, {"B", {kU2, 1}, {kX1, 2}}},
      after{{"A", {kU2, 1}, {kX1, 1}}, {"B", {kU1, 1}, {kX1, 2}}};
  const auto save = [&](const char* path, bool isTold) {
    write(path, {kU1, kU2, kVia, kX1, kX2}, isTold ? before : after);
    openForWork(path);
    if (isTold) {
      rename(kU1, "U"), rename(kU2, "U1"), rename(kU1, "U2");
      tellTheSchematic();
    }
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  for (const bool isToldOnBoard : {true, false})
    for (const bool isWhole : {true, false}) {
      SCOPED_TRACE(std::to_string(isToldOnBoard) + std::to_string(isWhole));
      save("board.ZIB", isToldOnBoard), save("copy.ZIB", !isToldOnBoard);
      if (!isWhole) {
        const int part = CompFind("U2");
        deleteRecords(kKindConnection, {ConnCompFirst(part)});
        deleteRecords(kKindComponent, {part});
        ASSERT_EQ(DbSave("copy.ZIB", 0), 1);
      }
      openForWork("board.ZIB");
      const StoredBoard board;
      for (int time = 1; time <= 2; ++time) {
        ASSERT_EQ(DbLoadExtended("copy.ZIB", 4), 1);
        EXPECT_EQ(header().componentCount, 5);
        EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U2.1 A", "X4.1 A", "U1.1 B", "X4.2 B"}));
        EXPECT_EQ(StoredBoard().changesSince(board), "");
      }
    }
}

/// One side has told it, and the other one is older, or a netlist has brought it there, too. The
/// file may lack X1.
TEST_F(PartOfABoard, KeepsASwapThatTheSchematicKnows) {
  enum Side { kOlder, kFromNetlist, kTold };
  const Tracks before{{"A", {kU2, 1}, {kU1, 2}}, {"B", {kU2, 2}, {kX1, 2}}},
      after{{"A", {kU2, 1}, {kX1, 2}}, {"B", {kU2, 2}, {kU1, 2}}};
  const auto save = [&](const char* path, Side side, bool isWhole) {
    const Tracks& all = side == kOlder ? before : after;
    if (isWhole)
      write(path, {kU1, kU2, kVia, kX1, kX2}, all, side == kTold);
    else
      write(path, {kU1, kU2, kVia}, {all[side != kOlder]}, side == kTold);
    openForWork(path);
    if (side == kTold) tellTheSchematic();
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  for (const Side onBoard : {kOlder, kFromNetlist, kTold})
    for (const Side inFile : {kOlder, kFromNetlist, kTold})
      for (const bool isWhole : {true, false}) {
        if (onBoard != kTold && inFile != kTold) continue;
        SCOPED_TRACE(std::to_string(onBoard) + std::to_string(inFile) + std::to_string(isWhole));
        save("board.ZIB", onBoard, true);
        save("part.ZIB", inFile, isWhole);
        openForWork("board.ZIB");
        const bool isSwapped = onBoard != kOlder || isWhole;
        for (int time = 1; time <= 2; ++time) {
          ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
          EXPECT_EQ(pinsInNets(),
                    isSwapped ? (std::set<std::string>{"U1.2 B", "U2.1 A", "U2.2 B", "X4.2 A"})
                              : (std::set<std::string>{"U1.2 A", "U2.1 A", "U2.2 B", "X4.2 B"}));
          EXPECT_TRUE(attributesOf(kAttrFormerName, kKindComponent, 0).empty());
        }
      }
}

/// X1 was deleted in the file after the swap, and U1 or X1 on the board.
TEST_F(PartOfABoard, BringsNoHalfOfASwapWhereAPartHasGone) {
  for (const Part gone : {kU1, kX1}) {
    SCOPED_TRACE(gone);
    open({{"A", {kU2, 1}, {kU1, 2}},
          {"A", {kU2, 1}, {kX2, 1}},
          {"B", {kU2, 2}, {kX1, 2}},
          {"B", {kU2, 2}, {kX2, 2}}});
    deleteRecords(kKindConnection, {gone == kU1 ? 1 : 3});
    deleteRecords(kKindComponent, {gone});
    const auto pins = pinsInNets();
    for (int time = 1; time <= 2; ++time) {
      merge({{"B", {kU2, 2}, {kU1, 2}}}, true);
      EXPECT_EQ(pinsInNets(), pins);
      EXPECT_NE(CompFind("U1"), 0);
      EXPECT_TRUE(attributesOf(kAttrFormerName, kKindComponent, 0).empty());
    }
  }
}

/// Of a renamed part and of two pins that were swapped, though the file still has both to tell.
TEST_F(PartOfABoard, TellsTheSchematicOnce) {
  const Tracks before{{"A", {kU2, 1}, {kU1, 2}}, {"B", {kU2, 2}, {kX1, 2}}},
      after{{"A", {kU2, 1}, {kX1, 2}}, {"B", {kU2, 2}, {kU1, 2}}};
  for (const bool isSwap : {false, true}) {
    SCOPED_TRACE(isSwap);
    open(before);
    write("part.ZIB", {kU1, kU2, kVia, kX1, kX2}, isSwap ? after : before, isSwap);
    openForWork("part.ZIB");
    if (!isSwap) rename(kU1, "U9");
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    const auto pins = pinsInNets();
    openForWork("board.ZIB");
    for (const size_t toTell : {2, 2, 0, 0}) {
      if (toTell == 0) tellTheSchematic();
      ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
      EXPECT_EQ(pinsInNets(), pins);
      const auto names = attributesOf(kAttrFormerName, kKindComponent, 0);
      EXPECT_EQ(names.size(), isSwap ? toTell : toTell / 2);
      for (const DbAttr& name : names)
        EXPECT_EQ(name.word, CompGetPtr(isSwap && name.majorId == kU1 ? kX1 : kU1)->uid);
    }
  }
}

/// U1.2 has come into A by a swap with X4.2, and U2.1 from C, which the file gives it back.
TEST_F(PartOfABoard, RenamesNoNetInWhichASwappedPinStays) {
  open({{"A", {kU1, 1}, {kU1, 2}}, {"A", {kU1, 2}, {kU2, 1}}, {"B", {kX1, 2}, {kX2, 1}}}, true);
  auto pins = pinsInNets();
  pins.erase("U2.1 A"), pins.insert({"U2.1 C", "U2.2 C"});
  merge({{"C", {kU2, 1}, {kU2, 2}}});
  EXPECT_EQ(pinsInNets(), pins);
}

/// The other half was renamed on the board since, as by renumbering.
TEST_F(PartOfABoard, KnowsTheOtherHalfOfASwapUnderAnotherName) {
  open({{"A", {kU2, 1}, {kU1, 2}}, {"B", {kU2, 2}, {kX1, 2}}});
  rename(kX1, "X9");
  const auto pins = pinsInNets();
  merge({{"B", {kU2, 2}, {kU1, 2}}}, true);
  EXPECT_EQ(pinsInNets(), pins);
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0))
    EXPECT_EQ(former.minorId, 0) << "half a swap";
}

/// In the file U2.2 was given to B, where only U1.2 is left. That has come there by a swap.
TEST_F(PartOfABoard, BringsAPinIntoANetWhereASwapDoesNotStay) {
  open({{"A", {kX2, 1}, {kU1, 2}}, {"B", {kX1, 2}, {kX2, 2}}});
  auto pins = pinsInNets();
  pins.insert("U2.2 B");
  for (int time = 1; time <= 2; ++time) {
    merge({{"B", {kU2, 2}, {kU1, 2}}}, true);
    EXPECT_EQ(pinsInNets(), pins);
  }
}

/// There U1.2 joins U2.2 to the rest of A. It has come into B by a swap since.
TEST_F(PartOfABoard, KeepsAPinThatTheFileJoinsByASwappedOne) {
  const Track a{"A", {kU1, 1}, {kU2, 1}};
  open({a, {"A", {kU2, 1}, {kU2, 2}}, {"A", {kU2, 2}, {kX1, 2}}, {"B", {kU1, 2}, {kX1, 1}}}, true);
  const auto pins = pinsInNets();
  merge({a, {"A", {kU1, 1}, {kU1, 2}}, {"A", {kU1, 2}, {kU2, 2}}});
  EXPECT_EQ(pinsInNets(), pins);
}

/// Pin 2 of U1 and of U2 have changed places. The file has both, but lacks all else of B.
TEST_F(PartOfABoard, KeepsASwapWhoseNetsTheFileCanNotShow) {
  const Tracks before{{"A", {kU2, 1}, {kU1, 2}}, {"B", {kU2, 2}, {kX1, 2}}},
      after{{"A", {kU2, 1}, {kU2, 2}}, {"B", {kU1, 2}, {kX1, 2}}};
  const auto addHalves = [] {
    addHalfOfSwap(kU1, "U2", CompGetPtr(kU2)->uid), addHalfOfSwap(kU2, "U1", CompGetPtr(kU1)->uid);
  };
  for (const bool isOnBoard : {false, true}) {
    SCOPED_TRACE(isOnBoard);
    open(isOnBoard ? after : before);
    if (isOnBoard) addHalves();
    const int board = GetActiveDatabase();
    const auto pins = pinsInNets();
    write("part.ZIB", {kU1, kU2, kVia}, {isOnBoard ? before[0] : after[0]});
    openForWork("part.ZIB");
    if (!isOnBoard) addHalves();
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    SetActiveDatabase(board);
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(attributesOf(kAttrFormerName, kKindComponent, 0).size(), isOnBoard ? 2u : 0u);
  }
}

/// There pin 2 of U1 and of U2 have changed places, and X4 was deleted. On the board X5.2 has got
/// its place in B.
TEST_F(PartOfABoard, KeepsASwapWhoseNetWentOnAtASwappedPin) {
  const auto swapWith = [](Part part, Part other) {
    addHalfOfSwap(part, NameStr(CompGetPtr(other)->name), CompGetPtr(other)->uid);
    addHalfOfSwap(other, NameStr(CompGetPtr(part)->name), CompGetPtr(part)->uid);
  };
  open({{"A", {kU2, 1}, {kU1, 2}}, {"B", {kU2, 2}, {kX2, 2}}, {"C", {kX2, 1}, {kX1, 2}}});
  swapWith(kX1, kX2);
  const int board = GetActiveDatabase();
  const auto pins = pinsInNets();
  write("part.ZIB", {kU1, kU2, kVia, kX1, kX2},
        {{"A", {kU2, 1}, {kU2, 2}}, {"B", {kU1, 2}, {kX1, 2}}, {"C", {kX2, 1}, {kX2, 2}}});
  openForWork("part.ZIB");
  swapWith(kU1, kU2);
  deleteRecords(kKindConnection, {2}), deleteRecords(kKindComponent, {kX1});
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(), pins);
}

/// A whole copy, where pin 2 of U1 and of X4 have changed places. Then U2.1 left X4.2 alone in A.
TEST_F(PartOfABoard, IsAllOfItWhereASwappedPinIsInNoNet) {
  open({{"B", {kU2, 2}, {kX1, 2}}, {"A", {kU2, 1}, {kU1, 2}}});
  const int board = GetActiveDatabase();
  write("part.ZIB", {kU1, kU2, kVia, kX1, kX2},
        {{"B", {kU2, 2}, {kU1, 2}}, {"B", {kU2, 2}, {kU2, 1}}}, true);
  SetActiveDatabase(board);
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U1.2 B", "U2.1 B", "U2.2 B"}));
    EXPECT_EQ(attributesOf(kAttrFormerName, kKindComponent, 0).size(), 2u);
  }
}

/// In the copy U1 was alone, so no net is left there. It is turned about its second pin, onto a
/// track of C.
TEST_F(PartOfABoard, ThatIsOnePartTiesNoNetsWhereItIsTurned) {
  write("part.ZIB", {kU1}, {});
  openForWork("part.ZIB");
  DbComp turned = *CompGetPtr(kU1);
  turned.rotation = 2 * kQuarterTurn, turned.y += 60000;
  CompPut(kU1, &turned);
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  const std::vector<Bend> overU1{
      {{200000, 160000}}, {{100000, 160000}}, {{100000, 170000}}, {{250000, 170000}}};
  open({{"A", {kU1, 1}, {kX1, 1}}, {"B", {kU1, 2}, {kX1, 2}}, {"C", {kU2, 2}, {kX2, 2}, overU1}});
  const auto pins = pinsInNets();
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(), pins);
  const Point pinOfB = padAt({kU1, 2});
  EXPECT_FALSE(holdsAll(copperOf(NetFind("A")), {{{pinOfB, pinOfB, 1}}, {}}));
}

/// U1 comes back under another name, which may be that of a part which the file lacks. Or the board
/// has renamed it since. It may have been made on the board: then no schematic has its first name.
TEST_F(PartOfABoard, KnowsAPartThatWasRenamed) {
  const Tracks tracks{{"A", {kU1, 1}, {kU2, 1}}, {"B", {kU1, 2}, {kX1, 2}}};
  const struct {
    const char *onBoard, *inFile, *after;
  } cases[] = {{"", "U9", "U9"}, {"", "X4", "U1"}, {"U9", "U8", "U8"}, {"U9", "X4", "U9"}};
  const auto check = [&](const char* onBoard, const char* inFile, const char* after, int made) {
    SCOPED_TRACE(std::string(onBoard) + ">" + inFile + (made ? ", made on the board" : ""));
    open(tracks);
    DbComp part = *CompGetPtr(kU1);
    part.flags |= made;
    CompPut(kU1, &part);
    if (*onBoard) rename(kU1, onBoard);
    const int board = GetActiveDatabase();
    write("part.ZIB", {kU1, kU2, kVia}, {tracks[0]});
    openForWork("part.ZIB");
    const int32_t uid = part.uid;
    part = *CompGetPtr(kU1);
    part.uid = uid, part.flags |= made;
    CompPut(kU1, &part);
    if (*inFile) rename(kU1, inFile);
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    SetActiveDatabase(board);
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
      const std::string name = after;
      EXPECT_EQ(pinsInNets(),
                (std::set<std::string>{name + ".1 A", "U2.1 A", name + ".2 B", "X4.2 B"}));
      EXPECT_EQ(header().componentCount, 5);
      DbAttr former;
      EXPECT_EQ(AttrGet(kAttrFormerName, kKindComponent, kU1, 0, &former), name != "U1" && !made);
    }
  };
  for (const auto& [onBoard, inFile, after] : cases)
    for (const int made : {0, int{kCompCopied}}) check(onBoard, inFile, after, made);
  for (const int made : {0, int{kCompCopied}}) check("U9", "", "U9", made);
}

/// In the file U1 got the name that X4 has on the board, and a new part got the name U1. So both
/// names are taken.
TEST_F(PartOfABoard, KnowsARenamedPartWhoseNameANewOneHas) {
  const Tracks tracks{{"A", {kU1, 1}, {kU2, 1}}, {"B", {kU1, 2}, {kX1, 2}}};
  open(tracks);
  const int32_t uid = CompGetPtr(kU1)->uid;
  const int board = GetActiveDatabase();
  write("part.ZIB", {kU1, kU2, kVia}, {tracks[0]});
  openForWork("part.ZIB");
  DbComp part = *CompGetPtr(kU1);
  part.uid = uid;
  CompPut(kU1, &part);
  rename(kU1, "X4");
  part.uid = 0, part.y -= 50000, part.flags |= kCompCopied;
  CompPut(CompCreate(), &part);
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U1.1 A", "U2.1 A", "U1.2 B", "X4.2 B"}));
    EXPECT_EQ(header().componentCount, 6);
    ASSERT_NE(CompFind("U1000"), 0);
    EXPECT_EQ(CompGetPtr(CompFind("U1000"))->y, part.y);
  }
}

/// On the board VCC became V5, and X1 and X2 got a new net of the old name. Or that was done in the
/// copy, which lacks them.
TEST_F(PartOfABoard, KnowsANetWhoseNameANewOneHas) {
  const auto renameAndAdd = [](Part a, Part b) {
    renameNets({{"VCC", "V5"}});
    addRoute({a, 2}, {b, 2}, {{padAt({a, 2}), 0}, {padAt({b, 2}), 0}}, "VCC");
  };
  for (const bool isOnBoard : {true, false}) {
    SCOPED_TRACE(isOnBoard);
    open({{"VCC", {kU1, 1}, {kU2, 1}}, {"VCC", {kU2, 1}, {kX1, 1}}});
    const int board = GetActiveDatabase();
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    if (isOnBoard) renameAndAdd(kX1, kX2);
    openForWork("part.ZIB");
    deleteRecords(kKindConnection, {2}), deleteRecords(kKindComponent, {kX1, kX2});
    if (!isOnBoard) renameAndAdd(kU1, kU2);
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    SetActiveDatabase(board);
    std::set<std::string> pins{"U1.1 V5", "U2.1 V5", "X4.1 V5"};
    for (const char* const pin :
         {isOnBoard ? "X4.2 VCC" : "U1.2 VCC", isOnBoard ? "X5.2 VCC" : "U2.2 VCC"})
      pins.insert(pin);
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
      EXPECT_EQ(pinsInNets(), pins);
    }
  }
}

TEST_F(PartOfABoard, KnowsNetsWhoseNamesWerePassedOn) {
  open({{"A", {kU1, 1}, {kU2, 1}}, {"B", {kU1, 2}, {kU2, 2}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindComponent, {kX2});
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  renameNets({{"A", "B"}, {"B", "C"}});
  addRoute({kX2, 1}, {kX2, 2}, {{padAt({kX2, 1}), 0}, {padAt({kX2, 2}), 0}}, "A");
  const auto pins = pinsInNets();
  ASSERT_EQ(pins.size(), 6u);
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(), pins);
  }
}

/// The board calls A now B, and has a new A. The copy has a new B.
TEST_F(PartOfABoard, TiesNoNetsWhoseNamesAreTakenOnBothSides) {
  open({{"A", {kU1, 1}, {kU2, 1}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindComponent, {kX1, kX2});
  join("B", {kU1, 2}, {kU2, 2});
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  renameNets({{"A", "B"}});
  join("A", {kX1, 2}, {kX2, 2});
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U1.1 B", "U2.1 B", "U1.2 B000", "U2.2 B000",
                                                   "X4.2 A", "X5.2 A"}));
  }
}

/// C1 and its net are new in the copy. The board has renamed the net since, and joined X1 to it,
/// which the copy lacks.
TEST_F(PartOfABoard, KnowsANetThatItBroughtWithAPart) {
  open({{"A", {kU1, 1}, {kU2, 1}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindComponent, {kX1, kX2});
  DbComp part = *CompGetPtr(kU1);
  part.name = NameCreate("C1"), part.uid = 0, part.y = 50000, part.flags |= kCompCopied;
  const int c1 = CompCreate();
  CompPut(c1, &part);
  addRoute({kU1, 2}, {c1, 1}, {{padAt({kU1, 2}), 0}, {{part.x, part.y}, 0}}, "N");
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  renameNets({{"N", "M"}});
  join("M", {kU1, 2}, {kX1, 2});
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(),
            (std::set<std::string>{"U1.1 A", "U2.1 A", "U1.2 M", "C1.1 M", "X4.2 M"}));
}

/// In the copy U1 became U7, and a new part got its name. On the board U1 and U2 have changed
/// theirs.
TEST_F(PartOfABoard, LeavesEachPartTheNameOfTheSideThatChangedIt) {
  open({{"A", {kU1, 1}, {kX1, 1}}, {"B", {kU2, 1}, {kX1, 2}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  rename(kU1, "U7");
  DbComp part = *CompGetPtr(kU2);
  part.name = NameCreate("U1"), part.uid = 0, part.y -= 50000, part.flags |= kCompCopied;
  CompPut(CompCreate(), &part);
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  rename(kU1, "U9"), rename(kU2, "U1"), rename(kU1, "U2");
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U7.1 A", "X4.1 A", "U1.1 B", "X4.2 B"}));
    EXPECT_NE(CompFind("U1000"), 0);
    EXPECT_EQ(attributesOf(kAttrFormerName, kKindComponent, 0).size(), 2u);
  }
}

/// In the file U2 got the name of X4, which the file lacks, and U1 that of U2.
TEST_F(PartOfABoard, KeepsTheNamesOfAllWhenOneIsTaken) {
  open({{"A", {kU1, 1}, {kX1, 1}}, {"B", {kU2, 1}, {kX1, 2}}});
  const int board = GetActiveDatabase();
  const auto pins = pinsInNets();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  deleteRecords(kKindConnection, {1, 2}), deleteRecords(kKindComponent, {kX1, kX2});
  rename(kU2, "X4"), rename(kU1, "U2");
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(), pins);
  EXPECT_EQ(header().componentCount, 5);
}

/// The file lacks X4, and a new part or U1 got its name there. Or U1 was deleted on the board,
/// where X4 or a new part got its name, and the file still has U1. What came is known again, also
/// when it gets a better name.
TEST_F(PartOfABoard, ReplacesNoOtherPartOfThatName) {
  enum Taker { kNewInFile, kRenamedInFile, kRenamed, kNewOnBoard, kNewForMade };
  const auto makePart = [](const char* name) {
    DbComp part = *CompGetPtr(kU2);
    part.name = NameCreate(name), part.uid = 0, part.y -= 50000, part.flags |= kCompCopied;
    CompPut(CompCreate(), &part);
  };
  for (const Taker taker : {kNewInFile, kRenamedInFile, kRenamed, kNewOnBoard, kNewForMade}) {
    SCOPED_TRACE(taker);
    open({{"N", {kX1, 1}, {kX2, 1}}});
    DbComp first = *CompGetPtr(kU1);
    if (taker == kNewForMade) first.flags |= kCompCopied;
    CompPut(kU1, &first);
    const int board = GetActiveDatabase();
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    openForWork("part.ZIB");
    deleteRecords(kKindConnection, {1}), deleteRecords(kKindComponent, {kX1, kX2});
    if (taker == kNewInFile) makePart("X4");
    if (taker == kRenamedInFile) rename(kU1, "X4");
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    SetActiveDatabase(board);
    if (taker == kRenamed) rename(kX1, "U1");
    if (taker >= kNewOnBoard) makePart("U1");
    if (taker != kNewInFile) deleteRecords(kKindComponent, {kU1});
    const std::string name = taker <= kRenamedInFile ? "X4" : "U1";
    const int32_t uid = CompGetPtr(CompFind(name.c_str()))->uid;
    const auto pins = pinsInNets();
    const int parts = header().componentCount;
    for (const char* const nameOfCopy : {"000", "000", "0001"}) {
      if (CompFind((name + nameOfCopy).c_str()) == 0 && header().componentCount > parts)
        rename(Part(CompFind((name + "000").c_str())), (name + nameOfCopy).c_str());
      ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
      EXPECT_EQ(pinsInNets(), pins);
      EXPECT_EQ(header().componentCount, parts + 1);
      const int copy = CompFind((name + nameOfCopy).c_str());
      ASSERT_NE(copy, 0);
      EXPECT_EQ(CompGetPtr(CompFind(name.c_str()))->uid, uid);
      DbAttr former;  // the schematic still has it as U1
      const bool isRenamed = AttrGet(kAttrFormerName, kKindComponent, copy, 0, &former);
      const bool isU1 = taker != kNewInFile && taker != kNewForMade;
      EXPECT_STREQ(isRenamed ? NameStr(former.name) : "", isU1 ? "U1" : "");
    }
  }
}

/// Somebody makes an R1 in the file, and somebody else on the board. They are one if a netlist has
/// brought both.
TEST_F(PartOfABoard, KeepsTwoNewPartsOfOneName) {
  const auto make = [](int made, Point at, const std::string& net) {
    DbComp part = *CompGetPtr(kU2);
    part.name = NameCreate("R1"), part.uid = 0, part.x = at.x, part.y = at.y, part.flags |= made;
    const int id = CompCreate();
    CompPut(id, &part);
    if (net.empty()) return;
    addRoute({id, 1}, {kU1, 1}, {{at, 0}, {padAt({kU1, 1})}}, net.c_str());
  };
  const Point inFile{300000, 100000}, onBoard{350000, 100000};
  const struct {
    const char* what;
    int madeInFile, madeOnBoard;
    std::string netInFile, netOnBoard;
    bool isSame;
  } cases[] = {{"in two nets", kCompCopied, kCompCopied, "A", "B", false},
               {"in one net", kCompCopied, kCompCopied, "A", "A", false},
               {"the file's in none", kCompCopied, kCompCopied, "", "A", false},
               {"the board's from a netlist", kCompCopied, 0, "A", "A", false},
               {"both from a netlist", 0, 0, "A", "A", true}};
  for (const auto& [what, madeInFile, madeOnBoard, netInFile, netOnBoard, isSame] : cases) {
    SCOPED_TRACE(what);
    open({{"A", {kX1, 1}, {kX2, 1}}, {"B", {kX1, 2}, {kX2, 2}}});
    const int board = GetActiveDatabase();
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    openForWork("part.ZIB");
    make(madeInFile, inFile, netInFile);
    ASSERT_EQ(DbSave("part.ZIB", 0), 1);
    SetActiveDatabase(board);
    make(madeOnBoard, onBoard, netOnBoard);
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
      EXPECT_EQ(CompFind("R1000") == 0, isSame);
      EXPECT_EQ(header().componentCount, isSame ? 6 : 7);
      EXPECT_EQ(CompGetPtr(CompFind("R1"))->x, (isSame ? inFile : onBoard).x);
      const auto pins = pinsInNets();
      EXPECT_TRUE(pins.contains("R1.1 " + netOnBoard));
      EXPECT_EQ(pins.contains("R1000.1 " + netInFile), !isSame && !netInFile.empty());
    }
  }
}

/// U1 was deleted on the board. C1 and C2 are new, and lie on each other as on two sides.
TEST_F(PartOfABoard, BringsWhatTheBoardLacksOnce) {
  open({{"N", {kX1, 1}, {kX2, 1}}});
  DbComp part = *CompGetPtr(kU1);
  part.flags |= kCompCopied;
  CompPut(kU1, &part);
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  for (const char* const name : {"C1", "C2"}) {
    part.name = part.value = NameCreate(name), part.uid = 0, part.y = 50000;
    CompPut(CompCreate(), &part);
  }
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  deleteRecords(kKindComponent, {kU1});
  for (int time = 1; time <= 2; ++time) {
    ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
    EXPECT_EQ(header().componentCount, 7);
    for (const char* const name : {"U1", "C1", "C2"}) ASSERT_NE(CompFind(name), 0);
    for (const char* const name : {"C1", "C2"})
      EXPECT_STREQ(NameStr(CompGetPtr(CompFind(name))->value), name);
  }
}

/// C1 is new in the file. When the board is renumbered, it gets a name that another part has there.
TEST_F(PartOfABoard, KnowsWhatItBroughtAfterRenumbering) {
  open({{"N", {kX1, 1}, {kX2, 1}}});
  const int board = GetActiveDatabase();
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  openForWork("part.ZIB");
  DbComp part = *CompGetPtr(kU1);
  part.name = NameCreate("C1"), part.uid = 0, part.y = 50000, part.flags |= kCompCopied;
  CompPut(CompCreate(), &part);
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  SetActiveDatabase(board);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  ASSERT_EQ(header().componentCount, 6);
  rename(Part(CompFind("U1")), "U7"), rename(Part(CompFind("C1")), "U1");
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(header().componentCount, 6);
}

/// In the copy they got another head when X1 was deleted.
TEST_F(PartOfABoard, StaysInTheClusterOfOthers) {
  const auto join = [](std::initializer_list<Part> parts, Part head) {
    for (const Part part : parts) {
      DbComp record = *CompGetPtr(part);
      record.cluster = head;
      CompPut(part, &record);
    }
  };
  const Tracks tracks{{"N", {kU1, 1}, {kU2, 1}}};
  write("part.ZIB", {kU1, kU2}, tracks);
  openForWork("part.ZIB");
  join({kU1, kU2}, kU1);
  ASSERT_EQ(DbSave("part.ZIB", 0), 1);
  open(tracks);
  join({kU1, kU2, kX1}, kX1);
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  for (const Part part : {kU1, kU2, kX1}) EXPECT_EQ(CompGetPtr(part)->cluster, kX1);
}
