// Which design checks run, how test points are placed, and what the clean-up does.
#include "editor/base/preferences.h"
#include "editor/base/settings_in_force.h"
#include "editor/checks/checks.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/design_checks.h"
#include "editor/dialogs/forms/form.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/dialogs/setup/stored_preferences.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"

namespace dialogs {

namespace {

using namespace texts::check_options;

/// A check box for a preference that is on or off.
struct Switch {
  // The box in the form that shows the preference and sets it.
  int id;
  // A pointer to a member of Preferences, so that one table serves both to fill the boxes from
  // prefs and to read them back.
  int Preferences::*value;
};

// Adds one box per entry, ticked as prefs stands now. Nothing is written back until read is called
// for the same table.
void describe(Form& form, std::span<const Switch> switches, int row) {
  for (const Switch& one : switches) form.box(one.id, prefs.*one.value, 1, row);
}

// The counterpart of describe. It overwrites prefs, so it belongs after whatever may still refuse
// the form.
void read(const Form& form, std::span<const Switch> switches) {
  for (const Switch& one : switches) prefs.*one.value = form.isChecked(one.id);
}

// The handlers copy checkAll, because they run when a button is pressed, long after this call has
// returned. What checkAll itself refers to, such as the form, must live as long as the form runs.
void describeAllAndNone(Form& form, const std::function<void(bool)>& checkAll) {
  form.button(kAll, [=] { checkAll(true); });
  form.button(
      kNone, [=] { checkAll(false); }, true, kSameRow);
}

// ---------------------------------------------------------------- design checks

constexpr Switch kCheckSwitches[] = {{kPlacementSpacing, &Preferences::doPlaceSpaceCheck},
                                     {kRoutingSpacing, &Preferences::doRouteSpaceCheck},
                                     {kCopperPours, &Preferences::doCopperPourCheck}};
// Kept out of kCheckSwitches so that the buttons for all and none leave it alone.
constexpr Switch kWindowSwitch[] = {{kWindowOnly, &Preferences::checkWindowOnly}};
// TICKED_RULES calls BOX once for each rule; only the text, as the box's id, and the rule, as its
// flag, are used here.
constexpr FlagBox kRuleBoxes[] = {
#define BOX(rule, bit, text) {text, rule},
    TICKED_RULES(BOX)
#undef BOX
};
// Inverted: a ticked box means that kDrcWithoutDetail is clear.
constexpr FlagBox kDetailBox[] = {{kDrawings, kDrcWithoutDetail, true}};

// Takes the rules over into drcRulesInForce and prefs together, then the switches, and writes all
// of them to the settings.
void storeChecks(const Form& form) {
  int rules = drcRulesInForce;  // with those that have no box
  form.flags(kRuleBoxes).applyTo(rules);
  form.flags(kDetailBox).applyTo(rules);
  // The exclusive or leaves the bits that differ. If the detail bit is set both before and after,
  // it cancels out and the tree is kept, whatever other rules have changed.
  const bool changesTree = (rules ^ drcRulesInForce) & kDrcWithoutDetail;
  drcRulesInForce = prefs.drcRules = rules;
  if (changesTree) {
    UrObjInvalidate();
    // A tree that has not been built yet is not built here; one that exists is made anew, after
    // the new rules are in force.
    if (qtreeBuilt) MzQTreeInit();
  }
  read(form, kCheckSwitches);
  read(form, kWindowSwitch);
  // Takes its values from prefs, so both reads have to come first.
  storePreferences({{"DRC_RULES", prefs.drcRules},
                    {"DO_PLACE_SPACE_CHECK", prefs.doPlaceSpaceCheck},
                    {"DO_ROUTE_SPACE_CHECK", prefs.doRouteSpaceCheck},
                    {"DO_COPPER_POUR_CHECK", prefs.doCopperPourCheck},
                    {"CHECK_WINDOW_ONLY", prefs.checkWindowOnly}});
}

// ---------------------------------------------------------------- test points

constexpr double kWidestPitch = 1.001;  ///< inches

/// The only via that changes layers is a test point's: every via would be one.
bool hasOnlyTestPointVia() {
  // Counts the vias present on more than one track layer, and those of them flagged as test
  // points. With via 1 flagged and on two layers, and via 2 on one layer, both counts are 1 and
  // the answer is true. A second via on two layers makes vias 2, and the answer false.
  int vias = 0, testPoints = 0;
  for (int via = 1; via <= boardHeader().viaPadstackCount; ++via) {
    int layers = 0;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      layers += carriesTracks(layer) && ThruIsDefined(via, layer);
    vias += layers > 1;
    testPoints += layers > 1 && (ThruGetPtr(via)->flags & kPadstackTestPoint);
  }
  return vias == 1 && testPoints == 1;
}

// Checks everything before the first assignment, so that a refused form changes neither prefs nor
// the board. This relies on refuse not returning.
void storeTestPoints(const Form& form) {
  const dbView before = boardHeader();
  // When the field yields no length, the board's present pitch stands in for it.
  const int pitch = form.length(kPitch, kNoPitch).value_or(int{before.testPitch});
  // The limit is in inches and the pitch in base units. With a base unit of 0.001 inch it is about
  // 1001, so a pitch of 1000, one inch, still passes.
  if (pitch < 0 || pitch > kWidestPitch / before.baseUnitInches) {
    refuse(kPitch, before.flags & kBoardMetric ? kPitchInMm : kPitchInMils);
  }
  // Without leave to use vias as test points, a board whose single layer-changing via is a test
  // point would have no via left to route with.
  if (!form.isChecked(kViasAsTestPoints) && hasOnlyTestPointVia())
    refuse(kViasAsTestPoints, kNeedsVia);

  prefs.testPtViasAllowed = form.isChecked(kViasAsTestPoints);
  prefs.testPtUnderComps = form.isChecked(kUnderComponents);
  prefs.pinTestPts = form.isChecked(kPinsAsTestPoints);
  prefs.testPtPitch = pitch;
  // Copies from prefs, which must therefore hold the new values already. The board is marked as
  // modified only if its header really differs afterwards.
  changeBoardSettings([](dbView& header) {
    header.testConvertVias = int16_t(prefs.testPtViasAllowed);
    header.testUnderParts = int16_t(prefs.testPtUnderComps);
    header.testPinsThrough = int16_t(prefs.pinTestPts);
    header.testPitch = prefs.testPtPitch;
  });
  storePreferences({{"TEST_PT_VIAS_ALLOWED", prefs.testPtViasAllowed},
                    {"TEST_PT_UNDER_COMPS", prefs.testPtUnderComps},
                    {"PIN_TEST_PTS", prefs.pinTestPts},
                    {"TEST_PT_PITCH", prefs.testPtPitch}});
}

/// False when the person keeps them.
bool deleteTestPoints() {
  if (!UAskYesNo(LangStr(kAskDelete))) return false;
  // The order counts: what is held is let go before the points are cleared, and the fills are
  // freed before the windows are painted again.
  letGoEverywhere();
  tpClearAll();
  UrObjInvalidate();
  GeoFillsFreeAll();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
  WinRedrawAll();
  UMessage(LangStr(kDeleted));
  return true;
}

// ---------------------------------------------------------------- clean-up

constexpr FlagBox kPassBoxes[] = {
    {kMitreRightAngles, kCleanRightAngles}, {kRemoveAcuteAngles, kCleanAcuteAngles},
    {kRemoveCorners, kCleanVertices},       {kShareTracks, kCleanSharedTracks},
    {kShareVias, kCleanSharedVias},         {kImproveExits, kCleanExits}};
// Separate from the passes, so that the buttons for all and none do not touch it.
constexpr FlagBox kHeldCornersBox[] = {{kLockedCornersToo, kCleanHeldCorners}};
constexpr Switch kUnusedSwitches[] = {{kPadstacks, &Preferences::removeUnusedPadstacks},
                                      {kFootprints, &Preferences::removeUnusedFootprints},
                                      {kNets, &Preferences::removeUnusedNets}};

// Runs when the form is accepted and also from the buttons for all and none, so it must cope with
// being called several times while the form is open.
void storeCleanUp(const Form& form) {
  // This bit has no box, so no box could clear it. Other bits without a box stay as they are.
  cleanUpInForce &= ~kCleanMultiPass;
  form.flags(kPassBoxes).applyTo(cleanUpInForce);
  form.flags(kHeldCornersBox).applyTo(cleanUpInForce);
  prefs.dfmFlags = int16_t(cleanUpInForce);
  read(form, kUnusedSwitches);
  storePreferences({{"DFM_FLAGS", prefs.dfmFlags},
                    {"REMOVE_UNUSED_NETS", prefs.removeUnusedNets},
                    {"REMOVE_UNUSED_FOOTPRINTS", prefs.removeUnusedFootprints},
                    {"REMOVE_UNUSED_PADSTACKS", prefs.removeUnusedPadstacks}});
}

}  // namespace

}  // namespace dialogs

