// The file's obstacles and texts. What the board has already, but for rounding, comes no second
// time.
#pragma once

#include <cstddef>
#include <optional>
#include <set>
#include <vector>

#include "zibdb/core/merge/layers.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/core/merge/places.h"

class DrawingMerge;

inline bool isOnBottom(int part) { return CompGetPtr(part)->flags & kCompBottom; }

/// The texts and shapes of a part, while it has others.
class DrawingOfPart {
 public:
  explicit DrawingOfPart(int part);
  void restore(DrawingMerge& drawings) const;

 private:
  const int part_;
  const bool wasOnBottom_;
  std::vector<std::vector<std::byte>> shapes_;
  std::vector<DbText> texts_;
};

class DrawingMerge {
 public:
  DrawingMerge(Merging& merge, LayerMerge& layers) : merge_(merge), layersOfFile_(layers) {}

  void obstacle(DbObs& record);
  void text(DbText& record);
  /// What a footprint, or minus a component, has drawn: that of the file takes its place.
  void deleteOf(int owner);
  void finish();  ///< once the file has no more: what it has deleted goes

 private:
  template <class Drawing>
  bool mapPlace(int kind, Drawing& record) const;
  void ofBoard(DbObs& record);
  template <class Table>
  int create(typename Table::Record& record) const;
  template <class Table>
  int ofCopy(typename Table::Record& record);
  template <class Table>
  void deleteGone();
  bool isSame(int id, const DbObs& record, int net) const;
  void update(int id, const DbObs& record) const;  ///< it is the same but for net and order
  bool isTextThere(const DbText& record);

  Merging& merge_;
  LayerMerge& layersOfFile_;
  std::optional<Places> obstaclePlaces_, textPlaces_;  ///< of the board itself
  std::set<int32_t> inFile_;                           ///< unique ids
  bool bringsOutline_ = false;                         ///< of a board
};
