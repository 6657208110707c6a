// The dialogs that sheets have of their own.
//
// The column rule: a field can be used when its column is selected. For one row it begins with the
// record's value, for several it begins empty, and what stays empty changes nothing.
#pragma once

#include "editor/dialogs/forms/form.h"
#include "editor/sheets/sheet.h"

using dialogs::FlagBox, dialogs::Form, dialogs::Option, dialogs::refuse;

constexpr int kNumberWidth = 5;  ///< letters

/// What Form calls `enabled`, for a field of this column.
inline int enabledFor(int column, size_t rows) { return isColumnSelected(column) ? int(rows) : 0; }

/// Runs the form under the status texts of Properties, and repaints the sheet when it is accepted.
bool runProperties(Form& form, const Form::Work& accept);
