// The copy of a board that is written when the editor must end without asking anybody.
//
// A rescue replaces no file: it is "Backup0.zib", else "Backup0-2.zib" and so on, beside the board
// or, where that fails, in the person's own folder. A hidden note beside it names its board, so
// that whoever opens that board next is told. Both go once the rescued work has been saved.
#pragma once

#include <string>

/// Calls `write` with one free name after the other until it succeeds. That name, or "".
std::string writeRescue(bool (*write)(const char* path));

void tellOfRescues(const std::string& board);  ///< those that are newer than its file
void takeUpRescue(const std::string& rescue);  ///< the open board has come from it; "": from none
void boardIsSaved(const std::string& board);
