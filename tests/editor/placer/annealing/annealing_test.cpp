/*
 * Checks the annealing placer, from its acceptance rule and its scores up to whole passes that
 * must end without overlaps. Tests of whole passes fill a PartsBoard, run a phase through runPhase
 * and read the result back from the shared board with originOf and CheckPlace. Tests of scores
 * build a PlacerModel from the same board, and do so after the parts have been put in place and
 * locked. Since the passes work by chance, the expectations are mostly bounds and rules rather
 * than exact places.
 */
#include "editor/placer/annealing/annealing.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "editor/placer/annealing/net_lengths.h"
#include "editor/placer/annealing/part_score.h"
#include "editor/placer/placer.h"
#include "support/parts.h"

namespace {

// Builds a new model at each call, so the sum follows the parts as they stand now. The result is
// in the model's own unit; boards of different resolution can only be compared after multiplying
// by that unit.
int64_t ratsnestLength() {
  const PlacerModel model({});
  int64_t length = 0;
  for (const PlNet& net : model.nets) length += model.plNetLength(net);
  return length;
}

// Takes database units, hence the calls with inMils. The place is overwritten, while the lock is
// added to whatever flags the part already has.
void lock(int id, Point at) {
  changeComponent(id, [&](DbComp& c) { c.x = at.x, c.y = at.y, c.flags |= kCompLocked; });
}

void anneal() {
  runPhase([] { PlaceComponents({}, 30, 50, 0); });
}

}  // namespace

TEST(Annealing, AcceptsHarmTheMoreRarelyTheGreaterItIs) {
  // Each row bounds how many of 2000 tries may be accepted. A growth of 80 at temperature 100
  // passes about half the time, whereas a growth equal to the temperature never does. The last row
  // has the same ratio of 0.8 but numbers beyond 32 bits, so a narrowed value would show.
  const struct {
    int64_t delta, temperature;
    int least, most;
  } cases[] = {{0, 0, 2000, 2000},   {1, 1, 0, 0},
               {800, 100, 0, 0},     {80, 100, 900, 1100},
               {8388608, 100, 0, 0}, {4'000'000'000, 5'000'000'000, 900, 1100}};
  for (const auto& row : cases) {
    int accepted = 0;
    for (int i = 0; i < 2000; ++i) accepted += plAcceptTest(row.delta, row.temperature);
    EXPECT_TRUE(accepted >= row.least && accepted <= row.most) << row.delta << ": " << accepted;
  }
}

TEST(Annealing, TurnsAHeapIntoAShortPlacementWithoutOverlaps) {
  PartsBoard board(4000, 4000, 50);
  board.area(kObsBoardOutline, {1800, 1900}, {2300, 2100});  // a slot
  board.heap(40);
  lock(1, inMils(200, 200));
  lock(20, inMils(3500, 3500));
  // The fixed seed gives the same scatter in every run, so the length to beat stays the same.
  // Places range from 200 to 3499 mils, and the two locked parts are left out because their
  // origins are checked at the end.
  std::minstd_rand random(3);
  for (int id = 1; id <= 40; ++id) {
    if (id == 1 || id == 20) continue;
    changeComponent(id, [&](DbComp& c) {
      c.x = (200 + int(random() % 3300)) * kMil, c.y = (200 + int(random() % 3300)) * kMil;
    });
  }
  const int64_t byChance = ratsnestLength();

  // The four phases run one after another, each on the board that the one before has left:
  // clusters are assigned, then placed, then the single parts are placed and at last packed.
  runPhase([] { ClusterAssign({}, 20, 50, 10); });
  runPhase([] { ClusterPlace({}, 20, 50); });
  anneal();
  runPhase([] { PackComponents({}); });

  EXPECT_EQ(CheckPlace(1), 0);
  EXPECT_LT(ratsnestLength(), byChance / 2);
  EXPECT_EQ(originOf(1), inMils(200, 200));
  EXPECT_EQ(originOf(20), inMils(3500, 3500));
  // The board was made with a grid of 50 mils, so each x must be a multiple of it. The locked
  // parts satisfy this too, at 200 and 3500.
  for (int id = 1; id <= 40; ++id) EXPECT_EQ(originOf(id).x % (50 * kMil), 0);
}

