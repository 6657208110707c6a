// The gate: every edit that a person finishes goes through here into the board.
//
// Windows hear of it before and after, one step of Undo is kept, and with online checks on, what it
// has touched is checked and marked (new_conflicts.h). Who commits a level otherwise says why
// beside that line.
#pragma once

#include <functional>

/// Commits the open edit.
void commitEdit();
/// The same for who holds the level: `store` keeps it.
void commitEdit(const std::function<void()>& store);
