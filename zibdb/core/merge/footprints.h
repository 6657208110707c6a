// The file's padstacks, footprints and packages.
//
// In a file every part stands on a copy of its footprint. Such copies are taken back to what they
// were made from, and parts get new ones once all is merged.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "zibdb/core/merge/drawings.h"
#include "zibdb/core/merge/merging.h"

class FootprintMerge {
 public:
  FootprintMerge(Merging& merge, DrawingMerge& drawings) : merge_(merge), drawings_(drawings) {}

  void padstack(DbThru& record);
  void footprint(DbSym& record);
  void matchEarlyCopies();  ///< once the file has no more footprints
  void package(DbPack& record);

  /// Of the file's footprints, by position: nothing when it is no copy, else whether it is its
  /// original as seen from below, if that can be told.
  const std::optional<bool>* copy(int position) const {
    const auto copy = copies_.find(position);
    return copy != copies_.end() ? &copy->second : nullptr;
  }

 private:
  int createPadstack(const DbThru& record, const char* name);
  int padstackOfPad(int id);
  std::optional<bool> isFromBelow(int copy, int original) const;
  int counterpartOfCopy(const DbSym& record) const;
  int footprintOfVias(const DbSym& record) const;
  int footprintToUpdate(const DbSym& record) const;

  Merging& merge_;
  DrawingMerge& drawings_;
  struct Padstack {
    DbThru record;
    std::string name;
  };
  std::vector<Padstack> padstacks_{1};            ///< of the file, by position
  std::vector<std::vector<DbSymPad>> pads_{1};    ///< of its footprints
  std::set<int> merged_;                          ///< footprints of the board that came from there
  std::vector<std::pair<int, int>> earlyCopies_;  ///< with their originals, which come later
  std::map<int, std::optional<bool>> copies_;     ///< the file's by position
};
