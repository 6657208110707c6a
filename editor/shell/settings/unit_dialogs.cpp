/*
 * Lets the person choose how lengths are shown and how large and fine the board's coordinate space
 * is. Each dialog gathers its entries into a small choice record first and acts on it only after
 * it was accepted. Changing the display unit alone stores two header fields and redraws, while a
 * conversion hands the board to convertBoard with a metric flag and a workspace number. That
 * number is also the index into the table of sizes, which supplies labels, buttons and limits.
 */
#include "editor/shell/settings/unit_dialogs.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <optional>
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
using dialogs::Form;

// ---------------------------------------------------------------- the display unit

enum DisplayUnit { kMils = 1, kInches, kCentimetres, kMillimetres, kMicrons };

struct DisplayChoice {
  int unit;
  int resolution;
  // Whether the board itself is converted, and not just the way its lengths are shown.
  bool converts;
};

/// In inches or centimetres, whatever the display unit.
std::string resolutionText() {
  constexpr double kCentimetresPerInch = 2.54;
  const dbView header = boardHeader();
  const bool isMetric = header.flags & kBoardMetric;
  // Base units become inches and then centimetres on a metric board. For example, 10 units of
  // 0.001 inch are 0.01 inch, or 0.0254 cm.
  const double length =
      header.displayResolution * header.baseUnitInches * (isMetric ? kCentimetresPerInch : 1);
  char text[64];
  char* const end =
      std::to_chars(text, std::end(text), length, std::chars_format::fixed, header.inchDigits).ptr;
  return std::string(text, end) + (isMetric ? "cm" : "\"");
}

DisplayChoice displayIn(const Form& form) {
  int resolution = boardHeader().displayResolution;
  // The field shows a text rounded to inchDigits. Keeping the stored number while it is untouched
  // avoids reading that rounded text back. Once touched, an empty field counts as 0 and is
  // refused.
  if (form.isTouched(kResolution)) {
    resolution = form.length(kResolution, kBadResolution).value_or(0);
    if (resolution <= 0) dialogs::refuse(kResolution, kBadResolution);
  }
  const std::optional<int> unit = form.chosen(kDisplayUnits);
  // The next line uses the unit without a further test, so it relies on refuse not returning.
  if (!unit) dialogs::refuse(0, kNoUnit);
  return {*unit, resolution, form.isChecked(kConvert)};
}

void store(const DisplayChoice& display) {
  dbView header = boardHeader();
  header.displayUnit = static_cast<uint8_t>(display.unit);
  header.displayResolution = display.resolution;
  storeSettings(header);
}

// ---------------------------------------------------------------- the workspace

constexpr int kCurrentSize = 61314;

struct Size {
  int label, text;
  int metricButton, englishButton;
  double largestMetric, largestEnglish;  ///< inches
  int metricSize, englishSize;
};
constexpr double kInch = 25.4;  ///< millimetres
constexpr double kLargestCoordinate = 16'777'216;
constexpr double kLargestFine = 80'000'000;
constexpr Size kSizes[] = {
    // by Workspace
    {61312, kVeryLargeLabel, kSide16000mm, kSide280inches, kLargestCoordinate * 0.001 / kInch,
     kLargestCoordinate / 60000, kIs16000mm, kIs280inches},
    {61410, kTypicalLabel, kSide1600mm, kSide70inches, kLargestCoordinate * 0.1 * 0.001 / kInch,
     kLargestCoordinate / 240000, kIs1600mm, kIs70inches},
    {61408, kVerySmallLabel, kSide160mm, kSide17inches, kLargestFine * 0.01 * 0.001 / kInch,
     kLargestFine / 960000, kIs160mm, kIs17inches},
};

struct WorkspaceChoice {
  bool isMetric;
  int workspace;
};

bool isMetricBoard() {
  const dbView header = boardHeader();
  return header.flags & kBoardMetric;
}

