// The name that a new record gets when another one has its name already.
#pragma once

#include <string>

#include "zibdb/core/database/record_table.h"

/// `name`, or for a name in use the first free one that follows from the record's id.
template <class Record>
int nameForNew(RecordTable<Record>& records, int id, int name) {
  const int holder = records.find(Key::kName, name);
  if (holder == 0 || (holder == id && records.find(Key::kName, name, id) == 0)) return name;
  char text[256];
  std::snprintf(text, sizeof text, "%d", 2 * id);
  while (records.find(Key::kName, NameFind(text)) != 0) NameIncr(text, sizeof text - 1);
  return NameCreate(text);
}
