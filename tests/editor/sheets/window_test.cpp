/*
 * Drives the sheets as a person would, with menu commands, clicks, drags and keys, and checks
 * selection, scrolling, undo and printed files. The tests on SheetSession build a small board,
 * open a sheet and read back its rows or the shared Ui record, which describes the current window.
 * Answers for dialogs, boxes and file choosers are queued before the command that needs them. The
 * last test starts the whole editor instead of using the session.
 */
#include <chrono>
#include <filesystem>
#include <thread>

#include "editor/edits/commit.h"
#include "editor/shell/menus/menu_bar.h"
#include "platform/files.h"
#include "platform/menus.h"
#include "platform/pointer.h"
#include "sheet_session.h"
#include "support/displays.h"
#include "support/editor_run.h"
#include "zibdb/edit_level.h"

namespace script = platform::script;
using Sheets = SheetSession;

TEST_F(Sheets, AllOpenAndTakeEveryCommandWithAndWithoutASelection) {
  board.connect({part("U1", 3), 1}, {part("U2", 2, {4000, 2000}), 2});
  board.text("hello", {100, 100});
  package("P", 2);
  choose(kQueryWindow);
  // Kinds advance by two, and max lifts the step after the statistics window to kLayerSheet at
  // least.
  for (int kind = kStatisticsWindow; kind <= kDrillSheet;
       kind = std::max(kind + 2, int{kLayerSheet})) {
    if (kind == kQueryWindow || kind == kColorSheet || kind == kPostProcessSheet) continue;
    SCOPED_TRACE(kind);
    openSheet(kind);
    for (const bool selects : {false, true}) {
      for (const int id :
           std::initializer_list<int>{IDM_CONTEXT_MENU, cmd::kProperties, cmd::kFind,
                                      cmd::kSelectRelatedRows, cmd::kNewItem, cmd::kDelete}) {
        if (selects) click(kHeading, 0);
        script::answer(platform::Answer::Cancel);
        choose(id);
        EXPECT_EQ(AltGetDepth(), 0) << id;
      }
    }
    platform::sendMessage(sheet, platform::WM_CLOSE);
  }
}

TEST_F(Sheets, ClicksSelectCellsColumnsAndGroups) {
  openSheet(kSweepSheet);
  click(1, 2);
  // Bit n stands for column n, and one mask serves all selected rows: column 2 gives 0b100, and
  // the two Ctrl clicks in column 3 widen it to 0b1100 for both rows.
  EXPECT_EQ(Ui->columnMask, 0b100);
  alsoClick(1, 3);
  alsoClick(2, 3);
  EXPECT_EQ(selection(), (Texts{"Pass 1", "Pass 2"}));
  EXPECT_EQ(Ui->columnMask, 0b1100);
  // Row 5 is the second title, after title 0 and passes 1 to 4. A click on its column 0 takes its
  // four passes too, which makes 5 rows.
  click(5, 0);
  EXPECT_EQ(Ui->selectedCount, 5);
  click(kHeading, 5);
  EXPECT_EQ(Ui->selectedCount, 45) << "nine strategies, each with its title and four passes";
  EXPECT_EQ(Ui->columnMask, 0b100000);
  choose(cmd::kSelectNone);
  EXPECT_EQ(selection(), Texts());
}

// The hand holds the button for a while, and moves by a pixel.
TEST_F(Sheets, ASlowClickOnAHeadingIsAClickAndABlockBeginsWithTheTopRow) {
  for (int i = 100; i < 200; ++i) part(("U" + std::to_string(i)).c_str(), 1);
  openSheet(kComponentSheet);
  for (int i = 0; i < 50; ++i)
    platform::sendMessage(sheet, platform::WM_VSCROLL, platform::kLineDown);
  const auto drag = [&](platform::Point from, platform::Point to) {
    script::pressButton(sheet, from);
    // The wait outlasts half the double-click time, so that the press is held and not a quick
    // click.
    std::this_thread::sleep_for(std::chrono::milliseconds(platform::doubleClickTime() / 2 + 50));
    script::moveMouse(sheet, to);
    script::releaseButton(sheet, to), script::settle();
    return selection();
  };
  const platform::Point heading = middleOf(50 - 1, 4), row = middleOf(52, 4);
  EXPECT_EQ(drag(heading, {heading.x + 1, heading.y}).size(), 100u) << "a click selects the column";
  // A drag that starts on the heading begins its block with row 50, the first in sight after fifty
  // lines of scrolling, not with row 0.
  EXPECT_EQ(drag(heading, row), (Texts{"U150", "U151", "U152"}));
}

