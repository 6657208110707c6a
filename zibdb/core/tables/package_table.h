// The packages of a database: the pins of a part as its circuit knows them.
#pragma once

#include "zibdb/core/database/record_table.h"

struct PackageTable {
  RecordTable<DbPack> records{&dbView::packageCount};
};
