// The error markers of a database. Whoever rewrites all of them stores through `records`, which
// keeps markers that have become equal; DbErrorPut would drop them while they are counted.
#pragma once

#include "zibdb/core/database/record_table.h"

struct ErrorTable {
  RecordTable<DbError> records{&dbView::errorCount};
};
