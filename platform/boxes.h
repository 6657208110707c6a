// Ready-made questions: message boxes, files, colours, fonts.
//
// All of them wait for the answer, keep delivering messages, and give the focus back. Where nobody
// can see them they are written to stderr and answered with their way out.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/windows.h"

namespace platform {

enum class Icon { Information, Warning, Question, Error };
/// Enter presses the first.
enum class Buttons { Ok, OkCancel, YesNo, NoYes, YesNoCancel, NoYesCancel };
enum class Answer { Ok, Cancel, Yes, No };

/// Closing the box is Cancel where there is one, else No, else Ok.
Answer showBox(WindowId owner, Icon, Buttons, const std::string& caption, const std::string& text);

struct FileType {
  std::string name;     ///< "Board"
  std::string pattern;  ///< "*.zib", several divided by ';'
};

struct FileQuestion {
  std::string title = {};
  std::string name = {};  ///< to begin with
  std::vector<FileType> types = {};
  std::string ending = {};  ///< for names without one, with or without its point
  /// Replaced as the first type without a question: the person is at work on it.
  std::string own = {};
  /// When another type is chosen (from 1): the name to show instead of the one in the field.
  std::function<std::string(int type, const std::string& name)> typeChosen = {};
};

struct FileAnswer {
  std::vector<std::string> names;  ///< full paths; empty when nothing was chosen
  int type = 1;                    ///< the chosen entry of `types`, from 1
};

FileAnswer askFileToOpen(WindowId owner, const FileQuestion&, bool several = false);
FileAnswer askFileToSave(WindowId owner, const FileQuestion&);  ///< asks before it replaces another one

/// The custom colours are the person's own to change.
std::optional<Colour> askColour(WindowId owner, Colour now, Colour (&custom)[16]);
std::optional<Font> askFont(WindowId owner, const Font& now);

}  // namespace platform