TEST(Annealing, PlacesAMetricBoardAsWellAsOneInInches) {
  std::vector<int64_t> lengths;
  for (const bool isMetric : {false, true}) {
    PartsBoard board(3000, 3000, 50);
    board.heap(20);
    // Only the resolution is set; the assertion below makes sure that the board then counts as
    // metric. Otherwise both rounds would measure the same kind of board.
    if (isMetric) changeHeader([](dbView& header) { header.resolution = 1000; });
    ASSERT_EQ(bool(boardHeader().flags & kBoardMetric), isMetric);
    anneal();
    EXPECT_EQ(CheckPlace(1), 0);
    // Multiplying by the unit brings both lengths to one scale. The round in inches comes first,
    // so it is lengths[0].
    lengths.push_back(ratsnestLength() * PlacerModel({}).unit);
  }
  EXPECT_LT(lengths[1], lengths[0] * 3 / 2);  // chance gives more than twice
}

TEST(Annealing, APartThatFitsNowhereStillKeepsOffTheOthers) {
  PartsBoard board(8000, 400);
  const int socket = board.part("J1", {0, 0}, 60), tall = board.part("U1", {-2000, 0}, 7, 2);
  lock(socket, inMils(100, 200));
  board.connect({socket, 60}, {tall, 1});
  anneal();
  // Pins are 100 mils apart, so pin 60 of the socket lies at 100 + 59 * 100 = 6000 mils. U1 is
  // drawn there by its net but has to stop beyond the socket's end, between 6300 and 6500.
  EXPECT_NEAR(originOf(tall).x / kMil, 6400, 100);
}

TEST(Annealing, ToCoverALockedTestPointIsWorseThanToCrowdANeighbour) {
  PartsBoard board(4000, 2000);
  const int covers = board.part("U1", {500, 500}, 7, 2), point = board.part("TP1", {0, 0}, 1);
  const int crowds = board.part("U2", {2000, 500}, 7, 2);
  board.part("U3", {2000, 901}, 7, 2);
  lock(point, inMils(800, 650));
  const PlacerModel model({});
  const PartScores scores(model);
  // The crowded part must have a score of its own; if it were 0, the comparison below would say
  // little about which of the two is worse.
  EXPECT_GT(scores.crowding(model.parts[crowds]), 0);
  EXPECT_GT(scores.crowding(model.parts[covers]), scores.crowding(model.parts[crowds]));
}

TEST(Annealing, AFreeViaMayBeUnderABodyButNotUnderAPad) {
  PartsBoard board(4000, 2000);
  const int part = board.part("U1", {500, 500}, 7, 2);
  PlacedPart via = board.component("~FV1", {});
  via.pad({0, 0}, PartsBoard::kThrough);
  changeComponent(via, [](DbComp& record) { record.freeVia = kFreeVia; });
  // At y 650 the via is clear of the pads. At (800, 500) it lies in the row of pin 1, three
  // pitches of 100 mils further on, and so on a pad.
  for (const auto& [at, isFree] : {std::pair{Point{800, 650}, true}, {Point{800, 500}, false}}) {
    lock(via, inMils(at.x, at.y));
    const PlacerModel model({});
    const PartScores scores(model);
    EXPECT_EQ(scores.crowding(model.parts[part]) == 0, isFree) << at.y;
    EXPECT_EQ(scores.standsFree(model.parts[part]), isFree) << at.y;
  }
}