/// How far anything on the board is from its origin, in inches.
double boardReach() {
  // The bounds are computed over everything just for this measurement. The header is copied before
  // DbCalcMinMax computes them again below, so the copy keeps the wide values.
  DbCalcAllMinMax();
  const dbView header = boardHeader();
  // Bounds that are the wrong way round mean that there is nothing on the board, which then fits
  // any workspace.
  const bool isEmpty = header.xMin > header.xMax;
  // The largest single coordinate counts, whatever its sign: bounds from -5000 to 3000 give 5000
  // and not the width of 8000.
  const double reach = std::max({std::fabs(header.xMin), std::fabs(header.yMin),
                                 std::fabs(header.xMax), std::fabs(header.yMax)});
  DbCalcMinMax();
  return isEmpty ? 0 : reach * header.baseUnitInches;
}

bool WorkspaceFits(WorkspaceChoice wanted) {
  const Size& size = kSizes[wanted.workspace];
  // A board that reaches exactly to the limit still fits.
  return boardReach() <= (wanted.isMetric ? size.largestMetric : size.largestEnglish);
}

}  // namespace

const dialogs::Option kDisplayUnits[5] = {{kMilsButton, kMils},
                                          {kInchesButton, kInches},
                                          {kMicronsButton, kMicrons},
                                          {kMillimetresButton, kMillimetres},
                                          {kCentimetresButton, kCentimetres}};

void chooseReadableUnit() {
  dbView header = boardHeader();
  // Units 1 to 5 have a button and are left alone. Any other value is replaced by millimetres on a
  // metric board and by mils otherwise, so a radio button can be marked.
  if (header.displayUnit >= kMils && header.displayUnit <= kMicrons) return;
  header.displayUnit = isMetricBoard() ? kMillimetres : kMils;
  DbPut(&header);
}

void DisplayUnitsDialog() {
  constexpr int kWidth = 12;
  chooseReadableUnit();
  DisplayChoice display;
  Form form(kDisplayTitle);
  form.column([&] { form.radios(kDisplayUnits, boardHeader().displayUnit); });
  form.space();
  form.edit(kResolution, kWidth, resolutionText());
  form.space();
  form.box(kConvert, false);
  if (!form.run([&] { display = displayIn(form); })) return;

  if (display.converts) {
    // Asked before anything is stored, so a no leaves both the unit and the resolution as they
    // were.
    if (!UAskYesNo(LangStr(kConvertUnits))) return;
    store(display);
    // Units after kInches in the enum are the metric ones, so their order matters here. The
    // workspace number stays the same.
    convertBoard(display.unit > kInches, WorkspaceClass());
    return;
  }
  const WaitCursor wait;
  store(display);
  GeoDrdUpdate();
  WinRedrawAll();
}

void WorkspaceDialog() {
  const WorkspaceChoice now = {isMetricBoard(), WorkspaceClass()};
  const Size& size = kSizes[now.workspace];
  Form form(kWorkspaceTitle);
  form.group(kCurrentGroup, [&] {
    form.label(kCurrentSize, LangStr(now.isMetric ? size.metricSize : size.englishSize));
  });
  form.group(kSizesGroup, [&] {
    // Counts down, so the rows run from the smallest workspace to the largest.
    for (int i = kVerySmall; i >= kVeryLarge; --i) {
      const bool isNow = i == now.workspace;
      form.label(kSizes[i].label, LangStr(kSizes[i].text));
      form.radio(kSizes[i].metricButton, isNow && now.isMetric, 1, ud::kSameRow);
      form.radio(kSizes[i].englishButton, isNow && !now.isMetric, 1, ud::kSameRow);
    }
  });
  // Starts as the present choice, which stays in force if no button is marked.
  WorkspaceChoice wanted = now;
  const bool isChosen = form.run([&] {
    dialogs::confirm(0, messageText(kConversionWarning) + LangStr(kOnlyForSettingUp) +
                            LangStr(kUseDisplaySettings));
    for (int i = kVeryLarge; i <= kVerySmall; ++i) {
      if (form.isChecked(kSizes[i].metricButton)) wanted = {true, i};
      if (form.isChecked(kSizes[i].englishButton)) wanted = {false, i};
    }
  });
  if (!isChosen) return;
  // Checked before the conversion, so a board that reaches too far is left unchanged.
  if (!WorkspaceFits(wanted)) return UMessage(LangStr(kTooSmall));
  convertBoard(wanted.isMetric, wanted.workspace);
}
