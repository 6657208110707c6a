// The texts of a database.
#pragma once

#include "zibdb/core/owned_table.h"

struct TextTable {
  OwnedTable<DbText> records{&dbView::textCount};
};
