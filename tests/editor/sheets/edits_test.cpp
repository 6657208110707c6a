/*
 * Edits board data through the sheets as a person would, then checks cells, records, files and
 * message boxes. A test fills the board through helpers, opens a sheet, selects cells by row and
 * column, and issues a command whose dialog steps are given beforehand. Rows count from 0 while
 * record ids count from 1, so row 1 of the spacing sheet is layer 2. Lengths are stored in units
 * of 1/60 mil: 600 is 10 mils. A refused OK leaves the dialog open, which lets one script hold a
 * bad value, an OK, a good value and another OK.
 */
#include <fstream>
#include <future>

#include "editor/output/devices/apertures.h"
#include "editor/sheets/strategies/routing_strategies.h"
#include "editor/shell/files/board_environment.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "platform/files.h"
#include "platform/writers_turn.h"
#include "sheet_session.h"
#include "support/parts.h"
#include "zibdb/attributes.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/marker_types.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace script = platform::script;

namespace {

class SheetEdits : public SheetSession {
 protected:
  static int aperture(int number, PadShape shape, int width, int height) {
    const DbDcode record{int16_t(number), kApertureFlash, shape, width, height, 0, 0};
    const int id = DbDcodeCreate();
    DbDcodePut(id, &record);
    return id;
  }

  // The net field of an obstacle tied to a pad holds the negated pad number, so pad 3 is stored as
  // -3. The owner is positive for a footprint and negative for a component.
  int padObstacle(int owner, int pad) {
    const int id = board.obstacle({{0, 0}, {100, 100}}, owner);
    const ScratchObs obstacle;
    ObsGet(id, obstacle.get());
    obstacle->net = int16_t(-pad);
    ObsPut(id, obstacle.get());
    return id;
  }

  // The size is the reach from the centre to each side, so 600 makes a round pad 1200 units wide.
  // Level 1 is the one set here; the others stay as DbDefault left them.
  static int padstack(const char* name, int half) {
    DbThru record;
    DbDefault(kKindPadstack, &record, 1);
    record.name = NameCreate(name);
    record.level[1] = {half, half, half, half, 0, kShapeRound, 0, 0};
    const int id = ThruCreate();
    ThruPut(id, &record);
    return id;
  }

  /// A component of one pad around a hole.
  void drilledPart(const char* name, int halfSize) {
    const int holes = LevFind("DRILL");
    DbLev layer = *LevGetPtr(holes);
    layer.flags = kLayerDrill;
    LevPut(holes, &layer);
    DbThru padstack{};
    padstack.name = NameCreate(name);
    padstack.level[holes] = {halfSize, halfSize, halfSize, halfSize, 0, kShapeRound, 0, 0};
    const int id = ThruCreate();
    ThruPut(id, &padstack);
    board.component(name, {halfSize, 0}).pad({0, 0}, id);
  }

  static std::string fileText(const char* name) {
    std::string text;
    platform::readFile(name, text);
    return text;
  }
};

}  // namespace

TEST_F(SheetEdits, OnlySelectedColumnsAndFilledFieldsChange) {
  openSheet(kSpacingSheet);
  const DbLev before = *LevGetPtr(2);
  click(kHeading, 1);
  alsoClick(kHeading, 2);
  // Both columns are selected, yet one field gets a value: -5 is refused, 20 goes in, and the
  // untouched via spacing has to keep its old value.
  edit("set 54511 -5, click 31340, set 54511 20, click 31340");
  EXPECT_EQ(lastBox(), "Track to track must be a length of 0 or more.");
  EXPECT_EQ(cell(1, 1), "20");
  EXPECT_EQ(LevGetPtr(2)->trackToVia, before.trackToVia);
  choose(cmd::kUndo);
  EXPECT_EQ(LevGetPtr(2)->trackToTrack, before.trackToTrack);
}

