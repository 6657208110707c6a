#include "editor/routing/manual/paths.h"

#include "editor/edits/connection_corners.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/scratch.h"

namespace {

/// The held connection with the held segment, or arc, unrouted.
void begin(Path& path, int layer) {
  DbConn& route = path.connection;
  ConnCpy(&route, &heldConn());
  int i = MzGoal.crn1Index;
  if (isArc(route.corner[i])) eraseCorners(route, i--);
  if (isArc(route.corner[i + 1])) eraseCorners(route, i + 1);
  route.corner[i].layer = 0;
  route.corner[i].width = MzGoal.routeWidth;
  path.first = path.last = i;
  path.layer = layer;
  path.dragsVia = path.isOneLeg = path.hasSecondLeg = false;
}

bool pathTurnFree(int i, const DbConn& route, int layer) {
  return route.corner[i].via || (i > 0 && route.corner[i - 1].layer != layer);
}

PathStart startOf(const DbConn& route, int i, int layer) {
  const DbCrn* const corner = route.corner + i;
  PathStart start{placeOf(*corner), placeOf(corner[i > 0 ? -1 : 0])};
  start.isFree = i == 0 || pathTurnFree(i, route, layer);
  if (i == 0 && route.fromComp != 0) {
    const PlacedPad pad(*CompGetPtr(route.fromComp), route.fromPin);
    const int shape = pad ? pad.shape(layer).shape : uint8_t{kShapeRound};
    start.forbidsDiagonal = shape != kShapeRound && shape != kShapeSquare;
  }
  return start;
}

/// Copper from corner `from` through the places. From the last of them to the corner that followed
/// nothing is routed, unless that is the same place. The index of the last; -1 when it cannot be.
int layTrack(DbConn& route, int from, const std::vector<Point>& places, int layer) {
  int at = from;
  for (const Point place : places) {
    if (!isInRoutingArea(place)) return -1;
    if (place == placeOf(route.corner[at])) continue;
    route.corner[at].layer = uint8_t(layer);
    if (place == placeOf(route.corner[at + 1])) return at + 1;
    if (!insertCorner(route, at, place)) return -1;
    route.corner[++at].layer = 0;
  }
  return at;
}

bool keepsRules(Path& path) {
  DbConn& route = path.connection;
  path.bandEnd = path.last + (path.last < lastCorner(route) && route.corner[path.last].layer == 0);
  return path.last > path.first && isInRoutingArea(placeOf(route.corner[path.first])) &&
         reachesItsPads(route, path.first, path.last) &&
         ViaAssignConn(&route, path.first, path.last) && wouldBeAccepted(route);
}

/// On whichever layer that lies: a path on another one is refused, and the next layer tried.
bool aimsAtEndPad(const Path& path) {
  if (path.first + 1 != lastCorner(path.connection)) return false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!whyNotRoutedOn(layer, path.connection.net) &&
        ptInEndPad(pickPoint().x, pickPoint().y, layer, &path.connection, 1))
      return true;
  return false;
}

/// It only leads from a corner off the grid onto it: a click that laid no more would seem lost.
bool isMereJog(Point from, Point to) {
  const Point way = wayBetween(from, to);
  return std::max(std::abs(way.x), std::abs(way.y)) < userGrid();
}

enum class Bend { Usual, Other };

bool testPath(const PathWish& wish, Bend bend, CornerRules& rules, Path& path) {
  DbConn& route = path.connection;
  const bool ends = wish.isFinal || aimsAtEndPad(path);
  const Point target = ends ? placeOf(route.corner[path.first + 1]) : wish.pointer;
  const PathStart start = startOf(route, path.first, path.layer);
  std::vector<Point> legs = rules.addPathCorners(start, target, routeStyle(), ends);
  if (bend == Bend::Other && !(ends && exchangeLegs(start, legs))) return false;
  if (legs.empty()) route.corner[path.first].layer = uint8_t(path.layer);
  path.last = legs.empty() ? path.first + 1 : layTrack(route, path.first, legs, path.layer);
  if ((legs.empty() && !ends) || !keepsRules(path)) return false;

  // Both legs have to be free, but a click lays only the first.
  path.isOneLeg = !ends && (legs.size() == 1 || isMereJog(start.at, legs[0]));
  path.hasSecondLeg = !path.isOneLeg && path.last == path.first + 2 && path.bandEnd > path.last;
  if (path.hasSecondLeg) route.corner[--path.last].layer = 0;
  return true;
}

