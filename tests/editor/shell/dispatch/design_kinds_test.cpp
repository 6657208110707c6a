/*
 * Switches the main window between design, routing and placing, and checks that the toggles for
 * online checks and for placing do not upset each other. Both tests start the whole editor and let
 * the script settle after a command before they read Ui. The second shows that the mode command
 * leaves the density and library windows as they are.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/windows.h"
#include "support/editor_run.h"

TEST(DesignKinds, ChecksAndPlacingComeAndGoInAnyOrder) {
  std::filesystem::copy(platform::installationFolder() + "/demo.ZIB", "demo.ZIB");
  startEditor("demo");
  platform::script::settle();
  ASSERT_TRUE(Ui);

  struct Step {
    void (*toggle)();
    int kind;
    int checks;
  };
  // Each step goes on from the state before it. Checks turned on before placing stay on through
  // it, so leaving the place window leads back to the route window, not the design window.
  const Step steps[] = {
      {toggleOnlineChecks, kRouteWindow, 1}, {toggleOnlineChecks, kDesignWindow, 0},
      {togglePlaceKind, kPlaceWindow, 0},    {togglePlaceKind, kDesignWindow, 0},
      {toggleOnlineChecks, kRouteWindow, 1}, {togglePlaceKind, kPlaceWindow, 1},
      {togglePlaceKind, kRouteWindow, 1},    {toggleOnlineChecks, kDesignWindow, 0},
  };
  for (const Step& step : steps) {
    SCOPED_TRACE(&step - steps);
    step.toggle();
    platform::script::settle();
    EXPECT_EQ(Ui->kind, step.kind);
    EXPECT_EQ(Ui->DRCEnabled, step.checks);
  }
}

TEST(DesignKinds, OtherWindowsStayWhatTheyAre) {
  saveBoard("board.zib");
  startEditor("board.zib");
  for (const int opening : {int{kDensityWindow}, int{cmd::kLibraryManager}}) {
    send(opening);
    platform::script::settle();
    const int kind = Ui->kind;
    ASSERT_FALSE(isDesignKind(kind));
    EXPECT_EQ(Ui->layer, 1) << "its view has been begun";
    UiRouteCommand(IDM_MODE);
    EXPECT_EQ(Ui->kind, kind);
    EXPECT_FALSE(areChecksOnline());
  }
}
