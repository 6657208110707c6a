// What the rest of the layer asks about child frames.
#pragma once

#include <string>
#include <vector>

#include "platform/qt/window.h"

namespace platform {

void activate(Window& childFrame);  ///< and tells both sides
void leave(Window& childFrame);     ///< it is gone: another one becomes active

/// The keys that close and change child frames, and a person's choice of another one.
bool handledByFrames(const Message&);

struct ListedWindow {
  int command;
  std::string title;
  bool active;
};
/// What the menu of that id ends with.
std::vector<ListedWindow> windowsListedIn(int popup);
bool activateFromMenu(Window& frame, int command);

}  // namespace platform
