#include "editor/shell/dispatch/modes.h"

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/views/graphic_view.h"
#include "zibdb.h"

ModeSlots Mode;

namespace {

/// By way of the window, which makes itself current for it.
void tellMode(void* window, int command) {
  if (window)
    platform::sendMessage(window, platform::WM_COMMAND, command);
  else
    Mode.choice(command);
}

}  // namespace

bool isEditing() { return Mode.choice || AltGetDepth() > 0; }

void endModeOf(void* window) {
  // A zoom mode that ends uncovers the edit below it, which has to hear of it, too.
  ChoiceHandler told = nullptr;
  while (Mode.choice && Mode.choice != told) {
    told = Mode.choice;
    tellMode(window, IDM_LET_GO);
  }
  // What found no room is on the pointer now, and goes back from there.
  if (Mode.choice && AltGetDepth() > 0) tellMode(window, IDM_LET_GO);
  Mode = {};
  UStatusSetPrefix("");
}

void UEndCommand() {
  const bool wasReady = UiView && UiView->allocated;
  endModeOf(activeWindow());
  if (wasReady) takeUpWaitingView();  // the mode has had it rebuilt
}

bool storeWhatRests() {
  if (!Mode.choice || UDIsOpen()) return true;
  Mode.lacksRoom = false;
  tellMode(activeWindow(), IDM_SYNC);
  if (Mode.lacksRoom && Ui->followsPointer) tellMode(activeWindow(), cmd::kFollowPointer);
  return !Mode.lacksRoom;
}

void UChoiceRefresh() {
  if (Mode.choice) tellMode(activeWindow(), IDM_RELEASE);
}
