// What judges an edit looks at: some objects of the board, in front of all the others.
#pragma once

#include <set>

#include "editor/clearances/board_index.h"
#include "zibdb/copper.h"
#include "zibdb/pin.h"

/// Copper by its ids. Whatever belongs to a part counts with it.
struct CopperObjects {
  std::set<int> parts, obstacles, texts, tracks;
  std::set<Pin> pads;  ///< of parts that do not count as a whole

  bool isEmpty() const {
    return parts.empty() && obstacles.empty() && texts.empty() && tracks.empty() && pads.empty();
  }
  /// All but tracks.
  bool has(const UrObjEntry& object) const {
    switch (object.kind) {
      case kPadEntry:
        return parts.contains(object.id) || pads.contains({object.id, object.sub});
      case kObstacleEntry:
        return parts.contains(object.sub) || obstacles.contains(object.id);
      case kTextEntry:
        return parts.contains(object.sub) || texts.contains(object.id);
      default:
        return false;
    }
  }
};

/// Around all that they have, but for records that the open edit has created.
Extents copperBoxOf(const CopperObjects& objects, CopperQuery::State state = CopperQuery::kStored);

/// The board, of which some objects are judged.
class Judged : public CheckScope {
 public:
  explicit Judged(const IndexedBoard& board) : board_(board) {}

  bool isWholeBoard() const override { return true; }
  std::vector<int> connections() const override { return {}; }
  std::vector<UrObjEntry> pads() const override { return board_.pads(); }
  std::vector<UrObjEntry> drawings() const override { return board_.drawings(); }
  void gatherNearSpan(const DbConn& connection, int first, int last,
                      MzGatherList& list) const override {
    board_.gatherNearSpan(connection, first, last, list);
  }
  void gatherNearBox(const Extents& box, int objClass, int layer,
                     MzGatherList& list) const override {
    board_.gatherNearBox(box, objClass, layer, list);
  }
  uint8_t* marks(int connection) const override { return board_.marks(connection); }
  void replace(int id, const DbConn& changed) const override { board_.replace(id, changed); }

 protected:
  const IndexedBoard& board_;
};