TEST_F(SheetEdits, StrategiesChangeAndTheBoardCountsAsModified) {
  openSheet(kRouteStrategySheet);
  changeHeader([](dbView& header) { header.modified = 0; });
  click(2, 0);
  edit("set 54701 " + std::string(40, 'n') +
       ", set 54743 501, click 31340, set 54743 200, click 54722, click 31340");
  EXPECT_EQ(script::boxes()[1].text, "Width: enter a number from 50 to 500.");
  EXPECT_EQ(lastBox(), messageText(texts::shared::kCut, std::string(31, 'n')));
  EXPECT_EQ(cell(2, 1), "200,  120");
  EXPECT_EQ(cell(2, 3), "Whole board");
  EXPECT_TRUE(header().modified);
  choose(cmd::kUndo);
  EXPECT_EQ(cell(2, 0), "2 Sweep 2");

  openSheet(kStrategyLayerSheet);
  click(1, 0);
  edit("set 54810 0, set 54833 51, click 31340");
  EXPECT_EQ(cell(1, 1) + cell(1, 3), "No51 Horizontal");

  openSheet(kPlaceStrategySheet);
  click(3, 0);
  edit("set 55550 1, click 55554, set 55593 0, click 31340, set 55593 12, click 31340");
  EXPECT_EQ(cell(3, 1) + cell(3, 2) + cell(3, 5), "YesAssign clusters12");
}

TEST_F(SheetEdits, SweepsLeaveTheRunningEntryAlone) {
  openSheet(kSweepSheet);
  changeHeader([](dbView& header) { header.strategyEntry = 3; });
  freshPictureOf(sheet);
  click(6, 0);
  edit("set 55297 1, click 55270, click 31340");
  EXPECT_EQ(cell(6, 1) + cell(6, 6), "DoneFanout");
  EXPECT_EQ(cell(16, 1), "No");
  EXPECT_EQ(header().strategyEntry, 3);
}

TEST_F(SheetEdits, PinsOfTwoPackagesGetGroupsButNoCommonName) {
  package("A", 1), package("B", 1);
  openSheet(kPackageSheet);
  click(1, 0);
  alsoClick(3, 0);
  // With two pins selected the name step cannot be carried out and counts as the one fault. 150 is
  // refused, then 100 and 5000 go in.
  script::dialog(
      "set 55311 C, set 55381 150, click 31340, set 55381 100, set 55351 5000, click 31340");
  choose(cmd::kProperties);
  EXPECT_EQ(script::faults().size(), 1u);
  EXPECT_EQ(cell(2, 0) + cell(3, 3) + cell(3, 4), "Package B1005000");
}

// The file gives sizes in inches, so 6000 units are written as 0.10000 and 4560 as 0.07600. An
// oval is read back as an oblong, and that change of the shown shape proves that the load took
// effect and that Undo reverses it.
TEST_F(SheetEdits, AperturesGoIntoAFileAndComeBack) {
  aperture(10, kShapeAnnulus, 6000, 4560);
  aperture(11, kShapeOval, 1200, 600);
  openSheet(kApertureSheet);
  script::files({"list.APP"});
  choose(cmd::kSaveApertures);
  EXPECT_NE(fileText("list.APP")
                .find("D10   Donut     0.10000  0.07600   TH      0    0.0000      D10      0\r\n"),
            std::string::npos);
  script::files({"list.APP"});
  choose(cmd::kLoadApertures);
  EXPECT_EQ(cell(1, 3), "OBLONG");
  choose(cmd::kUndo);
  EXPECT_EQ(cell(1, 3), "OVAL");
  script::files({"missing/list.APP"});
  choose(cmd::kSaveApertures);
  EXPECT_TRUE(lastBox().starts_with("Unable to save"));
}

// The bad line is the third one, after a unit line and a sound aperture D20. The count of 0 shows
// that D20 is not kept either: the file is taken whole or not at all.
TEST_F(SheetEdits, OneBadLineOfAperturesChangesNothing) {
  const std::string rest = " TH 0 0.0 D1 0";
  for (const std::string& bad :
       Texts{"D9 Round 1 1" + rest, "D2002 Round 1 1" + rest, "D12 Round 1e30 1" + rest,
             "D12 Round -1 1" + rest, "D12 " + std::string(900, 'x') + " 1 1" + rest, "D12 Round 1",
             "%METRIC", "what"}) {
    LogReset();
    std::ofstream("bad.APP") << "%imperial\nD20 Round 0.01 0.01" << rest << "\n" << bad << "\n";
    EXPECT_EQ(GerberAppRead("bad.APP", 1), 0) << bad;
    EXPECT_EQ(header().dcodeCount, 0);
    EXPECT_NE(fileText("VANTRY.LOG").find("line 3"), std::string::npos) << bad;
  }
}

