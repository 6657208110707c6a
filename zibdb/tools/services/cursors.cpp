// The mouse cursor by its number, and commands for the current window.
#include <iterator>
#include <utility>

#include "platform/menus.h"
#include "platform/windows.h"
#include "zibdb/base.h"
#include "zibdb/tools.h"
#include "zibdb/tools/libraries/library_state.h"
#include "zibdb/views.h"

namespace {

using platform::Cursor;

constexpr Cursor kCursors[] = {Cursor::Arrow,   Cursor::Busy,  Cursor::Idle,
                               Cursor::Command, Cursor::Cross, Cursor::Drag,
                               Cursor::Help,    Cursor::No,    Cursor::Zoom};
int current = 0;

}  // namespace

int USetCursor(int number) {
  if (number < 0 || number >= int(std::size(kCursors))) ComErrInt(31833, number);
  platform::setCursor(kCursors[number]);
  return std::exchange(current, number);
}

void UPostCommand(int id) {
  void* window = Ui && Ui->block && Ui->block->window ? Ui->block->window : library.ownerWindow;
  if (!window) ComErrVoid(31857);
  platform::postCommand(window, id);
}
