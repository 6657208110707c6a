// The gate: every edit that a person finishes goes through here into the board.
//
// Windows hear of it before and after, one step of Undo is kept, and with online checks on, what it
// puts too close together is marked (new_conflicts.h). Who commits a level otherwise says why
// beside that line.
#pragma once

/// Commits the open edit. `marksConflicts`: not where parts may stand anywhere, as in a placement
/// that a person is still working at.
void commitEdit(bool marksConflicts = true);
