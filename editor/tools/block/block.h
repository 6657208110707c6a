// A block: components, obstacles, texts and pieces of track that move as one.
//
// Its records are entries of the open edit, so the whole of it is one step to undo. Its connections
// are there only as context until BlockRevert (carried_track.h). The master is the block's frame,
// with its pivot; it is in no table.
#pragma once

#include <set>

#include "zibdb/numbers.h"

void BlockCreateMasterFP();  ///< opens the edit, with an empty block
void BlockRemoveMasterFP();

/// Takes what lies inside the polygon, or with null the whole board. 1 when there is anything.
int BlockCreate(const DbObs* outline, bool breakTracks);
/// Of a connection it takes `segment`, or without `breakTracks` the routed run around that.
void BlockAddItem(int kind, int id, int segment = 0, bool breakTracks = false);
void BlockRemoveItem(int kind, int id, int segment = 0, bool breakTracks = false);
int blockPick();  ///< what is under the pointer joins or leaves; 0 when nothing is there

void blockShift(Point way);
void blockTurn();
void blockLock();
void blockDelete();
void drawBlock(int mode);

/// Writes the connections into the edit. The nets that were torn.
std::set<int> BlockRevert();
