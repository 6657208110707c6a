// The picture follows what a person does: no key has to paint it anew.
#include <set>
#include <tuple>

#include "editor/output/output.h"
#include "editor/sheets/sheet.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_parts.h"
#include "platform/keys.h"
#include "support/person.h"
#include "zibdb/color_rules.h"
#include "zibdb/copper.h"
#include "zibdb/last_edit.h"

using namespace person;

namespace {

// Works on the demo board through commands, keys and clicks, and compares whole pictures. The main
// check is that a repaint changes nothing, which shows that the editor had already drawn its last
// change in full.
class PictureFollows : public AtTheDemo {
 protected:
  static std::vector<uint32_t> pixels() {
    // The crosshair follows the mouse and would make two equal pictures differ.
    eraseCrosshair();
    const platform::Surface& surface = platform::surfaceOf(activeWindow());
    std::vector<uint32_t> all;
    for (int y = 0; y < surface.height(); ++y)
      for (int x = 0; x < surface.width(); ++x) all.push_back(surface.pixelAt(x, y));
    return all;
  }

  /// Once the editor has nothing left to do, painting it anew changes nothing.
  static void expectTruePicture(const char* after) {
    // Gives the editor its idle time first, so that drawing it has put off is not taken for a
    // fault.
    send(IDM_IDLE), rest();
    const std::vector<uint32_t> seen = pixels();
    choose(cmd::kRedraw);
    EXPECT_TRUE(seen == pixels()) << after;
  }

  static std::vector<uint32_t> redrawn() { return choose(cmd::kRedraw), pixels(); }

  using Rules = std::set<std::tuple<int, int, int, uint32_t>>;
  // As a set the rules compare equal in whatever order the board keeps them, as after an Undo that
  // brings one back.
  static Rules colorRules() {
    Rules all;
    for (int id = 1; id <= boardHeader().colorRuleCount; ++id) {
      DbColor rule;
      DbColorGet(id, &rule);
      all.insert({rule.rule, rule.kind, rule.layer, rule.value});
    }
    return all;
  }

  static bool isHidden(const DbColor& wanted) {
    DbColor rule;
    DbColorGet(DbColorFind(&wanted), &rule);
    // Being hidden is a bit of the value beside the colour, so sets of colorRules() differ by it
    // too.
    return rule.value & kColorHidden;
  }

  // Leaves the Colors sheet in front, so callers choose the design window before they look at the
  // picture. Without another command it switches the rule between hidden and shown.
  static void inColorSheet(const DbColor& rule, int command = cmd::kLayerVisibility) {
    choose(kColorSheet), selectRows({{DbColorFind(&rule)}}, -1), choose(command);
  }

  // The preview command is a switch: for the job already shown it ends the preview, for another
  // job it changes over to that one.
  static void preview(int job) {
    choose(cmd::kPostProcessSettings), selectRows({{job}}, -1), choose(cmd::kPlotPreview);
  }
};

constexpr int kFirstColour = 30460;  ///< of the Colors sheet's menu
// The first rule is for the whole bottom layer, the second for the pours on it, which can be
// hidden apart from the rest.
constexpr DbColor kBottom = {kRuleLayer, 0, 2, {}, 0},
                  kBottomPours = {kRuleObstacle, kObsCopperPour, 2, {}, 0};

}  // namespace

TEST_F(PictureFollows, APickedPourTakesNothingAlongThatIsDrawnOverIt) {
  drawBox({100, 100}, {1500, 1500});
  changeObstacleAt({800, 1500}, set(kObstacleKind, "Copper pour"));
  // The click is on the upper edge of the box, as a pour is picked by its edge here.
  choose(kObstacleTool), click({800, 1500});
  ASSERT_GT(AltGetDepth(), 0);
  expectTruePicture("its edge is picked");
}

// The order has both changes of layer and also keys for the layer that is already current.
TEST_F(PictureFollows, ALayerThatAKeyMakesCurrent) {
  for (const int key : {'2', '2', '1', '2', '1', '1'}) {
    press(key);
    expectTruePicture("a layer's key");
  }
}

