// The name, the routing switches and the widths of nets; its buttons lead to their other rules.
#include "editor/dialogs/nets/net_columns.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/edited_connections.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/layer_table.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

using namespace texts::net_dialog;

// Shows and changes the properties of the nets in the open edit. UeNet lets describe fill the
// form, and on acceptance apply reads the fields, changes net after net and renews the connections
// of those whose flags or width need it. The button for widths by layer runs apply first as well,
// because that dialog compares with the net's stored widths; afterwards the fields are filled
// again from the record. Only the final acceptance broadcasts the change.
constexpr int kHighestGroup = 100, kHighestWeight = 100;

constexpr FlagBox kSwitchBoxes[] = {{kRoutingEnabled, kNetNotSelectable, true},
                                    {kMayShareCopper, kNetShare, true},
                                    {kHighlighted, kNetHighlighted},
                                    {kMayBeRippedUp, kNetNoRipUp, true},
                                    {kMayBeShoved, kNetNoShove, true},
                                    {kNeedsTestPoint, kNetTestPoint}};

struct Widths {
  // An absent value means that each net keeps its own width.
  std::optional<int> least, usual, most;
};

Widths readWidths(const Form& form) {
  return {form.size(kMinWidth, kNoMinWidth), form.size(kWidth, kNoWidth),
          form.size(kMaxWidth, kNoMaxWidth)};
}

void changeWidths(const Widths& widths, int id, DbNet& net, const AttributeEdit& attributes) {
  for (const int layer : signalLayers()) {
    // The rules by layer are checked before the net changes; 0 or less means that the layer has no
    // rule.
    const int width = attributes.get(kAttrNetWidth, kKindNet, id, layer).value;
    if (width <= 0) continue;
    // Without a typed minimum the limit is 0 and nothing is refused. With a rule of 200 on a
    // layer, a typed minimum of 250 is refused.
    if (width < widths.least.value_or(0)) refuse(kMinWidth, kMinAboveLayer, UiUnitsFromBase(width));
    if (width > widths.most.value_or(INT_MAX))
      refuse(kMaxWidth, kMaxBelowLayer, UiUnitsFromBase(width));
  }
  net.minWidth = widths.least.value_or(net.minWidth);
  net.connWidth = widths.usual.value_or(net.connWidth);
  net.maxWidth = widths.most.value_or(net.maxWidth);
  // Of several nets each has its own range, which the fields do not show.
  if (widths.least || widths.most) {
    // Typed and kept limits can cross: a minimum of 300 typed for a net whose maximum stays 250 is
    // refused. This must come before std::clamp, which needs its lower bound not to exceed its
    // upper one.
    if (net.minWidth > net.maxWidth) refuse(kMinWidth, kMinAboveMax);
    // A usual width that was not typed follows the range: 200 becomes 250 when the range is now
    // 250 to 400. A typed one is refused below instead of being altered.
    if (!widths.usual) net.connWidth = std::clamp(net.connWidth, net.minWidth, net.maxWidth);
  }
  if (widths.usual && (net.connWidth < net.minWidth || net.connWidth > net.maxWidth))
    refuse(kWidth, kWidthOutside, UiUnitsFromBase(net.minWidth), UiUnitsFromBase(net.maxWidth));
}

void dropWidthsWithoutSignals(int net, AttributeEdit& attributes) {
  // Storing 0 means no rule, as in the dialog by layer. Layers that carry no tracks need no width.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!carriesTracks(layer)) attributes.putNetRule(kAttrNetWidth, net, layer, 0);
}

/// They take their flags from the net when they are stored; what is unrouted takes its width.
void renewConnections(int net, int width) {
  if (!KindIdValid(kKindNet, net)) return;
  const ScratchConn connection;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    // Done even when no width is given, since being stored again is what hands the net's flags to
    // the connection.
    bringIntoEdit(id);
    if (width == 0) continue;
    AltGet(kKindConnection, id, connection.get());
    // A corner's width belongs to the segment that starts there, so the last corner is left out:
    // of four corners, 0 to 2 are looked at. Layer 0 marks an unrouted segment.
    for (int i = 0; i < connection->cornerCount - 1; ++i)
      if (connection->corner[i].layer == 0) connection->corner[i].width = width;
    putInEdit(kKindConnection, id, connection.get(), 0);
  }
}