TEST_F(Sheets, TheCornerSelectsWhatCanBeSelectedAndThenNothing) {
  part("U1", 2);
  openSheet(kFootprintSheet);
  click(kHeading, 0);
  EXPECT_EQ(selection(), (Texts{"Footprint U1", "Pad 1", "Pad 2"}));
  click(kHeading, 0);
  EXPECT_EQ(selection(), Texts());
}

TEST_F(Sheets, RowsAreChosenByAPatternOfTheirNames) {
  for (const char* name : {"DIP8", "DIP9", "SO8"}) package(name, 1);
  openSheet(kPackageSheet);
  // The question mark stands for one character, so DIP8 and DIP9 match and SO8 does not. The pad
  // row of a match is selected with it.
  edit("click 31340, set 50302 DIP?, click 31340", cmd::kFind);
  EXPECT_EQ(selection(), (Texts{"Package DIP8", "Pad 1", "Package DIP9", "Pad 1"}));
}

TEST_F(Sheets, EachOpensWhollyInSightAndWithItsOwnMenuAndPrompt) {
  open();
  const platform::Rect area = platform::windowRect(ClientWindow);
  for (const int kind : {kNetSheet, kErrorSheet, kTextSheet, kDrillSheet}) {
    choose(kind);
    const platform::Rect place = platform::windowRect(activeWindow());
    EXPECT_LE(place.right, area.right) << kind;
    EXPECT_LE(place.bottom, area.bottom) << kind;
    EXPECT_EQ(platform::isItemEnabled(menuBar(), cmd::kFind),
              kind == kNetSheet || kind == kTextSheet);
    EXPECT_STRNE(Ui->block->status, "") << kind;
  }
}

TEST_F(Sheets, ADraggedBlockIsSelected) {
  openSheet(kSweepSheet);
  script::pressButton(sheet, middleOf(3, 4));
  // Dragged up and to the left, so the corners arrive in reverse order and must still give rows 1
  // to 3 and columns 2 to 4, bits 2 to 4 of the mask.
  script::moveMouse(sheet, middleOf(1, 2));
  script::settle();
  EditCommand(IDM_END_DRAG);  // a script is too quick for its release to be more than a click
  script::releaseButton(sheet, middleOf(1, 2));
  script::settle();
  EXPECT_EQ(selection(), (Texts{"Pass 1", "Pass 2", "Pass 3"}));
  EXPECT_EQ(Ui->columnMask, 0b11100);
}

TEST_F(Sheets, CancelCostsNobodyTheirUndo) {
  board.connect({part("U1", 3), 1}, {part("U2", 2, {4000, 2000}), 2}, "A");
  board.text("hello", {100, 100});
  package("P", 2);
  open();
  for (int kind = kStatisticsWindow; kind <= kDrillSheet;
       kind = std::max(kind + 2, int{kLayerSheet})) {
    if (kind == kQueryWindow) continue;
    for (const int id : {cmd::kProperties, cmd::kFind, cmd::kNewItem}) {
      SCOPED_TRACE(std::to_string(kind) + " " + std::to_string(id));
      DbNet net = *NetGetPtr(NetFind("A"));
      const int before = net.weight++;
      AltPush();
      AltPut(kKindNet, NetFind("A"), 0, &net);
      commitEdit();
      openSheet(kind);
      choose(cmd::kSelectNone);
      if (id == cmd::kProperties) click(kHeading, 0);
      choose(id);  // what opens is left by its way out
      choose(kDesignWindow);
      // The last edit must still be the new weight: a cancelled command that left an entry of its
      // own would be undone instead, and the weight would stay raised.
      choose(cmd::kUndo);
      EXPECT_EQ(NetGetPtr(NetFind("A"))->weight, before);
      platform::destroyWindow(sheet);
    }
  }
}

TEST_F(Sheets, ADeletedPartComesBackAfterANewOneWasCancelled) {
  board.connect({part("U1", 3), 1}, {part("U2", 2, {4000, 2000}), 2}, "A");
  openSheet(kComponentSheet);
  click(1, 0);
  choose(cmd::kDelete);
  ASSERT_EQ(CompFind("U2"), 0);
  choose(cmd::kSelectNone);
  edit("click 31342", cmd::kNewItem);
  // The new part was given up, so the newest edit is still the deletion; undoing it must restore
  // the connection of pin 2 as well as the part.
  choose(cmd::kUndo);
  ASSERT_EQ(grid().rowCount(), 2);
  EXPECT_EQ(netsAtPin(CompFind("U2"), 2), std::vector{NetFind("A")});
}

