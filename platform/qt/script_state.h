// What boxes, dialogs and menus ask of a running script.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/script.h"

namespace platform::script {

bool isRunning();

Answer answerBox(Icon, Buttons, const std::string& caption, const std::string& text);
int takeMenuChoice();  ///< 0: none
std::optional<FileAnswer> takeFiles();
std::optional<Colour> takeColour();

/// A dialog has appeared: the next planned steps are its own. It is left by its way out once they
/// are done and it still stands there.
void driveDialog(WindowId dialog, const std::string& title);

}  // namespace platform::script
