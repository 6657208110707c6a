// The components of a database.
#pragma once

#include "zibdb/core/record_table.h"

struct ComponentTable {
  RecordTable<DbComp> records{&dbView::componentCount};

  /// Deletions whose references wait for the end of the open edit. Until then all other records
  /// hold the ids from before the first of them.
  std::optional<IdMap> pending;
};

void deleteComponents(const std::vector<int>& ids);

/// Takes the clusters of the components to new ids. A cluster whose head is gone or does not
/// exist gets its lowest member as head.
void renumberClusters(const IdMap& map);
