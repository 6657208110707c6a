// Which segments of a jumper layer become wire links: their directions, their lengths, and the
// footprint for each length.
#include "editor/dialogs/layers/jumper_dialog.h"

#include "editor/base/settings_in_force.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::jumper_dialog;

constexpr int kLengths = 5;
// Rows count from 1, so the length fields run from 62104 to 62120. Both kinds of field advance by
// 4, which keeps each length beside its footprint.
constexpr int lengthField(int i) { return 62100 + 4 * i; }
constexpr int footprintField(int i) { return kFootprintLabel + 4 * i; }

constexpr int kDirectionFlags = kLayerNoVerticalJumpers | kLayerNoHorizontalJumpers;
// The layer stores what is forbidden, so "horizontal" is the flag against vertical jumpers and the
// other way round; 0 forbids neither.
constexpr Option kDirectionOptions[] = {{kBothDirections, 0},
                                        {kHorizontal, kLayerNoVerticalJumpers},
                                        {kVertical, kLayerNoHorizontalJumpers}};

bool isJumperLayer(int layer) {
  DbLev record;
  AltGet(kKindLayer, layer, &record);
  return record.flags & kLayerJumper;
}

/// 0 after telling the person that there is none.
int firstJumperLayer() {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (isJumperLayer(layer)) return layer;
  UMessage(LangStr(kNeedsJumperLayer));
  return 0;
}

void describeLengths(Form& form, int layer) {
  const AttributeEdit attributes;
  for (int i = 1; i <= kLengths; ++i) {
    // The row number is also the attribute's minor id, by which readLength puts each length back
    // in its place.
    const DbAttr length = attributes.get(kAttrJumperLength, kKindLayer, layer, i);
    form.labelledLength(lengthField(i), messageText(kLengthLabel, i), length.value);
    form.labelledEdit(footprintField(i), LangStr(kFootprintLabel), 15,
                      length.name ? NameStr(length.name) : "-", 1, kSameRow);
  }
}

// Builds the attribute for one row without its layer; runJumperDialog fills in majorId for each
// layer that it writes.
DbAttr readLength(const Form& form, int i) {
  DbAttr length{};
  length.key = kAttrJumperLength;
  length.majorKind = kKindLayer;
  length.minorKind = kDesign;
  length.minorId = int16_t(i);
  // A blank length becomes 0, which marks the row as unused.
  length.value = form.size(lengthField(i), kNoLength).value_or(0);
  const std::string footprint = form.text(footprintField(i));
  // A name is created only for a row in use. A row of length 0, or one whose footprint starts with
  // "-", keeps the name 0 from the initialization, which describeLengths shows as "-".
  if (length.value > 0 && !footprint.starts_with('-'))
    length.name = footprint.empty() ? 0 : createName(upperCase(footprint));
  return length;
}

}  // namespace

// Looks at the board first and at the edited layer second, so the person is told which of the two
// is lacking.
bool isEditingJumperLayer() {
  if (firstJumperLayer() == 0) return false;
  const int layer = AltGetFirst(kKindLayer);
  if (layer != 0 && isJumperLayer(layer)) return true;
  UMessage(LangStr(kNoJumperLayer));
  return false;
}

bool runJumperDialog() {
  const RecordEdit<DbLev> edit(kKindLayer, kTitle);
  Form form(kTitle);
  form.edit(kPrefix, 8, jumperPrefix);
  form.group(kDirections, [&] {
    form.radios(kDirectionOptions, edit.record().flags & kDirectionFlags, 1, kThreeInRow);
  });
  form.note(messageText(kHowMany, kLengths));
  form.note(LangStr(kEmptyIsUnused));
  form.column([&] { describeLengths(form, edit.entry().id); });

  return form.run([&] {
    // All rows are read before apply() opens its level, so a bad length is refused before any
    // layer has changed.
    std::vector<DbAttr> lengths;
    for (int i = 1; i <= kLengths; ++i) lengths.push_back(readLength(form, i));
    const int direction = form.chosen(kDirectionOptions).value_or(0);
    AttributeEdit attributes;
    edit.apply([&](const AltView& entry, DbLev& layer) {
      // The chosen flag replaces both direction flags, so an earlier choice does not linger; for
      // both directions, neither remains.
      FlagChange{direction, kDirectionFlags}.applyTo(layer.flags);
      // Every edited layer gets the same lengths; only majorId differs from one to the next.
      for (DbAttr& length : lengths) {
        length.majorId = entry.id;
        attributes.put(length);
      }
    });
    // The prefix is no layer data and is set last, once the layers have been changed. A blank or
    // untouched field leaves it alone.
    if (const auto prefix = form.typed(kPrefix)) jumperPrefix = upperCase(*prefix);
  });
}

}  // namespace dialogs

int UiJumperSetup() {
  using namespace dialogs;
  const bool isInEdit = AltGetDepth() > 0;
  // Inside an open edit the layer comes from that edit; otherwise the board's first jumper layer
  // is taken. If neither is to be had, the person has been told why and gets the layer sheet
  // instead.
  const int layer = isInEdit ? 0 : firstJumperLayer();
  if (isInEdit ? !isEditingJumperLayer() : layer == 0) {
    UWindowCreate(kLayerSheet, 0, 0);
    return 0;
  }
  EditLevel step;
  // runJumperDialog ends the program if the edit has no layer, so one is put in before it is
  // called.
  if (!isInEdit) step.put(kKindLayer, layer, LevGetPtr(layer));
  // Leaving without keep() drops this level, along with the layer that was put into it.
  if (!runJumperDialog()) return 0;
  step.keep();
  return 1;
}
