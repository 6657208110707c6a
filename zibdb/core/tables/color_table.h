// The colour rules of a database. Whoever asks what colour a thing has walks them in order; the
// last rule that matches decides.
#pragma once

#include "zibdb/color_rules.h"
#include "zibdb/core/database/record_table.h"

struct ColorTable {
  RecordTable<DbColor> records{&dbView::colorRuleCount};
  std::vector<DbColor> standIns;  ///< of showByRules; empty: the records tell how things look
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
