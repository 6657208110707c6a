// What is still said about an edit after it was stored.
#pragma once

#include <functional>

/// Markers, connections, components and obstacles that this writes to the tables go with the Undo
/// of the last edit.
void joinLastEdit(const std::function<void()>& write);

bool hasLastEdit();  ///< there is one, and Undo has not taken it back

/// Of what Undo takes back next. Each edit of a board has its own, so has each Undo, and so has
/// having nothing to undo any more.
unsigned numberOfLastEdit();
