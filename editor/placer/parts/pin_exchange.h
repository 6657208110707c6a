// Pins and gates that trade their nets.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "zibdb/pin.h"
#include "zibdb/records.h"

struct PinTrade {
  Pin a, b;
};

/// Zeros when the component has no package, or that no such pin.
DbPackPin packagePin(Pin pin);

/// Two pins of one gate that do the same.
bool areInterchangeable(const DbPackPin& a, const DbPackPin& b);

/// The pins of the gates of `a` and `b`, paired by their names; nothing when they do not match one
/// to one, or one has no pad.
std::optional<std::vector<PinTrade>> mapGate(Pin a, Pin b);

/// False when each pin already has the net of its partner: then there is nothing to swap.
bool changesNets(std::span<const PinTrade> trades);

/// Asks whether copper of a pin's former net that no unrouting takes away may stay on its pad.
/// Empty for none.
std::string copperLeftBy(std::span<const PinTrade> trades);

/// In the open edit, connections change pins and lose the track at those ends; so does what else of
/// a pin's former net is too near to it. Two pins of one net keep theirs. Back annotation is told
/// of all. No pin may occur twice.
void updateConnections(std::span<const PinTrade> trades);
