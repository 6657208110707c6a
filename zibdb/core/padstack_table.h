// The padstacks of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct PadstackTable {
  RecordTable<DbThru> records{&dbView::padstackCount};
};
