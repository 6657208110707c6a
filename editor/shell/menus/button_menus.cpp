// The menus that two buttons of the toolbar open.
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menu_bar.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

void addLine(platform::MenuId menu, const MenuLine& line) { addCommand(menu, line.id); }

/// While the footprints of a library are edited, the menu of the output has its first three lines.
std::span<const MenuLine> linesNow(int button) {
  const auto lines = linesOf(button);
  return LibManIsOpen() && button == cmd::kOutputButton ? lines.first(3) : lines;
}

}  // namespace

int ToolbarDropMenu(int button) {
  const auto lines = linesNow(button);
  if (lines.empty()) ComErrVoid(16701);
  const platform::MenuId menu = platform::createMenu();
  fillMenu(menu, lines, addLine);
  if (LibManIsOpen())
    for (const MenuLine& line : lines)
      if (isForBoardsOnly(line.id)) platform::enableItem(menu, line.id, false);
  ToolbarSetState(button, kMenuChecked);
  platform::trackPopup(menu, ApplicWindow);
  ToolbarSetState(button, kMenuUnchecked);
  platform::destroyMenu(menu);
  return 1;
}
