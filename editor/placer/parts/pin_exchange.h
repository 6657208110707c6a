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

/// Asks whether copper of a pin's former net that no unrouting takes away may stay on its pad.
/// Empty for none.
std::string copperLeftBy(std::span<const PinTrade> trades);

/// In the open edit, connections change pins and lose the track at those ends; so does what else of
/// a pin's former net is too near to it. Back annotation is told. No pin may occur twice.
void updateConnections(std::span<const PinTrade> trades);