TEST_F(Sheets, KeysScrollByPagesAndToTheEnds) {
  for (int i = 0; i < 100; ++i) Board::net(("N" + std::to_string(i)).c_str());
  openSheet(kNetSheet);
  const auto topAfter = [&](int key) {
    // The comma operator orders it: press, let the window catch up, then read topRow.
    return script::pressKey(sheet, key), script::settle(), Ui->topRow;
  };
  // A page keeps one row in sight: with 20 visible rows the top goes from 0 to 19. End then leads
  // to 100 - 20 = 80, the last full page.
  EXPECT_EQ(topAfter(platform::VK_NEXT), grid().visibleRows() - 1);
  EXPECT_EQ(topAfter(platform::VK_END), 100 - grid().visibleRows());
  EXPECT_EQ(pictureOf(sheet), freshPictureOf(sheet));
  EXPECT_EQ(topAfter(platform::VK_HOME), 0);
}

TEST_F(Sheets, RowsAndTheProbeFindEachOtherAlsoAfterSorting) {
  // Made in the order R10, R2, C1, but listed as C1, R2, R10, with numbers compared by value; a
  // row therefore does not follow from the component's id.
  const int r10 = part("R10", 2), r2 = part("R2", 2);
  part("C1", 2);
  board.connect({r10, 1}, {r2, 1}, "A");
  open();
  SendProbe(kKindComponent, r10, 0, 0);
  openSheet(kComponentSheet);
  EXPECT_EQ(selection(), Texts{"R10"});
  SendProbe(kKindNet, NetFind("A"), 0, 0);
  EXPECT_EQ(selection(), (Texts{"R2", "R10"}));
  click(0, 0);
  alsoClick(2, 0);
  EXPECT_EQ(selection(), (Texts{"C1", "R10"}));
  EXPECT_EQ(WinBlockOf(window)->record.probed.id, CompFind("C1"));
}

TEST_F(Sheets, AClickOnTheBoardFindsTheRow) {
  board.padstack(1, kShapeRound, 100, 100);
  part("R2", 2, {2000, 2000}), part("C1", 2, {6000, 3000});
  openSheet(kComponentSheet);
  choose(kDesignWindow);
  choose(kComponentTool);
  script::moveMouse(window, pixelOf(2000, 2000));
  script::click(window, pixelOf(2000, 2000));
  script::settle();
  EXPECT_EQ(selection(), Texts{"R2"});
  choose(kComponentSheet);
  EXPECT_EQ(AltGetDepth(), 0) << "the part in hand would swallow the sheet's next edit";
}

TEST_F(Sheets, LookingIsNoChangeOfTheBoard) {
  // Parts and nets are made against the order of their names, so that sorting on opening has work
  // to do and still must not count as a change.
  board.connect({part("U2", 3), 1}, {part("U1", 2, {4000, 2000}), 2}, "B");
  Board::net("A");
  open();
  for (const int kind : {kComponentSheet, kNetSheet, kObstacleSheet, kTextSheet, kApertureSheet,
                         kStatisticsWindow}) {
    changeHeader([](dbView& header) { header.modified = 0; });
    openSheet(kind);
    click(0, 0);
    EXPECT_FALSE(header().modified) << kind;
  }
}

TEST_F(Sheets, AnEditKeepsItsSelectionAndIsUndoneAfterASort) {
  for (const char* name : {"A", "B", "C", "D"}) part(name, 1);
  openSheet(kComponentSheet);
  for (const int row : {0, 1, 2}) alsoClick(row, 0);
  ASSERT_EQ(UiRouteCommand(IDM_LOAD_ALT), 1);
  for (const AltView& entry : editEntries(kKindComponent)) {
    DbComp component = *CompGetPtr(entry.id);
    component.name = NameCreate((std::string("Z") + NameStr(component.name)).c_str());
    putInEdit(kKindComponent, entry.id, &component, 0);
  }
  commitProperties(kKindComponent);
  EXPECT_EQ(selection(), (Texts{"ZA", "ZB", "ZC"}));
  platform::sendMessage(sheet, platform::WM_CLOSE);
  openSheet(kComponentSheet);
  ASSERT_EQ(cell(0, 0), "D");
  choose(cmd::kUndo);
  click(kHeading, 0);
  // Undo gives the names back but leaves the rows where the sort on reopening put them, so D stays
  // first.
  EXPECT_EQ(selection(), (Texts{"D", "A", "B", "C"}));
}

TEST_F(Sheets, NeitherSortUnderAModeNorDisturbTheCursorOfTheBoard) {
  part("B", 1), part("A", 1);
  openSheet(kComponentSheet);
  // Added behind the open sheet. Sorting would put it in row 0; the running mode holds that off,
  // so it is found in row 2, after A and B.
  part("0", 1);
  choose(kDesignWindow);
  Mode.choice = [](int) { return 0; };
  Ui->snappedX = 700;
  UBroadcastCommand(IDM_ALT_NOTIFY);
  EXPECT_EQ(Ui->snappedX, 700);
  script::settle();
  EXPECT_EQ(cell(2, 0), "0");
  Mode = {};
}

