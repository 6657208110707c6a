/*
 * Sorts the ends of the board's connections by component in one pass, so that later questions
 * about a component read only its own list. The table is a snapshot: after connections change, a
 * new Wiring must be built. The two functions at the end read the net itself and need no table.
 */
#include "editor/placer/parts/wiring.h"

#include <algorithm>

#include "zibdb.h"

Wiring::Wiring() : ends_(boardHeader().componentCount + 1) {
  const auto add = [&](int component, const End& end) {
    // Component 0 gets no list, but still appears as the other end in its partner's.
    if (component > 0 && component < int(ends_.size())) ends_[component].push_back(end);
  };
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const auto* c = static_cast<const DbConn*>(AltGetPtr(kKindConnection, id));
    if (!c || !KindIdValid(kKindNet, c->net)) continue;
    add(c->fromComp, {id, c->net, c->fromPin, c->toComp, c->toPin});
    add(c->toComp, {id, c->net, c->toPin, c->fromComp, c->fromPin});
  }
}

std::span<const Wiring::End> Wiring::endsAt(int component) const {
  return component < int(ends_.size()) ? ends_[component] : std::span<const End>{};
}

std::vector<int> Wiring::netsOf(int component) const {
  std::vector<int> nets;
  for (const End& end : endsAt(component)) nets.push_back(end.net);
  std::ranges::sort(nets);
  nets.erase(std::unique(nets.begin(), nets.end()), nets.end());
  return nets;
}

int Wiring::plCompPinNet(int component, int pin) const {
  for (const End& end : endsAt(component))
    if (end.pin == pin) return end.net;
  return 0;
}

bool pullsComponents(int id) {
  const DbNet& net = *NetGetPtr(id);
  return !(net.flags & kNetNotSelectable) && !(net.reconnection & kReconnectNone) && net.weight > 0;
}

// Any net that pulls counts at least 1: weight 9 gives 1, and weight 50 gives 6.
int plConnWeight(int net) { return pullsComponents(net) ? NetGetPtr(net)->weight / 10 + 1 : 0; }
