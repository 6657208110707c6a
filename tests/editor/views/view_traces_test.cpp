// Views are drawn bit by bit: scrolled, with boxes and crosshair inverted over them. Whatever a
// person has done, in whatever order, the picture must be the one that a fresh paint gives.
#include <gtest/gtest.h>

#include <random>

#include "editor/base/preferences.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "platform/keys.h"
#include "support/editor_run.h"
#include "support/windows.h"

using namespace platform;

namespace {

// Plays random acts on one window. The choices come from the generator seeded in the constructor,
// so the seed in a failure message is enough to repeat the run.
class Person {
 public:
  Person(WindowId window, unsigned seed) : window_(window), random_(seed) {}

  /// Does something, and tells what.
  std::string act() {
    // Drawn before the act is chosen, even for acts that don't use it. Another draw here would
    // change what every seed does.
    const platform::Point at = pointIn(clientRect(window_));
    switch (below(12)) {
      case 0:
        script::moveMouse(window_, at);
        return "move";
      case 1:
        script::click(window_, at);
        return "click";
      case 2:
        // The button stays down until a later act releases it, so moves, keys and scrolling also
        // happen in the middle of a drag.
        script::pressButton(window_, at);
        return "press";
      case 3:
        script::moveMouse(window_, at);
        script::releaseButton(window_, at);
        return "release";
      case 4:
      case 5: {
        const int key = oneOf({'I', 'O', 'Z', 'B', 'C', VK_OEM_PLUS, VK_ESCAPE, VK_LEFT, VK_UP});
        script::pressKey(window_, key);
        return "key " + std::to_string(key);
      }
      case 6:
      case 7:
        postMessage(window_, oneOf({WM_HSCROLL, WM_VSCROLL}),
                    oneOf({kLineUp, kLineDown, kLineUp, kLineDown, kPageUp, kPageDown}));
        return "scroll";
      case 8:
        script::click(toolbarWindow, pointIn(overviewMapArea()));
        return "overview";
      case 9:
        // Asks for a paint of a square of 160 pixels, which must fit without a seam into what was
        // drawn before.
        invalidate(window_, {at.x - 80, at.y - 80, at.x + 80, at.y + 80});
        return "paint";
      default: {
        const int command = oneOf({cmd::kZoomIn, cmd::kZoomOut, cmd::kZoomAll, cmd::kZoomPrevious,
                                   cmd::kRedraw, cmd::kGreyView, cmd::kOnlineChecks});
        send(command);
        return "command " + std::to_string(command);
      }
    }
  }

  /// Takes away what is meant to lie over the picture.
  void finish() {
    // The order counts: the command is ended and its paints are done before the crosshair is taken
    // off the finished picture.
    script::click(window_, {5, 5}, script::Button::Middle);
    script::settle();
    UEndCommand();
    script::settle();
    eraseCrosshair();
  }

 private:
  // The limit must be above 0, so an area given to pointIn may not be empty. A limit of 12 gives 0
  // to 11.
  int below(int limit) { return int(random_() % unsigned(limit)); }
  int oneOf(std::initializer_list<int> choices) {
    return choices.begin()[below(int(choices.size()))];
  }
  platform::Point pointIn(const Rect& area) {
    return {area.left + below(area.width()), area.top + below(area.height())};
  }

  WindowId window_;
  std::mt19937 random_;
};

}  // namespace

TEST(ViewTraces, NoneStayAfterAnythingThatAPersonDoes) {
  std::filesystem::copy(installationFolder() + "/demo.ZIB", "demo.ZIB");
  startEditor("demo");
  prefs.userClass = 1;
  script::settle();
  WindowId const window = activeWindow();
  for (unsigned seed = 0; seed < 150; ++seed) {
    // Even seeds draw with covering layers, odd ones with translucent layers.
    prefs.translucent = seed % 2;
    send(cmd::kZoomAll);
    script::settle();
    Person person(window, seed);
    std::string acts;
    for (int i = 0; i < 6; ++i) {
      acts += person.act() + ", ";
      script::settle();
    }
    person.finish();
    // Must be taken before freshPictureOf, whose paint would wipe out the very traces that are
    // looked for.
    const auto left = pictureOf(window);
    EXPECT_TRUE(left == freshPictureOf(window)) << "seed " << seed << ": " << acts;
  }
}
