// Describing and running a form.
#include "editor/dialogs/forms/form.h"

#include "editor/base/lookups.h"
#include "editor/dialogs/forms/dialog_lists.h"
#include "editor/edits/names.h"
#include "editor/shell/settings/units.h"
#include "platform/dialogs.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/dialog_rows.h"

namespace dialogs {

namespace {

constexpr int kListLines = 10;

// Works as a stack: a dialog opened from another one is added behind it, and callback() finds the
// right form by the place.
std::vector<Form*> openForms;  ///< a dialog's user value is its place here

std::string gridText(Point grid) {
  char x[64], y[64];
  FormatGridValue(grid.x, x);
  FormatGridValue(grid.y, y);
  return grid.x == grid.y ? x : std::string(x) + "," + y;
}

}  // namespace

// Doubles the sign, so that "A&B" becomes "A&&B" and shows as one plain &.
std::string withoutKey(const std::string& text) {
  std::string doubled;
  for (const char letter : text) doubled.append(letter == '&' ? 2 : 1, letter);
  return doubled;
}

// The user value is set before the form is added, so the size is the very place it will get.
Form::Form(int titleId, Text title) {
  if (!UDCreate(callback, titleId, title.c_str())) ComErrInt(31307, titleId);
  UDSetUserValue(int(openForms.size()));
  openForms.push_back(this);
}

// Removes the last form, whichever that is, so forms have to end in the reverse order of their
// making, as local variables do.
Form::~Form() { openForms.pop_back(); }

// ---------------------------------------------------------------- describing

void Form::group(int labelId, const Work& describe, int enabled, int row) {
  UDBeginGroup(labelId, row, enabled);
  describe();
  UDEndGroup();
}

void Form::column(const Work& describe, int row) { group(0, describe, 1, row); }

void Form::note(Text text) { UDAddItem(ud::kCentredText, 0, withoutKey(text).c_str(), kNewRow, 1); }

void Form::label(int id, Text text, int row) {
  UDAddItem(ud::kLeftText, id, text.c_str(), row, 1);
  fields_[id] = {true};
}

void Form::space() { UDAddSpace(kNewRow); }

void Form::edit(int id, int width, Text text, int enabled, int row) {
  labelledEdit(id, LangStr(id), width, text, enabled, row);
}

// The text sits in the control after the id. `shown` is empty unless `enabled` is exactly 1, since
// greyed fields and those for several records begin without a value.
void Form::labelledEdit(int id, Text label, int width, Text text, int enabled, int row) {
  UDAddEditText(0, id, label.c_str(), row, width, text.c_str(), enabled);
  fields_[id] = {.enabled = enabled != 0,
                 .control = id + 1,
                 .shown = enabled == 1 ? platform::utf8(text) : ""};
}

void Form::lengthEdit(int id, int value, int enabled, int row, int width) {
  labelledLength(id, LangStr(id), value, enabled, row, width);
}

void Form::labelledLength(int id, Text label, int value, int enabled, int row, int width) {
  labelledEdit(id, label, width, UiUnitsFromBase(value), enabled, row);
  // Has to follow labelledEdit, which makes the field anew. The exact value is kept because the
  // text is rounded.
  fields_[id].exact = {value, value};
}

void Form::gridEdit(int id, Point grid) {
  constexpr int kWidth = 8;
  edit(id, kWidth, gridText(grid));
  fields_[id].exact = grid;
  // Tells changeUnit to write the field back as a grid and not as a single length.
  fields_[id].isGrid = true;
}

void Form::numberEdit(int id, int value, int enabled, int row) {
  edit(id, kValueWidth, std::to_string(value), enabled, row);
}

void Form::rotationEdit(int id, int value, int enabled, int row) {
  edit(id, kValueWidth, rotationText(value), enabled, row);
}

void Form::scrollEdit(int id, int value, int enabled, Slider slider) {
  const std::string legend = slider.legend ? LangStr(slider.legend) : "";
  UDAddScrollEdit(0, id, kNewRow, legend.c_str(), slider.width, value, slider.least, slider.most,
                  enabled);
  fields_[id] = {.enabled = enabled != 0,
                 .control = id + 3,
                 .shown = enabled == 1 ? std::to_string(value) : ""};
}

void Form::combo(int id, int kind, int width, Text text, int enabled) {
  labelledCombo(id, LangStr(id), kind, width, text, enabled);
}

void Form::labelledCombo(int id, Text label, int kind, int width, Text text, int enabled) {
  // kLabelAbove belongs to this class and not to the kit, so it is taken out of the kind; without
  // it the label goes beside the box.
  kind = kind & kLabelAbove ? kind & ~kLabelAbove : kind | ud::kLabelBeside;
  UDAddComboText(kind, id, label.c_str(), width, kListLines, kNewRow, enabled);
  // Marked as a combo box, so that hear() puts the text in when the dialog starts.
  fields_[id] = {enabled != 0, id + 1, true, enabled == 1 ? text : ""};
}

void Form::layerList(int id, std::optional<int> layer, int enabled) {
  combo(id, ud::kDropDownList, kListWidth, layer ? layerName(*layer) : "", enabled);
  addLayers(id, true);
}

void Form::netCombo(int id, Text text, int enabled) {
  combo(id, ud::kDropDown | ud::kSorted, kListWidth, text, enabled);
  addNets(id);
}

void Form::listBox(int id, int width, int lines, int enabled) {
  UDAddListbox(ud::kMultipleSelection, id, width, lines, kNewRow, enabled);
  fields_[id] = {.enabled = enabled != 0, .control = id + 1};
}

// A chosen entry is only noted here and selected at the start of the dialog. The list has to be
// described before, as at() throws for an unknown id.
void Form::addEntry(int list, Text text, int value, bool chosen) {
  UDAddListString(list, text.c_str(), value);
  if (chosen) fields_.at(list).chosen.push_back(value);
}

void Form::addLayers(int list, bool withGlobal) { UDFillLayers(list, withGlobal); }

void Form::addNets(int list) { UDFillNets(list); }

void Form::addPadstacks(int list, int kinds) { UDFillPadstacks(list, kinds); }

void Form::box(int id, bool checked, int enabled, int row) {
  UDAddButton(ud::kCheckBox, id, row, checked, enabled);
  fields_[id] = {enabled != 0};
}

void Form::box(FlagBox flagBox, int flags, int enabled, int row) {
  // An inverted box is checked while its flag is clear: false differs from true.
  box(flagBox.id, ((flags & flagBox.flag) != 0) != flagBox.inverted, enabled, row);
}

void Form::boxes(std::span<const FlagBox> boxes, int flags, int enabled, int row) {
  for (const FlagBox& one : boxes) box(one, flags, enabled, row);
}

void Form::radio(int id, bool checked, int enabled, int row) {
  UDAddButton(ud::kRadioButton, id, row, checked, enabled);
  fields_[id] = {enabled != 0};
}

void Form::radios(std::span<const Option> options, int value, int enabled, int row) {
  for (const Option& option : options) radio(option.id, option.value == value, enabled, row);
}

// `enabled` goes to the frame and to the buttons alike. A value that no option has leaves all of
// them unchecked.
void Form::radioGroup(int labelId, std::span<const Option> options, int value, int enabled,
                      int row) {
  group(
      labelId, [&] { radios(options, value, enabled, row); }, enabled);
}

void Form::button(int id, Work pressed, bool enabled, int row) {
  UDAddButton(ud::kPushButton, id, row, 0, enabled);
  fields_[id] = {enabled};
  on(id, std::move(pressed));
}

void Form::rename(int id, Text text) { UDSetText(id, id, withoutKey(text).c_str()); }

// Leaves the focus alone when none of them can be used.
void Form::beginAt(std::initializer_list<int> fields) {
  for (const int id : fields)
    if (usable(id)) return UDSetFocus(id);
}

// Replaces earlier work for the same id.
void Form::on(int id, Work work) { handlers_[id] = std::move(work); }

// ---------------------------------------------------------------- running

bool Form::run(const Work& accept) {
  // Makes `accept` the work of the OK button, so a refusal in it is caught by hear() like any
  // other.
  on(ud::kOk, accept);
  return UDRun() != 0;
}

void Form::pressOk() { UDPressOK(); }

void Form::cancel() { UDCancel(); }

int Form::callback(int reason) { return openForms[UDGetUserValue()]->hear(reason); }

// At the start it first fills in combo boxes and list choices, so work registered for ud::kStart
// already finds them in place. The result is 1 when the work went through, and 0 when there is
// none or it refused.
int Form::hear(int reason) {
  if (reason == ud::kStart) {
    for (auto& [id, field] : fields_) {
      // Passes a copy, because show() assigns to this same string.
      if (field.isCombo) show(id, std::string(field.shown));
      for (const int value : field.chosen)
        platform::setEntrySelected(UDWindow(), field.control, entryWith(field, value), true);
    }
  }
  const auto handler = handlers_.find(reason);
  if (handler == handlers_.end()) return 0;
  try {
    handler->second();
    return 1;
  } catch (const Refusal& refusal) {
    // A refusal without a text shows no message, but can still move the focus.
    if (!refusal.text.empty()) UMessage(refusal.text.c_str());
    if (usable(refusal.focus)) UDSetFocus(refusal.focus);
    return 0;
  }
}

void Form::enable(int id, bool enabled) {
  const auto field = fields_.find(id);
  if (field == fields_.end()) return;
  // Keeps the field's own state in step with the control; an id that was never described is
  // ignored above.
  field->second.enabled = enabled;
  UDEnable(id, enabled ? 0 : ud::kGreyed);
}

void Form::check(int id, bool checked) { UDSetButtonState(id, checked); }

// Leaves `shown` and `exact` alone, so the text counts as the person's own. A combo box selects
// the matching entry if there is one; otherwise, and for an empty text, the text is just written.
void Form::type(int id, Text text) {
  const Field& field = fields_.at(id);
  const bool isListed = field.isCombo && !text.empty();
  const int entry = isListed ? platform::findEntry(UDWindow(), field.control, text, true) : -1;
  if (entry >= 0) {
    platform::selectEntry(UDWindow(), field.control, entry);
  } else {
    platform::setControlText(UDWindow(), field.control, text);
  }
}

void Form::show(int id, Text text) {
  type(id, text);
  Field& field = fields_.at(id);
  // Reads the text back from the control, so that later comparisons are with what really stands
  // there.
  field.shown = platform::controlText(UDWindow(), field.control);
  // The old exact value does not belong to the new text. showLength and showGrid therefore set
  // theirs after calling show().
  field.exact.reset();
}

void Form::showRotation(int id, int value) { show(id, rotationText(value)); }

void Form::showLength(int id, int value) {
  show(id, UiUnitsFromBase(value));
  fields_.at(id).exact = {value, value};
}

void Form::showGrid(int id, Point grid) {
  show(id, gridText(grid));
  fields_.at(id).exact = grid;
}

// Reads the lengths while the old unit still holds, since the same digits would mean something
// else after change(). What cannot be read falls back to the exact value, and fields that began
// empty are passed over.
void Form::changeUnit(const Work& change) {
  std::map<int, Point> kept;
  for (const auto& [id, field] : fields_)
    if (field.exact && !field.shown.empty()) kept[id] = lengths(id).value_or(*field.exact);
  change();
  for (const auto& [id, value] : kept)
    if (fields_.at(id).isGrid)
      showGrid(id, value);
    else
      showLength(id, value.x);
}

}  // namespace dialogs
