/*
 * Tests what the drawing window makes of mouse and keys: which commands they become, where the
 * cursor lands on the grid, and how panning and the crosshair leave the picture. In most tests a
 * handler in Mode.choice records the commands, and commandsOf returns those that one action
 * caused. Tests that need the editor's own behaviour set the handler to null first. Input is only
 * queued by the script, so results are read after script::settle.
 */
#include <gtest/gtest.h>

#include "support/design_view.h"
#include "support/still_pointer.h"

using namespace platform;

namespace {

std::vector<int> given;
// The commands for plain movement and for the start are left out, as they would drown the ones of
// interest. Returning 1 marks every command as taken.
int remember(int command) {
  if (command != IDM_MOUSE_MOVE && command != IDM_INIT) given.push_back(command);
  return 1;
}

class ViewMouse : public DesignView {
 protected:
  ViewMouse() {
    // The window opens before the handler is set, so the list isn't filled by the opening.
    open();
    Mode.choice = remember;
    given.clear();
  }
  // Mode outlives the fixture, so the recorder is taken out before the base class closes the
  // window.
  ~ViewMouse() { Mode.choice = nullptr; }

  std::vector<int> commandsOf(const std::function<void()>& act) {
    given.clear();
    act();
    script::settle();
    return given;
  }
};

using Commands = std::vector<int>;

struct StillPointer {
  StillPointer() { useStillPointer(); }
};
// Bases are constructed in the order they are named: StillPointer has to come first, so that the
// pointer is already still when DesignView is built.
class StillMouse : StillPointer, public DesignView {
 protected:
  StillMouse() { open(); }
};

}  // namespace

TEST_F(ViewMouse, SnapsToTheNearestPointOfTheGrid) {
  // Half way between two points the one nearer the datum wins: 150 goes to 100, -150 to -100, and
  // with the datum at 30, 80 goes to 30 while 81 goes to 130.
  const struct {
    int grid, datum, mouse, snapped;
  } cases[] = {{100, 0, 150, 100}, {100, 0, 151, 200}, {100, 0, -150, -100}, {100, 0, -151, -200},
               {3, 0, 2, 3},       {3, 0, 1, 0},       {1, 0, 7, 7},         {1, 0, -7, -7},
               {100, 30, 80, 30},  {100, 30, 81, 130}};
  for (const auto& c : cases) {
    changeHeader([&](dbView& header) { header.datumX = c.datum; });
    Ui->gridX = c.grid;
    Ui->mouseX = c.mouse;
    MouseTrack();
    EXPECT_EQ(Ui->snappedX, c.snapped) << "grid " << c.grid << ", mouse at " << c.mouse;
    EXPECT_EQ(Ui->relativeX, c.snapped - c.datum);
  }
}

TEST_F(ViewMouse, ClicksAndDragsBecomeCommands) {
  // The press already gives the start of a drag; only the release decides between a selection and
  // the end of a drag.
  EXPECT_EQ(commandsOf([&] {
              script::click(window, {300, 200});
            }),
            (Commands{IDM_START_DRAG, IDM_SELECT}));
  EXPECT_EQ(commandsOf([&] {
              script::click(window, {300, 200}, script::Button::Left, script::kShift);
            }),
            (Commands{IDM_EXTEND}));
  EXPECT_EQ(commandsOf([&] {
              script::pressButton(window, {300, 200});
              script::moveMouse(window, {400, 300});
              script::releaseButton(window, {400, 300});
            }),
            (Commands{IDM_START_DRAG, IDM_MOUSE_DRAG, IDM_END_DRAG}));
  // The hand moved right and down, while board heights grow upwards. The corners are therefore put
  // in order, so that press holds the smaller values and release the larger.
  EXPECT_LT(Ui->pressX, Ui->releaseX);
  EXPECT_LT(Ui->pressY, Ui->releaseY) << "the box begins at its lower left";
  // One pixel is reported as dragging but still ends as a selection.
  EXPECT_EQ(commandsOf([&] {
              script::pressButton(window, {300, 200});
              script::moveMouse(window, {301, 201});
              script::releaseButton(window, {301, 201});
            }),
            (Commands{IDM_START_DRAG, IDM_MOUSE_DRAG, IDM_SELECT}))
      << "a hand trembles";
  // After the drag is broken off, the release of the left button must give no command of its own.
  EXPECT_EQ(commandsOf([&] {
              script::pressButton(window, {300, 200});
              script::click(window, {300, 200}, script::Button::Middle);
              script::releaseButton(window, {300, 200});
            }),
            (Commands{IDM_START_DRAG, IDM_LET_GO}))
      << "another button breaks the drag off";
  EXPECT_EQ(commandsOf([&] {
              script::pressButton(window, {300, 200});
              script::moveMouse(window, {400, 300});
              script::pressKey(window, VK_ESCAPE);
              script::moveMouse(window, {500, 400});
              script::releaseButton(window, {500, 400});
            }),
            (Commands{IDM_START_DRAG, IDM_MOUSE_DRAG, IDM_LET_GO}))
      << "and so does Escape";
}

