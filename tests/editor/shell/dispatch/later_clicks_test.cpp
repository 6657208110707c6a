// A click that is not the first one with its tool goes to whichever tool has a use for it.
#include "editor/routing/hand.h"
#include "editor/tools/at_work.h"
#include "support/copper.h"

namespace {

/// A track from U1 to U2 runs along y = 3000. A text, an outline and a logo lie on it.
class LaterClicks : public AtWork {
 protected:
  // The outline crosses the track at (4000, 3000). The logo's outline belongs to its footprint,
  // and with the part at (5000, 3000) it spans 4500 to 5500 in x and 2500 to 3500 in y.
  LaterClicks() {
    prefs.autoTool = 1;
    route(1, {{2000, 2000}, {2000, 3000}, {6000, 3000}});
    write("ON", {3000, 2900});
    board.obstacle({{4000, 2500}, {4000, 3500}});
    const int drawing = board.footprint("LOGO");
    board.obstacle({{-500, -500}, {500, 500}}, drawing);
    board.component("LOGO", {5000, 3000}, drawing);
  }

  // Tells what the last click took up. A connection comes first, then the first kind with a record
  // in the open edit, and a part goes before its texts and outlines.
  static std::string held() {
    if (holdsConnection()) return "track";
    for (const auto& [kind, name] :
         {std::pair{kKindComponent, "part"}, {kKindText, "text"}, {kKindObstacle, "outline"}})
      if (AltGetDepth() > 0 && AltGetFirst(kind) != 0) return name;
    return "nothing";
  }
};

}  // namespace

TEST_F(LaterClicks, TakeWhatTheToolIsForWhereThatIsRightThere) {
  const Point onText{3100, 3000}, onOutline{4000, 3000}, onTrack{3700, 3000}, onLogo{5000, 3000};
  const struct {
    int tool;
    Point at;
    const char* taken;
  } cases[] = {{kTextTool, onText, "text"},       {kTextTool, onOutline, "track"},
               {kTextTool, onTrack, "track"},     {kTextTool, {2000, 2000}, "part"},
               {kObstacleTool, onText, "track"},  {kObstacleTool, onOutline, "outline"},
               {kObstacleTool, onTrack, "track"}, {kRouteTool, onText, "track"},
               {kRouteTool, onOutline, "track"},  {kRouteTool, onLogo, "track"},
               {kComponentTool, onLogo, "part"},  {kTextTool, onLogo, "track"}};
  for (const auto& c : cases)
    for (const int modifiers : {script::kNone, script::kShift}) {
      // The first click with the tool is spent on an empty spot and let go, so that the click
      // under test is a later one.
      start(c.tool), click({9000, 4500}), command(IDM_LET_GO);
      click(c.at, modifiers);
      EXPECT_EQ(held(), c.taken) << "tool " << c.tool << " at " << c.at.x << "," << c.at.y;
      // What was taken is let go again, or the next round would begin with an open edit.
      command(IDM_LET_GO);
    }
}

TEST_F(LaterClicks, AreTheChosenToolsAloneWithoutTheBox) {
  prefs.autoTool = 0;
  // This point on the logo lies within its outline but 400 away from the track at y = 3000, so the
  // route tool has nothing to take there.
  const Point onText{3100, 3000}, onPad{2000, 2000}, onOpenPad{2800, 2000}, onLogo{5400, 3400};
  const struct {
    int tool;
    Point at;
    const char* taken;
  } cases[] = {{kRouteTool, onPad, "track"},    {kRouteTool, onOpenPad, "track"},
               {kRouteTool, onLogo, "nothing"}, {kTextTool, onPad, "nothing"},
               {kTextTool, onText, "text"},     {kComponentTool, onPad, "part"}};
  for (const bool checks : {false, true}) {
    for (const auto& c : cases) {
      start(c.tool), click({9000, 4500}), command(IDM_LET_GO);
      // The command switches between two states, so it is sent only when the present one is not
      // the one wanted. It is asked anew after each start().
      if (checks != (Ui->kind == kRouteWindow)) command(cmd::kOnlineChecks);
      click(c.at);
      EXPECT_EQ(held(), c.taken) << "tool " << c.tool << " at " << c.at.x << "," << c.at.y
                                 << (checks ? " with checks" : "");
      command(IDM_LET_GO);
    }
  }
}

/// Its pad lies on layer 2, and on layer 1 a track leads over it.
TEST_F(LaterClicks, TakeTheTrackOfTheCurrentLayerAfterANoToALockedPart) {
  definePadstack(2, 100, 2);
  const int part = board.component("TP", {6000, 4000}).pad({0, 0}, 2);
  board.connect({part, 1}, {u2, 2}, "B");
  CompGetPtr(part)->flags |= kCompLocked;
  route(2, {{2800, 2000}, {2800, 4000}, {8000, 4000}});
  route(3, {{6000, 4000}, {6400, 3000}});
  // Connection 3 begins on layer 2 at the very point where connection 2 passes on layer 1. Only
  // the layer tells the two tracks apart.
  ConnGetPtr(3)->corner[0].layer = 2;
  start(kRouteTool), click({9000, 4500}), command(IDM_LET_GO);
  // Cancel is the no to the question about the locked part. The click then has to go on to the
  // track, without a second box.
  script::answer(platform::Answer::Cancel), click({6000, 4000});
  EXPECT_EQ(script::boxes().size(), 1);
  EXPECT_EQ(MzGoal.connIndex, 2);
  EXPECT_EQ(Ui->layer, 1);
}
