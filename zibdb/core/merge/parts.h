// The file's components: each updates its namesake, or the free via in its place, or is new.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "zibdb/component_names.h"
#include "zibdb/core/merge/footprints.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/core/merge/places.h"

class PartMerge {
 public:
  PartMerge(Merging& merge, FootprintMerge& footprints, DrawingMerge& drawings)
      : merge_(merge), footprintsOfFile_(footprints), drawings_(drawings) {}

  void component(DbComp& record);
  void joinClusters();         ///< once the file has no more components
  void putFirstNames() const;  ///< the same, for the schematic
  /// Once all records are merged: gives parts what they own.
  void finish();

  /// Those that only the board has given other nets.
  std::set<Pin> pinsOfBoard() const;
  /// Whether the part at that position of the file brings that property of the schematic.
  bool takesField(int position, int number) const;
  /// What the file's id of a component is here; 0 none.
  int32_t uidOf(int32_t uidInFile) const;

 private:
  bool isBack(int position) const;
  int componentToUpdate(DbComp& record);
  void reportNew(const std::string& name) const;
  int viaToUpdate(const DbComp& record);
  void settle(int id, DbComp& record, bool isOnBottom);
  void putBack(int id, const DbComp& placed) const;
  void settleFields(int id, int value, const Changed& others);

  Merging& merge_;
  FootprintMerge& footprintsOfFile_;
  DrawingMerge& drawings_;
  std::map<int, DbComp> stayInPlace_;   ///< that only the board has moved, as they are there
  std::map<int, bool> cameFromFile_;    ///< and whether it is on the bottom there
  std::map<int, PadsOfPart> keepPads_;  ///< that only the board has changed
  std::vector<PartNames> formerNames_;
  std::vector<DrawingOfPart> stayDrawn_;  ///< as only the board has them
  std::set<int> keepFields_;              ///< positions in the file
  std::map<int32_t, int32_t> uids_;       ///< by those of the file
  struct Cluster {
    int component, fileHead, formerHead;
    bool stays;
  };
  std::vector<Cluster> clusters_;
  std::optional<Places> formerVias_;  ///< free ones
  std::string lastViaName_[2];        ///< of free vias, of test points
};
