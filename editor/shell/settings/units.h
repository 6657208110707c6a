// The unit in which a board is stored, and the one in which it is shown.
//
// The size of the stored unit limits how large a board can be and how fine its details. Converting
// a board scales all its records.
#pragma once

enum Workspace { kVeryLarge = 0, kTypical = 1, kVerySmall = 2 };
int WorkspaceClass();  ///< of the active board

/// 1 when the board has that unit now.
int ConvertToEnglish(int isMetric, int workspace);
int ConvertToMetric(int isMetric, int workspace);

/// The same with a backup before it, and with all windows on the new unit after it. 0 when the
/// board could not be backed up: the person knows, and nothing has changed.
int convertBoard(bool toMetric, int workspace);

void FormatGridValue(int value, char* text);  ///< with the twelfths that grids have: "8 1/3"
