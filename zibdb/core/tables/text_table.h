// The texts of a database.
#pragma once

#include "zibdb/core/database/owned_table.h"

struct TextTable {
  OwnedTable<DbText> records{&dbView::textCount};
};

/// Puts in what a text stands for: the reference, footprint or package of its owner.
void resolveText(DbText* text);