TEST_F(PictureFollows, ALayerThatIsHiddenAndShownByUndo) {
  choose(cmd::kRedraw);
  const std::vector<uint32_t> before = pixels();
  choose(cmd::kLayerVisibility);
  EXPECT_FALSE(pixels() == before);
  choose(cmd::kUndo);
  EXPECT_TRUE(pixels() == before);
  expectTruePicture("Undo");
}

/// With all that was to be seen on it, and nothing else.
TEST_F(PictureFollows, ALayerThatIsHiddenAndComesBack) {
  // Four ways back: going to layer 1 and again to 2, the same switch once more, Undo, and Undo
  // from a sheet while the design is not in front.
  const std::initializer_list<std::initializer_list<int>> kRoads = {
      {cmd::kFirstLayer + 1, cmd::kFirstLayer + 2},
      {cmd::kLayerVisibility},
      {cmd::kUndo},
      {kComponentSheet, cmd::kUndo, kDesignWindow}};
  for (const bool hasPours : {true, false}) {
    // In the second round the pours are hidden on their own beforehand and must not come back with
    // their layer.
    if (!hasPours) inColorSheet(kBottomPours), choose(kDesignWindow);
    // The visibility command works on the current layer, so layer 2 has to be made current first.
    press('2');
    const std::vector<uint32_t> before = redrawn();
    const Rules rules = colorRules();
    for (const auto& road : kRoads) {
      choose(cmd::kLayerVisibility);
      EXPECT_FALSE(pixels() == before);
      for (const int command : road) choose(command);
      EXPECT_EQ(colorRules(), rules);
      EXPECT_EQ(Ui->layer, 2);
      expectTruePicture("a layer that came back");
      EXPECT_TRUE(pixels() == before) << hasPours << " " << *road.begin();
    }
  }
}

/// What was hidden by itself stays so, and all else comes back with its layer, whoever hides and
/// shows that.
TEST_F(PictureFollows, ALayerThatIsHiddenOrShownInTheColorSheet) {
  using Road = void (*)();
  // Two ways to hide and three to show are tried in all six pairs. The key shows a layer by making
  // it current, and the last way by giving it a colour.
  const Road menu = [] { press('2'), choose(cmd::kLayerVisibility); }, key = [] { press('2'); },
             sheet = [] { inColorSheet(kBottom); },
             colour = [] { inColorSheet(kBottom, kFirstColour); };
  for (const bool hasPours : {true, false}) {
    if (!hasPours) inColorSheet(kBottomPours);
    for (const Road hide : {menu, sheet})
      for (const Road show : {key, sheet, colour}) {
        choose(kDesignWindow), hide();
        EXPECT_TRUE(isHidden(kBottom));
        choose(kDesignWindow), show();
        EXPECT_FALSE(isHidden(kBottom));
        EXPECT_EQ(isHidden(kBottomPours), !hasPours);
        choose(kDesignWindow);
        // The toolbar has to name the same layer as the window after each way.
        EXPECT_EQ(platform::selectedEntry(toolbarWindow, kLayerList), Ui->layer);
      }
  }
  // The pours are still hidden from the last round. They are shown, then their layer is hidden,
  // and then they are switched while it is. That must count as hiding them by themselves, so key 2
  // brings back the layer without them.
  for (const DbColor& rule : {kBottomPours, kBottom, kBottomPours}) inColorSheet(rule);
  constexpr int kHatched = 0x10000000;
  // Ids start at 1 and rows of the sheet at 0.
  EXPECT_TRUE(std::stoi(cellText(DbColorFind(&kBottomPours) - 1, 1)) & kHatched);
  choose(kDesignWindow), press('2');
  EXPECT_TRUE(isHidden(kBottomPours)) << "hidden after its layer";
}

