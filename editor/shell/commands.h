// The numbers by which everything in the editor is asked for, as command_table.h tells them.
//
// One space of 16 bits serves menu items, toolbar buttons, keys, window kinds, tools and what
// windows and editing modes tell each other; a command's number is also that of its text.
#pragma once

#include "zibdb/views.h"

enum InternalCommand : int {
#define EVENT(name, number, ...) name = number,
#include "editor/shell/command_table.h"
};

/// A kind is also the command that opens a window of it; graphic windows have theirs in
/// zibdb/views.h. The design window changes its own between design, route (online checks) and place
/// (instantaneous reconnection).
enum SheetKind : int {
#define SHEET(name, number, ...) name = number,
#include "editor/shell/command_table.h"
};

enum ToolId : int {
#define TOOL(name, number, ...) name = number,
#include "editor/shell/command_table.h"
};

namespace cmd {

enum Command : int {
#define COMMAND(name, number, ...) name = number,
#define NOTICE COMMAND
#define MENU COMMAND
#define POPUP COMMAND
#include "editor/shell/command_table.h"

  kFirstWindowInMenu = 30730,       ///< the window list of the menu Window
  kBlockOutlineDrawn = kBlockPopup  ///< to the block tool, from the drawing of its outline
};

}  // namespace cmd

/// The text of a command's line of help, also the hint of its button: the next number, unless that
/// is another command.
constexpr int UMenuHelpId(int command) {
  switch (command) {
    case cmd::kClose:
      return 30145;
    case cmd::kPrint:
      return 30144;
    case cmd::kExternalRouter:
      return 29675;
    case cmd::kHelpCursor:
      return 30799;
    default:
      return command + 1;
  }
}
