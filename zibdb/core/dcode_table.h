// The aperture codes of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct DcodeTable {
  RecordTable<DbDcode> records{&dbView::dcodeCount};
};
