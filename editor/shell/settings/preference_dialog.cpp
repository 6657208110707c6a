// The preferences that people change most, and their defaults in the file.
#include <string>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/length_field.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/settings.h"

namespace {

using namespace texts::preference_dialog;

constexpr int kUsualClass = 2;

/// A check box that is one preference, or its opposite.
struct Box {
  int id;
  int Preferences::*value;
  const char* key;
  bool isOpposite = false;
};
constexpr Box kDisplayBoxes[] = {
    {kFullScreenCursor, &Preferences::fullScreenCursor, "FULLSCREENCURSOR"},
    {kScrollAtEdge, &Preferences::autoPan, "AUTOPAN"},
    {kTranslucent, &Preferences::translucent, "TRANSLUCENT", true},
    {kHollowPads, &Preferences::hollowPads, "HOLLOWPADS"},
    {kHeightByShading, &Preferences::tdEffects, "TDEFFECTS"},
};
constexpr Box kPourBoxes[] = {
    {kPoursShown, &Preferences::disableCopperPour, "DISABLE_COPPER_POUR", true},
    {kFastPour, &Preferences::fastPour, "FASTPOUR"},
    {kSkeletonPour, &Preferences::skeletonPour, "SKELETONPOUR"},
    {kConnectThroughPours, &Preferences::connectThruPours, "CONNECT_THRU_POURS"},
};
constexpr Box kErrorBoxes[] = {{kAllowErrors, &Preferences::allowDrcErrors, "ALLOW_DRC_ERRORS"}};
constexpr Box kOtherBoxes[] = {
    {kToolByClick, &Preferences::autoTool, "AUTOTOOL"},
    {kMoveFreeVias, &Preferences::moveFreeVias, "MOVE_FREE_VIAS"},
};

template <class Act>
void forEachBox(Act act) {
  for (const Box& box : kDisplayBoxes) act(box);
  for (const Box& box : kPourBoxes) act(box);
  for (const Box& box : kErrorBoxes) act(box);
  for (const Box& box : kOtherBoxes) act(box);
}

LengthField trueWidth;

bool isChecked(int id) { return UDIsButtonChecked(id) == 1; }

void enable(int id, bool enabled) { UDEnable(id, enabled ? 1 : int{ud::kGreyed}); }

void greyWhatDepends() {
  const bool pours = isChecked(kPoursShown);
  enable(kFastPour, pours);
  enable(kSkeletonPour, pours);
  enable(kConnectThroughPours, pours && !isChecked(kFastPour));
  const bool checks = !isChecked(kReconnect);
  enable(kOnlineCheck, checks);
  enable(kAllowErrors, checks && isChecked(kOnlineCheck));
}

/// The modes of the design window and the right to edit components change through their commands.
void switchModes() {
  const bool checks = isChecked(kOnlineCheck) != (prefs.activateOnLineDrc != 0);
  const bool reconnect = isChecked(kReconnect) != (prefs.instantaneousReconnMode != 0);
  const bool reconnectLast = isChecked(kReconnect);
  if (reconnect && !reconnectLast) UiRouteCommand(cmd::kPlaceMode);
  if (checks) UiRouteCommand(cmd::kOnlineChecks);
  if (reconnect && reconnectLast) UiRouteCommand(cmd::kPlaceMode);
  if (isChecked(kComponentEdits) != (prefs.allowCompEdits != 0)) sendToFrame(cmd::kComponentEdits);
}

int chosenClass() {
  if (!DebugEnabled) return isChecked(kBeginner) ? 0 : kUsualClass;
  if (isChecked(kClass0)) return 0;
  return isChecked(kClass2) ? kUsualClass : 3;
}

/// False when a field cannot be read: the person stays there.
bool collect(Preferences& values) {
  if (!trueWidth.read() || trueWidth.x() < 0) {
    UMessage("Bad minimum true width");
    UDSetFocus(kTrueWidth);
    return false;
  }
  switchModes();
  values = prefs;
  forEachBox([&](const Box& box) { values.*box.value = isChecked(box.id) != box.isOpposite; });
  values.minTrueWidth = trueWidth.x();
  values.userClass = chosenClass();
  return true;
}

bool drawsAlike(const Preferences& a, const Preferences& b) {
  for (const auto value :
       {&Preferences::fastPour, &Preferences::skeletonPour, &Preferences::hollowPads,
        &Preferences::carriedFlag, &Preferences::minTrueWidth, &Preferences::translucent,
        &Preferences::connectThruPours, &Preferences::tdEffects, &Preferences::disableCopperPour,
        &Preferences::instantaneousReconnMode})
    if (a.*value != b.*value) return false;
  return true;
}

void putInForce(const Preferences& values) {
  const bool redraws = !drawsAlike(prefs, values);
  prefs = values;
  trueWidthOnNewBoard();
  PrefApplyToHeader();
  UMenuSetUserClass(prefs.userClass);
  WinEnsureCurrent(0);
  if (redraws) WinRedrawAll();
  if (Ui) UpdateWindowCaption();
}

int onDialog(int reason) {
  Preferences values;
  switch (reason) {
    case ud::kCancel:
      return 1;
    case ud::kOk:
      if (!collect(values)) return 0;
      putInForce(values);
      return 1;
    case kSaveDefaults:
      if (collect(values)) PrefSave(values);
      return 0;
    case kOnlineCheck:
      if (isChecked(kOnlineCheck)) UDSetButtonState(kReconnect, 0);
      break;
    default:
      break;
  }
  greyWhatDepends();
  return 0;
}

void addBox(const Box& box) {
  UDAddButton(ud::kCheckBox, box.id, ud::kNewRow, (prefs.*box.value != 0) != box.isOpposite, 1);
}

void addChecks() {
  UDBeginGroup(kCheckGroup, ud::kNewRow, 1);
  UDAddButton(ud::kCheckBox, kOnlineCheck, ud::kNewRow, prefs.activateOnLineDrc, 1);
  addBox(kErrorBoxes[0]);
  UDAddButton(ud::kCheckBox, kReconnect, ud::kNewRow, prefs.instantaneousReconnMode, 1);
  UDAddButton(ud::kCheckBox, kComponentEdits, ud::kNewRow, prefs.allowCompEdits, 1);
  UDEndGroup();
}

void addClasses() {
  UDBeginGroup(kClassGroup, ud::kSameRow, 1);
  UDAddButton(ud::kRadioButton, kClass0, ud::kNewRow, prefs.userClass == 0, 1);
  UDAddButton(ud::kRadioButton, kClass2, ud::kNewRow, prefs.userClass == kUsualClass, 1);
  UDAddButton(ud::kRadioButton, kClass3, ud::kNewRow, prefs.userClass == 3, 1);
  UDEndGroup();
}

void addOthers() {
  constexpr int kWidth = 8;
  UDBeginGroup(kOtherGroup, ud::kSameRow, 1);
  UDAddButton(ud::kCheckBox, kBeginner, ud::kNewRow, prefs.userClass == 0, !DebugEnabled);
  for (const Box& box : kOtherBoxes) addBox(box);
  UDAddEdit(0, kTrueWidth, ud::kNewRow, kWidth, trueWidth.shown().c_str(), -1, 1);
  UDEndGroup();
}

}  // namespace

