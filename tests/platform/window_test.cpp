// Windows, what they show, and who is told what.
#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>
#include <csignal>
#include <string>
#include <vector>

#include "platform/keys.h"
#include "platform/menus.h"
#include "platform/script.h"
#include "platform/windows.h"
#include "support/child.h"

using namespace platform;

namespace {

constexpr Colour kBlack = rgb(0, 0, 0), kRed = rgb(255, 0, 0), kBlue = rgb(0, 0, 255);

struct Event {
  WindowId window;
  int message;
  intptr_t wParam, lParam;
};

// Each test gets a frame with a client area for child frames. The windows made with listening()
// write into one list of events in the order they are told, so a test either filters by window or
// clears the list just before the step it looks at.
struct Windows : testing::Test {
  WindowId frame = nullptr, area = nullptr;
  std::vector<Event> events;
  WindowProc also;

  // Reads also anew at each message, so a test may set it after its windows are open. Its result
  // is dropped, and the default procedure runs every time.
  WindowProc listening() {
    return [this](WindowId w, int message, intptr_t wParam, intptr_t lParam) {
      events.push_back({w, message, wParam, lParam});
      if (also) also(w, message, wParam, lParam);
      return defaultProcedure(w, message, wParam, lParam);
    };
  }
  void SetUp() override {
    frame = createFrame({.place = {0, 0, 800, 600}, .procedure = listening()});
    showWindow(frame);
    // 30730 is the command that the first entry of the window list answers to, as a later test
    // shows; 30700 is also the id that the menu test gives its Window popup.
    area = createClientArea(frame, {}, 30700, 30730);
    showWindow(area);
    // Delivers what the opening causes, so that it does not turn up in the middle of a test.
    script::settle();
  }
  void TearDown() override { destroyWindow(frame); }

  // The black background is what the paint test later looks for where a window has been erased.
  WindowId open(const char* title, bool minimised = false, unsigned style = 0) {
    return createChildFrame(
        area, {.title = title, .style = style, .background = kBlack, .procedure = listening()},
        minimised);
  }
  // Without a window it counts the message for all of them.
  int count(int message, WindowId window = nullptr) {
    int n = 0;
    for (const Event& e : events) n += e.message == message && (!window || e.window == window);
    return n;
  }
};

}  // namespace

TEST_F(Windows, ChildFrameIsToldOfActivationOnBothSides) {
  const WindowId first = open("First");
  const WindowId second = open("Second");
  EXPECT_EQ(activeChildFrame(area), second);
  events.clear();
  activateChildFrame(first);
  EXPECT_EQ(activeChildFrame(area), first);
  ASSERT_EQ(count(WM_MDIACTIVATE), 2);
  // The one that loses its place hears of it first. Both get the same values, the one that goes in
  // wParam and the one that comes in lParam, and tell from these which side they are on. There was
  // no settle() before, so the messages are sent within the call.
  EXPECT_EQ(events[0].window, second);
  EXPECT_EQ(events[1].window, first);
  for (int i : {0, 1}) {
    EXPECT_EQ(events[i].wParam, intptr_t(second));
    EXPECT_EQ(events[i].lParam, intptr_t(first));
  }
  script::settle();
  EXPECT_EQ(count(WM_MDIACTIVATE), 2) << "the toolkit's own report adds nothing";
}

TEST_F(Windows, FourMinimisedChildrenLeaveTheActiveOneAlone) {
  const WindowId design = open("Design");
  for (const char* title : {"Components", "Nets", "Layers", "Errors"})
    EXPECT_TRUE(isMinimised(open(title, true)));
  script::settle();
  EXPECT_EQ(activeChildFrame(area), design);
  EXPECT_FALSE(isMinimised(design));
  EXPECT_EQ(childrenOf(area).size(), 5u);
  // The others are all minimised, and none of them takes over: no child frame is active
  // afterwards.
  destroyWindow(design);
  EXPECT_EQ(activeChildFrame(area), nullptr);
}

