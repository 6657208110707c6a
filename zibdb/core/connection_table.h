// The connections of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct ConnectionTable {
  RecordTable<DbConn> records{&dbView::connectionCount};
};
