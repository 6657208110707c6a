// The board before an edit is stored, and what is still said about the edit after that.
#pragma once

#include <functional>

/// Meanwhile all who read through the open edit find the board as it is stored. Nothing may be put
/// into the edit, and no level may be opened or ended.
void withEditHidden(const std::function<void()>& look);

/// Markers, connections, components and obstacles that this writes to the tables go with the Undo
/// of the last edit.
void joinLastEdit(const std::function<void()>& write);

bool hasLastEdit();  ///< there is one, and Undo has not taken it back

/// Of what Undo takes back next. Each edit of a board has its own, so has each Undo, and so has
/// having nothing to undo any more.
unsigned numberOfLastEdit();
