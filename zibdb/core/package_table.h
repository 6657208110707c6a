// The electrical packages of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct PackageTable {
  RecordTable<DbPack> records{&dbView::packageCount};
};
