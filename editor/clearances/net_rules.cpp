/*
 * Checks a connection's copper against what its net and its layers allow, without looking at
 * neighbouring objects. `checkNetRulesOfAll` is the pass over a scope: it first notes the nets at
 * the pins of the whole board, then tests the vias, layers, widths and end pins of each connection
 * in the scope. Jumper segments are checked apart from that, over a span that the caller chooses.
 * Lists of allowed vias and jumper lengths are read from attributes, and an empty list allows
 * everything. Layer 0 stands for a stretch without copper.
 */
#include "editor/clearances/net_rules.h"

#include <unordered_map>

#include "editor/base/lookups.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

Point middleOfSegment(const DbConn& connection, int corner) {
  return midpointOf(placeOf(connection.corner[corner]),
                    placeOf(connection.corner[nextCorner(connection, corner)]));
}

// ------------------------------------------------------------------------------------ jumpers

/// Straight, along an axis that the layer allows, and with a via wherever more copper follows.
bool canBeJumper(const DbConn& connection, int i) {
  const DbCrn &start = connection.corner[i], &end = connection.corner[i + 1];
  // A jumper needs a via at its start if it is the first segment or if copper leads up to it. Only
  // after a stretch on layer 0 may the via be missing. The next line asks the same of the end.
  if (!start.via && (i == 0 || connection.corner[i - 1].layer)) return false;
  if (!end.via && (i + 2 == connection.cornerCount || end.layer)) return false;
  const int64_t dx = std::abs(int64_t{end.x} - start.x), dy = std::abs(int64_t{end.y} - start.y);
  if (startsArc(connection, i) || (dx != 0 && dy != 0)) return false;
  const int flags = MzLevTable[start.layer].levFlags;
  if (dx == 0 && (flags & kLayerNoVerticalJumpers)) return false;
  if (dy == 0 && (flags & kLayerNoHorizontalJumpers)) return false;
  // One of the two is 0 by now, so the sum is the length: 0 and 800 give 800.
  return isJumperLength(start.layer, dx + dy);
}

// ------------------------------------------------------------------------ vias, layers, widths

/// Whether the board has a via from one layer to the other that every net may use.
bool hasUsualVia(int layerA, int layerB) {
  const dbView& header = boardHeader();
  const int vias = std::min(header.viaPadstackCount, header.padstackCount);
  // Without the board flag only padstack 1 counts as usual, or none if the board has no via
  // padstacks.
  const int usual = header.flags & kBoardAllVias ? vias : std::min(vias, 1);
  for (int via = 1; via <= usual; ++via)
    if (ThruIsDefined(via, layerA) && ThruIsDefined(via, layerB)) return true;
  return false;
}

bool suitsCorner(int net, int via, int layerIn, int layerOut) {
  // Where the net has a list of vias, the list alone decides, whatever layers the via joins.
  if (via && (NetGetPtr(net)->flags & kNetViaList)) return isViaAllowed(net, via);
  if (!layerIn || !layerOut || layerIn == layerOut) return true;
  if (via) return ThruIsDefined(via, layerIn) && ThruIsDefined(via, layerOut);
  // A change of layers without a via is an error only if a usual via could have joined the two
  // layers.
  return !hasUsualVia(layerIn, layerOut);
}

void checkNetVias(const Check& check, int id, const DbConn& connection) {
  const int last = connection.cornerCount - 1;
  for (int before = 0, i; before < last; before = i) {
    i = nextCorner(connection, before);
    const DbCrn& corner = connection.corner[i];
    // No segment follows the last corner. Its layer out is 0, so only the net's via list can turn
    // down a via there.
    const int layerOut = i < last ? corner.layer : 0;
    if (suitsCorner(connection.net, corner.via, connection.corner[before].layer, layerOut))
      continue;
    if (check.scope.holds(placeOf(corner)))
      CheckAddError(check, {kErrViaNotAllowed, placeOf(corner), 0, Party::connection(id, i)});
  }
}

bool hasAllowedWidth(const DbConn& connection, const DbNet& net, const DbCrn& segment) {
  DbAttr rule;
  const bool hasRule = (net.flags & kNetLayerWidths) && segment.layer &&
                       AttrGet(kAttrNetWidth, kKindNet, connection.net, segment.layer, &rule);
  if (hasRule && rule.value == segment.width) return true;
  // The flag makes the layer's width binding. With a rule of 200 and a net range of 100 to 300, a
  // width of 150 passes only if the flag is not set.
  if (hasRule && (connection.flags & kConnNetAttribute)) return false;
  return segment.width >= net.minWidth && segment.width <= net.maxWidth;
}

