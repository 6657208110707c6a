// The routing tools at random, on real boards. With online checks no step brings two nets too
// close.
#include "support/random_work.h"

namespace {

class RoutingByHand : public RandomWork {
 protected:
  // Both lists go to work() together with the spacing check. The tidying commands let go of what
  // is held and then ask for the next connection.
  void route(const std::vector<int>& tools, const std::vector<int>& commands) {
    work({.tools = tools,
          .commands = commands,
          .keepsSpacings = true,
          .tidying = {IDM_LET_GO, cmd::kNextConnection}});
  }
};

// Layer n has the command kFirstLayer + n, so these two address layers 1 and 2.
constexpr int kTop = cmd::kFirstLayer + 1, kBottom = cmd::kFirstLayer + 2;

TEST_P(RoutingByHand, LeadsConnections) {
  route({cmd::kDefaultRouting, kManualShoveTool},
        {cmd::kNextConnection, cmd::kFinish, cmd::kFinish, cmd::kUnrouteSegment, kTop, kBottom,
         cmd::kAddVia, cmd::kAddFreeVia, cmd::kExchangeEnds, cmd::kBend, cmd::kAngles90,
         cmd::kAngles135, cmd::kAnyAngle, cmd::kCurves, cmd::kReconnectFromHere, cmd::kBranchHere,
         cmd::kWider, cmd::kSnapToGrid});
}

TEST_P(RoutingByHand, EditsTracks) {
  route({cmd::kStartSegmentEditing},
        {cmd::kFinish, cmd::kUnrouteSegment, cmd::kUnrouteTrack, cmd::kUnrouteNet, kTop, kBottom,
         cmd::kEditSegment, cmd::kAddCornerAfter, cmd::kAddCornerBefore, cmd::kAngles90,
         cmd::kAngles135, cmd::kAnyAngle, cmd::kWider, cmd::kNarrower, cmd::kAddVia,
         cmd::kAddTestPoint, cmd::kMinimiseConnections});
}

// kNewItem stands three times among the five entries, so an even draw would give it three times in
// five.
TEST_P(RoutingByHand, CopiesTracks) {
  route({cmd::kDefaultRouting},
        {cmd::kNewItem, cmd::kNewItem, cmd::kNewItem, cmd::kRotate, kBottom});
}

// Each test above runs once for each workplace, and nameOfWorkplace puts it into the test's name.
INSTANTIATE_TEST_SUITE_P(AtRandom, RoutingByHand, everyWorkplace(), nameOfWorkplace);

}  // namespace
