// Outlines, texts and dimensions.
#include "tests/editor/tools/at_work.h"

namespace {

class Outlines : public AtWork {
 protected:
  // Obstacles are numbered from 1 and a new one gets the last number, so the count is also the
  // newest one's number.
  static Places newest() { return placesOf(ObsGetPtr(header().obstacleCount)); }

  /// Whichever way round and from wherever it is stored.
  static bool has(const Places& corners) {
    Places stored = newest();
    if (stored.front() == stored.back()) stored.pop_back();
    return std::ranges::is_permutation(stored, corners);
  }

  // The obstacle goes straight to the database before the tool starts. It becomes number 2, after
  // the board outline, and is no step that undo could take back.
  void startOn(std::initializer_list<Point> corners) {
    board.obstacle(corners);
    start(kObstacleTool);
  }
  void startOnSquare() {
    startOn({{7000, 500}, {9000, 500}, {9000, 2500}, {7000, 2500}, {7000, 500}});
  }
};

TEST_F(Outlines, TheFirstIsTheBoardsAndTheNextAFreeTrack) {
  // Takes away the outline that the board comes with, so the next one drawn has to become it.
  ObsDelete(1);
  start(cmd::kNewObstacle);
  clicks({{3000, 1000}, {5000, 1000}, {5000, 2500}});
  command(IDM_LET_GO);
  const DbObs& outline = *ObsGetPtr(1);
  EXPECT_EQ(std::tuple(+outline.kind, +outline.layer, outline.width), std::tuple(4, 0, 3000));
  // Letting go closes a board outline by itself; the free track drawn next stays open.
  EXPECT_EQ(newest(), (Places{{3000, 1000}, {5000, 1000}, {5000, 2500}, {3000, 1000}}));
  command(cmd::kNewObstacle), clicks({{3000, 2500}, {4000, 2500}}), command(IDM_LET_GO);
  ASSERT_EQ(header().obstacleCount, 2);
  EXPECT_EQ(ObsGetPtr(2)->kind, kObsTrack);
  // The free track moves up to number 1, so the outline drawn next is number 2.
  ObsDelete(1);
  command(cmd::kNewObstacle);
  clicks({{3000, 1000}, {5000, 1000}, {5000, 2500}}), command(IDM_LET_GO);
  EXPECT_EQ(ObsGetPtr(2)->kind, kObsBoardOutline) << "the board has none, whatever came before";
}

TEST_F(Outlines, LookingAtOneLeavesTheLastEditToBeUndone) {
  startOnSquare();
  const StoredBoard before;
  command(kTextTool), click({4000, 800}), click({4400, 1200});
  ASSERT_NE(StoredBoard(), before);
  command(kObstacleTool);
  // Three sides are picked and let go without a change. Had any of these made an undo step, the
  // moved text could no longer be restored.
  for (const Point at : Places{{8000, 500}, {8600, 2500}, {7000, 700}})
    click(at), command(IDM_LET_GO);
  expectUndoTo(before);
}

TEST_F(Outlines, UndoTakesBackACornerOrWhatWasReshaped) {
  startOnSquare();
  const StoredBoard before;
  // The reshaping is not finished yet, so undo drops it and puts the corner back.
  clicks({{7000, 500}, {6500, 1000}}), command(cmd::kUndo);
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(StoredBoard(), before);

  command(cmd::kNewObstacle);
  // The two undos take back one corner each and leave (3000, 1000), from which the line goes on.
  clicks({{3000, 1000}, {5500, 1000}, {5500, 2500}}), command(cmd::kUndo), command(cmd::kUndo);
  clicks({{5000, 1000}, {5000, 3000}}), command(IDM_LET_GO);
  EXPECT_EQ(newest(), (Places{{3000, 1000}, {5000, 1000}, {5000, 3000}}));
  // Once finished, the line as a whole is one step.
  expectUndoTo(before);
  command(cmd::kNewObstacle), click({3000, 1000}), command(cmd::kUndo);
  EXPECT_EQ(StoredBoard(), before);
}

TEST_F(Outlines, FinishClosesAtRightAnglesAlsoAfterAZoom) {
  start(cmd::kNewObstacle);
  const StoredBoard before;
  command(cmd::kZoomIn), command(IDM_LET_GO);
  clicks({{7000, 500}, {9000, 500}});
  // While a line is being drawn, this let-go ends just the zoom and not the line.
  point({8000, 2000}), command(cmd::kZoomIn), command(IDM_LET_GO);
  // Finishing adds (7000, 1500), level with the last corner and above the first, and then closes
  // the outline.
  click({9000, 1500}), command(cmd::kFinish);
  EXPECT_EQ(newest(), (Places{{7000, 500}, {9000, 500}, {9000, 1500}, {7000, 1500}, {7000, 500}}));
  expectUndoTo(before);
}

TEST_F(Outlines, CornersSnapToEighthsInEveryQuadrant) {
  start(kObstacleTool);
  // The end goes to the nearest point on the nearest of eight directions. (1000, 300) is less than
  // 22.5 degrees from the axis and gives (1000, 0); (1000, 600) is nearer the diagonal and gives
  // (800, 800), the mean of both.
  const std::pair<Point, Point> cases[] = {{{1000, 300}, {1000, 0}},  {{-1000, 200}, {-1000, 0}},
                                           {{1000, -200}, {1000, 0}}, {{-200, 1000}, {0, 1000}},
                                           {{1000, 600}, {800, 800}}, {{-1000, 600}, {-800, 800}}};
  for (const auto& [way, snapped] : cases) {
    command(cmd::kNewObstacle), clicks({{8000, 2000}, moved({8000, 2000}, way)});
    command(IDM_LET_GO);
    EXPECT_EQ(newest(), (Places{{8000, 2000}, moved({8000, 2000}, snapped)}));
  }
}

TEST_F(Outlines, AGrabbedSegmentGetsACornerOrMovesWhole) {
  prefs.anyAngleRouting = 1;
  startOnSquare();
  const StoredBoard before;
  // Grabbed in the middle, the upper side gets a new corner that follows the pointer.
  clicks({{8000, 2500}, {8000, 3500}}), command(IDM_LET_GO);
  EXPECT_TRUE(has({{7000, 500}, {9000, 500}, {9000, 2500}, {8000, 3500}, {7000, 2500}}));
  expectUndoTo(before);

  // As a whole segment the side moves at right angles to itself: the 1000 upwards count, the 300
  // sideways don't.
  click({8000, 2500}), command(cmd::kEditSegment), point({8300, 3500});
  EXPECT_NE(status().find("Segment moved"), std::string::npos) << status();
  click({8300, 3500});
  EXPECT_TRUE(has({{7000, 500}, {9000, 500}, {9000, 3500}, {7000, 3500}}));
  expectUndoTo(before);

  // This corner is stored twice, first and last. If just one copy moved, the outline would no
  // longer be closed and has() would fail.
  clicks({{7000, 500}, {6500, 1000}}), command(IDM_LET_GO);  // where it begins and ends
  EXPECT_TRUE(has({{6500, 1000}, {9000, 500}, {9000, 2500}, {7000, 2500}}));
}

TEST_F(Outlines, AnArcIsMadeKeptBesideAMovedCornerAndMadeStraightAgain) {
  prefs.anyAngleRouting = 1;
  startOnSquare();
  // The lower side becomes a half circle about its middle (8000, 500), from (7000, 500) over
  // (8000, 1500) to (9000, 500).
  click({8000, 500}), command(cmd::kArc), click({8000, 1500});
  const auto centres = [] {
    const DbObs& outline = *ObsGetPtr(2);
    Places found;
    // An arc's centre is stored as a corner of its own between the two ends.
    for (const DbCrn& c : std::span(outline.corner, outline.cornerCount))
      if (isArc(c)) found.push_back(placeOf(c));
    return found;
  };
  ASSERT_EQ(centres(), (Places{{8000, 500}}));
  const StoredBoard withArc;
  click({7000, 600}), command(IDM_LET_GO);
  click({7000, 1700}), command(cmd::kExchangeEnds), command(IDM_LET_GO);
  EXPECT_EQ(centres(), (Places{{8000, 500}}));

  // Editing the segment alone makes it straight, as the next step shows; asking for an arc once
  // more bends it again about the same centre.
  click({8000, 1500}), command(cmd::kEditSegment), command(cmd::kArc), click({8000, 1500});
  EXPECT_EQ(centres(), (Places{{8000, 500}}));
  click({8000, 1500}), command(cmd::kEditSegment), click({8000, 1000});
  EXPECT_TRUE(has({{7000, 1000}, {9000, 1000}, {9000, 2500}, {7000, 2500}}));
}

TEST_F(Outlines, ANewOneBecomesACircleOrEndsInAnArc) {
  start(cmd::kNewObstacle);
  // With one corner set, the arc becomes a circle: that corner is the centre and the click a point
  // on the rim. The rim point is stored before and after the centre.
  click({8000, 2000}), command(cmd::kArc), click({8500, 2000});
  EXPECT_TRUE(ObsGetPtr(2)->flags & kObsCircle);
  EXPECT_EQ(newest(), (Places{{8500, 2000}, {8000, 2000}, {8500, 2000}}));
  command(cmd::kNewObstacle), clicks({{1000, 4000}, {2000, 4000}});
  // The pointer's place when the arc is asked for becomes its end, and the click sets the bulge.
  // Half way between (2000, 4000) and (3000, 4000) lies the centre (2500, 4000).
  point({3000, 4000}), command(cmd::kArc), click({2500, 4500});
  EXPECT_EQ(newest(), (Places{{1000, 4000}, {2000, 4000}, {2500, 4000}, {3000, 4000}}));
}

TEST_F(Outlines, TheEndOfALineIsDraggedAndItsLastCornersTakeItAlong) {
  startOn({{7000, 500}, {9000, 500}, {9000, 2500}});
  // Grabbed 600 from the open end at 7000, the line has its end drawn out to 6500 and gets no
  // extra corner.
  clicks({{7600, 500}, {6500, 500}}), command(IDM_LET_GO);
  EXPECT_TRUE(has({{6500, 500}, {9000, 500}, {9000, 2500}}));
  const StoredBoard before;
  click({9000, 500}), command(cmd::kDelete);
  EXPECT_EQ(header().obstacleCount, 1);
  expectUndoTo(before);
}

TEST_F(Outlines, AFullOneTakesNoMoreCorners) {
  const int id = board.obstacle({{7000, 500}, {9000, 500}});
  const ScratchObs zigzag;
  ObsGet(id, zigzag.get());
  // Starts at 2 because two corners exist already, and fills the line exactly up to the limit, in
  // a zigzag so that no corner lies on its neighbours' line.
  for (int i = 2; i < kMostCornersByInsertion; ++i)
    moveTo(zigzag->corner[zigzag->cornerCount++] = {}, {9000 + i % 2 * 500, 600 + 4 * i});
  ObsPut(id, zigzag.get());
  start(kObstacleTool);
  clicks({{7000, 500}, {6000, 500}, {6000, 1500}, {5000, 1500}}), command(IDM_LET_GO);
  EXPECT_EQ(ObsGetPtr(id)->cornerCount, kMostCornersByInsertion);
}

TEST_F(Outlines, AWholeOneIsTurnedCopiedAndRefusedTheGlobalLayer) {
  startOn({{7000, 1000}, {9000, 1000}});
  const StoredBoard before;
  // The first layer command means the global layer, which is refused; the turn made before it has
  // to be dropped as well.
  click({8000, 1000}, script::kShift), command(cmd::kRotate), command(cmd::kFirstLayer);
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(StoredBoard(), before);
  click({8000, 1000}, script::kShift), command(cmd::kRotate), command(cmd::kFirstLayer + 2);
  // The line turns about its middle (8000, 1000), so its ends go from 1000 left and right to 1000
  // below and above.
  EXPECT_TRUE(has({{8000, 0}, {8000, 2000}}));
  EXPECT_EQ(ObsGetPtr(2)->layer, 2);
  click({8000, 1000}, script::kShift), command(cmd::kNewItem), click({8500, 2000});
  // Held at (8000, 1000) and set down at (8500, 2000), the copy lies 500 further right and 1000
  // higher than its model.
  EXPECT_TRUE(has({{8500, 1000}, {8500, 3000}}));
  EXPECT_NE(ObsGetPtr(3)->uid, ObsGetPtr(2)->uid);
}

class Texts : public AtWork {
 protected:
  static DbText text(int id) {
    DbText record;
    TextGet(id, &record);
    return record;
  }
};

TEST_F(Texts, OneIsMovedMirroredAndCopied) {
  start(kTextTool);
  const StoredBoard before;
  clicks({{4000, 800}, {4500, 1300}});
  EXPECT_EQ((Point{text(1).x, text(1).y}), (Point{4500, 1300}));
  expectUndoTo(before);
  // Selecting sets the text down where it is, so the mirroring is kept without a move.
  click({4000, 800}), command(cmd::kMirror), command(IDM_SELECT);
  EXPECT_TRUE(text(1).flags & kTextMirrored);
  command(cmd::kUndo);
  click({4000, 800}), command(cmd::kNewItem), click({1000, 4000});
  ASSERT_EQ(header().textCount, 2);
  EXPECT_EQ((Point{text(2).x, text(2).y}), (Point{1000, 4000}));
  expectUndoTo(before);
}

TEST_F(Texts, OneRestsAfterItsDialog) {
  start(kTextTool);
  script::dialog("set 51829 Bye, " + kOk);
  point({4000, 800}), script::doubleClick(window, pixelOf(4000, 800));
  // If the text still hung on the pointer after the dialog, this move would take it along.
  point({5000, 2000}), command(IDM_LET_GO);
  EXPECT_STREQ(text(1).text, "Bye");
  EXPECT_EQ(text(1).x, 4000);
}

TEST_F(Texts, ThatOfAComponentShowsItsOwner) {
  // Relative to U2 at (6000, 3000), the outline runs from (5700, 2500) to (6700, 2500), so the
  // pixel looked at below lies on it.
  board.obstacle({{-300, -500}, {700, -500}}, -u2, kObsComponentOutline);
  write("Mine", {0, 1000}, -u2);
  start(kTextTool);
  const auto plain = at(6200, 2500);
  click({6000, 4000});
  EXPECT_NE(at(6200, 2500), plain);
  command(IDM_LET_GO);
  EXPECT_EQ(at(6200, 2500), plain);
}

class Dimensions : public Texts {
 protected:
  // Obstacle 1 is the board outline, so member 1 of the first dimension is obstacle 2. Members 1
  // and 4 are its arrow heads, whose middle corner is the tip.
  static Point tip(int member) { return placeOf(ObsGetPtr(1 + member)->corner[1]); }
};

TEST_F(Dimensions, OneIsSevenRecordsAndOneUndo) {
  start(kDimensionTool);
  const StoredBoard before;
  clicks({{1000, 4000}, {9000, 4300}});
  // The outline and six lines; the seventh record of the dimension is its text.
  ASSERT_EQ(header().obstacleCount, 7);
  // The arms of the arrow reach 3375 along the line and 1125 to either side of it.
  EXPECT_EQ(placesOf(ObsGetPtr(2)), (Places{{4375, 5125}, {1000, 4000}, {4375, 2875}}));
  // The second click was 300 higher, but the dimension stays level with the first.
  EXPECT_EQ(tip(4), (Point{9000, 4000}));
  const StoredBoard placed;
  click({1000, 4000}), command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard(), placed);
  command(cmd::kUndo);
  // A second undo takes back the first, so the dimension is there again.
  command(cmd::kUndo);
  EXPECT_EQ(StoredBoard(), placed);
  click({1000, 4000}, script::kShift), command(cmd::kDelete);
  EXPECT_EQ(StoredBoard(), before);
  expectUndoTo(placed);
}