TEST_F(Sheets, PrintEachPageAsAJobAndThenEnd) {
  // Of 40 lines a page 34 are left for rows: 34 + 34 + 32 = 100. Exactly 34 rows fill one page
  // without an empty one after it.
  EXPECT_EQ(rowsByPage(100, 2, 40), (std::vector{34, 34, 32}));
  EXPECT_EQ(rowsByPage(34, 2, 40), std::vector{34});
  for (int i = 0; i < 80; ++i) Board::net(("N" + std::to_string(i)).c_str());
  openSheet(kNetSheet);
  choose(cmd::kPrint);
  EXPECT_EQ(lastBox(), "Select the rows that are to be printed.");
  click(kHeading, 0);
  for (const char* name : {"1.pdf", "2.pdf", "3.pdf"}) script::files({name});
  choose(cmd::kPrint);
  EXPECT_TRUE(std::filesystem::exists("2.pdf"));
  EXPECT_FALSE(std::filesystem::exists("3.pdf"));
}

TEST_F(Sheets, WithoutAPrinterAllPagesGoIntoOneFile) {
  setenv("PRINTER", "", 1);
  for (int i = 0; i < 80; ++i) Board::net(("N" + std::to_string(i)).c_str());
  openSheet(kNetSheet);
  const auto printTo = [&](const char* file) {
    click(kHeading, 0);
    script::files({file});
    choose(cmd::kPrint);
  };
  printTo("nets.pdf");
  std::string document;
  ASSERT_TRUE(platform::readFile("nets.pdf", document));
  EXPECT_NE(document.find("/Count 2"), document.npos);
  printTo("missing/nets.pdf");
  EXPECT_TRUE(lastBox().starts_with("Unable to save"));
  unsetenv("PRINTER");
}

TEST_F(Sheets, OneWithoutRowsToShowIsRefused) {
  for (int id = 1; id <= header().layerCount; ++id) {
    DbLev layer = *LevGetPtr(id);
    // Assignment drops the other flags, so no layer remains for routing and the sheet would have
    // no rows.
    layer.flags = kLayerDocument;
    LevPut(id, &layer);
  }
  choose(kSpacingSheet);
  EXPECT_EQ(windowOfKind(kSpacingSheet), nullptr);
  EXPECT_EQ(lastBox(), "The board has no layer that can be routed on.");
}

TEST_F(Sheets, RotationsAreReadAndWritten) {
  // Outside the range of rotations, and set again before each case, so it also shows that a
  // refused text leaves the result untouched.
  constexpr int kRefused = 99999;
  // Results are minutes of arc: -90 is -90 * 60 = -5400, and 10.5 is 10 * 60 + 30 = 630. Parts of
  // a minute are cut off, so 10.01 (600.6) gives 600 and a hair under 2 gives 119. Reading ends at
  // the apostrophe, hence 10 for 10'30. Minutes may reach 60 and the total 360 degrees.
  const std::pair<const char*, int> cases[] = {{"  ", 0},
                                               {"'", 0},
                                               {"-90", -5400},
                                               {"360", 21600},
                                               {"10 30'", 630},
                                               {"10.5", 630},
                                               {"10.01", 600},
                                               {"10'30", 10},
                                               {"0 60", 60},
                                               {"1.9999999999999999999", 119},
                                               {"-", kRefused},
                                               {"361", kRefused},
                                               {"360 1", kRefused},
                                               {"0 61", kRefused},
                                               {"21601'", kRefused},
                                               {"10 .5", kRefused},
                                               {"--5", kRefused},
                                               {"11111111111111111111", kRefused}};
  for (const auto& [text, expected] : cases) {
    int rotation = kRefused;
    EXPECT_EQ(ParseRotation(text, &rotation), expected != kRefused) << text;
    EXPECT_EQ(rotation, expected) << text;
  }
  EXPECT_EQ(rotationText(21599), "359 59'");
  changeHeader([](dbView& header) { header.rotationStep = 60, header.rotationGrid = 120; });
  EXPECT_EQ(NextRotation(21500), 21600);
}

TEST(SheetOnAnotherDisplay, HasRoomForItsLargerLetters) {
  useTwoDisplays();
  saveBoard("b.zib");
  startEditor("b.zib");
  send(kComponentSheet), script::settle();
  const EditGrid& grid = *gridOf(Ui->block);
  const int width = grid.tableWidth(), letter = grid.charWidth;
  platform::restoreWindow(ApplicWindow);
  platform::moveWindow(ApplicWindow, {2100, 100, 3300, 900}), script::settle();
  ASSERT_GT(grid.charWidth, letter);
  // Compares width per letter without dividing: from 400 at 8 a letter, a letter of 12 needs 600,
  // as 600 * 8 = 400 * 12.
  EXPECT_GE(grid.tableWidth() * letter, width * grid.charWidth);
  script::end();
}
