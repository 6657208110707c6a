// The sheet of nets.
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/tools.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"
#include "zibdb/message_format.h"

namespace {

namespace msg = texts::net_sheet;

// Shows one row for each net and opens the net dialogs on the selected rows. The columns condense
// widths, routing layers and reconnection rules into short texts. `follow` finds the nets behind a
// probed net, connection, component or pin. The dialog commands go through `editWith`, which loads
// the selection as an edit, runs the dialog, and then commits the edit or drops it.
constexpr int kAllColumns = 127;

const DbNet& netOf(Row row) { return *NetGetPtr(row.id); }

std::string widths(Row row) {
  const DbNet& net = netOf(row);
  // One number is enough when the three widths agree; a connection width of 0 does not count as
  // different. Widths 12, 12 and 0 show one number, while 8, 12 and 20 show all three in the order
  // minimum, connection, maximum.
  if (net.minWidth == net.maxWidth && (net.connWidth == net.minWidth || net.connWidth == 0))
    return lengthText(net.minWidth);
  return filledText("%4s,%4s,%4s", {lengthText(net.minWidth), lengthText(net.connWidth),
                                    lengthText(net.maxWidth)});
}

std::string routing(Row row) {
  const DbNet& net = netOf(row);
  int layers = 0;
  // Bit 0 stands for layer 1. Layers that carry no tracks stay out of the mask, so their bits in
  // `routeLayers` cannot make a net look partly enabled.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (carriesTracks(layer)) layers |= 1 << (layer - 1);
  const int allowed = net.flags & kNetNotSelectable ? 0 : net.routeLayers & layers;
  // With tracks on layers 1, 2 and 4 the mask is 0b1011. A net allowed on 0b0011 shows the
  // asterisks, one allowed on 0b1111 counts as fully enabled. This comes before the plane test, so
  // a partly enabled net shows no hint of its plane layers.
  if (allowed != 0 && allowed != layers) return "**";
  if (!(net.flags & kNetPlaneLayers)) return yesOrNo(allowed);
  return LangStr(allowed ? msg::kYesWithPlane : msg::kNoWithPlane);
}

std::string reconnection(Row row) {
  constexpr BitText kRules[] = {
      {kReconnectNone, msg::kNone},
      {kReconnectVertical, msg::kVertical},
      {kReconnectHorizontal, msg::kHorizontal},
      {kReconnectMinimum, msg::kMinimum},
      {kReconnectStandard, msg::kStandard},
      {kReconnectMaximum, msg::kMaximum},
      {kReconnectEcl, msg::kHighSpeed},
  };
  const int bits = netOf(row).reconnection;
  const std::string rule = textOfFirstBit(bits, kRules);
  // The question marks stand for a value with none of the listed rule bits. The suffix is
  // independent of the rule and may follow them too.
  return (rule.empty() ? "???" : rule) +
         (bits & kReconnectNotDynamic ? LangStr(msg::kNotDynamic) : "");
}

constexpr Column kColumns[] = {
    {msg::kNameHeading, Align::Left, [](Row row) { return nameOf(kKindNet, row.id); }},
    {msg::kColourHeading, Align::Centre, [](Row row) { return std::to_string(netOf(row).color); },
     kColourColumn},
    {msg::kWidthHeading, Align::Centre, widths},
    {msg::kEnabledHeading, Align::Centre, routing},
    {msg::kShareHeading, Align::Centre,
     [](Row row) { return yesOrNo(!(netOf(row).flags & kNetShare)); }},
    {msg::kWeightHeading, Align::Centre, [](Row row) { return std::to_string(netOf(row).weight); }},
    {msg::kRuleHeading, Align::Centre, reconnection},
};

bool follow(const ProbedObject& object, std::vector<Row>& rows) {
  switch (object.kind) {
    case kKindNet:
      return rows.push_back({object.id}), true;
    case kKindConnection:
      return rows.push_back({ConnGetPtr(object.id)->net}), true;
    case kKindComponent:
      // A pin leads to the nets at that pin, a whole component to the nets of its connections. The
      // same net is pushed again for each further connection on it.
      if (object.pin != 0)
        for (const int net : netsAtPin(object.id, object.pin)) rows.push_back({net});
      else
        for (const int id : connectionsOfComponent(object.id))
          rows.push_back({ConnGetPtr(id)->net});
      return true;
    default:
      return false;
  }
}

int load() { return loadSelected(kKindNet, BeforeLoading::EndMode); }

template <int (*dialog)()>
int editWith(int) {
  // The result is 1 even when nothing was loaded or the dialog was left, because the command has
  // been dealt with.
  if (!load()) return 1;
  // A dialog that returns 0 must not leave the loaded edit open, so its level is popped without a
  // commit.
  if (!dialog()) return AltPop(0), 1;
  commitEdit();
  WinRedraw(0);
  return 1;
}

constexpr Action kActions[] = {
    {cmd::kSelectNetRows, as<cmd::kFind>},
    {cmd::kNetReconnection, editWith<UeNetReconnDialog>},
    {cmd::kNetLayers, editWith<UeNetLayersDialog>},
    {cmd::kNetWidths, editWith<UeNetWidthsDialog>},
    {cmd::kNetSpacing, editWith<UeNetLayerValuesDialog>},
};

// This sheet has a `sort`, so the engine may renumber the nets before it lists them.
const SheetSpec kNets{
    .kind = kKindNet,
    .columns = kColumns,
    .sort = NetSort,
    .prompt = msg::kPrompt,
    .report = [](bool probe) { reportSelection(msg::kOne, msg::kMany, probe); },
    .follow = follow,
    .followedColumns = kAllColumns,
    .choose = [] { chooseByDialog(NetSelectDialog, msg::kNoneFound); },
    .load = load,
    .refresh = [] { return rebuildWhenCounted({kKindNet}); },
    .actions = kActions,
    .objectCommands = NetObjCommand,
};

}  // namespace

int NetViewProc(int command) { return sheetCommand(kNets, command); }
