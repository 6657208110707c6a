// The ratsnest of the place window: each net's connections, reduced to their two ends.
//
// The lists are made from the board as the open edit has it, and made anew on demand after
// PairClose. A net with more than kMaxPairs connections has none.
#pragma once

#include <vector>

#include "editor/placer/phases.h"
#include "zibdb/drawing.h"
#include "zibdb/numbers.h"

constexpr int kPairsMarked = 0x2;  ///< in a list's flags: the selection pulls on this net

/// The pairs of one net. It may grow when the net is reconnected.
struct NetPairs {
  int flags = 0;  ///< NetFlag, kPairsMarked
  std::vector<RatsnestPair> pairs;
};

int PairInit();  ///< 1
void PairClose();

// Into `list`, pairs from index 0, at most kMaxPairs.
/// Those that begin at the component; with `bothEnds` also those that end there.
void PairCollect(int component, PairList* list, int bothEnds);
void PairNetCollect(int net, PairList* list);
void PairPinCollect(int component, int pin, PairList* list);
void PairGateCollect(int component, int pin, PairList* list);  ///< at any pin of that pin's gate

/// Marks the nets with a pair that leaves the selection, and copies them for a drag. How many.
int PairSelect(const Selection& selection);
/// The marked nets after the selection has gone `total` from where it was selected; how many pairs.
int PairDrag(Point total, Point step, bool allPairs, PairList* list);
void PairUpdate();  ///< reconnects the marked nets for the places that their components have now

const std::vector<NetPairs>& PairSelectedLists();  ///< by net; without pairs unless it is marked
const Selection& PairSelection();

void PairDump(const char* title, int net, const NetPairs& list);
