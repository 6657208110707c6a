// What a text on the board says, and which of it the stroke font can draw.
#pragma once

#include <string>
#include <string_view>

#include "zibdb/records.h"

/// In the form that other programs read; cut where it is too long.
void setLetters(DbText& text, std::string_view letters);

/// Those that are drawn as a box, each once.
std::string lettersWithoutStrokes(std::string_view text);
