// Which tool routes by hand, and how.
#include <algorithm>

#include "editor/base/preferences.h"
#include "editor/dialogs/forms/form.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/dialogs/setup/stored_preferences.h"
#include "editor/router/router_state.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::route_options;

// The numbers are those kept in the strategy's routeMode.
constexpr Option kShoveModes[] = {{kPush, 2}, {kJump, 1}, {kKeepAway, 0}};
constexpr Option kGestureOptions[] = {{kNever, 0}, {kAtFreeCorners, 1}, {kAlways, 2}};

// Each angle mode has a preference of its own, though the radio buttons allow just one. Storing
// therefore writes all four, which switches the others off.
constexpr struct {
  int id;
  int Preferences::*isOn;
} kAngleModes[] = {{kAnyAngle, &Preferences::anyAngleRouting},
                   {kDegrees135, &Preferences::degree135Routing},
                   {kDegrees90, &Preferences::degree90Routing},
                   {kCurves, &Preferences::curveRouting}};

// The first box is inverted: ticking it clears kBoardShoveOnGrid.
constexpr FlagBox kHeaderBoxes[] = {
    {kOffGrid, kBoardShoveOnGrid, true}, {kPushParts, kBoardPushParts}, {kAllVias, kBoardAllVias}};
// One box sets or clears both flags together.
constexpr int kChamferFlags = kStrategyDiagonals | kStrategyChamfers;

// Shows the current window's tool; without a window no tool is chosen.
void describeTools(Form& form, int shoveMode) {
  const int tool = Ui ? Ui->tool : kNoTool;
  // Editing segments and routing by hand share kRouteTool. autoSeg tells them apart and wins when
  // autoRip is set as well.
  const bool editsSegments = tool == kRouteTool && prefs.autoSeg;
  form.column([&] {
    form.radio(kByHand, tool == kRouteTool && prefs.autoRip && !editsSegments);
    form.radio(kSegments, editsSegments);
    form.radio(kShoving, tool == kManualShoveTool);
    // Two tools share this button; the box for suggesting vias tells which of them it is.
    form.radio(kSteering, tool == kPlainPathTool || tool == kViaPathTool);
  });
  form.column(
      [&] {
        form.radios(kShoveModes, shoveMode);
        form.box(kSuggestVias, tool == kViaPathTool);
      },
      kSameRow);
}

void describeByHand(Form& form) {
  // Gives the radio buttons a choice when no mode is on. This changes prefs at once, even if the
  // form is cancelled later.
  if (std::ranges::none_of(kAngleModes, [](auto& mode) { return prefs.*mode.isOn; }))
    prefs.anyAngleRouting = 1;
  form.box(kSnap, prefs.snapToGridRouting);
  form.radioGroup(kGestures, kGestureOptions, prefs.routingGesture);
  const auto describeAngles = [&] {
    for (const auto& mode : kAngleModes) form.radio(mode.id, prefs.*mode.isOn, 1, kTwoInRow);
  };
  form.group(kAngles, describeAngles, 1, kSameRow);
}

// Greys what the chosen tool does not use. Shoving counts as work by hand here, and it alone
// enables the shove modes. With no tool chosen, everything but these modes is enabled.
void followTool(Form& form) {
  const bool steers = form.isChecked(kSteering);
  const bool byHand =
      form.isChecked(kByHand) || form.isChecked(kSegments) || form.isChecked(kShoving);
  for (const Option& mode : kShoveModes) form.enable(mode.id, form.isChecked(kShoving));
  for (const int id : {kSuggestVias, kOffGrid, kPushParts, kChamfer}) form.enable(id, !byHand);
  form.enable(kSnap, !steers);
  for (const auto& mode : kAngleModes) form.enable(mode.id, !steers);
  for (const Option& gesture : kGestureOptions) form.enable(gesture.id, !steers);
}

