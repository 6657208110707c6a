// The file's padstacks, footprints and packages.
//
// Every part has a footprint of its own, made from one of the board, which new parts get. Both come
// from the file, unless it has not changed them.
#pragma once

#include <cstddef>
#include <set>
#include <vector>

#include "zibdb/core/merge/drawings.h"
#include "zibdb/core/merge/merging.h"

/// A part's own footprint, while it has the pads of the file.
class PadsOfPart {
 public:
  explicit PadsOfPart(int part);
  void restore() const;

 private:
  const int part_;
  const bool wasOnBottom_;
  const std::vector<std::byte> footprint_;
};

class FootprintMerge {
 public:
  FootprintMerge(Merging& merge, const LayerMerge& layers, DrawingMerge& drawings)
      : merge_(merge), layersOfFile_(layers), drawings_(drawings) {}

  void padstack(DbThru& record);
  void footprint(DbSym& record);
  void package(DbPack& record);

  /// That of the board from which a part's footprint in the file was made.
  int originalOf(int position);
  /// Gives the part its own footprint of the file. It may have one already.
  void putOwn(int position, DbComp& part);
  /// Whether that is the footprint of free vias of a kind that the board lacks.
  bool isOfOtherVias(int position) const;

 private:
  void standFor(const DbThru& via);
  int putPadstack(int id, const DbThru& record);  ///< 0: a new one
  int padstackOfPad(int id);
  void read(int position, DbSym& record) const;
  int putOriginal(int position);
  int footprintOfVias(const DbSym& record) const;
  int footprintToUpdate(const DbSym& record) const;

  Merging& merge_;
  const LayerMerge& layersOfFile_;
  DrawingMerge& drawings_;
  std::vector<DbThru> padstacks_ = std::vector<DbThru>(1);  ///< of the file, by position
  std::vector<std::vector<std::byte>> footprints_{1};       ///< the same
  std::set<int> merged_;  ///< footprints of the board that came from there
};
