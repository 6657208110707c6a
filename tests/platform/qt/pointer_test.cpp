/*
 * Checks what happens where a program cannot move the pointer. The request is refused and the
 * position stays where the hand put it, yet the view is sent one more move at that old place.
 */
#include <gtest/gtest.h>

#include "platform/script.h"
#include "platform/windows.h"
#include "support/still_pointer.h"

using namespace platform;

TEST(Pointer, IsBelievedWhereNoProgramMovesIt) {
  useStillPointer();
  std::vector<Point> moves;
  const WindowId frame = createFrame({.place = {0, 0, 400, 300}});
  const WindowId view = createChild(
      frame, {.place = {0, 0, 300, 200},
              .procedure = [&](WindowId w, int message, intptr_t wParam, intptr_t lParam) {
                // The message carries coordinates within the view, so they compare with hand and
                // not with onScreen.
                if (message == WM_MOUSEMOVE) moves.push_back(unpackedPoint(lParam));
                return defaultProcedure(w, message, wParam, lParam);
              }});
  showWindow(frame);
  showWindow(view);
  script::settle();
  const Point hand{120, 80}, onScreen = toScreen(view, hand);
  moveHand(onScreen);
  script::settle();
  ASSERT_EQ(moves, std::vector{hand});

  EXPECT_FALSE(setMousePosition(toScreen(view, {30, 40})));
  script::settle();
  EXPECT_EQ(mousePosition(), onScreen);
  EXPECT_EQ(moves, (std::vector{hand, hand})) << "what lies under it may be new";
}
