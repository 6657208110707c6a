// The dialogs that choose how lengths are shown, and how a board stores them.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <string>

#include "editor/output/output.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/scopes.h"
#include "editor/shell/settings/board_settings.h"
#include "editor/shell/settings/units.h"
#include "messages/shell.h"
#include "zibdb.h"

namespace {

using namespace texts::unit_dialogs;

// ---------------------------------------------------------------- the display unit

enum DisplayUnit { kMils = 1, kInches, kCentimetres, kMillimetres, kMicrons };

struct UnitButton {
  int id;
  int unit;
};
constexpr UnitButton kUnitButtons[] = {{kMilsButton, kMils},
                                       {kInchesButton, kInches},
                                       {kMicronsButton, kMicrons},
                                       {kMillimetresButton, kMillimetres},
                                       {kCentimetresButton, kCentimetres}};

struct DisplayChoice {
  int unit;
  int resolution;
  std::string shown;  ///< the resolution as it was
  bool converts;
};
DisplayChoice display;

/// In inches or centimetres, whatever the display unit.
std::string resolutionText() {
  constexpr double kCentimetresPerInch = 2.54;
  const dbView header = boardHeader();
  const bool isMetric = header.flags & kBoardMetric;
  const double length =
      header.displayResolution * header.baseUnitInches * (isMetric ? kCentimetresPerInch : 1);
  char text[64];
  char* const end =
      std::to_chars(text, std::end(text), length, std::chars_format::fixed, header.inchDigits).ptr;
  return std::string(text, end) + (isMetric ? "cm" : "\"");
}

bool readResolution() {
  char typed[64];
  UDGetText(kResolution, typed, sizeof typed);
  if (typed == display.shown) return true;
  const int resolution = UiUnitsToBase(typed, 0);
  if (resolution <= 0 || resolution == kNoCoordinate) {
    UMessage(LangStr(kBadResolution));
    UDSetFocus(kResolution);
    return false;
  }
  display.resolution = resolution;
  return true;
}

int onDisplayDialog(int reason) {
  if (reason != ud::kOk) return 1;
  if (!readResolution()) return 0;
  display.unit = checkedUnit();
  if (display.unit == 0) {
    UMessage(LangStr(kNoUnit));
    return 0;
  }
  display.converts = UDIsButtonChecked(kConvert) == 1;
  return 1;
}

void storeDisplay() {
  dbView header = boardHeader();
  header.displayUnit = static_cast<uint8_t>(display.unit);
  header.displayResolution = display.resolution;
  storeSettings(header);
}

// ---------------------------------------------------------------- the workspace

constexpr int kCurrentSize = 61314;

struct Size {
  int label;
  const char* text;
  int metricButton, englishButton;
  double largestMetric, largestEnglish;  ///< inches
  const char* metricSize;
  const char* englishSize;
};
constexpr double kInch = 25.4;  ///< millimetres
constexpr double kLargestCoordinate = 16'777'216;
constexpr double kLargestFine = 80'000'000;
constexpr Size kSizes[] = {
    // by Workspace
    {61312, " Very Large:", kSide16000mm, kSide280inches, kLargestCoordinate * 0.001 / kInch,
     kLargestCoordinate / 60000, "The current workspace size is 16000 X 16000 mm.",
     "The current workspace size is 280 X 280 inches."},
    {61410, " Typical:   ", kSide1600mm, kSide70inches, kLargestCoordinate * 0.1 * 0.001 / kInch,
     kLargestCoordinate / 240000, "The current workspace size is 1600 X 1600 mm.",
     "The current workspace size is 70 X 70 inches."},
    {61408, " Very Small:", kSide160mm, kSide17inches, kLargestFine * 0.01 * 0.001 / kInch,
     kLargestFine / 960000, "The current workspace size is 160 X 160 mm.",
     "The current workspace size is 17 X 17 inches."},
};

constexpr char kWorkspaceWarning[] =
    "Zorva recommends that database conversions be performed \n"
    "only at the beginning of a design, before a netlist has \n"
    "been loaded.  Conversions of the database must be \n"
    "synchronized with equivalent schematic unit conversions.\n"
    "This function is intended to be used only for setting up\n"
    "a design, not performing conversions on an existing design.\n"
    "It is recommended that you use the display settings function\n"
    "if you only want to display your design in units other than\n"
    "those set up in the Workspace Settings Dialog.";
constexpr char kTooSmall[] =
    "The existing design will not fit in the requested\n"
    "workspace.  You may be able to make it fit by \n"
    "opening the design, Zooming to a full fit, and \n"
    "moving objects closer to the origin.";

struct WorkspaceChoice {
  bool isMetric;
  int workspace;
};
WorkspaceChoice wanted;

bool isMetricBoard() {
  const dbView header = boardHeader();
  return header.flags & kBoardMetric;
}

/// How far anything on the board is from its origin, in inches.
double boardReach() {
  DbCalcAllMinMax();
  const dbView header = boardHeader();
  const bool isEmpty = header.xMin > header.xMax;
  const double reach = std::max({std::fabs(header.xMin), std::fabs(header.yMin),
                                 std::fabs(header.xMax), std::fabs(header.yMax)});
  DbCalcMinMax();
  return isEmpty ? 0 : reach * header.baseUnitInches;
}

bool WorkspaceFits() {
  const Size& size = kSizes[wanted.workspace];
  return boardReach() <= (wanted.isMetric ? size.largestMetric : size.largestEnglish);
}

int onWorkspaceDialog(int reason) {
  if (reason != ud::kOk) return 1;
  if (!UAskOkCancel(kWorkspaceWarning)) return 0;
  for (int i = 0; i < static_cast<int>(std::size(kSizes)); ++i) {
    if (UDIsButtonChecked(kSizes[i].metricButton) == 1) wanted = {true, i};
    if (UDIsButtonChecked(kSizes[i].englishButton) == 1) wanted = {false, i};
  }
  return 1;
}

}  // namespace

