// The output entries of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct ReportTable {
  RecordTable<DbReport> records{&dbView::reportCount};
};
