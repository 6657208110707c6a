#include "editor/dialogs/fanout/dispersion.h"

#include <algorithm>

#include "editor/base/host.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/names.h"
#include "editor/pour/pour.h"
#include "editor/router/fanout.h"
#include "editor/router/room.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

/// How a connection begins.
struct Start {
  enum { kAtVia, kOpen, kRouted } how;
  int corner;  ///< the via, or where the copper ends
};

Start startOf(const DbConn& connection) {
  for (int i = 0; i < connection.cornerCount; ++i) {
    if (connection.corner[i].via != 0) return {Start::kAtVia, i};
    if (i < lastCorner(connection) && connection.corner[i].layer == 0) return {Start::kOpen, i};
  }
  return {Start::kRouted, lastCorner(connection)};
}

/// How many corners a track has that begins at the pin and ends in the open, without a via.
int cornersOfStub(const DbConn& connection) {
  const Start start = startOf(connection);
  return start.how == Start::kOpen && start.corner > 0 ? start.corner + 1 : 0;
}

/// Whether another way from the pin would cost a locked piece of such a track.
bool hasLockedStub(const DbConn& connection) {
  return std::ranges::any_of(cornersOf(connection).first(cornersOfStub(connection)),
                             [](const DbCrn& corner) { return corner.flags & kCornerLocked; });
}

/// A copy that begins at the pin; whether it was turned for that.
bool copyFrom(Pin pin, int id, DbConn& copy) {
  ConnGet(id, &copy);
  const bool turns = fromPin(copy) != pin;
  if (turns) ConnReverse(&copy);
  return turns;
}

std::vector<int> connectionsAt(Pin pin, int net) {
  std::vector<int> ids;
  for (int id = 0; (id = ConnFind(pin.component, pin.pad, id)) != 0;)
    if (ConnGetPtr(id)->net == net) ids.push_back(id);
  return ids;
}

/// Of a connection that begins at a pin and reaches a via.
std::vector<DbCrn> wayToVia(const DbConn& connection) {
  return {connection.corner, connection.corner + startOf(connection).corner + 1};
}

/// How far the connections at a pin are fanned out.
struct PinState {
  std::vector<DbCrn> pattern;  ///< a way to a via that one of them has
  int example = 0;             ///< the first that needs one; 0 none
  bool isStuck = true;         ///< all begin with a locked track that ends in the open
};

PinState isDispersed(Pin pin, const std::vector<int>& connections) {
  PinState state;
  const ScratchConn connection;
  for (const int id : connections) {
    copyFrom(pin, id, *connection);
    if (hasLockedStub(*connection)) continue;
    state.isStuck = false;
    const Start start = startOf(*connection);
    if (start.how == Start::kAtVia) state.pattern = wayToVia(*connection);
    if (start.how == Start::kOpen && state.example == 0) state.example = id;
  }
  if (!state.pattern.empty()) OutStr("isDispersed: pattern");
  if (state.pattern.empty() && state.example != 0) OutStr("isDispersed: example");
  return state;
}

/// Whether the pad overlaps a via of the net, free or of a track, or a pin that goes through. Where
/// the net has a plane, one that reaches it.
bool holdsVia(Pin pin, int net) {
  const bool hasPlane = GeoNetOnPlane(net);
  MzGatherList near;
  std::vector<CopperPiece> pieces;
  for (const int layer : routingLayers) {
    const std::optional<Figure> pad = Figure::pad(pin.component, pin.pad, layer);
    if (!pad) continue;
    const Extents box = pad->extents();
    const auto joins = [&](const std::optional<Figure>& via) { return via && overlap(*via, *pad); };
    const auto isViaInIt = [&](const UrObjEntry& other) {
      if (other.net != net) return false;
      if (other.kind == kPadEntry)
        return !ThruIsSMT(other.id, other.sub) && joins(Figure::pad(other.id, other.sub, layer)) &&
               (!hasPlane || GeoPinReachesPlane(other.id, other.sub, net));
      if (other.kind != kConnectionEntry) return false;
      const DbConn& connection = *ConnGetPtr(other.id);
      copperPieces(connection, 0, lastCorner(connection), pieces, &box);
      return std::ranges::any_of(pieces, [&](const CopperPiece& piece) {
        const DbCrn& via = connection.corner[piece.corner];
        return piece.isVia() && joins(pieceFigure(connection, piece, layer)) &&
               (!hasPlane || GeoPadPlaneMask(via.x, via.y, via.via, net, ~0u) != 0);
      });
    };
    MzQTreeGatherRect({box.xMin, box.yMin}, {box.xMax, box.yMax}, layer, near);
    if (std::ranges::any_of(near, isViaInIt)) return true;
  }
  return false;
}

