/*
 * Walks the board's tables and adds what it finds to two tallies, one of everything and one of
 * what is enabled. countBoard brings connections and pours up to date first, because the lengths
 * and vias are read from them. It then measures lengths, counts vias and counts the plain records,
 * in that order. An interrupt ends the lengths or the vias early, and unfinished lengths skip the
 * vias; the records and the area are counted all the same. The two done flags tell a reader which
 * figures are complete.
 */
#include "editor/sheets/statistics/statistics.h"

#include <set>
#include <utility>
#include <vector>

#include "editor/base/host.h"
#include "editor/checks/checks.h"
#include "editor/pour/pour.h"
#include "editor/sheets/words.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/marker_types.h"
#include "zibdb/running_sweep.h"

namespace {

/// Counts in `all`, and for what is enabled in `selected` too.
template <class Number>
void add(Statistics& statistics, bool enabled, Number Tally::*field,
         std::type_identity_t<Number> amount = 1) {
  statistics.all.*field += amount;
  if (enabled) statistics.selected.*field += amount;
}

bool isEnabled(const DbConn& connection) { return !(connection.flags & kConnNotSelectable); }
bool isNetEnabled(int net) { return !(NetGetPtr(net)->flags & kNetNotSelectable); }

// Subtracts in double, so that distant coordinates cannot overflow an int. From (0, 0) to (30, 40)
// gives 70.
double manhattan(const DbCrn& a, const DbCrn& b) {
  return std::abs(double(a.x) - b.x) + std::abs(double(a.y) - b.y);
}

// A corner carries the layer of the segment that starts at it, so `before` is the segment that
// arrives and `at` the one that leaves. The two end corners are left out, as no layer change
// within the connection happens there.
bool changesLayerWithoutVia(const DbConn& connection) {
  for (int i = 1; i < connection.cornerCount - 1; ++i) {
    const DbCrn &before = connection.corner[i - 1], &at = connection.corner[i];
    if (before.layer != at.layer && !GeoViaTouchesLevs(at.via, before.layer, at.layer)) return true;
  }
  return false;
}

void calcLengths(Statistics& statistics, const DbConn& connection) {
  const bool enabled = isEnabled(connection);
  const DbCrn* const corner = connection.corner;
  const int last = std::max(connection.cornerCount - 1, 0);
  int routed = 0;
  // Layer 0 marks an unrouted segment. Four corners make three segments; with layers 1, 0, 2
  // `routed` becomes 2 against a `last` of 3, and the connection is partial.
  for (int i = 0; i < last; ++i) {
    routed += corner[i].layer != 0;
    if (corner[i].layer == 0)
      add(statistics, enabled, &Tally::unroutedLength, manhattan(corner[i], corner[i + 1]));
  }
  if (last > 0) add(statistics, enabled, &Tally::directLength, manhattan(corner[0], corner[last]));
  add(statistics, enabled, &Tally::segments, routed);
  const bool isUnrouted = routed == 0 && last > 0;
  // GeoConnPlaneDone can make a connection complete even when no segment of it is routed, so it is
  // tested before `isUnrouted`. With fewer than two corners `last` is 0, and the connection is
  // partial unless that call accepts it.
  const bool isComplete = (routed > 0 && routed == last && !changesLayerWithoutVia(connection)) ||
                          GeoConnPlaneDone(&connection);
  add(statistics, enabled,
      isComplete   ? &Tally::complete
      : isUnrouted ? &Tally::unrouted
                   : &Tally::partial);
  // Only the enabled connections are counted here; countRecords takes the total from the header,
  // so that one does not depend on how far this loop came.
  statistics.selected.connections += enabled;
}

bool countLengths(Statistics& statistics) {
  GeoPadSpanInit();
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    if (host::interrupted()) return false;
    calcLengths(statistics, *ConnGetPtr(id));
  }
  // Routed length is asked for by net, so here the flag of the net decides about the enabled
  // tally, not that of a connection.
  for (int net = 1; net <= boardHeader().netCount; ++net)
    add(statistics, isNetEnabled(net), &Tally::routedLength, NetRoutedLength(net, 0));
  return true;
}

