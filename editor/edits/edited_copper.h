// What the open edit changes of the copper, and of what copper must keep clear of.
//
// An edit also holds what it leaves as it was: a part that was picked and put back, connections
// that came along with it. Whoever judges an edit asks here what is other than the board has it.
#pragma once

#include <vector>

#include "zibdb/overlay.h"
#include "zibdb/pin.h"

bool isNewRecord(const AltView& entry);  ///< the tables do not have it

/// The entries of components, connections, obstacles, texts, padstacks, footprints or layers that
/// change copper or how near it may be. A component counts when it is new or goes, or has other
/// pads, or has them elsewhere.
std::vector<AltView> copperChanges(int kind);
std::vector<int> changedCopper(int kind);  ///< those that stay: their ids

std::vector<int> netsWithOtherSpacing();
/// As the edit leaves them. They may lie on copper of their former net.
std::vector<Pin> pinsWithOtherNet();
