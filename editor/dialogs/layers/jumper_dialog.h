#pragma once

namespace dialogs {

/// Whether the first layer of the open edit is a jumper layer; else the person is told what to do.
bool isEditingJumperLayer();
/// For all layers of the open edit.
bool runJumperDialog();

}  // namespace dialogs
