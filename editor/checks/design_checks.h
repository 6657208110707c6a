// The design checks that go by rules, a row each. docs/checks.md tells how to add one.
#pragma once

#include "editor/clearances/check.h"

// clang-format off

// All texts of these tables stand under [check_options] in data/messages/dialogs.txt.

// The rules that a person ticks, and the texts of their boxes, which stand in this order.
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
#define DESIGN_CHECKS(check)                                        \
  check(kDrcTestPoints, kCheckingTestPoints, checkTestPoints)       \
  check(kDrcOffGridVias, kCheckingOffGridVias, CheckOffGridVias)    \
  check(kDrcViaLocations, kCheckingViaLocations, CheckViaLocations) \
  check(kDrcPadExits, kCheckingPadExits, CheckPadExits)             \
  check(kDrcNetRules, kCheckingNetRules, CheckAllNetRules)          \
  check(kDrcNetRules, kCheckingLengths, checkNetLengths)            \
  check(kDrcSilkInHoles, kCheckingSilk, checkSilkInHoles)           \
  check(kDrcObstacles, kCheckingObstacles, checkObstacles)          \
  check(kDrcPlanes, kCheckingPlanes, checkPlanes)

// clang-format on

#define DECLARED(rule, status, function) void function(const Check&);
DESIGN_CHECKS(DECLARED)
#undef DECLARED

/// Thrown by a check that cannot run, once it has told why.
struct CannotCheck {};
