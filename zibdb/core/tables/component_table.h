// The components of a database.
#pragma once

#include "zibdb/core/database/record_table.h"

struct ComponentTable {
  RecordTable<DbComp> records{&dbView::componentCount};

  /// What CompDelete has done during the open edit. Until the edit ends all other records hold
  /// the ids from before.
  std::optional<IdMap> pending;
};

void deleteComponents(const std::vector<int>& ids);

/// Brings references up to date when an edit ends.
void finishComponentDeletions();

/// Takes the clusters of the components to new ids. A cluster whose head is gone or does not
/// exist gets its lowest member as head.
void renumberClusters(const IdMap& map);
