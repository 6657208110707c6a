// The views, with the test playing the pour engine, the router's map and the placer's pairs. What
// is defined here takes the place of the editor's own functions in this whole program, which is why
// it is one of its own.
#include <gtest/gtest.h>

#include "editor/placer/placer.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "platform/keys.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"

using namespace platform;

namespace {

constexpr Colour kBlue = rgb(0, 0, 255), kWhite = rgb(255, 255, 255), kBlack = 0;

struct Engines {
  FillSegment segment = nullptr;
  FillArc arc = nullptr;
  std::function<void(int* interrupted)> fill = [](int*) {};
  int fills = 0;
  int thermalTables = 0;  ///< that have not been freed
  int thermalLayer = 0;
  int netPlane = 0;
  int mapResult = 1;
  std::string mapping;  ///< a letter for each call
  int pairs = 1;        ///< that every question for them gets
  int openPairLists = 0;
};
Engines engines;

void giveUp(int* interrupted) {
  *interrupted = 1;
  latchKeyPress(VK_ESCAPE);
}

/// Lines from left to right, at a height that tells who was asked.
void givePairs(void* list, int y) {
  auto& pairs = *static_cast<PairList*>(list);
  pairs.count = int16_t(engines.pairs);
  for (RatsnestPair& pair : std::span(pairs.pair, pairs.count)) {
    pair = {};
    pair.fromX = 1000;
    pair.toX = 9000;
    pair.fromY = pair.toY = y;
  }
  ++engines.openPairLists;
}

class PlayedEngines : public DesignView {
 protected:
  PlayedEngines() {
    engines = {};
    prefs.userClass = 1;
    DbColorDefaults();
    board.color(kRuleObstacle, 1, kBlue, kObsAnyKind);
    board.color(kRuleHighlight, 1, kWhite);
  }
  int copper(int kind) {
    return board.obstacle({{2000, 1000}, {8000, 1000}, {8000, 4000}, {2000, 4000}}, 0, kind, 1);
  }
};

}  // namespace

void GeoSetFillLineCb(FillSegment segment) { engines.segment = segment; }
void GeoSetFillArcCb(FillArc arc) { engines.arc = arc; }
void drawfillzone(DbObs*, int* interrupted) {
  ++engines.fills;
  engines.fill(interrupted);
}
void drawfillarea(DbObs* area, int* interrupted) { drawfillzone(area, interrupted); }

void* GeoThermInitOneLev(int layer) {
  ++engines.thermalTables;
  engines.thermalLayer = layer;
  return &engines;
}
void GeoThermFree() { --engines.thermalTables; }
int GeoLevIsNetPlane(int layer) { return layer == engines.netPlane; }

void MapEraseConns() { engines.mapping += 'e'; }
int MapConns() { return engines.mapping += 'c', engines.mapResult; }
int MapAll() { return engines.mapping += 'A', engines.mapResult; }

void PairPinCollect(int, int, void* list) { givePairs(list, 1000); }
void PairCollect(int, void* list, int) { givePairs(list, 2000); }
void PairNetCollect(int, void* list) { givePairs(list, 3000); }
void PairClose() { --engines.openPairLists; }

TEST_F(PlayedEngines, FillIsDrawnPieceByPieceArcsTheShorterWay) {
  const int pour = copper(kObsCopperPour);
  engines.fill = [](int*) {
    engines.segment(2500, 1500, 7500, 1500, 240);
    engines.arc(4000, 2500, 3000, 2500, 3000, 3500, 1000, 120);
    engines.arc(7000, 3500, 7000, 2500, 8000, 2500, 1000, 120);
  };
  open();
  EXPECT_EQ(at(5000, 1580), kBlue);
  EXPECT_EQ(at(5000, 1680), kBlack);
  for (const int centre : {3000, 7000}) {
    EXPECT_EQ(at(centre + 707, 3207), kBlue) << centre;
    EXPECT_EQ(at(centre - 707, 3207), kBlack) << centre;
  }
  for (const auto& [mode, color] : {std::pair{kDrawHighlight, kWhite}, {kDrawErase, kBlack}}) {
    ViewDrawObs(ObsGetPtr(pour), mode, 1);
    EXPECT_EQ(at(5000, 1500), color);
  }
}

