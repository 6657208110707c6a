// The reports of a database: the output jobs of the post-processor.
#pragma once

#include "zibdb/core/database/record_table.h"

constexpr int kMaxReportLayers = 64;

struct ReportTable {
  RecordTable<DbReport> records{&dbView::reportCount};
};
