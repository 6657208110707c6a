#include "editor/shell/frame/message_loop.h"

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "platform/windows.h"
#include "zibdb.h"

namespace {

/// Background work goes on back to back for as long as nothing waits, and never with a message in
/// the queue.
void runBusySteps() {
  while (Mode.busy && !platform::messageWaiting()) {
    void* const child = activeWindow();
    if (!child) ComErrInt(31257, 0);
    platform::sendMessage(child, platform::WM_COMMAND, IDM_IDLE);
    UserActive = 1;
  }
}

}  // namespace

int runMessageLoop() {
  platform::Message message;
  while (platform::getMessage(message)) {
    platform::dispatchMessage(message);
    if (!platform::messageWaiting()) {
      readProgramMessages();
      sendToFrame(IDM_IDLE);
    }
    runBusySteps();
    UClearKeyStates();
  }
  return static_cast<int>(message.wParam);
}
