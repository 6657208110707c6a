// What the Auto menu does with a track in hand.
#include "editor/routing/hand.h"
#include "support/person.h"
#include "support/stored_board.h"

using namespace person;

TEST_F(AtTheDemo, IsUnroutedAsOneEditWithATrackInHand) {
  const auto hasTracks = [] {
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id)))
        if (corner.layer != 0) return true;
    return false;
  };
  choose(cmd::kZoomAll);
  const StoredBoard before;
  for (const int command : {cmd::kAutoUnrouteBoard, cmd::kAutoUnrouteWindow}) {
    choose(cmd::kDefaultRouting), click(inMils({105112, 60112}));
    ASSERT_TRUE(holdsConnection());
    choose(command);
    EXPECT_FALSE(hasTracks()) << command;
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "") << command;
  }
}
