/*
 * Tests the toolbar by clicking where its buttons lie and by choosing in its layer list, then
 * looking at the current window, its status line and its caption. The toolbar acts on the window
 * in front, so several tests switch between the drawing and a sheet. Mode.choice holds the handler
 * of the running command, and a zoom that waits for a click takes that place from an edit which is
 * still open. The button positions are worked out from the layout, so moving a button changes what
 * a click hits.
 */
#include <gtest/gtest.h>

#include "editor/sheets/sheet.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "platform/dialogs.h"
#include "support/editor_run.h"
#include "support/windows.h"

using namespace platform;

namespace {

class Toolbar : public testing::Test {
 protected:
  void SetUp() override {
    {
      Board board;
      board.component("U1", {3000, 2000}).pad({100, 0});
      board.obstacle({{0, 0}, {20000, 0}, {20000, 10000}, {0, 10000}, {0, 0}}, 0, 4);
      // Layer 2 starts out hidden, so that choosing it has something to reveal.
      board.color(1, 2, 0x00FF00 | kColorHidden);
      ASSERT_EQ(DbSave("board.zib", 0), 1);
    }
    startEditor("board.zib");
    script::settle();
    ASSERT_NE(Ui, nullptr);
    ASSERT_NE(toolbarWindow, nullptr);
  }

  // Selecting the entry is followed by the message that reports a choice: WM_COMMAND has the
  // control in its low word and the notification in its high word.
  static void chooseLayer(int layer) {
    selectEntry(toolbarWindow, kLayerList, layer);
    sendMessage(toolbarWindow, WM_COMMAND, kLayerList | kChosen << 16);
    script::settle();
  }
  static std::string caption() { return windowTitle(Ui->block->window); }
};

/// The middle of a button that has so many gaps and buttons before it.
platform::Point buttonAfter(int gaps, int buttons) {
  // Each button is 21 pixels wide and each gap one average letter. Three gaps and seven buttons
  // give 3 + 3 letters + 147 + 10.
  return {3 + gaps * averageLetterWidth() + buttons * 21 + 10, 12};
}

int letGo = 0;

/// A component on the cursor: an open level that ends when it is let go.
int holdComponent(int command) {
  if (command != IDM_LET_GO) return 0;
  AltPop(0);
  Mode = {};
  ++letGo;
  return 1;
}

}  // namespace

TEST_F(Toolbar, EditUnderAWaitingZoomEndsWithItsWindowOrItsBoard) {
  // The first opens a board in place of the present one, the second brings up a sheet for a
  // moment.
  const std::function<void()> ends[] = {[] {
                                          script::files({here("board.zib")});
                                          send(cmd::kOpen);
                                        },
                                        [] { TestWindow sheet(kNetSheet); }};
  for (const auto& end : ends) {
    // Read anew in each round, since the first ending loads the board again.
    DbComp held = *CompGetPtr(1);
    held.x += 500;
    AltPush();
    AltPut(kKindComponent, 1, 0, &held);
    letGo = 0;
    Mode.choice = holdComponent;
    script::click(toolbarWindow, buttonAfter(3, 7));  // zoom in
    script::settle();
    EXPECT_NE(Mode.choice, nullptr);
    // The zoom has replaced the handler while the level stays at 1, so the edit is now reachable
    // only through what the zoom remembered.
    EXPECT_NE(Mode.choice, holdComponent) << "the zoom waits for a click";
    EXPECT_EQ(AltGetDepth(), 1);

    end();
    script::settle();

    EXPECT_EQ(AltGetDepth(), 0);
    // One call proves that the waiting handler was told to let go; a second would have popped a
    // level that isn't its own.
    EXPECT_EQ(letGo, 1);
    EXPECT_EQ(Mode.choice, nullptr);
  }
}

TEST_F(Toolbar, ButtonsWorkOnTheSheetInFrontOrAskForTheBoard) {
  const std::string asks = LangStr(texts::toolbar::kNeedsBoardWindow);
  // Kept to show at the end that the refused routing tool did not take effect behind the sheet.
  const int tool = Ui->tool;
  send(kComponentSheet), script::settle();
  // The properties button needs a selected row to work on.
  selectRows({{1}}, -1);
  const auto answerOf = [](platform::Point button) {
    script::click(toolbarWindow, button), script::settle();
    return std::string(Ui->block->status);
  };
  EXPECT_NE(answerOf(buttonAfter(2, 5)), asks);
  EXPECT_EQ(script::dialogs().size(), 1u) << "the properties";
  EXPECT_EQ(answerOf(buttonAfter(3, 7)), asks) << "zoom in";
  EXPECT_EQ(focusWindow(), activeWindow()) << "keys go to the sheet";
  EXPECT_EQ(answerOf(buttonAfter(6, 21)), asks) << "a routing tool";
  send(kDesignWindow), script::settle();
  EXPECT_EQ(Ui->tool, tool);
}

