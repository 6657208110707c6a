// Where the launcher enters the editor, and the one message loop.
#include "editor/shell/frame.h"
#include "zibdb.h"

extern "C" int EditorEntry(void*, void*, const char* commandLine, int) {
  ParseArgs(commandLine);
  if (!createFrameWindow()) return 0;
  platform::Message message;
  while (platform::getMessage(message)) platform::dispatchMessage(message);
  ParseClose();
  return static_cast<int>(message.wParam);
}
