// When the commands of command_table.h can be used: its conditions, and its rows as data.
#include "editor/shell/menus/menu_table.h"

#include <algorithm>

#include "editor/output/output.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "zibdb/records.h"

using namespace cmd;

namespace {

// Turns the rows of command_table.h into one constant array of menu lines and supplies the
// conditions those rows can name. A condition is a plain function that judges a Situation, so a
// row can hold its address, and isOnlyEnabledBy can later recognise it by that address. Templates
// make the families of conditions that differ in one flag, kind, tool or bit. linesOf() cuts the
// stretch of one menu out of the array, while the questions about a single command scan it whole.
constexpr Condition always = nullptr;
bool never(const Situation&) { return false; }

// The flag is a template argument, not a captured value, so has<&Situation::edits> is an ordinary
// function that returns now.edits and fits the pointer type Condition.
template <bool Situation::*what>
bool has(const Situation& now) {
  return now.*what;
}
constexpr Condition copiesRoutes = has<&Situation::copiesRoutes>;
constexpr Condition edits = has<&Situation::edits>;
constexpr Condition hasJumperLayer = has<&Situation::hasJumperLayer>;
constexpr Condition hasJumpers = has<&Situation::hasJumpers>;
constexpr Condition hasMode = has<&Situation::hasMode>;
constexpr Condition hasNextComponent = has<&Situation::hasNextComponent>;
constexpr Condition hasTestPoints = has<&Situation::hasTestPoints>;
constexpr Condition holdsComponents = has<&Situation::holdsComponents>;
constexpr Condition holdsErrors = has<&Situation::holdsErrors>;
constexpr Condition holdsGrid = has<&Situation::holdsGrid>;
constexpr Condition holdsObstacles = has<&Situation::holdsObstacles>;
constexpr Condition holdsOneGroup = has<&Situation::holdsOneGroup>;
constexpr Condition holdsTexts = has<&Situation::holdsTexts>;
constexpr Condition holdsTrack = has<&Situation::holdsTrack>;
constexpr Condition isDesign = has<&Situation::isDesign>;
constexpr Condition showsBoard = has<&Situation::showsBoard>;

// ---------------------------------------------------------------- windows

template <int kind>
bool shows(const Situation& now) {
  return now.kind == kind;
}
template <int kind>
bool showsOther(const Situation& now) {
  return now.kind != kind;
}
template <int sheet>
bool showsBoardOr(const Situation& now) {
  return now.showsBoard || now.kind == sheet;
}

/// Rows of that spreadsheet are selected.
template <int sheet>
bool rowsOf(const Situation& now) {
  return now.kind == sheet && now.selectedRows > 0;
}
bool hasRowsToClear(const Situation& now) {
  return now.kind != kDesignWindow && now.selectedRows > 0;
}

// Less strict than boardsOnly(): with the library manager open but the board still in the windows,
// this holds and boardsOnly() does not.
bool worksOnBoard(const Situation& now) { return !now.worksOnFootprint; }
bool showsConnections(const Situation& now) {
  return worksOnBoard(now) && now.kind != kDensityWindow;
}
bool canOpenLibraries(const Situation& now) {
  return isDesignKind(now.kind) || now.kind == kLibraryWindow;
}
// The post-process sheet needs exactly one selected row, so 0 or 2 rows give false. For other
// kinds the answer comes from isPreviewing() and not from the Situation.
bool canPreview(const Situation& now) {
  return now.kind == kPostProcessSheet ? now.selectedRows == 1 : isPreviewing();
}

// ---------------------------------------------------------------- tools and what they hold

template <int tool>
bool uses(const Situation& now) {
  return now.tool == tool;
}
template <int tool>
bool couldUse(const Situation& now) {
  return now.showsBoard && now.tool != tool;
}
template <int tool>
bool editsWith(const Situation& now) {
  return now.edits && now.tool == tool;
}

bool isIdle(const Situation& now) { return !now.edits; }
bool isDesignIdle(const Situation& now) { return now.isDesign && !now.edits; }
bool showsIdleBoard(const Situation& now) { return now.showsBoard && !now.edits; }
bool blockToolIdle(const Situation& now) { return now.tool == kBlockTool && !now.edits; }

bool placesComponents(const Situation& now) {
  return now.holdsComponents && now.kind == kPlaceWindow;
}
/// Components in the narrow sense: free vias, test points and jumpers are components, too.
bool holdsOnlyComponents(const Situation& now) { return now.holdsComponents && now.picks == 0; }
// Also true while free vias, test points or jumpers are held: with picks = 2,
// holdsOnlyComponents() is false whatever is held.
bool wantsNewComponent(const Situation& now) {
  return now.tool == kComponentTool && !holdsOnlyComponents(now);
}
// Tests one bit of picks, so with picks = 3 and components held both holdsPicked<1> and
// holdsPicked<2> are true. Jumpers need a jumper layer as well.
template <int what>
bool holdsPicked(const Situation& now) {
  return now.holdsComponents && (now.picks & what) && (what != kJumper || now.hasJumperLayer);
}

bool holdsFreePins(const Situation& now) { return editsWith<kPinTool>(now) && now.editsPins; }
bool holdsTextsToCopy(const Situation& now) { return now.tool == kTextTool && now.holdsTexts; }

// ---------------------------------------------------------------- the rows

constexpr MenuLine kLines[] = {
#define MENU(name, number, enabled) {MenuLine::Menu, number, enabled},
#define MENU_OF(name) {MenuLine::Menu, name},
#define POPUP(name, number, enabled) {MenuLine::Popup, number, enabled},
#define POPUP_OF(name) {MenuLine::Popup, name},
#define END_POPUP() {MenuLine::EndPopup},
#define NO_MENU() {MenuLine::Menu},
#define SEPARATOR() {MenuLine::Separator},
#define ROW(name, number, keys, enabled, answer) {MenuLine::Command, number, enabled},
#define ALSO(name, enabled) {MenuLine::Also, name, enabled},
#include "editor/shell/command_table.h"
};

// Compares addresses, so a row must name this very condition; another function with the same
// answers does not match. One matching row is enough, and a popup's row counts like a command's,
// but Also lines do not. A command without a row gives false.
bool isOnlyEnabledBy(Condition enabled, int command) {
  return std::ranges::any_of(kLines, [&](const MenuLine& line) {
    return line.id == command && line.enabled == enabled && line.kind != MenuLine::Also;
  });
}

}  // namespace

const std::span<const MenuLine> kMenuLines = kLines;
bool boardsOnly(const Situation& now) { return !now.editsLibrary; }

std::span<const MenuLine> linesOf(int menu) {
  const auto isMenu = [](const MenuLine& line) { return line.kind == MenuLine::Menu; };
  // The kind is tested along with the id, so a popup or command of the same number is not taken
  // for the head of a menu.
  const auto head = std::ranges::find_if(
      kLines, [&](const MenuLine& line) { return isMenu(line) && line.id == menu; });
  if (head == std::end(kLines)) return {};
  return {head + 1, std::find_if(head + 1, std::end(kLines), isMenu)};
}

bool isForBoardsOnly(int command) { return isOnlyEnabledBy(boardsOnly, command); }
bool isReserved(int command) { return isOnlyEnabledBy(never, command); }
