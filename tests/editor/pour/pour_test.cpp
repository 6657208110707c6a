// What a fill covers, what it stays away from, and what stops it.
#include <random>

#include "platform/keys.h"
#include "poured_board.h"
#include "support/copper.h"

namespace {

// Lines are sorted by direction. An angle of 100 gives upright lines, cross hatching at 170 gives
// level and upright ones, and a solid fill runs both ways even at 45. Nine lines inside 100 mils
// and four inside 50 fit a step of 10.
TEST_F(Pours, StyleAndAngleChooseTheLines) {
  const int pour = rectangle(mils(0, 0), mils(100, 50));
  const struct {
    int fill, angle, level, upright, rising, falling;
  } cases[] = {{kFillHatched, 0, 4, 0, 0, 0},    {kFillHatched, 100, 0, 9, 0, 0},
               {kFillSolid, 45, 5, 11, 0, 0},    {kFillHatched, 45, 0, 0, 14, 0},
               {kFillHatched, 135, 0, 0, 0, 14}, {kFillCrossHatched, 170, 4, 9, 0, 0}};
  for (const auto& row : cases) {
    // The difference of the pointers is the row's index, which works because row is a reference
    // into the array.
    SCOPED_TRACE(&row - cases);
    change(pour, [&](DbObs& zone) { zone.fill = row.fill, zone.fillAngle = row.angle; });
    // The strokes include the outline, which has two level and two upright sides, so these counts
    // start at -2. No side is slanted, so the diagonals start at 0.
    int level = -2, upright = -2, rising = 0, falling = 0;  // less the edges
    for (const Figure& line : strokesOf(pour)) {
      const double dx = line.spot[1].x - line.spot[0].x, dy = line.spot[1].y - line.spot[0].y;
      // Level and upright must be sorted out first, as for them the product is 0 and would count
      // as falling.
      ++(dy == 0 ? level : dx == 0 ? upright : dx * dy > 0 ? rising : falling);
    }
    EXPECT_EQ(std::tie(level, upright, rising, falling),
              std::tie(row.level, row.upright, row.rising, row.falling));
  }
}

TEST_F(Pours, LinesStopAtTheClearanceWhicheverWayTheOutlineRuns) {
  pad(mils(100, 50));
  const int pour = rectangle(mils(0, 0), mils(200, 100));
  change(pour, [](DbObs& zone) { zone.fill = kFillHatched; });
  // The comma keeps the order: pour, write the dump, then read it.
  const auto dump = [] { return GeoRefillAll(), GeoDumpPours(), contentOf("pour1.txt"); };
  const std::string lines = dump();
  // A mil is 480 units, so this is the line at 50 mils. It stops at 65: the pad's centre at 100,
  // less its radius of 20, the clearance of 10 and half the stroke's width of 5. On the other side
  // it starts again at 135.
  EXPECT_NE(lines.find("(00,24000) - (31200,24000) w(4800)\n"), lines.npos);
  EXPECT_NE(lines.find("(64800,24000) - (96000,24000) w(4800)\n"), lines.npos);
  // Reversing the corners turns the outline's sense of rotation but encloses the same area, so the
  // dump must not change by a single character.
  change(pour, [](DbObs& zone) { std::reverse(zone.corner, zone.corner + zone.cornerCount); });
  EXPECT_EQ(dump(), lines);
}

TEST_F(Pours, IslandsGoAndCopperJoinsItsPins) {
  const int pour = rectangle(mils(0, 0), mils(400, 200), "GND");
  const int left = groundPad(mils(100, 100));
  // The track crosses the whole pour and splits it in two. The right half has no pin of GND, so it
  // is an island and goes.
  const int wall = board.track({mils(200, -50), mils(200, 250)}, 1, 8 * kMil);
  GeoRefillAll();
  EXPECT_TRUE(covers(strokesOf(pour), mils(20, 20)));
  EXPECT_FALSE(covers(strokesOf(pour), mils(380, 20)));

  // The new pin on the right keeps that half, but the wall still parts it from the left one. A
  // filled area on both sides is thus not enough for the connection to be done.
  board.connect({left, 1}, {pad(mils(300, 100)), 1}, "GND");
  // Reads the count at each call, so it asks for the connection that is last at that time.
  const auto isDone = [] { return GeoConnPlaneDone(ConnGetPtr(boardHeader().connectionCount)); };
  GeoRefillAll();
  EXPECT_TRUE(covers(strokesOf(pour), mils(380, 20)));
  EXPECT_FALSE(isDone());

  ConnDelete(wall);
  GeoRefillAll();
  EXPECT_TRUE(isDone());
}

TEST_F(Pours, AWideTieKeepsItsOwnDistance) {
  changeHeader([](dbView& header) { header.thermalSpoke = 20 * kMil; });
  const int pour = rectangle(mils(-200, -200), mils(200, 200), "GND");
  groundPad(mils(0, 0), kSquare);
  // The track's round end reaches down to y 16. A tie 20 mils wide to the right would have its
  // upper edge at y 10, leaving 6 mils where 10 are needed, so this tie is dropped and the other
  // three remain.
  board.track({mils(34, 20), mils(34, 150)}, 1, 8 * kMil);
  const Strokes strokes = strokesOf(pour);
  EXPECT_FALSE(covers(strokes, mils(25, 0)));
  for (const Point p : {mils(-25, 0), mils(0, 25), mils(0, -25)}) EXPECT_TRUE(covers(strokes, p));
  EXPECT_EQ(crowdedObjects(pour, strokes, kMil), 0);
}

TEST_F(Pours, AWideTieAtTheEdgeKeepsOffTheNextPour) {
  changeHeader([](dbView& header) { header.thermalSpoke = 20 * kMil; });
  const int upper = rectangle(mils(-200, 0), mils(200, 200), "GND");
  const int lower = rectangle(mils(-200, -200), mils(200, 0), "VCC");
  change(upper, [](DbObs& pour) { pour.pourOrder = 1; });
  // The pad's centre is 1 mil above the common edge. A level tie 20 mils wide would reach down to
  // y -9, into the room of the other pour, so it has to keep off on that side.
  groundPad(mils(0, 1), kSquare);
  // Gives the lower pour a pin of its net. Without one its fill would be an island and there would
  // be nothing to measure against.
  board.connect({pad(mils(-100, -100)), 1}, {pad(mils(5000, -3000)), 1}, "VCC");
  const Strokes ground = strokesOf(upper), supply = strokesOf(lower);
  EXPECT_TRUE(covers(ground, mils(25, 1))) << "it is tied all the same";
  // Half of 20 mils is 10, so a point 9 off the middle is covered only if the tie has its full
  // width.
  EXPECT_TRUE(covers(ground, mils(9, 25))) << "and inwards by the full width";
  for (const Figure& one : ground)
    for (const Figure& other : supply) EXPECT_GT(gap(one, other), 9.9 * kMil);
}

TEST_F(Pours, APadThatNothingReachesIsMarked) {
  rectangle(mils(-200, -200), mils(200, 200), "GND");
  groundPad(mils(0, 0));
  // This pad is outside the ring, so it is tied as usual and shows that just the walled one gets a
  // marker.
  groundPad(mils(120, 120));
  board.track({mils(-35, -35), mils(35, -35), mils(35, 35), mils(-35, 35), mils(-35, -35)});
  GeoRefillAll();
  ASSERT_EQ(boardHeader().errorCount, 1);
  DbError marker;
  DbErrorGet(1, &marker);
  EXPECT_EQ(std::tie(marker.type, marker.x, marker.y), std::tuple(26, 0, 0));

  // The ring was made last, so the count is its number. Pouring again must also take back the
  // marker that no longer holds.
  ConnDelete(boardHeader().connectionCount);
  GeoRefillAll();
  EXPECT_EQ(boardHeader().errorCount, 0) << "it is reached now";
}

/// The exposed pad of a chip, with vias in it.
TEST_F(Pours, APadTellsForTheViasInIt) {
  const int land = ThruCreate();
  board.padstack(land, kShapeSquare, 100 * kMil, 100 * kMil);
  board.padstack(kRound, kShapeRound, 12 * kMil, 12 * kMil);
  rectangle(mils(-400, -400), mils(400, 400), "GND");
  // A grid of three by three at -40, 0 and 40 mils, so the small pads lie within the land, which
  // ends at 50.
  for (int i = 0; i < 9; ++i) groundPad(mils(40 * (i % 3 - 1), 40 * (i / 3 - 1)));
  const auto markedPads = [] {
    GeoRefillAll();
    std::vector<std::string> parts;
    for (int id = 1; id <= boardHeader().errorCount; ++id) {
      DbError marker;
      DbErrorGet(id, &marker);
      // The marker holds the part's UID, which has to be turned into an id before its name can be
      // read.
      parts.push_back(NameStr(CompGetPtr(CompFindUID(marker.object1))->name));
    }
    return parts;
  };
  // Here the chip's pad is added on top of the nine. Its connection is the last one, which is why
  // link is read only after this.
  const std::vector<std::string> none, exposed{NameStr(CompGetPtr(groundPad({}, land))->name)};
  const int link = boardHeader().connectionCount;
  EXPECT_EQ(markedPads(), none) << "the pour joins it";
  board.track({mils(-70, -70), mils(70, -70), mils(70, 70), mils(-70, 70), mils(-70, -70)});
  // The ring at 70 mils shuts out the pour. Only the large pad is marked, as it stands for the
  // nine that lie in it.
  EXPECT_EQ(markedPads(), exposed) << "its pins wall it in";
  // The chip's own connection or that of a via in it will do. Each is set back to layer 0
  // afterwards, so a single one is tried at a time.
  for (const int id : {link, link - 1, 1}) {
    ConnGetPtr(id)->corner[0].layer = 1;
    EXPECT_EQ(markedPads(), none) << "a track ends in it";
    ConnGetPtr(id)->corner[0].layer = 0;
  }
  ConnGetPtr(link)->net = int16_t(Board::net("VCC"));
  // The large pad no longer speaks for the others, so the nine are marked one by one. It is itself
  // left out, being no longer of the pour's net.
  EXPECT_EQ(markedPads().size(), 9u) << "it is of another net";
}

TEST_F(Pours, TheLowerPourGivesWay) {
  const int lower = rectangle(mils(0, 0), mils(300, 100));
  const int higher = rectangle(mils(200, 0), mils(400, 100));
  change(higher, [](DbObs& zone) { zone.pourOrder = 5; });
  EXPECT_TRUE(covers(strokesOf(higher), mils(250, 50)));
  // The upper pour's edge stroke is centred on 200 mils and reaches to 195. With a clearance of 10
  // the lower pour has to end at 185, between the two points asked.
  EXPECT_TRUE(covers(strokesOf(lower), mils(184, 50)));
  for (const int x : {186, 250}) EXPECT_FALSE(covers(strokesOf(lower), mils(x, 50)));
}

TEST_F(Pours, ScatteredCopperIsClearedAndAllElseCovered) {
  // The seed is fixed, so a failure can be repeated.
  std::mt19937 random(7);
  const auto anywhere = [&] { return mils(int(random() % 200) * 5, int(random() % 200) * 5); };
  std::vector<Figure> copper;
  for (int i = 0; i < 25; ++i) {
    const int part = pad(anywhere(), 1 + i % 2);
    DbComp turned = *CompGetPtr(part);
    turned.rotation = int16_t(i * 900 % kFullTurn);
    CompPut(part, &turned);
    copper.push_back(*Figure::pad(part, 1, 1));

    const Point a = anywhere();
    // The legs grow from 2 to 74 mils, so there are bends tighter than the track is wide as well
    // as wide ones.
    const int r = (2 + 3 * i) * kMil;
    DbConn& track = *ConnGetPtr(board.track({a, {a.x + r, a.y}, {a.x + r, a.y + r}}, 1, 8 * kMil));
    if (i % 2) {
      // The flag bends the odd tracks into one arc. The even ones keep two straight pieces, which
      // are measured one by one.
      track.corner[1].flags = kCornerArc;
      copper.push_back(Figure::arc(track.corner, 8 * kMil));
    } else {
      for (const int k : {0, 1})
        copper.push_back(
            Figure::line(placeOf(track.corner[k]), placeOf(track.corner[k + 1]), 8 * kMil));
    }
  }
  const int pour = rectangle(mils(0, 0), mils(1000, 1000));
  const Strokes strokes = strokesOf(pour);
  EXPECT_EQ(crowdedObjects(pour, strokes, 4), 0);
  for (int i = 0; i < 300; ++i) {
    const Point p = anywhere();
    // Near copper a point may be bare, since the clearance takes 10 mils and a stroke needs
    // another 10 to fit in. Farther off than 22 there is no such reason.
    const auto isNear = [&](const Figure& f) { return gap(f, Figure::disc(p)) < 22 * kMil; };
    EXPECT_TRUE(std::ranges::any_of(copper, isNear) || covers(strokes, p)) << p.x << " " << p.y;
  }

  // The strokes are still those from before the move. Shifting one part by 3 mils uses up part of
  // its clearance, so exactly one object must be reported.
  movePart(1, mils(3, 0));
  EXPECT_EQ(crowdedObjects(pour, strokes, kMil), 1) << "the judge notices";
}

TEST_F(Pours, KeepTheWiderSpacingOfTheTwoNets) {
  const int pour = rectangle(mils(0, 0), mils(600, 300), "GND");
  // A pin of the pour's own net, without which the fill would be an island and go.
  groundPad(mils(500, 200));
  const int part = pad(mils(100, 100)), track = board.track({mils(200, 100), mils(300, 100)}, 1);
  const int below = board.track({mils(400, 100), mils(400, 900)}, 2);
  board.connect({part, 1}, {pad(mils(900, 900)), 1}, "VCC");
  for (const int id : {track, below}) ConnGetPtr(id)->net = int16_t(Board::net("VCC"));
  // The track itself is on layer 2, so only its via has copper on the pour's layer.
  ConnGetPtr(below)->corner[0].via = kSquare;
  const DbCrn* const corner = ConnGetPtr(track)->corner;
  const Figure copper[] = {*Figure::pad(part, 1, 1),
                           Figure::line(placeOf(corner[0]), placeOf(corner[1]), corner->width),
                           Figure::pad(mils(400, 100), ThruGetPtr(kSquare)->level[1], 0)};
  const struct {
    // The wider of the two spacings counts, whichever net asks for it, but never less than the 10
    // mils set otherwise. So 30 and 20 give 30, while 4 and 6 give 10.
    int ground, other, room;  // mils
  } rows[] = {{0, 0, 10}, {0, 30, 30}, {30, 0, 30}, {30, 20, 30}, {4, 6, 10}};
  for (const auto& [ground, other, room] : rows) {
    setAttribute(kAttrNetSpacing, kKindNet, Board::net("GND"), 1, ground * kMil);
    setAttribute(kAttrNetSpacing, kKindNet, Board::net("VCC"), 1, other * kMil);
    // An attribute has changed but no copper, so the fills are dropped to have the next strokes
    // poured with the new spacing.
    GeoFillsFreeAll();
    const Strokes strokes = strokesOf(pour);
    for (const Figure& piece : copper) {
      double nearest = mils(600, 0).x;
      for (const Figure& stroke : strokes) nearest = std::min(nearest, gap(stroke, piece));
      EXPECT_NEAR(nearest / kMil, room, 0.1) << ground << " " << other << " " << &piece - copper;
    }
  }
}

TEST_F(Pours, TheCheckPassesSoundPoursAndNamesThoseItCouldNotCheck) {
  board.obstacle({mils(-9, -9), mils(500, -9), mils(500, 300), mils(-9, 300)}, 0, kObsBoardOutline,
                 0);
  const int pour = rectangle(mils(0, 0), mils(400, 200), "GND");
  groundPad(mils(100, 100));
  pad(mils(200, 100), kSquare);
  EXPECT_FALSE(GeoPourDrc());

  const int other = rectangle(mils(300, 0), mils(480, 200), "VCC");
  board.track({mils(440, 20), mils(440, 180)});
  ConnGetPtr(boardHeader().connectionCount)->net = int16_t(Board::net("VCC"));
  change(other, [](DbObs& zone) { zone.pourOrder = 5; });
  setAttribute(kAttrNetSpacing, kKindNet, Board::net("GND"), 1, 30 * kMil);
  EXPECT_FALSE(GeoPourDrc());

  // Written in units, so this is a sixtieth of a mil. The log has to say that the pour was not
  // checked instead of passing it over in silence.
  ObsGetPtr(pour)->width = 8;  // less than a fill can use
  GeoPourDrcLog("board");
  EXPECT_NE(contentOf("pourdiff.out").find("has not been checked"), std::string::npos);
}

TEST_F(Pours, WhatCannotBeFilledIsToldOnce) {
  const auto crossed = [&](int kind) {
    // In this order of corners the two diagonals are sides and cross each other, so the outline
    // has no definite inside.
    return zone({mils(0, 0), mils(100, 100), mils(100, 0), mils(0, 100)}, nullptr, kind);
  };
  const int pour = crossed(kObsCopperPour), area = crossed(kObsCopperArea);
  const int thin = rectangle(mils(200, 0), mils(300, 100));
  ObsGetPtr(thin)->width = 15;
  const int good = rectangle(mils(400, 0), mils(500, 100));
  EXPECT_EQ(GeoRefillAll(), 1);
  // The thin pour still fails, so the result is 1 again, but the three messages of the first run
  // are not repeated.
  EXPECT_EQ(GeoRefillAll(), 1);
  EXPECT_EQ(platform::script::boxes().size(), 3u);
  // The crossed zones lose their kind, each to a different one, while the thin one stays a pour.
  // The valid zone is filled in spite of the others.
  EXPECT_EQ(ObsGetPtr(pour)->kind, kObsPlacementOutline);
  EXPECT_EQ(ObsGetPtr(area)->kind, kObsTrack);
  EXPECT_EQ(ObsGetPtr(thin)->kind, kObsCopperPour);
  EXPECT_EQ(GeoFillFree(ObsGetPtr(good)->uid), 1);
}

TEST_F(Pours, EscapeCostsNoCopperArea) {
  const int area = rectangle(mils(0, 0), mils(3000, 3000), nullptr, kObsCopperArea);
  platform::latchKeyPress(platform::VK_ESCAPE);
  EXPECT_EQ(GeoRefillAll(), 1);
  // The latched key has to go before the strokes are asked for, or it could stop the next fill as
  // well. The area is then filled, so the break did not cost it its kind.
  UClearKeyStates();
  EXPECT_TRUE(covers(strokesOf(area), mils(1500, 1500)));
}

TEST_F(Pours, OwnCopperIsTiedFloodedOrIsolatedAsThePourAsks) {
  // With the first flag the pour keeps its distance from tracks of its own net. With the second it
  // keeps only copper that starts at a marked pin.
  constexpr int kOwnTracks = kObsIsolatesOwn, kSeeds = kObsFromSeedsOnly;
  const int pour = rectangle(mils(-200, -200), mils(400, 200), "GND");
  groundPad(mils(0, 0), kSquare);
  const int seed = groundPad(mils(300, 0));
  const int track = board.track({mils(100, -100), mils(200, -100)}, 1, 8 * kMil);
  ConnGetPtr(track)->net = int16_t(Board::net("GND"));
  const struct {
    int flags, padstackFlags, seedMark;
    bool fill, tie, besideTie, besideTrack;
  } cases[] = {{0, 0, 0, true, true, false, true},
               {0, kPadstackDirectToPlane, 0, true, true, true, true},
               {kOwnTracks, 0, 0, true, true, false, false},
               {kSeeds, 0, 0, false, false, false, false},
               {kSeeds, 0, 1, true, true, false, true},
               {kOwnTracks | kSeeds, 0, 1, true, false, false, false}};
  // Padstack, mark and zone flags are all set anew for each row, so no row depends on the one
  // before.
  for (const auto& row : cases) {
    SCOPED_TRACE(&row - cases);
    ThruGetPtr(kSquare)->flags = int16_t(row.padstackFlags);
    setAttribute(kAttrTestPin, kKindComponent, seed, 1, row.seedMark);
    change(pour, [&](DbObs& zone) { zone.flags = int16_t(row.flags); });
    const Strokes strokes = strokesOf(pour);
    // The four points are open fill, the middle of a tie, the gap beside it, and a spot 5 mils
    // from the edge of the own track. The gap is covered only when the pad is flooded, the last
    // spot only when the track is not isolated.
    EXPECT_EQ(covers(strokes, mils(-150, 150)), row.fill);
    EXPECT_EQ(covers(strokes, mils(25, 0)), row.tie);
    EXPECT_EQ(covers(strokes, mils(25, 15)), row.besideTie);
    EXPECT_EQ(covers(strokes, mils(150, -91)), row.besideTrack);
  }
}

TEST_F(Pours, CopperEndsAtCutOutsAndWhereTheOutlineIsItsEdge) {
  const int pour = rectangle(mils(0, 0), mils(300, 200));
  rectangle(mils(100, 50), mils(200, 150), nullptr, kObsPourFill);
  // The stroke is centred on the cut-out's edge at 100 mils and is 10 wide, so copper reaches to
  // 105. At the outer edge it likewise sticks out to -5, unless the flag makes the outline itself
  // the limit.
  EXPECT_FALSE(covers(strokesOf(pour), mils(107, 100)));
  EXPECT_TRUE(covers(strokesOf(pour), mils(103, 100)));
  EXPECT_TRUE(covers(strokesOf(pour), mils(-3, 100)));
  change(pour, [](DbObs& zone) { zone.flags |= kObsEndsAtOutline; });
  EXPECT_FALSE(covers(strokesOf(pour), mils(-1, 100)));
  EXPECT_TRUE(covers(strokesOf(pour), mils(1, 100)));
}

TEST_F(Pours, PadsAndViasThatReachToOneSideOnlyAreCleared) {
  DbThru lopsided = *ThruGetPtr(kSquare);
  lopsided.level[1].shape = kShapeRectangle;
  // The pad now starts at its centre and reaches 60 mils to the right. With the clearance a point
  // at 68 is bare, while 12 to the left is covered. A clearance taken evenly around the centre
  // would fail one of the two.
  lopsided.level[1].left = 0;
  lopsided.level[1].right = 60 * kMil;
  ThruPut(kSquare, &lopsided);
  pad(mils(100, 100), kSquare);
  // The track is on layer 2, so on the pour's layer there is only its via to clear.
  ConnGetPtr(board.track({mils(300, 100), mils(300, 500)}, 2))->corner[0].via = kSquare;
  const int pour = rectangle(mils(0, 0), mils(500, 200));
  const Strokes strokes = strokesOf(pour);
  for (const int x : {100, 300}) {
    EXPECT_FALSE(covers(strokes, mils(x + 68, 100))) << x;
    EXPECT_TRUE(covers(strokes, mils(x - 12, 100))) << x;
  }
}

TEST_F(Pours, APartThatIsNotPlacedLeavesNoHole) {
  DbComp waiting = *CompGetPtr(pad(mils(100, 50)));
  // The part keeps its place in the record, so the fill has to go by the flag and not by the
  // coordinates.
  waiting.flags |= kCompNotPlaced;
  CompPut(1, &waiting);
  EXPECT_TRUE(covers(strokesOf(rectangle(mils(0, 0), mils(200, 100))), mils(100, 50)));
}

TEST_F(Pours, NoFillTouchesForeignCopperForWantOfAClearance) {
  DbLev layer = *LevGetPtr(1);
  layer.trackToPad = 0;
  LevPut(1, &layer);
  const int pour = rectangle(mils(0, 0), mils(200, 100));
  change(pour, [](DbObs& zone) { zone.clearance = 0; });
  // A clearance of 0 does no harm while there is no foreign copper. Only with the pad in the zone
  // is the fill refused, with a message.
  EXPECT_EQ(GeoRefillAll(), 0);
  pad(mils(100, 50));
  EXPECT_EQ(GeoRefillAll(), 1);
  ASSERT_EQ(platform::script::boxes().size(), 1u);
  EXPECT_NE(platform::script::boxes()[0].text.find("Zone clearance has not"), std::string::npos);
}

TEST_F(Pours, AnOutlineThatIsBadOnlyInTheOpenEditCostsNothing) {
  const int area = rectangle(mils(0, 0), mils(200, 100), nullptr, kObsCopperArea);
  const ScratchObs held;
  ObsGet(area, held.get());
  // Swapping two neighbouring corners makes the rectangle cross itself, but only in this copy and
  // the edit that holds it. Drawing reports the failure through its result, without a message and
  // without changing the kind of the stored area.
  std::swap(held->corner[1], held->corner[2]);
  AltPush();
  AltPut(kKindObstacle, area, 0, held.get());
  EXPECT_EQ(drawfillarea(held.get(), nullptr), 1);
  AltPop(0);
  EXPECT_TRUE(platform::script::boxes().empty());
  EXPECT_EQ(ObsGetPtr(area)->kind, kObsCopperArea);
}

TEST_F(Pours, TooManyStrokesAreRefused) {
  // The height is 96,000,000 units, so with strokes 16 wide it would take about six million rows.
  // The pour is refused but keeps its kind.
  const int pour = rectangle(mils(0, 0), mils(100, 200'000));
  ObsGetPtr(pour)->width = 16;
  EXPECT_EQ(GeoRefillAll(), 1);
  ASSERT_EQ(platform::script::boxes().size(), 1u);
  EXPECT_TRUE(platform::script::boxes()[0].text.starts_with("Out of Memory pouring"));
  EXPECT_EQ(ObsGetPtr(pour)->kind, kObsCopperPour);
}

TEST_F(Pours, TheSameDesignGivesTheSameStrokesAtEveryResolution) {
  // Builds the whole design on a board of its own, with mil units to the mil. Lengths are
  // multiples of mil and the base unit shrinks to match, so the real sizes are equal at any
  // resolution.
  const auto dumpAt = [](int mil) {
    Board other("other");
    changeHeader([&](dbView& header) {
      header.resolution = mil;
      header.baseUnitInches = 0.001 / mil;
      header.thermalSpoke = 12 * mil;
    });
    DbLev layer = *LevGetPtr(1);
    layer.trackToPad = layer.trackToTrack = layer.trackToVia = 5 * mil;
    LevPut(1, &layer);
    const auto at = [mil](int x, int y) { return Point{x * mil, y * mil}; };
    other.padstack(1, kShapeOblong, 15 * mil, 31 * mil);
    const int part = other.component("U1", at(103, 97)).pad({}).pad(at(101, 0)).pad(at(50, 63));
    other.connect({part, 1}, {part, 2}, "GND");
    other.track({at(10, 10), at(47, 190), at(280, 171)}, 1, 7 * mil);
    change(other.obstacle({at(0, 0), at(300, 13), at(290, 220), at(0, 200)}, 0, kObsCopperPour),
           [&](DbObs& zone) {
             zone.width = zone.clearance = 10 * mil;
             zone.fill = kFillSolid;
             zone.net = int16_t(Board::net("GND"));
           });
    // The dump is read before the board goes at the end of the call.
    return GeoRefillAll(), GeoDumpPours(), contentOf("pour1.txt");
  };
  const std::string coarse = dumpAt(60);
  // Two empty dumps would be equal, too, so the text must have some length first.
  EXPECT_GT(coarse.size(), 2000u);
  EXPECT_EQ(coarse, dumpAt(480));
  // The lambda's boards have taken the place of the fixture's, so that one is made current again
  // before the test ends.
  board.activate();
}

}  // namespace
