// What of a merged board is its own and what came with the file, and in which nets the pins are
// now.
//
// A pin is in the net that the file has it in. A net that goes on at pins for which the file does
// not speak is *shared*: the file can not show all of it, so a pin that it has in no net stays
// there.
#pragma once

#include <map>
#include <set>
#include <utility>

#include "zibdb/board_tables.h"
#include "zibdb/copper_claim.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/pin.h"

class Origins {
 public:
  Origins();

  // While the file is being read.
  void noteUpdate(int component);  ///< before the file's record takes its place
  /// While the part is as the file has it, before its place or pads of the board come back.
  void notePlaceInFile(int component) { notePads(component, padsInFile_); }
  /// The file has this drawing of the board itself; `isNew`: the board had not.
  void noteDrawing(int obstacle, bool isNew) {
    drawnByFile_.emplace(ObsGetPtr(obstacle)->uid, isNew);
  }

  void keepNets(const std::set<Pin>& swapped) { swapped_ = swapped; }

  /// Once all connections are in the table.
  void readNets();
  /// A library has none.
  bool hasNetsOfFile() const { return !inFile_.empty(); }

  bool lacksParts() const;  ///< the file, of those that the board had

  bool isFormer(int connection) const { return connection <= connections_; }
  bool isNewPart(int component) const { return component > components_; }
  bool isOfFile(int component) const;
  bool isDrawnByFile(int obstacle) const { return drawnByFile_.contains(ObsGetPtr(obstacle)->uid); }

  bool speaksFor(Pin pad) const;  ///< whether the file tells in which net it is
  bool isShared(int net) const { return shared_.contains(net); }
  int netNow(Pin pad) const;
  int netBefore(Pin pad) const { return netIn(onBoard_, pad); }
  bool isNetInFile(Pin pad) const { return inFile_.contains(pad); }
  template <class Visit>
  void eachPinInNets(Visit visit) const {  ///< with a net that it was in
    for (const std::map<Pin, int>* known : {&onBoard_, &inFile_})
      for (const auto& [pad, net] : *known) visit(pad, net);
  }

  // In which the file's copper was on the board, if it lay there already.
  CopperClaim::FormerNet formerNet(Pin pad) const;
  CopperClaim::FormerNet formerNet(const Placed& drawn) const;
  /// Where a pad of the board was before the file's part took its place; null for others.
  const PlacedPad* formerPlace(Pin pad) const { return placeIn(updatedPads_, pad); }
  bool hasMoved(Pin pad) const;  ///< or has another shape; for those with a former place
  /// Where the file has a pad of a part that keeps its place or pads of the board; null for others.
  const PlacedPad* placeInFile(Pin pad) const { return placeIn(padsInFile_, pad); }
  bool staysInPlace(int component) const { return placeInFile({component, 1}) != nullptr; }

 private:
  using PlacedPads = std::map<Pin, PlacedPad>;

  static void notePads(int component, PlacedPads& pads);
  bool hasMoved(int component) const;
  static const PlacedPad* placeIn(const PlacedPads& pads, Pin pad) {
    const auto place = pads.find(pad);
    return place != pads.end() ? &place->second : nullptr;
  }
  static int netIn(const std::map<Pin, int>& nets, Pin pad) {
    const auto net = nets.find(pad);
    return net != nets.end() ? net->second : 0;
  }

  const int connections_, components_;  ///< those of the board come first
  std::map<int, DbComp> updatedParts_;  ///< as they were
  PlacedPads updatedPads_, padsInFile_;
  std::map<int32_t, bool> drawnByFile_;  ///< by unique id
  std::map<Pin, int> inFile_, onBoard_;  ///< nets of pins
  std::set<int> shared_;
  std::set<Pin> swapped_;  ///< and stay in their nets
};
