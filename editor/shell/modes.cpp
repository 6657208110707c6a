#include "editor/shell/modes.h"

#include "editor/shell/commands.h"
#include "editor/shell/frame.h"
#include "editor/shell/status.h"

ModeSlots Mode;

namespace {

/// By way of the active window, which makes itself current for it.
void tellMode(int command) {
  if (void* const child = activeWindow())
    platform::sendMessage(child, platform::WM_COMMAND, command);
  else
    Mode.choice(command);
}

}  // namespace

void UEndCommand() {
  // A zoom mode that ends uncovers the edit below it, which has to hear of it, too.
  ChoiceHandler told = nullptr;
  while (Mode.choice && Mode.choice != told) {
    told = Mode.choice;
    tellMode(IDM_LET_GO);
  }
  Mode = {};
  UStatusSetPrefix("");
}

void UChoiceRefresh() {
  if (Mode.choice) tellMode(IDM_RELEASE);
}
