// The messages with which tools, sheets and dialogs alike tell in the status line how an edit goes.
#pragma once

namespace shared_text {

enum : int {
  kNoUseHere = 30065,
  kChanged = 30066,
  kCancelled = 30067,
  kEditing = 30069,
  kAdding = 30070,
  kDeleting = 30071,
};

}  // namespace shared_text
