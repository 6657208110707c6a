// The phases of automatic placement. They know no windows.
//
// Each writes into the open edit, and moves only components that the edit holds and that are
// neither locked nor fixed nor free vias. Escape ends a phase early; what it has reached stays.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// A byte for each component id, 1 when it is selected. For a phase, an empty one selects all.
using Selection = std::vector<uint8_t>;

inline bool isSelected(const Selection& selection, int component) {
  return selection.empty() || (component < int(selection.size()) && selection[component]);
}

/// What a pass of the placement strategy (DbPs) runs.
enum PlacePhase : int16_t {
  kPhaseAssignClusters = 1,
  kPhasePlaceClusters = 2,
  kPhasePlaceComponents = 4,
  kPhaseSwapComponents = 16,
  kPhasePack = 32,
  kPhaseClassify = 64,
  kPhaseSwapPins = 128,
  kPhaseRename = 256,
  kPhasePlaceMemories = 512,
};

enum PlacePassState : int16_t {
  kPlacePassOn = 0x1,
  kPlacePassDone = 0x2,
  kPlacePassQuickLengths = 0x4,  ///< a net is measured by the box around its pins
  kPlacePassOption2 = 0x8,       ///< no phase asks for it
};

enum PlaceOption : int16_t {
  kNoSwapAfterMatrix = 0x100,
  kMatrixMayOverlap = 0x200,
};

enum RenameDirection : uint8_t {
  kRenameUpwards = 1,
  kRenameDownwards = 2,
  kRenameLeftwards = 4,
  kRenameRightwards = 8,
};

// The annealers. `moves`: trials for each component or cluster at each temperature. `cooling`, 0
// to 100: the more, the slower. 0 when the board has no component.
int ClusterAssign(const Selection& selection, int moves, int cooling, int clusterCount);
int ClusterPlace(const Selection& selection, int moves, int cooling);
int PlaceComponents(const Selection& selection, int moves, int cooling, int state);

/// Sets the clusters of memories out in rows and columns, and locks them.
int MemoryPlace(const Selection& selection, int state);

/// Walks components a few grid steps to where they line up and leave channels free.
void PackComponents(const Selection& selection);

/// Exchanges equivalent pins where that uncrosses the ratsnest.
void SwapPins(const Selection& selection);

/// Strategies may name this phase; it changes nothing.
inline void SwapComponents(const Selection&, int /*state*/) {}

/// Numbers the components of each prefix in reading order; those not selected keep their names.
/// It sorts the components, so their ids change. It needs no open edit.
void RenameComponents(int primaryDir, int secondaryDir, const Selection& selection = {});

void ClassifySym(int footprint);  ///< by the grid of its pins; stores the class outside any edit
void PlClassify();                ///< every footprint

/// The components to place next, best first, from list[0] on; how many. Those of the open edit
/// are ranked when it has any that wait, else all.
int PlNext(int* list, int most);

/// Shoves aside what stands in the way of the edit's components. 0: nothing has changed.
int PlClearAlt();
