/*
 * Merges small boards with DbLoadExtended and checks both the active board and the report in
 * merge.txt. The files to merge are written record by record through OutsideFile, or made with the
 * database calls and saved. Records get their ids in the order in which they are added, so
 * connections in a file name components and nets by position, and the same id may mean something
 * else on the board. Mode 0 opens a file as the board to start from, mode 4 updates parts that the
 * board already has, and mode 5 adds the file's parts as renamed copies. Many tests merge the same
 * file twice, because the second time must add nothing.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "platform/files.h"
#include "support/board.h"
#include "support/copper.h"
#include "support/outside_file.h"
#include "support/stored_board.h"
#include "zibdb/attributes.h"
#include "zibdb/corners.h"
#include "zibdb/geometry.h"
#include "zibdb/lengths.h"
#include "zibdb/properties.h"
#include "zibdb/scratch.h"

namespace {

// Reads the report anew on each call, so a test has to ask for it after the merge in question and
// before the next one.
std::string reportText() {
  std::string text;
  platform::readFile("merge.txt", text);
  return text;
}

/// U5 on a footprint of `pads` pads, at the datum.
void writeDesign(const char* path, int pads, int datumX = 0) {
  OutsideFile file(path);
  dbView header = OutsideFile::header();
  header.datumX = datumX;
  file.add(kKindHeader, &header);
  DbThru padstack = {};
  // The same round pad on every level, so the pins have copper on whichever layer is looked at.
  for (DbThruLev& level : padstack.level) level = {300, 300, 300, 300, 0, kShapeRound, 0, 0};
  file.add(kKindPadstack, &padstack, {"VIA"});
  // The fourth value is the id of the padstack. In the larger footprint both pads lie on the same
  // spot, since the tests that use it depend on the number of pads and not on their places.
  const DbSymPad pad = {0, 0, 0, 1, 0, 0};
  // U5 refers to footprint 1 below, so callers must pass 1 or 2: another number writes no
  // footprint at all.
  if (pads == 1) file.footprint("ONE", {pad});
  if (pads == 2) file.footprint("TWO", {pad, pad});
  file.component("U5", 1, 1000, 2000);
  DbText text;
  DbDefault(kKindText, &text, 1);
  text.x = 1000;
  text.y = 2000;
  text.type = kTextAttribute;
  std::strcpy(text.text, "note");
  file.add(kKindText, &text, {"T1"});
}

// Returns x of the first text with these words, or -1 if there is none. Ids are searched upwards,
// so a text of the board is found before one that was added after it.
int columnOfText(const char* wanted) {
  DbText text;
  for (int i = 1; i <= header().textCount; i++) {
    TextGet(i, &text);
    if (!std::strcmp(text.text, wanted)) return text.x;
  }
  return -1;
}

/// In batch mode nobody is shown the report.
struct BoardMerge : testing::Test {
  // Flags are indexed by letter, so this is Flags[1]. They outlive a test, which is why TearDown
  // sets the flag back.
  void SetUp() override { Flags['b' - 'a'] = 1; }
  void TearDown() override { Flags['b' - 'a'] = 0; }
};

}  // namespace

TEST_F(BoardMerge, TakesATechnologyWithItsUnits) {
  writeDesign("design.ZIB", 2);
  Board board;
  const int line = board.obstacle({{0, 0}, {60'000, 0}});
  // The line is one inch long: 60,000 units of 1/60,000 inch become 254,000 units of 1/254,000
  // inch. Taking the file's unit must therefore scale the drawing back to 60,000 and not just
  // exchange the unit in the header.
  convertToUnit({1.0 / 254'000, 10, true});
  ASSERT_EQ(DbLoad("design.ZIB", 0x13F9), 1);
  EXPECT_TRUE(isSameUnit(unitOf(header()), {1.0 / 60'000, 60, false}));
  EXPECT_EQ(ObsGetPtr(line)->corner[1].x - ObsGetPtr(line)->corner[0].x, 60'000);
}

TEST_F(BoardMerge, ChangesNothingWhenTheFileIsDamaged) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  // Done before the header is copied, so that the number of color rules is part of what the failed
  // merges must leave alone.
  DbColorDefaults();
  const dbView before = header();
  {
    OutsideFile file("bad.ZIB");
    dbView old = OutsideFile::header();
    // An older version than the board's 9, to show that a failed merge does not leave the file's
    // version in the header either.
    old.versionMajor = 7;
    old.versionMinor = 0;
    // The connection names component 9, but the file has no components.
    file.add(kKindHeader, &old).net("NEW").connection(9, 1, 9, 2, 1);
  }
  for (const int mode : {1, 2, 3, 4, 5}) {
    EXPECT_EQ(DbLoadExtended("bad.ZIB", mode), 0);
    EXPECT_EQ(header().colorRuleCount, before.colorRuleCount);
    EXPECT_EQ(header().versionMajor, 9);
    EXPECT_EQ(header().modified, before.modified);
    EXPECT_EQ(header().netCount, before.netCount);
  }
  std::string report;
  ASSERT_TRUE(platform::readFile("merge.txt", report));
  EXPECT_EQ(report.find("Complete"), report.npos) << report;
  // The board must still be fit to be saved after five failed merges.
  EXPECT_EQ(DbSave("board.ZIB", 0), 1);
}

TEST_F(BoardMerge, GivesPartsTheValuesOfTheFile) {
  // The value is held twice, as the VALUE attribute and in the component itself. Both get the same
  // name id, or 0 for an empty value, so that the saved file does not contradict itself.
  const auto saveWithValue = [](const char* value, const char* path) {
    DbAttr field = {};
    AttrGet(kAttrPartField, kKindComponent, CompFind("U1"), SymAttrInt("VALUE"), &field);
    field.minorKind = kDesign;
    field.name = *value ? NameCreate(value) : 0;
    AttrPut(&field);
    DbComp part = *CompGetPtr(CompFind("U1"));
    part.value = field.name;
    CompPut(CompFind("U1"), &part);
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  writeTwoParts("plain.ZIB");
  ASSERT_EQ(DbLoad("plain.ZIB", kLoadAll), 1);
  saveWithValue("5k", "5k.ZIB");
  for (const auto& [value, path] :
       {std::pair{"", "none.ZIB"}, {"10k", "10k.ZIB"}, {"22k", "22k.ZIB"}}) {
    // Each variant starts from 5k.ZIB again, so the files differ in the value and the part stays
    // the same one.
    ASSERT_EQ(DbLoad("5k.ZIB", kLoadAll), 1);
    saveWithValue(value, path);
  }
  ASSERT_EQ(DbLoad("5k.ZIB", kLoadAll), 1);
  // The board starts with 5k. It then has a value replaced by 10k, taken away, and set to 22k
  // where there was none.
  for (const std::string value : {"10k", "", "22k"}) {
    ASSERT_EQ(DbLoadExtended(((value.empty() ? "none" : value) + ".ZIB").c_str(), 4), 1);
    EXPECT_EQ(NameStr(CompGetPtr(CompFind("U1"))->value), value);
    ASSERT_EQ(DbSave("merged.ZIB", 0), 1);
    // Loading the saved file makes another database the active one. The merged board is remembered
    // and made active again, as the next value has to be merged into it.
    const int merged = GetActiveDatabase();
    ASSERT_EQ(DbLoad("merged.ZIB", kLoadAll), 1);
    EXPECT_EQ(NameStr(CompGetPtr(CompFind("U1"))->value), value) << "loaded again";
    SetActiveDatabase(merged);
  }
}

TEST_F(BoardMerge, KeepsTheEditedMark) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbSave("colors.ZIB", 2), 1);
  EXPECT_EQ(header().modified, 0);
  ASSERT_EQ(DbLoadExtended("colors.ZIB", 2), 1);
  // A merge that works counts as an edit, though the board was just saved and its mark was 0.
  EXPECT_EQ(header().modified, 1);
  // A file that cannot be opened must not clear the mark that the merge before has set.
  EXPECT_EQ(DbLoadExtended("missing.ZIB", 2), 0);
  EXPECT_EQ(header().modified, 1);
}

TEST_F(BoardMerge, GivesViasAPadstackThatTheBoardHasForVias) {
  {
    OutsideFile file("five.ZIB");
    // The pads use padstacks 4 and 5 of the file. Number 5 also serves as the via below, so one
    // padstack has to be treated differently as a pad and as a via.
    file.ground(5).footprint("TWO", {{0, 0, 0, 4, 0, 0}, {0, 3000, 0, 5, 0, 0}});
    file.component("X1", 1, 200000, 400000).component("X2", 1, 260000, 400000).net("X");
    DbConn route = {};
    route.fromComp = route.fromPin = route.toPin = route.net = 1;
    route.toComp = 2;
    route.cornerCount = 3;
    route.corner[0] = {200000, 400000, 600, 0, 1, 0, 0, 0};
    // Here the route goes from layer 1 to layer 2 through padstack 5.
    route.corner[1] = {230000, 400000, 600, 5, 2, 0, 0, 0};
    route.corner[2] = {260000, 400000, 0, 0, 0, 0, 0, 0};
    file.add(kKindConnection, &route);
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbLoadExtended("five.ZIB", 4), 1);

  ASSERT_EQ(header().connectionCount, 2);
  std::vector<int> vias;
  for (int i = 1; i <= 2; i++)
    for (int c = 0; c < ConnGetPtr(i)->cornerCount; c++)
      if (ConnGetPtr(i)->corner[c].via) vias.push_back(ConnGetPtr(i)->corner[c].via);
  // There is one via on the whole board, and it now uses the board's padstack 1 instead of the
  // file's number 5.
  EXPECT_EQ(vias, std::vector{1});
  const int pad = CompGetPinPadstack(CompFind("X1"), 1);
  EXPECT_STREQ(NameStr(ThruGetPtr(pad)->name), "VIA3") << "pads keep their own";
}

TEST_F(BoardMerge, UpdatesOrRenamesComponentsAndMovesThemToTheBoardsOrigin) {
  writeDesign("one.ZIB", 1);
  writeDesign("one_lower.ZIB", 1, -500);
  writeDesign("two.ZIB", 2);
  ASSERT_EQ(DbLoad("one.ZIB", kLoadAll), 1);
  // Kept for later: the uid shows that the part is updated and not replaced, and the datum is the
  // origin from which places are counted.
  const int uid = CompGetPtr(1)->uid, datum = header().datumX;

  ASSERT_EQ(DbLoadExtended("one_lower.ZIB", 4), 1);
  EXPECT_EQ(header().componentCount, 1);
  EXPECT_EQ(CompGetPtr(1)->uid, uid);
  // The part stands at 1000 in a file whose origin is at -500, which is 1500 from that origin. It
  // must be as far from the origin of the board.
  EXPECT_EQ(CompGetPtr(1)->x, datum + 1500);
  // The note came with the first file and stays at 1000 from the origin, although the part has
  // moved.
  EXPECT_EQ(columnOfText("note"), datum + 1000) << "the board's own";
  for (const char* const told : {"U5 copied, existing comp updated", "U5 is now where the file"})
    EXPECT_NE(reportText().find(told), std::string::npos) << reportText();

  // This U5 has two pads and the board's has one, so it is another part and comes in beside it as
  // U5000.
  ASSERT_EQ(DbLoadExtended("two.ZIB", 4), 1);
  // A copy is wanted although the board has this very part. U5000 is taken by now, so another
  // three zeros are added.
  ASSERT_EQ(DbLoadExtended("one.ZIB", 5), 1);
  EXPECT_NE(CompFind("U5000"), 0);
  EXPECT_NE(CompFind("U5000000"), 0);
  EXPECT_NE(reportText().find("Component U5 copied and renamed to U5000000"), std::string::npos);
}

// The next netlist would take a copy for the part that it was made from.
TEST_F(BoardMerge, BringsTheNetlistsIdsOfAllPartsButCopies) {
  writeDesign("design.ZIB", 2);
  ASSERT_EQ(DbLoad("design.ZIB", kLoadAll), 1);
  DbAttr id{};
  AttrGet(kAttrIdInNetlist, kKindComponent, 1, 0, &id);
  // The netlist id is in noted.ZIB alone. The board is loaded from design.ZIB, which was written
  // without it, so an id found after the merge has come from the file.
  id.value = 7;
  AttrPut(&id);
  ASSERT_EQ(DbSave("noted.ZIB", 0), 1);
  // Mode 4 updates U5 and must bring its one id, while mode 5 makes a copy, which must have none.
  for (const auto& [mode, ids] : {std::pair{4, 1u}, {5, 0u}}) {
    ASSERT_EQ(DbLoad("design.ZIB", kLoadAll), 1);
    ASSERT_EQ(DbLoadExtended("noted.ZIB", mode), 1);
    EXPECT_EQ(attributesOf(kAttrIdInNetlist, kKindComponent, 0).size(), ids) << mode;
    // The last component is the updated U5 in mode 4 and the added copy in mode 5.
    const DbComp& part = *CompGetPtr(header().componentCount);
    EXPECT_EQ((part.flags & kCompCopied) != 0, ids == 0) << "it counts as one made on the board";
  }
}

TEST_F(BoardMerge, FindsLayersByNameAndFollowsThemInNetsAndDrawing) {
  {
    OutsideFile file("layers.ZIB");
    const dbView h = OutsideFile::header(4);
    file.add(kKindHeader, &h);
    // Record i describes layer i, beginning with layer 0. BOT and TOP stand at 1 and 3 here, while
    // the board has TOP at 1 and BOT at 2, so numbers cannot be carried over as they are.
    const char* names[] = {"GLOBAL", "BOT", "CORE", "TOP", "EXTRA"};
    for (int i = 0; i <= kMaxLayers; i++) {
      DbLev layer;
      DbDefault(kKindLayer, &layer, i);
      layer.flags = kLayerRouting;
      // Pairs CORE and EXTRA by their numbers in this file, 2 and 4. After the merge they must be
      // paired by the numbers that they have on the board.
      layer.pairedLayer = uint8_t(i == 2 ? 4 : i == 4 ? 2 : 0);
      const char* name = i < 5 ? names[i] : "SPARE";
      file.add(kKindLayer, &layer, {name, name, name});
    }
    DbNet net;
    DbDefault(kKindNet, &net, 1);
    net.routeLayers = 0x5;  // BOT and TOP
    file.add(kKindNet, &net, {"LIMITED"});
    DbObs line = {};
    line.layer = 4;
    line.cornerCount = 2;
    line.corner[1].x = 1000;
    file.add(kKindObstacle, &line, {"LINE"});
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbLoadExtended("layers.ZIB", 4), 1);

  // TOP and BOT are found by name, so that only CORE and EXTRA are added to the board's two
  // layers.
  EXPECT_EQ(header().layerCount, 4);
  const int core = LevFind("CORE"), extra = LevFind("EXTRA");
  EXPECT_EQ(LevGetPtr(core)->pairedLayer, extra);
  EXPECT_EQ(LevGetPtr(extra)->pairedLayer, core);
  // Bits 0 and 2 stood for layers 1 and 3 of the file. TOP and BOT are layers 1 and 2 of the
  // board, so bits 0 and 1 are set now, which is 0x3.
  EXPECT_EQ(NetGetPtr(NetFind("LIMITED"))->routeLayers, 0x3);
  EXPECT_EQ(ObsGetPtr(1)->layer, extra);
  EXPECT_NE(reportText().find("Layer EXTRA copied and added"), std::string::npos);
}

TEST_F(BoardMerge, TakesDrawingThatTheBoardHasAlreadyOnlyOnce) {
  {
    OutsideFile file("drawing.ZIB");
    file.ground().footprint("VIA", {{0, 0, 0, 1, 0, 0}});
    DbComp via = {};
    // A free via that no connection leads to. It has to be known again by what it is and where it
    // stands.
    via.footprint = 1, via.freeVia = kFreeVia, via.x = via.y = 5000;
    file.add(kKindComponent, &via, {"FV1", "", ""});
    DbText label;
    DbDefault(kKindText, &label, 1);
    label.type = kTextPinName;
    std::strcpy(label.text, "1");
    DbObs line = {};
    line.width = 600;
    line.cornerCount = 2;
    // Two lines and two labels that are alike but for their place. Both of each must come in, so
    // having the same words or name is not enough to be taken for one.
    for (const int x : {1000, 2000}) {
      label.x = line.corner[0].x = x;
      file.add(kKindObstacle, &line, {"LINE"}).add(kKindText, &label, {"LABEL"});
    }
    label.type = kTextFree;
    file.add(kKindText, &label, {"TITLE"});
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  for (int times = 1; times <= 2; times++) {
    ASSERT_EQ(DbLoadExtended("drawing.ZIB", 4), 1);
    EXPECT_EQ(header().obstacleCount, 2);
    // The two labels and the title. The components are the board's two parts and the free via, and
    // the counts must be the same after the second merge.
    EXPECT_EQ(header().textCount, 3);
    EXPECT_EQ(header().componentCount, 3);
  }
}

TEST_F(BoardMerge, PutsNoTwoNetsTogetherUntold) {
  enum Layer { kTop = 1, kBottom };
  // The board's track runs at y 300,000 from the pad at x 203,000 to the one at 257,000. The
  // file's track goes up from X1 to X2 at y 330,000. Starting at 270,000 it crosses the board's
  // track at x 230,000 or runs over a pad at 203,000. Starting at 300,000 it puts the pad of X1 on
  // the track or on a pad.
  const struct {
    const char *what, *told;
    Point from;  ///< where X1 stands; X2 stands above the board's track
    Layer layer;
    bool boardStays, fileStays;
  } cases[] = {
      {"on the other side", "", {230000, 270000}, kBottom, true, true},
      {"a track over a track", "Net N1 is unrouted", {230000, 270000}, kTop, false, true},
      {"a track over a pad", "Net X is unrouted", {203000, 270000}, kBottom, true, false},
      {"a pad on a track", "Net N1 is unrouted", {230000, 300000}, kBottom, false, true},
      {"a pad on a pad", "touches U2.1 of N1 at ", {257000, 300000}, kBottom, false, false},
  };
  for (const auto& [what, told, from, layer, boardStays, fileStays] : cases) {
    SCOPED_TRACE(what);
    {
      OutsideFile file("over.ZIB");
      file.ground().footprint("ONE", {{0, 0, 0, 1, 0, 0}}).net("X");
      file.component("X1", 1, from.x, from.y).component("X2", 1, from.x, 330000);
      DbConn route = {};
      route.fromComp = route.fromPin = route.toPin = route.net = 1, route.toComp = 2;
      route.cornerCount = 2;
      route.corner[0] = {from.x, from.y, 480, 0, uint8_t(layer), 0, 0, 0};
      route.corner[1] = {from.x, 330000, 0, 0, 0, 0, 0, 0};
      file.add(kKindConnection, &route);
    }
    writeTwoParts("board.ZIB");
    ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
    ScratchConn route;
    ConnGet(1, route.get());
    // Gives the plain connection copper on the top layer, without which the file's track would
    // have nothing to collide with.
    route->corner[0].layer = kTop, route->corner[0].width = 480;
    ConnPut(1, route.get());
    for (int times = 1; times <= 2; times++) {
      ASSERT_EQ(DbLoadExtended("over.ZIB", 4), 1);
      // A net counts as routed when it has one connection and that has a track. Copper that was
      // cut leaves either more connections or one without a track.
      const auto isRouted = [](const char* net) {
        const int id = ConnNetFirst(NetFind(net));
        return ConnNetNext(id) == 0 && hasTrack(*ConnGetPtr(id));
      };
      EXPECT_EQ(isRouted("N1"), boardStays);
      EXPECT_EQ(isRouted("X"), fileStays);
      // The report is checked after the first merge alone, but the copper must look the same after
      // both. An empty text is found in any report, so that case depends on the two checks above.
      EXPECT_TRUE(times == 2 || reportText().find(told) != std::string::npos) << reportText();
    }
  }
}

/// One via belongs to no net, one to N1. Then the file has parts there.
TEST_F(BoardMerge, ClearsFreeViasInTheWayAndTellsOfPadsOnPads) {
  const Point places[] = {{300000, 200000}, {300000, 240000}}, padOfU2{257000, 300000};
  {
    OutsideFile file("over.ZIB");
    file.ground().footprint("ONE", {{0, 0, 0, 1, 0, 0}}).net("X").net("N1");
    file.component("X1", 1, places[0].x, places[0].y).component("X2", 1, places[1].x, places[1].y);
    // X3 stands exactly on pad U2.1, which belongs to N1 on the board.
    file.component("X3", 1, padOfU2.x, padOfU2.y).connection(1, 1, 2, 1, 1);
    // A net with a single pin is written as a connection from that pin to itself.
    file.connection(3, 1, 3, 1, 2);
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  FrViaSetupDatabase();
  for (const Point at : places) {
    const int id = FrViaCreate();
    DbComp via;
    DbDefault(kKindComponent, &via, id);
    via.freeVia = kFreeVia, via.footprint = int16_t(FrViaPadstackFootprint(1));
    via.x = at.x, via.y = at.y;
    FrViaPut(id, &via);
    // The second via alone is tied to N1, by a track from pin 2 of U1. The first one stays without
    // a net.
    if (at == places[1]) addRoute({1, 2}, {id, 1}, {{{203000, 300000}}, {at}}, "N1");
  }
  ASSERT_EQ(DbLoadExtended("over.ZIB", 4), 1);
  // Two parts of the board and three of the file. Both free vias must be gone.
  EXPECT_EQ(header().componentCount, 5);
  for (const char* const told :
       {"The free via of no net at ", "Net N1 is unrouted where", "touches U2.1 of N1 at "})
    EXPECT_NE(reportText().find(told), std::string::npos) << reportText();
}

/// Two people open the same file of another program, which tells of no save. Later one of them
/// also takes in that file itself.
TEST_F(BoardMerge, KnowsCopiesOfABoardThatIsNew) {
  writeTwoParts("old.ZIB");
  // One person's session: opens the common file, makes the changes and saves the result under
  // another name.
  const auto goOn = [](const char* path, auto work) {
    ASSERT_EQ(DbLoad("old.ZIB", kLoadAll), 1);
    DbBranchUIDs(), work();
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  // This copy renames the second part and the board renames the first. Neither name can then lead
  // from one file to the other for both parts.
  goOn("copy.ZIB", [] { CompGetPtr(2)->name = NameCreate("U200"); });
  goOn("board.ZIB", [] {
    CompGetPtr(1)->name = NameCreate("U100");
    const Point from{203000, 300000}, bend{230000, 290000}, to{257000, 300000};
    addRoute({1, 2}, {2, 1}, {{from}, {bend}, {to}}, "N1");
  });
  // Counts the pieces with copper over all connections, so a track that comes in twice or is lost
  // changes the number.
  const auto routed = [] {
    int count = 0;
    for (int id = 1; id <= header().connectionCount; ++id)
      for (const DbCrn& track : segmentsOf(*ConnGetPtr(id))) count += track.layer != 0;
    return count;
  };
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  const int before = routed();
  // The route has three corners and so two pieces. Without any copper the comparisons below would
  // prove nothing.
  ASSERT_GE(before, 2);
  // The copy still has U1 under its old name, and the common file has both old names. Either way
  // the parts must be known again and the new names kept.
  for (const char* const file : {"copy.ZIB", "old.ZIB"}) {
    ASSERT_EQ(DbLoadExtended(file, 4), 1);
    EXPECT_EQ(header().componentCount, 2) << reportText();
    EXPECT_TRUE(CompFind("U100") != 0 && CompFind("U200") != 0) << reportText();
    EXPECT_EQ(routed(), before) << reportText();
  }
}

TEST_F(BoardMerge, TakesUpCopperOfANetThatHasLostItsPins) {
  {
    OutsideFile file("file.ZIB");
    file.ground().footprint("TWO", {{0, -3000, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
    file.component("U1", 1, 200000, 300000).component("U2", 1, 260000, 300000);
    // Joins the same two pins that the board has in N1. After the merge they are in X, so N1 is
    // left with its pour and no pin.
    file.net("X").connection(1, 2, 2, 1, 1);
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  const ScratchObs pour;
  DbDefault(kKindObstacle, pour.get(), ObsCreate());
  pour->kind = kObsCopperPour, pour->net = 1, pour->layer = 1, pour->cornerCount = 3;
  moveTo(pour->corner[1], {300000, 0}), moveTo(pour->corner[2], {300000, 300000});
  ObsPut(1, pour.get());
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  // The pour was the board's one obstacle. It would otherwise stay as copper of a net that leads
  // nowhere.
  EXPECT_EQ(header().obstacleCount, 0);
  EXPECT_NE(reportText().find("its net N1 has no pin any more"), std::string::npos);
}

/// The file exchanges the pins of U2. X1 is on the board alone, so N1 is kept and cut.
TEST_F(BoardMerge, PutsPinsIntoTheNetsOfTheFileHoweverManyConnectionsGo) {
  const auto write = [](const char* path, int pinOfU2, bool withX1) {
    OutsideFile file(path);
    file.ground().footprint("TWO", {{0, -3000, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
    file.component("U1", 1, 200000, 300000).component("U2", 1, 260000, 300000);
    if (withX1) file.component("X1", 1, 320000, 300000);
    // pinOfU2 goes into N1, and the other pin, 3 - pinOfU2, into N2: 1 gives 2, and 2 gives 1.
    file.net("N1").net("N2").connection(1, 1, 2, pinOfU2, 1);
    // X1 is tied to N1 through the very pin of U2 that the file puts into N2, so taking that pin
    // out also takes away the connection of X1.
    if (withX1) file.connection(2, pinOfU2, 3, 1, 1);
    file.connection(1, 2, 2, 3 - pinOfU2, 2);
  };
  write("board.ZIB", 1, true), write("exchanged.ZIB", 2, false);
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbLoadExtended("exchanged.ZIB", 4), 1);
  // X1.1 has to stay in N1 together with U1.1 and U2.2, although the pin that it was connected to
  // has left.
  EXPECT_EQ(pinsInNets(),
            (std::set<std::string>{"U1.1 N1", "U2.2 N1", "X1.1 N1", "U1.2 N2", "U2.1 N2"}));
}

/// There it was in N1 with X1, which the file lacks.
TEST_F(BoardMerge, KeepsAPinThatTheFileCanOnlyShowAlone) {
  const auto write = [](const char* path, bool isWhole) {
    OutsideFile file(path);
    file.ground().footprint("TWO", {{0, -3000, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
    file.component("U1", 1, 200000, 300000).component("U2", 1, 260000, 300000);
    if (isWhole) file.component("X1", 1, 320000, 300000);
    file.net("N1").net("N2").connection(2, 1, 2, 2, 2);
    // On the board N1 joins the two pins of X1, and U1.1 is in N2 with both pins of U2. The
    // partial file has neither connection, so it shows U1.1 in no net at all.
    if (isWhole) file.connection(3, 1, 3, 2, 1).connection(1, 1, 2, 1, 2);
  };
  write("board.ZIB", true), write("part.ZIB", false);
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  const auto pins = pinsInNets();
  // Makes sure that the pin was in N2 to begin with, as the comparison after the merge would also
  // hold for a pin that had no net before.
  ASSERT_TRUE(pins.contains("U1.1 N2"));
  ASSERT_EQ(DbLoadExtended("part.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(), pins);
  EXPECT_NE(reportText().find("U1.1 stays in net N2: the file has it in none"), std::string::npos);
}

/// Its parts had been deleted.
TEST_F(BoardMerge, OfANetThatOnlyHasAFreeViaChangesNothingAgain) {
  constexpr Point kPlace{300000, 300000};
  writeTwoParts("file.ZIB");
  ASSERT_EQ(DbLoad("file.ZIB", kLoadAll), 1);
  deleteRecords(kKindComponent, {1, 2});
  FrViaSetupDatabase();
  const int id = FrViaCreate();
  DbComp via;
  DbDefault(kKindComponent, &via, id);
  via.freeVia = kFreeVia, via.footprint = int16_t(FrViaPadstackFootprint(1));
  via.x = kPlace.x, via.y = kPlace.y;
  FrViaPut(id, &via);
  // The far end has component 0 and pin 0, so the via is the one thing that N1 is tied to. Layer 0
  // means that there is no copper on the way.
  addRoute({id, 1}, {0, 0}, {{kPlace, 0}, {{kPlace.x + 9000, kPlace.y}, 0}}, "N1");
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  // Taken after the first merge, which may bring the deleted parts back. The second merge has to
  // leave the stored board as it is.
  const StoredBoard once;
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  EXPECT_EQ(StoredBoard().changesSince(once), "");
}

/// GND has a loop and a stitching via on the board, and in the file another via and a track that
/// SDA of the board may cross. Both have one in a pad, without a track. The file is no copy.
TEST_F(BoardMerge, KeepsTheCopperOfBothUnlessItCollides) {
  constexpr Point kStart{100000, 100000};
  // Builds a board with one part, whose pins 1 to 4 are the corners of a rectangle 60,000 wide and
  // 30,000 high, and lets the caller add copper before it is saved.
  const auto make = [](const char* path, const char* part, int x, int y, auto work) {
    Board board;
    definePadstack(1, 600), FrViaSetupDatabase();
    const int id = board.component(part, {x, y})
                       .pad({0, 0})
                       .pad({60000, 0})
                       .pad({0, 30000})
                       .pad({60000, 30000});
    work(int16_t(id), Point{x, y});
    EXPECT_EQ(DbSave(path, 0), 1);
  };
  // Puts a free via in the middle of the rectangle and ties it to pin 1 without copper. The second
  // route has a via on pin 1 itself and no track.
  const auto stitch = [](int16_t part, Point at) {
    const int id = FrViaCreate();
    DbComp via;
    DbDefault(kKindComponent, &via, id);
    via.freeVia = kFreeVia, via.footprint = int16_t(FrViaPadstackFootprint(1));
    via.x = at.x + 30000, via.y = at.y + 15000, via.name = NameCreate("FV");
    FrViaPut(id, &via);
    addRoute({part, 1}, {int16_t(id), 1}, {{at, 0}, {{via.x, via.y}, 0}}, "GND");
    addRoute({part, 1}, {part, 2}, {{at, 0, 1}, {{at.x + 60000, at.y}, 0}}, "GND");
  };
  // Goes down from pin 1, across and up to pin 2, which makes three pieces. Two of them at
  // different depths form a loop.
  const auto lead = [](int16_t part, Point at, int below) {
    addRoute({part, 1}, {part, 2},
             {{at}, {{at.x, at.y - below}}, {{at.x + 60000, at.y - below}}, {{at.x + 60000, at.y}}},
             "GND");
  };
  for (const int mode : {4, 5})
    for (const bool collide : {false, true}) {
      SCOPED_TRACE(std::to_string(mode) + (collide ? ", in each other's way" : ""));
      make("file.ZIB", "X1", 300000, 100000,
           [&](int16_t part, Point at) { stitch(part, at), lead(part, at, 20000); });
      make("board.ZIB", "U1", kStart.x, kStart.y, [&](int16_t part, Point at) {
        stitch(part, at), lead(part, at, 20000), lead(part, at, 10000);
        // The part of the file has its via at (330,000, 115,000) and its track at y 80,000 from x
        // 300,000 to 360,000. A way down at x 330,000 from 150,000 to 60,000 hits both, while one
        // at 200,000 passes between the two parts.
        const int x = collide ? 330000 : 200000;
        addRoute(
            {part, 3}, {part, 4},
            {{{at.x, at.y + 30000}}, {{x, 150000}}, {{x, 60000}}, {{at.x + 60000, at.y + 30000}}},
            "SDA");
      });
      // The files were built in boards of their own, so the board is opened afresh before its
      // tracks are counted.
      ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
      const size_t tracks = copperOf(NetFind("GND")).tracks.size();
      ASSERT_EQ(DbLoadExtended("file.ZIB", mode), 1);
      const CopperImage gnd = copperOf(NetFind("GND")), sda = copperOf(NetFind("SDA"));
      // When the two collide, the copper of the file wins in mode 4 and the board's track is cut.
      // In mode 5 the board's copper wins and the file's is left out.
      const bool isPushed = collide && mode == 4, isLeftOut = collide && mode == 5;
      // Two vias on either side make four. When the file gives way, its via in the middle is
      // missing and the one in the pad remains.
      EXPECT_EQ(gnd.vias.size(), isLeftOut ? 3u : 4u);
      // The three pieces that may be added are the file's one way round from pin 1 to pin 2.
      EXPECT_EQ(gnd.tracks.size(), isLeftOut ? tracks : tracks + 3);
      // SDA has three pieces, of which the one that runs into the file's copper is cut.
      EXPECT_EQ(sda.tracks.size(), isPushed ? 2u : 3u);
      const char* const told = isPushed    ? "Net SDA is unrouted where"
                               : isLeftOut ? "Net GND is open where"
                                           : "Net GND has the tracks and vias of both";
      EXPECT_NE(reportText().find(told), std::string::npos) << reportText();
    }
}

/// The board has its via as a free one, and no corner on the straight way.
TEST_F(BoardMerge, KnowsCopperThatIsSaidOtherwise) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  DbSymPad from, to;
  SymGetPadIdx(1, 2, &from), SymGetPadIdx(2, 1, &to);
  // Replaces connection 1 by a new one between the same two pads, with the given corners in
  // between. The old one is deleted first, so that the copper is not there twice.
  const auto route = [&](const std::vector<Bend>& between) {
    std::vector<Bend> corners{{{from.x, from.y}}};
    corners.insert(corners.end(), between.begin(), between.end());
    corners.push_back({{to.x, to.y}});
    deleteRecords(kKindConnection, {1});
    addRoute({1, 2}, {2, 1}, corners);
  };
  // The via and this corner both lie at the height of the first pad, so the corner does not bend
  // the track and leaving it out changes no copper.
  const Bend via{{from.x + 9000, from.y}, 1, 1}, corner{{from.x + 20000, from.y}};
  const Bend knee{{to.x, from.y}};
  route({via, corner, knee});
  ASSERT_EQ(DbSave("file.ZIB", 0), 1);
  route({via, knee});
  TraceNetReconn(1);
  // The via now counts as a component beside the two parts, and the route is two connections that
  // meet in it.
  ASSERT_EQ(header().componentCount, 3);
  const StoredBoard before;
  // The corners are counted as well, as the merge must not bring back the needless one from the
  // file.
  const size_t corners = cornersOf(*ConnGetPtr(1)).size() + cornersOf(*ConnGetPtr(2)).size();
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
  EXPECT_EQ(cornersOf(*ConnGetPtr(1)).size() + cornersOf(*ConnGetPtr(2)).size(), corners);
  ASSERT_EQ(DbSave("own.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 0), 1);  // and the other way round
  // Now the board has the via inside its connection and the needless corner, while the file has
  // the free via. This way round, too, nothing may change.
  route({via, corner, knee});
  const StoredBoard withVia;
  ASSERT_EQ(DbLoadExtended("own.ZIB", 4), 1);
  EXPECT_EQ(StoredBoard().changesSince(withVia), "");
}

TEST_F(BoardMerge, FindsFootprintsAgainThatCouldNotTakeTheirNamesakesPlace) {
  {
    OutsideFile file("names.ZIB");
    file.ground();
    file.footprint("TWO", {{0, 0, 0, 1, 0, 0}});
    // A second footprint of the same name with one more pad. One name cannot stand for both on the
    // board.
    file.footprint("TWO", {{0, 0, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
    file.component("X1", 1, 320000, 300000).component("X2", 2, 380000, 300000);
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  DbThru via;
  ThruGet(1, &via);
  // The via padstack gets another name before the footprint for free vias is set up, so via.ZIB
  // differs from the board in both.
  via.name = NameCreate("OTHER");
  ThruPut(1, &via);
  FrViaSetupDatabase();
  ASSERT_EQ(DbSave("via.ZIB", 0), 1);  // with the footprint of such vias
  // Goes back to the board as it was written, since the open one has the renamed padstack.
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  for (const char* file : {"names.ZIB", "via.ZIB"}) {
    ASSERT_EQ(DbLoadExtended(file, 4), 1);
    // The first merge may add footprints. From then on they must be found again, even under a name
    // other than the file's.
    const int once = header().footprintCount;
    ASSERT_EQ(DbLoadExtended(file, 4), 1);
    EXPECT_EQ(header().footprintCount, once) << file;
  }
}

/// The second board has other parts of the same names. What came as a copy is none of them.
TEST_F(BoardMerge, AddsNoPartAgainThatCameBesideItsNamesakes) {
  writeDesign("one.ZIB", 1), writeDesign("two.ZIB", 2);
  for (const char* const copied : {"one.ZIB", "two.ZIB"}) {
    ASSERT_EQ(DbLoad("one.ZIB", kLoadAll), 1);
    ASSERT_EQ(DbLoadExtended(copied, 5), 1);  // U5000
    for (int time = 1; time <= 2; time++) {
      // Its U5 has two pads and the board's has one. The copy U5000 does not stand for it, even
      // where it came from this same file, so the part is added as U5000000 and found again the
      // second time.
      ASSERT_EQ(DbLoadExtended("two.ZIB", 4), 1);
      EXPECT_EQ(header().componentCount, 3) << copied;
      EXPECT_EQ(SymPads(CompGetPtr(CompFind("U5000000"))->footprint), 2);
    }
  }
}

/// It has the board's layers and padstacks, but does not use all of them.
TEST_F(BoardMerge, LeavesPadsOnLayersAloneThatTheFileDoesNotUse) {
  constexpr int kInner = 5, kRadius = 600;
  // Saves a board whose inner layer has the given use, with a padstack of the given radius there.
  // A radius of 0 stands for no pad.
  const auto save = [](const char* path, int use, int radius) {
    Board board;
    DbLev inner;
    LevGet(kInner, &inner);
    inner.flags = int16_t(use), LevPut(kInner, &inner);
    definePadstack(1, radius, kInner);
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  save("unused.ZIB", kLayerUnused, 0), save("used.ZIB", kLayerRouting, 0);
  for (const std::string file : {"unused.ZIB", "used.ZIB"}) {
    save("board.ZIB", kLayerRouting, kRadius);
    ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
    ASSERT_EQ(DbLoadExtended(file.c_str(), 4), 1);
    // A file that uses the layer and has no pad there takes the board's pad away. Where the file
    // does not use the layer, its missing pad says nothing and the radius of 600 stays.
    EXPECT_EQ(ThruGetPtr(1)->level[kInner].left, file == "used.ZIB" ? 0 : kRadius);
  }
}

/// The board uses a layer more than the circuit, whose plug has pads there all the same.
TEST_F(BoardMerge, LeavesNewPinsThePadsThatTheyHaveOnUnusedLayers) {
  constexpr int kInner = 5, kRadius = 600;
  const auto save = [](const char* path, int use, const char* part) {
    Board board;
    DbLev inner = *LevGetPtr(kInner);
    inner.flags = int16_t(use), LevPut(kInner, &inner);
    const int pin = ThruCreate();
    definePadstack(pin, kRadius);
    DbThru padstack = *ThruGetPtr(pin);
    // Named after the part, so the pin padstack of the circuit finds no namesake on the board and
    // comes in as a new one.
    padstack.name = NameCreate(part), ThruPut(pin, &padstack);
    board.component(part, {5000, 5000}).pad({0, 0}, pin);
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  save("circuit.ZIB", kLayerUnused, "J1"), save("board.ZIB", kLayerRouting, "J2");
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("circuit.ZIB", 5), 1);
  for (int part = 1; part <= 2; part++)
    EXPECT_EQ(ThruGetPtr(CompGetPinPadstack(part, 1))->level[kInner].left, kRadius) << part;
}

/// The board has two layers and no such vias as the file, which has three.
TEST_F(BoardMerge, LetsItsViasReachTheLayersOfThoseTheyStandFor) {
  constexpr int kInner = 5, kRadius = 600;
  const auto save = [](const char* path, const char* name, const std::vector<int>& layers) {
    Board board;
    DbThru via = *ThruGetPtr(1);
    via.name = NameCreate(name);
    // Clears all levels first, so that the via has pads on the given layers and nowhere else.
    for (DbThruLev& level : via.level) level = {};
    for (const int layer : layers)
      via.level[layer] = {kRadius, kRadius, kRadius, kRadius, 0, kShapeRound, 0, 0};
    ThruPut(1, &via);
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  save("file.ZIB", "THROUGH 3", {1, 2, kInner});
  for (const std::vector<int>& layers : {std::vector{1, 2}, {1}}) {
    save("board.ZIB", "THROUGH 2", layers);
    ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
    ASSERT_EQ(DbLoadExtended("file.ZIB", 5), 1);
    const bool isBlind = layers.size() == 1;
    // A via through layers 1 and 2 stands for the file's via and must also reach layer 5. One with
    // a pad on layer 1 alone does not go through the board and gets nothing added.
    EXPECT_EQ(ThruGetPtr(1)->level[kInner].left, isBlind ? 0 : kRadius);
  }
}

/// The part's own copy keeps its place before it.
TEST_F(BoardMerge, GivesPartsAFootprintThatCameWithALaterRevision) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbSave("own.ZIB", 0), 1);
  const ScratchSym footprint, original;
  const int copy = CompGetPtr(1)->footprint;
  SymGet(copy, footprint.get()), SymGetOriginalHeader(copy, original.get());
  const std::string revised = std::string(NameStr(original->name)) + "_REV1";
  footprint->pad[2].x += 1000;
  // The revised footprint is created last and so gets a higher id than the copy that refers to it.
  // A merge that goes through the footprints in order meets the copy before its original.
  const int later = SymCreate();
  footprint->name = NameCreate(revised.c_str()), footprint->original = 0;
  SymPut(later, footprint.get());
  footprint->name = NameCreate((revised + "_U1").c_str()), footprint->original = int16_t(later);
  SymPut(copy, footprint.get());
  ASSERT_EQ(DbSave("revised.ZIB", 0), 1);
  // Back to the board before the revision, which is the one to be updated.
  ASSERT_EQ(DbLoadExtended("own.ZIB", 0), 1);
  int once = 0;
  for (int times = 1; times <= 2; times++) {
    ASSERT_EQ(DbLoadExtended("revised.ZIB", 4), 1);
    SymGetOriginalHeader(CompGetPtr(1)->footprint, original.get());
    EXPECT_EQ(NameStr(original->name), revised);
    // The name alone would not do: the pad that was moved by 1000 must have arrived as well.
    EXPECT_EQ(SymGetPadPtr(CompGetPtr(1)->footprint, 2)->x, footprint->pad[2].x);
    if (times == 1) once = header().footprintCount;
    EXPECT_EQ(header().footprintCount, once);
  }
}

TEST_F(BoardMerge, GivesAPlaneToTheNetThatTheFileNames) {
  // Writes the given nets and makes one of them, by its number in this file, the owner of the
  // plane on layer 2.
  const auto write = [](const char* path, std::initializer_list<const char*> nets, int owner) {
    OutsideFile file(path);
    file.ground();
    for (const char* net : nets) file.net(net);
    DbAttr plane = {};
    plane.key = kAttrNetPlane, plane.majorKind = kKindNet, plane.minorKind = kKindLayer;
    plane.majorId = int16_t(owner), plane.minorId = 2, plane.value = 1;
    file.add(kKindAttribute, &plane, {""});
  };
  write("board.ZIB", {"GND", "VCC"}, 1);
  // In one.ZIB VCC is net 1, the number that GND has on the board. Taking the number as it stands
  // would leave the plane with GND.
  write("both.ZIB", {"GND", "VCC"}, 2), write("one.ZIB", {"VCC"}, 1);
  for (const char* file : {"both.ZIB", "one.ZIB"}) {
    ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
    ASSERT_EQ(DbLoadExtended(file, 4), 1);
    DbAttr plane;
    // The net that loses the plane must give it up, or two nets would own the same layer.
    EXPECT_EQ(AttrGet(kAttrNetPlane, kKindNet, NetFind("GND"), 2, &plane), 0) << file;
    EXPECT_NE(AttrGet(kAttrNetPlane, kKindNet, NetFind("VCC"), 2, &plane), 0) << file;
  }
  EXPECT_NE(reportText().find("Net GND leaves the plane BOT"), std::string::npos);
}

TEST_F(BoardMerge, KnowsThePoursOfOldFilesAndTellsOfASecondOutline) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  const ScratchObs drawn;
  for (const int kind : {kObsCopperPour, kObsBoardOutline}) {
    const int id = ObsCreate();
    DbDefault(kKindObstacle, drawn.get(), id);
    // The pour belongs to net 1 on layer 1. The outline has no net and gets layer 0, as the
    // comparison gives 1 or 0.
    drawn->kind = int16_t(kind), drawn->net = kind == kObsCopperPour ? 1 : kNoNet;
    drawn->layer = kind == kObsCopperPour, drawn->pourOrder = 3, drawn->cornerCount = 4;
    const Point corners[] = {
        {100000, 100000}, {400000, 100000}, {400000, 400000}, {100000, 400000}};
    for (int i = 0; i < 4; i++) moveTo(drawn->corner[i], corners[i]);
    ObsPut(id, drawn.get());
  }
  // Saved in the old form, which does not keep the order of pours. The pour must be known again by
  // the rest.
  ASSERT_EQ(DbSave("old.ZIB", 7), 1);
  ASSERT_EQ(DbLoadExtended("old.ZIB", 4), 1);
  EXPECT_EQ(header().obstacleCount, 2);
  EXPECT_EQ(reportText().find("outline"), std::string::npos);
  // drawn still holds the outline, the last one that the loop has made. With one corner moved by
  // 30,000 the board's outline is no longer the file's.
  drawn->corner[1].x += 30000;
  ObsPut(2, drawn.get());
  ASSERT_EQ(DbLoadExtended("old.ZIB", 4), 1);
  EXPECT_NE(reportText().find("another board outline"), std::string::npos);
}

/// Which they lose when either side is saved in the old form.
TEST_F(BoardMerge, GivesPoursTheOrderOfTheFileAndBringsNoneTwice) {
  const auto orderPour = [](int order) {
    const ScratchObs pour;
    ObsGet(1, pour.get());
    pour->pourOrder = int16_t(order);
    ObsPut(1, pour.get());
  };
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  const ScratchObs drawn;
  DbDefault(kKindObstacle, drawn.get(), ObsCreate());
  drawn->kind = kObsCopperPour, drawn->net = 1, drawn->layer = 1, drawn->cornerCount = 3;
  drawn->clearance = 11 * 60 + 30;  // not in whole mils, of which the old form has the number
  moveTo(drawn->corner[1], {300000, 0}), moveTo(drawn->corner[2], {300000, 300000});
  ObsPut(1, drawn.get());
  // An order of 0 means none. The file's order is taken where it has one, even over the board's,
  // and the board's 3 stays where the file has none.
  const struct { int onBoard, inFile, merged; } cases[] = {{0, 3, 3}, {3, 0, 3}, {3, 4, 4}};
  for (const auto& [onBoard, inFile, merged] : cases) {
    orderPour(onBoard);
    ASSERT_EQ(DbSave("board.ZIB", 0), 1);
    orderPour(inFile);
    // The file without an order is saved in the old form. Its clearance then also comes back
    // rounded, and the pour must still be taken for the same one.
    ASSERT_EQ(DbSave("file.ZIB", inFile == 0 ? 7 : 0), 1);
    ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
    ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
    EXPECT_EQ(header().obstacleCount, 1);
    EXPECT_EQ(ObsGetPtr(1)->pourOrder, merged);
  }
}

/// Of which the file lies on the stub.
TEST_F(BoardMerge, KeepsTheOnlyPinOfANetAndThePartsOfTheBoardAlone) {
  const auto write = [](const char* path, const char* part, int x) {
    OutsideFile file(path);
    file.ground(1, kPendingOutlines | kPendingNames);
    file.footprint("TWO", {{0, -3000, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
    file.component(part, 1, x, 300000).net("N1").connection(1, 1, 1, 1, 1);
  };
  // X1 stands 12,000 to the right of U1 with the same footprint, so its pin 1 lies on the stub
  // that is drawn below.
  write("board.ZIB", "U1", 200000), write("file.ZIB", "X1", 212000);
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  deleteRecords(kKindText, {1});  // nobody wants to read U1
  ASSERT_EQ(TextCompFirst(1), 0);
  DbSymPad pad;
  SymGetPadIdx(1, 1, &pad);
  deleteRecords(kKindConnection, {1});
  // The stub runs 14,000 to the right with copper. The way back to the pin is on layer 0, so U1.1
  // is both ends of the connection and the only pin of N2.
  addRoute(
      {1, 1}, {1, 1},
      {{{pad.x, pad.y}}, {{pad.x + 12000, pad.y}}, {{pad.x + 14000, pad.y}, 0}, {{pad.x, pad.y}}},
      "N2");
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  EXPECT_EQ(pinsInNets(), (std::set<std::string>{"U1.1 N2", "X1.1 N1"}));
  // The part of the board must not get its deleted label back, while the new part does get one.
  EXPECT_EQ(TextCompFirst(1), 0);
  EXPECT_NE(TextCompFirst(2), 0);
}

TEST_F(BoardMerge, KeepsAllPartsThatBearOneName) {
  {
    OutsideFile file("names.ZIB");
    file.ground().footprint("ONE", {{0, 0, 0, 1, 0, 0}});
    file.component("REF", 1, 200000, 300000).component("REF", 1, 260000, 300000);
  }
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbLoadExtended("names.ZIB", 4), 1);
  // Two parts of the board and both REFs. The second one cannot have the same name and gets three
  // zeros added.
  EXPECT_EQ(header().componentCount, 4);
  EXPECT_NE(CompFind("REF000"), 0);
}

TEST_F(BoardMerge, KeepsNetsApartThatBearOneName) {
  {
    OutsideFile file("names.ZIB");
    file.ground().footprint("TWO", {{0, -3000, 0, 1, 0, 0}, {0, 3000, 0, 1, 0, 0}});
    file.component("U1", 1, 200000, 300000).component("U2", 1, 260000, 300000);
    // Net 1 joins the first pins and net 2 the second ones. They can be told apart by their pins
    // but not by their name.
    file.net("N").net("N").connection(1, 1, 2, 1, 1).connection(1, 2, 2, 2, 2);
  }
  ASSERT_EQ(DbLoadExtended("names.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("names.ZIB", 4), 1);
  // Finding nets by name alone would put both connections into the first N.
  EXPECT_EQ(connectionsOf(1).size(), 1u);
  EXPECT_EQ(connectionsOf(2).size(), 1u);
}

/// It counts its uids alike. The second time it has most parts in common with the board.
TEST_F(BoardMerge, KnowsNoNetsOfAnotherBoardByTheirUids) {
  const auto write = [](const char* path, const std::string& part, int count,
                        std::initializer_list<const char*> nets) {
    Board board;
    definePadstack(1, 600);
    // The nets are created in the order given, so net 1 is VCC on the board and GND in the other
    // file.
    for (const char* const net : nets) Board::net(net);
    for (int i = 1; i <= count; i++)
      board.component((part + std::to_string(i)).c_str(), {i * 50000, count * 50000}).pad({0, 0});
    int first = 1;
    // Joins parts 1 and 2 in the first net and parts 3 and 4 in the second. Any further parts stay
    // unconnected.
    for (const char* const net : nets) board.connect({first, 1}, {first + 1, 1}, net), first += 2;
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  write("board.ZIB", "U", 4, {"VCC", "GND"});
  // Twelve parts against four: at the second merge the board has 16, of which 12 are the file's.
  // Even so the nets must not be matched by uid.
  write("other.ZIB", "R", 12, {"GND", "VCC"});
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  for (int time = 1; time <= 2; time++) {
    ASSERT_EQ(DbLoadExtended("other.ZIB", 4), 1);
    EXPECT_EQ(pinsInNets(),
              (std::set<std::string>{"U1.1 VCC", "U2.1 VCC", "U3.1 GND", "U4.1 GND", "R1.1 GND",
                                     "R2.1 GND", "R3.1 VCC", "R4.1 VCC"}));
  }
}

/// Both were made from netlists, and that of the file has one more net in front.
TEST_F(BoardMerge, RenamesNoNetsWhereOnlyThePartsHaveTheSameUids) {
  const auto write = [](const char* path, std::map<int, const char*> netsOfParts,
                        std::initializer_list<int> order) {
    Board board;
    definePadstack(1, 600);
    for (int i = 1; i <= 8; i++)
      board.component(("U" + std::to_string(i)).c_str(), {i * 50000, 50000}).pad({0, 0});
    // The order of the connections decides the order in which the nets come up, while the parts
    // are the same in both files.
    for (const int part : order) board.connect({part, 1}, {part + 1, 1}, netsOfParts[part]);
    ASSERT_EQ(DbSave(path, 0), 1);
  };
  const std::map<int, const char*> nets{{1, "A"}, {3, "B"}, {5, "C"}, {7, "N"}};
  write("board.ZIB", nets, {1, 3, 5});
  // With N in front, A is the second net of this file but the first of the board. Matching the
  // nets by uid would rename A to N, and so on down the row.
  write("other.ZIB", nets, {7, 1, 3, 5});
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbLoadExtended("other.ZIB", 4), 1);
  EXPECT_EQ(reportText().find(" is now "), std::string::npos) << reportText();
}

TEST_F(BoardMerge, WarnsOfCopperOnALayerThatTheBoardUsesOtherwise) {
  const struct {
    LayerFlag inFile, onBoard;
    const char* told;
  } cases[] = {
      {kLayerRouting, kLayerRouting, ""},
      {kLayerRouting, kLayerUnused, "the layer BOT, which this board does not use"},
      {kLayerRouting, kLayerPlane, "the layer BOT, which is a plane on this board"},
      {kLayerPlane, kLayerPlane, ""},
      {kLayerPlane, kLayerRouting, "the layer BOT, which is no plane on this board"},
  };
  // Works on the open board. It is called once before the file is saved and once after, so the two
  // sides differ in the use of layer 2 and in nothing else.
  const auto useLayer = [](LayerFlag type) {
    DbLev layer;
    LevGet(2, &layer);
    layer.flags = type;
    LevPut(2, &layer);
  };
  for (const auto& [inFile, onBoard, told] : cases) {
    writeTwoParts("board.ZIB");
    ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
    useLayer(inFile);
    // A plane layer has its copper through the net that owns it, and a routing layer through a
    // track. The file needs one of them on layer 2, or there would be nothing to warn of.
    if (inFile == kLayerPlane) {
      DbAttr plane;
      AttrGet(kAttrNetPlane, kKindNet, 1, 2, &plane);
      plane.minorKind = kKindLayer, plane.value = 1;
      AttrPut(&plane);
    } else {
      ScratchConn route;
      ConnGet(1, route.get());
      route->corner[0].layer = 2, route->corner[0].width = 480;
      ConnPut(1, route.get());
    }
    ASSERT_EQ(DbSave("file.ZIB", 0), 1);
    useLayer(onBoard);
    ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
    const std::string report = reportText();
    EXPECT_NE(report.find(told), std::string::npos) << report;
    // A warning must be there exactly when the case expects words. The search before cannot show
    // that, since an empty text is found in any report.
    EXPECT_EQ(report.find("Warning") == std::string::npos, !*told) << report;
  }
}

TEST_F(BoardMerge, KnowsWhatRoundingHasMoved) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  FrViaSetupDatabase();
  const int id = FrViaCreate();
  DbComp via;
  DbDefault(kKindComponent, &via, id);
  via.name = NameCreate("FV1"), via.freeVia = kFreeVia;
  via.footprint = int16_t(FrViaPadstackFootprint(1)), via.x = 50000, via.y = 60000;
  FrViaPut(id, &via);
  const int line = ObsCreate(), title = TextCreate();
  const ScratchObs drawn;
  DbDefault(kKindObstacle, drawn.get(), line);
  drawn->cornerCount = 2, drawn->width = 600;
  moveTo(drawn->corner[0], {50000, 60000}), moveTo(drawn->corner[1], {70000, 60000});
  ObsPut(line, drawn.get());
  DbText text;
  DbDefault(kKindText, &text, title);
  text.type = kTextFree, text.x = 50000, text.y = 70000, text.height = 3000;
  std::strcpy(text.text, "REV A");
  TextPut(title, &text);
  ASSERT_EQ(DbSave("own.ZIB", 0), 1);
  const dbView before = header();
  // The shifts of the line and the title add up to 0, 1 and then -1, so these stay within one unit
  // of the file in place as well as in size.
  for (const int by : {0, 1, -2}) {
    DbComp moved = *CompGetPtr(id);
    moved.x += by, moved.y -= by;
    CompPut(id, &moved);
    // Width and height change the other way from the place, so that both have to be compared with
    // some tolerance.
    drawn->corner[1].x += by, drawn->width -= by;
    ObsPut(line, drawn.get());
    text.x += by, text.height -= by;
    TextPut(title, &text);
    ASSERT_EQ(DbLoadExtended("own.ZIB", 4), 1);
    EXPECT_EQ(header().componentCount, before.componentCount) << by;
    EXPECT_EQ(header().obstacleCount, before.obstacleCount) << by;
    EXPECT_EQ(header().textCount, before.textCount) << by;
  }
}

TEST_F(BoardMerge, ChangesNothingWhenThereIsNoRoomToMirrorPadstacks) {
  {
    OutsideFile file("bottom.ZIB");
    file.ground();
    // Both padstacks have a pad on layer 1 alone, so a part on the bottom needs a mirrored one for
    // each.
    DbThru onTop = {};
    for (const int size : {300, 400}) {
      onTop.level[1] = {size, size, size, size, 0, kShapeRound, 0, 0};
      file.add(kKindPadstack, &onTop, {size == 300 ? "SMALL" : "LARGE"});
    }
    file.footprint("TWO", {{0, 0, 0, 2, 0, 0}, {0, 3000, 0, 3, 0, 0}});
    file.component("X1", 1, 200000, 300000, kCompBottom);
  }
  writeTwoParts("board.ZIB");
  // The loop below leaves room for three padstacks. SMALL and LARGE take two places and their
  // mirrored forms two more, which is one too many.
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  while (header().padstackCount < kMaxPadstacks - 3) ThruCreate();

  EXPECT_EQ(DbLoadExtended("bottom.ZIB", 4), 0);
  EXPECT_EQ(header().componentCount, 2);
  // SMALL and LARGE would still have found room by themselves, so this also shows that no part of
  // the merge is left behind.
  EXPECT_EQ(header().padstackCount, kMaxPadstacks - 3);
}
