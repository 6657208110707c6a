// Switch c: writes down every command that reaches the frame, a graphic window or a sheet.
#include <utility>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/settings/options.h"
#include "zibdb.h"

int RecorderActive = 0;

namespace {
constexpr int kUnrecorded[] = {IDM_START_DRAG, IDM_MOUSE_MOVE, IDM_MOUSE_DRAG, IDM_END_DRAG};
}

int RecorderOpen(const char* file) {
  if (RecorderActive) ComErrVoid(33510);
  RecorderActive = EmitOpenFile(file, 0);
  return RecorderActive;
}

void RecorderMenu(int command) {
  command &= 0xFFFF;
  if (!RecorderActive || isOneOf(kUnrecorded, command)) return;
  EmitOpen("Menu");
  EmitLong(command);
  EmitClose(0);
  char text[256];
  if (LangTest(command, 255, text) == 1)
    EmitComment(text);
  else
    EmitEOL();
}

void RecorderClose() {
  if (std::exchange(RecorderActive, 0)) EmitCloseFile();
}