TEST_F(SheetEdits, ANewApertureTakesAFreeNumberAndItsShapesSizes) {
  prefs.maxApertures = 5000;
  aperture(10, kShapeRound, 600, 600);
  aperture(2001, kShapeRound, 600, 600);
  openSheet(kApertureSheet);
  // The new aperture gets the free number 11, between 10 and 2001, and so lands in row 1. An inner
  // diameter of 50 equals the outer one and is refused; 30 passes.
  edit("click 62440, set 62491 50, set 62494 50, click 31340, set 62494 30, click 31340",
       cmd::kNewItem);
  EXPECT_EQ(lastBox(), "The inner diameter must be smaller than the outer one.");
  EXPECT_EQ(cell(1, 0) + cell(1, 1) + cell(1, 2) + cell(1, 3), "D115030THERMAL RELIEF");
  click(1, 0);
  choose(cmd::kDelete);
  EXPECT_EQ(grid().rowCount(), 2);
}

TEST_F(SheetEdits, AnApertureKeepsTheSizesThatNobodyTouched) {
  // Without decimals 1181 units, or 19.68 mils, would show as 20 and read back as 1200. A size
  // must therefore stay as stored unless its field was changed.
  changeHeader([](dbView& header) { header.displayDigits = 0; });
  const int id = aperture(10, kShapeRectangle, 1181, 2362);
  openSheet(kApertureSheet);
  click(0, 0);
  edit("set 62421 d12, click 31340");
  EXPECT_EQ(cell(0, 0), "D12");
  EXPECT_EQ(apertureOf(id).width, 1181);
  EXPECT_EQ(apertureOf(id).height, 2362);
}

TEST_F(SheetEdits, AnEnlargedWindowIsShownAndEnteredAsThePersonMeansIt) {
  openSheet(kRouteStrategySheet);
  // While fatMap is set, an entered size is enlarged before it is stored: a width of 400 becomes
  // 500 and a height of 100 becomes 140. fatMapSaved keeps the sizes as they were entered.
  fatMap = 1;
  click(0, 0);
  edit("set 54743 400, set 54745 100, click 31340");
  EXPECT_EQ(strategyOf({0}).mapWidth, 500);
  EXPECT_EQ(strategyOf({0}).mapHeight, 140);
  EXPECT_EQ(fatMapSaved[0], 400);
  edit("set 54749 30, click 31340");
  EXPECT_EQ(strategyOf({0}).mapHeight, 140) << "a size that was not touched has crept";
  EXPECT_EQ(fatMapSaved[1], 100);
  // This global outlives the test. The checks above are EXPECTs, which do not return early, so a
  // failed one still lets the reset run.
  fatMap = 0;
}

TEST_F(SheetEdits, DrillSymbolsStayDistinct) {
  drilledPart("A", 600), drilledPart("B", 900);
  openSheet(kDrillSheet);
  click(1, 0);
  edit("set 62351 21, click 31340, set 62351 1, click 31340, click 31342", cmd::kDrillSymbol);
  EXPECT_EQ(script::boxes().size(), 2u);
  EXPECT_EQ(lastBox(), "Symbol already used");
}

TEST_F(SheetEdits, ADrillSizeKeepsItsTextsWhileItsHolesAreAway) {
  drilledPart("A", 600), drilledPart("B", 900);
  openSheet(kDrillSheet);
  click(1, 0);
  edit("set 62351 H, set 62355 0.05, set 62359 PRESSFIT, click 31340", cmd::kDrillSymbol);
  const auto sizes = [] { return std::span(boardHeader().drillSymbol).subspan(1, 2); };
  // Deletes the part in row 1, whose hole size then leaves the sheet, edits the remaining size and
  // brings the part back. The Undo reverses the deletion and not the symbol edit, which is why the
  // second row returns while the first size keeps its new symbol. A failed ASSERT in here leaves
  // the lambda, not the test.
  const auto editOtherMeanwhile = [&](const std::string& fields) {
    openSheet(kComponentSheet);
    click(1, 0), choose(cmd::kDelete);
    openSheet(kDrillSheet);
    ASSERT_EQ(grid().rowCount(), 1);
    click(0, 0), edit(fields + "click 31340", cmd::kDrillSymbol);
    choose(cmd::kUndo);
    ASSERT_EQ(grid().rowCount(), 2);
    EXPECT_STREQ(NameStr(sizes()[1].tolerance), "0.05");
    EXPECT_STREQ(NameStr(sizes()[1].plating), "PRESSFIT");
  };
  editOtherMeanwhile("set 62355 0.1, ");
  EXPECT_EQ(sizes()[1].symbol, 'H');
  // Now the remaining size takes H while its holder is away, so the returning size has to give way
  // with another symbol.
  editOtherMeanwhile("set 62351 H, ");
  EXPECT_EQ(sizes()[0].symbol, 'H');
  EXPECT_NE(sizes()[1].symbol, 'H');
}

