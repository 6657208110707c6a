#include "zibdb/core/merge/renamed_nets.h"

#include "zibdb/board_tables.h"

/// Those whose names the board has given to new nets since, and those that follow them, for it may
/// have given their own names on. Not where the file has a new net of such a name, too.
std::set<std::string> netsThatKeepNames(const CopiedBoard& file) {
  std::map<std::string, int> ids;  // by their names in the copy: which they are on the board, or 0
  for (size_t i = 1; i < file.nets.size(); ++i) ids[file.nets[i].name] = file.nets[i].onBoard;
  std::set<std::string> kept;
  for (const auto& [net, id] : ids) {
    const int namesake = id != 0 && ConnNetFirst(id) != 0 ? NetFind(net.c_str()) : 0;
    if (namesake == 0 || file.isOlderThanCopy(NetGetPtr(namesake)->uid)) continue;
    std::set<std::string> row;
    auto next = ids.find(net);
    while (next != ids.end() && next->second != 0 && row.insert(next->first).second)
      next = ids.find(NameStr(NetGetPtr(next->second)->name));
    if (next == ids.end()) kept.merge(row);
  }
  return kept;
}
