// The error markers of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct ErrorTable {
  RecordTable<DbError> records{&dbView::errorCount};
};
