// The file's settings, and which of the board's layers its layers are.
#pragma once

#include <map>
#include <set>
#include <utility>
#include <vector>

#include "zibdb/core/merge/merging.h"

/// The file's unit and grids become those of the board, before anything else.
void takeTechnology(const FileScope& file);

class LayerMerge {
 public:
  explicit LayerMerge(Merging& merge) : merge_(merge) {}

  void fanout(const dbView& from);
  void strategy(const DbSf& record);
  void layer(DbLev& record);
  void settle();         ///< once the file has no more layers
  void putStrategies();  ///< after that
  void forgetColors() const;
  void colorRule(DbColor& record);

  /// The file has copper there, and who has changed that.
  void noteCopper(int layer, const Changed& change);
  /// Once all copper is noted: new copper of a copy takes a layer into use that the board does
  /// not use. Tells of other layers that serve something else on the board.
  void settleUses();
  bool isUnusedInFile(int layer) const { return unusedInFile_.contains(layer); }

 private:
  void update(int id, const DbLev& record);
  int add(DbLev& record);

  Merging& merge_;
  std::vector<DbSf> strategies_;
  std::vector<std::pair<int, DbLev>> ofFile_;  ///< by position, until they are settled
  std::set<int> newLayers_;
  struct Use {
    int16_t flagsInFile;
    bool hasCopper = false, hasNews = false;
  };
  std::map<int, Use> usedOtherwise_;  ///< layers that the file uses, with or without a plane
  std::set<int> unusedInFile_;
};
