// What the Auto menu does, whatever was held or chosen before.
#include "editor/routing/hand.h"
#include "platform/keys.h"
#include "support/person.h"
#include "support/stored_board.h"

using namespace person;

TEST_F(AtTheDemo, IsUnroutedAsOneEditWithATrackInHand) {
  // A connection counts as routed as soon as one corner of its segments lies on a layer other than
  // 0. Ids run from 1 up to and including the count.
  const auto hasTracks = [] {
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id)))
        if (corner.layer != 0) return true;
    return false;
  };
  choose(cmd::kZoomAll);
  const StoredBoard before;
  for (const int command : {cmd::kAutoUnrouteBoard, cmd::kAutoUnrouteWindow}) {
    // Each command needs a connection in hand anew, since the round before has let go of it.
    choose(cmd::kDefaultRouting), click(inMils({105112, 60112}));
    ASSERT_TRUE(holdsConnection());
    choose(command);
    EXPECT_FALSE(hasTracks()) << command;
    // One undo must bring back everything, so letting go of the track and unrouting may not be two
    // edits.
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "") << command;
  }
}

TEST_F(AtTheDemo, PartsAreSpreadAndFreeViasStayWhateverTheToolPicks) {
  const auto placeOf = [](int id) { return inMils({CompGetPtr(id)->x, CompGetPtr(id)->y}); };
  // The via does not exist yet. It will be the last component, so with 20 parts its id is 21.
  const int part = CompFind("R1"), via = boardHeader().componentCount + 1;
  script::dialog(kOk), choose(cmd::kNewFreeVia), click({300, 600}), press(platform::VK_ESCAPE);
  const Point ofPart = placeOf(part), ofVia = placeOf(via);
  for (const int tool : {int{cmd::kPickFreeVias}, int{cmd::kPickTestPoints}}) {
    choose(tool);
    const int picks = Ui->toolFlags;
    choose(cmd::kAutoSpreadAll);
    EXPECT_NE(placeOf(part), ofPart);
    EXPECT_EQ(placeOf(via), ofVia);
    EXPECT_EQ(Ui->toolFlags, picks);
    choose(cmd::kUndo);
  }
}
