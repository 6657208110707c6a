/*
 * Proposes the net and footprint for a new free via or test point and decides which padstacks can
 * serve. Both proposals try their candidates in a fixed order and end in empty text when none
 * fits. frViaPadstackValid goes through the connections of the edited vias and asks two things of
 * each: whether its net admits the padstack, and whether the padstack exists on the layer where
 * the track arrives.
 */
#include "editor/dialogs/free_vias/free_via_defaults.h"

#include <algorithm>

#include "editor/dialogs/forms/record_edit.h"
#include "editor/edits/footprint_change.h"
#include "editor/routing/routing.h"
#include "editor/views/probed_objects.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/attributes.h"

namespace dialogs {

namespace {

using namespace texts::free_via_defaults;

int netOfVia(int component) {
  const bool isVia =
      KindIdValid(kKindComponent, component) && FrViaIsFreeVia(component, kFreeViaOrTestPoint);
  return isVia ? FrViaGetNetId(component) : 0;
}

int kindOf(int padstack) {
  return ThruGetPtr(padstack)->flags & kPadstackTestPoint ? kTestPoint : kFreeVia;
}

/// A net that lists vias of this kind takes no other.
bool netAllows(int net, int padstack, int kind) {
  // A net that lists only free via 3 refuses free via 5, but still takes a test point, because
  // none of that kind is listed.
  const std::vector<DbAttr> listed = attributesOf(kAttrNetVia, kKindNet, net);
  return std::ranges::count(listed, padstack, &DbAttr::minorId) ||
         std::ranges::none_of(listed,
                              [&](const DbAttr& via) { return kindOf(via.minorId) == kind; });
}

}  // namespace

void describeViaList(Form& form, int kind, const std::string& text) {
  form.combo(kViaFootprint, ud::kDropDown | ud::kSorted, Form::kListWidth, text);
  form.addPadstacks(kViaFootprint, kind);
}

std::string frViaDefaultNet(int kind) {
  const bool isEditing = AltGetDepth() > 0;
  // The order is the preference: what is being edited, then what was edited last, then the probed
  // net, then GND. A 0 or an invalid number falls through to the next.
  for (const int net : {isEditing ? netOfVia(AltGetFirst(kKindComponent)) : 0,
                        isEditing ? AltGetFirst(kKindNet) : 0, netOfVia(AltGetLast(kKindComponent)),
                        AltGetLast(kKindNet), probedNet(kind), NetFind("GND")})
    if (KindIdValid(kKindNet, net)) return netName(net);
  return {};
}

std::string frViaDefaultFootprint(int kind) {
  const int flag = kind == kTestPoint ? kFootprintTestPoint : kFootprintFreeVia;
  const int via = UrViaGetCurrent();
  // The current via is considered for free vias only, and its number is checked before it is used;
  // otherwise the first footprint with the flag is taken.
  if (kind == kFreeVia && via >= 1 && via <= boardHeader().viaPadstackCount) {
    const FootprintHead current = headOf(FrViaPadstackFootprint(via));
    if (current.flags & flag) return NameStr(current.name);
  }
  for (int footprint = 1; footprint <= recordCount(kKindFootprint); ++footprint)
    if (headOf(footprint).flags & flag) return NameStr(headOf(footprint).name);
  return {};
}

bool isDefinedAnywhere(int padstack) {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (ThruIsDefined(padstack, layer)) return true;
  return false;
}

int viaOfFootprint(int footprint) {
  for (int via = 1; via <= boardHeader().viaPadstackCount; ++via)
    if (FrViaPadstackFootprint(via) == footprint) return via;
  return 0;
}

bool frViaPadstackValid(int padstack, int kind) {
  const EditedConnections connections;
  const auto serves = [&](int via, const DbConn& connection) {
    // A connection that starts at the via arrives on segment 0, any other on its last segment: 4
    // corners make 3 segments, so corner[2] holds the layer. Layer 0 stands for no particular
    // layer, so being defined on any one suffices.
    const int segment = connection.fromComp == via ? 0 : std::max(connection.cornerCount - 2, 0);
    const int layer = connection.corner[segment].layer;
    return netAllows(connection.net, padstack, kind) &&
           (layer != 0 ? ThruIsDefined(padstack, layer) != 0 : isDefinedAnywhere(padstack));
  };
  for (const AltView& entry : selectedEntries(kKindComponent)) {
    if (!FrViaIsFreeVia(entry.id, kFreeViaOrTestPoint)) continue;
    if (!FrViaIsFreeVia(entry.id, kind)) return false;
    for (const int id : connections.at(entry.id))
      if (!serves(entry.id, connections.get(id))) return false;
  }
  return true;
}

}  // namespace dialogs
