/*
 * Drives the whole editor through commands, mouse and dialogs and checks what placing does to
 * parts, nets and tracks. The fixture builds a board, saves it and starts the editor on the file;
 * its helpers then act in mils and let the editor settle before the board is read. A batch needs
 * its strategy stored first and is then carried on through Mode.busy until that is empty. Many
 * tests keep a StoredBoard from before the action and compare it after one undo, so a placement
 * and its effects on the tracks have to form a single step.
 */
#include <gtest/gtest.h>

#include <thread>

#include "editor/base/lookups.h"
#include "editor/placer/parts/wiring.h"
#include "editor/placer/placer.h"
#include "editor/placer/room/matrix.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/views/views.h"
#include "support/conflicts.h"
#include "support/copper.h"
#include "support/editor_run.h"
#include "support/parts.h"
#include "support/stored_board.h"
#include "zibdb/color_rules.h"
#include "zibdb/pin.h"

namespace script = platform::script;

namespace {

/// The whole editor on the board that `fill` makes.
class Placing : public testing::Test {
 protected:
  template <class Fill>
  void open(Fill fill, Point size = {3000, 2000}) {
    {
      // This board lives only in the inner scope, so it is gone before the editor loads the file
      // that was saved from it.
      PartsBoard board(size.x, size.y, 50);
      DbColorDefaults();
      fill(board);
      ASSERT_EQ(DbSave(here("in.ZIB").c_str(), 0), 1);
    }
    startEditor(here("in.ZIB"));
    script::settle();
    // Shows the whole board, so that every point on it has a pixel that can be clicked.
    command(cmd::kZoomAll);
  }

  static void command(int id) {
    send(id);
    script::settle();
  }

  // The view is prepared first because the conversion depends on the zoom and position of the
  // current window.
  static platform::Point pixelOf(Point mils) {
    ViewDcPrepare(1);
    return {ViewPixelX(mils.x * kMil), ViewPixelY(mils.y * kMil)};
  }

  // Whole mils only: the division drops any remainder, so an origin between two mils is cut
  // towards zero.
  static Point milsOf(int id) { return {originOf(id).x / kMil, originOf(id).y / kMil}; }

  static void click(Point mils) {
    script::moveMouse(activeWindow(), pixelOf(mils));
    script::click(activeWindow(), pixelOf(mils));
    script::settle();
  }

  static void drag(Point from, Point to) {
    script::pressButton(activeWindow(), pixelOf(from));
    script::moveMouse(activeWindow(), pixelOf(to));
    script::releaseButton(activeWindow(), pixelOf(to));
    script::settle();
  }

  // Replaces the whole stored strategy. It starts from zero, so passes that are not listed are
  // off, and the listed phases become passes 1, 2 and so on in their order. Pass 0 stays empty; it
  // serves the command that places a selection.
  static void choosePasses(std::initializer_list<int16_t> phases, int16_t attempts = 30) {
    DbPs strategy{};
    for (int pass = 1; const int16_t phase : phases) {
      strategy.phase[pass] = phase;
      strategy.state[pass] = kPlacePassOn;
      strategy.percent1[pass] = 30, strategy.percent2[pass] = attempts;
      strategy.clusterCount[pass] = 10;
      ++pass;
    }
    PsPut(&strategy);
  }

  // The command merely starts the batch. Each call of Mode.busy does a further piece of it, and
  // the loop ends when the batch clears that function.
  static void runBatch(std::initializer_list<int16_t> phases, int16_t attempts = 30) {
    choosePasses(phases, attempts);
    command(cmd::kAutoPlaceBoard);
    while (Mode.busy) Mode.busy();
  }

  // Lists the grids in the order of their obstacle ids, so a copy made later normally follows its
  // original. Lines are given in mils to match the points that the tests click.
  static std::vector<MatrixLines> matrices() {
    std::vector<MatrixLines> found;
    for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
      if (ObsGetPtr(id)->kind != kObsGrid) continue;
      MatrixLines& lines = found.emplace_back(MatrixLines::of(*ObsGetPtr(id)));
      for (int& x : lines.columns) x /= kMil;
      for (int& y : lines.rows) y /= kMil;
    }
    return found;
  }
};

}  // namespace

