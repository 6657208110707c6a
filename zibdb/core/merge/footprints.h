// The file's padstacks, footprints and packages.
//
// In a file every part stands on a copy of its footprint. Such copies are taken back to what they
// were made from, and parts get new ones once all is merged.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "zibdb/core/merge/drawings.h"
#include "zibdb/core/merge/merging.h"

class FootprintMerge {
 public:
  FootprintMerge(Merging& merge, const LayerMerge& layers, DrawingMerge& drawings)
      : merge_(merge), layersOfFile_(layers), drawings_(drawings) {}

  void padstack(DbThru& record);
  void footprint(DbSym& record);
  void matchEarlyCopies();  ///< once the file has no more footprints
  void package(DbPack& record);

  /// Whether a copy in the file is its original as seen from below; nothing where both look the
  /// same, or when it is no copy. Parts do not tell, for some footprints are drawn for the bottom.
  std::optional<bool> isFromBelow(int copy) const;
  /// That of the board, for a copy in the file that has other pads than its original; else 0.
  int originalOfChanged(int copy) const;

 private:
  void standFor(const DbThru& via);
  int putPadstack(int id, const DbThru& record);  ///< 0: a new one
  int padstackOfPad(int id);
  int counterpartOfCopy(const DbSym& record) const;
  int footprintOfVias(const DbSym& record) const;
  int footprintToUpdate(const DbSym& record) const;

  Merging& merge_;
  const LayerMerge& layersOfFile_;
  DrawingMerge& drawings_;
  std::vector<DbThru> padstacks_ = std::vector<DbThru>(1);  ///< of the file, by position
  std::vector<std::vector<DbSymPad>> pads_{1};              ///< of its footprints
  std::vector<int> originals_{0};                 ///< of those; itself for a copy that has none
  std::set<int> merged_;                          ///< footprints of the board that came from there
  std::map<int, int> changedCopies_;              ///< by position, and their originals'
  std::vector<std::pair<int, int>> earlyCopies_;  ///< with their originals, which come later
};