TEST_F(Windows, ChildFramesMaximiseRestoreAndTile) {
  const WindowId one = open("One"), two = open("Two"), three = open("Three");
  maximiseWindow(one);
  EXPECT_TRUE(isMaximised(one));
  // The tolerance leaves room for a border around the maximised window.
  EXPECT_GE(clientRect(one).width(), clientRect(area).width() - 10);
  restoreWindow(one);
  EXPECT_FALSE(isMaximised(one));
  for (const bool sideBySide : {false, true}) {
    tileChildFrames(area, sideBySide);
    int covered = 0;
    for (const WindowId w : {one, two, three})
      covered += windowRect(w).width() * windowRect(w).height();
    // Tiles that do not overlap and together have the size of the area leave no gap in it.
    EXPECT_EQ(covered, clientRect(area).width() * clientRect(area).height());
    EXPECT_TRUE(intersection(windowRect(one), windowRect(two)).empty());
    EXPECT_TRUE(intersection(windowRect(two), windowRect(three)).empty());
  }
  script::settle();
  // VK_F1 + 5 is F6, and VK_F1 + 3 below is F4. The window a key is sent to need not be the one it
  // acts on.
  script::pressKey(three, VK_F1 + 5, script::kCtrl);
  script::settle();
  EXPECT_NE(activeChildFrame(area), three) << "Ctrl+F6 goes to the next window";
  script::pressKey(one, VK_F1 + 3, script::kCtrl);
  script::settle();
  EXPECT_EQ(childrenOf(area).size(), 2u) << "Ctrl+F4 closes the active one";
}

TEST_F(Windows, CascadedOnesStayLargeAndShowTheirTitles) {
  open("One");
  open("Two");
  const WindowId active = open("Three");
  cascadeChildFrames(area);
  EXPECT_EQ(activeChildFrame(area), active);
  int step = 0;
  for (const WindowId w : childrenOf(area)) {
    const Rect place = windowRect(w);
    EXPECT_GT(place.width(), clientRect(area).width() / 2);
    EXPECT_GT(place.height(), clientRect(area).height() / 2);
    // Finds the lowest top edge of the cascade, which the active window must have.
    step = std::max(step, place.top);
  }
  EXPECT_EQ(windowRect(active).top, step) << "the active one lies in front";
}

TEST_F(Windows, ClickOnAToolbarLeavesTheKeysWhereTheyAre) {
  const WindowId sheet = open("Sheet");
  const WindowId toolbar = createChild(frame, {.place = {0, 0, 800, 30}});
  showWindow(toolbar);
  setFocus(sheet);
  script::settle();
  // The click is meant to leave the focus alone, so the focus must be known to lie in the sheet
  // before it.
  ASSERT_EQ(focusWindow(), sheet);
  script::moveMouse(toolbar, {10, 10});
  script::click(toolbar, {10, 10});
  script::settle();
  EXPECT_EQ(focusWindow(), sheet);
}

TEST_F(Windows, PaintCoversOnlyWhatIsInvalidAndPixelsStay) {
  const WindowId view = open("View");
  script::settle();
  Surface& pixels = surfaceOf(view);
  EXPECT_EQ(pixels.area(), clientRect(view));
  // The first paint was delivered above, so nothing but the two boxes invalidated below can change
  // this blue.
  pixels.fill(pixels.area(), kBlue);
  also = [&](WindowId w, int message, intptr_t, intptr_t) -> intptr_t {
    if (message != WM_PAINT || w != view) return 0;
    const Paint paint(w);
    // The area is the smallest box around both invalid ones, but drawing is held to the two boxes
    // themselves: (25, 12) lies inside this area and in the red rectangle, and still stays blue.
    EXPECT_EQ(paint.area(), (Rect{10, 10, 60, 50}));
    EXPECT_EQ(surfaceOf(w).pixelAt(12, 12), kBlack) << "erased first";
    surfaceOf(w).brush(BrushKind::Solid, kRed);
    surfaceOf(w).pen(PenStyle::None, 1, 0);
    // Ends at row 30, so the second box shows just the erased background, black at (55, 45).
    surfaceOf(w).rectangle(0, 0, 1000, 30);
    return 0;
  };
  invalidate(view, {10, 10, 20, 20});
  invalidate(view, {50, 40, 60, 50});
  script::settle();
  EXPECT_EQ(pixels.pixelAt(12, 12), kRed);
  EXPECT_EQ(pixels.pixelAt(25, 12), kBlue) << "between the two invalid boxes";
  EXPECT_EQ(pixels.pixelAt(55, 45), kBlack);
  EXPECT_EQ(pixels.pixelAt(5, 5), kBlue);
}

