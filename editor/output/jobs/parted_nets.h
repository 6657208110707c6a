// Nets that count as complete, but whose planes come out of their films in pieces.
#pragma once

#include <span>
#include <string>

#include "editor/pour/pour.h"

/// A line on each of them.
std::string partedNets(std::span<const PlaneJoint> joints);
