// Routing by hand, with mouse and menu in the design window. Places are given in routing grids.
#include "editor/routing/hand.h"

#include <random>
#include <set>

#include "editor/routing/manual/corner_rules.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "support/mapped_board.h"
#include "support/windows.h"

namespace {

namespace script = platform::script;
using Points = std::vector<Point>;

TEST(CornerRules, ChooseTheLegThatComesFirst) {
  using enum RouteStyle;
  const PathStart pad{{0, 0}, {0, 0}, true}, oblong{{0, 0}, {0, 0}, true, true};
  const PathStart level{{0, 0}, {-5, 0}}, slanted{{0, 0}, {-5, -5}};
  const struct {
    PathStart start;
    Point target;
    RouteStyle style;
    Points corners;
  } cases[] = {
      {pad, {9000, 3000}, Diagonal, {{3000, 3000}, {9000, 3000}}},
      {oblong, {9000, 3000}, Diagonal, {{6000, 0}, {9000, 3000}}},
      {pad, {9000, 3000}, Orthogonal, {{9000, 0}, {9000, 3000}}},
      {pad, {9000, 3000}, AnyAngle, {{9000, 3000}}},
      {pad, {-40, 40}, Diagonal, {{-40, 40}}},
      {pad, {0, 0}, Diagonal, {}},
      {level, {90, 30}, Diagonal, {{30, 30}, {90, 30}}},
      {level, {-30, 90}, Diagonal, {{0, 60}, {-30, 90}}},
      {slanted, {90, 30}, Diagonal, {{60, 0}, {90, 30}}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(CornerRules().cornersTo(c.start, c.target, c.style, false), c.corners);

  EXPECT_EQ(snapTo45({3, 1}, {0, 0}, true), (Point{3, 0}));
  EXPECT_EQ(snapTo45({3, 2}, {0, 0}, true), (Point{2, 2}));
  EXPECT_EQ(arcsTo(level, {20, 90}, true), (Points{{0, 20}, {20, 20}, {20, 90}}));
  EXPECT_EQ(arcsTo(level, {90, 20}, true),
            (Points{{0, 10}, {10, 10}, {20, 10}, {20, 20}, {90, 20}}));
  EXPECT_EQ(arcsTo(slanted, {90, 20}, true), Points{});
}

class Hand : public MappedBoard {
 protected:
  Hand() {
    prefs.translucent = prefs.autoPan = prefs.autoTool = 0;
    board.color(0, 0, 0);
    for (const int layer : {0, 1, 2}) board.color(1, layer, 0x00FF00 + 100 * layer);
    board.obstacle({{0, 0}, {100000, 0}, {100000, 60000}, {0, 60000}}, 0, kObsBoardOutline, 0);
    strategy.mapWidth = strategy.mapHeight = 2 * kSide;
    strategy.flags = kStrategyDiagonals;
  }

  void start(int tool, bool checks = false) {
    SfPut(&strategy);
    DbCalcMinMax();
    platform::moveWindow(ApplicWindow, {0, 0, 1100, 800});
    UWindowCreate(kDesignWindow, 0, 1);
    window = activeWindow();
    platform::moveWindow(window, {0, 0, 1000, 600});
    script::settle();
    command(cmd::kZoomAll);
    if (checks) command(cmd::kOnlineChecks);
    ASSERT_EQ(Ui->kind, checks ? kRouteWindow : kDesignWindow);
    WinSetLayer(1);
    command(tool);
  }
  void command(int id) {
    platform::sendMessage(window, platform::WM_COMMAND, id), script::settle();
  }
  platform::Point pixelOf(Step at) {
    ViewDcPrepare(1);
    return {ViewPixelX(place(at).x), ViewPixelY(place(at).y)};
  }
  void point(Step at) { script::moveMouse(window, pixelOf(at)), script::settle(); }
  void click(Step at, int modifiers = script::kNone) {
    point(at);
    script::click(window, pixelOf(at), script::Button::Left, modifiers);
    script::settle();
  }
  void zoomAndBack() {
    command(cmd::kZoomIn), click({50, 30}), command(IDM_LET_GO);  // which ends the zooming
    command(cmd::kZoomAll);
  }
  void box(Step from, Step to) {
    point(from);
    script::pressButton(window, pixelOf(from));
    point(to);
    script::releaseButton(window, pixelOf(to));
    script::settle();
  }

  /// All routes, whatever their order and direction.
  static std::multiset<std::vector<int>> copper() {
    std::multiset<std::vector<int>> all;
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      const DbConn& c = *ConnGetPtr(id);
      for (int i = 0; i < lastCorner(c); ++i) {
        const DbCrn &a = c.corner[i], &b = c.corner[i + 1];
        if (a.layer) all.insert({a.x + b.x, a.y + b.y, std::abs(a.x - b.x), a.layer, a.width});
        if (a.via) all.insert({a.x, a.y});
      }
    }
    return all;
  }

  TestFrame frame;
  platform::WindowId window = nullptr;
};

TEST_F(Hand, AClickLaysTheFirstLegAndUndoTakesItBack) {
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  const auto untouched = freshPictureOf(window);
  click({14, 10}), point({19, 13}), zoomAndBack();
  command(IDM_LET_GO);
  EXPECT_TRUE(pictureOf(window) == untouched);

  click({14, 10}), click({19, 13});
  EXPECT_EQ(places(id), places({{10, 10}, {13, 13}, {70, 10}}));
  EXPECT_EQ(ConnGetPtr(id)->corner[1].layer, 0);
  command(cmd::kUndo);
  EXPECT_EQ(places(id), places({{10, 10}, {70, 10}}));
  click({20, 10}), click({25, 15}), command(cmd::kDelete);
  EXPECT_EQ(places(id), places({{10, 10}, {20, 10}, {70, 10}}));
  command(cmd::kFinish);
  EXPECT_TRUE(isRouted(id));
  EXPECT_FALSE(Mode.choice);
}

TEST_F(Hand, ALayerKeyMakesAViaAndTheEndPadEndsTheRoute) {
  const int id =
      route(pad({10, 10}, kBigPad), pad({70, 20}, kBigPad), {{10, 10, 0}, {70, 20}}, "A");
  start(cmd::kDefaultRouting, true);
  click({16, 11}), click({30, 10}), command(cmd::kFirstLayer + 2), click({70, 20});
  ASSERT_TRUE(isRouted(id));
  EXPECT_EQ(ConnGetPtr(id)->corner[1].via, kVia);
  EXPECT_EQ(ConnGetPtr(id)->corner[1].layer, 2);
  EXPECT_EQ(faults(), "");
  EXPECT_FALSE(holdsConnection());
}

TEST_F(Hand, CurvesAreQuarterCircles) {
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  click({14, 10}), command(cmd::kCurves), click({20, 10}), click({25, 30});
  EXPECT_EQ(places(id), places({{10, 10}, {20, 10}, {20, 15}, {25, 15}, {25, 30}, {70, 10}}));
  EXPECT_TRUE(isArc(ConnGetPtr(id)->corner[2]));
}

TEST_F(Hand, AWallIsRefusedAndTheShovingToolPushesATrackAside) {
  strategy.layerUse[2] = 0;
  const int id = unrouted({10, 20}, {70, 20});
  const int other = route({{30, 10}, {30, 21}, {50, 21}, {50, 10}});
  start(cmd::kDefaultRouting, true);
  const auto before = copper();
  click({14, 20}), command(cmd::kFinish), command(IDM_LET_GO);
  EXPECT_FALSE(isRouted(id));
  EXPECT_EQ(copper(), before);

  command(kManualShoveTool), click({14, 20}), command(cmd::kFinish);
  EXPECT_TRUE(isRouted(id) && isRouted(other));
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

TEST_F(Hand, ARouteEndsOnATrackOfItsNet) {
  const PadOf a = pad({10, 10}), b = pad({70, 10}), c = pad({40, 40});
  route(a, b, {{10, 10}, {70, 10}}, "A");
  route(c, b, {{40, 40, 0}, {70, 10}}, "A");
  start(cmd::kDefaultRouting, true);
  const auto before = copper();
  click({43, 37}), click({40, 10});
  EXPECT_FALSE(Mode.choice);
  EXPECT_EQ(groupsByTouch(NetFind("A")).count, 1);
  EXPECT_EQ(unroutedPieces(NetFind("A")), 0);
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

TEST_F(Hand, ADraggedCornerIsStoredOnlyWhenItIsDropped) {
  const int id = route({{10, 10}, {40, 40}, {70, 10}});
  start(cmd::kVertexRouting);
  command(cmd::kAnyAngle);
  const auto before = copper();
  click({40, 40}), point({40, 30}), zoomAndBack();
  command(IDM_LET_GO);
  EXPECT_EQ(copper(), before);
  click({40, 40}), click({45, 30});
  EXPECT_EQ(places(id)[1], place({45, 30}));
  command(cmd::kUndo);
  EXPECT_EQ(copper(), before);
}

TEST_F(Hand, ABendSurvivesAZoom) {
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting);
  click({14, 10}), command(cmd::kBend), zoomAndBack();
  click({40, 30});
  EXPECT_EQ(places(id), places({{10, 10}, {40, 30}, {70, 10}}));
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
}

TEST_F(Hand, AnAreaIsUnroutedUpToItsEdge) {
  const int cut = route({{10, 10}, {90, 10}}), passing = route({{20, 2}, {20, 8}});
  const int outside = route({{10, 50}, {90, 50}});
  start(cmd::kDefaultRouting);
  box({5, 15}, {40, 9}), command(cmd::kUnrouteSegment);
  EXPECT_EQ(places(cut), places({{10, 10}, {40, 10}, {90, 10}}));
  EXPECT_EQ(ConnGetPtr(cut)->corner[0].layer, 0);
  EXPECT_EQ(ConnGetPtr(cut)->corner[1].layer, 1);
  EXPECT_FALSE(hasVia(*ConnGetPtr(cut)));
  EXPECT_TRUE(isRouted(passing) && isRouted(outside));
}

TEST_F(Hand, WidthStepsAskOnceAndAreOneUndo) {
  const int id = route({{10, 10}, {70, 10}});
  start(cmd::kDefaultRouting);
  click({30, 10}, script::kShift), command(cmd::kWider), command(cmd::kWider), command(IDM_LET_GO);
  EXPECT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(ConnGetPtr(id)->corner[0].width, kWidth + 120);
  command(cmd::kUndo);
  EXPECT_EQ(ConnGetPtr(id)->corner[0].width, kWidth);
  click({30, 10}, script::kShift), command(cmd::kWider), command(cmd::kUnrouteTrack);
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
}

TEST_F(Hand, NoClickMakesAShort) {
  for (int i = 0; i < 6; ++i) unrouted({10, 8.0 + 8 * i}, {90, 48.0 - 8 * i});
  start(cmd::kDefaultRouting, true);
  constexpr int kCommands[] = {
      cmd::kFinish,       cmd::kUndo,           cmd::kDelete,         cmd::kAddVia,
      cmd::kExchangeEnds, cmd::kFirstLayer + 1, cmd::kFirstLayer + 2, cmd::kBend,
      cmd::kUnrouteTrack, cmd::kAngles90,       cmd::kAngles135,      cmd::kNextConnection,
      IDM_LET_GO,         kManualShoveTool,     cmd::kDefaultRouting, cmd::kReconnectFromHere};
  std::mt19937 dice(7);
  size_t most = 0;
  for (int step = 0; step < 300; ++step) {
    if (!holdsConnection())
      command(cmd::kNextConnection), command(cmd::kZoomAll);
    else if (dice() % 3 != 0)
      click({4.0 + dice() % 92, 4.0 + dice() % 52});
    else
      command(kCommands[dice() % std::size(kCommands)]);
    ASSERT_EQ(faults().find("nets"), std::string::npos) << "step " << step << ": " << faults();
    ASSERT_EQ(AltGetDepth(), 0);
    most = std::max(most, copper().size());
  }
  EXPECT_GT(most, 10u);
}

}  // namespace