void PrefDialog() {
  trueWidthAfterScaling();
  trueWidth = LengthField(kTrueWidth, prefs.minTrueWidth);
  if (!UDCreate(onDialog, kTitle, nullptr)) return;
  UDBeginGroup(kDisplayGroup, ud::kNewRow, 1);
  for (const Box& box : kDisplayBoxes) addBox(box);
  UDEndGroup();
  UDBeginGroup(kPourGroup, ud::kSameRow, 1);
  for (const Box& box : kPourBoxes) addBox(box);
  UDEndGroup();
  addChecks();
  if (DebugEnabled) addClasses();
  addOthers();
  UDAddButton(ud::kPushButton, kSaveDefaults, ud::kNewRow, 0, 1);
  UDRun();
}

void PrefSave(const Preferences& values) {
  constexpr double kMilsPerInch = 1000;
  const double trueWidthInMils = values.minTrueWidth * boardHeader().baseUnitInches * kMilsPerInch;
  std::vector<platform::ProfileChange> changes;
  const auto write = [&](const char* key, int value) {
    changes.push_back({key, std::to_string(value)});
  };
  write("ALLOW_COMP_EDITS", prefs.allowCompEdits);
  write("ACTIVATE_ON_LINE_DRC", prefs.activateOnLineDrc);
  write("INSTANTANEOUS_RECONN_MODE", prefs.instantaneousReconnMode);
  write("USERCLASS", values.userClass);
  write("MINTRUEWIDTH", static_cast<int>(trueWidthInMils + 0.4999));
  forEachBox([&](const Box& box) { write(box.key, values.*box.value); });
  const bool isSaved = changePreferences("PREFERENCES", changes);
  PrefApplyToHeader();
  UMessage(isSaved ? LangStr(kSaved)
                   : "The defaults were not saved: \"vantry.ini\" cannot be written.");
}
