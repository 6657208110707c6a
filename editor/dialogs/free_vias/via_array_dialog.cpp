// How arrays of free vias are laid out. The preferences keep the lengths in inches.
#include "editor/base/lookups.h"
#include "editor/base/preferences.h"
#include "editor/dialogs/components/footprint_field.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/free_vias/free_via_defaults.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/dialogs/setup/stored_preferences.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace dialogs {

namespace {

using namespace texts::via_array_dialog;
using texts::free_via_defaults::kViaFootprint;
using texts::free_via_defaults::kViaGroup;
using texts::free_via_defaults::kViaNet;

// Inches.
constexpr double kUsualPitch = 0.1, kPeripheryPitch = 0.01;
// Slightly wider than 0.001 to 10 inches, so that these two values still pass if the conversion to
// base units rounds them.
constexpr double kLeastPitch = 0.0009, kMostPitch = 10.001;

// Lengths in the form are whole base units; multiplying by the inches per unit gives what the
// preferences keep.
double toInches(int length) { return length * boardHeader().baseUnitInches; }

// Each check prepares the next: a footprint must be found before its flags are read, and must have
// a via padstack before the layers of that padstack are searched. A name starting with "-" is
// refused unless the board already has such a footprint, so it never reaches the loading step.
int readFootprint(const Form& form) {
  const std::string name = form.text(kViaFootprint);
  if (name.empty()) refuse(kViaFootprint, kNeedsPadstack);
  if (name.starts_with('-') && SymFind(name.c_str()) == 0) refuse(kViaFootprint, kNoFreeVia);
  const int footprint = findOrLoadFootprint(name);
  if (footprint == 0) refuse(kViaFootprint, kNoPadstack, name);
  if (!(headOf(footprint).flags & kFootprintFreeVia)) refuse(kViaFootprint, kNotForFreeVias);
  const int via = viaOfFootprint(footprint);
  if (via == 0) refuse(kViaFootprint, kNoVia);
  if (!isDefinedAnywhere(via)) refuse(kViaFootprint, kUndefined);
  return footprint;
}

// A blank field keeps the pitch from before. The limits are converted to base units for the
// comparison, and the result goes back to inches.
double readPitch(const Form& form, int field, const std::string& axis, double before) {
  const std::optional<int> pitch = form.length(field, messageText(kNoPitch, axis));
  if (!pitch) return before;
  if (*pitch < lengthOfInches(kLeastPitch) || *pitch > lengthOfInches(kMostPitch))
    refuse(field, kPitchRange, axis);
  return toInches(*pitch);
}

void accept(const Form& form) {
  // Everything is gathered in a copy, so a refusal at any field leaves the preferences in force as
  // they were.
  Preferences next = prefs;
  next.frviaFootprint = NameStr(headOf(readFootprint(form)).name);
  const std::string net = form.text(kViaNet);
  if (net.empty() || net == "-") refuse(kViaNet, kNeedsNet);
  next.frviaNet = netName(netNamed(net, kViaNet));
  // A blank group keeps the previous one; it does not mean group 0.
  next.frviaGroup = int16_t(form.number(kViaGroup, 0, kHighestViaGroup).value_or(next.frviaGroup));
  next.frviaLock = form.isChecked(kLock);
  next.frviaPeripheryOnly = form.isChecked(kPeripheryOnly);
  next.frviaXPitch = readPitch(form, kPitchX, "X", next.frviaXPitch);
  next.frviaYPitch = readPitch(form, kPitchY, "Y", next.frviaYPitch);

  // A blank spacing stands for the previous one, converted to base units so that the tolerance can
  // be measured against it.
  const int spacing = form.length(kSpacing, kNoSpacing).value_or(lengthOfInches(next.frviaSpacing));
  if (spacing < 0) refuse(kSpacing, kNegativeSpacing);
  const std::optional<int> tolerance = form.length(kTolerance, kNoTolerance);
  // A typed tolerance may run from 0 up to the spacing itself: with a spacing of 500, both 0 and
  // 500 pass and 501 is refused.
  if (tolerance && (*tolerance < 0 || *tolerance > spacing)) refuse(kTolerance, kToleranceTooLarge);
  next.frviaSpacing = toInches(spacing);
  if (tolerance) next.frviaTolerance = toInches(*tolerance);

  // From here on nothing is refused, and what is stored is exactly what is now in force.
  prefs = next;
  storePreferences({{"FRVIA_X_PITCH", prefs.frviaXPitch},
                    {"FRVIA_Y_PITCH", prefs.frviaYPitch},
                    {"FRVIA_TOLERANCE", prefs.frviaTolerance},
                    {"FRVIA_SPACING", prefs.frviaSpacing},
                    {"FRVIA_FOOTPRINT", prefs.frviaFootprint},
                    {"FRVIA_GROUP", prefs.frviaGroup},
                    {"FRVIA_NET", prefs.frviaNet},
                    {"FRVIA_LOCK", prefs.frviaLock},
                    {"FRVIA_PERIPHERY_ONLY", prefs.frviaPeripheryOnly}});
}

}  // namespace

}  // namespace dialogs

int UiFrViaArrayDialog() {
  using namespace dialogs;
  // A pitch of 0 marks preferences that were not set yet. They start with a pitch of 0.1, half of
  // that (0.05) as spacing and a tenth of the spacing (0.005) as tolerance. These values stay in
  // memory even if the dialog is cancelled, but only accept() stores them.
  if (prefs.frviaXPitch == 0) {
    prefs.frviaXPitch = prefs.frviaYPitch = kUsualPitch;
    prefs.frviaSpacing = kUsualPitch / 2;
    prefs.frviaTolerance = prefs.frviaSpacing / 10;
  }
  Form form(kTitle);
  form.column([&] {
    // The preferences keep names, which the present board may not know. A footprint or net that is
    // not found gives way to the usual proposal.
    const int footprint = SymFind(prefs.frviaFootprint.c_str());
    describeViaList(form, kFreeVia,
                    footprint ? baseNameOf(footprint) : frViaDefaultFootprint(kFreeVia));
    form.netCombo(kViaNet,
                  NetFind(prefs.frviaNet.c_str()) ? prefs.frviaNet : frViaDefaultNet(kFreeVia));
    form.numberEdit(kViaGroup, prefs.frviaGroup);
    form.lengthEdit(kPitchX, lengthOfInches(prefs.frviaXPitch));
    form.lengthEdit(kPitchY, lengthOfInches(prefs.frviaYPitch));
    form.lengthEdit(kSpacing, lengthOfInches(prefs.frviaSpacing));
    form.lengthEdit(kTolerance, lengthOfInches(prefs.frviaTolerance));
  });
  form.box(kLock, prefs.frviaLock);
  form.box(kPeripheryOnly, prefs.frviaPeripheryOnly, 1, kSameRow);
  // A change of this box overwrites both pitch fields, including anything typed there: 0.01 inches
  // for the periphery, 0.1 otherwise. A different pitch therefore has to be entered after the box
  // is set.
  form.on(kPeripheryOnly, [&] {
    const double pitch = form.isChecked(kPeripheryOnly) ? kPeripheryPitch : kUsualPitch;
    for (const int field : {kPitchX, kPitchY}) form.showLength(field, lengthOfInches(pitch));
  });
  return form.run([&] { accept(form); });
}
