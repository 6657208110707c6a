// The editing mode that is running: a tool waiting for points, a drag, a batch run.
//
// A mode installs itself by writing its functions here, and whoever ends it from outside calls
// UEndCommand, so that it always sees its IDM_LET_GO. Interactive modes have a choice handler
// only; background modes have both and do one bounded piece of work at each idle step.
#pragma once

/// Sees every command before the window does. 1: it has used it, and nobody else gets it.
using ChoiceHandler = int (*)(int command);
/// One step of background work. It takes itself out when the work is done.
using BusyHandler = void (*)();

struct ModeSlots {
  ChoiceHandler choice = nullptr;
  BusyHandler busy = nullptr;
  int prompt = 0;          ///< a message: what it waits for, when that is not what the tool says
  bool lacksRoom = false;  ///< it could not store what rests when IDM_SYNC came last
};
extern ModeSlots Mode;

bool isEditing();  ///< a mode runs, or an edit is open

void UEndCommand();            ///< ends the running mode
void endModeOf(void* window);  ///< the same from a window that is being left
/// Before the board is saved: what letting go would keep is stored. What it would drop stays held.
/// False when there is no room for what rests: it goes on resting, and is in no file.
bool storeWhatRests();
void UChoiceRefresh();  ///< has it remove what it drew over the window
