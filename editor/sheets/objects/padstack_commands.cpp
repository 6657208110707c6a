// Properties, New and Delete for padstacks, and the copy of one layer's pads to another.
//
// A loaded padstack's key2 tells what is meant: 0 all of it, a layer, or -1 the marked layers.
#include <set>

#include "editor/dialogs/forms/form.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/names.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/last_edit.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

using dialogs::Form, dialogs::refuse;

namespace {

namespace msg = texts::padstack_commands;

// Refers to the entry's record itself, so whatever is written through it is part of the edit at
// once. Finish with it before the edit is discarded, as `takeLoaded` does.
DbThru& recordOf(const AltView& entry) {
  return *static_cast<DbThru*>(AltLoadPtr(entry.index)->record);
}

// Marks sit in the same flags as lasting data, so each path that commits after loading layers
// clears them first.
void clearLayerMarks() {
  for (const AltView& entry : editEntries(kKindPadstack))
    for (DbThruLev& level : recordOf(entry).level) level.flags &= ~kPadSelected;
}

/// The padstack that was loaded last.
struct Loaded {
  int id = 0;
  std::vector<int> layers;  ///< empty: it is meant as a whole

  // Padstacks for vias have the lowest ids: with 4 of them, ids 1 to 4. The test for 0 keeps
  // "nothing loaded" from counting as one.
  bool isForVias() const { return id != 0 && id <= boardHeader().viaPadstackCount; }
};

/// No edit is open afterwards.
Loaded takeLoaded() {
  Loaded loaded;
  if (const std::vector<AltView> entries = editEntries(kKindPadstack); !entries.empty()) {
    const AltView& entry = entries.back();
    loaded.id = entry.id;
    // Layers count from 1, so a key2 of 0 matches none and the list stays empty unless layers are
    // marked. A key2 of 2 gives layer 2, and -1 gives the marked ones.
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      if (entry.key2 == layer || recordOf(entry).level[layer].flags & kPadSelected)
        loaded.layers.push_back(layer);
  }
  discardEdits();
  return loaded;
}

/// The padstacks that the edit takes off a layer.
std::set<int> padstacksThatLoseALayer() {
  std::set<int> ids;
  for (const AltView& entry : editEntries(kKindPadstack)) {
    // A padstack that is only being created has no stored layers to lose.
    if (!KindIdValid(kKindPadstack, entry.id)) continue;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      if (recordOf(entry).level[layer].shape == kShapeNone && hasShapeOn(entry.id, layer))
        ids.insert(entry.id);
  }
  return ids;
}

/// Tracks that end where their pad has gone are open there, within the same Undo.
void openEndsAt(const std::set<int>& padstacks) {
  // An end without a component or a pin is not at a pad and is left alone.
  const auto endsThere = [&](int component, int pin) {
    return component > 0 && pin > 0 && padstacks.contains(CompGetPinPadstack(component, pin));
  };
  const ScratchConn route;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& stored = *ConnGetPtr(id);
    if (!endsThere(stored.fromComp, stored.fromPin) && !endsThere(stored.toComp, stored.toPin))
      continue;
    // The check works on a copy, and a different number of corners is the sign that it changed
    // something. Only then is the connection written, so the others stay out of the Undo.
    ConnGet(id, route.get());
    checkConnEndpoints(route.get());
    if (route->cornerCount != stored.cornerCount) ConnPut(id, route.get());
  }
}

// The padstacks that lose a layer are found before the commit, while the old shapes can still be
// read. The track ends are opened after it, joined to the edit just made, so that one Undo takes
// back both.
void commitPads() {
  clearLayerMarks();
  const std::set<int> reduced = padstacksThatLoseALayer();
  commitProperties(kKindPadstack);
  if (reduced.empty()) return;
  joinLastEdit([&] { openEndsAt(reduced); });
  UrObjInvalidate();
  WinRedrawAll(false);  // the next click is for a row that stays where it is
}

void updateFreeVias() {
  if (!(boardHeader().marks & kMarkLibrary)) FrViaSetupDatabase();
}

void edit() {
  if (!loadFor(Doing::Properties, msg::kNoneSelected)) return;
  if (UeThru() != 1) return cancelEdit();
  commitPads();
  updateFreeVias();
}

/// Opens an edit with a copy of `source`, or without one the defaults. False after a refusal.
bool addInitAlt(const Loaded& source) {
  // Listing every layer counts as the whole: on a board of 4 layers, 4 selected ones are as good
  // as none. A via padstack is refused only in that case. With fewer layers selected it passes,
  // and is then copied with all of its layers.
  const bool isWhole =
      source.layers.empty() || std::ssize(source.layers) == boardHeader().layerCount;
  if (source.isForVias() && isWhole) return UStatusBeep(LangStr(msg::kNoViaCopy)), false;
  if (!hasRoomFor(kKindPadstack, 1)) return false;
  const int id = recordCount(kKindPadstack) + 1;
  DbThru padstack;
  source.id ? ThruGet(source.id, &padstack) : DbDefault(kKindPadstack, &padstack, id);
  padstack.name =
      edits::createFreeName(ThruFind, source.id ? nameText(padstack.name) : std::to_string(id));
  padstack.uid = 0;
  if (source.isForVias()) padstack.flags &= ~kPadstackDirectToPlane;  // pads are soldered
  // Opened only after the refusals above, so that none of them leaves a level behind.
  AltPush();
  putInEdit(kKindPadstack, id, &padstack, kAltCreated | kAltLoaded);
  return true;
}

