#include "zibdb/footprint_list.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/scratch.h"

void addFootprints(int library, std::vector<ListedFootprint>& found) {
  const dbView header = boardHeader();
  const ScratchSym head;
  for (int id = 1; id <= header.footprintCount; ++id) {
    SymGetHeader(id, head.get());
    if (!head->original) found.push_back({NameStr(head->name), library});
  }
}

void sortByName(std::vector<ListedFootprint>& footprints) {
  std::stable_sort(footprints.begin(), footprints.end(), [](const auto& a, const auto& b) {
    return compareIgnoringCase(a.name.c_str(), b.name.c_str()) < 0;
  });
}
