// Finds the layers of padstacks by name, flags, shape and size.
#include "editor/dialogs/footprints/padstack_fields.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::padstack_fields;
using namespace texts::padstack_selection;

// More than 1, as for several records, so no box says anything until the person decides it.
constexpr int kUndecided = 2;  ///< as `enabled`
// As key2 of an entry this makes the padstack dialog take the layers with kPadSelected.
constexpr int kMarkedLayers = -1;

// A box left undecided adds to neither mask, so it rules nothing out; with both masks 0 any flags
// agree.
bool agrees(const FlagChange& wish, int flags) {
  return (flags & wish.set) == wish.set && !(flags & wish.clear);
}

/// None selected means all.
std::vector<int> selectedLayers(const Form& form) {
  std::vector<int> all, selected;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    all.push_back(layer);
    if (form.isChosen(kLayers, layer)) selected.push_back(layer);
  }
  return selected.empty() ? all : selected;
}

// Name and padstack flags decide for the whole padstack, then shape, size and pad flags for each
// chosen layer. Empty fields agree with anything.
void markMatches(const Form& form) {
  const PadWish wish(form);
  const FlagChange flags = form.flags(kPadstackBoxes), padFlags = form.flags(kNotInForceBox);
  const std::string pattern = form.text(kPattern);
  const std::vector<int> layers = selectedLayers(form);
  for (int id = 1; id <= boardHeader().padstackCount; ++id) {
    DbThru padstack;
    AltGet(kKindPadstack, id, &padstack);
    if (fitsPattern(NameStr(padstack.name), pattern) && agrees(flags, padstack.flags)) {
      for (const int layer : layers) {
        DbThruLev& pad = padstack.level[layer];
        if (wish.isMetBy(pad) && agrees(padFlags, pad.flags)) pad.flags |= kPadSelected;
      }
    }
    // Done for each padstack, matched or not: the entry is first put for all layers and then
    // stored again as one for marked layers. Without a mark it means no layer at all.
    AltView entry;
    GetAltView(AltPut(kKindPadstack, id, 0, &padstack), &entry);
    entry.key2 = kMarkedLayers;
    AltStore(&entry, &padstack);
  }
}

}  // namespace

}  // namespace dialogs

int UeThruSelect() {
  using namespace dialogs;
  Form form(kDialog);
  form.edit(kPattern, 20, "");
  form.column([&] {
    form.boxes(kPadstackBoxes, 0, kUndecided);
    form.box(kNotInForceBox[0], 0, kUndecided);
  });
  form.column([&] { form.listBox(kLayers, 25, 6); }, kSameRow);
  form.addLayers(kLayers);
  // No shape has the value -1 here as a wish: the buttons begin with none chosen.
  form.radioGroup(kShapeGroup, kShapes, -1, 1, kFourInRow);
  form.column([&] {
    for (const int field : {kPadWidth, kPadHeight, kPadOffsetX, kPadOffsetY})
      form.edit(field, Form::kValueWidth, "", 1, kTwoInRow);
  });
  return form.run([&] { markMatches(form); });
}