TEST_F(Placing, TheBatchRunsItsPassesAndUndoTakesTheLastBackWhole) {
  open([](PartsBoard& board) { board.heap(9); });
  const Point heap = originOf(1);
  runBatch({kPhaseClassify, kPhasePlaceComponents});
  DbPs strategy;
  PsGet(&strategy);
  // A finished pass keeps its switch and gains the mark that it is done; the test of Escape below
  // relies on that mark being absent.
  EXPECT_EQ(strategy.state[2], kPlacePassOn | kPlacePassDone);
  EXPECT_EQ(boardHeader().errorCount, 0);
  EXPECT_NE(originOf(5), heap);
  command(cmd::kUndo);
  // All nine parts started on one point, so a single undo has to bring each of them back there.
  for (int id = 1; id <= 9; ++id) EXPECT_EQ(originOf(id), heap);
}

TEST_F(Placing, WithoutAttemptsAllPartsStayAndAMessageNamesTheSetting) {
  open([](PartsBoard& board) {
    for (int i = 1; i <= 5; ++i) board.part("R" + std::to_string(i), {500 * i, 1000});
  });
  const auto expectAllStayed = [](const char* what) {
    for (int i = 1; i <= 5; ++i) EXPECT_EQ(milsOf(i), (Point{500 * i, 1000})) << what;
    const auto namesIt = [](const script::ShownBox& box) {
      return box.text.find("column Attempts") != std::string::npos;
    };
    EXPECT_EQ(std::ranges::count_if(script::boxes(), namesIt), 1) << what;
  };
  for (const PlacePhase phase :
       {kPhasePlaceComponents, kPhaseAssignClusters, kPhasePlaceClusters}) {
    runBatch({phase}, 0);
    expectAllStayed("Place > Board");
    // Starts a new record of boxes; with the message of the round before still in it, the count
    // would be 2 instead of 1.
    script::begin();
  }
  command(kComponentTool);
  // The frame encloses all five parts, which stand from 500 to 2500 mils at a height of 1000.
  drag({100, 100}, {2900, 1900});
  command(cmd::kAutoPlaceSelection);  // pass 0 makes none unless it is told to
  expectAllStayed("Place > Selection");
}

TEST_F(Placing, WhatCannotBeDoneLeavesThePartOnThePointer) {
  open([](PartsBoard& board) { board.part("R1", {500, 500}); });
  const StoredBoard before;
  command(kComponentTool);
  for (const int placing : {cmd::kPlaceInMatrix, cmd::kPlaceSelection}) {  // no matrix, no attempts
    click(milsOf(1));
    // Carries the part away from its place first, so that letting go afterwards has something to
    // put back.
    script::moveMouse(activeWindow(), pixelOf({1500, 900})), script::settle();
    command(placing);
    EXPECT_TRUE(isEditing()) << placing;
    command(IDM_LET_GO);
    EXPECT_EQ(StoredBoard().changesSince(before), "") << placing;
  }
}

