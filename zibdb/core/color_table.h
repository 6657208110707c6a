// The colour rules of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct ColorTable {
  RecordTable<DbColor> records{&dbView::colorRuleCount};
};
