// Removing what no other record uses.
#pragma once

#include "zibdb/core/database/references.h"
#include "zibdb/forget_undo.h"

/// Deletes the records for which `isUnused` holds, logging each after `logText`; how many.
template <class Record, class IsUnused>
int removeUnused(int kind, const char* logText, RecordTable<Record>& records, IsUnused isUnused) {
  std::vector<int> unused;
  for (int id = records.count(); id > 0; --id) {
    if (!isUnused(id)) continue;
    const Record* record = records.at(id);
    LogStrStr(logText, NameStr(record ? record->name : 0));
    unused.push_back(id);
  }
  if (unused.empty()) return 0;
  forgetUndo();
  deleteRecords(kind, unused);
  return int(unused.size());
}
