// A small board with an outline in a design window, for the commands that check and tidy.
#pragma once

#include "editor/checks/checks.h"
#include "editor/clearances/design_checks.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "support/mapped_board.h"
#include "support/markers.h"
#include "support/windows.h"
#include "zibdb/edit_level.h"

// Gives each test a board with a square outline and opens a design window only when a command
// first needs one. A test draws its copper, then calls a helper that sends a command and lets the
// message queue settle, so results can be read as soon as the helper returns. The silkscreen rule
// is switched off from the start, and a test that wants it must set it again.
class Checks : public MappedBoard {
 protected:
  explicit Checks(int viaTypes = 1) : MappedBoard(viaTypes) {
    board.obstacle({{0, 0}, place({kSide, 0}), place({kSide, kSide}), place({0, kSide})}, 0,
                   kObsBoardOutline, 0);
    drcRulesInForce &= ~kDrcSilkInHoles;
  }

  void openWindow() {
    if (window) return;
    SfPut(&strategy);
    DbCalcMinMax();
    // The strategy and the board's extents are set first, so that the window opens on them.
    UWindowCreate(kDesignWindow, 0, 1);
    window = activeWindow();
    command(cmd::kZoomAll);
  }

  void command(int id) {
    openWindow();
    platform::sendMessage(window, platform::WM_COMMAND, id);
    platform::script::settle();
  }

  void chooseFromMenu(int id) {
    openWindow();
    platform::sendMessage(ApplicWindow, platform::WM_COMMAND, id);
    platform::script::settle();
  }

  void cleanUp() {
    // The answer is queued before the command, which would otherwise wait at its dialog.
    platform::script::dialog("key Enter");
    command(cmd::kCleanUp);
  }

  /// The whole check as the toolbar's button starts it; the text of its last box.
  std::string verify() {
    verifyFromToolbar = 1;
    chooseFromMenu(cmd::kCheckDesign);
    return platform::script::boxes().back().text;
  }

  static double lengthOf(int connection) {
    return NetRoutedLength(latestConn(connection).net, 0) / kGrid;
  }

  template <class Change>
  static void changeNet(int connection, Change change) {
    DbNet net = *NetGetPtr(latestConn(connection).net);
    change(net);
    NetPut(latestConn(connection).net, &net);
  }

  TestFrame frame;
  platform::WindowId window = nullptr;
};
