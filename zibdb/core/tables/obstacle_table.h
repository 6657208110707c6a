// The obstacles of a database.
#pragma once

#include "zibdb/core/database/owned_table.h"

struct ObstacleTable {
  OwnedTable<DbObs> records{&dbView::obstacleCount};
};
