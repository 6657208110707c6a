// The dialogs for the units of a board, and the units that they offer.
#pragma once

#include "editor/dialogs/forms/form.h"

void DisplayUnitsDialog();
void WorkspaceDialog();

extern const dialogs::Option kDisplayUnits[5];
void chooseReadableUnit();  ///< a board that has none of them gets one
