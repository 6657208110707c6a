// What lies in the tables and belongs in no file: a component that still hangs on the pointer (it is
// there only to have its id), and the copies of footprints that no component has any more, which
// stay in memory for Undo.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "zibdb/records.h"

class LeftOut {
 public:
  LeftOut();

  bool holds(int kind, int id) const { return !idsInFile_[kind].empty() && !idsInFile_[kind][id]; }
  int countOf(int kind) const;

  /// Takes the record's references to the ids that components and footprints have in the file.
  void renumber(int kind, void* record) const;

 private:
  /// 0 for what is left out; empty for kinds that the file holds as they are.
  std::array<std::vector<int16_t>, 32> idsInFile_;
};
