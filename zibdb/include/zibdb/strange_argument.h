// Programs of the suite refuse what they would otherwise leave unread: somebody may rely on it.
#pragma once

#include <string>
#include <string_view>

/// What a program that knows these switches and takes up to five files cannot follow, in words; ""
/// when there is nothing. After ParseArgs.
std::string strangeArgument(std::string_view switches, int files);
