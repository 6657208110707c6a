// What refers to records by id, and how it follows when they move.
#pragma once

#include "zibdb/core/database/record_table.h"
#include "zibdb/overlay.h"

/// Takes every reference to a renumbered kind to its new id: in the stored records, the
/// attributes and the undo overlay.
///
/// What belongs to a deleted footprint or component (obstacles, texts) is deleted with it; any
/// other reference to a deleted record becomes 0, an obstacle's net kNoNet. In the overlay it
/// becomes an id above the new count, which a later undo makes good. An overlay entry whose own
/// id ends up above its table's count has lost its record.
void renumberReferences(int kind, const IdMap& map);

/// A record as it is going to be: the open edit's copy when there is one, else the stored one.
/// A deletion must not take away what the edit has already moved to another owner or net.
template <class Record>
Record* latest(int kind, int id, Record* stored) {
  const int entry = AltGetObj(kind, id);
  return entry != 0 ? static_cast<Record*>(AltLoadPtr(entry)->record) : stored;
}