/// A via at which several connections meet is one.
void calcVias(Statistics& statistics, int net) {
  // Keyed by position alone and begun anew for each net. Three connections with a via at (100,
  // 200) add one, and the first of them decides whether it counts as enabled and as a test point.
  std::set<std::pair<int, int>> places;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    const DbConn& connection = *ConnGetPtr(id);
    for (const DbCrn& corner : segmentsOf(connection))
      if (corner.via && places.emplace(corner.x, corner.y).second)
        add(statistics, isEnabled(connection),
            hasTestPoint(corner) ? &Tally::testPoints : &Tally::vias);
  }
}

bool countVias(Statistics& statistics) {
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    if (host::interrupted()) return false;
    calcVias(statistics, net);
  }
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const int net = FrViaGetNetId(id);
    // Components without a net are skipped before isNetEnabled would look up a net that does not
    // exist.
    if (net <= 0) continue;
    add(statistics, isNetEnabled(net), &Tally::vias, FrViaIsFreeVia(id, kFreeVia));
    add(statistics, isNetEnabled(net), &Tally::testPoints, FrViaIsFreeVia(id, kTestPoint));
  }
  return true;
}

// The first match wins: an unplaced component in a cluster is only `notPlaced`. Each component
// thus falls in one class, and the four classes add up to `components`.
int Tally::*classOf(DbComp component) {
  if (component.flags & kCompNotPlaced) return &Tally::notPlaced;
  if (component.cluster) return &Tally::clustered;
  return CompIsOffBoard(&component) ? &Tally::offBoard : &Tally::placed;
}

void countRecords(Statistics& statistics) {
  const dbView& header = boardHeader();
  for (int id = 1; id <= header.componentCount; ++id) {
    const bool enabled = !(CompGetPtr(id)->flags & kCompNotSelectable);
    add(statistics, enabled, &Tally::components);
    add(statistics, enabled, &Tally::pins, padsOf(id));
    add(statistics, enabled, classOf(*CompGetPtr(id)));
  }
  for (int id = 1; id <= header.layerCount; ++id)
    add(statistics, LevGetPtr(id)->flags & kLayerRouting, &Tally::layers);
  for (int id = 1; id <= header.netCount; ++id) add(statistics, isNetEnabled(id), &Tally::nets);
  for (int id = 1; id <= header.errorCount; ++id) {
    DbError marker;
    DbErrorGet(id, &marker);
    add(statistics, !(marker.flags & kMarkerStays), &Tally::errors);
  }
  statistics.all.connections = header.connectionCount;
}

// The first board outline without an owner decides, even if its box is empty; the header's box
// serves only when there is none. A box of 100 by 50 gives 5000, an empty or inverted one 0.
double boardArea() {
  const auto areaOf = [](const auto& box) {
    return box.xMin < box.xMax && box.yMin < box.yMax
               ? (double(box.xMax) - box.xMin) * (double(box.yMax) - box.yMin)
               : 0;
  };
  for (int id = 1; id <= boardHeader().obstacleCount; ++id)
    if (const DbObs& obstacle = *ObsGetPtr(id);
        obstacle.kind == kObsBoardOutline && obstacle.owner == 0)
      return areaOf(obstacle);
  return areaOf(boardHeader());
}

/// Not under the autorouter, whose result must not depend on who is watching.
void bringUpToDate() {
  static bool isFirstCount = true;
  // Tested before the exchange below, so a count during a sweep does not use up the first count,
  // and the repair still comes with a later one.
  if (isSweepRunning()) return;
  if (std::exchange(isFirstCount, false)) {
    changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
    if (AltGetDepth() == 0) DbRepair();
  }
  if (prefs.connectThruPours) GeoRefillAll();
}

}  // namespace

Statistics countBoard() {
  bringUpToDate();
  Statistics statistics;
  statistics.lengthsDone = countLengths(statistics);
  statistics.viasDone = statistics.lengthsDone && countVias(statistics);
  countRecords(statistics);
  statistics.area = boardArea();
  return statistics;
}