void add() {
  const Loaded source = loadFor(Doing::Adding, 0) ? takeLoaded() : Loaded{};
  if (!addInitAlt(source)) return;
  // A copy is committed without a dialog; only a padstack made from the defaults is shown first.
  if (!source.id && UeThru() != 1) return cancelEdit();
  clearLayerMarks();
  commitEdit();
  // After the commit the count is the new padstack's id.
  rebuildAndProbe(kKindPadstack, recordCount(kKindPadstack));
}

/// The whole of it, whatever rows are selected.
void removeSelected() {
  // `takeLoaded` closes the level, so the checks and the question run with no edit open. The new
  // level holds this one padstack, since `commitDeletion` deletes every entry in it.
  if (!loadFor(Doing::Deleting, msg::kNothingToDelete)) return;
  const Loaded loaded = takeLoaded();
  if (loaded.id == 0) return;
  if (loaded.isForVias()) return UStatusBeep(LangStr(msg::kNoViaDeletion));
  for (int footprint = 1; footprint <= recordCount(kKindFootprint); ++footprint)
    if (usesPadstack(footprint, loaded.id))
      return refuseUsed(msg::kInUse, kKindPadstack, loaded.id);
  const std::string name = nameOf(kKindPadstack, loaded.id);
  if (!UAskOkCancel(messageText(msg::kAsk, name).c_str())) return cancelEdit();
  AltPush();
  putInEdit(kKindPadstack, loaded.id, ThruGetPtr(loaded.id), kAltLoaded);
  commitDeletion();
  rebuildAndProbe(kKindPadstack, loaded.id - 1);
  // When single layers were selected, the message names the first of them too, as the padstack has
  // gone from all layers and not just from that one.
  UStatusTextHold((loaded.layers.empty() ? messageText(msg::kDeleted, name)
                                         : messageText(msg::kDeletedByLayer,
                                                       nameOf(kKindLayer, loaded.layers[0]), name))
                      .c_str());
}

// ---------------------------------------------------------------- from layer to layer

void copyEnlarged(const DbThruLev& from, DbThruLev& to, int growth) {
  // Growth is for the full width, so each side gets half: with 10, a side of 20 becomes 25. With
  // -50 it would be -5 and is held at 0. The sum is made in 64 bits, so it cannot overflow before
  // it is clamped.
  bool hasSize = false;
  for (const auto side :
       {&DbThruLev::left, &DbThruLev::bottom, &DbThruLev::right, &DbThruLev::top}) {
    to.*side = std::max(clamped(int64_t{from.*side} + growth / 2), 0);
    hasSize |= to.*side > 0;
  }
  // When all four sides have shrunk to 0, no pad is left on the layer, whatever shape the source
  // had.
  to.shape = hasSize ? from.shape : uint8_t{kShapeNone};
  to.angle = from.angle;
}

void copyChosenLayer(const Form& form) {
  // A list without a choice gives 0, which is below the first layer. The lines after each `refuse`
  // rely on its not returning. Nothing is copied until all three fields are good, so a refusal
  // leaves the edit as it was.
  const int from = form.listValue(msg::kFrom).value_or(0),
            to = form.listValue(msg::kTo).value_or(0);
  if (from < 1) refuse(msg::kFrom, msg::kNoFrom);
  if (to < 1) refuse(msg::kTo, msg::kNoTo);
  const std::optional<int> growth = form.length(msg::kGrowth, msg::kBadGrowth);
  if (!growth) refuse(msg::kGrowth, msg::kNoGrowth);
  for (const AltView& entry : editEntries(kKindPadstack))
    copyEnlarged(recordOf(entry).level[from], recordOf(entry).level[to], *growth);
}

void copyPadLayer() {
  constexpr int kListWidth = 20, kFieldWidth = 12;
  if (!loadFor(Doing::Properties, msg::kNoneSelected)) return;
  Form form(msg::kCopyTitle);
  for (const int list : {msg::kFrom, msg::kTo}) {
    form.combo(list, ud::kDropDownList | Form::kLabelAbove, kListWidth, "");
    form.addLayers(list);
  }
  form.edit(msg::kGrowth, kFieldWidth, "");
  if (!form.run([&] { copyChosenLayer(form); })) return cancelEdit();
  // Shrinking can take pads off the layer, so this commits in the same way as the properties
  // dialog, with the track ends seen to.
  commitPads();
}

void saveInLibrary() {
  if (!loadFor(Doing::Properties, msg::kNoneSelected)) return;
  std::vector<int> ids;
  for (const AltView& entry : editEntries(kKindPadstack)) ids.push_back(entry.id);
  std::ranges::sort(ids);
  // Only the ids are needed from here on, and the level must be gone before the library's dialogs
  // open and another database becomes active.
  discardEdits();
  ThruLibSave(ids);
}

int popup(int) {
  if (Ui->selectedCount == 0) return showObjectPopup({cmd::kNewItem});
  return showObjectPopup({cmd::kProperties, cmd::kNewItem, cmd::kDelete},
                         {cmd::kCopyPadstackLayer, cmd::kSavePadstack});
}

constexpr Action kActions[] = {
    {cmd::kProperties, just<edit>},
    {cmd::kNewItem, just<add>},
    {cmd::kDelete, just<removeSelected>},
    {cmd::kCopyPadstackLayer, just<copyPadLayer>},
    {cmd::kSavePadstack, just<saveInLibrary>},
    {IDM_CONTEXT_MENU, popup},
};

}  // namespace

int ThruObjCommand(int command) { return runObjectCommand(kActions, command); }