TEST_F(SheetEdits, DeletingAMarkerHidesNoOther) {
  // The marker at 180 has flag 4 and is not listed. Deleting the one at 60 has to leave that flag
  // on its own marker, so that the single row left is x = 120, shown as 2.
  for (const int x : {60, 120, 180}) {
    DbError marker{};
    marker.x = x, marker.type = 2, marker.flags = x == 180 ? 4 : 0;
    DbErrorPut(DbErrorCreate(), &marker);
  }
  openSheet(kErrorSheet);
  click(0, 0);
  choose(cmd::kDelete);
  ASSERT_EQ(grid().rowCount(), 1);
  EXPECT_EQ(cell(0, 0), "[2,0]");
}

TEST_F(SheetEdits, ATextIsCopiedUnderAFreeNameAndDeleted) {
  board.text("hello", {100, 100});
  openSheet(kTextSheet);
  click(0, 0);
  choose(cmd::kNewItem);
  ASSERT_EQ(grid().rowCount(), 2);
  EXPECT_NE(cell(0, 0), cell(1, 0));
  EXPECT_NE(textRecord(1).uid, textRecord(2).uid);
  EXPECT_EQ(selection().size(), 1u);
  choose(cmd::kDelete);
  EXPECT_EQ(lastBox(), "Delete the text \"hello\"?");
  EXPECT_EQ(grid().rowCount(), 1);
}

/// Also where there is hardly room for a number.
TEST_F(SheetEdits, CopiesOfWhatHasALongNameAreCountedOn) {
  board.text("hello", {100, 100});
  openSheet(kTextSheet);
  std::set<int> names;
  // Each length renames text 1 and makes 12 copies of it, so the board ends with 1 + 5 * 12 = 61
  // texts, whose names must all differ.
  for (const int length : {126, 127, 253, 254, 255}) {
    DbText text;
    TextGet(1, &text), text.name = NameCreate(std::string(length, 'A').c_str()), TextPut(1, &text);
    for (int copy = 1; copy <= 12; ++copy) selectRows({{1}}, -1), choose(cmd::kNewItem);
    names.clear();
    for (int id = 1; id <= header().textCount; ++id) TextGet(id, &text), names.insert(text.name);
    EXPECT_EQ(names.size(), size_t(header().textCount)) << length;
  }
  EXPECT_EQ(names.size(), 61u);
}

