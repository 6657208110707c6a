#include <filesystem>

#include "sheet_session.h"
#include "zibdb/edit_level.h"

namespace script = platform::script;
using Sheets = SheetSession;

TEST_F(Sheets, AllOpenAndTakeEveryCommandWithAndWithoutASelection) {
  board.connect({part("U1", 3), 1}, {part("U2", 2, {4000, 2000}), 2});
  board.text("hello", {100, 100});
  package("P", 2);
  choose(kQueryWindow);
  for (int kind = kStatisticsWindow; kind <= kDrillSheet;
       kind = std::max(kind + 2, int{kLayerSheet})) {
    if (kind == kQueryWindow || kind == kColorSheet || kind == kPostProcessSheet) continue;
    SCOPED_TRACE(kind);
    openSheet(kind);
    for (const bool selects : {false, true}) {
      for (const int id :
           std::initializer_list<int>{IDM_CONTEXT_MENU, cmd::kProperties, cmd::kFind,
                                      cmd::kSelectShown, cmd::kNewItem, cmd::kDelete}) {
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
  EXPECT_EQ(Ui->columnMask, 0b100);
  alsoClick(1, 3);
  alsoClick(2, 3);
  EXPECT_EQ(selection(), (Texts{"Pass 1", "Pass 2"}));
  EXPECT_EQ(Ui->columnMask, 0b1100);
  click(4, 0);
  EXPECT_EQ(Ui->selectedCount, 4);
  click(kHeading, 5);
  EXPECT_EQ(Ui->selectedCount, 28);
  EXPECT_EQ(Ui->columnMask, 0b100000);
  choose(cmd::kSelectNone);
  EXPECT_EQ(selection(), Texts());
}

TEST_F(Sheets, TheCornerSelectsWhatCanBeSelectedAndThenNothing) {
  part("U1", 2);
  openSheet(kFootprintSheet);
  click(kHeading, 0);
  EXPECT_EQ(selection(), (Texts{"Footprint U1", "Pad 1", "Pad 2"}));
  alsoClick(kHeading, 0);
  EXPECT_EQ(selection(), Texts());
}

TEST_F(Sheets, KeysScrollByPagesAndToTheEnds) {
  for (int i = 0; i < 100; ++i) Board::net(("N" + std::to_string(i)).c_str());
  openSheet(kNetSheet);
  const auto topAfter = [&](int key) {
    return script::pressKey(sheet, key), script::settle(), Ui->topRow;
  };
  EXPECT_EQ(topAfter(platform::VK_NEXT), grid().visibleRows() - 1);
  EXPECT_EQ(topAfter(platform::VK_END), 100 - grid().visibleRows());
  EXPECT_EQ(pictureOf(sheet), freshPictureOf(sheet));
  EXPECT_EQ(topAfter(platform::VK_HOME), 0);
}

TEST_F(Sheets, RowsAndTheProbeFindEachOtherAlsoAfterSorting) {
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
  EXPECT_EQ(selection(), (Texts{"D", "A", "B", "C"}));
}

TEST_F(Sheets, NeitherSortUnderAModeNorDisturbTheCursorOfTheBoard) {
  part("B", 1), part("A", 1);
  openSheet(kComponentSheet);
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

TEST_F(Sheets, OneWithoutRowsToShowIsRefused) {
  for (int id = 1; id <= header().layerCount; ++id) {
    DbLev layer = *LevGetPtr(id);
    layer.flags = kLayerDocument;
    LevPut(id, &layer);
  }
  choose(kSpacingSheet);
  EXPECT_EQ(windowOfKind(kSpacingSheet), nullptr);
  EXPECT_EQ(lastBox(), "The board has no layer that can be routed on.");
}

TEST_F(Sheets, RotationsAreReadAndWritten) {
  constexpr int kRefused = 99999;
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
