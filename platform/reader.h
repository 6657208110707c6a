// Windows to read in: help and reports. Each has a title of its own and stays open beside the
// program's other windows until somebody closes it.
#pragma once

#include <functional>
#include <string>

namespace platform {

/// Shows a text as it stands, in a window that may be open already.
void showText(const std::string& title, const std::string& text);

/// Shows a page written in Markdown; `follow` gets the target of a link that is clicked.
/// Alt+Left goes back to the page before.
void showPage(const std::string& title, const std::string& page,
              const std::function<void(const std::string& target)>& follow);

void closeReader(const std::string& title);

/// What the window shows, without its markup; empty when it is closed.
std::string readerText(const std::string& title);

}  // namespace platform
