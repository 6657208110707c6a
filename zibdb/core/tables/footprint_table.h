// The footprints of a database.
#pragma once

#include "zibdb/core/database/record_table.h"

struct FootprintTable {
  RecordTable<DbSym> records{&dbView::footprintCount};
};

/// Deletes footprints with the components that use them.
void deleteFootprints(const std::vector<int>& ids);

/// A footprint as the current edit has it; null when it was never stored.
const DbSym* latestFootprint(int id);
