// The dialogs behind the commands of the Options menu.
#pragma once

void SystemSettingsDialog();
void DistanceDialog();
void BackupDialog();
int RoutingPassDialog();  ///< 1 when the pass was changed

// Each opens the window that was chosen.
void SheetPicker();
void WindowPicker();
void StrategyPicker();

int DebugMenuCommand(int command);  ///< 1 when it was one of the debug menu
