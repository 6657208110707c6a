// Whether the design check will have nothing against the pads of new wires.
#pragma once

#include <vector>

#include "editor/edits/judged_objects.h"
#include "editor/placer/room/obstacle_tree.h"

class WireRoom final : Judged {
 public:
  explicit WireRoom(const IndexedBoard& board) : Judged(board) { PlTreeClose(); }
  ~WireRoom() { PlTreeClose(); }

  /// Finds the connections from now on as the open edit has them.
  void reload(const std::vector<int>& connections) const;

  /// Whether a wire that the open edit has created may stand, with the tracks that lead to it. It
  /// is in the way of the next ones then.
  bool take(int wire, int net, const std::vector<int>& leads);

 private:
  bool padsFit() const;
  bool tracksFit(const std::vector<int>& leads) const;

  std::vector<UrObjEntry> pads() const override { return judged_; }
  std::vector<UrObjEntry> drawings() const override { return {}; }
  /// Tracks meet the new pads alone, pads meet everything.
  void gatherNearSpan(const DbConn&, int, int, MzGatherList& list) const override {
    list = judged_;
  }
  void gatherNearBox(const Extents& box, int objClass, int layer,
                     MzGatherList& list) const override {
    Judged::gatherNearBox(box, objClass, layer, list);
    list.insert(list.end(), taken_.begin(), taken_.end());
  }

  MzGatherList judged_, taken_;
};
