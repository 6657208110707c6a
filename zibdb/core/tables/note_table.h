// The notes of a database: free texts that a board carries.
#pragma once

#include <string>
#include <vector>

struct NoteTable {
  std::vector<std::string> texts;
};
