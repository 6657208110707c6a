// Gives every net that needs a test point one, and takes them all away again.
#include <functional>

#include "editor/base/host.h"
#include "editor/checks/checks.h"
#include "editor/checks/clean_up/angles.h"
#include "editor/checks/test_points/test_points.h"
#include "editor/checks/trial.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/free_vias/free_vias.h"
#include "messages/checks.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::test_point_placing;

/// Keeps what `change` puts into the edit if all those connections are clean afterwards.
bool tryEdit(const std::function<std::vector<int>()>& change) {
  const IndexedBoard board;
  EditLevel trial;
  const std::vector<int> changed = change();
  for (const int id : changed) {
    const DbConn& connection = latestConn(id);
    if (!CheckConnSpanEx({board}, id, &connection, 0, lastCorner(connection), 1, 0)) return false;
    if (!CheckConnSpan({board}, id, &connection, 0, lastCorner(connection))) return false;
  }
  // Installed only when all have passed, so a refusal halfway leaves none of them installed; the
  // trial then ends without keep().
  for (const int id : changed) install(id, latestConn(id));
  trial.keep();
  return true;
}

bool tryConn(int id, const Route& changed) {
  return tryEdit([&] {
    AltPut(kKindConnection, id, 0, &changed);
    return std::vector{id};
  });
}

// ------------------------------------------------------------------------------------ placing

class Placer {
 public:
  /// In the first of three ways that works.
  void serve(int net) {
    // The connections are read once, and all of them are asked for one way before the next is
    // tried. A way ends at the first connection where it works.
    net_ = net;
    connections_ = latestConnectionsOfNet(net);
    const auto anyBy = [&](bool (Placer::*way)(int)) {
      return std::ranges::any_of(connections_, [&](int id) { return (this->*way)(id); });
    };
    if (boardHeader().testConvertVias && anyBy(&Placer::tpConvertVia)) return;
    if (!anyBy(&Placer::tpAddAtCorner)) anyBy(&Placer::tpAddOnSegment);
  }

 private:
  // A padstack of 0 means that there is none to place, so callers may pass it on untested.
  bool isFree(Point at, int padstack, bool ofVias) const {
    return padstack != 0 && !placed_.tooNear(at, padstack) &&
           !tpSpotBlocked(at, padstack, ofVias) && !tpOverComp(at.x, at.y, padstack);
  }
  int padstackFor(const Route& route, int segment, int layer) const {
    return tpNetHasRule(net_) ? tpPadstackPick(&route, segment) : tpPadstack(layer);
  }
  // Takes the route by value, so a refused via leaves the caller's copy as it was. Only an
  // accepted one enters `placed_`, from which later spots keep their distance.
  bool tryAt(int id, Route route, int corner, int padstack) {
    route.corner[corner].via = uint8_t(padstack);
    if (!tryConn(id, route)) return false;
    placed_.add(route.at(corner), padstack);
    return true;
  }
  std::vector<int> replaceVia(const DbCrn& via, int padstack) const;
  bool tpConvertVia(int id);
  bool tpAddAtCorner(int id);
  bool tpAddOnSegment(int id);

  TestPointMap placed_;
  int net_ = 0;
  std::vector<int> connections_;
};

/// In all the connections that share it; which those are.
std::vector<int> Placer::replaceVia(const DbCrn& via, int padstack) const {
  std::vector<int> changed;
  for (const int id : connections_) {
    Route route(latestConn(id));
    for (int i = 1; i < route.last(); ++i) {
      // Place and padstack must both agree. Connections that share a via each hold it in a corner
      // of their own, and one left unchanged would keep the old padstack there.
      if (route.corner[i].via != via.via || route.at(i) != placeOf(via)) continue;
      route.corner[i].via = uint8_t(padstack);
      AltPut(kKindConnection, id, 0, &route);
      changed.push_back(id);
    }
  }
  return changed;
}

bool Placer::tpConvertVia(int id) {
  const Route route(latestConn(id));
  for (int i = 1; i < route.last(); ++i) {
    const int padstack = route.corner[i].via ? tpCornerPadstack(&route, i) : 0;
    if (!isFree(route.at(i), padstack, false)) continue;
    if (!tryEdit([&] { return replaceVia(route.corner[i], padstack); })) continue;
    placed_.add(route.at(i), padstack);
    return true;
  }
  return false;
}

bool Placer::tpAddAtCorner(int id) {
  const Route route(latestConn(id));
  for (int i = 1; i < route.last(); ++i) {
    const DbCrn &before = route.corner[i - 1], &corner = route.corner[i];
    // The layer of the piece that leads in, or of the one that leads out if the first is on layer
    // 0. When both are 0, the corner is passed over.
    const int layer = before.layer ? before.layer : corner.layer;
    if (corner.via || isArc(corner) || layer == 0) continue;
    const int padstack = padstackFor(route, i - 1, layer);
    if (isFree(route.at(i), padstack, true) && tryAt(id, route, i, padstack)) return true;
  }
  return false;
}

bool Placer::tpAddOnSegment(int id) {
  const Route route(latestConn(id));
  for (int i = 0; i < route.last(); ++i) {
    const int layer = route.corner[i].layer;
    const int padstack = layer && !isArcPiece(route, i) ? padstackFor(route, i, layer) : 0;
    const int length = distance(route.at(i), route.at(i + 1)), step = usableGrid();
    // Walks the piece in grid steps without its ends: with a length of 100 and a grid of 30 it
    // tries 30, 60 and 90. 64 bits keep the last step from overflowing when the length is near the
    // limit of int.
    for (int64_t walked = step; padstack && walked < length && !host::interrupted();
         walked += step) {
      const Point at = pointAlong(route.at(i), route.at(i + 1), int(walked));
      if (!isFree(at, padstack, true)) continue;
      // Each spot gets a fresh copy, so a refused one leaves no corner behind; the new corner is i
      // + 1. If the route cannot be split, the whole connection is given up.
      Route longer = route;
      if (!longer.split(i, at)) return false;
      if (tryAt(id, longer, i + 1, padstack)) return true;
    }
  }
  return false;
}