TEST_F(Dimensions, TheirSizesAreLengthsThatCanBeDrawn) {
  start(kDimensionTool);
  const double line = prefs.lineWidthDimension, text = prefs.textHeightDimension;
  for (const char* const steps : {"set 62022 -5, ", "set 62012 -5, ", "set 62012 0, "}) {
    // OK is refused and the dialog stays open, so Cancel has to close it.
    script::dialog(steps + kOk + ", " + kCancel);
    command(cmd::kProperties);
    EXPECT_EQ(std::pair(prefs.lineWidthDimension, prefs.textHeightDimension), std::pair(line, text))
        << steps;
  }
}

TEST_F(Dimensions, APickedOneIsDrawnAnewFromItsFarEnd) {
  start(kDimensionTool);
  // The third click picks the end at 1000. The dimension then starts from its other end, 9000, and
  // the fourth click sets the new tip at 500. The count shows that it replaced the old one.
  clicks({{1000, 4000}, {9000, 4000}, {1000, 4000}, {500, 4000}});
  ASSERT_EQ(header().obstacleCount, 7);
  EXPECT_EQ(tip(1), (Point{9000, 4000}));
  EXPECT_EQ(tip(4), (Point{500, 4000}));
}

TEST_F(Dimensions, TheySnapToPadsAndAreChained) {
  start(kDimensionTool);
  command(cmd::kDimensionAtPads);
  clicks({{2100, 5300}});
  // The new-item command ends the first dimension at the pad at 6000 and starts the next one
  // there; the last click snaps from 6500 to 6400. Just x snaps, y stays 5300.
  point({5800, 5300}), command(cmd::kNewItem), click({6500, 5300});
  ASSERT_EQ(header().obstacleCount, 13);
  EXPECT_EQ((Places{tip(1), tip(4), tip(7), tip(10)}),
            (Places{{2000, 5300}, {6000, 5300}, {6000, 5300}, {6400, 5300}}));
}

TEST_F(Dimensions, AnAbsoluteOneCountsFromTheDatum) {
  changeHeader([](dbView& header) { header.datumX = 1000; });
  start(kDimensionTool);
  command(cmd::kDimensionAbsolute);
  clicks({{7000, 5300}, {7000, 5300}});
  ASSERT_EQ(header().obstacleCount, 2);
  // 7000 lies 6000 from the datum at 1000. The formatted number can begin with blanks, which the
  // text on the board doesn't have.
  std::string expected = UiUnitsFromBase(6000);
  EXPECT_EQ(text(2).text, expected.erase(0, expected.find_first_not_of(' ')));
}

}  // namespace
