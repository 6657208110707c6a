// Dialogs that open a window: a sheet, a view of the board, a sheet of strategies.
#include <span>

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "platform/windows.h"
#include "zibdb.h"

namespace {

constexpr int kNothingChosen = 34890;  ///< message

enum Needs { kAnyDatabase, kBoard };  ///< kBoard: greyed while a library's footprint is edited

struct Choice {
  int button;
  int window;
  Needs needs = kBoard;
};

constexpr Choice kSheets[] = {
    {34892, kApertureSheet},
    {34810, kComponentSheet},
    {34894, kDrillSheet},
    {34820, kErrorSheet},
    {34806, kFootprintSheet, kAnyDatabase},
    {34802, kLayerSheet},
    {34812, kNetSheet},
    {34814, kObstacleSheet, kAnyDatabase},
    {34808, kPackageSheet},
    {34818, kPostProcessSheet},
    {34800, kStatisticsWindow},
    {34816, kTextSheet, kAnyDatabase},
    {34804, kPadstackSheet, kAnyDatabase},
};
constexpr Choice kViews[] = {
    {34840, kDensityWindow, kAnyDatabase},
    {34838, kDesignWindow},
    {34842, kLibraryWindow, kAnyDatabase},
};
constexpr Choice kStrategies[] = {
    {34826, kColorSheet}, {34836, kPlaceStrategySheet}, {34832, kStrategyLayerSheet},
    {34830, kSweepSheet}, {34834, kSpacingSheet},       {34828, kRouteStrategySheet},
};

struct Picker {
  int title;
  int group;
  std::span<const Choice> choices;
  bool (*open)(int window);
};
const Picker* picker = nullptr;

bool isOffered(const Choice& choice) { return choice.needs == kAnyDatabase || !LibManUsesOwnDb(); }

int onPicker(int reason) {
  if (reason != ud::kOk) return 1;
  for (const Choice& choice : picker->choices)
    if (isOffered(choice) && UDIsButtonChecked(choice.button) == 1)
      return picker->open(choice.window);
  UMessage(LangStr(kNothingChosen));
  return 0;
}

void run(const Picker& chosen) {
  picker = &chosen;
  if (!UDCreate(onPicker, chosen.title, nullptr)) return;
  UDBeginGroup(chosen.group, ud::kNewRow, 1);
  for (const Choice& choice : chosen.choices)
    UDAddButton(ud::kRadioButton, choice.button, ud::kTwoInRow, 0, isOffered(choice));
  UDEndGroup();
  UDRun();
}

bool openSheet(int kind) {
  constexpr int kPicks = 3;
  if (kind == kComponentSheet && Ui) Ui->toolFlags &= ~kPicks;
  return UWindowCreate(kind, 0, 0) == 1;
}

bool openView(int kind) {
  postToFrame(kind);
  return true;
}

}  // namespace

void SheetPicker() { run({34864, 34860, kSheets, openSheet}); }
void WindowPicker() { run({34870, 0, kViews, openView}); }
void StrategyPicker() { run({34868, 0, kStrategies, openSheet}); }