TEST_F(Placing, TheBatchUnroutesThePartsThatItMovesInTheSameStep) {
  open([](PartsBoard& board) {
    const int r1 = board.part("R1", {300, 300}), r2 = board.part("R2", {2600, 1700});
    board.part("U1", {1500, 300}, 7, 2);
    DbConn& track = *ConnGetPtr(board.connect({r1, 1}, {r2, 1}, "A"));
    // A first corner on layer 1 makes the connection a routed track; after its parts have moved,
    // layer 0 shows that it is unrouted again.
    track.corner[0].layer = 1, track.corner[0].width = 10 * kMil;
  });
  const StoredBoard before;
  // Makes sure that the track survived saving and loading; without this, the check after the batch
  // could pass for a board that never had one.
  ASSERT_EQ(ConnGetPtr(1)->corner[0].layer, 1);
  runBatch({kPhasePlaceComponents});
  ASSERT_NE(StoredBoard(), before);
  EXPECT_EQ(ConnGetPtr(1)->corner[0].layer, 0);
  command(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Placing, APassThatChangesNothingLeavesTheBoardAndTheLastEditAlone) {
  open([](PartsBoard& board) {
    const int r3 = board.part("R3", {2500, 300}), r2 = board.part("R2", {1500, 300});
    const int r1 = board.part("R1", {500, 300});
    // From R1 over R3 to R2 takes 2000 + 1000 = 3000 mils, while the order R1, R2, R3 needs only
    // 2000. A pass that joined the pins anew would therefore change the file.
    board.connect({r1, 1}, {r3, 1}, "A"), board.connect({r3, 1}, {r2, 1}, "A");  // not the shortest
    for (const int id : {r1, r2, r3})
      changeComponent(id, [](DbComp& part) { part.flags |= kCompLocked; });
    board.part("U1", {1500, 1500}, 7, 2);
  });
  // Classifying beforehand leaves the classify pass in the list below with nothing new to write.
  PlClassify();
  const StoredBoard beforeEdit;
  const Point from = milsOf(CompFind("U1"));
  // One real edit, made by hand, is the last step that undo knows. The passes that follow must not
  // put a step of their own on top of it.
  command(kComponentTool), click(from), click(moved(from, {-300, 0}));
  ASSERT_NE(StoredBoard(), beforeEdit);
  // From here on all parts are locked, so no pass can find one to move.
  CompGetPtr(CompFind("U1"))->flags |= kCompLocked;
  const auto file = [] {
    // The strategy is stored in the board too, so it is emptied before each save. Otherwise the
    // files would differ by the pass that was chosen.
    choosePasses({});
    EXPECT_EQ(DbSave("now.ZIB", 0), 1);
    return contentOf("now.ZIB");
  };
  const std::string before = file();
  for (const PlacePhase phase :
       {kPhasePlaceClusters, kPhasePlaceComponents, kPhaseSwapComponents, kPhasePack,
        kPhaseClassify, kPhaseSwapPins, kPhaseRename, kPhasePlaceMemories}) {
    choosePasses({int16_t(phase)});
    changeHeader([](dbView& header) { header.modified = 0; });
    command(cmd::kAutoPlaceBoard);
    while (Mode.busy) Mode.busy();
    EXPECT_EQ(boardHeader().modified, 0) << phase;
    EXPECT_TRUE(file() == before) << phase;
  }
  // This must take back the move of U1. If one of the idle passes had recorded a step, the undo
  // would be spent on that instead.
  command(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(beforeEdit), "");
}

TEST_F(Placing, TheBatchUnroutesWhatLiesUnderTheNewPlacesOrNamesWhoIsTooClose) {
  // There is only one row to stand in, and the track runs along it.
  open(
      [](PartsBoard& board) {
        const int r1 = board.part("R1", {100, 50}), r2 = board.part("R2", {2800, 50});
        for (const int id : {r1, r2})
          changeComponent(id, [](DbComp& part) { part.flags |= kCompLocked; });
        // U1 starts outside the board, which is only 100 mils high. It has to come in between the
        // locked resistors, where the track runs.
        board.part("U1", {1500, -1000}, 7);
        DbConn& track = *ConnGetPtr(board.connect({r1, 2}, {r2, 1}, "A"));
        track.corner[0].layer = 1, track.corner[0].width = 10 * kMil;
      },
      {3000, 100});
  const StoredBoard before;
  runBatch({kPhasePlaceComponents});
  EXPECT_EQ(milsOf(CompFind("U1")).y, milsOf(CompFind("R1")).y);
  EXPECT_EQ(ConnGetPtr(1)->corner[0].layer, 0);
  EXPECT_EQ(conflictsOfBoard(), Conflicts{});
  // The last box must not name U1, since the track gave way and nobody is left too close.
  EXPECT_EQ(script::boxes().back().text.find("U1"), std::string::npos);
  command(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");

  // Now the track is locked and cannot be unrouted. It has to stay, and the message has to name
  // the part that stands on it.
  for (DbCrn& corner : std::span(ConnGetPtr(1)->corner, 2)) corner.flags |= kCornerLocked;
  runBatch({kPhasePlaceComponents});
  EXPECT_EQ(ConnGetPtr(1)->corner[0].layer, 1);
  EXPECT_NE(script::boxes().back().text.find("had to stay (a pad, an outline, a locked track): U1"),
            std::string::npos);
}

TEST_F(Placing, APartPutDownOnAnUnseenTrackMakesNoShort) {
  open([](PartsBoard& board) {
    const int r1 = board.part("R1", {300, 1000}), r2 = board.part("R2", {2600, 1000});
    board.part("R3", {300, 300});
    DbConn& track = *ConnGetPtr(board.connect({r1, 2}, {r2, 1}, "A"));
    track.corner[0].layer = 1, track.corner[0].width = 10 * kMil;
  });
  // The track should not be visible to the user here, so the editor goes to the place window
  // before the part is picked up.
  command(cmd::kOnlineChecks), command(cmd::kPlaceMode);
  command(cmd::kZoomAll), command(kComponentTool);
  // R3 goes from (300, 300) to (1500, 1000), right onto the track that runs at a height of 1000
  // between R1 and R2.
  const Point from = milsOf(3), onTrack = moved(from, {1200, 700});
  click(from), click(onTrack);
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(milsOf(3), onTrack);
  EXPECT_EQ(conflictsOfBoard(), Conflicts{});
}

TEST_F(Placing, AMatrixOverATrackMakesNoShort) {
  open([](PartsBoard& board) {
    const int r1 = board.part("R1", {300, 1000}), r2 = board.part("R2", {2600, 1000});
    board.part("R3", {300, 300});
    DbConn& track = *ConnGetPtr(board.connect({r1, 2}, {r2, 1}, "A"));
    track.corner[0].layer = 1, track.corner[0].width = 10 * kMil;
    // The matrix reaches from 850 to 1150 mils, so the track at 1000 crosses it and a part placed
    // in it can meet the copper.
    board.obstacle({inMils(1300, 850), inMils(1700, 1150)}, 0, kObsGrid);
  });
  ASSERT_EQ(matrices().size(), 1u);
  ASSERT_EQ(conflictsOfBoard(), Conflicts{});
  const Point place = milsOf(CompFind("R3"));
  for (const bool withChecks : {false, true}) {
    if (withChecks) command(cmd::kOnlineChecks);
    command(kComponentTool), click(place), command(cmd::kPlaceInMatrix);
    EXPECT_EQ(AltGetDepth(), 0);
    EXPECT_NE(milsOf(CompFind("R3")), place);
    EXPECT_EQ(conflictsOfBoard(), Conflicts{}) << withChecks;
    // Brings back both part and track, so the second round starts from the same board with the
    // online checks on.
    command(cmd::kUndo);
  }
}

TEST_F(Placing, WhatFindsNoCellOfAMatrixMakesNoShortEither) {
  open([](PartsBoard& board) {
    const int r1 = board.part("R1", {300, 1000}), r2 = board.part("R2", {2600, 1000});
    board.part("R3", {300, 300}), board.part("R4", {1325, 1080}, 4);
    DbConn& track = *ConnGetPtr(board.connect({r1, 2}, {r2, 1}, "A"));
    track.corner[0].layer = 1, track.corner[0].width = 10 * kMil;
    board.obstacle({inMils(1300, 1000), inMils(1700, 1300)}, 0, kObsGrid);
  });
  ASSERT_EQ(conflictsOfBoard(), Conflicts{});
  command(kComponentTool), click(milsOf(CompFind("R3"))), command(cmd::kPlaceInMatrix);
  // No cell was free, so the part is not placed in the matrix but keeps a cluster. Even so it ends
  // on the track, which has to be unrouted like under any other part.
  EXPECT_NE(CompGetPtr(CompFind("R3"))->cluster, 0);
  EXPECT_EQ(ConnGetPtr(1)->corner[0].layer, 0) << "it lies on the track";
  EXPECT_EQ(conflictsOfBoard(), Conflicts{});
}

TEST_F(Placing, ABoardThatIsTooSmallGetsMarkersAndABadPhaseAMessage) {
  open([](PartsBoard& board) { board.heap(9); }, {900, 500});
  const Point heap = originOf(1);
  // Phase 3 does not exist. The pass before it is valid, yet it must not move a part either, so
  // the batch is refused as a whole.
  runBatch({kPhasePlaceComponents, 3});
  EXPECT_NE(script::boxes().back().text.find("unknown phase"), std::string::npos);
  EXPECT_EQ(originOf(5), heap);
  runBatch({kPhasePlaceComponents, kPhasePack});
  EXPECT_NE(script::boxes().back().text.find("error markers"), std::string::npos);
  EXPECT_GT(boardHeader().errorCount, 0);
}

TEST_F(Placing, AMatrixIsDrawnItsLinesAreMovedAndItIsCopied) {
  open([](PartsBoard&) {});
  command(cmd::kStartMatrixTool);
  drag({500, 500}, {1500, 1100});
  // The click sets the pitch from the corner at (500, 500): 300 mils across and 250 up. Columns
  // then follow at 800, 1100 and 1400 and rows at 750 and 1000, with the far edges closing the
  // last, narrower cells.
  click({800, 750});
  ASSERT_EQ(matrices().size(), 1u);
  EXPECT_EQ(matrices()[0].columns, (std::vector{500, 800, 1100, 1400, 1500}));
  EXPECT_EQ(matrices()[0].rows, (std::vector{500, 750, 1000, 1100}));

  // Picks up the column at 1400 and puts it down on the edge at 1500, where the two become one
  // line.
  click({1400, 620});
  click({1500, 620});
  EXPECT_EQ(matrices()[0].columns, (std::vector{500, 800, 1100, 1500}));

  drag({300, 300}, {600, 600});
  command(cmd::kNewItem);
  click({1800, 600});
  ASSERT_EQ(matrices().size(), 2u);
  // The copy is held at (600, 600), where the frame ended, and put down at 1800. It moves by 1200
  // mils, so its first column goes from 500 to 1700.
  EXPECT_EQ(std::pair(matrices()[0].columns[0], matrices()[1].columns[0]), std::pair(500, 1700));
  command(cmd::kUndo);
  EXPECT_EQ(matrices().size(), 1u);
}

TEST_F(Placing, CriteriaMarkWhatIsPlacedNextAndARefusedCautionMarksNothing) {
  open([](PartsBoard& board) {
    board.part("R1", {500, 500}), board.part("R2", {900, 500}), board.part("U1", {500, 900}, 7, 2);
    changeComponent(2, [](DbComp& c) { c.flags |= kCompFixed; });
  });
  script::answer(platform::Answer::No);
  // The first Enter brings up the caution, which is answered with No, so the dialog stays open and
  // nothing is marked. The second Enter comes with another value and is accepted.
  script::dialog("set 57002 R*, set 57071 0, key Enter, set 57071 1, key Enter");
  EXPECT_EQ(SelectCriteriaDialog(), 1);
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
  const auto marks = [](const char* name) {
    return CompGetPtr(CompFind(name))->flags & (kCompChosen | kCompMarked | kCompFixed);
  };
  EXPECT_EQ(marks("R1"), kCompChosen);
  // R2 fits the pattern as well, but it is fixed and so is not chosen for placing.
  EXPECT_EQ(marks("R2"), kCompMarked | kCompFixed);
  EXPECT_EQ(marks("U1"), kCompMarked);
}

TEST_F(Placing, EscapeWithinAPassStopsTheBatchThoughThePaintAfterItForgetsTheKey) {
  open([](PartsBoard& board) { board.heap(60); }, {5000, 5000});
  DbPs strategy;
  PsGet(&strategy);
  strategy.phase[1] = kPhasePlaceComponents;
  strategy.state[1] = kPlacePassOn;
  strategy.percent1[1] = strategy.percent2[1] = 99;  // far longer than the test waits
  PsPut(&strategy);
  command(cmd::kAutoPlaceBoard);
  ASSERT_TRUE(Mode.busy);
  {
    // The key has to arrive while the pass is running on the main thread, so a second thread
    // presses it after 200 ms. Being a jthread, it is joined at the end of the block.
    const std::jthread person([] {
      std::this_thread::sleep_for(std::chrono::milliseconds(200));
      platform::latchKeyPress(platform::VK_ESCAPE);
    });
    Mode.busy();
  }
  script::settle();
  EXPECT_FALSE(Mode.busy);
  PsGet(&strategy);
  EXPECT_EQ(strategy.state[1], kPlacePassOn) << "still to be done";
}

TEST_F(Placing, ThePlaceWindowHighlightsAPinWithItsRatsnest) {
  open([](PartsBoard& board) {
    board.part("R1", {500, 1000}), board.part("R2", {2500, 1000});
    board.connect({1, 2}, {2, 1});
    board.color(kRuleHighlight, 1, platform::rgb(255, 0, 255));
  });
  DbNet net = *NetGetPtr(1);
  net.color = 0xFFFFFF;
  NetPut(1, &net);
  togglePlaceKind();
  script::settle();
  ASSERT_EQ(Ui->kind, kPlaceWindow);
  const auto between = [] {
    // Lies 1000 mils to the right of R1, on the line that joins pin 2 of R1 with pin 1 of R2.
    const platform::Point pixel = pixelOf(moved(milsOf(1), {1000, 0}));
    std::vector<platform::Colour> column;
    // Reads eleven pixels one above the other, so the thin line is found even if rounding puts it
    // a pixel higher or lower.
    for (int y = pixel.y - 5; y <= pixel.y + 5; ++y)
      column.push_back(platform::surfaceOf(activeWindow()).pixelAt(pixel.x, y));
    return column;
  };
  const auto plain = between();
  UHighlightObject(kKindComponent, CompFind("R1"), 1);
  // Pin 1 has no connection, so highlighting it leaves this stretch as it was; only pin 2 changes
  // the line.
  EXPECT_EQ(between(), plain);
  UHighlightObject(kKindComponent, CompFind("R1"), 2);
  EXPECT_NE(between(), plain);
}

TEST_F(Placing, TwoPartsTradePlaceSideAndRotationInOneEdit) {
  open([](PartsBoard& board) {
    board.part("R1", {500, 500}), board.part("R2", {2000, 1200}, 3);
    changeComponent(2, [](DbComp& c) { c.rotation = kQuarterTurn, c.flags |= kCompBottom; });
  });
  const auto stand = [](int id) {
    const DbComp& c = *CompGetPtr(id);
    return std::tuple{c.x, c.y, int{c.rotation}, c.flags & kCompBottom};
  };
  const auto first = stand(1), second = stand(2);
  command(kComponentTool);
  click(milsOf(1));
  command(cmd::kSwap);
  // First try without a second click: the swap is only shown while the pointer is over R2, and
  // letting go must restore both parts.
  script::moveMouse(activeWindow(), pixelOf(milsOf(2))), script::settle();
  while (isEditing()) command(IDM_LET_GO);
  EXPECT_EQ(std::pair(stand(1), stand(2)), std::pair(first, second));

  click(milsOf(1));
  command(cmd::kSwap);
  click(milsOf(2));
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(std::pair(stand(1), stand(2)), std::pair(second, first));
  command(cmd::kUndo);
  EXPECT_EQ(std::pair(stand(1), stand(2)), std::pair(first, second));
}

TEST_F(Placing, APinSwapsWithAnotherButNotWithItself) {
  open([](PartsBoard& board) {
    board.part("U1", {500, 500}, 4), board.part("U2", {2000, 1200}, 4);
    board.connect({1, 1}, {2, 1});
  });
  command(kPinTool);
  // Pin 1 is swapped with itself first, which must change nothing and show no box. Then pin 3,
  // which lies 200 mils to the right, takes over the connection and a box appears.
  for (const int pin : {1, 3}) {
    click(milsOf(1));
    command(cmd::kSwap);
    click(moved(milsOf(1), {100 * (pin - 1), 0}));
    EXPECT_FALSE(isEditing());
    EXPECT_NE(ConnFind(1, pin, 0), 0) << pin;
    EXPECT_EQ(script::boxes().empty(), pin == 1);
  }
}

TEST_F(Placing, AGateSwapsWithItsEqualInOneEdit) {
  open([](PartsBoard& board) {
    board.part("U1", {500, 500}, 4), board.part("U2", {2000, 500}, 4),
        board.part("V1", {900, 1500});
    givePackage({1, 2}, 4);
    // All nets of U1 are on pins 1 and 2, its first gate; both pins of the second gate of U2 are
    // still free.
    board.connect({1, 1}, {3, 1}, "A"), board.connect({3, 2}, {1, 2}, "B");
  });
  const auto nets = [](int component, int firstPin) {
    return std::pair(Wiring().plCompPinNet(component, firstPin),
                     Wiring().plCompPinNet(component, firstPin + 1));
  };
  const auto before = nets(1, 1);
  command(kGateSwapTool);
  for (const int partner : {3, 2}) {  // the first has no package
    // In the second round this also shows that the try with V1, which has no package, changed
    // nothing.
    EXPECT_EQ(nets(1, 1), before);
    click(milsOf(1));
    command(cmd::kSwap);
    // For U2 the click goes to pin 4, 300 mils from its origin, and so picks the gate of pins 3
    // and 4 rather than the first one.
    click(moved(milsOf(partner), {partner == 2 ? 300 : 0, 0}));
    EXPECT_FALSE(isEditing());
  }
  EXPECT_EQ(nets(2, 3), before);
  EXPECT_EQ(nets(1, 1), std::pair(0, 0));
  command(cmd::kUndo);
  EXPECT_EQ(nets(1, 1), before);
  EXPECT_EQ(nets(2, 3), std::pair(0, 0));
}

TEST_F(Placing, ASwapLeavesNoShortWithOnlineChecksOrWithout) {
  open([](PartsBoard& board) {
    for (const int x : {500, 2000}) {
      const std::string n = std::to_string(x);
      const int gate = board.part("U" + n, {x, 500}, 4), other = board.part("V" + n, {x, 1500});
      addRoute({gate, 1}, {other, 1}, {{inMils(x, 500)}, {inMils(x + 5, 505)}, {inMils(x, 1500)}},
               n.c_str());
    }
    givePackage({1, 3}, 4);
  });
  ASSERT_EQ(conflictsOfBoard(), Conflicts());
  for (const int window : {kDesignWindow, kRouteWindow}) {
    // The command for online checks also changes the window, so it is sent only if the wanted
    // window is not open yet.
    if (Ui->kind != window) command(cmd::kOnlineChecks);
    ASSERT_EQ(Ui->kind, window);
    for (const int tool : {kPinTool, kGateSwapTool, kComponentTool}) {
      // Taken anew for each tool. The undo at the end of the round has to bring back the tracks as
      // well, or the next tool would begin with another board.
      const StoredBoard before;
      command(tool);
      click(milsOf(1));
      command(cmd::kSwap);
      click(milsOf(3));
      EXPECT_NE(StoredBoard(), before) << tool;
      EXPECT_EQ(conflictsOfBoard(), Conflicts()) << tool;
      command(cmd::kUndo);
      EXPECT_EQ(StoredBoard().changesSince(before), "") << tool;
    }
  }
}

TEST_F(Placing, ASwapLeavesThePinsOfOneNetTheirTracks) {
  open([](PartsBoard& board) {
    const int gates = board.part("U1", {500, 500}, 4), other = board.part("V1", {500, 1500}, 4);
    givePackage({gates}, 4);
    for (const int pin : {1, 3}) {
      // Puts each track straight above its pin: x is 500 for pin 1 and 700 for pin 3.
      const int x = 400 + 100 * pin;
      addRoute({gates, pin}, {other, pin}, {{inMils(x, 500)}, {inMils(x, 1500)}}, "GND");
    }
    board.connect({gates, 2}, {other, 2}, "A");
  });
  const StoredBoard before;
  const auto swapFirstWithThird = [](int tool) {
    command(tool);
    click(milsOf(1));
    command(cmd::kSwap);
    click(moved(milsOf(1), {200, 0}));
    EXPECT_FALSE(isEditing());
  };
  swapFirstWithThird(kPinTool);
  // Pins 1 and 3 are both on GND, so trading them alters no net, and the board must stay exactly
  // as it was.
  EXPECT_EQ(StoredBoard().changesSince(before), "");

  swapFirstWithThird(kGateSwapTool);
  // The gates of pins 1, 2 and 3, 4 trade their nets. GND stays on pins 1 and 3 with its tracks,
  // while net A goes from pin 2 to pin 4.
  for (const int pin : {1, 3}) EXPECT_NE(ConnGetPtr(ConnFind(1, pin, 0))->corner[0].layer, 0);
  EXPECT_EQ(ConnFind(1, 2, 0), 0);
  EXPECT_NE(ConnFind(1, 4, 0), 0);
}

TEST_F(Placing, PartsThatTradePlacesTakeOverTheTracksOfNetsThatBothHave) {
  open([](PartsBoard& board) {
    for (const int x : {500, 2000}) {
      const std::string n = std::to_string(x);
      const int part = board.part("R" + n, {x, 500}), other = board.part("V" + n, {x, 1500});
      addRoute({part, 1}, {other, 1}, {{inMils(x, 500)}, {inMils(x, 1500)}}, "GND");
      addRoute({part, 2}, {other, 2}, {{inMils(x + 100, 500)}, {inMils(x + 100, 1500)}}, n.c_str());
    }
  });
  const StoredBoard before;
  const Point first = milsOf(1), second = milsOf(3);
  // Covers the design window, online checks and the place mode in turn; the undo at the end lets
  // each round start from the same board.
  for (const int mode : {int{kDesignWindow}, int{cmd::kOnlineChecks}, int{cmd::kPlaceMode}}) {
    SCOPED_TRACE(mode);
    command(mode), command(kComponentTool);
    click(first), command(cmd::kSwap), click(second);
    EXPECT_EQ(std::pair(milsOf(1), milsOf(3)), std::pair(second, first));
    // Parts 1 and 3 have traded places, so part 3 now stands below part 2 and part 1 below part 4.
    // On GND, which both have, each takes over the track that it finds there, still with its two
    // corners.
    for (const auto& [from, to] : {std::pair(3, 2), std::pair(1, 4)}) {
      const int track = ConnFind(from, 1, 0);
      ASSERT_NE(track, 0);
      EXPECT_EQ(toPin(*ConnGetPtr(track)), (Pin{to, 1}));
      EXPECT_EQ(ConnGetPtr(track)->cornerCount, 2);
      EXPECT_NE(ConnGetPtr(track)->corner[0].layer, 0);
    }
    EXPECT_EQ(conflictsOfBoard(), Conflicts());
    command(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

TEST_F(Placing, ASwapAsksAboutCopperThatWouldBeAShort) {
  open([](PartsBoard& board) {
    board.part("U1", {500, 500}, 4), board.part("U2", {2000, 1200}, 4);
    board.connect({1, 1}, {2, 1}, "A");
    // The area ends at 520 mils and so covers the pad of pin 1 at 500, but not those at 600 and
    // beyond. It belongs to net A, which the swap would take off that pin.
    ObsGetPtr(board.area(kObsCopperArea, {400, 400}, {520, 520}, 0, 1))->net =
        int16_t(Board::net("A"));
  });
  command(kPinTool);
  const StoredBoard before;
  script::answer(platform::Answer::Ok);
  // The first question is accepted and the second refused, so the cancel comes in the middle of
  // the swap and must still leave the board untouched.
  script::answer(platform::Answer::Cancel);
  click(milsOf(1));
  command(cmd::kSwap);
  click(moved(milsOf(1), {200, 0}));
  ASSERT_EQ(script::boxes().size(), 2);
  EXPECT_NE(script::boxes()[1].text.find("stays on the pad"), std::string::npos);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Placing, APickedPartDropsIntoAMatrix) {
  open([](PartsBoard& board) { board.part("R1", {2500, 1500}); });
  // The part may not stand exactly at the place it was given, so the difference is measured once
  // and added to every point used below.
  const Point shift = wayBetween({2500, 1500}, milsOf(1));
  command(cmd::kStartMatrixTool);
  drag(moved({500, 500}, shift), moved({1500, 1100}, shift));
  // Sets a pitch of 500 by 300 mils, which puts a crossing of the lines at the clicked point. The
  // part must land there, since it is compared with that same point.
  click(moved({1000, 800}, shift));
  command(kComponentTool);
  click(milsOf(1));
  command(cmd::kPlaceInMatrix);
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(milsOf(1), moved({1000, 800}, shift));
  command(cmd::kUndo);
  EXPECT_EQ(milsOf(1), moved({2500, 1500}, shift));
}

TEST_F(Placing, TheOptionsTakeOnlyPercentages) {
  open([](PartsBoard& board) { board.part("R1", {2500, 1500}); });
  // A value of 101 is refused and the dialog stays open, so the same button is pressed again after
  // the entry has become 40.
  script::dialog("set 57888 101, click 31340, set 57888 40, set 57820 1, set 57825 0, click 31340");
  command(cmd::kPlaceOptionsDialog);
  EXPECT_EQ(placementStrategy().percent1[0], 40);
  EXPECT_EQ(placementStrategy().options & 0x300, 0x300);
  script::dialog("click 57842, click 31340");
  command(cmd::kRenameOrder);
  const DbPs strategy = placementStrategy();
  // The plus turns the two fields into plain int, so that both sides are pairs of the same type.
  EXPECT_EQ(std::pair(+strategy.primaryDir, +strategy.secondaryDir), std::pair(1, 4));
}
