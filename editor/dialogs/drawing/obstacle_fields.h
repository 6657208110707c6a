// What the dialogs for obstacles and texts share.
#pragma once

#include "editor/base/lookups.h"
#include "editor/dialogs/forms/record_edit.h"

namespace dialogs {

using ObstacleEdit = RecordEdit<DbObs>;

/// With the kinds that a person can give; another one shows no entry.
void describeKindList(Form& form, std::optional<int> kind, int enabled = 1);

// Both change the entries at once, to be kept or dropped with the caller's level.
void runPourOptionsDialog(const ObstacleEdit& edit);
void runAttachDialog(const ObstacleEdit& edit);

/// The component through which an obstacle or a text of that owner lies on the board; 0 none.
int placingComponent(const AltView& entry, int owner);

}  // namespace dialogs
