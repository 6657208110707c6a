// Dialogs that open a window: a sheet, a view of the board, a sheet of strategies.
#include <algorithm>
#include <span>

#include "editor/dialogs/forms/form.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "messages/shell.h"
#include "zibdb.h"

namespace {

using namespace texts::window_pickers;

enum Needs { kAnyDatabase, kBoard };  ///< kBoard: greyed while a library's footprint is edited

// A row that names no third value needs a board, so it is greyed while the library manager uses
// its own database.
struct Choice {
  int button;
  int window;
  Needs needs = kBoard;
};

constexpr Choice kSheets[] = {
    {kApertures, kApertureSheet},
    {kComponents, kComponentSheet},
    {kDrills, kDrillSheet},
    {kErrors, kErrorSheet},
    {kFootprints, kFootprintSheet, kAnyDatabase},
    {kLayers, kLayerSheet},
    {kNets, kNetSheet},
    {kObstacles, kObstacleSheet, kAnyDatabase},
    {kPackages, kPackageSheet},
    {kPostProcess, kPostProcessSheet},
    {kStatistics, kStatisticsWindow},
    {kTexts, kTextSheet, kAnyDatabase},
    {kPadstacks, kPadstackSheet, kAnyDatabase},
};
constexpr Choice kViews[] = {
    {kDensityView, kDensityWindow, kAnyDatabase},
    {kDesignView, kDesignWindow},
    {kLibraryView, kLibraryWindow, kAnyDatabase},
};
constexpr Choice kStrategies[] = {
    {kColours, kColorSheet}, {kPlacement, kPlaceStrategySheet}, {kLayerUse, kStrategyLayerSheet},
    {kSweeps, kSweepSheet},  {kSpacing, kSpacingSheet},         {kRouting, kRouteStrategySheet},
};

// `choices` only refers to the tables above, which outlive the dialog. `open` returns false when
// the window could not be had.
struct Picker {
  int title;
  int group;
  std::span<const Choice> choices;
  bool (*open)(int window);
};

bool isOffered(const Choice& choice) { return choice.needs == kAnyDatabase || !LibManUsesOwnDb(); }

void run(const Picker& picker) {
  dialogs::Form form(picker.title);
  form.group(picker.group, [&] {
    for (const Choice& choice : picker.choices)
      form.radio(choice.button, false, isOffered(choice), ud::kTwoInRow);
  });
  // Runs when the dialog is confirmed. The first checked button decides, and leaving by an
  // exception refuses the confirmation.
  form.run([&] {
    const auto chosen = std::ranges::find_if(
        picker.choices, [&](const Choice& choice) { return form.isChecked(choice.button); });
    // This call must not return when nothing is chosen, because the next line reads through
    // `chosen`.
    if (chosen == picker.choices.end()) dialogs::refuse(0, kNothingChosen);
    if (!picker.open(chosen->window)) throw dialogs::Refusal{};
  });
}

bool openSheet(int kind) {
  constexpr int kPicks = 3;
  // Clears the two lowest bits of the tool flags, the same ones showCurrentTool tests for the
  // component tool. There may be no current window, hence the test of `Ui`.
  if (kind == kComponentSheet && Ui) Ui->toolFlags &= ~kPicks;
  return UWindowCreate(kind, 0, 0) == 1;
}

bool openView(int kind) {
  // The window's kind doubles as the command number. It is posted, so the frame acts on it later
  // and true says only that the request was made, not that the window opened.
  postToFrame(kind);
  return true;
}

}  // namespace

void SheetPicker() { run({kSheetsTitle, kShow, kSheets, openSheet}); }
void WindowPicker() { run({kWindowsTitle, 0, kViews, openView}); }
void StrategyPicker() { run({kStrategiesTitle, 0, kStrategies, openSheet}); }
