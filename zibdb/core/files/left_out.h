// What lies in the tables and belongs in no file: a component that still hangs on the pointer (it
// is there only to have its id), and the copies of footprints that no component has any more, which
// stay in memory for Undo.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

class LeftOut {
 public:
  LeftOut();

  bool holds(int kind, int id) const {
    const auto ids = idsInFile_.find(kind);
    return ids != idsInFile_.end() && id > 0 && ids->second[id] == 0;
  }
  int countOf(int kind) const;

  /// Takes the record's references to the ids that components and footprints have in the file.
  void renumber(int kind, void* record) const;

 private:
  template <class IsLeftOut>
  void leaveOut(int kind, IsLeftOut isLeftOut);

  /// Of the kinds that lose something; 0 for what is left out.
  std::map<int, std::vector<int16_t>> idsInFile_;
};
