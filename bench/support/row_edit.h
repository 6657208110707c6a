// An edit of the rows of the sheet in front, as a dialog makes and stores it.
#pragma once

#include <vector>

#include "editor/edits/edit_entries.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/sheets.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

inline std::vector<Row> rowsOfAll(int kind, int sub = kWholeRecord) {
  std::vector<Row> rows = rowsUpTo(recordCount(kind));
  for (Row& row : rows) row.sub = sub;
  return rows;
}

/// The selected rows.
template <class Record, class Change>
void editRows(int kind, Change change) {
  UiRouteCommand(IDM_LOAD_ALT);
  for (const AltView& entry : editEntries(kind)) {
    const Scratch<Record> record;
    AltView view;
    AltLoad(AltGetObj(kind, entry.id), &view, record.get());
    change(*record);
    AltStore(&view, record.get());
  }
  commitProperties(kind);
}