bool isFanoutMarker(const DbError& marker) {
  return marker.type == kErrPlaneNotReached && marker.kind1 == kKindComponent;
}

/// So that the router leaves a fan-out as it is. Whether its via is to become a free one.
bool latchStart(DbConn& connection, bool freesVias) {
  DbCrn* const corner = connection.corner;
  for (int i = 0; i < connection.cornerCount; ++i) {
    if (i < 2 || corner[i].layer != 0) corner[i].flags |= kCornerLatched;
    if (corner[i].layer == 0) break;
  }
  const Start start = startOf(connection);
  DbCrn& via = corner[start.corner];
  if (start.how != Start::kAtVia || via.layer != 0) return false;
  const bool isInPad = start.corner == 1 && ::placeOf(corner[0]) == ::placeOf(via);
  if (isInPad) via.flags |= kCornerLocked;
  if (isInPad || freesVias) via.flags |= kCornerFreeVia;
  return isInPad || freesVias;
}

}  // namespace

bool reachesPlane(Pin pin, int net) {
  return GeoPinReachesPlane(pin.component, pin.pad, net) || holdsVia(pin, net);
}

Dispersion::Dispersion() {
  for (int id = 1; id <= recordCount(kKindError); ++id) {
    DbError marker;
    DbErrorGet(id, &marker);
    if (isFanoutMarker(marker)) marked_.insert({marker.object1, marker.detail1});
  }
}

bool Dispersion::lockConns(DbConn& connection) const {
  const FanoutSettings::OfNets& rules =
      isPlaneNet(connection.net) ? settings_.plane : settings_.signal;
  bool freesVia = false;
  int stubs[2];  // not locked with it: they still wait for their own fan-out
  for (int& stub : stubs) {
    freesVia |= latchStart(connection, rules.freeVias);
    stub = cornersOfStub(connection);
    ConnReverse(&connection);
  }
  for (int i = stubs[0]; rules.lock && i < connection.cornerCount - stubs[1]; ++i)
    connection.corner[i].flags |= kCornerLocked;
  return freesVia;
}

/// Gives the way to those of the connections that are open at the pin. False when it has no room.
bool Dispersion::copyDispersion(const Way& way, Pin pin, const std::vector<int>& connections) {
  OutStr("copyDispersion pattern");
  EditLevel step;
  const ScratchConn connection;
  std::vector<int> toFree;
  for (const int id : connections) {
    const bool isTurned = copyFrom(pin, id, *connection);
    const Start start = startOf(*connection);
    if (start.how != Start::kOpen || hasLockedStub(*connection)) continue;
    const int openWidth = connection->corner[start.corner].width;
    if (!replaceCorners(*connection, 0, start.corner + 1, way)) continue;
    connection->corner[way.size() - 1].layer = 0;
    connection->corner[way.size() - 1].width = openWidth;
    if (isTurned) ConnReverse(connection.get());
    connReduce(connection.get());
    if (lockConns(*connection)) toFree.push_back(id);
    ConnCalcMinMax(connection.get());
    step.put(kKindConnection, id, connection.get());
  }
  if (AltGetMax() == 0) return true;
  if (!CheckAltQuiet(IndexedBoard(), 1)) return false;
  OutStr("DFM-CheckAlt: PASSED");
  MzQTreeReloadAlt();
  host::showEdit();
  step.keep();
  withFreeVias_.insert(toFree.begin(), toFree.end());
  return true;
}

