// The router's display list: one small entry for every pad, connection, obstacle and text that it
// has to mind. The views fill it; its maps name objects by their place here, in 16 bits.
//
// Entries are only ever added. One too many empties the list, which is then not valid.
#include "editor/clearances/object_list.h"

#include <optional>
#include <string>
#include <unordered_map>

#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/layer_table.h"

namespace {

// The highest index is thus 16380, which fits the `int16_t` that the directory and the maps store.
constexpr size_t kMostEntries = 16381;  ///< with the two heads

/// What spares the finders a walk over the list.
struct Directory {
  std::vector<int16_t> connections;
  std::vector<int16_t> ofConnection;  ///< by id
  std::unordered_map<int, int16_t> ofPad;
  std::optional<std::vector<int16_t>> viaKeepOuts;  ///< found when first asked for
};
// Describes `UrObjList` and must change along with it: `UrObjAdd` extends both, and `UrObjReset`
// empties both.
Directory directory;

int padKey(int component, int pin) { return component << 16 | uint16_t(pin); }

void enterConnection(int id, int index) {
  directory.connections.push_back(int16_t(index));
  if (size_t(id) >= directory.ofConnection.size()) directory.ofConnection.resize(id + 1);
  // The first entry of a connection is the one that is found, even if it is added again. New slots
  // start as 0, which can mean "none" because index 0 is a head and not an object.
  if (directory.ofConnection[id] == 0) directory.ofConnection[id] = int16_t(index);
}

std::string pinName(int component, int pin) {
  const std::string owner = component ? NameStr(CompGetPtr(component)->name) : "node";
  return owner + "." + std::to_string(pin);
}

const char* netName(int net) { return net > 0 ? NameStr(NetGetPtr(net)->name) : "none"; }

}  // namespace

void UrObjReset() {
  UrObjList.clear();
  directory = {};
  UrObjValid = 0;
}

void UrObjStart() {
  UrObjReset();
  UrObjList = {{.kind = kNoEntry, .net = -1}, {.kind = kBoardEdgeEntry, .flags = kEntryChanged}};
  UrObjValid = 1;
  // The edit that made the last list stale may have been one of the rules.
  refreshSpacings();
  forgetObstacleShapes();
}

void UrObjAdd(UrObjKind kind, int flags, int id, int subId, int net) {
  if (kind == kNoEntry || kind == kBoardEdgeEntry || kind > kTextEntry) ComErrInt(2186049, kind);
  // After an overflow further calls do nothing, so whoever fills the list has to look at
  // `UrObjValid` afterwards to learn whether it is complete.
  if (!UrObjValid) return;
  // The 16381st entry still fits. The one after it empties the list and the directory instead of
  // being added.
  if (UrObjList.size() == kMostEntries) return UrObjReset();
  UrObjList.push_back({kind, uint8_t(flags), int16_t(id), int16_t(net), int16_t(subId)});
  if (kind == kConnectionEntry) enterConnection(id, UrObjLast());
  // `emplace` leaves an earlier entry for the same pin in place. A later one is in the list, but
  // `UrObjFindPad` does not find it.
  if (kind == kPadEntry) directory.ofPad.emplace(padKey(id, subId), UrObjLast());
  // The new obstacle may keep vias out, so the collected indices are dropped and gathered again at
  // the next request.
  if (kind == kObstacleEntry) directory.viaKeepOuts.reset();
}

void failForEntry(int index) { ComErrInt(UrObjValid ? 2186019 : 2186017, index); }

std::span<const int16_t> UrObjConnections() { return directory.connections; }

std::span<const int16_t> UrObjViaKeepOuts() {
  // The span points into the directory. Adding an obstacle or resetting the list makes it invalid,
  // so it must not be held across either.
  if (directory.viaKeepOuts) return *directory.viaKeepOuts;
  std::vector<int16_t>& found = directory.viaKeepOuts.emplace();
  for (int index = 2; index <= UrObjLast(); ++index) {
    const UrObjEntry& entry = UrObjList[index];
    if (entry.kind == kObstacleEntry && ObsGetPtr(entry.id)->kind == kObsViaKeepOut)
      found.push_back(int16_t(index));
  }
  return found;
}

int UrObjFindConn(int connection) {
  const std::vector<int16_t>& indices = directory.ofConnection;
  // Ids beyond the table were never entered. A gap within it holds 0, so both cases answer "not in
  // the list".
  return size_t(connection) < indices.size() ? indices[connection] : 0;
}

int UrObjFindPad(int component, int pin) {
  const auto found = directory.ofPad.find(padKey(component, pin));
  return found == directory.ofPad.end() ? 0 : found->second;
}

int UrObjFindObs(int obstacle, int component) {
  for (int index = 2; index <= UrObjLast(); ++index) {
    const UrObjEntry& entry = UrObjList[index];
    if (entry.kind != kObstacleEntry || entry.id != obstacle) continue;
    // The same obstacle id may be listed under several components, so a mismatch here goes on with
    // the search.
    if (component < 0 || entry.sub == component) return index;
  }
  return 0;
}

void UrObjConnFlagsSet(int mask) {
  // The directory of an invalid list is empty, and the loop would quietly do nothing. The error
  // shows the caller's mistake instead.
  if (!UrObjValid) ComErrInt(2186236, mask);
  for (const int index : directory.connections) UrObjList[index].flags |= mask;
}

void UrObjConnFlagsClear(int mask) {
  if (!UrObjValid) ComErrInt(2186521, mask);
  for (const int index : directory.connections) UrObjList[index].flags &= ~mask;
}

void UrObjConnFlagSet(int index, int mask) {
  if (UrObj(index).kind != kConnectionEntry) ComErrInt(2186028, index);
  UrObj(index).flags |= mask;
}

void UrObjNetMark() {
  if (!UrObjValid) ComErrVoid(2186336);
  for (const int index : directory.connections) {
    UrObjEntry& entry = UrObjList[index];
    // Only nets above 0 have a record to look up, so the number is tested first.
    if (entry.net > 0 && (NetGetPtr(entry.net)->flags & kNetNotSelectable))
      entry.flags |= kEntryExcluded;
  }
}

void urObjDescribe(int index, const char* prefix) {
  // Has to come before `UrObj`, which would take a negative index for a wrong one and end the
  // program.
  if (index < 0) return OutFormat("%s net %s", prefix, netName(-index));
  const UrObjEntry& entry = UrObj(index);
  if (entry.kind == kPadEntry) {
    const std::string pin = pinName(entry.id, entry.sub);
    OutFormat("%s %d: pad %s, net %s", prefix, index, pin.c_str(), netName(entry.net));
  } else if (entry.kind == kConnectionEntry) {
    const DbConn& route = *ConnGetPtr(entry.id);
    const std::string ends =
        pinName(route.fromComp, route.fromPin) + " to " + pinName(route.toComp, route.toPin);
    OutFormat("%s %d: connection %s, net %s", prefix, index, ends.c_str(), netName(entry.net));
  } else if (entry.kind == kObstacleEntry || entry.kind == kTextEntry) {
    const char* what = entry.kind == kTextEntry ? "text" : "obstacle";
    OutFormat("%s %d: %s %d of component %d", prefix, index, what, entry.id, entry.sub);
  } else {
    // Only the two heads get this far: index 0 and index 1.
    OutFormat("%s %d: %s", prefix, index, index == 0 ? "nothing" : "board edge");
  }
}