TEST_F(PictureFollows, ColoursThatAreUndoneFromAnotherSheet) {
  const std::vector<uint32_t> before = redrawn();
  // The rule is hidden in one round and deleted in the other. Undo comes from a third window, so
  // the design has to catch up when it is shown again.
  for (const int command : {cmd::kLayerVisibility, cmd::kDelete}) {
    choose(kColorSheet), selectRows({{DbColorFind(&kBottom)}}, -1), choose(command);
    choose(kComponentSheet), choose(cmd::kUndo), choose(kDesignWindow);
    EXPECT_TRUE(pixels() == before) << command;
  }
}

/// What is held may be deleted, and goes alone.
TEST_F(PictureFollows, ALayerThatIsHiddenWhileAPartIsHeld) {
  const Point pad = inMils(PlacedPad(*CompGetPtr(CompFind("SW1")), 1).at);
  const int parts = boardHeader().componentCount;
  // Deleting comes last, because the part is gone afterwards and could not be picked again.
  for (const int then : {int{cmd::kUndo}, int{IDM_LET_GO}, int{cmd::kDelete}}) {
    choose(kComponentTool), click(pad);
    ASSERT_GT(AltGetDepth(), 0);
    choose(cmd::kLayerVisibility);
    // Taken with the layer already hidden. Undo must then give up the held part and leave the
    // layer as it is, or the rules would differ.
    const Rules rules = colorRules();
    choose(then);
    EXPECT_EQ(colorRules(), rules);
    expectTruePicture("what was held has gone");
    choose(cmd::kLayerVisibility);
    expectTruePicture("the layer is back");
  }
  EXPECT_EQ(boardHeader().componentCount, parts - 1);
}

/// A preview shows a plot; the board has its own colours, also in a file and for Undo.
TEST_F(PictureFollows, APreviewOfAPlotLeavesTheBoardAlone) {
  const std::vector<uint32_t> before = redrawn();
  const Rules rules = colorRules();
  // Looks at the picture twice, as it stands and painted anew, so that neither a stale screen nor
  // wrong rules can pass.
  const auto expectBoard = [&](const char* after) {
    EXPECT_EQ(colorRules(), rules) << after;
    EXPECT_TRUE(pixels() == before) << after;
    EXPECT_TRUE(redrawn() == before) << after;
  };

  // The layer is hidden before the preview and the Undo comes during it. It must change the
  // board's own rules and not those of the plot.
  choose(cmd::kLayerVisibility), preview(1), choose(cmd::kUndo);
  // The message tells what a failure would mean: the plot is still to be seen here, so the picture
  // differs from the board.
  EXPECT_FALSE(pixels() == before) << "the plot is not shown any more";
  choose(cmd::kPlotPreview);
  expectBoard("an Undo of what was hidden before");

  const Point pad = inMils(PlacedPad(*CompGetPtr(CompFind("SW1")), 1).at);
  // Moves the part by 100 mils, the edit that the Undo after the preview has to find.
  choose(kComponentTool), click(pad), click({pad.x + 100, pad.y}), press(platform::VK_ESCAPE);
  ASSERT_FALSE(redrawn() == before);
  // Hiding and choosing layers within a preview, and saving during it, must leave no edit of their
  // own in front of that move.
  preview(1), choose(cmd::kLayerVisibility), choose(cmd::kFirstLayer + 2);
  choose(cmd::kSave), choose(cmd::kPlotPreview), choose(cmd::kUndo);
  expectBoard("an Undo of the last edit before a preview");

  preview(1), choose(kColorSheet);
  // The file name is set down before the command, which asks for it at once.
  script::files({here("b.COL")}), choose(cmd::kSaveColors);
  inColorSheet(kBottom);
  const Rules hidden = colorRules();
  script::files({here("b.COL")}), choose(cmd::kLoadColors);
  // The file was saved during the preview, yet it must hold the colours of the board.
  EXPECT_EQ(colorRules(), rules);
  choose(cmd::kUndo);
  EXPECT_EQ(colorRules(), hidden);
  EXPECT_TRUE(isPreviewing());
  // The first Undo took back the loading of the file. This one takes back the hiding of the bottom
  // layer before it.
  choose(cmd::kUndo), choose(kDesignWindow), choose(cmd::kPlotPreview);
  expectBoard("a colour file during a preview");

  preview(1);
  // Opening another board must end the preview and leave that board with rules like these, not
  // with those of the plot.
  script::answer(platform::Answer::No), script::files({here("b.ZIB")}), choose(cmd::kOpen);
  EXPECT_EQ(colorRules(), rules);
  EXPECT_FALSE(isPreviewing());
}