TEST_F(ViewMouse, BoxThatNobodyTookStaysUntilTheNextPress) {
  const auto before = picture();
  prefs.userClass = 1;
  // Without a handler nobody uses the dragged boxes, and they stay on the screen. The press
  // further down has to clear them away.
  Mode.choice = nullptr;
  drag({100, 100}, {300, 300});
  drag({400, 100}, {600, 300});
  EXPECT_FALSE(picture() == before);

  Mode.choice = remember;
  EXPECT_EQ(commandsOf([&] {
              script::click(window, {200, 200});
            }),
            (Commands{IDM_START_DRAG, IDM_SELECT}));
  EXPECT_TRUE(picture() == before);
}

TEST_F(ViewMouse, SpaceBarDragsAndAnOpenEditComesAlong) {
  const auto withSpaceBar = [&] {
    script::moveMouse(window, {300, 200});
    // The key repeats while it is held, yet only one drag may start.
    script::holdKey(window, VK_SPACE, 2);
    script::moveMouse(window, {600, 300});
    script::releaseKey(window, VK_SPACE);
  };
  EXPECT_EQ(commandsOf(withSpaceBar), (Commands{IDM_START_DRAG, IDM_MOUSE_DRAG, IDM_END_DRAG}));

  // An open level has the drag also take hold of the edit, and as the edit isn't following the
  // pointer, the command for that is given too.
  AltPush();
  Ui->followsPointer = false;
  EXPECT_EQ(commandsOf(withSpaceBar), (Commands{IDM_START_DRAG, IDM_DRAG_INIT, cmd::kFollowPointer,
                                                IDM_MOUSE_DRAG, IDM_END_DRAG}));
  AltPop(0);
}

TEST_F(ViewMouse, PersonMayExchangeTheOtherButtons) {
  // Ends with 0, so the preference is left in its unexchanged state.
  for (const int exchanged : {1, 0}) {
    prefs.microsoftStyle = exchanged;
    const auto letsGo = exchanged ? script::Button::Middle : script::Button::Right;
    const auto opensMenu = exchanged ? script::Button::Right : script::Button::Middle;
    EXPECT_EQ(commandsOf([&] {
                script::click(window, {300, 200}, letsGo);
              }),
              (Commands{IDM_LET_GO}));
    EXPECT_EQ(commandsOf([&] {
                script::click(window, {300, 200}, opensMenu);
              }),
              (Commands{IDM_CONTEXT_MENU}));
  }
}

// With the button held, places left of the window are still reported, with negative coordinates.
// They must not carry the cursor along, be it one pixel or 500.
TEST_F(ViewMouse, DraggingOutOfTheWindowLeavesTheCursorInside) {
  script::pressButton(window, {300, 200});
  script::moveMouse(window, {10, 200});
  script::settle();
  const int before = Ui->mouseX;
  for (const int x : {-1, -16, -500}) {
    script::moveMouse(window, {x, 200});
    script::settle();
    EXPECT_EQ(Ui->mouseX, before) << x;
  }
  script::releaseButton(window, {10, 200});
  script::settle();
}

