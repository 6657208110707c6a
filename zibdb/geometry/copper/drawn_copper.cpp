/*
 * Builds the shapes of obstacles and texts where they lie on the board. An obstacle is turned and
 * moved with its component, broken into edges with boxes and midpoints, and kept in `remembered`;
 * holds() counts crossings to tell whether a point is inside. A kept shape serves until the
 * tables, the active database or the component's position or rotation change; while the open edit
 * has the obstacle, it is made anew on each call. Texts are placed afresh each time.
 */
#include <unordered_map>

#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/geometry/copper/places.h"
#include "zibdb/scratch.h"

namespace {

/// What a shape was made from.
struct Source {
  unsigned tables = 0;  ///< CompChanges
  int database = 0;
  Point origin;
  int rotation = 0;
  friend bool operator==(const Source&, const Source&) = default;
};

struct Remembered {
  std::optional<Source> source;  ///< none: made from the open edit, which tells of no changes
  ObstacleShape shape;
};
std::unordered_map<int, Remembered> remembered;

/// Whether the ray from `p` to the right crosses the straight way from `a` to `b`.
bool crossesChord(Point p, Figure::Spot a, Figure::Spot b) {
  // An end level with `p` counts as not above it, so a corner shared by two edges cannot upset the
  // count. Level edges are never crossed, which also keeps the division below from being by zero.
  if ((a.y > p.y) == (b.y > p.y)) return false;
  return p.x < a.x + (p.y - a.y) * (b.x - a.x) / (b.y - a.y);
}

/// Whether `p` lies between an arc and its chord.
bool isInBulge(Point p, const Figure& arc) {
  const Figure::Spot start = arc.spot[0], end = arc.spot[1], centre = arc.spot[2];
  const auto squared = [&](double x, double y) {
    return (x - centre.x) * (x - centre.x) + (y - centre.y) * (y - centre.y);
  };
  if (squared(p.x, p.y) > squared(start.x, start.y)) return false;
  const double dx = end.x - start.x, dy = end.y - start.y;
  // Negative to the right of the way from start to end, where a counter-clockwise arc bulges. From
  // (10,0) to (0,10) about (0,0), the point (6,6) gives -20 and is in the bulge; (2,2) gives 60
  // and is not.
  const double side = dx * (p.y - start.y) - dy * (p.x - start.x);
  // On the chord the point counts as lying a little right of it, or above: as in crossesChord.
  return side != 0 ? side < 0 : dy != 0 ? dy > 0 : dx <= 0;
}

void addPlaces(int id, int owner, std::vector<Placed>& places) {
  eachPlace(owner, [&](int component) { places.push_back({id, component}); });
}

/// A track is one edge; a via has one on each layer where it has copper.
void addRoutedEdges(RouteCorners corners, ObstacleShape& shape) {
  shape.isLoose = true;
  for (int i = 0; i <= corners.last(); i = nextCorner(corners, i)) {
    const Point at = placeOf(corners[i]);
    if (i < corners.last()) {
      const Point end = placeOf(corners[nextCorner(corners, i)]);
      shape.edges.push_back({trackFigure(corners, i), trackBox(corners, i), midpointOf(at, end), i,
                             corners[i].layer});
    }
    if (corners[i].via == 0) continue;
    shape.isVia = true;
    for (const int layer : routingLayers) {
      const ViaShape via = viaShape(corners[i].via, layer);
      if (via)
        shape.edges.push_back({via.figure(at), boxAround(at, at, via.reach()), at, i, layer});
    }
  }
  // A via can have copper on several layers, so the shape as a whole gets layer 0; its edges keep
  // theirs.
  if (shape.isVia) shape.layer = 0;
  for (const ObstacleShape::Edge& edge : shape.edges) extend(shape.box, edge.box);
}

}  // namespace

bool ObstacleShape::holds(Point p) const {
  if (edges.empty() || !areWithin(box, boxAround(p, p))) return false;
  bool inside = false;
  for (const Edge& edge : edges) {
    if (p.y < edge.box.yMin || p.y > edge.box.yMax) continue;
    inside ^= crossesChord(p, edge.figure.spot[0], edge.figure.spot[1]);
    // An arc is its chord and the bulge beside it: lying in the bulge flips the answer that the
    // chord alone would give.
    if (edge.figure.core == Figure::kArc) inside ^= isInBulge(p, edge.figure);
  }
  return inside;
}

