// The component tool: picks components, free vias and test points, and works on what it holds.
#pragma once

int CompTool(int event);          ///< while nothing is picked
int CompToolChoice(int command);  ///< the mode while something is

void startCompDrag();         ///< the picked components follow the pointer from where it is now
void showSelectionSummary();  ///< in the prefix of the status line
int addedCompId();            ///< of the component that the open edit adds, else 0
