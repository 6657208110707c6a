// What is selected in a sheet whose records have a row for each of their parts.
#pragma once

#include "editor/sheets/sheet.h"
#include "editor/views/probed_objects.h"

struct PartSelection {
  explicit PartSelection(int kind) : rows(selectedRows()) {
    for (size_t i = 0; i < rows.size(); ++i) {
      if (i == 0 || rows[i].id != rows[i - 1].id) ++records;
      if (i == 0 || (parts == 0 && rows[i].sub != 0)) first = rows[i];
      if (rows[i].sub != 0) ++parts;
    }
    isOneWhole = records == 1 && count() == partsOf(kind, first.id) + 1;
    if (isOneWhole) first.sub = 0;
  }

  int count() const { return static_cast<int>(rows.size()); }

  std::vector<Row> rows;
  Row first;  ///< the first part, failing that the first record
  int records = 0, parts = 0;
  bool isOneWhole = false;  ///< one record with all its parts
};
