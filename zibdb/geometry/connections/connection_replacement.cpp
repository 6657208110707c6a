/*
 * Replaces the stored connections of a net by what a trace has found, touching as few records as
 * it can. Old connections and new routes are both turned into forms that do not depend on
 * direction, and equal forms pair up. What remains is either made or gone. Nothing is written
 * until the trace is known to be complete and to fit into the store.
 */
#include "zibdb/geometry/connections/connection_replacement.h"

#include <algorithm>
#include <map>

#include "zibdb/board_tables.h"
#include "zibdb/corners.h"
#include "zibdb/geometry/connectivity/trace_writer.h"

namespace {

/// What a connection is, from whichever end it is read.
using Form = std::vector<int>;

// Reads the route from both ends at once and returns the smaller reading. A route from pin 1 of
// component 3 to pin 2 of component 7 thus has the same form when it is stored the other way
// round. Corner flags outside kShape make no difference.
Form formOf(Pin from, Pin to, std::span<const DbCrn> corner) {
  constexpr int kShape = kCornerArc | kCornerArcCentre | kCornerFreeVia;
  Form ahead{from.component, from.pad}, back{to.component, to.pad};
  const size_t corners = corner.size();
  for (size_t i = 0; i < corners; ++i) {
    const DbCrn &here = corner[i], &there = corner[corners - 1 - i];
    ahead.insert(ahead.end(), {here.x, here.y, here.via, here.flags & kShape});
    back.insert(back.end(), {there.x, there.y, there.via, turnedRound(there.flags) & kShape});
    // The last corner begins no segment, and the index below would wrap round under zero.
    if (i == corners - 1) break;
    // A segment's layer and width are kept at the corner before it. Read backwards, the first of
    // three corners is number 2, but its segment is described by number 1.
    const DbCrn& before = corner[corners - 2 - i];
    ahead.insert(ahead.end(), {here.layer, here.width});
    back.insert(back.end(), {before.layer, before.width});
  }
  ahead.insert(ahead.end(), {to.component, to.pad});
  back.insert(back.end(), {from.component, from.pad});
  return std::min(ahead, back);
}

enum class Corners { kAll, kBends };

Form formOf(const DbConn& connection, Corners which) {
  const auto corners = cornersOf(connection);
  if (which == Corners::kAll) return formOf(fromPin(connection), toPin(connection), corners);
  std::vector<DbCrn> bends(corners.begin(), corners.end());
  dropStraightCorners(bends);
  return formOf(fromPin(connection), toPin(connection), bends);
}

Form formOf(const Route& route, Corners which) {
  if (which == Corners::kAll) return formOf(route.from, route.to, route.corners);
  std::vector<DbCrn> bends = route.corners;
  dropStraightCorners(bends);
  return formOf(route.from, route.to, bends);
}

// The routes are pointers into the trace, which has to outlive this.
struct Changes {
  std::vector<int> unchanged, gone;  ///< ids
  std::vector<const Route*> made;
};

/// A net's only pin has nowhere to go, but stays in its net.
void keepOnlyPin(const std::vector<OldConnection>& old, Changes& changes) {
  const auto holder =
      std::ranges::find_if(old, [](const OldConnection& one) { return holdsOnePin(*one.record); });
  // Only a holder that was about to go is moved over, so its id cannot be listed twice.
  if (holder != old.end() && std::erase(changes.gone, holder->id) > 0)
    changes.unchanged.push_back(holder->id);
}

Changes compare(const std::vector<OldConnection>& old, const NetTrace& trace, Corners which) {
  Changes changes;
  // Equal connections may occur more than once. Each route uses up one of them: of two equal ones
  // with a single matching route, one stays and the other goes.
  std::multimap<Form, int> ids;
  for (size_t i = 0; i < old.size(); ++i) {
    // These appear in none of the lists, so they are neither marked nor removed.
    if (trace.stays[i]) continue;
    ids.emplace(formOf(*old[i].record, which), old[i].id);
  }
  for (const Route& route : trace.routes) {
    const auto same = ids.find(formOf(route, which));
    if (same == ids.end()) {
      changes.made.push_back(&route);
    } else {
      changes.unchanged.push_back(same->second);
      ids.erase(same);
    }
  }
  for (const auto& [form, id] : ids) changes.gone.push_back(id);
  if (trace.routes.empty() && trace.copper.pads.size() == 1) keepOnlyPin(old, changes);
  return changes;
}

/// Nothing changes where the net would only get other corners that bend nothing.
Changes changesBy(const NetTrace& trace, const std::vector<OldConnection>& old) {
  Changes changes = compare(old, trace, Corners::kAll);
  // Equal numbers here mean as many routes as old connections. If the second comparison then pairs
  // every route, nothing is left to go either; if even one stays unpaired, the exact comparison
  // counts.
  if (changes.made.empty() || changes.made.size() != changes.gone.size()) return changes;
  Changes ofBends = compare(old, trace, Corners::kBends);
  return ofBends.made.empty() ? ofBends : changes;
}

/// False when the tables cannot take what would replace the old connections.
bool hasRoom(const NetTrace& trace, const Changes& changes, const ConnectionStore& store) {
  const size_t obstacles = trace.copper.tracks.size() + trace.copper.vias.size();
  if (trace.isLoose()) return int64_t(obstacles) <= store.roomForObstacles();
  // Places of connections that go are counted as well: with 10 free and 3 gone, 13 can be made.
  return int64_t(changes.made.size()) <= store.roomForConnections() + int64_t(changes.gone.size());
}

}  // namespace

int replaceConnections(const std::vector<OldConnection>& old, const NetTrace& trace,
                       ConnectionStore& store) {
  if (!trace.complete) return kNotReplaced;
  const Changes changes = changesBy(trace, old);
  if (!hasRoom(trace, changes, store)) return kNotReplaced;

  TraceWriter writer(trace, store);
  // Must come before any removal, which may give these ids to other records.
  for (const int id : changes.unchanged) writer.markThroughPlane(store.at(id));
  // New records take the places of the old ones: those of other nets then need not move.
  const bool isFull = int(changes.made.size()) > store.roomForConnections();
  // With 3 places free and 5 to make, the old ones have to go first.
  if (isFull) store.remove(changes.gone);
  for (const Route* route : changes.made) writer.add(*route);
  if (trace.isLoose()) writer.addObstacles();
  if (!isFull) store.remove(changes.gone);
  // Comes last because it may renumber records, after which the ids gathered above no longer hold.
  return trace.freesVias() ? store.freeVias(trace.copper.netId) : 0;
}

// Holds pointers to the records, not copies, so the list is to be used before the tables change.
std::vector<OldConnection> storedConnections(int net) {
  std::vector<OldConnection> connections;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    connections.push_back({id, ConnGetPtr(id)});
  }
  return connections;
}

// Keeps the order, so that position i in both lists means the same connection.
std::vector<const DbConn*> recordsOf(const std::vector<OldConnection>& connections) {
  std::vector<const DbConn*> records;
  for (const OldConnection& connection : connections) records.push_back(connection.record);
  return records;
}