TEST_F(PlayedEngines, NothingIsFilledForFastPoursGhostsOrFromInsideAFill) {
  const int pour = copper(kObsCopperPour), area = copper(kObsCopperArea);
  open();
  const auto fillsOf = [](int obstacle, int mode) {
    engines.fills = 0;
    ViewDrawObs(ObsGetPtr(obstacle), mode, 1);
    return engines.fills;
  };
  engines.fill = [area](int*) { ViewDrawObs(ObsGetPtr(area), kDrawNormal, 1); };
  EXPECT_EQ(fillsOf(pour, kDrawNormal), 1);
  EXPECT_EQ(fillsOf(pour, kDrawGhost), 0);
  drawSettings.fastPours = true;
  EXPECT_EQ(fillsOf(pour, kDrawNormal), 0);
  EXPECT_EQ(fillsOf(area, kDrawNormal), 1) << "areas have no fast display";
}

TEST_F(PlayedEngines, EscapeInAFillOffersTheFastDisplayOnce) {
  copper(kObsCopperPour);
  open();
  EXPECT_TRUE(script::boxes().empty());
  prefs.fastPour = 1;
  const auto fast = freshPicture();
  prefs.fastPour = 0;

  engines.fill = giveUp;
  script::answer(Answer::No);
  freshPicture();
  freshPicture();
  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(script::boxes()[0].text, "Do you want to switch to Fast Fill Copper Pour?");
  EXPECT_EQ(prefs.fastPour, 0);

  prefs.fastPour = 1;  // after that it may be offered again
  freshPicture();
  prefs.fastPour = 0;
  script::answer(Answer::Yes);
  EXPECT_TRUE(freshPicture() == fast) << "the picture is made whole at once";
  EXPECT_EQ(script::boxes().size(), 2u);
  EXPECT_EQ(prefs.fastPour, 1);
}

TEST_F(PlayedEngines, ViewKeepsTheThermalsOfItsLayerAndLeavesOutPadsOfNetPlanes) {
  board.padstack(1, kShapeRound, 300, 300);
  board.padstack(1, kShapeRound, 600, 600, 3);
  prefs.translucent = 1;
  open();
  EXPECT_EQ(UiView->underlay[1], 3);

  engines.netPlane = 3;
  command(cmd::kFirstLayer + 2);
  EXPECT_EQ(UiView->underlay[1], 0);
  EXPECT_EQ(engines.thermalLayer, 2);
  EXPECT_EQ(engines.thermalTables, 1);

  destroyWindow(window);
  EXPECT_EQ(engines.thermalTables, 0);
}

TEST_F(PlayedEngines, MapIsLoadedWholeOrOnlyItsConnectionsAndAgainAfterAFailure) {
  open();
  command(cmd::kOnlineChecks);
  const struct {
    int reload, mapResult;
    const char* calls;
  } steps[] = {{1, 1, "A"}, {0, 1, ""}, {1, 1, "ec"}, {1, 0, "ec"}, {1, 0, "A"}, {0, 1, "A"}};
  for (const auto& step : steps) {
    SCOPED_TRACE(&step - steps);
    engines.mapping.clear();
    engines.mapResult = step.mapResult;
    EXPECT_EQ(UrObjValidate(step.reload), step.mapResult);
    EXPECT_EQ(engines.mapping, step.calls);
    if (step.mapResult == 0) {
      EXPECT_STREQ(Ui->block->status, LangStr(65305));
    }
  }
}

TEST_F(PlayedEngines, PlaceWindowHighlightsWithTheRatsnestUnlessItIsTooLarge) {
  const int part = board.component("U1", {500, 4500}).pad({0, 0});
  const int net = Board::net("N1");
  open();
  togglePlaceKind();
  ASSERT_EQ(Ui->kind, kPlaceWindow);
  const struct {
    int kind, id, pin, pairs, y;
    bool drawn;
  } cases[] = {{kKindComponent, part, 1, 1, 1000, true},
               {kKindComponent, part, 0, 1, 2000, true},
               {kKindNet, net, 0, 1, 3000, true},
               {kKindNet, net, 0, 400, 3000, false}};
  for (const auto& row : cases) {
    SCOPED_TRACE(&row - cases);
    HighlightLastClear();
    freshPicture();
    engines.pairs = row.pairs;
    UHighlightObject(row.kind, row.id, row.pin);
    for (const int y : {1000, 2000, 3000})
      EXPECT_EQ(at(5000, y) != kBlack, row.drawn && y == row.y);
    EXPECT_EQ(engines.openPairLists, 0);
  }
}
