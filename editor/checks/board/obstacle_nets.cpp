/*
 * Finds where copper obstacles touch connections, and marks shorts and obstacles that miss their
 * own net. A grid of all connections, built once per run, yields the candidates near an obstacle.
 * Each candidate is then compared layer by layer, its pads, vias and tracks against the edges and
 * the inside of the obstacle. The grid is not updated during a run, so the connections must stay
 * as they are until it ends.
 */
#include "editor/checks/board/obstacle_nets.h"

#include "editor/base/box_grid.h"
#include "editor/clearances/markers.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// A pad, via or track of a connection on one layer.
struct Copper {
  Figure figure;
  Point anchor;
  // Computed from figure, which therefore has to be declared before it.
  Extents box = figure.extents();
};

std::vector<Copper> copperOn(const DbConn& connection, int layer) {
  std::vector<Copper> copper;
  const auto addPad = [&](int component, int pin) {
    // Component 0 means that this end of the connection is on no pin.
    if (component == 0) return;
    const PlacedPad pad(latestComp(component), pin);
    if (const std::optional<Figure> figure = pad.figure(layer)) copper.push_back({*figure, pad.at});
  };
  addPad(connection.fromComp, connection.fromPin);
  addPad(connection.toComp, connection.toPin);
  for (int i = 0; i < connection.cornerCount; i = nextCorner(connection, i)) {
    const DbCrn& corner = connection.corner[i];
    const ViaShape via = corner.via ? viaShape(corner.via, layer) : ViaShape{};
    if (via) copper.push_back({via.figure(placeOf(corner)), placeOf(corner)});
    // The last corner may have a via but starts no track, so this test comes after the via was
    // added.
    if (corner.layer != layer || i + 1 >= connection.cornerCount) continue;
    copper.push_back({trackFigure(connection, i), placeOf(corner)});
    for (const Figure& line : teardropsOf(connection, i)) copper.push_back({line, placeOf(corner)});
  }
  return copper;
}

struct Touch {
  Point at;
  int layer;
};

/// To touch another net is a short, but no joint with one's own.
bool edgeTouchesConn(const ObstacleShape::Edge& edge, const std::vector<Copper>& copper,
                     bool isOwnNet) {
  return std::ranges::any_of(copper, [&](const Copper& piece) {
    // The boxes rule out most pairs cheaply before the exact geometry is worked out.
    if (!areWithin(edge.box, piece.box)) return false;
    return isOwnNet ? overlap(edge.figure, piece.figure)
                    : isTooClose(signedGap(edge.figure, piece.figure), 0);
  });
}

// Returns the first touch only, from the lowest layer up, and edges before the inside.
std::optional<Touch> obsTouchesConn(const ObstacleShape& shape, int net, const DbConn& connection) {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!shape.isOn(layer)) continue;
    const std::vector<Copper> copper = copperOn(connection, layer);
    for (const ObstacleShape::Edge& edge : shape.edgesOn(layer))
      if (edgeTouchesConn(edge, copper, connection.net == net)) return Touch{edge.middle, layer};
    // A piece that lies wholly inside the shape meets none of its edges; its anchor gives it away.
    for (const Copper& piece : copper)
      if (shape.excludes(piece.anchor)) return Touch{piece.anchor, layer};
  }
  return std::nullopt;
}

/// How far any pad or via reaches from its centre, on any layer and at any angle.
int reachOf(int padstack) {
  int reach = 0;
  for (int layer = 1; padstack && layer <= boardHeader().layerCount; ++layer)
    reach = std::max(reach, ThruGetRadius(padstack, layer, 0, nullptr));
  // Half as much again covers the corners of a square pad: with a radius of 20 they lie about 28
  // away, and the result is 30.
  return reach + reach / 2;
}

BoxGrid connectionGrid() {
  const dbView& header = boardHeader();
  // Entry 0 is 0, so a corner without a via adds nothing to the margin below.
  std::vector<int> reach;  // by padstack
  for (int padstack = 0; padstack <= header.padstackCount; ++padstack)
    reach.push_back(reachOf(padstack));
  BoxGrid grid({header.xMin, header.yMin, header.xMax, header.yMax}, header.connectionCount);
  for (int id = 1; id <= header.connectionCount; ++id) {
    const DbConn& connection = latestConn(id);
    Extents box;
    box.addCorners(connection.corner, connection.cornerCount);
    extend(box, copperBox(connection));
    // The box is widened by the largest half track width, via or pad of the connection. Without
    // that, an obstacle that touches only the rim of a pad would not find it in the grid.
    int margin = 0;
    for (const DbCrn& corner : cornersOf(connection))
      margin = std::max({margin, corner.width / 2, reach[corner.via]});
    for (const auto& [component, pin] : {std::pair(connection.fromComp, connection.fromPin),
                                         std::pair(connection.toComp, connection.toPin)})
      if (component)
        margin = std::max(margin, reach[PlacedPad(latestComp(component), pin).padstack]);
    // Without corners there is no box to file.
    if (connection.cornerCount > 0) grid.add(grown(box, margin), id);
  }
  return grid;
}

void ObsCheckNet(int id, const BoxGrid& connections) {
  // Owners above 0 were passed over by the caller, so this is a component or 0.
  const int component = -ObsGetPtr(id)->owner;
  const ObstacleShape& shape = obstacleShape(id, component);
  // A shape tied to a pin takes the net of the connection found there, and its own net only when
  // there is none.
  const int atPin = shape.tiedPin && component ? ConnFind(component, shape.tiedPin, 0) : 0;
  const int net = atPin ? latestConn(atPin).net : shape.net;
  std::vector<int> near;
  connections.visit(shape.box, [&](int connection, const Extents&) { near.push_back(connection); });
  // The grid answers in the order of its squares. Sorted by id, the markers do not depend on that,
  // nor does lastNet, which goes by the order of visits.
  std::ranges::sort(near);

  bool isReached = false;
  int lastNet = 0;  // copper without a net may touch one net
  for (const int connection : near) {
    const int otherNet = latestConn(connection).net;
    // One touch is enough for the shape's own net, so its other connections need no geometry.
    if (otherNet == net && isReached) continue;
    const std::optional<Touch> touch = obsTouchesConn(shape, net, latestConn(connection));
    if (!touch) continue;
    isReached |= otherNet == net;
    // With a net, each touching connection of another net is marked. Without one, touching
    // connections of nets 5, 5 and 7 in turn give one marker, at net 7.
    if (otherNet != net && (net > 0 || (lastNet != 0 && otherNet != lastNet))) {
      addMarker({kErrCopperShort, touch->at, touch->layer, Party::obstacle(id),
                 Party::connection(connection)});
    }
    lastNet = otherNet;
  }
  if (net > 0 && !isReached)
    addMarker({kErrCopperUnconnected, shape.start, shape.layer, Party::obstacle(id)});
}

}  // namespace

void checkObstacleNets(std::span<const int> obstacles) {
  // Made for the first obstacle that gets past the tests, so a run without such obstacles does not
  // pay for the grid.
  std::optional<BoxGrid> connections;
  for (const int id : obstacles) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (obstacle.kind != kObsTrack && obstacle.kind != kObsCopperArea) continue;
    if (obstacle.net == kNoNet || obstacle.owner > 0 || obstacle.cornerCount < 2) continue;
    if (!connections) connections = connectionGrid();
    ObsCheckNet(id, *connections);
  }
}
