// Connections that are set aside while their net's pins change, and then traced to the new ones.
#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/database.h"
#include "zibdb/extents.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connectivity/trace_writer.h"
#include "zibdb/saved_links.h"
#include "zibdb/scratch.h"

namespace {

using ConnectionCopy = std::unique_ptr<std::byte[]>;
// Filled by saveConnCopy and saveLinks. Restoring reads the copies without emptying the list, so
// they last until freeSavedConns.
std::vector<ConnectionCopy> saved;

const DbConn& recordIn(const ConnectionCopy& copy) {
  return *reinterpret_cast<const DbConn*>(copy.get());
}

// The store takes a record that it may change, so it gets a scratch copy and the saved one stays
// as it was.
void storeCopy(const DbConn& copy, ConnectionStore& store) {
  const ScratchConn connection;
  ConnCpy(connection.get(), &copy);
  int id;
  store.add(&id, connection.get());
}

// Either the trace is taken over, with the copies it lets stay and its new routes, or every copy
// goes back unchanged. That is settled before the first record is stored. Room for obstacles
// matters only when the trace has loose copper.
void restoreNet(int net, const std::vector<const DbConn*>& copies, ViaCheck viaCheck) {
  TableStore tables;
  const NetTrace trace = traceNet(net, copies, viaCheck);
  const size_t obstacles = trace.copper.tracks.size() + trace.copper.vias.size();
  const bool fits = !trace.isLoose() || int64_t(obstacles) <= tables.roomForObstacles();
  const bool isTraced = trace.complete && fits;
  for (size_t i = 0; i < copies.size(); ++i) {
    if (trace.stays[i] || !isTraced) storeCopy(*copies[i], tables);
  }
  if (!isTraced) return;
  // A net with a single pad yields no route, so its connection with one pin is put back from the
  // copy.
  const auto onlyPin = std::ranges::find_if(copies, [](auto copy) { return holdsOnePin(*copy); });
  if (trace.routes.empty() && trace.copper.pads.size() == 1 && onlyPin != copies.end())
    storeCopy(**onlyPin, tables);
  TraceWriter writer(trace, tables);
  for (const Route& route : trace.routes) writer.add(route);
  if (trace.isLoose()) writer.addObstacles();
  // Comes last, as it may renumber the records just written.
  if (trace.freesVias()) tables.freeVias(net);
}

void restore(ViaCheck viaCheck) {
  std::vector<std::vector<const DbConn*>> byNet(activeDb->header.netCount + 1);
  // Goes from the newest copy to the oldest. Copies whose net is 0 or above the present net count
  // are left out.
  for (auto copy = saved.rbegin(); copy != saved.rend(); ++copy) {
    const DbConn& record = recordIn(*copy);
    if (record.net > 0 && record.net < int(byNet.size())) byNet[record.net].push_back(&record);
  }
  for (int net = 1; net < int(byNet.size()); ++net) {
    if (!byNet[net].empty()) restoreNet(net, byNet[net], viaCheck);
  }
}

}  // namespace

int saveConnCopy(const DbConn* connection) {
  // The buffer ends with the last corner in use, so a saved record must not be given more corners
  // in place.
  const int size = connectionSize(connection->cornerCount);
  saved.push_back(std::make_unique_for_overwrite<std::byte[]>(size));
  std::memcpy(saved.back().get(), connection, size);
  return 0;
}

// Chains the pins in the given order: P, Q, R give the links P to Q and Q to R. Each round moves
// the previous pin to the from end. In the first round that is the 0 set above, so no link is
// saved yet.
void saveLinks(int net, const std::vector<Pin>& pins) {
  const ScratchConn link;
  DbDefault(kKindConnection, link.get(), 0);
  link->net = int16_t(net);
  link->cornerCount = 2;
  link->toComp = 0;
  for (const auto& [component, pad] : pins) {
    DbSymPad place;
    SymGetPadIdx(component, pad, &place);
    link->fromComp = std::exchange(link->toComp, int16_t(component));
    link->fromPin = std::exchange(link->toPin, int16_t(pad));
    link->corner[0] = std::exchange(link->corner[1],
                                    {place.x, place.y, NetGetPtr(net)->connWidth, 0, 0, 0, 0, 0});
    if (link->fromComp != 0) saveConnCopy(link.get());
  }
  if (pins.size() != 1) return;
  link->fromComp = std::exchange(link->toComp, int16_t(0));  // its only pin has a free end
  link->fromPin = std::exchange(link->toPin, int16_t(0));
  // Both corners lie on the pad, which makes a link of no length.
  link->corner[0] = link->corner[1];
  saveConnCopy(link.get());
}

void freeSavedConns() { saved.clear(); }
void ReconnFreeSaved() { freeSavedConns(); }

void restoreSavedConns() { restore(ViaCheck::kOn); }
void ReconnRestoreSaved() {
  // Lives until restore has returned.
  const Aftermath aftermath;
  restore(ViaCheck::kOff);
}
