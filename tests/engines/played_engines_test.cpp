// The views, with the test playing the router's map. What
// is defined here takes the place of the editor's own functions in this whole program, which is why
// it is one of its own.
#include <gtest/gtest.h>

#include "editor/router/router.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "platform/keys.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"

using namespace platform;

namespace {

constexpr Colour kBlue = rgb(0, 0, 255), kWhite = rgb(255, 255, 255);

struct Engines {
  int mapResult = 1;
  std::string mapping;  ///< a letter for each call
};
Engines engines;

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
