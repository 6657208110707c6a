// Displays whose pixels are finer than those that the toolkit counts.
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/script.h"
#include "platform/windows.h"
#include "support/child.h"
#include "support/displays.h"

using namespace platform;

namespace {

/// A window on such a display; the status tells what is wrong, 0 nothing.
int lookAtWindow(const char* scale) {
  // Runs in a child because Qt reads the scale when it starts; the codes 10 to 13 tell which check
  // failed, and running to the end gives 0.
  return inChild([scale] {
           setenv("QT_SCALE_FACTOR", scale, 1);
           intptr_t pointer = 0;
           const WindowId frame = createFrame(
               {.place = {0, 0, 801, 601},
                .procedure = [&](WindowId id, int message, intptr_t wParam, intptr_t lParam) {
                  if (message == WM_MOUSEMOVE) pointer = lParam;
                  return defaultProcedure(id, message, wParam, lParam);
                }});
           showWindow(frame);
           script::settle();
           const int width = surfaceOf(frame).width();
           // Counted in the toolkit's pixels the width would be about 400 at scale 2 and 534 at
           // 1.5, so the bounds tell the two apart.
           if (width < 790 || width > 803)
             std::exit(10);  // within its border; not the toolkit's pixels
           // 301 is no whole number of the toolkit's pixels at scale 1.5 or 2, so rounding on the
           // way would show in the exact comparison.
           script::moveMouse(frame, {301, 203});
           script::settle();
           const Point at = unpackedPoint(pointer);
           std::fprintf(stderr, "at %d %d\n", at.x, at.y);
           if (at.x != 301 || at.y != 203) std::exit(11);
           // One pixel of rounding is allowed on the way there and back.
           const Point there = fromScreen(frame, toScreen(frame, {77, 55}));
           if (std::abs(there.x - 77) > 1 || std::abs(there.y - 55) > 1) std::exit(12);
           const int letters = textHeight();
           if (letters < 14 * std::atof(scale)) std::exit(13);  // too small to be read there
         })
      .status;
}

}  // namespace

TEST(DisplayScale, SurfacesAndThePointerCountTheDisplaysOwnPixels) {
  for (const char* scale : {"1", "1.5", "2"}) EXPECT_EQ(lookAtWindow(scale), 0) << scale;
}

TEST(DisplayScale, AWindowThatIsMovedGetsThePixelsOfItsNewDisplay) {
  const ChildResult run = inChild([] {
    useTwoDisplays();
    Point pointer;
    const WindowId frame =
        createFrame({.place = {100, 100, 700, 500},
                     .procedure = [&](WindowId id, int message, intptr_t wParam, intptr_t lParam) {
                       if (message == WM_MOUSEMOVE) pointer = unpackedPoint(lParam);
                       return defaultProcedure(id, message, wParam, lParam);
                     }});
    const WindowId child = createChild(frame, {.place = {0, 0, 300, 200}});
    showWindow(frame), showWindow(child), script::settle();
    const int width = surfaceOf(frame).width(), letters = textHeight();
    // The place stays 600 wide, so only the finer display can double the surface: the child's 300
    // become 600. Windows and letters have to follow without being opened again.
    moveWindow(frame, {2100, 100, 2700, 500}), script::settle();
    if (surfaceOf(frame).width() != 2 * width || surfaceOf(child).width() != 600) std::exit(10);
    if (textHeight() != 2 * letters) std::exit(11);
    // 901 lies outside the 600 of the place and inside the doubled surface, so it arrives only if
    // the pointer counts the new pixels too.
    script::moveMouse(frame, {901, 203}), script::settle();
    if (pointer != Point{901, 203}) std::exit(12);
  });
  EXPECT_EQ(run.status, 0);
}
