// The views, with the test playing the router's map and the placer's pairs. What
// is defined here takes the place of the editor's own functions in this whole program, which is why
// it is one of its own.
#include <gtest/gtest.h>

#include "editor/placer/placer.h"
#include "editor/router/router.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "platform/keys.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"

using namespace platform;

namespace {

constexpr Colour kBlue = rgb(0, 0, 255), kWhite = rgb(255, 255, 255), kBlack = 0;

struct Engines {
  int mapResult = 1;
  std::string mapping;  ///< a letter for each call
  int pairs = 1;        ///< that every question for them gets
  int openPairLists = 0;
};
Engines engines;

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
};

}  // namespace

void MapEraseConns() { engines.mapping += 'e'; }
int MapConns() { return engines.mapping += 'c', engines.mapResult; }
int MapAll() { return engines.mapping += 'A', engines.mapResult; }

void PairPinCollect(int, int, void* list) { givePairs(list, 1000); }
void PairCollect(int, void* list, int) { givePairs(list, 2000); }
void PairNetCollect(int, void* list) { givePairs(list, 3000); }
void PairClose() { --engines.openPairLists; }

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
