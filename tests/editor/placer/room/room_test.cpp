/*
 * Asks the placement tree where parts may stand, and checks how conflicts are marked, neighbours
 * shoved aside, parts packed and matrix cells filled. A question tries a copy of a record and
 * leaves the board alone; a move goes into the open edit level, which the test must hold until it
 * has checked the result. The tree outlives a board, so the two tests that question several boards
 * in turn close it first.
 */
#include <gtest/gtest.h>

#include "editor/placer/placer.h"
#include "editor/placer/room/matrix.h"
#include "editor/placer/room/outline.h"
#include "support/parts.h"

namespace {

bool mayStand(int id, Point at) {
  DbComp record = latestComp(id);
  putOrigin(record, at);
  return PlTreeTestComp(id, &record) == 0;
}

void pickAndMove(int id, Point to) {
  DbComp record = latestComp(id);
  putOrigin(record, to);
  putInEdit(kKindComponent, id, &record, 0);
}

}  // namespace

TEST(Room, OutlinesAreasHeightsAndGroupsSayWhereAPartMayStand) {
  PartsBoard board(0, 0);
  // An L whose upper right quarter is missing, so 4500, 4500 is off the board though inside its
  // box.
  board.obstacle({inMils(0, 0), inMils(6000, 0), inMils(6000, 3000), inMils(3000, 3000),
                  inMils(3000, 6000), inMils(0, 6000)},
                 0, kObsBoardOutline, 0);
  board.part("U1", {1000, 1000}, 7, 2);
  // The limit of 250 lets in the part of height 200 and bars the one of 300. The next area bars
  // group 3, and the one on layer 2 bars the part that goes through the board but not the one on
  // top.
  board.area(kObsComponentKeepOut, {4000, 0}, {5000, 1000}, 250 * kMil);
  board.area(kObsGroupKeepOut, {0, 4000}, {1000, 5000}, 3);
  board.area(kObsComponentKeepOut, {2000, 2000}, {2500, 2500}, 0, 2);
  const int low = board.part("R1", {-900, 0}, 2, 1, PartsBoard::kOnTop, 200);
  const int tall = board.part("R2", {-500, 0}, 2, 1, PartsBoard::kThrough, 300);
  changeComponent(tall, [](DbComp& c) { c.group = 3; });
  const struct {
    Point at;
    bool lowMay, tallMay;
  } cases[] = {{{1700 * kMil + 1, 1000 * kMil}, true, true},
               {{1700 * kMil - 1, 1000 * kMil}, false, false},
               {inMils(1200, 1150), false, false},
               {inMils(4400, 500), true, false},
               {inMils(400, 4500), true, false},
               {inMils(2200, 2200), true, false},
               {inMils(2950, 4000), false, false},
               {inMils(4500, 4500), false, false}};
  for (const auto& row : cases) {
    EXPECT_EQ(mayStand(low, row.at), row.lowMay) << &row - cases;
    EXPECT_EQ(mayStand(tall, row.at), row.tallMay) << &row - cases;
  }
}

TEST(Room, PartsKeepOffAnOpeningAndStandBesideIt) {
  constexpr int kCopper = 1, kDrawing = 3;
  // On the drawing layer or layer 0 a smaller outline is an opening, barred inside and free
  // beside; on the copper layer it is an edge that parts stay within. An outline nearly as large
  // as the board is the board again: 2700 by 2600 covers 78 percent and bars nothing, while the
  // display of 2800 by 2300 covers 72 percent and is still an opening.
  const struct {
    const char* what;
    int layer;
    Point low, high;
    bool mayStandInside, mayStandOnEdge, mayStandBeside;
  } cases[] = {{"a slot", kDrawing, {1000, 1000}, {2000, 1400}, false, false, true},
               {"a window", 0, {1000, 1000}, {2000, 1400}, false, false, true},
               {"a notch", kDrawing, {-100, 1000}, {2000, 1400}, false, false, true},
               {"the edge of one layer", kCopper, {1000, 1000}, {2000, 1400}, true, false, false},
               {"a display", kDrawing, {100, 100}, {2900, 2400}, false, false, true},
               {"the board, drawn again", kDrawing, {0, 0}, {3000, 3000}, true, true, true},
               {"the board, drawn around it", kDrawing, {-50, -50}, {3050, 3050}, true, true, true},
               {"the board, before it grew", kDrawing, {0, 0}, {2700, 2600}, true, true, true}};
  for (const auto& row : cases) {
    for (const int rails : {0, 200, 500}) {
      PartsBoard board(3000, 3000);
      PlTreeClose();  // that of the last board
      LevGetPtr(kDrawing)->flags = kLayerDocument;
      board.area(kObsBoardOutline, row.low, row.high, 0, row.layer);
      if (rails > 0) {
        board.area(kObsBoardOutline, {-rails, -rails}, {3000 + rails, 3000 + rails});
        board.area(kObsBoardOutline, {3050, 500}, {3150, 900}, 0, kDrawing);  // a hole in them
      }
      const int part = board.part("R1", {-900, 0});
      SCOPED_TRACE(row.what + std::string(", rails of ") + std::to_string(rails));
      EXPECT_EQ(mayStand(part, inMils(1500, 1200)), row.mayStandInside);
      EXPECT_EQ(mayStand(part, inMils(1000, 1200)), row.mayStandOnEdge);
      EXPECT_EQ(mayStand(part, inMils(2500, 2500)), row.mayStandBeside);
      EXPECT_FALSE(mayStand(part, inMils(1500, -100)));
    }
  }
}

