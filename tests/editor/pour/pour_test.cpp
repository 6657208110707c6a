#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <sstream>

#include "platform/keys.h"
#include "poured_copper.h"
#include "support/copper.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"

namespace {

constexpr int kMil = 480;
constexpr Point mils(int x, int y) { return {x * kMil, y * kMil}; }

template <class Change>
void change(int obstacle, Change&& how) {
  const ScratchObs record;
  ObsGet(obstacle, record.get());
  how(*record);
  ObsPut(obstacle, record.get());
  GeoFillsFreeAll();
}

std::string contentOf(const char* file) {
  return (std::ostringstream() << std::ifstream(file).rdbuf()).str();
}

class Pours : public testing::Test {
 protected:
  static constexpr int kRound = 1, kSquare = 2;

  Pours() {
    changeHeader([](dbView& header) {
      header.resolution = kMil;
      header.baseUnitInches = 0.001 / kMil;
      header.thermalSpoke = 10 * kMil;
    });
    for (int id = 1; id <= 2; ++id) {
      DbLev layer = *LevGetPtr(id);
      layer.trackToPad = layer.trackToTrack = layer.trackToVia = 5 * kMil;
      LevPut(id, &layer);
    }
    board.padstack(kRound, kShapeRound, 20 * kMil, 20 * kMil);
    board.padstack(ThruCreate(), kShapeSquare, 20 * kMil, 20 * kMil);
  }

  int zone(std::initializer_list<Point> corners, const char* net = nullptr,
           int kind = kObsCopperPour) {
    const int id = board.obstacle(corners, 0, kind);
    change(id, [&](DbObs& zone) {
      zone.width = zone.clearance = 10 * kMil;
      zone.fillPitch = zone.fillAngle = 0;
      zone.fill = kFillSolid;
      zone.net = net ? int16_t(Board::net(net)) : kNoNet;
    });
    return id;
  }
  int rectangle(Point low, Point high, const char* net = nullptr, int kind = kObsCopperPour) {
    return zone({low, {high.x, low.y}, high, {low.x, high.y}}, net, kind);
  }
  int pad(Point at, int padstack = kRound) {
    return board.component(("U" + std::to_string(++parts)).c_str(), at).pad({0, 0}, padstack);
  }
  /// A pad of the net GND, whose other pin lies far away.
  int groundPad(Point at, int padstack = kRound) {
    const int part = pad(at, padstack);
    board.connect({part, 1}, {pad(mils(5000, 100 * parts)), 1}, "GND");
    return part;
  }

