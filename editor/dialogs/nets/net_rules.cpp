// The smaller dialogs for nets: reconnection, layers and planes, widths and spacings by layer, and
// lengths.
#include <utility>

#include "editor/base/preferences.h"
#include "editor/dialogs/nets/net_columns.h"
#include "editor/dialogs/property_dialogs.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/layer_table.h"

namespace dialogs {

namespace {

using namespace texts::net_rules;

// Holds the smaller dialogs for nets, which all follow one path: netsOfEdit opens the nets of the
// edit, a form is filled from one of them, and on acceptance the values are read once and applied
// to each net. Widths and spacings share one dialog, steered by a ByLayer record that says which
// attribute to store and what holds without it. Values by layer and planes are kept as attributes
// of the net; reconnection, routing layers and lengths lie in the net record itself.
constexpr int kAnyColumn = -1;

NetEdit netsOfEdit(int code) {
  NetEdit edit(kKindNet, code);
  edit.takeNewAlone();
  return edit;
}

// ---------------------------------------------------------------- reconnection

constexpr Option kReconnections[] = {
    {kNoReconnection, kReconnectNone},   {kVertical, kReconnectVertical},
    {kHorizontal, kReconnectHorizontal}, {kMinimum, kReconnectMinimum},
    {kStandard, kReconnectStandard},     {kHighSpeed, kReconnectEcl}};
constexpr FlagBox kNotDynamicBox[] = {{kNotDynamic, kReconnectNotDynamic}};

void describeReconnections(Form& form, int reconnection, int enabled) {
  // Two types, none and high speed, fix the not-dynamic box: it is checked and greyed. After a
  // change to another type it is cleared and opened again; at the start a free type leaves the
  // stored state as it is.
  const auto followChoice = [&form, enabled](bool isChange) {
    const bool isFixed = form.chosen(kReconnections).value_or(0) & (kReconnectNone | kReconnectEcl);
    if (isFixed || isChange) form.check(kNotDynamic, isFixed);
    form.enable(kNotDynamic, enabled && !isFixed);
  };
  bool found = false;
  for (const Option& option : kReconnections) {
    // For user class 0 this type is not offered. If no type is chosen on acceptance, the net keeps
    // the one it has.
    if (option.value == kReconnectMinimum && prefs.userClass == 0) continue;
    // At most one button may be on. If two type bits are set, the first match sets found and the
    // second gets false; std::exchange runs only when the bit matches.
    const bool isFirst = (reconnection & option.value) && !std::exchange(found, true);
    form.radio(option.id, isFirst, enabled, kTwoInRow);
    // The handler copies followChoice, which is gone when this method returns. The copy still
    // refers to the form, so the form must outlive its handlers.
    form.on(option.id, [=] { followChoice(true); });
  }
  form.box(kNotDynamicBox[0], reconnection, enabled);
  form.on(ud::kStart, [=] { followChoice(false); });
}

// ---------------------------------------------------------------- layers

constexpr int layerField(int layer) { return 57599 + 2 * layer; }
// Layer fields take the odd numbers and plane boxes the even ones, so they never meet: layer 1 has
// 57601 and 57602, layer 2 has 57603 and 57604.
constexpr int planeBox(int layer) { return 57600 + 2 * layer; }

template <class Matches>
std::vector<int> layersWhere(Matches matches) {
  std::vector<int> layers;
  // Layers count from 1, and the result is in ascending order.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (matches(layer)) layers.push_back(layer);
  return layers;
}

std::vector<int> planeLayers() {
  return layersWhere([](int layer) { return LevGetPtr(layer)->flags & kLayerPlane; });
}

// ---------------------------------------------------------------- values by layer

struct ByLayer {
  int dialog;
  int key;
  int complaint;
  int (*usual)(const DbNet&, int layer);  ///< what holds without a rule
};

// The usual width comes from the net and is the same on each layer.
constexpr ByLayer kWidthsByLayer{kWidthsDialog, kAttrNetWidth, kNoWidth,
                                 [](const DbNet& net, int) { return net.connWidth; }};
// The usual spacing comes from the layer and is the same for each net.
constexpr ByLayer kSpacingsByLayer{
    kSpacingsDialog, kAttrNetSpacing, kNoSpacing,
    [](const DbNet&, int layer) { return LevGetPtr(layer)->trackToTrack; }};

/// Widens a net's range for a width on one layer, after one question each way.
class RangeWidener {
 public:
  // Each question is put once per acceptance, as one widener serves all nets and layers. With a
  // range of 200 to 400, a width of 150 asks and lowers the minimum to 150; a later width below
  // some minimum lowers it without asking.
  void take(int width, int field, DbNet& net) {
    if (width < net.minWidth && !std::exchange(mayLower_, true))
      confirm(field, LangStr(kBelowMinimum));
    if (width > net.maxWidth && !std::exchange(mayRaise_, true))
      confirm(field, LangStr(kAboveMaximum));
    net.minWidth = std::min(net.minWidth, width);
    net.maxWidth = std::max(net.maxWidth, width);
  }

