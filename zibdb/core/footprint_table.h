// The footprints of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct FootprintTable {
  RecordTable<DbSym> records{&dbView::footprintCount};
};
