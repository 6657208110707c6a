// The nets of a database.
#pragma once

#include "zibdb/core/database/record_table.h"

struct NetTable {
  RecordTable<DbNet> records{&dbView::netCount};
};

/// Deletes nets with their connections.
void deleteNets(const std::vector<int>& ids);
