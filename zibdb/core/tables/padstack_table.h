// The padstacks of a database: the copper of a pad or via on every layer. The leading ones are
// the via padstacks, which connections name in a byte; they always exist.
#pragma once

#include "zibdb/core/database/record_table.h"

struct CopperSpan {
  uint8_t first = 0, last = 0;  ///< layer with copper, 0 for none
  bool isBlind = false;         ///< an outer layer has none
};

struct PadstackTable {
  RecordTable<DbThru> records{&dbView::padstackCount};

  /// The layer whose shapes are the holes, 0 when there is none.
  int drillLayer = 0;
  /// By id; empty until someone asks, and again after layers or padstacks have changed.
  std::vector<CopperSpan> spans;
};