TEST_F(Toolbar, OverviewMapSurvivesALostReleaseAndZoomsToTheBox) {
  const Rect map = overviewMapArea();
  ASSERT_FALSE(map.empty());
  // Board units for each pixel of the map, rounded up: a map 101 pixels wide gives (20000 + 99) /
  // 100 = 200.
  const int scale = (20000 + map.width() - 2) / (map.width() - 1);
  const platform::Point first{map.left + 2, map.top + 2}, from{map.left + 10, map.top + 14};
  const platform::Point to{from.x + 8, from.y + 6};
  // This press gets no release. If it still counted, the box would begin at pixel 2; its middle
  // would be 10 and its width 16, not 14 and 8.
  script::pressButton(toolbarWindow, first);
  script::settle();
  script::pressButton(toolbarWindow, from);
  script::moveMouse(toolbarWindow, to);
  script::releaseButton(toolbarWindow, to);
  script::settle();
  EXPECT_NEAR(header().viewCentreX, 14 * scale, scale);
  EXPECT_NEAR(header().viewWidth, 8 * scale, 2 * scale);

  const int width = header().viewWidth;
  // Press and release at one point give no box, so only the centre changes.
  script::click(toolbarWindow, {map.left + 30, map.top + 20});
  script::settle();
  EXPECT_NEAR(header().viewCentreX, 30 * scale, scale);
  EXPECT_EQ(header().viewWidth, width) << "a click only moves the view";
}

TEST_F(Toolbar, HintStaysWhileTheMouseIsOverAButton) {
  // Counts the hint windows, so moving on to the next button must leave one and not two.
  const auto hints = [](platform::Point at) {
    script::moveMouse(toolbarWindow, at);
    script::settle();
    return std::ranges::count(childrenOf(toolbarWindow), "ButtonInfo", className);
  };
  EXPECT_EQ(hints(buttonAfter(1, 0)), 1);
  EXPECT_EQ(hints(buttonAfter(1, 1)), 1);
  EXPECT_EQ(hints({5, toolbarHeight - 5}), 0);
}

TEST_F(Toolbar, ChosenLayerBecomesVisibleAndCurrent) {
  chooseLayer(2);
  EXPECT_EQ(Ui->layer, 2);
  DbColor color{};
  color.rule = 1;
  color.layer = 2;
  // The record is looked up by rule and layer, and its value must have lost the hidden flag while
  // keeping its green.
  DbColorGet(DbColorFind(&color), &color);
  EXPECT_EQ(color.value, 0x00FF00u);
}

TEST_F(Toolbar, LayerChosenBesideASheetIsThatOfTheDrawing) {
  void* const drawing = activeWindow();
  for (const int sheet : {kNetSheet, kComponentSheet}) {
    // Layer 1 is made current first, or the second round would start with layer 2 already chosen.
    script::pressKey(drawing, '1'), send(sheet), script::settle();
    ASSERT_NE(activeWindow(), drawing);
    chooseLayer(2);
    EXPECT_EQ(activeWindow(), drawing);
    EXPECT_EQ(WinBlockOf(drawing)->record.layer, 2);
    EXPECT_EQ(selectedEntry(toolbarWindow, kLayerList), 2);
  }
}

// Its key makes it current all the same, and what is drawn then lies on it.
TEST_F(Toolbar, ItsListNamesNoOtherLayerWhileAnUnusedOneIsCurrent) {
  // The list is filled anew after the flag changes. Going back to layer 1 at the end shows that
  // the empty selection, -1, does not stick.
  LevGetPtr(2)->flags = kLayerUnused, ToolbarRefresh();
  for (const int layer : {1, 2, 1}) {
    script::pressKey(activeWindow(), '0' + layer), script::settle();
    ASSERT_EQ(Ui->layer, layer);
    EXPECT_EQ(selectedEntry(toolbarWindow, kLayerList), layer == 2 ? -1 : layer);
  }
}

TEST_F(Toolbar, CaptionTellsToolAndChecks) {
  ToolbarRefresh();
  Ui->tool = kTextTool;
  for (const int button : {cmd::kOnlineChecks, cmd::kPlaceMode}) {
    // Both are enabled and unchecked first, so that the caption doesn't depend on how the editor
    // started.
    ToolbarSetState(button, kMenuEnabled);
    ToolbarSetState(button, kMenuUnchecked);
  }
  UpdateWindowCaption();
  const std::string tool = std::string("Design - ") + LangStr(kTextTool);
  EXPECT_EQ(caption(), tool + " (DRC OFF)");
  // From here on no UpdateWindowCaption is called: setting the state has to renew the caption
  // itself.
  ToolbarSetState(cmd::kPlaceMode, kMenuChecked);
  EXPECT_EQ(caption(), tool + " (RECONNECT ON)");
  ToolbarSetState(cmd::kOnlineChecks, kMenuChecked);
  EXPECT_EQ(caption(), tool + " (DRC ON)") << "the checks come first";
}

TEST_F(Toolbar, ButtonOfTheChecksShowsItsStateAtOnce) {
  // The checks start switched off, so the first click turns them on and the second off.
  for (const char* state : {"(DRC ON)", "(DRC OFF)"}) {
    script::click(toolbarWindow, buttonAfter(5, 18));
    script::settle();
    EXPECT_TRUE(caption().ends_with(state)) << caption();
  }
}
