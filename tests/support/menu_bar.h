// The way of a person's hand up to the menu bar or the toolbar, and back.
#pragma once

#include <algorithm>

#include "editor/shell/frame/frame.h"
#include "editor/shell/menus/accelerators.h"
#include "editor/shell/menus/menu_bar.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "platform/script.h"

namespace person {

/// The desktop's own pointer, in pixels of the view: all windows hear where it goes.
inline void moveHand(platform::Point pixel) {
  platform::setMousePosition(platform::toScreen(activeWindow(), pixel));
  platform::script::settle();
}

/// Where the pointer is, or the nearest to it that a zoom has left in sight.
inline platform::Point pixelOfHand() {
  const platform::Rect view = platform::clientRect(activeWindow());
  return {std::clamp(ViewPixelX(Ui->mouseX), 1, std::max(view.right - 2, 1)),
          std::clamp(ViewPixelY(Ui->mouseY), 1, std::max(view.bottom - 2, 1))};
}

/// Out over the upper edge of the drawing.
inline void goToMenuBar() {
  const platform::Point from = pixelOfHand();
  for (const int height : {from.y / 2, 6, 3, 0, -50}) moveHand({from.x, height});
}
constexpr platform::Point kBelowMenu{200, 100};  ///< so far a menu hangs down over the drawing

inline bool isInBars(int command) {
  return platform::hasItem(menuBar(), command) || std::ranges::count(toolbarCommands(), command);
}
/// Other commands are given with the pointer in place, by a key or in the popup that opens there.
inline bool needsBars(int command) { return isInBars(command) && keyNameOf(command).empty(); }

/// As long as this lives the hand is up there; then it comes back to where it was.
class WayToBars {
 public:
  explicit WayToBars(bool isTaken) {
    if (!isTaken || !Ui || !UiView) return;  // in a sheet nothing follows it
    window_ = activeWindow();
    from_ = pixelOfHand();
    goToMenuBar();
  }
  ~WayToBars() {
    if (window_ && activeWindow() == window_ && Ui && UiView) moveHand(kBelowMenu), moveHand(from_);
  }
  WayToBars(const WayToBars&) = delete;
  WayToBars& operator=(const WayToBars&) = delete;

 private:
  platform::WindowId window_ = nullptr;
  platform::Point from_;
};

}  // namespace person