 private:
  bool mayLower_ = false, mayRaise_ = false;
};

void acceptByLayer(const Form& form, const NetEdit& edit, const ByLayer& rule) {
  std::map<int, int> values;  // by layer; 0 is the usual one
  for (const int layer : signalLayers()) {
    const int field = layerField(layer);
    // A dash is an answer, 0, and clears the rule. A field that yields no value stays out of the
    // map, and the rules for its layer are not touched.
    const auto value = form.text(field) == "-" ? 0 : form.size(field, rule.complaint);
    if (value) values[layer] = *value;
  }
  AttributeEdit attributes;
  RangeWidener range;
  edit.apply([&](const AltView& entry, DbNet& net) {
    for (const auto& [layer, given] : values) {
      // A value equal to the usual one is stored as no rule, so the net follows later changes of
      // the usual. This is decided net by net: 250 clears the rule of a net that is 250 wide and
      // sets one for a net of 200.
      const int value = given == rule.usual(net, layer) ? 0 : given;
      // Only widths have a range in the net; spacings pass by. The range changes here but not the
      // usual width, so the comparison above holds for the next layer too.
      if (value != 0 && rule.key == kAttrNetWidth) range.take(value, layerField(layer), net);
      attributes.putNetRule(rule.key, entry.id, layer, value);
    }
  });
}

bool runByLayer(const ByLayer& rule) {
  const NetEdit edit = netsOfEdit(rule.dialog);
  const int enabled = edit.enableAny(kAnyColumn);
  Form form(rule.dialog);
  form.note(LangStr(kDashIsUsual));
  form.column([&] {
    const AttributeEdit attributes;
    for (const int layer : signalLayers()) {
      // The form shows the rules of one net of the edit, though acceptance writes to all of them.
      const int value = attributes.get(rule.key, kKindNet, edit.entry().id, layer).value;
      const std::string label = withoutKey(layerName(layer));
      if (value != 0) {
        form.labelledLength(layerField(layer), label, value, enabled, kTwoInRow);
      } else {
        form.labelledEdit(layerField(layer), label, Form::kValueWidth, "-", enabled, kTwoInRow);
      }
    }
  });
  return form.run([&] { acceptByLayer(form, edit, rule); });
}

// ---------------------------------------------------------------- lengths

std::optional<int> readLength(const Form& form, int field) {
  const std::optional<int> length = form.length(field, kNoLength);
  // A missing length counts as 0 here and passes; it is returned as missing, and the net keeps its
  // own.
  if (length.value_or(0) < 0) refuse(field, kNegative);
  return length;
}

}  // namespace

std::vector<int> signalLayers() { return layersWhere(carriesTracks); }

bool runNetLengthsDialog() {
  const NetEdit edit = netsOfEdit(kLengthsDialog);
  const int enabled = edit.enableAny(kAnyColumn);
  Form form(kLengthsDialog);
  form.numberEdit(kLengthGroup, edit.record().lengthGroup, enabled);
  form.lengthEdit(kMinLength, edit.record().minLength, enabled);
  form.lengthEdit(kMaxLength, edit.record().maxLength, enabled);
  return form.run([&] {
    // The upper limit is what fits into the uint8_t of the net record.
    const auto group = form.number(kLengthGroup, 0, UINT8_MAX);
    const auto least = readLength(form, kMinLength), most = readLength(form, kMaxLength);
    edit.apply([&](const AltView&, DbNet& net) {
      net.lengthGroup = uint8_t(group.value_or(net.lengthGroup));
      net.minLength = least.value_or(net.minLength);
      net.maxLength = most.value_or(net.maxLength);
    });
  });
}

}  // namespace dialogs

