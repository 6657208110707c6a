/*
 * Sums the change counters of components, connections, nets, padstacks and rules, and gives that
 * of texts apart, so callers can compare two readings to notice a change.
 */
#include "zibdb/copper_changes.h"

#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/geometry.h"

namespace {

unsigned ruleChanges = 0;

}  // namespace

void noteRuleChange() { ++ruleChanges; }

unsigned DbCopperChanges() {
  return CompChanges() + activeDb->connections->records.changes() +
         activeDb->nets->records.changes() + activeDb->padstacks->records.changes() + ruleChanges;
}

unsigned DbTextChanges() { return activeDb->texts->records.changes(); }
