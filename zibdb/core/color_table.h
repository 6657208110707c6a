// The colour rules of a database. Whoever asks what colour a thing has walks them in order; the
// last rule that matches decides.
#pragma once

#include "zibdb/core/record_table.h"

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

struct ColorTable {
  RecordTable<DbColor> records{&dbView::colorRuleCount};
};

/// A thing that the rules are asked about.
struct Colored {
  ColorRule rule;  ///< the kind of rule that is made for it
  int layer;
  int kind = kNoKinds;
  int anyKind = kNoKinds;  ///< stands for every kind in a rule

  static constexpr int kNoKinds = -1;  ///< the rules for it do not tell kinds apart
};

int colorByRules(const Colored& thing);
int pickableByRules(const Colored& thing);