  Board board;
  TestFrame frame;
  int parts = 0;
};

TEST_F(Pours, StyleAndAngleChooseTheLines) {
  const int pour = rectangle(mils(0, 0), mils(100, 50));
  const struct {
    int fill, angle, level, upright, rising, falling;
  } cases[] = {{kFillHatched, 0, 4, 0, 0, 0},    {kFillHatched, 100, 0, 9, 0, 0},
               {kFillSolid, 45, 5, 11, 0, 0},    {kFillHatched, 45, 0, 0, 14, 0},
               {kFillHatched, 135, 0, 0, 0, 14}, {kFillCrossHatched, 170, 4, 9, 0, 0}};
  for (const auto& row : cases) {
    SCOPED_TRACE(&row - cases);
    change(pour, [&](DbObs& zone) { zone.fill = row.fill, zone.fillAngle = row.angle; });
    int level = -2, upright = -2, rising = 0, falling = 0;  // less the edges
    for (const Figure& line : strokesOf(pour)) {
      const double dx = line.spot[1].x - line.spot[0].x, dy = line.spot[1].y - line.spot[0].y;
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
  const auto dump = [] { return GeoRefillAll(), GeoDumpPours(), contentOf("pour1.txt"); };
  const std::string lines = dump();
  EXPECT_NE(lines.find("(00,24000) - (31200,24000) w(4800)\n"), lines.npos);
  EXPECT_NE(lines.find("(64800,24000) - (96000,24000) w(4800)\n"), lines.npos);
  change(pour, [](DbObs& zone) { std::reverse(zone.corner, zone.corner + zone.cornerCount); });
  EXPECT_EQ(dump(), lines);
}

TEST_F(Pours, IslandsGoAndCopperJoinsItsPins) {
  const int pour = rectangle(mils(0, 0), mils(400, 200), "GND");
  const int left = groundPad(mils(100, 100));
  const int wall = board.track({mils(200, -50), mils(200, 250)}, 1, 8 * kMil);
  GeoRefillAll();
  EXPECT_TRUE(covers(strokesOf(pour), mils(20, 20)));
  EXPECT_FALSE(covers(strokesOf(pour), mils(380, 20)));

  board.connect({left, 1}, {pad(mils(300, 100)), 1}, "GND");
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
  board.track({mils(34, 20), mils(34, 150)}, 1, 8 * kMil);
  const Strokes strokes = strokesOf(pour);
  EXPECT_FALSE(covers(strokes, mils(25, 0)));
  for (const Point p : {mils(-25, 0), mils(0, 25), mils(0, -25)}) EXPECT_TRUE(covers(strokes, p));
  EXPECT_EQ(crowdedObjects(pour, strokes, kMil), 0);
}

TEST_F(Pours, APadThatNothingReachesIsMarked) {
  rectangle(mils(-200, -200), mils(200, 200), "GND");
  groundPad(mils(0, 0));
  groundPad(mils(120, 120));
  board.track({mils(-35, -35), mils(35, -35), mils(35, 35), mils(-35, 35), mils(-35, -35)});
  GeoRefillAll();
  ASSERT_EQ(boardHeader().errorCount, 1);
  DbError marker;
  DbErrorGet(1, &marker);
  EXPECT_EQ(std::tie(marker.type, marker.x, marker.y), std::tuple(26, 0, 0));
}

TEST_F(Pours, TheLowerPourGivesWay) {
  const int lower = rectangle(mils(0, 0), mils(300, 100));
  const int higher = rectangle(mils(200, 0), mils(400, 100));
  change(higher, [](DbObs& zone) { zone.pourOrder = 5; });
  EXPECT_TRUE(covers(strokesOf(higher), mils(250, 50)));
  EXPECT_TRUE(covers(strokesOf(lower), mils(184, 50)));
  for (const int x : {186, 250}) EXPECT_FALSE(covers(strokesOf(lower), mils(x, 50)));
}

TEST_F(Pours, ScatteredCopperIsClearedAndAllElseCovered) {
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
    const int r = (2 + 3 * i) * kMil;
    DbConn& track = *ConnGetPtr(board.track({a, {a.x + r, a.y}, {a.x + r, a.y + r}}, 1, 8 * kMil));
    if (i % 2) {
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
    const auto isNear = [&](const Figure& f) { return gap(f, Figure::disc(p)) < 22 * kMil; };
    EXPECT_TRUE(std::ranges::any_of(copper, isNear) || covers(strokes, p)) << p.x << " " << p.y;
  }

  DbComp moved = *CompGetPtr(1);
  moved.x += 3 * kMil;
  CompPut(1, &moved);
  EXPECT_EQ(crowdedObjects(pour, strokes, kMil), 1) << "the judge notices";
}

TEST_F(Pours, TheCheckPassesSoundPoursAndNamesThoseItCouldNotCheck) {
  board.obstacle({mils(-9, -9), mils(500, -9), mils(500, 300), mils(-9, 300)}, 0, kObsBoardOutline,
                 0);
  const int pour = rectangle(mils(0, 0), mils(400, 200), "GND");
  groundPad(mils(100, 100));
  pad(mils(200, 100), kSquare);
  EXPECT_FALSE(GeoPourDrc());

  // The other pour knows nothing of this net's wider spacing.
  const int other = rectangle(mils(300, 0), mils(480, 200), "VCC");
  board.track({mils(440, 20), mils(440, 180)});
  ConnGetPtr(boardHeader().connectionCount)->net = int16_t(Board::net("VCC"));
  change(other, [](DbObs& zone) { zone.pourOrder = 5; });
  DbAttr rule;
  AttrGet(kAttrNetSpacing, kKindNet, Board::net("GND"), 1, &rule);
  rule.value = 30 * kMil;
  AttrPut(&rule);
  EXPECT_TRUE(GeoPourDrc());
  EXPECT_GT(boardHeader().errorCount, 0);

  ObsGetPtr(pour)->width = 8;  // less than a fill can use
  GeoPourDrcLog("board");
  EXPECT_NE(contentOf("pourdiff.out").find("has not been checked"), std::string::npos);
}

TEST_F(Pours, WhatCannotBeFilledIsToldOnce) {
  const auto crossed = [&](int kind) {
    return zone({mils(0, 0), mils(100, 100), mils(100, 0), mils(0, 100)}, nullptr, kind);
  };
  const int pour = crossed(kObsCopperPour), area = crossed(kObsCopperArea);
  const int thin = rectangle(mils(200, 0), mils(300, 100));
  ObsGetPtr(thin)->width = 15;
  const int good = rectangle(mils(400, 0), mils(500, 100));
  EXPECT_EQ(GeoRefillAll(), 1);
  EXPECT_EQ(GeoRefillAll(), 1);
  EXPECT_EQ(platform::script::boxes().size(), 3u);
  EXPECT_EQ(ObsGetPtr(pour)->kind, kObsPlacementOutline);
  EXPECT_EQ(ObsGetPtr(area)->kind, kObsTrack);
  EXPECT_EQ(ObsGetPtr(thin)->kind, kObsCopperPour);
  EXPECT_EQ(GeoFillFree(ObsGetPtr(good)->uid), 1);
}

TEST_F(Pours, EscapeCostsNoCopperArea) {
  const int area = rectangle(mils(0, 0), mils(3000, 3000), nullptr, kObsCopperArea);
  platform::latchKeyPress(platform::VK_ESCAPE);
  EXPECT_EQ(GeoRefillAll(), 1);
  UClearKeyStates();
  EXPECT_TRUE(covers(strokesOf(area), mils(1500, 1500)));
}

TEST_F(Pours, APlaneJoinsItsPinsButNotThoseInAnotherZone) {
  DbLev layer = *LevGetPtr(1);
  layer.flags = kLayerPlane;
  LevPut(1, &layer);
  const int a = pad(mils(0, 0)), b = pad(mils(200, 0)), c = pad(mils(400, 0));
  const int joined = board.connect({a, 1}, {b, 1}, "GND");
  const int apart = board.connect({b, 1}, {c, 1}, "GND");
  const int net = Board::net("GND");
  DbAttr assignment;
  AttrGet(kAttrNetPlane, kKindNet, net, 1, &assignment);
  assignment.value = 1;
  AttrPut(&assignment);
  const int island = rectangle(mils(300, -100), mils(500, 100), "VCC");

  EXPECT_EQ(strokesOf(island).size(), 4u) << "only the cut";
  EXPECT_TRUE(GeoConnPlaneDone(ConnGetPtr(joined)));
  EXPECT_FALSE(GeoConnPlaneDone(ConnGetPtr(apart)));
  EXPECT_TRUE(GeoPinReachesPlane(a, 1, net));
  EXPECT_FALSE(GeoPinReachesPlane(c, 1, net));
  ASSERT_TRUE(GeoThermInitOneLev(1));
  EXPECT_TRUE(GeoThermPin(b, 1, 1));
  EXPECT_FALSE(GeoThermPin(c, 1, 1));
  GeoMinconDump("subnets.txt");
  EXPECT_NE(contentOf("subnets.txt").find("Subnet 1.1, 2.1\nSubnet 3.1\n"), std::string::npos);

  assignment.value = 0;
  AttrPut(&assignment);
  GeoFillsFreeAll();
  EXPECT_FALSE(GeoNetOnPlane(net));
  EXPECT_FALSE(GeoConnPlaneDone(ConnGetPtr(joined)));
}

class PoursInView : public DesignView {
 protected:
  static constexpr platform::Colour kBlue = platform::rgb(0, 0, 255);

  PoursInView() {
    prefs.userClass = 1;
    DbColorDefaults();
    board.color(kRuleObstacle, 1, kBlue, kObsAnyKind);
    change(pour,
           [](DbObs& zone) { zone.fill = kFillSolid, zone.width = 120, zone.clearance = 600; });
  }
  const int pour =
      board.obstacle({{1000, 500}, {9000, 500}, {9000, 4500}, {1000, 4500}}, 0, kObsCopperPour, 1);
};

TEST_F(PoursInView, ANewTrackGetsItsGapAtTheNextRefresh) {
  open();
  const int track = board.track({{3000, 2500}, {7000, 2500}});
  freshPicture();
  EXPECT_EQ(at(5000, 2900), kBlue);
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoRefreshCopper);
  freshPicture();
  EXPECT_EQ(at(5000, 2900), 0u);
  EXPECT_EQ(at(7300, 2800), 0u) << "arcs go the shorter way";
  EXPECT_EQ(at(7650, 3150), kBlue);
  ConnDelete(track);
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoRefreshCopper);
  freshPicture();
  EXPECT_EQ(at(5000, 2900), kBlue);
}

TEST_F(PoursInView, NothingIsFilledForFastPoursOrGhosts) {
  open();
  const auto fills = [&](int mode) {
    GeoFillsFreeAll();
    ViewDrawObs(ObsGetPtr(pour), mode, 1);
    return GeoFillFree(ObsGetPtr(pour)->uid);
  };
  EXPECT_EQ(fills(kDrawNormal), 1);
  EXPECT_EQ(fills(kDrawGhost), 0);
  drawSettings.fastPours = true;
  EXPECT_EQ(fills(kDrawNormal), 0);
}

}  // namespace