TEST_F(SheetEdits, DeletingAPadRenumbersAllThatNamesALaterOne) {
  const int u1 = part("U1", 5), u2 = part("U2", 3, {1000, 4000}),
            footprint = CompGetPtr(u1)->footprint;
  for (const int pad : {3, 4, 5})
    board.connect({u1, pad}, {u2, pad - 2}, ("N" + std::to_string(pad)).c_str());
  padObstacle(footprint, 3), padObstacle(footprint, 4), padObstacle(-u1, 5);
  givePackage({u1}, 5);  // it would know the others' pins
  for (const int16_t pad : {3, 4}) {
    const DbAttr former{kAttrFormerName,
                        kKindFootprint,
                        kPinOfComponent,
                        0,
                        int16_t(footprint),
                        pad,
                        NameCreate(pad == 3 ? "c" : "d"),
                        0,
                        0,
                        {}};
    AttrPut(&former);
  }
  // Puts what refers to the pads from 3 on into one line, so that a single comparison covers the
  // package, nets, tied obstacles and former names before the deletion, after it and after Undo.
  const auto state = [&] {
    std::string text = CompGetPtr(u1)->package != 0 ? " package" : "";
    for (int pad = 3; pad <= padsOf(u1); ++pad) {
      text += " " + pinText(u1, pad);
      for (const int net : netsAtPin(u1, pad)) text += nameOf(kKindNet, net);
    }
    for (int pad = 3; pad <= 5; ++pad) {
      for (const int id : obstaclesOf(-u1))
        if (tiedPinOf(*ObsGetPtr(id)) == pad)
          text += (ObsGetPtr(id)->owner < 0 ? " own" : " obs") + std::to_string(pad);
      for (const DbAttr& former : attributesOf(0, kKindFootprint, footprint, pad))
        text += " " + nameText(former.name) + std::to_string(pad);
    }
    return text;
  };
  const std::string before = state();
  openSheet(kFootprintSheet);
  click(4, 0);
  ASSERT_EQ(selection(), Texts{"Pad 3"});
  choose(cmd::kDelete);
  // What belonged to pad 3 drops out of the line, and so does the package. Pad 4 becomes pad 3
  // with N4, its obstacle and its former name d; pad 5 becomes pad 4 with N5 and the component's
  // own obstacle. The pins still read U1.4 and U1.5, since the pads keep their names when their
  // numbers move.
  EXPECT_EQ(state(), " U1.4N4 U1.5N5 obs3 d3 own4");
  choose(cmd::kUndo);
  EXPECT_EQ(state(), before);
}

TEST_F(SheetEdits, WhatIsUsedIsNotDeletedAndTheQueryWindowTellsWhy) {
  part("U1", 1);
  openSheet(kFootprintSheet);
  click(1, 0);
  choose(cmd::kDelete);
  EXPECT_NE(SymFind("U1"), 0);
  EXPECT_NE(queryText().find("Used by component \"U1\""), std::string::npos);
}

TEST_F(SheetEdits, PadsGoFromLayerToLayerAndPadstacksAreCopied) {
  const int id = padstack("P1", 600);
  ThruGetPtr(id)->level[1].angle = kQuarterTurn / 2;
  openSheet(kPadstackSheet);
  SendProbe(kKindPadstack, id, 0, 0);
  // Copies the pad of layer 1 to layer 2, wider by 10 mils: 1200 + 600 = 1800. The angle is taken
  // over as it is.
  edit("choose 64191 1, choose 64194 2, set 64197 10, click 31340", cmd::kCopyPadstackLayer);
  EXPECT_EQ(widthOf(ThruGetPtr(id)->level[2]), 1800);
  EXPECT_EQ(ThruGetPtr(id)->level[2].angle, kQuarterTurn / 2);
  choose(cmd::kNewItem);
  ASSERT_NE(ThruFind("P2"), 0);
  choose(cmd::kDelete);
  EXPECT_EQ(ThruFind("P2"), 0);
  EXPECT_NE(ThruFind("P1"), 0);
}

TEST_F(SheetEdits, PadstacksThatClashInALibraryGetNamesOfTheirOwn) {
  {
    // The library is built on a board of its own in this scope. Afterwards the test's board has to
    // be made active again before padstacks are added to it.
    const Board library("library");
    padstack("P", 100);
    ASSERT_TRUE(DbSave("pads.llb", 0));
  }
  board.activate();
  const int first = padstack("P", 200), second = padstack("P_1", 300),
            database = GetActiveDatabase();
  openSheet(kPadstackSheet);
  selectRows({{first, kWholeRecord}, {second, kWholeRecord}}, -1);
  script::files({platform::fullName("pads.llb")});
  script::dialog("click 64128");
  edit("click 31340", cmd::kSavePadstack);
  ASSERT_EQ(GetActiveDatabase(), database);
  ASSERT_TRUE(DbLoadExtended("pads.llb", 0));
  // The library's P stays. The board's P cannot become P_1, since that name is being saved too, so
  // it turns into P_2. The half sizes tell which record is which.
  for (const auto& [name, half] : {std::pair{"P", 100}, {"P_2", 200}, {"P_1", 300}}) {
    ASSERT_NE(ThruFind(name), 0) << name;
    EXPECT_EQ(ThruGetPtr(ThruFind(name))->level[1].left, half) << name;
  }
  DeleteActiveDatabase();
}