using namespace dialogs;

int UeNetReconnDialog() {
  const NetEdit edit = netsOfEdit(57574);
  const int enabled = edit.enable(kReconnectionColumn);
  Form form(kReconnectionDialog);
  form.group(
      kReconnectionDialog,
      [&] { describeReconnections(form, edit.record().reconnection, enabled); }, enabled);
  return form.run([&] {
    const std::optional<int> type = form.chosen(kReconnections);
    FlagChange dynamic = form.flags(kNotDynamicBox);
    if (form.isChecked(kNotDynamic)) dynamic.set = kReconnectNotDynamic;  // also when it is greyed
    edit.apply([&](const AltView&, DbNet& net) {
      // The new type replaces all other bits but saves the not-dynamic one, which the next line
      // then sets or clears by itself.
      if (type) net.reconnection = uint8_t(*type | (net.reconnection & kReconnectNotDynamic));
      dynamic.applyTo(net.reconnection);
    });
  });
}

int UeNetLayersDialog() {
  const NetEdit edit = netsOfEdit(57587);
  Form form(kLayersDialog);
  // Declared outside the group because acceptance reads the same boxes again to build the flag
  // change.
  std::vector<FlagBox> layerBoxes;
  form.group(kRoutingLayers, [&] {
    for (const int layer : signalLayers()) {
      // One bit per layer, starting at the lowest: layer 1 is 1, layer 4 is 8. The box is copied
      // because the next emplace_back may move the vector's elements.
      const FlagBox box = layerBoxes.emplace_back(layerField(layer), 1 << (layer - 1));
      form.box(box, edit.record().routeLayers, edit.enableAny(kAnyColumn), kThreeInRow);
      form.rename(box.id, layerName(layer));
    }
  });
  const auto describePlanes = [&] {
    const AttributeEdit attributes;
    for (const int layer : planeLayers()) {
      // Either a value or a name in the attribute makes the net a plane on this layer.
      const DbAttr plane = attributes.get(kAttrNetPlane, kKindNet, edit.entry().id, layer);
      form.box(planeBox(layer), plane.value || plane.name, edit.enable(kRoutingColumn),
               kThreeInRow);
      form.rename(planeBox(layer), layerName(layer));
    }
  };
  if (!planeLayers().empty()) form.group(kPlanes, describePlanes, edit.enable(kRoutingColumn));

  return form.run([&] {
    const FlagChange layers = form.flags(layerBoxes);
    AttributeEdit attributes;
    edit.apply([&](const AltView& entry, DbNet& net) {
      layers.applyTo(net.routeLayers);
      // A box without a decision leaves the net's rule alone; otherwise 1 or 0 is stored.
      for (const int layer : planeLayers())
        if (const auto isPlane = form.decision(planeBox(layer)))
          attributes.putNetRule(kAttrNetPlane, entry.id, layer, *isPlane);
    });
  });
}

int UeNetWidthsDialog() { return runByLayer(kWidthsByLayer); }
int UeNetLayerValuesDialog() { return runByLayer(kSpacingsByLayer); }