bool testArcPath(const PathWish& wish, Path& path) {
  DbConn& route = path.connection;
  const int i = path.first;
  if (i == 0 || isArc(route.corner[i - 1])) return false;
  const bool ends = wish.isFinal || aimsAtEndPad(path);
  const Point far = placeOf(route.corner[i + 1]);
  DbSf strategy;
  SfGet(&strategy);
  std::vector<Point> places = arcsTo(startOf(route, i, path.layer), ends ? far : wish.pointer,
                                     strategy.flags & kStrategyDiagonals);
  if (places.empty()) return false;
  const int arcs = int(places.size()) / 2;
  if (ends) places.push_back(far);
  path.last = layTrack(route, i, places, path.layer);
  if (path.last < i + 2 * arcs) return false;
  for (int arc = 0; arc < arcs; ++arc) route.corner[i + 1 + 2 * arc].flags |= kCornerArc;
  route.flags |= kConnArc;
  return keepsRules(path);
}

/// The via goes to the pointer. The track that ends at it follows, and so does one that leaves it.
bool testViaPath(const PathWish& wish, CornerRules rules, Path& path) {
  DbConn& route = path.connection;
  ConnCpy(&route, &heldConn());
  const int k = MzGoal.crn1Index;
  const DbCrn via = route.corner[k];
  const bool isBetweenTracks = via.layer != 0;
  path.first = isBetweenTracks ? k - 1 : k;
  path.layer = route.corner[k - 1].layer;
  path.dragsVia = true;
  path.isOneLeg = path.hasSecondLeg = false;
  route.corner[k].via = 0;
  if (isBetweenTracks) eraseCorners(route, k);

  const PathStart start = startOf(route, path.first, path.layer);
  const Point far = placeOf(route.corner[path.first + 1]);
  if (!isInRoutingArea(start.at)) return false;
  if (wish.pointer == start.at || wish.pointer == far || path.layer == 0) return false;
  const int at =
      layTrack(route, path.first, rules.addPathCorners(start, wish.pointer, routeStyle(), false),
               path.layer);
  if (at <= path.first) return false;
  route.corner[at].via = via.via;
  route.corner[at].width = via.width;
  path.last = !isBetweenTracks
                  ? at
                  : layTrack(route, at,
                             CornerRules().addPathCorners({wish.pointer, wish.pointer, true}, far,
                                                          routeStyle(), true),
                             via.layer);
  path.bandEnd = path.last + !isBetweenTracks;
  return path.last > path.first && wouldBeAccepted(route);
}

/// The wished one, those around the held corner, the view's, and then all; each once.
std::vector<int> candidateLayers(int wished) {
  const DbConn& held = heldConn();
  const DbCrn* const corner = held.corner + MzGoal.crn1Index;
  std::vector<int> order{wished,    corner->layer,     MzGoal.crn1Index > 0 ? corner[-1].layer : 0,
                         Ui->layer, Ui->previousLayer, corner[1].layer};
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) order.push_back(layer);
  std::vector<int> layers;
  for (const int layer : order)
    if (!whyNotRoutedOn(layer, held.net) && std::ranges::find(layers, layer) == layers.end())
      layers.push_back(layer);
  return layers;
}

bool buildPath(const PathWish& wish, Bend bend, CornerRules& rules, Path& path) {
  for (const int layer : candidateLayers(wish.layer)) {
    begin(path, layer);
    if (routeStyle() == RouteStyle::Curves && bend == Bend::Usual) {
      if (testArcPath(wish, path)) return true;
      begin(path, layer);
    }
    CornerRules tried = rules;
    if (!testPath(wish, bend, tried, path)) continue;
    rules = tried;
    return true;
  }
  return false;
}

}  // namespace

PathResult routeFindPath(const PathWish& wish, CornerRules& rules, Path& path) {
  if (!wish.isFinal && wish.pointer == placeOf(heldConn().corner[MzGoal.crn1Index]))
    return PathResult::NoLength;
  // The pointer cannot steer the bend of a path to the end, so that one gets a second try.
  const bool isFound = wish.movesVia ? testViaPath(wish, rules, path)
                                     : buildPath(wish, Bend::Usual, rules, path) ||
                                           buildPath(wish, Bend::Other, rules, path);
  return isFound ? PathResult::Found : PathResult::Refused;
}

void showPath(const Path& path) {
  const ScratchConn band;
  ConnCpy(band.get(), &path.connection);
  if (path.hasSecondLeg) band->corner[path.last].layer = uint8_t(path.layer);

  // A band shows no via at its first corner, so a new one gets a corner before it.
  const DbCrn start = band->corner[path.first];
  const bool showsVia = start.via && !heldConn().corner[path.first].via &&
                        insertCorner(*band, path.first, placeOf(start));
  if (showsVia) band->corner[path.first + 1].via = start.via;
  showBand(*band, path.first, path.bandEnd + showsVia);
}
