// The names, the type and the opposite side of layers.
#include <algorithm>

#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/layers/jumper_dialog.h"
#include "editor/dialogs/property_dialogs.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/corners.h"

namespace dialogs {

namespace {

using namespace texts::layer_dialog;

// Runs the dialog for the layers in the open edit. UeLevel fills a form from the edit's record,
// and on acceptance accept takes each layer of the edit through the same steps: names, type,
// opposite side. A field without a value leaves its part of the layer alone, which lets one form
// serve several layers. A new type also reaches beyond the layer, to the plane attributes of nets
// and to the routing strategies, so changeType must run while the old flags are still in place.
enum Column { kNicknameColumn = 0x04, kTypeColumn = 0x08, kMirrorColumn = 0x10, kWholeRow = 0x1F };

constexpr Option kTypes[] = {{kRoutingType, kLayerRouting}, {kPlaneType, kLayerPlane},
                             {kUnusedType, kLayerUnused},   {kDocumentType, kLayerDocument},
                             {kDrillType, kLayerDrill},     {kJumperType, kLayerJumper}};
// The bits of a layer's flags that together hold its type. changeType compares and replaces them
// as one field.
constexpr int kTypeFlags = 0x3F;
constexpr int kForTracks = kLayerRouting | kLayerJumper;
constexpr int kStrategies = 9;

using LayerEdit = RecordEdit<DbLev>;

void describeNames(Form& form, const LayerEdit& edit) {
  const DbLev layer = edit.record();
  // The name needs the whole row to be open, while nickname and library name need only their own
  // column, so the name can be a plain note above two editable fields.
  const bool hasName = edit.enable(kWholeRow), hasOthers = edit.enable(kNicknameColumn);
  if (!hasName) form.note(messageText(kNameIs, NameStr(layer.name)));
  if (!hasOthers) {
    form.note(messageText(kNicknameIs, NameStr(layer.nickname)));
    form.note(messageText(kLibraryNameIs, NameStr(layer.libraryName)));
    return;
  }
  form.column([&] {
    if (hasName) form.edit(kName, 20, NameStr(layer.name));
    form.edit(kNickname, 20, NameStr(layer.nickname));
    form.edit(kLibraryName, 20, NameStr(layer.libraryName));
  });
}

void changeNickname(const std::string& nickname, int id, DbLev& layer) {
  const int holder = LevNickFind(nickname.c_str());
  // Finding the layer itself is no clash: layer 3 may be given the nickname it already has.
  if (holder > 0 && holder != id) refuse(kNickname, kNicknameTaken);
  // Compared in stored form and before the question, so an unchanged nickname asks nothing.
  if (createName(nickname) == layer.nickname) return;
  // A "no" throws a Refusal that names the field but carries no message, since the person has just
  // decided it.
  if (!UAskYesNo(LangStr(kNicknameIsUsed))) throw Refusal{kNickname};
  layer.nickname = createName(nickname);
}

bool hasTracks(int layer) {
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (std::ranges::count(segmentsOf(*ConnGetPtr(id)), layer, &DbCrn::layer)) return true;
  return false;
}

void releasePlane(int layer, AttributeEdit& attributes) {
  // The net is left open with 0; each attribute found names its own net in majorId and is asked
  // about separately.
  for (const DbAttr& plane : attributesOf(kAttrNetPlane, kKindNet, 0, layer)) {
    confirm(kRoutingType, messageText(kIsPlaneOf, netName(plane.majorId)));
    attributes.remove(plane);
  }
}

void switchRouting(int layer, bool on) {
  for (int entry = 0; entry < kStrategies; ++entry) {
    DbSf strategy;
    // The whole record is read first, so that the use of the other layers goes back unchanged.
    AltGet(kKindRoutingStrategy, entry, &strategy);
    strategy.layerUse[layer] = on;
    putInEdit(kKindRoutingStrategy, entry, &strategy, 0);
  }
}

void changeType(int type, int id, DbLev& layer, AttributeEdit& attributes) {
  if ((layer.flags & kTypeFlags) == type) return;
  // The & binds tighter than the &&, so the walk over all connections is made only for these three
  // types.
  if (type & (kLayerPlane | kLayerDrill | kLayerUnused) && hasTracks(id))
    refuse(kRoutingType, kHasTracks);
  if (type == kLayerJumper && hasTracks(id)) confirm(kRoutingType, LangStr(kOnlyWires));
  if (type != kLayerPlane) releasePlane(id, attributes);
  // Needed when the old or the new type carries tracks. Plane to drill skips it; routing to plane
  // switches the layer off in each strategy. It reads the old flags, so it must stay above the
  // line that replaces them.
  if ((type | layer.flags) & kForTracks) switchRouting(id, type & kForTracks);
  FlagChange{type, kTypeFlags}.applyTo(layer.flags);
}

int mirrorLayerNamed(const std::string& name, int ofLayer) {
  if (name == "-") return 0;
  const int mirror = findTyped(LevFind, name);
  if (mirror == 0) refuse(kMirror, kNoSuchLayer);
  // No two layers may name the same opposite side. The layer being edited is skipped, so its
  // present partner can be accepted again.
  for (int other = 1; other <= boardHeader().layerCount; ++other)
    if (other != ofLayer && LevGetPtr(other)->pairedLayer == mirror) refuse(kMirror, kMirrorTaken);
  return mirror;
}

void accept(const Form& form, const LayerEdit& edit) {
  AttributeEdit attributes;
  edit.apply([&](const AltView& entry, DbLev& layer) {
    if (const auto name = edit.newName(form, kName))
      editRename({LevFind, kName, kNameTaken}, *name, entry, layer.name, layer.uid, attributes);
    if (const auto name = edit.newName(form, kNickname)) changeNickname(*name, entry.id, layer);
    if (const auto name = edit.newName(form, kLibraryName)) layer.libraryName = createName(*name);
    if (const auto type = form.chosen(kTypes)) changeType(*type, entry.id, layer, attributes);
    if (const auto name = form.typed(kMirror))
      layer.pairedLayer = uint8_t(mirrorLayerNamed(*name, entry.id));
  });
}

}  // namespace

}  // namespace dialogs

int UeLevel() {
  using namespace dialogs;
  const LayerEdit edit(kKindLayer, 57219);
  const DbLev layer = edit.record();
  Form form(kTitle);
  edit.count() == 1 ? describeNames(form, edit) : form.note(messageText(kSoMany, edit.count()));
  const int typed = edit.enable(kTypeColumn);
  form.radioGroup(kType, kTypes, layer.flags & kTypeFlags, typed, kTwoInRow);
  if (edit.enable(kMirrorColumn) == 1) {
    form.group(kOppositeSide, [&] {
      // No partner is shown as "-", the text that mirrorLayerNamed turns back into 0.
      form.edit(kMirror, 20, layer.pairedLayer ? layerName(layer.pairedLayer) : "-");
    });
  }
  form.button(kJumpers, [&] {
    // A jumper type that is chosen but not yet accepted is enough. Only otherwise is
    // isEditingJumperLayer asked, which also explains to the person what to do.
    if (form.isChecked(kJumperType) || isEditingJumperLayer()) runJumperDialog();
  });
  return form.run([&] { accept(form, edit); });
}