TEST_F(ViewMouse, HeldArrowKeyMovesFasterAndFaster) {
  Ui->gridX = Ui->gridY = 100;
  Ui->followsPointer = true;
  script::moveMouse(window, {500, 250});
  script::settle();
  const int start = Ui->snappedX;
  script::holdKey(window, VK_RIGHT, 3);
  script::settle();
  // A press and three repeats make four steps, each one grid longer than the last: 1000 in all.
  EXPECT_EQ(Ui->snappedX, start + 100 + 200 + 300 + 400);
  script::releaseKey(window, VK_RIGHT);
  script::pressKey(window, VK_LEFT);
  script::settle();
  // The release starts the speed afresh: the key to the left goes back a single step of 100.
  EXPECT_EQ(Ui->snappedX, start + 900);
}

// The pointer never moves after the first line; only the board or the view does. placeOfKey reads
// what the editor has stored, while underPointer converts the pixel anew.
TEST_F(ViewMouse, KeyMeansWhatLiesUnderAPointerThatRests) {
  const platform::Point at{300, 200};
  const auto underPointer = [&] { return ::Point{ViewBoardX(at.x), ViewBoardY(at.y)}; };
  const auto placeOfKey = [&] { return ::Point{Ui->mouseX, Ui->mouseY}; };
  script::moveMouse(window, at), script::settle();
  const ::Point before = placeOfKey();
  // A factor of 1 leaves the size alone and shifts the board by 2000 and 1000; the stored place
  // has to shift with it.
  DbScale(1, 2000, 1000);  // as a save does it with a board that has left its range
  script::pressKey(window, 'R'), script::settle();
  EXPECT_EQ(placeOfKey(), (::Point{before.x + 2000, before.y + 1000}));
  ZoomTo(4000, 3000, 1000, 500);
  script::pressKey(window, 'R'), script::settle();
  // Prepares the view for the conversion that underPointer makes.
  ViewDcPrepare(1);
  EXPECT_EQ(placeOfKey(), underPointer());
}

TEST_F(StillMouse, HasTheBoardComeToItForKeysThatMoveThePointer) {
  const platform::Point hand{300, 200};
  const auto pointed = [] { return ::Point{Ui->snappedX, Ui->snappedY}; };
  const auto isUnderHand = [&](::Point point) {
    const platform::Point pixel = pixelOf(point.x, point.y);
    // One grid step in pixels, plus one for rounding: the snapped point may lie a little beside
    // the hand. At 4 units for each pixel that is 26.
    const int grid = 100 / UiView->scaleX + 1;
    return std::abs(pixel.x - hand.x) <= grid && std::abs(pixel.y - hand.y) <= grid;
  };
  moveHand(toScreen(window, hand));
  script::settle();
  const ::Point start = pointed();
  ASSERT_TRUE(isUnderHand(start));

  // The place moves by one grid step and yet stays under the hand, so it is the view that has
  // moved.
  script::pressKey(window, VK_RIGHT);
  script::settle();
  EXPECT_EQ(pointed(), (::Point{start.x + 100, start.y}));
  EXPECT_TRUE(isUnderHand(pointed()));

  // Zooming in means fewer units for each pixel. The point meant must stay the same and stay under
  // the hand.
  const int scale = UiView->scaleX;
  script::pressKey(window, 'I');
  script::settle();
  EXPECT_LT(UiView->scaleX, scale);
  EXPECT_EQ(pointed(), (::Point{start.x + 100, start.y}));
  EXPECT_TRUE(isUnderHand(pointed()));
}

TEST_F(ViewMouse, KeyWithoutAUseIsNoFault) {
  Mode.choice = nullptr;
  for (const int key : {int{VK_PRINT}, int{VK_F12}, int{'Q'}}) script::pressKey(window, key);
  script::settle();
  EXPECT_TRUE(isWindow(window));
}