// The buttons for work by hand are tested first, so a tick left in the greyed box for suggesting
// vias has no effect on them.
int chosenTool(const Form& form) {
  if (form.isChecked(kByHand) || form.isChecked(kSegments)) return kRouteTool;
  if (form.isChecked(kShoving)) return kManualShoveTool;
  if (form.isChecked(kSuggestVias)) return kViaPathTool;
  return form.isChecked(kSteering) ? kPlainPathTool : kNoTool;
}

void storeInBoard(const Form& form) {
  changeBoardSettings([&](dbView& header) {
    for (const FlagBox& box : kHeaderBoxes) {  // greyed or not
      // For the inverted box a tick gives true != true, so the flag is cleared; without a tick,
      // false != true sets it. For the others, the flag equals the tick.
      const bool isSet = form.isChecked(box.id) != box.inverted;
      header.flags = int16_t(isSet ? header.flags | box.flag : header.flags & ~box.flag);
    }
  });
  DbSf before, strategy;
  SfGet(&before);
  strategy = before;
  // If no mode is chosen, the present one stays.
  strategy.routeMode = int16_t(form.chosen(kShoveModes).value_or(strategy.routeMode));
  // The second value is the mask: unticked, it clears both flags and leaves the rest of the
  // strategy alone.
  FlagChange{form.isChecked(kChamfer) ? kChamferFlags : 0, kChamferFlags}.applyTo(strategy.flags);
  // Accepting without a change must not mark the board as modified.
  if (strategy.routeMode == before.routeMode && strategy.flags == before.flags) return;
  SfPut(&strategy);
  markModified();
}

void storeInPreferences(const Form& form) {
  // Reset at each accepted form, and not among the stored preferences below.
  prefs.autoVertex = 0;
  // At most one of these two is set; after shoving or steering both are 0.
  prefs.autoSeg = form.isChecked(kSegments);
  prefs.autoRip = form.isChecked(kByHand);
  for (const auto& mode : kAngleModes) prefs.*mode.isOn = form.isChecked(mode.id);
  prefs.routingGesture = form.chosen(kGestureOptions).value_or(0);
  prefs.snapToGridRouting = form.isChecked(kSnap);
  storePreferences({{"ROUTINGGESTURE", prefs.routingGesture},
                    {"ANYANGLEROUTING", prefs.anyAngleRouting},
                    {"DEGREE135ROUTING", prefs.degree135Routing},
                    {"DEGREE90ROUTING", prefs.degree90Routing},
                    {"CURVEROUTING", prefs.curveRouting},
                    {"AUTOSEG", prefs.autoSeg},
                    {"AUTORIP", prefs.autoRip},
                    {"SNAPTOGRIDROUTING", prefs.snapToGridRouting}});
  // Comes last, when prefs holds all the new values.
  PrefApplyToHeader();
}

}  // namespace

}  // namespace dialogs

int UiRouteOptions() {
  using namespace dialogs;
  DbSf strategy;
  SfGet(&strategy);
  Form form(kTitle);
  form.group(kTool, [&] { describeTools(form, strategy.routeMode); });
  form.group(kRouter, [&] {
    form.boxes(kHeaderBoxes, boardHeader().flags, 1, kTwoInRow);
    form.box(kChamfer, strategy.flags & kStrategyChamfers, 1, kTwoInRow);
  });
  form.group(kByHandGroup, [&] { describeByHand(form); });
  for (const int event :
       std::initializer_list<int>{ud::kStart, kByHand, kSegments, kShoving, kSteering})
    form.on(event, [&] { followTool(form); });

  // Set only at the end of an accepted form, so a cancelled one leaves kNoTool and starts no
  // command.
  int tool = kNoTool;
  const bool accepted = form.run([&] {
    storeInBoard(form);
    storeInPreferences(form);
    tool = chosenTool(form);
  });
  // The tool begins after the form has closed, and only in a graphic window. Elsewhere the options
  // are stored all the same.
  if (tool != kNoTool && Ui && Ui->graphic) UiRouteCommand(tool);
  return accepted;
}