using namespace dialogs;

// The boxes for details and for the window alone stand outside what the buttons for all and none
// change.
int UiDrcOptions() {
  Form form(kChecksDialog);
  form.group(kChecks, [&] {
    describe(form, kCheckSwitches, kTwoInRow);
    form.boxes(kRuleBoxes, prefs.drcRules, 1, kTwoInRow);
    describeAllAndNone(form, [&form](bool checked) {
      for (const Switch& one : kCheckSwitches) form.check(one.id, checked);
      for (const FlagBox& box : kRuleBoxes) form.check(box.id, checked);
    });
  });
  form.box(kDetailBox[0], prefs.drcRules);
  describe(form, kWindowSwitch, kNewRow);
  // The check of placement runs for a whole board only, so its box is greyed while the window
  // alone is to be checked. The start event sets this for the form as it opens.
  for (const int event : {int{ud::kStart}, int{kWindowOnly}})
    form.on(event, [&] { form.enable(kPlacementSpacing, !form.isChecked(kWindowOnly)); });
  return form.run([&] { storeChecks(form); });
}

// Shows the values of the board's header, not those in prefs; accepting writes both.
int UiTestPointOptions() {
  const dbView& header = boardHeader();
  Form form(kTestPointDialog);
  form.box(kViasAsTestPoints, header.testConvertVias);
  form.box(kUnderComponents, header.testUnderParts);
  form.box(kPinsAsTestPoints, header.testPinsThrough);
  form.lengthEdit(kPitch, header.testPitch);
  form.button(kDeleteTestPoints, [&form] {
    // After a deletion the form closes without storing its other fields. If the person declines,
    // it stays open.
    if (deleteTestPoints()) form.cancel();
  });
  return form.run([&] { storeTestPoints(form); });
}

int UiCleanupOptions() {
  // The usual passes are suggested only when nothing at all is chosen. With dfmFlags 0 but
  // removeUnusedNets 1, the passes are shown unticked, since that is a choice too.
  const bool isSet = prefs.dfmFlags || prefs.removeUnusedNets || prefs.removeUnusedFootprints ||
                     prefs.removeUnusedPadstacks;
  const int shown = isSet ? int{prefs.dfmFlags} : int{kUsualCleanUp};
  Form form(kCleanUpDialog);
  form.group(kPasses, [&] {
    form.boxes(kPassBoxes, shown, 1, kTwoInRow);
    describeAllAndNone(form, [&form](bool checked) {
      for (const FlagBox& box : kPassBoxes) form.check(box.id, checked);
      // Stores at once, with the other boxes as they stand, so cancelling the form afterwards does
      // not take it back.
      storeCleanUp(form);
    });
    form.box(kHeldCornersBox[0], shown);
  });
  form.group(kUnused, [&] { describe(form, kUnusedSwitches, kThreeInRow); });
  return form.run([&] { storeCleanUp(form); });
}
