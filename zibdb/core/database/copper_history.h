// The tracks and vias that a board once had, and has no more.
//
// Two people go on with copies of one board, and then one takes in what the other has done. What
// only one side has may be new there, or taken up here since: this tells which. It goes with the
// board's file.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

#include "zibdb/numbers.h"

/// A track, an arc or a via as it lay on the board.
struct FormerCopper {
  Point from, to;  ///< in either direction; alike for a via
  Point centre;    ///< of an arc, else `from`
  int32_t width;   ///< 0: a via
  uint32_t net;    ///< by its name, as the layer is: their numbers change; 0: a via
  uint32_t layer;

  bool isVia() const { return width == 0; }
};

using TakenUp = std::vector<FormerCopper>;

struct CopperHistory {
  TakenUp takenUp;  ///< and not laid again; the latest last
  TakenUp present;  ///< what lay there when it was last noted, in order
};

/// What lies there now may be in a copy: the board has just come from its file.
void beginCopperHistory();
/// Before others get the board, and before it changes by what they did.
void noteTakenUp();
/// Adds what the other side of a merge has taken up, also where it has stayed: that is settled.
void joinHistories(const TakenUp& others);

/// What one side has taken up, and the other has not.
TakenUp takenUpSince(const TakenUp& one, const TakenUp& other);
// As FormerCopper has them.
uint32_t nameOfLayer(int layer);
uint32_t nameOfNet(int net);

// As records that the file has besides those of the tables.
void writeCopperHistory(const std::function<void(void* record)>& write);
/// Whether the record was of that kind.
bool readCopperHistory(const void* record, TakenUp& takenUp);
