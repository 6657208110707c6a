// The file's settings, and which of the board's layers its layers are.
#pragma once

#include <set>
#include <vector>

#include "zibdb/core/merge/merging.h"

/// The file's unit and grids become those of the board, before anything else.
void takeTechnology(const FileScope& file);

class LayerMerge {
 public:
  explicit LayerMerge(Merging& merge) : merge_(merge) {}

  void fanout(const dbView& from);
  void strategy(DbSf& record);
  void layer(DbLev& record);
  void pairNewLayers();  ///< once the file has no more of them
  void colorRule(DbColor& record);

  /// The file has copper there: tells when the layer serves something else on the board.
  void warnOfOtherUse(int layer);
  bool isUnusedInFile(int layer) const { return unusedInFile_.contains(layer); }

 private:
  Merging& merge_;
  std::vector<int> newLayers_;
  std::set<int> usedOtherwise_;  ///< layers that the file uses, with or without a plane
  std::set<int> unusedInFile_;
};