TEST_F(PictureFollows, APreviewOfAnotherJobOnceRowsHaveGone) {
  // Once row 1 is deleted, the job on show moves up to row 1 and another one takes row 2.
  // Comparing row numbers alone would take it for the same job and end the preview.
  preview(2), choose(cmd::kPostProcessSettings), selectRows({{1}}, -1), choose(cmd::kDelete);
  preview(2);
  EXPECT_TRUE(isPreviewing()) << "another job than before";
  preview(1), preview(1);
  EXPECT_FALSE(isPreviewing());
}

/// The library has layers of its own. The preview ends where the design is shown.
TEST_F(PictureFollows, APreviewWhileTheLibraryIsOpen) {
  const std::vector<uint32_t> before = redrawn();
  preview(1), choose(kLibraryWindow);
  // These are the rules while the library is open, and the two ways to show its layer must restore
  // them exactly.
  const Rules rules = colorRules();
  for (const int show : {int{cmd::kLayerVisibility}, cmd::kFirstLayer + Ui->layer}) {
    choose(cmd::kLayerVisibility);
    EXPECT_NE(colorRules(), rules);
    choose(show);
    EXPECT_EQ(colorRules(), rules);
  }

  // Cancel has to come first, since Ok closes the library and ends the preview, and nothing would
  // be left to refuse.
  for (const platform::Answer answer : {platform::Answer::Cancel, platform::Answer::Ok}) {
    const bool stays = answer == platform::Answer::Cancel;
    script::answer(answer), choose(cmd::kPlotPreview);
    EXPECT_EQ(LibManIsOpen(), stays);
    EXPECT_EQ(isPreviewing(), stays);
    EXPECT_EQ(Ui->kind == kLibraryWindow, stays);
  }
  EXPECT_TRUE(redrawn() == before);
}

TEST_F(PictureFollows, ATrackThatGoesOnToAHiddenLayer) {
  // Hides layer 2 and goes back to 1, so the track starts on a layer that can be seen.
  press('2'), choose(cmd::kLayerVisibility), press('1');
  choose(kRouteTool), click(inMils(PlacedPad(*CompGetPtr(CompFind("SW1")), 1).at));
  // Makes sure that a track is really in hand, as the key would otherwise just change the layer.
  ASSERT_TRUE(Mode.choice);
  for (const bool isCurrent : {false, true}) {
    // In the second round the track is already on layer 2, which is hidden beneath it. The key for
    // the current layer has to show it again.
    if (isCurrent) choose(cmd::kLayerVisibility);
    EXPECT_TRUE(isHidden(kBottom));
    press('2');
    EXPECT_EQ(Ui->layer, 2);
    EXPECT_FALSE(isHidden(kBottom));
    expectTruePicture("a layer that a track goes on to");
  }
}

// Most of the board lies under a pour.
TEST_F(PictureFollows, ATrackThatIsUnrouted) {
  static constexpr Point kTrack{2225, 997};
  const std::pair<const char*, void (*)()> kWays[] = {
      {"by its key", [] { pointAt(kTrack), press('D'); }},
      {"once it was picked",
       [] {
         pointAt(kTrack);
         // A click with Shift picks the track, and the command then works on what is picked.
         script::click(activeWindow(), pixelOf(kTrack), script::Button::Left, script::kShift);
         rest(), choose(cmd::kUnrouteTrack);
       }},
      {"with all others in a box",
       [] {
         drag({2100, 900}, {2500, 1100}), choose(cmd::kUnrouteTrack);
       }},
  };
  for (const bool withChecks : {false, true}) {
    if (withChecks) choose(cmd::kOnlineChecks);
    for (const auto& [how, unroute] : kWays) {
      const unsigned edit = numberOfLastEdit();
      choose(kRouteTool), unroute();
      // Had the track been missed, nothing would change and the picture would be true for the
      // wrong reason.
      EXPECT_NE(numberOfLastEdit(), edit) << how;
      // Puts the track back for the next way.
      expectTruePicture(how), choose(cmd::kUndo);
    }
  }
}

