/*
 * Trades the nets of pins, or of whole gates, by moving connection ends in the open edit; the
 * connections themselves keep their nets. The trades come from the caller or from mapGate, which
 * pairs two gates by pin name. changesNets and copperLeftBy only ask, so they belong before
 * updateConnections, which writes. Each of the three takes its own view of the edited connections,
 * and so works from what the edit holds at the time of the call.
 */
#include "editor/placer/parts/pin_exchange.h"

#include <algorithm>
#include <map>
#include <set>

#include "editor/edits/pad_clearing.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/former_names.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace {

using PinsByName = std::map<int, int>;

// Reduces a pin to component and pad, the two values by which connection ends are looked up here.
Pin asEnd(Pin pin) { return {pin.component, pin.pad}; }

/// Nothing when two have one name, or one has no pad.
std::optional<PinsByName> pinsOfGate(Pin member) {
  const DbComp& component = latestComp(member.component);
  const int gate = packagePin(member).gateName, pads = styleOf(component).pads;
  PinsByName pins;
  for (int pin = 1; pin <= PackPads(component.package); ++pin) {
    const DbPackPin record = packagePin({member.component, pin});
    if (record.gateName != gate) continue;
    // A pin numbered above the footprint's pad count has no pad to carry a net, and emplace
    // refuses a second pin of the same name. Either one voids the whole gate, since a partial map
    // would pair it wrongly.
    if (pin > pads || !pins.emplace(record.pinName, pin).second) return {};
  }
  return pins;
}

/// The track up to the next corner stays behind as a ratsnest line.
void moveEnd(DbConn& connection, bool isStart, Pin to) {
  (isStart ? connection.fromComp : connection.toComp) = int16_t(to.component);
  (isStart ? connection.fromPin : connection.toPin) = int16_t(to.pad);
  // With fewer than two corners there is no track to bend, so changing the end's component and pin
  // is enough.
  if (connection.cornerCount < 2) return;
  const int neighbour = isStart ? 1 : connection.cornerCount - 2;
  // A centre next to the end belongs to the arc that this move breaks. Once it is gone, the corner
  // beyond it is the neighbour.
  if (isArcCentre(connection.corner, neighbour, connection.cornerCount))
    ConnCrnDelete(&connection, neighbour, 1);
  // Counted only now, because the deletion above may have shortened the list.
  const int last = connection.cornerCount - 1;
  DbCrn& end = connection.corner[isStart ? 0 : last];
  moveTo(end, padPlace(latestComp(to.component), to.pad));
  end.via = 0;
  // A segment's layer is held by its first corner, and layer 0 makes it a ratsnest line. With 4
  // corners, moving the far end places corner 3 but clears the layer of corner 2.
  connection.corner[isStart ? 0 : last - 1].layer = 0;
}

/// Each stays in its net, and keeps its copper.
bool areInOneNet(const PinTrade& trade, const edits::EditedConnections& connections) {
  const int net = connections.netAt(asEnd(trade.a));
  return net >= 0 && net == connections.netAt(asEnd(trade.b));
}

struct Left {
  Pin pin;
  int net;
};

// Reads the nets as they are now, so it has to run before the ends move. A pin without a net gives
// nothing up: with net 5 on `a` and 0 on `b`, only `a` is listed.
std::vector<Left> netsLeftBy(std::span<const PinTrade> trades,
                             const edits::EditedConnections& connections) {
  std::vector<Left> left;
  for (const auto& [a, b] : trades) {
    const int netOfA = connections.netAt(asEnd(a)), netOfB = connections.netAt(asEnd(b));
    if (netOfA == netOfB) continue;
    if (netOfA > 0) left.push_back({asEnd(a), netOfA});
    if (netOfB > 0) left.push_back({asEnd(b), netOfB});
  }
  return left;
}

}  // namespace

DbPackPin packagePin(Pin pin) {
  DbPackPin record{};
  const int package = latestComp(pin.component).package;
  if (KindIdValid(kKindPackage, package)) PackGetPad(package, pin.pad, &record);
  return record;
}

bool areInterchangeable(const DbPackPin& a, const DbPackPin& b) {
  // Group 0 means no group, so such a pin matches nothing, not even another pin with group 0.
  return a.pinGroup != 0 && a.pinGroup == b.pinGroup && a.gateName == b.gateName;
}

std::optional<std::vector<PinTrade>> mapGate(Pin a, Pin b) {
  const std::optional<PinsByName> mine = pinsOfGate(a), theirs = pinsOfGate(b);
  if (!mine || !theirs || mine->size() != theirs->size()) return {};
  std::vector<PinTrade> trades;
  for (const auto& [name, pin] : *mine) {
    // Equal sizes and every name of `mine` found in `theirs` make the match one to one, because a
    // map holds each name once.
    if (!theirs->contains(name)) return {};
    trades.push_back({{a.component, pin}, {b.component, theirs->at(name)}});
  }
  return trades;
}

bool changesNets(std::span<const PinTrade> trades) {
  const edits::EditedConnections connections;
  return !std::ranges::all_of(
      trades, [&](const PinTrade& trade) { return areInOneNet(trade, connections); });
}

std::string copperLeftBy(std::span<const PinTrade> trades) {
  const edits::EditedConnections connections;
  // The first pin that raises a question ends the search; the others are not asked about.
  for (const auto& [pin, net] : netsLeftBy(trades, connections))
    if (std::string question = copperAtPad(connections, pin, net); !question.empty())
      return question;
  return {};
}

void updateConnections(std::span<const PinTrade> trades) {
  edits::EditedConnections connections;
  std::map<Pin, Pin> goesTo;
  for (const PinTrade& trade : trades) {
    const auto& [a, b] = trade;
    // Entered both ways, so an end at either pin finds its partner. Pins of one net stay out of
    // the map and keep their track, but their former names are still traded below.
    if (!areInOneNet(trade, connections)) goesTo[a] = b, goesTo[b] = a;
    // Both names are read before either is written, or the second would already be the first
    // one's.
    const DbAttr wasA = formerName(a.component, a.pad), wasB = formerName(b.component, b.pad);
    putFormerName(wasA, b.component, b.pad);
    putFormerName(wasB, a.component, a.pad);
  }

  // Taken before any end moves; afterwards the pins would show their new nets.
  const std::vector<Left> left = netsLeftBy(trades, connections);
  // A connection may have both of its ends at traded pins. The set makes sure that it is moved
  // only once.
  std::set<int> changing;
  for (const auto& [pin, partner] : goesTo)
    for (const int id : connections.at(asEnd(pin))) changing.insert(id);
  const ScratchConn connection;
  for (const int id : changing) {
    ConnCpy(connection.get(), &connections.get(id));
    const auto from = goesTo.find({connection->fromComp, connection->fromPin});
    const auto to = goesTo.find({connection->toComp, connection->toPin});
    if (from != goesTo.end()) moveEnd(*connection, true, from->second);
    if (to != goesTo.end()) moveEnd(*connection, false, to->second);
    ConnCalcMinMax(connection.get());
    connections.put(id, *connection, connections.stateOf(id));
  }
  // Last, when the moved connections have left the pads and what remains of the former net there
  // can be judged.
  for (const auto& [pin, net] : left) clearPad(connections, pin, net);
}
