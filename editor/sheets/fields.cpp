/*
 * Runs dialogs and moves values between them and the Control records that describe their fields.
 * runDialog creates the dialog, has `describe` fill it and then runs it; runProperties adds the
 * status texts and the repaint. addControl and readControl are counterparts that switch on the
 * same kinds, so a new kind of field needs a case in both. A field that gives no new value leaves
 * `entered` unset, which is different from a refused one, where the reader returns false.
 */
#include "editor/sheets/fields.h"

#include "editor/base/meanwhile.h"
#include "editor/base/shared_texts.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "zibdb.h"

namespace {

constexpr int kNumberWidth = 5, kLengthWidth = 10;
constexpr int kUndetermined = 2;

// UDCreate takes a function without captures, which reaches the current callback through this
// pointer. It points at a local of runDialog, so it is good only while that call lasts.
const std::function<int(int)>* running = nullptr;

bool readLength(const Control& control, std::optional<int> shown, std::optional<int>& entered) {
  const std::string typed = typedIn(control.id);
  // Text equal to what was shown counts as untouched, so the exact stored length is not replaced
  // by its rounded form. An empty field also passes without a value.
  if (typed.empty() || (shown && typed == BaseToStr(*shown))) return true;  // which may be rounded
  const int value = UiUnitsToBase(typed.c_str(), 0);
  if (value == kNoCoordinate || value < 0) return refuseField(control.id, LangStr(control.message));
  entered = value;
  return true;
}

}  // namespace

bool runDialog(int title, const std::function<void()>& describe,
               const std::function<bool()>& accept, const std::function<void(int)>& react) {
  const std::function<int(int)> callback = [&](int reason) {
    // OK answers with the result of `accept`; a cancel never reaches `react`.
    if (reason == ud::kOk) return int{accept()};
    if (react && reason != ud::kCancel) react(reason);
    return 0;
  };
  const Meanwhile current(running, &callback);
  if (!UDCreate([](int reason) { return (*running)(reason); }, title, nullptr)) return false;
  describe();
  return UDRun() != 0;
}

bool runProperties(int title, const std::function<void()>& describe,
                   const std::function<bool()>& accept) {
  UStatusTextHold(LangStr(shared_text::kEditing));
  const bool accepted = runDialog(title, describe, accept);
  if (accepted && Ui) WinRedraw(0);
  UStatusText(LangStr(accepted ? shared_text::kChanged : shared_text::kCancelled));
  return accepted;
}

void addHeadline(const std::string& text) {
  constexpr int kHeadline = 30069;  ///< a control
  UDAddItem(ud::kCentredText, kHeadline, text.c_str(), ud::kNewRow, 1);
}

std::string typedIn(int control) {
  char text[256] = "";
  UDGetText(control, text, sizeof text);
  return text;
}

bool refuseField(int control, const std::string& why) {
  UMessage(why.c_str());
  UDSetFocus(control);
  return false;
}

// Neighbouring labelled controls share one group: the first, which follows none, opens it and the
// last, which is not followed, closes it. The test for a label relies on Number, Slider and Length
// standing after the other kinds in the enum.
void addControl(const Control& control, int value, int uses, bool follows, bool isFollowed) {
  const int id = control.id;
  // Labels and fields line up when they are alone in a group.
  const bool hasLabel = control.kind >= Control::Number;
  if (hasLabel && !follows) UDBeginGroup(0, ud::kNewRow, 1);
  switch (control.kind) {
    case Control::Group:
      UDBeginGroup(id, control.isBeside ? ud::kSameRow : ud::kNewRow, uses > 0);
      break;
    case Control::GroupEnd:
      UDEndGroup();
      break;
    case Control::Check:
      UDAddButton(ud::kCheckBox, id, follows ? ud::kSameRow : ud::kNewRow, value & control.value,
                  uses);
      break;
    case Control::Radio:
      // The mask picks the bits that this set of buttons shares: with mask 6, a value of 5 gives 4
      // and marks the button whose value is 4.
      UDAddButton(ud::kRadioButton, id, ud::kTwoInRow, (value & control.mask) == control.value,
                  uses);
      break;
    case Control::Number:
      UDAddEdit(0, id, ud::kNewRow, kNumberWidth, "", value, uses);
      break;
    case Control::Slider: {
      const std::string legend = control.message ? LangStr(control.message) : "";
      UDAddScrollEdit(0, id, ud::kNewRow, legend.c_str(), kNumberWidth,
                      std::max(value, control.leastOnSlider), control.leastOnSlider, control.most,
                      uses);
      break;
    }
    case Control::Length:
      // The length goes in as text, with -1 where Number passes its value.
      UDAddEdit(0, id, ud::kNewRow, kLengthWidth, std::string(BaseToStr(value)).c_str(), -1, uses);
  }
  if (hasLabel && !isFollowed) UDEndGroup();
}

bool readControl(const Control& control, std::optional<int> shown, std::optional<int>& entered) {
  int value = 0;
  switch (control.kind) {
    case Control::Check:
      value = UDIsButtonChecked(control.id);
      // An undetermined box leaves `entered` alone, while a cleared one gives 0, so the two can be
      // told apart.
      if (value != kUndetermined) entered = value ? control.value : 0;
      return true;
    case Control::Radio:
      // A button that is not chosen writes nothing, so it cannot overwrite what another one of its
      // set has entered.
      if (UDIsButtonChecked(control.id) == 1) entered = control.value;
      return true;
    case Control::Number:
    case Control::Slider:
      if (!UDGetInt(control.id, &value, control.least, control.most)) return false;
      if (value != ud::kNoValue) entered = value;
      return true;
    case Control::Length:
      return readLength(control, shown, entered);
    default:
      return true;
  }
}