// The box covers 87 percent of the board but the slot itself only about 6, so the box alone must
// not decide what an outline is.
TEST(Room, AHookedSlotIsAnOpeningThoughItsBoxIsNearlyTheBoard) {
  PartsBoard board(3000, 3000);
  board.obstacle({inMils(100, 100), inMils(2900, 100), inMils(2900, 200), inMils(200, 200),
                  inMils(200, 2900), inMils(100, 2900)},
                 0, kObsBoardOutline, 0);
  const int part = board.part("R1", {-900, 0});
  EXPECT_TRUE(mayStand(part, inMils(1500, 1200)));
  EXPECT_FALSE(mayStand(part, inMils(1500, 150)));
}

TEST(Room, AnOpeningThatTheOpenEditMovesStaysOne) {
  PartsBoard board(3000, 3000);
  const int slot = board.area(kObsBoardOutline, {1000, 1000}, {2000, 1400});
  const int part = board.part("R1", {1500, 2000});
  // Asked before the edit, so that the later answers show the tree giving up the old place for the
  // new one, 1000 mils higher.
  ASSERT_FALSE(mayStand(part, inMils(1500, 1200)));
  const ScratchObs record;
  ObsGet(slot, record.get());
  ObsRotate(record.get(), 0, 1000 * kMil, 0);
  EditLevel edit;
  edit.put(kKindObstacle, slot, record.get());
  PlTreeMapAlt(0);
  EXPECT_TRUE(mayStand(part, inMils(1500, 1200)));
  EXPECT_FALSE(mayStand(part, inMils(1500, 2200)));
}

TEST(Room, AMachineNeedsItsRoomOnlyAmongPartsThatWereSetBefore) {
  // A machine needs room clear of parts set earlier or in the same step. With U1 first and R1
  // second, R1 is not there yet when U1's machine works.
  const struct {
    int toolsOrder, neighboursOrder;
    bool mayStandNear;
  } cases[] = {{2, 1, false}, {1, 1, false}, {1, 2, true}};
  for (const auto& row : cases) {
    PartsBoard board(3000, 3000);
    PlTreeClose();  // that of the last board
    const int tooled = board.part("U1", {1000, 1000}), neighbour = board.part("R1", {2500, 1000});
    // The corners count from the part's origin: with U1 at 1000, 1000 the room ends at x 1500, so
    // R1 at 1400 stands in it.
    board.area(kObsInsertionOutline, {-400, -400}, {500, 400}, 0, 0, -tooled);
    board.area(kObsInsertionOutline, {-100, -50}, {150, 50}, 0, 0, -neighbour);
    changeComponent(tooled, [&](DbComp& c) { c.insertOrder = uint8_t(row.toolsOrder); });
    changeComponent(neighbour, [&](DbComp& c) { c.insertOrder = uint8_t(row.neighboursOrder); });
    SCOPED_TRACE(&row - cases);
    EXPECT_EQ(mayStand(neighbour, inMils(1400, 1000)), row.mayStandNear);
    EXPECT_EQ(mayStand(tooled, inMils(2100, 1000)), row.mayStandNear);
    EXPECT_TRUE(mayStand(neighbour, inMils(1575, 1000)));  // only the two machines' rooms meet
    EXPECT_TRUE(mayStand(tooled, inMils(100, 100)));       // the room may reach over the edge
  }
}

