// The menu bar as it stands in the frame.
#pragma once

#include <string>
#include <vector>

#include "editor/shell/menus/menu_table.h"
#include "platform/menus.h"

/// The parts of a command's text: "&Save|^S" is called "&Save" and gets the key Ctrl+S.
struct CommandText {
  std::string name;
  std::string key;  ///< as menus show it
};
CommandText commandText(int command);  ///< registers the key

/// The bar, null until it is built.
platform::MenuId menuBar();

unsigned menuChanges();  ///< grows with every state that is set

struct BarItem {
  platform::MenuId popup;
  MenuLine line;
};
const std::vector<BarItem>& conditionalItems();  ///< those that cannot always be used

void addCommand(platform::MenuId menu, int command);  ///< greyed when nothing is behind it

using AddItem = void (*)(platform::MenuId menu, const MenuLine& line);
void fillMenu(platform::MenuId menu, std::span<const MenuLine> lines, AddItem add);
