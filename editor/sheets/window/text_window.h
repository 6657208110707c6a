// What the window procedures of sheets and of the query window do alike.
#pragma once

#include <optional>

#include "platform/windows.h"
#include "zibdb/views.h"

/// The window is current meanwhile. It shows no board, so it hands the cursor back as it came.
class TextWindowTurn : public ScopedWindow {
 public:
  explicit TextWindowTurn(WinBlock* block) : ScopedWindow(withCursor(block)) {}

 private:
  static WinBlock* withCursor(WinBlock* block) {
    if (block) WinCopyShared(nullptr, nullptr, Ui, &block->record);
    return block;
  }
};

/// Help on the window's parts, and its drawn menu items. Nothing: the message is not done with.
std::optional<intptr_t> onHelpOrMenu(platform::WindowId, int message, intptr_t wParam,
                                     intptr_t lParam);

/// Whether this message of the right or middle button is that of the one that lets go.
bool isLetGoButton(int message);

/// Posts the scrolling that a pan command stands for; false for other commands.
bool postPan(platform::WindowId, int command);

bool frameTakes(int command);  ///< the library manager first, while it is open
void beepUnusedKey();
