// The design checks, and the rules by which they run. docs/checks.md tells how to add one.
#pragma once

struct Check;

// clang-format off

// All texts of these tables stand under [check_options] in data/messages/dialogs.txt.

// The rules that a person ticks: the bits that the preferences keep, and the texts of their boxes,
// which stand in this order.
#define TICKED_RULES(rule)                       \
  rule(kDrcNetRules, 0x040, kNetRules)           \
  rule(kDrcObstacles, 0x002, kObstacles)         \
  rule(kDrcViaLocations, 0x200, kViaLocations)   \
  rule(kDrcOffGridVias, 0x008, kOffGridVias)     \
  rule(kDrcPadExits, 0x020, kPadExits)           \
  rule(kDrcPlanes, 0x004, kPlaneConnections)     \
  rule(kDrcTestPoints, 0x010, kTestPoints)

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

enum DrcRule : int {
  kDrcSpacing = 0x001,        ///< alone: only spacing is checked
  kDrcSilkInHoles = 0x080,    ///< always on
  kDrcWithoutDetail = 0x100,  ///< obstacles of kind 7 are left out of tree and checks
#define BIT(rule, bit, text) rule = bit,
  TICKED_RULES(BIT)
#undef BIT
};
inline int drcRulesInForce = ~kDrcWithoutDetail;  ///< DrcRule

/// The rules for a check of nothing but spacing.
inline int spacingOnly(int rules = drcRulesInForce) {
  return (rules & kDrcWithoutDetail) | kDrcSpacing;
}

#define DECLARED(rule, status, function) void function(const Check&);
DESIGN_CHECKS(DECLARED)
#undef DECLARED

/// Thrown by a check that cannot run, once it has told why.
struct CannotCheck {};
