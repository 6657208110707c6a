/*
 * Gathers the footprints of a database and sorts them by name; addFootprints appends, so one list
 * can take several libraries before sortByName orders it.
 */
#include "zibdb/tools/footprint_list.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/core/scratch.h"

// The library number is only noted in each entry; it does not choose what is read.
void addFootprints(int library, std::vector<ListedFootprint>& found) {
  dbView header;
  DbGet(&header);
  const ScratchSym head;
  for (int id = 1; id <= header.footprintCount; ++id) {
    SymGetHeader(id, head.get());
    if (!head->original) found.push_back({NameStr(head->name), library});
  }
}

void sortByName(std::vector<ListedFootprint>& footprints) {
  // Stable, so equal names keep the order in which they were added.
  std::stable_sort(footprints.begin(), footprints.end(), [](const auto& a, const auto& b) {
    return compareIgnoringCase(a.name.c_str(), b.name.c_str()) < 0;
  });
}
