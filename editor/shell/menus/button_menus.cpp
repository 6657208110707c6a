// The menus that two buttons of the toolbar open.
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menu_bar.h"
#include "editor/shell/menus/menu_lines.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "zibdb.h"

using namespace menu_lines;

namespace {

constexpr MenuLine kSpreadsheets[] = {
    popup(cmd::kStrategiesPopup),
    item(kRouteStrategySheet),
    item(kSweepSheet),
    item(kStrategyLayerSheet),
    item(kSpacingSheet),
    kLine,
    item(kPlaceStrategySheet),
    kBreak,
    item(kStatisticsWindow),
    kLine,
    item(kLayerSheet),
    item(kPadstackSheet),
    item(kFootprintSheet),
    item(kPackageSheet),
    item(kComponentSheet),
    item(kNetSheet),
    item(kObstacleSheet),
    item(kTextSheet),
    item(kErrorSheet),
    item(kDrillSheet),
    item(kApertureSheet),
};
constexpr int kSheetsOfBoards[] = {
    cmd::kStrategiesPopup, kStatisticsWindow, kLayerSheet,
    kPackageSheet,         kComponentSheet,   kNetSheet,
    kErrorSheet,           kApertureSheet,    kDrillSheet,
};

constexpr MenuLine kOutput[] = {
    item(cmd::kDrawAll),
    kLine,
    item(cmd::kReports),
    item(cmd::kDrillTape),
    kLine,
    item(cmd::kRunPostProcess),
    item(cmd::kShowPostProcess),
    item(cmd::kPlot),
    item(cmd::kDesignNotes),
};
constexpr std::span kLibraryOutput = std::span(kOutput).first<3>();
constexpr int kOutputOfBoards[] = {cmd::kReports};

struct ButtonMenu {
  int button;
  std::span<const MenuLine> lines;
  std::span<const MenuLine> libraryLines;  ///< while footprints of a library are edited,
  std::span<const int> greyed;             ///< and what of them is greyed then
};
constexpr ButtonMenu kMenus[] = {
    {cmd::kSheetsButton, kSpreadsheets, kSpreadsheets, kSheetsOfBoards},
    {cmd::kOutputButton, kOutput, kLibraryOutput, kOutputOfBoards},
};

void addLine(platform::MenuId menu, const MenuLine& line) { addCommand(menu, line.id); }

void show(const ButtonMenu& button) {
  const bool inLibrary = LibManIsOpen();
  const platform::MenuId menu = platform::createMenu();
  fillMenu(menu, inLibrary ? button.libraryLines : button.lines, addLine);
  if (inLibrary)
    for (const int command : button.greyed) platform::enableItem(menu, command, false);
  ToolbarSetState(button.button, kMenuChecked);
  platform::trackPopup(menu, ApplicWindow);
  ToolbarSetState(button.button, kMenuUnchecked);
  platform::destroyMenu(menu);
}

}  // namespace

int ToolbarDropMenu(int button) {
  for (const ButtonMenu& menu : kMenus) {
    if (menu.button != button) continue;
    show(menu);
    return 1;
  }
  ComErrVoid(16701);
}