TEST_F(Windows, ScrollingInvalidatesOnlyTheUncoveredStrip) {
  const WindowId view = open("View");
  script::settle();
  surfaceOf(view).fill({20, 20, 21, 21}, kRed);
  scrollWindow(view, 15, 0);
  EXPECT_EQ(surfaceOf(view).pixelAt(35, 20), kRed);
  // Moving everything 15 to the right uncovers the columns 0 to 14.
  EXPECT_EQ(invalidRect(view), (Rect{0, 0, 15, clientRect(view).height()}));
  scrollWindow(view, 5, 0);
  // The strip that is still invalid moves along to 5 to 20 and joins the newly uncovered 0 to 5.
  // Without the move, the columns 15 to 19 would keep stale pixels.
  EXPECT_EQ(invalidRect(view), (Rect{0, 0, 20, clientRect(view).height()}));
}

TEST_F(Windows, SurfaceGetsItsSizeWithTheMessageAboutIt) {
  const WindowId child = createChild(frame, {.place = {0, 0, 100, 40}, .procedure = listening()});
  showWindow(child);
  script::settle();
  // The reference is kept across the change of size, so the surface has to be resized in place.
  Surface& pixels = surfaceOf(child);
  events.clear();
  moveWindow(child, {10, 20, 210, 70});
  // Told within moveWindow, with the new size of 200 by 50 in lParam and the surface already
  // fitting it. A report from the toolkit that comes later must not tell it again.
  ASSERT_EQ(count(WM_SIZE, child), 1);
  EXPECT_EQ(unpackedPoint(events[0].lParam), (Point{200, 50}));
  EXPECT_EQ(pixels.area(), (Rect{0, 0, 200, 50}));
  script::settle();
  EXPECT_EQ(count(WM_SIZE, child), 1);
}

TEST_F(Windows, KeysComeWithTheirDataAndWithoutShiftsSigns) {
  const WindowId view = open("View");
  const struct {
    int key, modifiers, number;
    // The low bits count the presses, 1 here, and Alt adds its own mark.
    uint32_t data;
  } cases[] = {{'3', script::kShift, WM_KEYDOWN, 1},
               {VK_OEM_COMMA, script::kCtrl, WM_KEYDOWN, 1},
               {VK_ADD, script::kNone, WM_KEYDOWN, 1},
               {'D', script::kAlt, WM_SYSKEYDOWN, 1 | kKeyWithAlt},
               {VK_F1 + 4, script::kShift, WM_KEYDOWN, 1},
               {VK_TAB, script::kNone, WM_KEYDOWN, 1}};
  for (const auto& c : cases) {
    script::settle();
    events.clear();
    int held = 0;
    // The modifiers are asked for while the message is being handled, because they have to match
    // the press and not the state after it.
    also = [&](WindowId, int message, intptr_t, intptr_t) -> intptr_t {
      if (message == WM_KEYDOWN || message == WM_SYSKEYDOWN)
        held = (isKeyDown(VK_SHIFT) ? script::kShift : 0) |
               (isKeyDown(VK_CONTROL) ? script::kCtrl : 0) |
               (isKeyDown(VK_MENU) ? script::kAlt : 0);
      return 0;
    };
    script::pressKey(view, c.key, c.modifiers);
    script::settle();
    ASSERT_EQ(count(c.number, view), 1) << c.key;
    for (const Event& e : events)
      if (e.message == c.number) {
        EXPECT_EQ(e.wParam, c.key);
        EXPECT_EQ(uint32_t(e.lParam), c.data);
      }
    EXPECT_EQ(held, c.modifiers);
  }
}

