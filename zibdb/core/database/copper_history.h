// The tracks and vias that a board once had, and has no more.
//
// Two people go on with copies of one board, and then one takes in what the other has done. What
// only one side has may be new there, or taken up here since: this tells which. It goes with the
// board's file.
//
// Both may also lay the same track, and one of them takes it up again. That says nothing of the
// other's. So each piece that is new at a save bears the uid of that state of the board, which no
// other copy gives, and a copy knows which states it has come through.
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
  int32_t net;     ///< by its uid, as the layer is: numbers and names change; 0: a via
  int32_t layer;
  int32_t state = 0;  ///< the first that had it; 0: any copy may have it from here

  bool isVia() const { return width == 0; }
};

using TakenUp = std::vector<FormerCopper>;

struct CopperHistory {
  TakenUp takenUp;              ///< and not laid again; the latest last
  TakenUp present;              ///< what lay there when it was last noted
  std::vector<int32_t> states;  ///< that this board or a merged one has come through
};

/// What lies there now may be in a copy: the board has just come from its file.
void beginCopperHistory();
/// Before others get the board, and before it changes by what they did.
void noteTakenUp();
/// After a merge: adds what the other side has taken up, also where it has stayed. That is settled.
void joinHistories(const CopperHistory& other);

/// What one side has taken up that the other may have from there, and has not taken up.
TakenUp takenUpSince(const CopperHistory& one, const CopperHistory& other);

// As records that the file has besides those of the tables.
void writeCopperHistory(const std::function<void(void* record)>& write);
/// Whether the record was of that kind.
bool readCopperHistory(const void* record, CopperHistory& history);
