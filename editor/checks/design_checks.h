// The design checks that go by rules, a row each. docs/checks.md tells how to add one.
#pragma once

#include "editor/clearances/check.h"

// clang-format off

// The rules that a person ticks, and the texts of their boxes: [check_options] in
// data/messages/dialogs.txt. The boxes stand in this order.
#define TICKED_RULES(rule)                \
  rule(kDrcNetRules, kNetRules)           \
  rule(kDrcObstacles, kObstacles)         \
  rule(kDrcViaLocations, kViaLocations)   \
  rule(kDrcOffGridVias, kOffGridVias)     \
  rule(kDrcPadExits, kPadExits)           \
  rule(kDrcPlanes, kPlaneConnections)     \
  rule(kDrcTestPoints, kTestPoints)

// What runs while its rule is on, in this order, and what the status line says. The functions are
// declared here.
#define DESIGN_CHECKS(check)                                           \
  check(kDrcTestPoints, "Checking Test Points", checkTestPoints)       \
  check(kDrcOffGridVias, "Checking Off-Grid Vias", CheckOffGridVias)   \
  check(kDrcViaLocations, "Checking Via Locations", CheckViaLocations) \
  check(kDrcPadExits, "Checking Pad Exits", CheckPadExits)             \
  check(kDrcNetRules, "Checking Net Rules", CheckAllNetRules)          \
  check(kDrcNetRules, "Checking Matched Lengths", checkNetLengths)     \
  check(kDrcSilkInHoles, "Checking Silk In Holes", checkSilkInHoles)   \
  check(kDrcObstacles, "Checking Obstacles", checkObstacles)           \
  check(kDrcPlanes, "Checking Connections to Plane", checkPlanes)

// clang-format on

#define DECLARED(rule, status, function) void function(const Check&);
DESIGN_CHECKS(DECLARED)
#undef DECLARED

/// Thrown by a check that cannot run, once it has told why.
struct CannotCheck {};