TEST_F(Windows, HeldKeyRepeatsWithItsMarkAndIsReleasedOnce) {
  const WindowId view = open("View");
  script::settle();
  events.clear();
  // Three repeats after the first press make four messages. The first has no mark, the repeats say
  // that the key was down already, and the release says so as well.
  script::holdKey(view, 'C', 3);
  script::releaseKey(view, 'C');
  script::settle();
  std::vector<uint32_t> data;
  for (const Event& e : events)
    if (e.message == WM_KEYDOWN || e.message == WM_KEYUP) data.push_back(uint32_t(e.lParam));
  const uint32_t repeat = 1 | kKeyWasDown;
  EXPECT_EQ(data, (std::vector<uint32_t>{1, repeat, repeat, repeat, repeat | kKeyReleased}));
}

TEST_F(Windows, ScrollBarsReportAndWait) {
  const WindowId view = open("View", false, kHorizontalScroll | kVerticalScroll);
  setScroll(view, Bar::Vertical, {.minimum = 0, .maximum = 100, .page = 20, .position = 30});
  const ScrollState state = scrollOf(view, Bar::Vertical);
  EXPECT_EQ(state.maximum, 100);
  EXPECT_EQ(state.page, 20);
  EXPECT_EQ(state.position, 30);
  script::settle();
  EXPECT_EQ(count(WM_VSCROLL), 0) << "what the program does is no news to it";
}

TEST_F(Windows, PointerThatStaysMakesAMoveAllTheSame) {
  const WindowId view = open("View");
  script::settle();
  const Point middle = toScreen(view, {40, 30});
  setMousePosition(middle);
  script::settle();
  events.clear();
  // The pointer is there already, so a toolkit that reports changes alone would stay silent; the
  // program still expects its move.
  setMousePosition(middle);
  script::settle();
  ASSERT_EQ(count(WM_MOUSEMOVE, view), 1);
  EXPECT_EQ(mousePosition(), middle);

  script::moveMouse(view, {5, 5});
  events.clear();
  setMousePosition(middle);
  script::settle();
  EXPECT_EQ(count(WM_MOUSEMOVE, view), 1) << "where it was before is no news any more";
}

TEST_F(Windows, LosingTheMouseIsTold) {
  const WindowId one = open("One"), two = open("Two");
  grabMouse(one);
  grabMouse(two);
  EXPECT_EQ(mouseGrabber(), two);
  script::settle();
  // Taking the mouse away tells the one that had it, once. When the window that holds it is
  // destroyed, nobody has it.
  EXPECT_EQ(count(WM_CAPTURECHANGED, one), 1);
  destroyWindow(two);
  EXPECT_EQ(mouseGrabber(), nullptr);
}

TEST_F(Windows, MenuItemsAreFoundByTheirIds) {
  const MenuId bar = createMenu();
  const MenuId file = addPopup(bar, 30100, "&File");
  addItem(file, 30104, "&Open...\tCtrl+O");
  addSeparator(file);
  const MenuId more = addPopup(file, 30820, "More");
  addItem(more, 30866, "Pads");
  addItem(file, 30102, "New", 30104);
  const MenuId windows = addPopup(bar, 30700, "&Window");
  setMenuBar(frame, bar);
  // Asked of the bar, though the item lies two popups down: the search goes through the nested
  // menus.
  EXPECT_TRUE(checkItem(bar, 30866, true));
  EXPECT_TRUE(isItemChecked(bar, 30866));
  EXPECT_TRUE(enableItem(bar, 30820, false));
  EXPECT_FALSE(isItemEnabled(more, 30866) && isItemEnabled(bar, 30820));
  // No item has this id, so the call reports failure and changes nothing.
  EXPECT_FALSE(enableItem(bar, 1, true));
  EXPECT_EQ(findPopup(bar, 30820), more);
  // Open, the separator, More and New; what lies inside More is not counted.
  EXPECT_EQ(itemCount(file), 4);
  EXPECT_EQ(itemText(bar, 30104), "&Open...\tCtrl+O");
  // Removing a popup takes its items with it, so Pads can no longer be found.
  EXPECT_TRUE(removeItem(bar, 30820));
  EXPECT_FALSE(hasItem(bar, 30866));
  EXPECT_EQ(itemCount(windows), 0);

  script::begin();
  // Has to be arranged first, since trackPopup does not return before the menu is done.
  script::menuChoice(30102);
  trackPopup(file, frame, {10, 10});
  EXPECT_EQ(count(WM_COMMAND), 0) << "the choice arrives after the menu is done";
  script::settle();
  EXPECT_EQ(count(WM_COMMAND, frame), 1);
  script::end();
  destroyMenu(bar);
}

