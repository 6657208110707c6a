// The kinds of colour rules. Whoever asks what colour a thing has walks the rules in order; the
// last one that matches decides.
#pragma once

/// What a rule colours: the number in its record.
enum ColorRule : int {
  kRuleDefault = 0,  ///< the background
  kRuleLayer = 1,    ///< all that lies on a layer
  kRuleVia = 2,
  kRulePad = 3,
  kRuleConnection = 4,
  kRuleObstacle = 5,
  kRuleText = 6,
  kRuleHighlight = 7,
  kRuleRouteWindow = 8,
  kRuleError = 9,
  kRuleTarget = 10,
  kRuleGrid = 11,
  kRuleFreeVia = 12,
};
constexpr int kEveryLayer = 0xFF;  ///< in a rule
