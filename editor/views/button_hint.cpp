// The small window that names the button under the mouse.
#include <algorithm>

#include "editor/views/toolbar_parts.h"

using namespace platform;

// Replaces the last hint with a new child window of the toolbar; an empty text, or no toolbar,
// only takes the old one away. The static handle is cleared at once, so that an early return
// leaves nothing to be destroyed twice. The window procedure holds its own copy of the text, as it
// paints after the caller's string may be gone.
void showButtonHint(const std::string& text, Point at, int limit) {
  constexpr Colour kPaper = rgb(255, 255, 225), kInk = rgb(0, 0, 0);
  constexpr int kAround = 4;
  static WindowId shown = nullptr;
  if (shown) destroyWindow(shown);
  shown = nullptr;
  if (text.empty() || !toolbarWindow) return;

  const int width = textWidth(text) + 2 * kAround, height = textHeight() + kAround;
  // Pushed left to end within the limit: with limit 200 and width 60, a pointer at 170 gives 140.
  // A hint wider than the limit starts at 0.
  const int left = std::max(std::min(at.x, limit - width), 0);
  const auto procedure = [text](WindowId window, int message, intptr_t wParam, intptr_t lParam) {
    if (message != WM_PAINT) return defaultProcedure(window, message, wParam, lParam);
    const Paint paint(window);
    Surface& surface = surfaceOf(window);
    surface.fill(surface.area(), kPaper);
    surface.textColour(kInk);
    surface.background(kPaper, false);
    surface.text(kAround - 1, 1, text);
    return intptr_t{0};
  };
  shown = createChild(toolbarWindow, {.className = "ButtonInfo",
                                      .place = {left, at.y, left + width, at.y + height},
                                      .style = kBorder | kOwnArrow | kTooltip,
                                      .background = kPaper,
                                      .procedure = procedure});
  showWindow(shown);
  raiseWindow(shown);
}
