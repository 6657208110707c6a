/*
 * Calls the drawing functions for an edit by hand, with no paint in between, and reads the old and
 * new places of a pad, an outline and a track. The fixture opens the window before it begins the
 * edit, so the screen first shows the stored board. The edit has two levels, the part on the outer
 * and the track on the inner, which tells functions for one level from those for all.
 */
#include <gtest/gtest.h>

#include "support/design_view.h"
#include "zibdb/color_rules.h"
#include "zibdb/scratch.h"

using namespace platform;

namespace {

constexpr Colour kRed = rgb(255, 0, 0), kWhite = rgb(255, 255, 255), kBlack = 0;

/// An edit that moves a component from x = 2000 to 4000 and, one level deeper, a track from
/// y = 1000 to 2000.
class EditedObjects : public DesignView {
 protected:
  EditedObjects() {
    prefs.hollowPads = 0;
    board.color(kRuleLayer, 1, kRed);
    board.color(kRuleHighlight, 1, kWhite);
    board.padstack(1, kShapeSquare, 200, 200);
    const int part = board.component("U1", {2000, 3500}).pad({0, 0});
    board.obstacle({{-300, 600}, {300, 600}}, -part);
    const int track = board.track({{6000, 1000}, {9000, 1000}});
    open();

    AltPush();
    DbComp component = *CompGetPtr(part);
    component.x = 4000;
    AltPut(kKindComponent, part, 0, &component);
    AltPush();
    ScratchConn connection;
    ConnGet(track, connection.get());
    connection->corner[0].y = connection->corner[1].y = 2000;
    AltPut(kKindConnection, track, 0, connection.get());
  }
  // Takes back both levels, whatever the test did, so that no edit is left for the next one.
  ~EditedObjects() {
    while (AltGetDepth() > 0) AltPop(0);
  }

  using Colours = std::vector<Colour>;  ///< of pad, outline and track
  // The outline lies 600 above its part and has to move along with it.
  Colours before() { return {at(2000, 3500), at(2000, 4100), at(7500, 1000)}; }
  Colours after() { return {at(4000, 3500), at(4000, 4100), at(7500, 2000)}; }
};

}  // namespace

TEST_F(EditedObjects, MoveOnTheScreenWithoutAPaint) {
  ASSERT_EQ(before(), Colours(3, kRed));
  DrawAltLast();
  // Only the track of the inner level has left its old place.
  EXPECT_EQ(before(), (Colours{kRed, kRed, kBlack}));

  PaintAlt();
  EXPECT_EQ(before(), Colours(3, kBlack));
  EXPECT_EQ(after(), Colours(3, kRed));

  DrawAltLevel(kDrawHighlight);
  EXPECT_EQ(after(), (Colours{kRed, kRed, kWhite})) << "only the innermost level";

  DrawAlt(kDrawErase);
  // The two calls together undo the picture of the edit: one clears the new places, the other
  // draws the old ones again.
  PaintOriginal();
  EXPECT_EQ(before(), Colours(3, kRed));
  EXPECT_EQ(after(), Colours(3, kBlack));
}

TEST_F(EditedObjects, GhostsDrawnTwiceAreGone) {
  const auto plain = picture();
  DrawAlt(kDrawGhost);
  EXPECT_FALSE(picture() == plain);
  // A second ghost cancels the first, so it can be taken away without painting what lies beneath.
  DrawAlt(kDrawGhost);
  EXPECT_TRUE(picture() == plain);
}

TEST_F(EditedObjects, ContextIsDrawnOnRequestAndNeverHighlighted) {
  AltSetFlag(0x1000);
  DrawAlt(kDrawHighlight);
  EXPECT_EQ(after(), Colours(3, kBlack));

  // With this flag the entries show, but in the red of their layer although a highlight was asked
  // for.
  Ui->flags |= kWinContextEntries | kWinNoConnections;
  DrawAlt(kDrawHighlight);
  EXPECT_EQ(after(), (Colours{kRed, kRed, kBlack})) << "and no track where none are shown";
}
