// The checks that go over all that their scope has, and mark all they find.
#include <bit>
#include <string>

#include "editor/base/host.h"
#include "editor/clearances/clearances.h"
#include "editor/clearances/drawing_spacing.h"
#include "editor/clearances/net_rules.h"
#include "editor/pour/pour.h"
#include "messages/checks.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/holes.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::board_checks;

/// Not for each object: showing it takes longer than checking one.
void countDown(const Check& check, int message, int done, int total) {
  constexpr int kBetweenShowings = 1024;
  if (check.scope.isWholeBoard() && done % kBetweenShowings == 0)
    host::status(messageText(message, total - done).c_str());
}

template <class Visit>
void forEachConnection(const Check& check, Visit visit) {
  for (const int id : check.scope.connections()) visit(id, latestConn(id));
}

std::vector<int> layersWith(int flag) {
  std::vector<int> layers;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (LevGetPtr(layer)->flags & flag) layers.push_back(layer);
  return layers;
}

DbThruLev shapeOn(int padstack, int layer) {
  DbThruLev shape;
  ThruGetLev(padstack, layer, &shape);
  return shape;
}

// ------------------------------------------------------------------------- clearance in planes

/// What a padstack's shape in a plane leaves around its hole, at the narrowest side.
int roomAround(const DbThruLev& hole, const DbThruLev& shape) {
  if (shape.shape == kShapeNone) return 0;
  const Extents drilled = Figure::pad({}, hole, -hole.angle).extents();
  const Extents free = Figure::pad({}, shape, -hole.angle).extents();
  return std::min({drilled.xMin - free.xMin, drilled.yMin - free.yMin, free.xMax - drilled.xMax,
                   free.yMax - drilled.yMax});
}

/// The planes that come too close to a padstack's hole: violations that lack only place and object.
/// What the film takes out of a plane there is the padstack's shape, and the room that a pad needs
/// around the hole.
std::vector<Violation> tightPlanesOf(int padstack) {
  std::vector<Violation> found;
  const std::optional<DbThruLev> hole = holeOf(*ThruGetPtr(padstack));
  if (!hole) return found;
  for (const int plane : layersWith(kLayerPlane)) {
    const DbLev& rules = *LevGetPtr(plane);
    const int ring = std::max(roomAround(*hole, shapeOn(padstack, plane)), rules.padToPad);
    if (ring < rules.trackToPad)
      found.push_back({kErrPlaneClearance, {}, plane, {}, {}, ring, rules.trackToPad});
  }
  return found;
}

// ---------------------------------------------------------------------------- changes of layer

/// A board without a drill layer has no holes to ask for.
bool hasHoles() {
  return std::ranges::any_of(MzLevTable,
                             [](const MzLevEntry& l) { return l.levFlags & kLayerDrill; });
}

bool viaReaches(int via, int layer) {
  return GeoViaTouchesLevs(via, layer, layer) || (!hasHoles() && hasShapeOn(via, layer));
}

bool viaMeetsPad(int via, const PlacedPad& pad, int layer) {
  return viaReaches(via, layer) && std::ranges::any_of(routingLayers, [&](int shared) {
           return hasShapeOn(via, shared) && hasShapeOn(pad.padstack, shared);
         });
}

void checkEndLayer(const Check& check, int id, const DbConn& connection, int component, int pin,
                   int layer, int via) {
  if (component == 0 || layer == 0) return;
  const PlacedPad pad(latestComp(component), pin);
  if (!pad || pad.shape(layer).left != 0 || viaMeetsPad(via, pad, layer)) return;
  CheckAddError(check, {kErrLayerChange, pad.at, layer, Party::pad(latestComp(component), pin),
                        Party::connection(id, connection.cornerCount - 1)});
}

/// Rebuilding a net from its copper puts an unrouted piece without length where a via is missing.
/// Nobody can see that, so it counts as the change of layer that it is.
void checkLayersOf(const Check& check, int id, const DbConn& connection) {
  const int last = connection.cornerCount - 1;
  const DbCrn* const corner = connection.corner;
  int before = -1;  // the layer so far; -1: still at the first pad
  int via = 0;      // at the place at hand
  for (int i = 0; i < last; i = nextCorner(connection, i)) {
    const int layer = corner[i].layer;
    if (corner[i].via) via = corner[i].via;
    if (layer == 0 && placeOf(corner[i]) == placeOf(corner[i + 1])) continue;
    if (before < 0) {
      checkEndLayer(check, id, connection, connection.fromComp, connection.fromPin, layer, via);
    } else if (before && layer && before != layer &&
               !(viaReaches(via, before) && viaReaches(via, layer))) {
      CheckAddError(check, {kErrLayerChange, placeOf(corner[i]), 0, Party::connection(id, i)});
    }
    before = layer;
    via = 0;
  }
  if (before <= 0) return;
  if (corner[last].via) via = corner[last].via;
  checkEndLayer(check, id, connection, connection.toComp, connection.toPin, before, via);
}

/// One with copper on several layers needs a hole.
void checkFreeViaHoles(const Check& check) {
  const std::vector<int> drillLayers = layersWith(kLayerDrill), copper = layersWith(kLayerRouting);
  if (drillLayers.empty()) return;
  for (int id = boardHeader().componentCount; id >= 1; --id) {
    const DbComp& component = latestComp(id);
    if (!(component.freeVia & kFreeViaOrTestPoint)) continue;
    const PlacedPad via(component, 1);
    const auto isOn = [&](int layer) { return via.shape(layer).shape != kShapeNone; };
    if (!isOn(drillLayers.front()) && std::ranges::count_if(copper, isOn) >= 2)
      CheckAddError(check, {kErrLayerChange, via.at, 0, Party::pad(component, 1)});
  }
}

