// The preferences that people change most, and their defaults in the file.
#include <string>

#include "editor/base/preferences.h"
#include "editor/dialogs/forms/form.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/settings.h"

namespace {

using namespace texts::preference_dialog;
using dialogs::Form;

// Fills a form from the preferences and from the state of the design window, greys what depends on
// other boxes, and takes the answers over. Two kinds of state meet here: preferences, which
// collect() returns as a copy for putInForce(), and modes of the window, which collect() switches
// at once by command. The save button collects as well, but passes the copy to PrefSave(), which
// writes it to the file without making it the current preferences.
constexpr int kUsualClass = 2;

/// A check box that is one preference, or its opposite.
struct Box {
  int id;
  int Preferences::*value;
  const char* key;
  // With TRANSLUCENT, a stored 0 shows as a checked box, and a checked box is stored as 0. The
  // file gets the stored value, not the state of the box.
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
constexpr Box kErrorBox = {kAllowErrors, &Preferences::allowDrcErrors, "ALLOW_DRC_ERRORS"};
constexpr Box kOtherBoxes[] = {
    {kToolByClick, &Preferences::autoTool, "AUTOTOOL"},
    {kMoveFreeVias, &Preferences::moveFreeVias, "MOVE_FREE_VIAS"},
};

template <class Act>
void forEachBox(Act act) {
  // describe() adds the boxes table by table on its own, so a new table belongs in both places, or
  // its boxes are shown but neither collected nor saved.
  for (const Box& box : kDisplayBoxes) act(box);
  for (const Box& box : kPourBoxes) act(box);
  act(kErrorBox);
  for (const Box& box : kOtherBoxes) act(box);
}

constexpr dialogs::Option kClasses[] = {{kClass0, 0}, {kClass2, kUsualClass}, {kClass3, 3}};

/// How the drawing works: these are no preferences, but what its window is now.
struct Modes {
  bool checks = false, reconnects = false;
  bool operator==(const Modes&) const = default;
};

void* drawing() { return windowOfKind(kDesignWindow); }

/// Neither where no board is drawn. A command that needs the routing map may have borrowed the
/// window.
Modes modesOfDrawing() {
  const WinBlock* const block = WinBlockOf(drawing());
  if (!block) return {};
  const WinRecord& window = block->record;
  if (window.kind == kPlaceWindow) return {window.DRCEnabled != 0, true};
  // A route window stands for checks that are on, unless it is to return to the design window:
  // then it is only borrowed and counts as unchecked.
  return {window.kind == kRouteWindow && window.returnKind != kDesignWindow, false};
}

void greyWhatDepends(Form& form) {
  const bool pours = form.isChecked(kPoursShown);
  form.enable(kFastPour, pours);
  form.enable(kSkeletonPour, pours);
  // Fast pours rule this out, so it needs pours shown and kFastPour unchecked.
  form.enable(kConnectThroughPours, pours && !form.isChecked(kFastPour));
  const bool checks = !form.isChecked(kReconnect);
  const bool canSwitch = drawing() && !LibManIsOpen();  // which the drawing would close
  form.enable(kReconnect, canSwitch);
  form.enable(kOnlineCheck, canSwitch && checks);
  form.enable(kAllowErrors, checks && form.isChecked(kOnlineCheck));
}

/// Through their commands, which toggle them in the window in front. The checks have none while
/// placing reconnects.
void switchModes(Modes wanted) {
  const Modes before = modesOfDrawing();
  // When nothing differs, the drawing is not even brought to the front.
  if (wanted == before) return;
  if (activeWindow() != drawing() || platform::isMinimised(drawing())) sendToFrame(kDesignWindow);
  // Reconnecting is left first and entered last, so that the checks are toggled in between, where
  // their command works. From reconnecting to checks this runs kPlaceMode, then kOnlineChecks. If
  // reconnecting stays on while the checks change, it goes off and on again around them.
  if (before.reconnects) UiRouteCommand(cmd::kPlaceMode);
  if (wanted.checks != before.checks) UiRouteCommand(cmd::kOnlineChecks);
  if (wanted.reconnects) UiRouteCommand(cmd::kPlaceMode);
}

int chosenClass(const Form& form) {
  // The single box gives 0 or 2. Class 3 can come only from the radio buttons, also when none of
  // them is chosen.
  if (!DebugEnabled) return form.isChecked(kBeginner) ? 0 : kUsualClass;
  return form.chosen(kClasses).value_or(3);
}

Preferences collect(const Form& form) {
  const int trueWidth = form.length(kTrueWidth, kBadWidth).value_or(prefs.minTrueWidth);
  // Stands ahead of switchModes(), whose commands act on the window at once, while the preferences
  // are still only a copy.
  if (trueWidth < 0) dialogs::refuse(kTrueWidth, kBadWidth);
  switchModes({form.isChecked(kOnlineCheck), form.isChecked(kReconnect)});
  if (form.isChecked(kComponentEdits) != (prefs.allowCompEdits != 0))
    sendToFrame(cmd::kComponentEdits);
  // Copied after the commands above, so that a preference they change is carried along and not put
  // back by putInForce().
  Preferences values = prefs;
  forEachBox([&](const Box& box) { values.*box.value = form.isChecked(box.id) != box.isOpposite; });
  values.minTrueWidth = trueWidth;
  values.userClass = chosenClass(form);
  return values;
}

// Decides whether putInForce() redraws: a preference that alters the picture has to be listed
// here, or its change stays invisible until something else repaints.
bool drawsAlike(const Preferences& a, const Preferences& b) {
  for (const auto value :
       {&Preferences::fastPour, &Preferences::skeletonPour, &Preferences::hollowPads,
        &Preferences::carriedFlag, &Preferences::minTrueWidth, &Preferences::translucent,
        &Preferences::connectThruPours, &Preferences::tdEffects, &Preferences::disableCopperPour})
    if (a.*value != b.*value) return false;
  return true;
}

void putInForce(const Preferences& values) {
  // Compared before prefs is overwritten, since afterwards both sides would be equal and nothing
  // would be redrawn.
  const bool redraws = !drawsAlike(prefs, values);
  prefs = values;
  trueWidthOnNewBoard();
  PrefApplyToHeader();
  UMenuSetUserClass(prefs.userClass);
  WinEnsureCurrent(0);
  if (redraws) WinRedrawAll();
  if (Ui) UpdateWindowCaption();
}

void addBox(Form& form, const Box& box) {
  form.box(box.id, (prefs.*box.value != 0) != box.isOpposite);
}

void describe(Form& form) {
  constexpr int kWidth = 8;
  form.group(kDisplayGroup, [&] {
    for (const Box& box : kDisplayBoxes) addBox(form, box);
  });
  const auto pours = [&] {
    for (const Box& box : kPourBoxes) addBox(form, box);
  };
  form.group(kPourGroup, pours, 1, ud::kSameRow);
  form.group(kCheckGroup, [&] {
    const Modes modes = modesOfDrawing();
    form.box(kOnlineCheck, modes.checks);
    addBox(form, kErrorBox);
    form.box(kReconnect, modes.reconnects);
    form.box(kComponentEdits, prefs.allowCompEdits);
  });
  const auto classes = [&] { form.radios(kClasses, prefs.userClass); };
  if (DebugEnabled) form.group(kClassGroup, classes, 1, ud::kSameRow);
  const auto others = [&] {
    form.box(kBeginner, prefs.userClass == 0, !DebugEnabled);
    for (const Box& box : kOtherBoxes) addBox(form, box);
    form.lengthEdit(kTrueWidth, prefs.minTrueWidth, 1, ud::kNewRow, kWidth);
  };
  form.group(kOtherGroup, others, 1, ud::kSameRow);
  // Collecting switches the window's modes before PrefSave() starts, which reads them from the
  // window and not from the form.
  form.button(kSaveDefaults, [&form] { PrefSave(collect(form)); });
}

}  // namespace

void PrefDialog() {
  trueWidthAfterScaling();
  Form form(kTitle);
  describe(form);
  for (const int id : {int{ud::kStart}, kPoursShown, kFastPour, kReconnect})
    form.on(id, [&] { greyWhatDepends(form); });
  form.on(kOnlineCheck, [&] {
    // Reconnecting is unchecked before the greying, which reads that box and would otherwise grey
    // the checks that were just turned on.
    if (form.isChecked(kOnlineCheck)) form.check(kReconnect, false);
    greyWhatDepends(form);
  });
  form.run([&] { putInForce(collect(form)); });
}

// The class, the width and the boxes come from `values`, but component edits from prefs and the
// modes from the window, because collect() hands those over by command.
void PrefSave(const Preferences& values) {
  std::vector<platform::ProfileChange> changes;
  const auto write = [&](const char* key, int value) {
    changes.push_back({key, std::to_string(value)});
  };
  write("ALLOW_COMP_EDITS", prefs.allowCompEdits);
  // Without a drawing, modesOfDrawing() gives false for both, which would be written as 0; so the
  // two keys are left out.
  if (drawing()) {
    write("ACTIVATE_ON_LINE_DRC", modesOfDrawing().checks);
    write("INSTANTANEOUS_RECONN_MODE", modesOfDrawing().reconnects);
  }
  write("USERCLASS", values.userClass);
  // Goes around write(), which takes whole numbers only, as the width is converted for the file
  // and formatted with %g.
  changes.push_back({"MINTRUEWIDTH", filledText("%g", {trueWidthForFile(values.minTrueWidth)})});
  forEachBox([&](const Box& box) { write(box.key, values.*box.value); });
  const bool isSaved = changePreferences("PREFERENCES", changes);
  PrefApplyToHeader();
  UMessage(isSaved ? LangStr(kSaved) : LangStr(kNotSaved));
}
