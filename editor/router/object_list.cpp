// The router's display list: one small entry for every pad, connection, obstacle and text that it
// has to mind. The views fill it; its maps name objects by their place here, in 16 bits.
//
// Entries are only ever added. One too many empties the list, which is then not valid.
#include "editor/router/object_list.h"

#include <unordered_map>
#include <vector>

#include "zibdb/base.h"

int UrObjValid = 0;

namespace {

constexpr size_t kMostEntries = 16381;  ///< with the two heads

std::vector<UrObjEntry> entries;
std::unordered_map<int, int> indexOfConnection;

}  // namespace

void UrObjReset() {
  entries.clear();
  indexOfConnection.clear();
  UrObjValid = 0;
}

void UrObjStart() {
  UrObjReset();
  entries = {{.kind = kNoEntry, .net = -1}, {.kind = kBoardEdgeEntry, .flags = 2}};
  UrObjValid = 1;
}

void UrObjAdd(UrObjKind kind, int flags, int id, int subId, int net) {
  if (kind == kNoEntry || kind == kBoardEdgeEntry) ComErrInt(2186049, kind);
  if (!UrObjValid) return;
  if (entries.size() == kMostEntries) return UrObjReset();
  entries.push_back({kind, uint8_t(flags), int16_t(id), int16_t(net), int16_t(subId)});
  if (kind == kConnectionEntry) indexOfConnection.emplace(id, UrObjLast());
}

int UrObjLast() { return entries.empty() ? 0 : int(entries.size()) - 1; }

void UrObjGet(int index, UrObjEntry* out) {
  if (!UrObjValid) ComErrInt(2186017, index);
  if (index < 0 || index > UrObjLast()) ComErrInt(2186019, index);
  *out = entries[index];
}

int UrObjFindConn(int connection) {
  const auto found = indexOfConnection.find(connection);
  return found == indexOfConnection.end() ? 0 : found->second;
}