TEST(Annealing, NetsThatWereNotMeasuredAreJudgedAsIfTheyWere) {
  PartsBoard board(3000, 3000);
  board.heap(12);
  for (int id = 1; id < 12; ++id) board.connect({id, 1}, {id + 1, 1}, "GND");
  PlacerModel model({});
  NetLenCache cache(model, false);
  std::minstd_rand random(1);
  // A cache that lives through all trials is compared with one built anew before and after each
  // move. It must refuse a limit one below the true growth and accept the growth itself, so an
  // error left by an earlier trial would come to light.
  for (int trial = 0; trial < 2000; ++trial) {
    const int64_t before = NetLenCache(model, false).total();
    std::vector<NetLenCache::Move> moves;
    for (int i = 0; i <= trial % 2; ++i) {
      // Odd trials move two parts, even ones a single part. Trial 7 takes parts 3 % 12 + 1 = 4 and
      // 8 % 12 + 1 = 9; being 5 apart in a ring of 12, the two always differ.
      PlComp& part = model.parts[(trial / 2 + 5 * i) % 12 + 1];
      // The old place has to be noted before the part moves, since the cache is told where each
      // part came from.
      moves.push_back({part.id, part.at});
      part.plMoveComp({int(random() % 3000), int(random() % 3000)});
    }
    const int64_t growth = NetLenCache(model, false).total() - before;
    const int64_t allowed = trial % 3 == 0 ? INT_MAX : growth;
    if (trial % 3 != 0) {
      ASSERT_FALSE(cache.plScoreMoveNets(moves, growth - 1)) << trial;
    }
    ASSERT_TRUE(cache.plScoreMoveNets(moves, allowed)) << trial;
    cache.keep();
  }
}

TEST(Annealing, HeedsAreasOnThePartsSideOnlyAndLeavesFreeVias) {
  PartsBoard board(3000, 2000);
  board.heap(9, PartsBoard::kOnTop);
  // This copper covers the whole board on layer 2, so if it counted against parts on top, none
  // could find a place. The keep-out on layer 1 does count and closes the left 1200 mils.
  board.area(kObsCopperArea, {0, 0}, {3000, 2000}, 0, 2);
  board.area(kObsComponentKeepOut, {0, 0}, {1200, 2000}, 0, 1);
  const int via = board.component("V1", inMils(2010, 1010)).pad({0, 0});
  changeComponent(via, [](DbComp& c) { c.freeVia = kFreeVia; });
  anneal();
  EXPECT_EQ(CheckPlace(1), 0);
  EXPECT_EQ(originOf(via), inMils(2010, 1010));
}

/// A locked part whose one pad lies in a corner of the board, and something that covers all of it.
TEST(Annealing, WhatIsDrawnOrLiesOnTheOtherSideTakesNoRoom) {
  constexpr int kSilkscreen = 23;
  const struct {
    int kind, layer, padstack;
  } covers[] = {{kObsComponentOutline, kSilkscreen, PartsBoard::kThrough},
                {kObsPlacementOutline, 2, PartsBoard::kOnTop}};
  for (const auto& cover : covers) {
    PartsBoard board(3000, 2000, 50);
    board.heap(9, PartsBoard::kOnTop);
    const int id = board.component("COVER", inMils(100, 100)).pad({0, 0}, cover.padstack);
    board.area(cover.kind, {0, 0}, {2800, 1800}, 8 * kMil, cover.layer, -id);
    lock(id, inMils(100, 100));
    anneal();
    EXPECT_EQ(CheckPlace(1), 0) << cover.kind;
  }
}

/// Four clips that hold something in their middle.
TEST(Annealing, BetweenTheOutlinesOfAPartThereIsRoom) {
  PartsBoard board(3000, 2000, 50);
  board.heap(9);
  const int clips = board.component("F1", inMils(1500, 1000)).pad({-1400, -900});
  // Corners count from the part's origin at (1500, 1000), so {-1450, -950} puts the first clip at
  // 50 to 250 mils both ways. A single box around all four would take nearly the whole board.
  for (const Point corner : {Point{-1450, -950}, {1250, -950}, {-1450, 750}, {1250, 750}})
    board.area(kObsPlacementOutline, corner, moved(corner, {200, 200}), 0, 0, -clips);
  lock(clips, inMils(1500, 1000));
  anneal();
  EXPECT_EQ(CheckPlace(1), 0);
}

