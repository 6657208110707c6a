// Other programs: finding them, starting them, and the form of their command lines.
//
// Programs come from where the suite is installed or from the search path, never from the
// working folder, for that is where other people's boards lie. Arguments go to them as they
// are; no shell reads them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// The full path of a program, "" when there is none. "TOOL.EXE" also finds "tool".
std::string findProgram(std::string_view name);

/// Starts the program of that path without waiting for it. Its process id, 0 when it cannot start.
int startProgram(const std::string& path, const std::vector<std::string>& arguments);

/// The exit status of the program that was started last; nothing while it runs.
std::optional<int> statusOfLastProgram();

/// The length of the argument at the start of `text`. It ends at a blank outside double quotes or
/// at any control character.
size_t argumentLength(std::string_view text);

/// An argument without the quotes around it; \" is a quote that belongs to it.
std::string argumentText(std::string_view written);

/// All arguments of a command line.
std::vector<std::string> splitArguments(std::string_view commandLine);

/// The command line that gives these arguments again when it is split.
std::string joinArguments(const std::vector<std::string>& arguments);

}  // namespace platform