/// Whether the hole takes all that the padstack has of copper.
bool isDrilledAway(int padstack) {
  const std::optional<DbThruLev> hole = holeOf(*ThruGetPtr(padstack));
  return hole && std::ranges::none_of(routingLayers, [&](int layer) {
           const DbThruLev& pad = ThruGetPtr(padstack)->level[layer];
           return pad.shape != kShapeNone && (pad.left > hole->left || pad.right > hole->right ||
                                              pad.bottom > hole->bottom || pad.top > hole->top);
         });
}

/// Without a plated hole a pin joins no layers, so its tracks must all be on one.
void checkJoinsOfPins(const Check& check) {
  for (const UrObjEntry& entry : check.scope.pads()) {
    if (entry.net <= 0) continue;
    const DbComp& component = latestComp(entry.id);
    const PlacedPad pad(component, entry.sub);
    const uint32_t tracks = GeoLayersOfPin(entry.id, entry.sub).value_or(~0u);
    const Party party = Party::pad(component, entry.sub);
    if (tracks != ~0u && !std::has_single_bit(tracks))
      CheckAddError(check, {kErrLayerChange, pad.at, 0, party});
    if (pad && isDrilledAway(pad.padstack))
      CheckAddError(check, {kErrCopperUnconnected, pad.at, 0, party});
  }
}

}  // namespace

void checkPlaneClearance(const Check& check) {
  if (layersWith(kLayerPlane).empty()) return;
  std::vector<std::vector<Violation>> tight(1);  // by padstack
  for (int id = 1; id <= boardHeader().padstackCount; ++id) tight.push_back(tightPlanesOf(id));
  const auto report = [&](int padstack, Point at, int net, Party party) {
    for (Violation found : tight[padstack]) {
      if (GeoPadPlaneMask(at.x, at.y, padstack, net, GeoLevBit(found.layer))) continue;
      found.at = at;
      found.first = party;
      CheckAddError(check, found);
    }
  };
  for (const UrObjEntry& entry : check.scope.pads()) {
    const DbComp& component = latestComp(entry.id);
    const PlacedPad pad(component, entry.sub);
    report(pad.padstack, pad.at, entry.net, Party::pad(component, entry.sub));
  }
  forEachConnection(check, [&](int id, const DbConn& connection) {
    for (int i = 0; i < connection.cornerCount; ++i)
      report(connection.corner[i].via, placeOf(connection.corner[i]), connection.net,
             Party::connection(id, i));
  });
  for (const UrObjEntry& entry : check.scope.drawings()) {
    if (entry.kind != kObstacleEntry || !isLooseCopper(*ObsGetPtr(entry.id))) continue;
    for (const DbCrn& corner : RouteCorners(*ObsGetPtr(entry.id)))
      report(corner.via, placeOf(corner), entry.net, Party::obstacle(entry.id));
  }
}

void CheckAllObjects(const Check& check) {
  const std::vector<int> connections = check.scope.connections();
  for (int i = 0; i < std::ssize(connections); ++i) {
    countDown(check, kCheckingConnections, i, int(connections.size()));
    const DbConn& connection = latestConn(connections[i]);
    CheckConnSpan(check, connections[i], &connection, 0, connection.cornerCount - 1);
  }
  checkNetRulesOfAll(check);
  for (const UrObjEntry& pad : check.scope.pads()) {
    if (pad.sub == 1)
      countDown(check, kCheckingComponents, pad.id - 1, boardHeader().componentCount);
    CheckPad(check, pad.id, pad.sub, std::max<int>(pad.net, 0), &latestComp(pad.id), 1);
  }
  countDown(check, kCheckingObstacles, 0, boardHeader().obstacleCount);
  checkDrawingSpacing(check);
  checkPlaneClearance(check);
}

void CheckPadExits(const Check& check) {
  forEachConnection(check, [&](int id, const DbConn& connection) {
    checkConnExits(check, id, &connection, 0, connection.cornerCount - 1, true);
  });
}

void CheckViaLocations(const Check& check) {
  for (const UrObjEntry& pad : check.scope.pads())
    CheckPad(check, pad.id, pad.sub, -std::max<int>(pad.net, 0), &latestComp(pad.id), 1);
}

void CheckLayerChanges(const Check& check) {
  GeoPadSpanInit();
  forEachConnection(
      check, [&](int id, const DbConn& connection) { checkLayersOf(check, id, connection); });
  checkFreeViaHoles(check);
  checkJoinsOfPins(check);
}

void CheckAllNetRules(const Check& check) { checkNetRulesOfAll(check); }

void CheckOffGridVias(const Check& check) {
  const int grid = boardHeader().viaGrid;
  if (grid <= 0) return;
  forEachConnection(check, [&](int id, const DbConn& connection) {
    for (int i = 0; i < connection.cornerCount; ++i) {
      const Point at = placeOf(connection.corner[i]);
      if (connection.corner[i].via && (at.x % grid || at.y % grid) && check.scope.holds(at))
        CheckAddError(check, {kErrViaOffGrid, at, 0, Party::connection(id, i)});
    }
  });
}