TEST(Room, ConflictsAreMarkedAndTheTreeFollowsEdits) {
  PartsBoard board(3000, 3000);
  const int a = board.part("R1", {1000, 1000}), b = board.part("R2", {2000, 1000});
  EXPECT_EQ(CheckPlace(1), 0);
  {
    // The move lives only as long as this scope; afterwards R1 is back at 1000, which the last two
    // checks confirm.
    const EditLevel edit;
    pickAndMove(a, inMils(2050, 1000));
    EXPECT_EQ(CheckPlace(0), 1);
    EXPECT_EQ(boardHeader().errorCount, 2);
  }
  PlaceErrorsDelete();
  EXPECT_EQ(boardHeader().errorCount, 0);
  EXPECT_EQ(CheckPlace(1), 0);
  EXPECT_FALSE(mayStand(b, inMils(1050, 1000)));
}

TEST(Room, NeighboursAreShovedAsideUnlessOneIsLocked) {
  for (const bool isLocked : {false, true}) {
    PartsBoard board(3000, 200);
    const int guest = board.part("R1", {100, 100}), next = board.part("R2", {1100, 100});
    const int last = board.part("R3", {1325, 100});
    board.part("X1", {2500, 100}), board.part("X2", {2500, 100});  // no concern of this clearing
    if (isLocked) changeComponent(next, [](DbComp& c) { c.flags |= kCompLocked; });
    const EditLevel edit;
    // At 1000 the guest pushes R2 from 1100 to 1200, and that pushes R3 from 1325 to 1400. With R2
    // locked neither moves, and the guest stays where it was put.
    pickAndMove(guest, inMils(1000, 100));
    EXPECT_EQ(PlClearAlt(), !isLocked);
    EXPECT_EQ(originOf(guest), inMils(1000, 100));
    EXPECT_EQ(originOf(next), inMils(isLocked ? 1100 : 1200, 100));
    EXPECT_EQ(originOf(last), inMils(isLocked ? 1325 : 1400, 100));
  }
}

TEST(Room, PackingClearsOverlapsAlsoAfterAnEscape) {
  PartsBoard board(3000, 3000);
  board.part("U1", {1000, 1000}, 7, 2), board.part("U2", {1100, 1200}, 7, 2);
  // With the stop pending, packing must leave U2 where it was; both the request and the key states
  // are cleared before the second run.
  UStopRequest(1);
  AskInterrupt();
  runPhase([] { PackComponents({}); });
  EXPECT_EQ(originOf(2), inMils(1100, 1200));
  UStopRequest(0);
  UClearKeyStates();
  runPhase([] { PackComponents({}); });
  EXPECT_EQ(CheckPlace(1), 0);
}

TEST(Matrix, LinesRunFromTheCornerWhereTheDragBegan) {
  const Extents box{0, 0, 1000, 600};
  // The second argument is where the drag ended, so the lines start at the opposite corner, 0, 0.
  // The point 320, 260 snaps to 300, 250 on the grid of 50, and the last column keeps the
  // remaining 100.
  const auto up = guessRows(box, {1000, 600}, {320, 260}, {50, 50});
  EXPECT_EQ(up->matrix.columns, (std::vector{0, 300, 600, 900, 1000}));
  EXPECT_EQ(up->matrix.rows, (std::vector{0, 250, 500, 600}));
  EXPECT_EQ(guessRows(box, {0, 0}, {680, 260}, {50, 50})->matrix.columns,
            (std::vector{0, 100, 400, 700, 1000}));
  // A cell as wide as the box gives no matrix, nor does one so narrow that a thousand columns
  // would result.
  EXPECT_FALSE(guessRows(box, {1000, 600}, {1000, 260}, {50, 50}));
  EXPECT_FALSE(guessRows(box, {1000, 600}, {1, 260}, {1, 1}));
}

TEST(Matrix, TheLargestTakeTheFreeCellsAndTheRestBecomeACluster) {
  PartsBoard board(4000, 2000);
  board.part("X1", {1000, 500});
  const std::vector ids{board.part("R1", {-900, 0}), board.part("U1", {-900, 0}, 7, 2)};
  changeComponent(ids[1], [](DbComp& c) { c.flags |= kCompNotPlaced; });
  // Three lines by two bound two cells. X1 fills the first, so U1, larger though listed second,
  // takes the one whose corner is 2000, 500, and R1 is left with its own id as cluster.
  const MatrixLines matrix{{1000 * kMil, 2000 * kMil, 3000 * kMil}, {500 * kMil, 1500 * kMil}};
  const EditLevel edit;
  EXPECT_EQ(PlMatrix(ids, {&matrix, 1}, false), std::vector{ids[1]});
  EXPECT_EQ(originOf(ids[1]), inMils(2000, 500));
  EXPECT_EQ(latestComp(ids[0]).cluster, ids[0]);
}