void checkNetRules(const Check& check, int id, const DbConn& connection) {
  const DbNet& net = *NetGetPtr(connection.net);
  for (int i = 0; i + 1 < connection.cornerCount; i = nextCorner(connection, i)) {
    const DbCrn& segment = connection.corner[i];
    if (segment.layer == 0) continue;
    const auto netRuleError = [&](MarkerType type) {
      CheckAddError(
          check, {type, middleOfSegment(connection, i), segment.layer, Party::connection(id, i)});
    };
    // Bit 0 stands for layer 1, so layer 3 is looked up in bit 2.
    if (isRoutingLayer(segment.layer) && !(net.routeLayers >> (segment.layer - 1) & 1))
      netRuleError(kErrLayerNotAllowed);
    if (!hasAllowedWidth(connection, net, segment)) netRuleError(kErrTrackWidth);
  }
}

// ---------------------------------------------------------------------------- pins of two nets

class PinNets {
 public:
  // Goes over all connections of the board, not just those in a scope, since the other net at a
  // pin may belong to a connection outside it.
  PinNets() {
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      if (!ConnGetPtr(id)) continue;
      const DbConn& connection = latestConn(id);
      note(connection.fromComp, connection.fromPin, connection.net);
      note(connection.toComp, connection.toPin, connection.net);
    }
  }

  bool hasSeveral(int component, int pin) const {
    // The component is in the upper 16 bits and the pin in the lower: component 3, pin 5 gives
    // 196613. The cast keeps a negative pin from spilling into the component's bits.
    const auto found = nets_.find(component << 16 | uint16_t(pin));
    return found != nets_.end() && found->second == kSeveral;
  }

 private:
  static constexpr int kSeveral = -1;

  void note(int component, int pin, int net) {
    if (component == 0) return;
    // The first net noted for a pin is kept. A different one turns the entry into `kSeveral`, and
    // further nets leave it so.
    int& known = nets_.try_emplace(component << 16 | uint16_t(pin), net).first->second;
    if (known != net) known = kSeveral;
  }

  std::unordered_map<int, int> nets_;
};

}  // namespace

bool isViaAllowed(int net, int padstack) {
  if (net < 1 || !(NetGetPtr(net)->flags & kNetViaList)) return true;
  bool hasList = false;
  AttrSearch(kAttrNetVia, kKindNet, net, 0);
  for (DbAttr allowed; AttrNext(&allowed);) {
    if (allowed.minorId == padstack) return true;
    const bool exists = allowed.minorId >= 1 && allowed.minorId <= boardHeader().padstackCount;
    // An entry counts as a list only for its own sort and only if its padstack exists. A net that
    // lists nothing but test points therefore still allows every other via. The range is tested
    // before `isTestPoint` is asked about the entry.
    hasList |= exists && isTestPoint(allowed.minorId) == isTestPoint(padstack);
  }
  return !hasList;
}

std::vector<int> jumperLengths(int layer) {
  std::vector<int> lengths;
  AttrSearch(kAttrJumperLength, kKindLayer, layer, 0);
  for (DbAttr length; AttrNext(&length);) lengths.push_back(length.value);
  return lengths;
}

bool isJumperLength(int layer, int64_t length) {
  const std::vector<int> allowed = jumperLengths(layer);
  return allowed.empty() || std::ranges::find(allowed, length) != allowed.end();
}

bool checkJumperSegs(const Check& check, int id, const DbConn& connection, int first, int last) {
  for (int i = first; i < last; ++i) {
    const int layer = connection.corner[i].layer;
    if (!(MzLevTable[layer].levFlags & kLayerJumper) || !isRoutingLayer(layer)) continue;
    if (canBeJumper(connection, i)) continue;
    const Point at = middleOfSegment(connection, i);
    if (check.isRecording())
      CheckAddError(check, {kErrJumperSegment, at, layer, Party::connection(id, i)});
    return false;
  }
  return true;
}

Violation pinOfTwoNets(int id, const DbConn& connection, bool atEnd) {
  const Party pin = atEnd ? Party::pad(latestComp(connection.toComp), connection.toPin)
                          : Party::pad(latestComp(connection.fromComp), connection.fromPin);
  const Point at = placeOf(connection.corner[atEnd ? connection.cornerCount - 1 : 0]);
  // The detail of the connection is 0 for its start and 1 for its end, not a corner number.
  return {kErrPinOfTwoNets, at, 0, Party::connection(id, atEnd), pin};
}

void checkNetRulesOfAll(const Check& check) {
  // Built once, before the loop, because it takes a walk over the whole board.
  const PinNets pins;
  for (const int id : check.scope.connections()) {
    const DbConn& connection = latestConn(id);
    // `checkNetRules` reads the net's record without a test of its own, so net 0 must not get
    // there.
    if ((check.rules & kDrcNetRules) && connection.net > 0) {
      checkNetVias(check, id, connection);
      checkNetRules(check, id, connection);
    }
    if (pins.hasSeveral(connection.fromComp, connection.fromPin))
      CheckAddError(check, pinOfTwoNets(id, connection, false));
    if (pins.hasSeveral(connection.toComp, connection.toPin))
      CheckAddError(check, pinOfTwoNets(id, connection, true));
  }
}
