// The crosshair over the whole view: two inverting lines through the mouse pointer.
//
// Whatever changes the picture takes it off first. Where windows are being uncovered it stays away
// for a few moves, until they are painted.
#include <string_view>

#include "editor/base/preferences.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"

// Inverting the same pixels twice restores them, so the lines are taken off by drawing them again.
// That works only while the position kept here is the one last drawn, which is why moves, pauses
// and erasing all go through FullCursorDraw. The erased flag tells the callers whether the next
// step is a start or a move.
FullCursor fullCursor;

namespace {

// Set when the crosshair starts, so that the lines come off the window that has them even if
// another has become current.
platform::WindowId crosshairWindow = nullptr;

/// Density maps have none.
bool FullCursorAllowed() {
  const WinBlock* block = currentGraphicWindow ? WinBlockOf(currentGraphicWindow) : nullptr;
  return block && block->record.kind != kDensityWindow;
}

void invertLines() {
  if (!crosshairWindow || !platform::isWindow(crosshairWindow)) return;
  platform::Surface& surface = platform::surfaceOf(crosshairWindow);
  const platform::Rop before = surface.rop();
  surface.pen(platform::PenStyle::Solid, 1, platform::rgb(255, 255, 255));
  surface.rop(platform::Rop::Xor);
  surface.moveTo(0, fullCursor.y);
  surface.lineTo(surface.width(), fullCursor.y);
  surface.moveTo(fullCursor.x, 0);
  surface.lineTo(fullCursor.x, surface.height());
  surface.rop(before);
}

}  // namespace

// A move inverts twice, first at the old place and then at the new one; a start has no old lines
// and an erase no new ones. Erasing skips the check of the window, or lines already drawn could
// not be removed.
void FullCursorDraw(int mode, int x, int y) {
  if (mode != kCrosshairErase && !FullCursorAllowed()) return;
  if (mode != kCrosshairStart) invertLines();
  if (mode == kCrosshairStart) crosshairWindow = currentGraphicWindow;
  fullCursor.x = x;
  fullCursor.y = y;
  if (mode != kCrosshairErase) invertLines();
  fullCursor.erased = mode == kCrosshairErase;
}

void eraseCrosshair() {
  if (prefs.fullScreenCursor && !fullCursor.erased)
    FullCursorDraw(kCrosshairErase, fullCursor.x, fullCursor.y);
}

// Each later mouse move in the view counts one off: after 2, two moves draw nothing and the third
// starts the crosshair.
void pauseCrosshair(int moves) {
  if (!prefs.fullScreenCursor) return;
  eraseCrosshair();
  fullCursor.skip = moves;
}

void trackCrosshair(platform::WindowId window, platform::Point at) {
  constexpr int kMargin = 3;
  if (!prefs.fullScreenCursor || !FullCursorAllowed()) return;
  const platform::Rect client = platform::clientRect(window);
  if (!client.contains(at)) return eraseCrosshair();
  // In a view 200 wide x stays within 3 to 197. The inner maximum keeps the upper bound from
  // falling below the lower in a tiny view, which std::clamp does not allow.
  at.x = std::clamp(at.x, kMargin, std::max(client.right - kMargin, kMargin));
  at.y = std::clamp(at.y, kMargin, std::max(client.bottom - kMargin, kMargin));
  if (!fullCursor.erased) {
    if (at.x != fullCursor.x || at.y != fullCursor.y) FullCursorDraw(kCrosshairMove, at.x, at.y);
  } else if (fullCursor.skip == 0) {
    FullCursorDraw(kCrosshairStart, at.x, at.y);
  } else if (fullCursor.skip > 0) {
    --fullCursor.skip;
  }
}

// The state is noted before the erase. Of nested pauses only the outermost finds the crosshair
// shown, and so only that one brings it back.
CrosshairPause::CrosshairPause() : shown_(prefs.fullScreenCursor && !fullCursor.erased) {
  eraseCrosshair();
}

CrosshairPause::~CrosshairPause() {
  if (shown_ && prefs.fullScreenCursor && fullCursor.erased)
    FullCursorDraw(kCrosshairStart, fullCursor.x, fullCursor.y);
}