ObstacleShape shapeOf(const DbObs& placed) {
  ObstacleShape shape;
  shape.kind = placed.kind;
  shape.layer = placed.layer;
  shape.width = placed.width;
  shape.isOfDimension = placed.flags & kObsDimension;
  shape.net = std::max(0, int{placed.net});
  shape.tiedPin = tiedPinOf(placed);
  shape.start = placeOf(placed.corner[0]);
  if (isLooseCopper(placed)) return addRoutedEdges(RouteCorners(placed), shape), shape;
  // An odd width is made even for the figures, 7 to 6, while shape.width keeps the 7.
  const int count = placed.cornerCount, width = placed.width & ~1;
  const bool isCircle = (placed.flags & kObsCircle) && count == 3;
  for (int i = 0; i + 1 < count;) {
    const DbCrn* const from = placed.corner + i;
    const bool isArc = isCircle || isArcCentre(placed.corner, i + 1, count);
    const int next = i + (isArc ? 2 : 1);
    const Point a = placeOf(*from), b = placeOf(placed.corner[next]);
    Figure figure = isArc ? Figure::arc(from, width) : Figure::line(a, b, width);
    // With start and end in one spot there is no chord to cross, and isInBulge takes the whole
    // disc.
    if (isCircle) figure.spot[1] = figure.spot[0];
    const Extents box = figure.extents();
    shape.edges.push_back({figure, box, midpointOf(a, b), i, shape.layer});
    extend(shape.box, box);
    i = next;
  }
  return shape;
}

const ObstacleShape& obstacleShape(int id, int component) {
  Source now{CompChanges(), GetActiveDatabase(), {}, 0};
  if (component != 0) {
    const DbComp& owner = latestComp(component);
    now.origin = {owner.x, owner.y};
    now.rotation = owner.rotation;
  }
  const bool isEdited = AltGetObj(kKindObstacle, id) != 0;
  // Component 2 and obstacle 5 give key 131077; obstacle ids must stay below 65536, or keys would
  // run into each other. The returned reference outlives later insertions, but a rebuild of the
  // same pair overwrites its shape and forgetObstacleShapes ends it.
  Remembered& known = remembered[component << 16 | id];
  if (!isEdited && known.source == now) return known.shape;

  const ScratchObs placed;
  AltGet(kKindObstacle, id, placed.get());
  if (component != 0) ObsRotate(placed.get(), now.origin.x, now.origin.y, now.rotation);
  // A shape made from the edit gets no source, so the next call cannot match it and builds it
  // again, even once the edit has ended.
  known = {isEdited ? std::nullopt : std::optional(now), shapeOf(*placed)};
  return known.shape;
}

void forgetObstacleShapes() { remembered.clear(); }

DbText placedText(int id, int component) {
  DbText text;
  AltGet(kKindText, id, &text);
  if (component == 0) return text;
  const DbComp& owner = latestComp(component);
  TextRotate(&text, owner.x, owner.y, owner.rotation);
  TextExpand(&text, &owner, 0);
  TextCalcMinMax(&text);
  return text;
}

Figure textBlock(const DbText& placed) {
  Figure block = Figure::rectangle({placed.xMin, placed.yMin}, {placed.xMax, placed.yMax});
  block.radius = placed.strokeWidth / 2;
  return block;
}

void placeObstacle(const DbObs& record, int component, DbObs* placed) {
  ObsCpy(placed, &record);
  if (component == 0) return;
  const DbComp& owner = latestComp(component);
  ObsRotate(placed, owner.x, owner.y, owner.rotation);
}

int netOfObstacle(const DbObs& obstacle, int component) {
  const int pin = tiedPinOf(obstacle);
  // A tied pin outweighs the obstacle's own net; a negative net counts as 0.
  return pin ? netOfPad(component, pin) : std::max<int>(obstacle.net, 0);
}

std::vector<Placed> placedObstacles(const std::function<bool(const DbObs&)>& isWanted) {
  std::vector<Placed> places;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    const DbObs* const obstacle = ObsGetPtr(id);
    // One obstacle gives as many entries as its owner has places; ids without a record are passed
    // over.
    if (obstacle && isWanted(*obstacle)) addPlaces(id, obstacle->owner, places);
  }
  return places;
}

std::vector<Placed> placedTexts(const std::function<bool(int layer)>& isWanted) {
  std::vector<Placed> places;
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    DbText text;
    TextGet(id, &text);
    if (isWanted(text.layer)) addPlaces(id, text.owner, places);
  }
  return places;
}