void chooseReadableUnit() {
  dbView header = boardHeader();
  if (header.displayUnit >= kMils && header.displayUnit <= kMicrons) return;
  header.displayUnit = isMetricBoard() ? kMillimetres : kMils;
  DbPut(&header);
}

void addUnitButtons() {
  const dbView header = boardHeader();
  for (const UnitButton& button : kUnitButtons)
    UDAddButton(ud::kRadioButton, button.id, ud::kNewRow, header.displayUnit == button.unit, 1);
}

int checkedUnit() {
  for (const UnitButton& button : kUnitButtons)
    if (UDIsButtonChecked(button.id) == 1) return button.unit;
  return 0;
}

int unitOfButton(int id) {
  for (const UnitButton& button : kUnitButtons)
    if (button.id == id) return button.unit;
  return 0;
}

void DisplayUnitsDialog() {
  constexpr int kWidth = 12;
  chooseReadableUnit();
  const dbView header = boardHeader();
  display = {header.displayUnit, header.displayResolution, resolutionText(), false};
  if (!UDCreate(onDisplayDialog, kDisplayTitle, nullptr)) return;
  UDBeginGroup(0, ud::kNewRow, 1);
  addUnitButtons();
  UDEndGroup();
  UDAddSpace(ud::kNewRow);
  UDAddEdit(0, kResolution, ud::kNewRow, kWidth, display.shown.c_str(), -1, 1);
  UDAddSpace(ud::kNewRow);
  UDAddButton(ud::kCheckBox, kConvert, ud::kNewRow, 0, 1);
  if (!UDRun()) return;

  if (display.converts) {
    if (!UAskYesNo("This will convert the internal base units.  Continue?\n"
                   "Note: Answer NO if translating to another PCB system."))
      return;
    storeDisplay();
    convertBoard(display.unit > kInches, WorkspaceClass());
    return;
  }
  const WaitCursor wait;
  storeDisplay();
  GeoDrdUpdate();
  WinRedrawAll();
}

void WorkspaceDialog() {
  wanted = {isMetricBoard(), WorkspaceClass()};
  if (!UDCreate(onWorkspaceDialog, kWorkspaceTitle, nullptr)) return;
  const Size& now = kSizes[wanted.workspace];
  UDBeginGroup(kCurrentGroup, ud::kNewRow, 1);
  UDAddItem(ud::kLeftText, kCurrentSize, wanted.isMetric ? now.metricSize : now.englishSize,
            ud::kNewRow, 1);
  UDEndGroup();
  UDBeginGroup(kSizesGroup, ud::kNewRow, 1);
  for (int i = kVerySmall; i >= kVeryLarge; --i) {
    const Size& size = kSizes[i];
    const bool isNow = i == wanted.workspace;
    UDAddItem(ud::kLeftText, size.label, size.text, ud::kNewRow, 1);
    UDAddButton(ud::kRadioButton, size.metricButton, ud::kSameRow, isNow && wanted.isMetric, 1);
    UDAddButton(ud::kRadioButton, size.englishButton, ud::kSameRow, isNow && !wanted.isMetric, 1);
  }
  UDEndGroup();
  if (!UDRun()) return;
  if (!WorkspaceFits()) return UMessage(kTooSmall);
  convertBoard(wanted.isMetric, wanted.workspace);
}