void apply(const Form& form, const NetEdit& edit) {
  const BusyCursor busy;
  // The fields are read before the first net is touched, so an entry that cannot be read stops the
  // whole change. The limit of 100 also keeps weight and group within the uint8_t they are cast
  // to.
  const auto weight = form.number(kWeight, 0, kHighestWeight);
  const auto group = form.number(kGroup, 0, kHighestGroup);
  const Widths widths = readWidths(form);
  const auto name = edit.newName(form, kName);
  const FlagChange switches = form.flags(kSwitchBoxes);
  AttributeEdit attributes;
  edit.apply([&](const AltView& entry, DbNet& net) {
    // The copy is compared below to find out which flags and which width really changed.
    const DbNet before = net;
    if (name) editRename({NetFind, kName, kNameTaken}, *name, entry, net.name, net.uid, attributes);
    switches.applyTo(net.flags);
    // Switching routing either on or off ends the state of being left to the planes.
    if ((net.flags ^ before.flags) & kNetNotSelectable) net.flags &= ~kNetLeftToPlanes;
    net.group = uint8_t(group.value_or(net.group));
    net.weight = uint8_t(weight.value_or(net.weight));
    changeWidths(widths, entry.id, net, attributes);
    if (net.flags & kNetLayerWidths) dropWidthsWithoutSignals(entry.id, attributes);
    const bool hasNewWidth = net.connWidth != before.connWidth;
    // A typed width counts even if it equals the old one, because unrouted segments may still have
    // another.
    if (net.flags != before.flags || hasNewWidth || form.typed(kWidth))
      renewConnections(entry.id, hasNewWidth ? net.connWidth : widths.usual.value_or(0));
  });
}

/// The widths by layer are judged by the net's own, and may widen them.
void editWidthsByLayer(Form& form, const NetEdit& edit) {
  apply(form, edit);
  UeNetWidthsDialog();
  const DbNet net = edit.record();
  // Without this the fields would still show the range from before the other dialog widened it.
  // They are blanked unless enable answers exactly 1.
  for (const auto& [field, width] :
       {std::pair{kMinWidth, net.minWidth}, {kWidth, net.connWidth}, {kMaxWidth, net.maxWidth}})
    edit.enable(kWidthsColumn) == 1 ? form.showLength(field, width) : form.show(field, "");
}

void describe(Form& form, const NetEdit& edit) {
  const DbNet net = edit.record();
  if (edit.count() > 1) {
    form.note(messageText(kSoMany, edit.count()));
  } else if (edit.enable(kWholeNet)) {
    form.edit(kName, 20, NameStr(net.name));
  } else {
    form.note(messageText(kNameIs, NameStr(net.name)));
  }
  form.group(kSwitches, [&] {
    // Sharing copper has a column of its own in the sheet; the other switches are opened together
    // by the routing column.
    for (const FlagBox& box : kSwitchBoxes)
      form.box(box, net.flags, edit.enable(box.flag == kNetShare ? kShareColumn : kRoutingColumn),
               kThreeInRow);
  });
  form.scrollEdit(kWeight, net.weight, edit.enable(kWeightColumn),
                  {.most = kHighestWeight, .legend = kWeightUnits});
  form.column([&] {
    form.numberEdit(kGroup, net.group, edit.enable(kRoutingColumn));
    form.lengthEdit(kMinWidth, net.minWidth, edit.enable(kWidthsColumn));
    form.lengthEdit(kWidth, net.connWidth, edit.enable(kWidthsColumn));
    form.lengthEdit(kMaxWidth, net.maxWidth, edit.enable(kWidthsColumn));
  });
  form.button(kLayers, UeNetLayersDialog, edit.enable(kRoutingColumn));
  form.button(kReconnection, UeNetReconnDialog, edit.enable(kReconnectionColumn), kSameRow);
  form.button(kLengths, runNetLengthsDialog, true, kSameRow);
  form.button(kWidthsByLayer, [&] { editWidthsByLayer(form, edit); });
  form.button(kSpacings, UeNetLayerValuesDialog, true, kSameRow);
}

}  // namespace

}  // namespace dialogs

int UeNet() {
  using namespace dialogs;
  NetEdit edit(kKindNet, 57519);
  edit.takeNewAlone();
  Form form(kDialog, LangStr(edit.hasNew() ? kNewTitle : kEditTitle));
  describe(form, edit);
  return form.run([&] {
    apply(form, edit);
    UBroadcastCommand(IDM_ALT_NOTIFY);
  });
}