TEST_F(ViewMouse, PanningEndsWithItsKeyAndLeavesAWholePicture) {
  Mode.choice = nullptr;
  script::moveMouse(window, {500, 250});
  script::holdKey(window, 'C', 2);
  script::moveMouse(window, {520, 260});
  script::releaseKey(window, 'C');
  script::settle();
  // All traces of the pan have to go: the running state, the window's flag and the hold on the
  // mouse.
  EXPECT_FALSE(panRunning);
  EXPECT_FALSE(Ui->flags & kWinPanning);
  EXPECT_EQ(mouseGrabber(), nullptr);
  EXPECT_TRUE(picture() == freshPicture());
}

TEST_F(ViewMouse, PanningPaintsStripsThatFit) {
  Mode.choice = nullptr;
  prefs.translucent = 1;
  DbColorDefaults();
  board.track({{500, 500}, {9000, 4000}}, 1, 300);
  board.track({{500, 4000}, {9000, 700}}, 2, 100);
  ZoomTo(5000, 2500, 4000, 2000);  // the datum mark, which a pan leaves out, is not in view
  script::moveMouse(window, {500, 250});
  script::settle();
  const ::Point start{Ui->snappedX, Ui->snappedY};

  // The outline is looked at by every paint: that is the moment for the hand to move on.
  static int paints;
  paints = 0;
  // PanKey does not return until the pan is over, so the input has to come from within. Three
  // paints move the hand on, and the next releases the key, without which the pan would go on.
  drawHooks.drawObstacle = [](const DbObs* outline, int mode) {
    DrawObsFill(outline, mode);
    if (++paints <= 3)
      script::moveMouse(Ui->block->window, {540, 230});
    else
      script::releaseKey(Ui->block->window, 'C');
  };
  setFocus(window);
  PanKey(window);
  // Put back before the comparison, whose fresh picture is drawn with the ordinary function.
  drawHooks.drawObstacle = DrawObsFill;

  // Three moves of 40 pixels right and 20 up, at 4 units for each pixel, give 480 and 240. The
  // tolerance of 12 is three pixels.
  EXPECT_NEAR(header().viewCentreX, start.x + 3 * 40 * 4, 12);
  EXPECT_NEAR(header().viewCentreY, start.y + 3 * 20 * 4, 12);
  const auto panned = picture();
  EXPECT_TRUE(panned == freshPicture());
}

TEST_F(ViewMouse, PanningEndsThoughItsKeyIsNeverReleased) {
  Mode.choice = nullptr;
  // The key is held in each round and not released. Closing the window stands last, since every
  // round begins by giving that window the focus.
  const std::function<void()> ends[] = {
      [] { postQuit(0); },
      [] { setFocus(ApplicWindow); },
      [this] { postMessage(window, WM_CLOSE); },
  };
  for (const auto& end : ends) {
    setFocus(window);
    script::holdKey(window, 'C', 2);
    end();
    script::settle();
    EXPECT_FALSE(panRunning);
  }
}

TEST_F(ViewMouse, CrosshairLeavesNoTraces) {
  const auto before = freshPicture();
  script::pressKey(window, VK_OEM_PLUS);
  for (const int x : {100, 200, 300, 400, 500}) {
    script::moveMouse(window, {x, x / 2});
    script::settle();
  }
  EXPECT_FALSE(picture() == before);
  // Scrolling and a partial repaint are what could smear the lines. The rectangle covers pixel
  // (500, 250), where the mouse rests, so it cuts through the crosshair.
  sendMessage(window, WM_HSCROLL, kLineDown);
  script::settle();
  invalidate(window, {450, 0, 700, 300});
  script::settle();
  // The same key hides the crosshair again; any line left over would now differ from a fresh
  // picture.
  script::pressKey(window, VK_OEM_PLUS);
  script::settle();
  EXPECT_TRUE(picture() == freshPicture());
}
