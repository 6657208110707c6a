// The commands that place what is picked, at random, on real boards.
#include "support/random_work.h"

namespace {

using namespace cmd;

class PlacingByCommand : public RandomWork {};

TEST_P(PlacingByCommand, MovesPartsToWhereTheyFit) {
  work({.tools = {kComponentTool},
        .commands = {kPlaceSelection, kPack, kMakeRoom, kSwap, kPlaceInMatrix},
        .keepsSpacings = true});
  EXPECT_GT(undone, 0);
}

INSTANTIATE_TEST_SUITE_P(AtRandom, PlacingByCommand, everyWorkplace(), nameOfWorkplace);

}  // namespace