TEST_F(Windows, OneEscapeLeavesAMenuAndItsBar) {
  const MenuId bar = createMenu();
  addItem(addPopup(bar, 30100, "&File"), 30104, "&Open");
  setMenuBar(frame, bar);
  const WindowId view = open("View");
  script::settle();
  ASSERT_EQ(focusWindow(), view);
  ASSERT_TRUE(openMenuByLetter(frame, 'F'));
  QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
  // Goes straight to the open popup. This one press has to close it and also release the bar, or
  // the focus would not be back in the view.
  QApplication::sendEvent(QApplication::activePopupWidget(), &escape);
  EXPECT_EQ(focusWindow(), view);
  destroyMenu(bar);
}

TEST_F(Windows, MinimisingAnotherChildLeavesTheActiveOneAlone) {
  const WindowId one = open("One"), two = open("Two");
  script::settle();
  minimiseWindow(one);
  script::settle();
  EXPECT_EQ(activeChildFrame(area), two);
}

TEST_F(Windows, WindowListActivatesItsEntry) {
  const WindowId one = open("One"), two = open("Two");
  minimiseWindow(one);
  activateChildFrame(two);
  // The first entry is One, which was opened first. Choosing it both restores and activates it.
  postMessage(frame, WM_COMMAND, 30730);
  script::settle();
  EXPECT_EQ(activeChildFrame(area), one);
  EXPECT_FALSE(isMinimised(one));
}

TEST_F(Windows, UnboundAltLetterOpensItsMenuUnlessTheFrameTakesIt) {
  bool taken = false;
  const WindowId view = open("View");
  also = [&](WindowId w, int message, intptr_t wParam, intptr_t lParam) -> intptr_t {
    // The key is pressed in the view, but the request arrives at the frame, with the letter in
    // lParam.
    if (w == frame && message == WM_SYSCOMMAND && wParam == SC_KEYMENU) taken = lParam == 'F';
    return 0;
  };
  script::pressKey(view, 'F', script::kAlt);
  script::settle();
  EXPECT_TRUE(taken);
}

TEST_F(Windows, MayEndAnotherOneWhenItHearsOfItsSize) {
  const WindowId popup = createPopup(frame, {.place = {0, 0, 200, 100}});
  WindowId label = nullptr;
  createChild(popup, {.procedure = [&](WindowId, int message, auto...) {
                // Takes away a sibling while showWindow is telling the children their sizes, so
                // the walk over them must not rely on a list read beforehand. At the creation of
                // this child label is still null.
                if (message == WM_SIZE) destroyWindow(label);
                return intptr_t{0};
              }});
  label = createChild(popup, {});
  showWindow(popup);
  EXPECT_FALSE(isWindow(label));
  destroyWindow(popup);
}

TEST(Session, EndsForEveryFrameThoughOneGoesMeanwhile) {
  // Runs in a process of its own, because SIGTERM and _Exit would end the whole test program.
  const ChildResult run = inChild([] {
    static int told = 0;
    const auto ends = [](WindowId window, int message, intptr_t wParam, intptr_t lParam) {
      if (message != WM_ENDSESSION) return defaultProcedure(window, message, wParam, lParam);
      // Each frame removes itself while the others are still to be told, so the round over the
      // frames has to bear losing members.
      destroyWindow(window);
      // Status 3 is reached only when the third frame has been told; the count is static because
      // all three frames share it.
      if (++told == 3) std::_Exit(3);
      return intptr_t{0};
    };
    for (int i = 0; i < 3; ++i) createFrame({.procedure = ends});
    raise(SIGTERM);
    for (Message message; getMessage(message);) dispatchMessage(message);
  });
  EXPECT_EQ(run.status, 3);
}