TEST(Annealing, PutsOneCapacitorBesideEachChip) {
  PartsBoard board(9000, 9000);
  std::vector<int> chips, capacitors;
  for (int i = 0; i < 6; ++i) chips.push_back(board.part("U" + std::to_string(i), {0, 0}, 7, 2));
  for (int i = 0; i < 6; ++i) capacitors.push_back(board.part("C" + std::to_string(i), {0, 0}));
  for (int i = 0; i < 6; ++i) {
    const ScratchSym copy;
    SymGetHeader(CompGetPtr(capacitors[i])->footprint, copy.get());
    // The first capacitor's footprint gets 0 here and the other five name it as their original, so
    // all six count as copies of one footprint.
    copy->original = CompGetPtr(capacitors[0])->footprint * (i > 0);
    SymPutHeader(CompGetPtr(capacitors[i])->footprint, copy.get());
    changeComponent(capacitors[i], [](DbComp& c) { c.rotation = kQuarterTurn; });
    board.connect({chips[i], 14}, {capacitors[i], 1}, "VCC");
    board.connect({chips[i], 7}, {capacitors[i], 2}, "GND");
  }
  anneal();
  // A set counts each chip once: two capacitors at the same chip leave another without any, and
  // the size stays below 6.
  std::set<int> served;
  for (const int capacitor : capacitors) {
    for (const int chip : chips) {
      // The box grows by 75 mils sideways only, and the origins must share a row, so a capacitor
      // above or below the chip does not count.
      const Extents beside = grown(boxOf(*CompGetPtr(chip)), 75 * kMil, 0);
      if (overlap(beside, boxOf(*CompGetPtr(capacitor))) &&
          originOf(chip).y == originOf(capacitor).y)
        served.insert(chip);
    }
  }
  EXPECT_EQ(served.size(), 6u);
  EXPECT_EQ(CheckPlace(1), 0);
}

TEST(Annealing, ANetBetweenEqualPartsDrawsTheirClustersTogether) {
  PartsBoard board(8000, 8000);
  const int a = board.part("U1", {100, 100}, 7, 2), b = board.part("U2", {100, 100}, 7, 2);
  const int loose = board.part("R1", {7000, 7000});
  board.connect({a, 1}, {b, 1});
  // Each chip becomes a cluster of its own, so only the net between them can draw the two
  // together. R1 gets no cluster and must stay where it is.
  for (const int id : {a, b}) changeComponent(id, [&](DbComp& c) { c.cluster = int16_t(id); });
  runPhase([] { ClusterPlace({}, 100, 90); });
  const Point way = wayBetween(originOf(a), originOf(b));
  EXPECT_LT(std::abs(way.x) + std::abs(way.y), 1500 * kMil);
  EXPECT_EQ(originOf(loose), inMils(7000, 7000));
}

TEST(Annealing, MemoriesBecomeALockedArrayAndOthersStay) {
  PartsBoard board(8000, 8000, 100);
  const int big = board.part("J1", {113, 113}, 20, 2);
  for (int i = 0; i < 4; ++i) {
    const int id = board.part("M" + std::to_string(i), {4000, 4000}, 8, 2);
    changeComponent(id, [](DbComp& c) { c.cluster = 2; });
    // The first memory is skipped, because the part with the id before it is J1, which must not
    // become part of the chain.
    for (int pin = 1; pin <= 8 && i > 0; ++pin)
      board.connect({id - 1, pin}, {id, pin}, ("A" + std::to_string(pin)).c_str());
  }
  runPhase([] { MemoryPlace({}, 0); });
  std::set<int> columns, rows;
  for (int id = 2; id <= 5; ++id) {
    EXPECT_TRUE(CompGetPtr(id)->flags & kCompLocked && CompGetPtr(id)->cluster == 0);
    columns.insert(originOf(id).x), rows.insert(originOf(id).y);
  }
  // Four parts in two columns and two rows, without overlaps, can only be a two by two array.
  EXPECT_EQ(std::pair(columns.size(), rows.size()), std::pair(size_t{2}, size_t{2}));
  EXPECT_EQ(originOf(big), inMils(113, 113));
  EXPECT_EQ(CheckPlace(1), 0);
}