TEST_F(PictureFollows, APlotThatFillsThePoursAnew) {
  // Refers to the stored record, so its place is read after the move, while the pad's was noted
  // before it.
  const DbComp& part = *CompGetPtr(CompFind("R2"));
  DbSymPad pad;
  SymGetPadIdx(CompFind("R2"), 1, &pad);
  const Point from = inMils({pad.x, pad.y});
  choose(kComponentTool), click(from), click({from.x + 100, from.y + 100}), rest();
  ASSERT_NE(inMils({part.x, part.y}), from) << "it was not moved";
  choose(cmd::kRunPostProcess);
  expectTruePicture("a run of the post process");
}

TEST_F(PictureFollows, ASwapThatFindsNoRoom) {
  const auto padOf = [](const char* part) {
    // Uses the latest state of the part, which may be that in the edit, and not the stored one.
    return inMils(PlacedPad(latestComp(CompFind(part)), 1).at);
  };
  choose(kComponentTool), click(padOf("C1")), click({1080, 800}), rest();
  // With the checks on, a swap without enough room is refused, and both parts have to be drawn
  // where they were.
  choose(cmd::kOnlineChecks);
  choose(kComponentTool), click(padOf("C1"));
  choose(cmd::kSwap), click(padOf("C3")), rest();
  EXPECT_TRUE(std::string(Ui->block->status).ends_with("There is no room here."));
  expectTruePicture("a swap that found no room");
}

TEST_F(PictureFollows, EscapeAfterADraggedBox) {
  for (const int tool : {kTextTool, kObstacleTool, kComponentTool, kPinTool, kErrorTool}) {
    choose(tool);
    const platform::Rect view = platform::clientRect(activeWindow());
    // Sends bare mouse events in pixels of the window, so the box is drawn from its corner to a
    // fifth of the view whatever the zoom.
    script::moveMouse(activeWindow(), {20, 20});
    script::pressButton(activeWindow(), {20, 20});
    script::moveMouse(activeWindow(), {view.right / 5, view.bottom / 5});
    script::releaseButton(activeWindow(), {view.right / 5, view.bottom / 5}), rest();
    press(platform::VK_ESCAPE);
    EXPECT_FALSE(Ui->dragBoxShown) << tool;
  }
}

TEST_F(PictureFollows, TheViewStaysWhenACommandForTheWholeBoardIsUndone) {
  choose(cmd::kAutoRefreshAll);
  // The view is kept in the board's header. Zooming after the command lets the test see whether
  // Undo brings back the old header with its old view.
  choose(cmd::kZoomIn), choose(cmd::kZoomIn);
  const int width = boardHeader().viewWidth, centre = boardHeader().viewCentreX;
  choose(cmd::kUndo);
  EXPECT_EQ(boardHeader().viewWidth, width);
  EXPECT_EQ(boardHeader().viewCentreX, centre);
}

TEST_F(PictureFollows, TracksStayInSightWhenNoPlacementWaits) {
  choose(cmd::kAutoPlaceBoard);
  // The first run may end in the place window, so it is switched off to start the second from one
  // that shows the tracks.
  if (Ui->kind == kPlaceWindow) choose(cmd::kPlaceMode);
  const int kind = Ui->kind;
  // The first run has placed what it could, so this one finds nothing waiting and has no reason to
  // change the window.
  choose(cmd::kAutoPlaceBoard);
  EXPECT_EQ(Ui->kind, kind) << "a window that hides the tracks, and nothing was placed";
}
