// The D-codes of a database: the apertures of the photo plotter.
#pragma once

#include "zibdb/core/database/record_table.h"

struct DcodeTable {
  RecordTable<DbDcode> records{&dbView::dcodeCount};
};
