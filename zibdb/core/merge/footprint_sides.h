// On which side of the board the components' own footprints in a file lie.
//
// A merge takes components back to the footprints that theirs were copied from, and mirrors those
// anew. Components do not tell whether that is needed: some footprints are drawn for the bottom.
#pragma once

#include <cstdlib>
#include <optional>
#include <vector>

#include "zibdb/records.h"

class FootprintSides {
 public:
  void notePadstack(const DbThru& record) {
    uint32_t& layers = layersOf_.emplace_back();
    for (int i = 1; i <= kMaxLayers; i++)
      if (record.level[i].shape != kShapeNone) layers |= 1u << i;
  }
  void note(int position, const DbSym& record) {
    pads_.resize(position + 1);
    pads_[position].assign(record.pad + 1, record.pad + 1 + record.padCount);
  }
  /// Whether a copy is its original as seen from below; nothing where both look the same.
  std::optional<bool> isFromBelow(int copyId, int originalId) const {
    if (originalId <= 0 || originalId >= std::ssize(pads_)) return {};
    const std::vector<DbSymPad>&copy = pads_[copyId], &original = pads_[originalId];
    for (size_t i = 0; i < std::min(copy.size(), original.size()); i++) {
      if (layersOf(copy[i]) != layersOf(original[i])) return true;
      if (copy[i].x != 0 && std::abs(copy[i].x) == std::abs(original[i].x))
        return copy[i].x != original[i].x;
    }
    return {};
  }

 private:
  uint32_t layersOf(const DbSymPad& pad) const {
    return size_t(pad.padstack) < layersOf_.size() ? layersOf_[pad.padstack] : 0;
  }

  std::vector<uint32_t> layersOf_{0};  ///< by padstack
  std::vector<std::vector<DbSymPad>> pads_;
};
