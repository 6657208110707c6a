// Error markers, measuring, the datum and the drill chart.
#include "tests/editor/tools/at_work.h"

namespace {

class SmallTools : public AtWork {
 protected:
  static void mark(Point at) {
    // Starts zeroed, so that the fields not set here hold no stray values.
    DbError marker{};
    marker.x = at.x, marker.y = at.y, marker.type = 1;
    DbErrorPut(DbErrorCreate(), &marker);
  }
};

TEST_F(SmallTools, AMarkerIsPickedFromATenthOfAnInch) {
  mark({1000, 1000});
  start(kErrorTool);
  // The limit itself still counts: 6001 units away picks nothing, 6000 picks the marker. The miss
  // comes first, while no record exists yet.
  for (const int away : {6001, 6000}) {
    // The place is set in board units, past the mouse, because a pixel could not tell two places
    // one unit apart.
    Ui->mouseX = 1000 + away, Ui->mouseY = 1000;
    WinGraph(IDM_SELECT);
    EXPECT_EQ(AltGetMax(), away == 6000);
  }
  EXPECT_TRUE(status().starts_with(LangStr(ErrorTypeName(1)))) << status();
  command(cmd::kDelete);
  EXPECT_EQ(header().errorCount, 0);
}

TEST_F(SmallTools, MarkersAreVisitedInTurnAndDeletedInOneStep) {
  mark({1000, 1000}), mark({9000, 4000});
  start(kErrorTool);
  // With two markers the third step comes round to the first again.
  for (const int id : {1, 2, 1}) {
    command(cmd::kNextError);
    EXPECT_EQ(AltGetFirst(kKindError), id);
  }
  // One call deletes both markers, and the single undo below has to bring both back.
  ASSERT_EQ(ErrorSelectArea(0), 1);
  EXPECT_EQ(header().errorCount, 0);
  command(cmd::kUndo);
  EXPECT_EQ(header().errorCount, 2);
}

TEST_F(SmallTools, AMeasuredWayMayFoldBack) {
  prefs.snapToGridMeasure = 1;
  changeHeader([](dbView& header) { header.visibleGridX = header.visibleGridY = 200; });
  start(kMeasureTool);
  const auto untouched = picture();
  // The legs are 1000, 0 and 600, so the total is 1600 although the end lies only 400 from the
  // start. The repeated click adds a leg of no length.
  clicks({{1000, 4000}, {2000, 4000}, {2000, 4000}, {1400, 4000}});
  const std::string leg = UiUnitsFromBase(600), total = UiUnitsFromBase(1600);
  EXPECT_EQ(Ui->block->promptPrefix,
            "Select Next Point:   DIST: " + leg + ",  TOTAL: " + total + "   ");
  command(IDM_LET_GO);
  EXPECT_TRUE(picture() == untouched);
}

TEST_F(SmallTools, TheBoardShiftsUntilTheDatumIsOnAllGrids) {
  start(kPinTool), command(kDatumTool);
  changeHeader([](dbView& header) {
    // The grids of 1000 and 2500 meet every 5000. From {7000, 2000} the nearest common point is
    // {5000, 0}, so the whole board shifts by -2000 both ways and U2 goes from {6000, 3000} to
    // {4000, 1000}.
    header.routingGrid = header.detailGridX = 1000, header.placementGridX = 2500;
    header.modified = 0;
  });
  Ui->snappedX = 7000, Ui->snappedY = 2000;
  WinGraph(IDM_SELECT);
  EXPECT_EQ((Point{header().datumX, header().datumY}), (Point{5000, 0}));
  EXPECT_EQ(originOf(u2), (Point{4000, 1000}));
  EXPECT_TRUE(header().modified);
  command(IDM_LET_GO);
  EXPECT_EQ(Ui->tool, kPinTool);
}

TEST_F(SmallTools, AMarkThatIsPutWhereItIsLeavesNothingToSaveAndTheLastEditToUndo) {
  start(kTextTool);
  const StoredBoard before;
  clicks({{4000, 800}, {4500, 1300}});
  command(kDrillChartTool), click({8000, 4000});
  // Cleared once the chart has its place, so that only the repetitions below could set it again.
  changeHeader([](dbView& header) { header.modified = 0; });
  command(kDrillChartTool), click({8000, 4000});
  script::dialog(kOk), command(cmd::kDrillChartSettings);
  command(kDatumTool), click({0, 0});
  EXPECT_FALSE(header().modified);
  expectUndoTo(before);
}

TEST_F(SmallTools, TheDrillChartIsPlacedAndSized) {
  start(kDrillChartTool);
  click({8000, 4000});
  EXPECT_EQ((Point{header().drillChartX, header().drillChartY}), (Point{8000, 4000}));
  const int size = header().drillSymbolSize;
  // Two answers in a row: the width of 0 is refused with a message, and the dialog stays open for
  // 1200. The symbol size must come through unchanged.
  script::dialog("set 62225 0, " + kOk + ", set 62225 " + BaseToStr(1200) + ", " + kOk);
  command(cmd::kDrillChartSettings);
  EXPECT_EQ(script::boxes().back().text, LangStr(62277));
  EXPECT_EQ((Point{header().drillSymbolSize, header().drillSymbolLineWidth}), (Point{size, 1200}));
}

}  // namespace