bool Dispersion::dispersePass(Pin pin, int net, bool isSingle, bool skipsFirst) {
  std::vector<int> connections = connectionsAt(pin, net);
  if (skipsFirst && !connections.empty()) connections.erase(connections.begin());
  const auto [existing, open, isStuck] = isDispersed(pin, connections);
  if (open == 0) return !isStuck || !(isPlaneNet(net) || GeoNetOnPlane(net));
  if (!isSingle && !existing.empty()) return copyDispersion(existing, pin, connections);

  const ScratchConn connection;
  copyFrom(pin, open, *connection);
  eraseCorners(*connection, 1, connection->cornerCount - 2);
  connection->corner[0].layer = 0;
  if (!FanoutFindPath(open, connection.get())) return false;
  return copyDispersion(wayToVia(*connection), pin, isSingle ? std::vector{open} : connections);
}

/// Where connections must not share copper, a pin gets a via for each of its two.
bool Dispersion::DispersePin(Pin pin, int net) {
  if (DebugMode) {
    OutFormat("DispersePin: attempting to disperse %s.%s", componentName(pin.component).c_str(),
              compPadPinName(pin.component, pin.pad).c_str());
  }
  const DbNet& rules = *NetGetPtr(net);
  const bool isSingle = (rules.flags & kNetShare) || rules.reconnection == kReconnectEcl;
  if (isSingle) dispersePass(pin, net, true, true);
  return dispersePass(pin, net, isSingle, false) || reachesPlane(pin, net);
}

void Dispersion::DisperseError(Pin pin, bool hasFailed) {
  const std::pair key{CompGetPtr(pin.component)->uid, pin.pad};
  if (marked_.contains(key) == hasFailed) return;
  OutStr(hasFailed ? "DisperseError: adding" : "DisperseError: deleting");
  EditLevel step;
  DbError marker{};
  if (hasFailed) {
    if (recordCount(kKindError) >= kMaxErrors) return;
    const Point at = placeOf(pin);
    marker.x = at.x, marker.y = at.y;
    marker.object1 = key.first;
    marker.detail1 = int16_t(pin.pad);
    marker.kind1 = kKindComponent;
    marker.type = kErrPlaneNotReached;
    step.put(kKindError, newRecordId(kKindError), &marker, kAltCreated);
    marked_.insert(key);
  } else {
    for (int id = 1; id <= recordCount(kKindError); ++id) {
      DbErrorGet(id, &marker);
      if (isFanoutMarker(marker) && marker.object1 == key.first && marker.detail1 == pin.pad)
        step.put(kKindError, id, &marker, kAltDeleted);
    }
    marked_.erase(key);
  }
  step.keep();
}

bool Dispersion::DispersionRank(int component) {
  const std::vector<Candidate> candidates = candidatesOf(component);
  for (const Candidate& candidate : candidates) {
    if (host::interrupted()) return false;
    const Pin pin{component, candidate.pad};
    const bool hasFailed = !DispersePin(pin, candidate.net);
    DisperseError(pin, hasFailed);
    hasPlaneErrors_ |= hasFailed && candidate.isPlane;
  }
  OutFormat("DispersionRank: %d SMT pads for comp %s", int(candidates.size()),
            componentName(component).c_str());
  return true;
}

/// All at once and at the end: free vias split connections, which the tree knows by their ids.
void Dispersion::freeVias() {
  EditLevel step;
  for (const int id : withFreeVias_)
    if (EditedConnections::stateOf(id) == EditedConnections::kLive)
      FrViaConvertCompleteConnToFree(id, kFreeVia, kCornerFreeVia);
  step.keep();
}

bool Dispersion::run(const std::vector<int>& components) {
  OutStr("fanoutRank: starting");
  GeoFollowBoard();  // the board may just have been renumbered
  host::Progress progress(int(components.size()));
  int done = 0;
  const bool isComplete = std::ranges::all_of(components, [&](int component) {
    progress.reach(done++);
    return DispersionRank(component);
  });
  freeVias();
  OutStr("fanoutRank: complete");
  return isComplete;
}

}  // namespace dialogs
