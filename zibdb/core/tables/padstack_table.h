// The padstacks of a database: the copper of a pad or via on every layer. The leading ones are
// the via padstacks, which connections name in a byte; they always exist.
#pragma once

#include "zibdb/core/database/record_table.h"

/// First and last layer with copper, 0 for none.
struct CopperSpan {
  uint8_t first = 0, last = 0;
};

struct PadstackTable {
  RecordTable<DbThru> records{&dbView::padstackCount};

  /// The layer whose shapes are the holes, 0 when there is none.
  int drillLayer = 0;
  /// By id; empty until someone asks, and again after layers or padstacks have changed.
  std::vector<CopperSpan> spans;
};
