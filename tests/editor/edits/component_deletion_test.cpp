/*
 * Routes one net through three pads, deletes the component of the middle pad and looks whether the
 * two tracks become one.
 */
#include "editor/edits/component_edits.h"
#include "support/mapped_board.h"
#include "zibdb/edit_level.h"

namespace {

class DeletingComponents : public MappedBoard {};

TEST_F(DeletingComponents, AViaTakesThePlaceOfAPadOnlyWhereItHasRoom) {
  const PadOf middle = pad({30, 10}), end = pad({60, 10});
  const int track = route(pad({10, 10}), middle, {{10, 10}, {30, 10}}, "N");
  route(middle, end, {{30, 10, 2}, {60, 10}}, "N");
  map();
  const auto isJoinedWithoutPad = [&] {
    const EditLevel step;
    deleteComponents({&middle.component, 1});
    EXPECT_EQ(latestConn(track).toComp, end.component);
    EXPECT_EQ(faults(), "");
    return isRouted(track);
  };
  EXPECT_TRUE(isJoinedWithoutPad());
  // This track passes 1.3 above the middle pad's centre, too near for a via at (30, 10).
  route({{30, 11.3}, {50, 11.3}});
  EXPECT_FALSE(isJoinedWithoutPad());
}

}  // namespace