bool needsTestPoint(int net) { return NetGetPtr(net)->flags & kNetTestPoint; }

bool tpCanAdd() {
  const dbView& header = boardHeader();
  // Pins that go through the board can serve as test points, so they count like a padstack here.
  // When both conditions fail, the lack of a padstack is what is told.
  bool hasPadstack = header.testPinsThrough, isNeeded = false;
  for (int padstack = 1; padstack <= header.viaPadstackCount; ++padstack)
    hasPadstack |= isTestPadstack(padstack);
  for (int net = 1; net <= header.netCount; ++net) isNeeded |= needsTestPoint(net);
  if (!hasPadstack || !isNeeded) host::tell(LangStr(hasPadstack ? kNoNetNeedsOne : kNoPadstack));
  return hasPadstack && isNeeded;
}

/// False after Escape; what was placed until then stays.
bool placeAsVias() {
  const IndexedBoard board;
  Placer placer;
  int net = 1;
  for (; net <= boardHeader().netCount && !host::interrupted(); ++net)
    if (needsTestPoint(net) && !tpNetCheck(net)) placer.serve(net);
  // An Escape after the last net has been served does not count, since the loop tests its bound
  // first.
  return net > boardHeader().netCount;
}

/// Around the test points that have stayed vias of their connections.
void tpUnlockNet(int net) {
  for (const int id : latestConnectionsOfNet(net)) {
    Route route(latestConn(id));
    bool wasLocked = false;
    for (int i = 1; i < route.last(); ++i) {
      if (!isTestPadstack(route.corner[i].via)) continue;
      for (DbCrn& corner : std::span(route.corner + i - 1, 3)) {
        wasLocked |= corner.flags & kCornerLocked;
        corner.flags &= ~kCornerLocked;
      }
    }
    if (wasLocked) AltPut(kKindConnection, id, 0, &route);
  }
}

// ----------------------------------------------------------------------------------- removing

/// The track changes its layer there, or ends there to reach a plane or a pour.
bool needsVia(const Route& route, int corner) {
  const int in = route.corner[corner - 1].layer, out = route.corner[corner].layer;
  // From layer 1 to layer 2 a via is needed, from 1 to 1 it is not. With layer 0 on either side,
  // the padstack and the zones of the net decide.
  if (in != 0 && out != 0) return in != out;
  return tpMultiLayer(route.corner[corner].via) && hasZone(route.net);
}

bool servesCorner(int via, const Route& route, int corner) {
  const auto isOn = [&](int layer) { return layer == 0 || ThruIsDefined(via, layer); };
  return !isTestPadstack(via) && isOn(route.corner[corner - 1].layer) &&
         isOn(route.corner[corner].layer);
}

void removeTestVias(int id) {
  Route route(latestConn(id));
  for (int i = 1; i < route.last(); ++i)
    if (isTestPadstack(route.corner[i].via) && !needsVia(route, i)) route.corner[i].via = 0;
  if (route.runsAs(latestConn(id))) return;
  // Less copper breaks no rule, whatever else is wrong with the connection.
  install(id, route);
  // The test vias are gone already, so a reduced route that is refused does not bring them back.
  if (connReduce(&route)) tryConn(id, route);
}

void replaceTestVias(int id) {
  Route route(latestConn(id));
  bool replaced = false;
  for (int i = 1; i < route.last(); ++i) {
    const int testVia = route.corner[i].via;
    if (!isTestPadstack(testVia) || !needsVia(route, i)) continue;
    // Takes the first padstack, in rising order, with which the connection passes. After each
    // refusal the test via is put back, so that it stays when none fits.
    for (int via = 1; via <= boardHeader().viaPadstackCount; ++via) {
      if (!servesCorner(via, route, i)) continue;
      route.corner[i].via = uint8_t(via);
      if (tryConn(id, route)) break;
      route.corner[i].via = uint8_t(testVia);
    }
    replaced |= route.corner[i].via != testVia;
  }
  if (replaced && connReduce(&route)) tryConn(id, route);
}

}  // namespace

bool tpAutoAdd() {
  if (!tpCanAdd()) return false;
  const BusyCursor busy;
  host::prompt(kPlacing);
  // An Escape pressed earlier would otherwise end the placing at once.
  UClearKeyStates();
  EditLevel step;
  // After Escape the new test points stay vias of their connections: neither the conversion to
  // free ones nor the unlocking is done.
  if (!placeAsVias()) return step.keep(), false;
  FrViaConvertAllConnToFree(kTestPoint, 0);
  for (int net = 1; net <= boardHeader().netCount; ++net) tpUnlockNet(net);
  step.keep();
  MzFrViaUpdate();
  return true;
}

void tpClearAll() {
  const BusyCursor busy;
  MzQTreeClose();  // it would hold the free vias
  EditLevel step;
  // The test points must be vias of connections again before the passes, which look only at
  // corners.
  FrViaConvertAllFreeToConn(kTestPoint, 0, 0);
  {
    const IndexedBoard board;
    // Removing runs over the whole board first, so that no replacement is refused because of a
    // test via that goes anyway.
    for (const auto pass : {removeTestVias, replaceTestVias}) {
      for (int id = 1; id <= boardHeader().connectionCount; ++id)
        if (!isDeletedInEdit(kKindConnection, id)) pass(id);
    }
  }
  step.keep();
}
