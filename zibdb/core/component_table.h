// The components of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct ComponentTable {
  RecordTable<DbComp> records{&dbView::componentCount};
};
