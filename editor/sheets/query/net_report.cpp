// The report on a net: its rules, its lengths and its pins in order.
#include <cctype>
#include <set>
#include <tuple>

#include "editor/checks/checks.h"
#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/layer_table.h"

namespace {

namespace msg {
using namespace texts::net_report;
using texts::reports::kFreeFrom;
using texts::reports::kNet;
using texts::reports::kObstacle;
}  // namespace msg

// ---------------------------------------------------------------- pins

int64_t decimalValue(std::string_view digits) {
  // An empty text gives 0. Characters are not checked, but the callers pass at most ten, which
  // keeps the sum far inside 64 bits.
  int64_t value = 0;
  for (const char digit : digits) value = 10 * value + (digit - '0');
  return value;
}

/// Up to four letters, then the number behind them: R2 comes before R10.
int64_t pinRefKey(std::string_view end) {
  constexpr size_t kLetters = 4, kLength = 7;
  const std::string_view reference = end.substr(0, end.find('.'));
  int64_t key = 0;
  for (size_t i = 0; i < std::min(reference.size(), kLetters); ++i) {
    const auto letter = static_cast<uint8_t>(reference[i]);
    if (!std::isalpha(letter) && letter != '~')
      return key + decimalValue(reference.substr(i, kLength - i));
    // The first letter lands in bits 24 to 31 and the next ones below it. R2 gives 82 << 24 plus 2
    // and R10 gives 82 << 24 plus 10, so the number decides where plain text would put R10 first.
    key += int64_t{letter} << 8 * (kLetters - 1 - i);
  }
  // Reached when the first four characters are all letters, or the reference ends before that.
  // What follows a fourth letter is not in the key, so the text in the tuple has to tell such ends
  // apart.
  return key;
}

int64_t pinNumberKey(std::string_view end) {
  constexpr size_t kDigits = 10;
  const size_t dot = end.find('.');
  // R2.10 gives 10, and a text without a dot gives 0.
  return dot == end.npos ? 0 : decimalValue(end.substr(dot + 1, kDigits));
}

/// The ends of connections, each once: by reference, pin number and text.
using PinTree = std::set<std::tuple<int64_t, int64_t, std::string>>;

// A component of 0 or less marks an end on no pin. Such ends share one text, so the set holds a
// single entry for them, however many there are.
void pinTreeInsert(PinTree& ends, int component, int pin) {
  const std::string text = component > 0 ? pinText(component, pin) : messageText(msg::kFreeFrom);
  ends.emplace(pinRefKey(text), pinNumberKey(text), text);
}

void pinTreeList(const PinTree& ends) {
  for (const auto& end : ends) QueryAddLine(inQuotes(std::get<std::string>(end)));
}

// A pin where several connections meet is kept once, so the count waits until all ends are in:
// R1.1 to R2.1 and R2.1 to R3.1 have four ends but give three entries.
void queryNetPins(const std::vector<int>& connections) {
  PinTree ends;
  for (const int id : connections) {
    const DbConn& connection = *ConnGetPtr(id);
    pinTreeInsert(ends, connection.fromComp, connection.fromPin);
    pinTreeInsert(ends, connection.toComp, connection.toPin);
  }
  addMessage(msg::kPinCount, ends.size());
  QueryAddLine("");
  addMessage(msg::kPinList);
  pinTreeList(ends);
}

// ---------------------------------------------------------------- rules

void addFlags(int id, const DbNet& net) {
  constexpr BitText kFlags[] = {{kNetNotSelectable, msg::kDisabled},
                                {kNetNoRipUp, msg::kNoRipUp},
                                {kNetNoShove, msg::kNoShove},
                                {kNetShare, msg::kNoSharing}};
  constexpr BitText kDerived[] = {{kNetNoReconnection, msg::kNoReconnection},
                                  {kNetLooseEnds, msg::kLooseEnds}};
  constexpr int kReconnections[] = {msg::kNoReconnect,   msg::kVertical,  msg::kHorizontal,
                                    msg::kMinOrthogonal, msg::kStandard,  msg::kMaxOrthogonal,
                                    msg::kHighSpeed,     msg::kNotDynamic};
  addLinesOfBits(net.flags, kFlags);
  if (DebugMode) addLinesOfBits(net.flags, kDerived);
  // The place in the table is the bit number, and several bits may be set: 5 adds the lines of
  // kNoReconnect and kHorizontal.
  for (size_t bit = 0; bit < std::size(kReconnections); ++bit)
    if (net.reconnection >> bit & 1) addMessage(kReconnections[bit]);
  if (net.flags & kNetHighlighted) addMessage(msg::kHighlighted);
  if (net.flags & kNetTestPoint)
    addMessage(tpNetCheck(id) ? msg::kHasTestPoint : msg::kNeedsTestPoint);
}

void addAttribute(const DbAttr& attribute) {
  constexpr int kNetFields = 1;
  const int minor = attribute.minorId;
  // Stands before the test for 0, so that a schematic field whose minorId is 0 is still looked up.
  if (attribute.key == kAttrPartField) return addSchematicField(msg::kField, kNetFields, attribute);
  if (minor == 0) return;
  switch (attribute.key) {
    case kAttrFormerName:
      return addMessage(msg::kWas, nameText(attribute.name));
    case kAttrNetPlane:
      return addMessage(msg::kPlane, nameOf(kKindLayer, minor));
    case kAttrNetSpacing:
      return addMessage(msg::kSpacing, nameOf(kKindLayer, minor), exactText(attribute.value));
    case kAttrNetWidth:
      return addMessage(msg::kWidth, nameOf(kKindLayer, minor), exactText(attribute.value));
    case kAttrNetVia: {
      // The number is checked first, so that ThruGetPtr is not asked for an invalid padstack; such
      // a number is listed as a via.
      const bool isTestPoint =
          KindIdValid(kKindPadstack, minor) && ThruGetPtr(minor)->flags & kPadstackTestPoint;
      QueryAddLine(messageText(isTestPoint ? msg::kOnlyTestPoint : msg::kOnlyVia) +
                   inQuotes(nameOf(kKindPadstack, minor)));
    }
  }
}

// A net without connections gets one line and no lengths. Otherwise the vias start from the net's
// free ones: two of those and three in connections give 5.
void addLengths(int net, const std::vector<int>& connections) {
  if (connections.empty()) return addMessage(msg::kNoConnections);
  double unrouted = 0;
  int vias = FrViaGetCount(net, kFreeVia);
  for (const int id : connections) {
    // Passing false keeps the measures of the single connection out, but its warnings are still
    // added, above the totals.
    const ConnLengths lengths = QueryConnLengths(*ConnGetPtr(id), false);
    unrouted += lengths.unrouted;
    vias += lengths.vias;
  }
  addMessage(msg::kRouted, UiDoubleFromBase(NetRoutedLength(net, 0)));
  addMessage(msg::kUnrouted, UiDoubleFromBase(unrouted));
  addMessage(vias == 1 ? msg::kOneVia : msg::kVias, vias);
  addMessage(connections.size() == 1 ? msg::kOneConnection : msg::kConnections, connections.size());
}

}  // namespace

// The lines appear in the order of the calls. QueryBegin has to come first, because it empties the
// text and would take earlier lines with it.
void queryNet(int id) {
  const DbNet net = *NetGetPtr(id);
  QueryBegin(messageText(msg::kNet, nameText(net.name)));
  if (net.group) addMessage(msg::kGroup, net.group);
  addFlags(id, net);
  // Layers count from 1 and bits from 0: layer 3 is tested with bit 2, and a cleared bit adds the
  // line.
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (carriesTracks(layer) && !(net.routeLayers >> (layer - 1) & 1))
      addMessage(msg::kNotOnLayer, nameOf(kKindLayer, layer));
  for (const DbAttr& attribute : attributesOf(0, kKindNet, id)) addAttribute(attribute);
  QueryAddLine("");
  const std::vector<int> connections = connectionsOfNet(id);
  addLengths(id, connections);
  queryNetPins(connections);
  QueryAddLine("");
  for (int obstacle = 1; obstacle <= boardHeader().obstacleCount; ++obstacle)
    if (ObsGetPtr(obstacle)->net == id) QueryAddLine(obstacleText(msg::kObstacle, obstacle));
}