TEST_F(SheetEdits, APadstackThatAColleagueSavesAtTheSameMomentIsNotReplacedUnasked) {
  {
    const Board library("library");
    // pads.llb is saved before P is added and theirs.llb after it, so the clash arises when the
    // colleague's file takes the place of the first.
    ASSERT_TRUE(DbSave("pads.llb", 0));
    padstack("P", 100);
    ASSERT_TRUE(DbSave("theirs.llb", 0));
  }
  board.activate();
  const int own = padstack("P", 200);
  openSheet(kPadstackSheet);
  selectRows({{own, kWholeRecord}}, -1);
  // Taken before the save starts, so the save has to wait. Half a second later the thread puts the
  // other file in place and gives up the turn, and the save must then go by the library as it is
  // now: it keeps the P of 100 and stores its own as P_1.
  auto turn = std::make_unique<platform::WritersTurn>("pads.llb");
  const auto colleague = std::async(std::launch::async, [&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    std::filesystem::rename("theirs.llb", "pads.llb");
    turn.reset();
  });
  script::files({platform::fullName("pads.llb")});
  script::dialog("click 64128");
  edit("click 31340", cmd::kSavePadstack);
  colleague.wait();
  ASSERT_TRUE(DbLoadExtended("pads.llb", 0));
  for (const auto& [name, half] : {std::pair{"P", 100}, {"P_1", 200}}) {
    ASSERT_NE(ThruFind(name), 0) << name;
    EXPECT_EQ(ThruGetPtr(ThruFind(name))->level[1].left, half) << name;
  }
  DeleteActiveDatabase();
}

TEST_F(SheetEdits, PropertiesOfComponentsKeepThemSelected) {
  for (const char* name : {"A", "B", "C"}) part(name, 1);
  openSheet(kComponentSheet);
  click(1, 0), alsoClick(2, 0);
  edit("click 31340");
  EXPECT_EQ(selection(), (Texts{"B", "C"}));
}

TEST_F(SheetEdits, AFootprintMadeFromNothingIsEditedAndDeleted) {
  padstack("P", 100), padstack("Q", 200);
  part("U1", 1);
  openSheet(kFootprintSheet);
  edit("click 31340", cmd::kNewItem);
  const int made = header().footprintCount;
  const auto title = [&] {
    return Texts{"Footprint " + std::string(nameOf(kKindFootprint, made))};
  };
  const int row = grid().rowCount() - 2;  // its pad is the last one
  click(row, 0);
  ASSERT_EQ(selection().size(), 2u);
  edit("click 31340");
  EXPECT_EQ(selection()[0], title()[0]);
  choose(cmd::kDelete);
  EXPECT_EQ(header().footprintCount, made - 1) << lastBox();
}

TEST_F(SheetEdits, AMarkerTellsWhoseTheObstacleIs) {
  const int u1 = part("U1", 2);
  const std::initializer_list<Point> box = {{0, 0}, {900, 0}, {900, 900}, {0, 900}};
  // The owner decides the wording: 0 is the board, -u1 the component, and a positive id the
  // footprint.
  for (const int owner : {0, -u1, int{CompGetPtr(u1)->footprint}}) {
    DbError marker{};
    marker.type = kErrPlacement, marker.x = boardHeader().errorCount, marker.kind1 = kKindObstacle;
    marker.object1 = board.obstacle(box, owner, owner ? kObsPlacementOutline : kObsBoardOutline);
    ObsGetPtr(marker.object1)->name =
        NameCreate(std::to_string(ObsGetPtr(marker.object1)->uid).c_str());
    DbErrorPut(DbErrorCreate(), &marker);
  }
  openSheet(kErrorSheet);
  EXPECT_EQ(cell(0, 2), "Board outline");
  EXPECT_EQ(cell(1, 2), "Placement outline of component \"U1\"");
  EXPECT_EQ(cell(2, 2), "Placement outline of footprint \"U1\"");
}

TEST_F(SheetEdits, AMarkerIsShownBesideItsSheetOrBeforeIt) {
  for (const int x : {1000, 2000}) {
    DbError marker{};
    marker.type = 1, marker.x = x;
    DbErrorPut(DbErrorCreate(), &marker);
  }
  openSheet(kErrorSheet);
  for (const int row : {0, 1}) {
    const bool isCovered = row == 1;
    // A sheet on a third of the width leaves the board in view and stays active. One that covers
    // the board window has to give way to it.
    platform::moveWindow(sheet, {0, 0, isCovered ? kWidth : kWidth / 3, kHeight}), script::settle();
    script::doubleClick(sheet, middleOf(row, 0)), script::settle();
    EXPECT_EQ(boardHeader().viewCentreX, row == 0 ? 1000 : 2000);
    EXPECT_EQ(activeWindow(), isCovered ? window : sheet);
  }
  script::pressKey(window, 'I', script::kNone), script::settle();
  EXPECT_EQ(boardHeader().viewCentreX, 2000) << "a zoom by key leaves it";
}

TEST_F(SheetEdits, DeletedErrorMarkersAreCountedInTheStatusLine) {
  for (int i = 0; i < 3; ++i) {
    DbError marker{};
    marker.type = 1, marker.x = i;
    DbErrorPut(DbErrorCreate(), &marker);
  }
  openSheet(kErrorSheet);
  click(kHeading, 0);
  choose(cmd::kDelete);
  EXPECT_EQ(header().errorCount, 0);
  EXPECT_EQ(std::string(Ui->block->status), messageText(texts::error_sheet::kDeleted, 3));
}

TEST_F(SheetEdits, ANewPadstackLibraryIsOfferedTheNextTimeAndABoardIsNone) {
  board.connect({part("U1", 1), 1}, {part("U2", 1, {3000, 0}), 1});
  const int first = padstack("P", 200), second = padstack("Q", 300), third = padstack("R", 400);
  const std::string library = platform::fullName("\u03BC.llb");
  ASSERT_TRUE(DbSave("board.llb", 0));
  openSheet(kPadstackSheet);
  selectRows({{first, kWholeRecord}}, -1);
  // The answers for the file picker are used in order: the board file is refused, then the new
  // library is taken.
  script::files({platform::fullName("board.llb")});
  script::files({library});
  edit("click 64128, click 64125", cmd::kSavePadstack);
  EXPECT_EQ(lastBox(), "Cannot save padstacks into a board file.");
  selectRows({{second, kWholeRecord}}, -1);
  // No file is named here: OK alone must go to the library of the last save.
  edit("click 31340", cmd::kSavePadstack);
  script::files({platform::fullName("other.llb")});
  edit("click 64125", cmd::kSavePadstack);
  selectRows({{third, kWholeRecord}}, -1);
  edit("set 64123 " + library + ", click 31340", cmd::kSavePadstack);
  ASSERT_TRUE(DbLoadExtended(library.c_str(), 0));
  EXPECT_TRUE(ThruFind("P") && ThruFind("Q") && ThruFind("R")) << lastBox();
  EXPECT_EQ(header().footprintCount, 0);
  DeleteActiveDatabase();
}

TEST_F(SheetEdits, APadIsAddedWithItsObstacleAndAFootprintCopiedWithAllItsDrawing) {
  const int stack = padstack("P1", 600), footprint = CompGetPtr(part("U1", 2))->footprint;
  changeFootprint(footprint, [&](DbSym& record) {
    record.pad[1].padstack = record.pad[2].padstack = int16_t(stack);
  });
  padObstacle(footprint, 2);
  board.text("label", {0, 0}, footprint);
  openSheet(kFootprintSheet);
  click(3, 0);
  edit("click 31340", cmd::kNewItem);
  EXPECT_EQ(SymPads(footprint), 3);
  EXPECT_EQ(selection(), Texts{"Pad 3"});
  click(2, 0);
  alsoClick(3, 0);
  // With two pads selected the command copies the whole footprint, including both obstacles and
  // the text.
  edit("click 31340", cmd::kNewItem);
  ASSERT_NE(SymFind("U2"), 0);
  EXPECT_EQ(obstaclesOf(SymFind("U2")).size(), 2u);
  EXPECT_EQ(textsOf(SymFind("U2")).size(), 1u);
  EXPECT_EQ(obstaclesOf(footprint).size(), 2u);
}
