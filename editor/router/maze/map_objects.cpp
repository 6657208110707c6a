// Pads, obstacles and texts into the map and out of it. What they forbid for vias stays forbidden
// until the window is mapped anew.
#include <algorithm>

#include "editor/router/maze/collisions.h"
#include "editor/router/maze/map_parts.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/corners.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"

namespace {

// Marks pads, obstacles and texts in the router's object map, or erases them when `erase` is set.
// CompMap walks the object list for one part and hands its entries to MapPad or mapObstacleOrText;
// the latter fetches the shape, places it by its owner and passes it to MapObstacle or MapText.
// MapObstacle settles the entry's net, sends loose copper to mapCorners and gives other shapes to
// an ObstacleMapper, once for each layer. Copper of unknown net may adopt one on the way, so its
// net is final only after marking.
bool isFilled(int kind) { return isAmong(kCopperAreas | kBarriers, kind); }

// A via keep-out gets no outline, because ObstacleMapper enters it in the table of via sites and
// not in the object map.
bool hasOutline(int kind) {
  return isAmong(kDrawnCopper, kind) || (isFilled(kind) && kind != kObsViaKeepOut);
}

/// -1: none. 0: not known yet; it takes the net of what it touches.
int netOf(const DbObs& obstacle, int component) {
  if (!isAmong(kDrawnCopper, obstacle.kind) || obstacle.net == kNoNet) return -1;
  if (obstacle.net >= 0) return obstacle.net;
  // A negative net other than kNoNet stands for a pin of the part. The entry of that pad supplies
  // the net, and without such an entry the copper counts as having none.
  const int pad = UrObjFindPad(component, tiedPinOf(obstacle));
  return pad != 0 ? UrObj(pad).net : -1;
}

/// Copper whose net is not known takes that of what it touches.
void adoptNet(int entry, Point a, Point b, ObjClass objClass, int layer, int halfWidth) {
  if (UrObj(entry).net != 0) return;
  ObjList touched;
  MapSegCollisions(a, b, objClass, layer, halfWidth, touched);
  // The loop does not stop at the first hit, so the last touched entry with a net above 0 wins.
  // Entries at 0 or -1 give nothing.
  for (const int other : touched)
    if (UrObj(other).net > 0) UrObj(entry).net = UrObj(other).net;
}

// Tracks search their own layer with half their width, vias search one point on each copper layer
// with their reach there. Once a piece has found a net, adoptNet returns at once for the rest.
void adoptNets(int entry, RouteCorners loose) {
  std::vector<CopperPiece> pieces;
  copperPieces(loose, 0, loose.last(), pieces);
  for (const CopperPiece& piece : pieces) {
    const DbCrn* const corner = &loose[piece.corner];
    if (!piece.isVia())
      adoptNet(entry, placeOf(corner[0]), placeOf(loose[nextCorner(loose, piece.corner)]),
               kTrackClass, piece.layer, corner->width / 2);
    for (const int layer : maze.copperLayers)
      if (const ViaShape via = piece.isVia() ? viaShape(corner->via, layer) : ViaShape{})
        adoptNet(entry, placeOf(*corner), placeOf(*corner), kViaClass, layer, via.reach());
  }
}

/// One obstacle on one layer.
class ObstacleMapper {
 public:
  ObstacleMapper(int entry, const DbObs& obstacle, int layer, int erase)
      : entry_(entry), obstacle_(obstacle), layer_(layer), mode_(fixedOrErased(erase)) {}

  void map() const {
    if (isFilled(obstacle_.kind) && obstacle_.cornerCount >= 3) fill();
    if (!hasOutline(obstacle_.kind)) return;
    // Strokes run from corner to corner without joining the last to the first, so two corners make
    // one line. The fill does close the ring, in addCrossings.
    for (int i = 0; i + 1 < obstacle_.cornerCount; ++i) {
      const Point a = placeOf(obstacle_.corner[i]), b = placeOf(obstacle_.corner[i + 1]);
      adoptNet(a, b);
      ObjMapMarkSeg(entry_, a, b, layer_, obstacle_.width / 2, mode_);
    }
  }

 private:
  /// Row by row, between the crossings of its edges. A board's outline fills what is outside.
  void fill() const {
    const bool isInverse = obstacle_.kind == kObsBoardOutline;
    const Extents& map = UrState.mapBox;
    std::vector<int> crossings;
    for (int row = 0; row < maze.height; ++row) {
      const int y = pointOf({0, row}).y;
      if (!isInverse && (y < obstacle_.yMin || y > obstacle_.yMax)) continue;
      crossings.clear();
      addCrossings(y, crossings);
      std::ranges::sort(crossings);
      if (isInverse) {
        // The two sentinels turn the pairs inside out: crossings 100 and 500 become INT_MIN to 100
        // and 500 to INT_MAX, which are then cut to the map. A row that misses the outline has
        // just the sentinels and is filled from side to side.
        crossings.insert(crossings.begin(), INT_MIN);
        crossings.push_back(INT_MAX);
      }
      for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
        const int left = std::max(crossings[i], map.xMin);
        const int right = std::min(crossings[i + 1], map.xMax);
        if (left <= right) fillSpan({left, y}, {right, y});
      }
    }
  }

  /// An edge holds its lower end and not its upper one, so a corner counts once or not at all. On
  /// the top row that would leave nothing: there it is the other way round.
  void addCrossings(int y, std::vector<int>& crossings) const {
    const int count = obstacle_.cornerCount;
    const auto isAbove = [&](Point p) { return y == top_ ? p.y >= y : p.y > y; };
    for (int i = 0; i < count; ++i) {
      const Point a = placeOf(obstacle_.corner[i]), b = placeOf(obstacle_.corner[(i + 1) % count]);
      // Ends on the same side mean no crossing. This also drops level edges, which would divide by
      // zero below. Round a closed ring the side changes an even number of times, so the crossings
      // pair up.
      if (isAbove(a) == isAbove(b)) continue;
      // For an edge from (0, 0) to (30, 10), row 4 gives 0 + 30 * 4 / 10 = 12. The factors 1.0
      // move the sums to floating point, where large coordinates cannot overflow an int.
      crossings.push_back(rounded(a.x + (1.0 * b.x - a.x) * (1.0 * y - a.y) / (1.0 * b.y - a.y)));
    }
  }

  void fillSpan(Point left, Point right) const {
    // This runs when erasing too, and ViaAreaMark can only add bits. Via types without a shape on
    // this layer are passed over.
    if (obstacle_.kind != kObsTrackKeepOut)
      for (int via = 1; via <= maze.viaTypes; ++via)
        if (viaShape(via, layer_)) ViaAreaMark({cellOf(left), cellOf(right)}, via, kViaKeptOut);
    if (obstacle_.kind == kObsViaKeepOut) return;
    adoptNet(left, right);
    ObjMapMarkBox(entry_, left, right, layer_, 0, mode_);
  }

  void adoptNet(Point a, Point b) const {
    ::adoptNet(entry_, a, b, kTrackClass, layer_, obstacle_.width / 2);
  }

  const int entry_;
  const DbObs& obstacle_;
  const int layer_;
  const MarkMode mode_;
  // Reads obstacle_, so it must stay declared after it. The maximum needs at least one corner,
  // which MapObstacle checks before a mapper is built.
  const int top_ =
      std::ranges::max(std::span(obstacle_.corner, obstacle_.cornerCount), {}, &DbCrn::y).y;
};

// Keeps each via type away by its largest radius on the copper layers plus half the line width.
// With radius 30 and width 10, a level edge from x 100 to 200 blocks 65 to 235.
void keepViasOffEdges(const DbObs& obstacle) {
  for (int via = 1; via <= maze.viaTypes; ++via) {
    int radius = 0;
    for (const int layer : maze.copperLayers)
      radius = std::max(radius, ThruGetRadius(via, layer, 0, nullptr));
    for (int i = 0; i + 1 < obstacle.cornerCount; ++i) {
      const Point a = placeOf(obstacle.corner[i]), b = placeOf(obstacle.corner[i + 1]);
      // A box around a slanted edge would cover far more than the edge, so slanted edges are left
      // out.
      if (a.x != b.x && a.y != b.y) continue;
      Extents box;
      box.add(a), box.add(b), box.grow(radius + obstacle.width / 2);
      ViaAreaMark({cellOf({box.xMin, box.yMin}), cellOf({box.xMax, box.yMax})}, via, kViaKeptOut);
    }
  }
}

// A null result means that the shape belongs to no part and its coordinates are used as they
// stand.
const DbComp* ownerOf(int entry, const DbComp* given) {
  const int component = UrObj(entry).sub;
  return given || component == 0 ? given : &latestComp(component);
}

}  // namespace

bool padOfEntry(const UrObjEntry& entry, const DbComp& component, DbSymPad* pad) {
  if (component.footprint == 0 || entry.sub > SymPadsFromAlt(component.footprint)) return false;
  SymGetPadFromAlt(&component, entry.sub, pad);
  return true;
}

void MapPad(const DbSymPad* pad, int rotation, int entry, int erase) {
  if (!hasMap() || pad->padstack == 0) return;
  const MarkMode mode = fixedOrErased(erase);
  for (const int layer : maze.copperLayers) {
    DbThruLev shape;
    ThruGetLev(pad->padstack, layer, &shape);
    if (shape.shape == kShapeNone || shape.shape > kShapeAnnulus) continue;
    if (!isExactWhenTurned(shape, rotation)) {
      ObjMapMarkFigure(entry, Figure::pad({pad->x, pad->y}, shape, rotation), layer, mode);
      continue;
    }
    const Extents box = padExtents({pad->x, pad->y}, shape, rotation);
    const bool hasCorners = shape.shape == kShapeSquare || shape.shape == kShapeRectangle;
    // Round shapes are marked as a shrunken box with a radius. A pad of 100 by 60 gets radius 30
    // and a core of 40 by 0; a circle shrinks to a point. Square corners need radius 0 and the
    // full box.
    const int radius = hasCorners ? 0 : std::min(box.xMax - box.xMin, box.yMax - box.yMin) / 2;
    ObjMapMarkBox(entry, {box.xMin + radius, box.yMin + radius},
                  {box.xMax - radius, box.yMax - radius}, layer, radius, mode);
  }
}

void MapObstacle(int entry, const DbObs* obstacle, int erase) {
  if (!hasMap() || obstacle->cornerCount < 1) return;
  if (obstacle->layer != 0 && !carriesTracks(obstacle->layer)) return;
  // Must come before the marking: adoptNet acts only on a net of 0, so a value left from an
  // earlier mapping would keep it from searching.
  UrObj(entry).net = int16_t(netOf(*obstacle, UrObj(entry).sub));
  if (isLooseCopper(*obstacle)) {
    const RouteCorners corners(*obstacle);
    adoptNets(entry, corners);
    return mapCorners(entry, corners, 0, corners.last(), fixedOrErased(erase));
  }
  // ObsToPoly rewrites the shape, so it works on a copy and the caller's obstacle stays as it was.
  const ScratchObs polygon;
  ObsCpy(polygon.get(), obstacle);
  if (polygon->flags & (kObsArcs | kObsCircle)) ObsToPoly(polygon.get());
  for (const int layer : maze.copperLayers)
    if (polygon->layer == 0 || polygon->layer == layer)
      ObstacleMapper(entry, *polygon, layer, erase).map();
  // Asked after the layers are done, since marking may have found the net. Keep-outs have -1 here
  // and are not affected.
  if (UrObj(entry).net == 0) keepViasOffEdges(*polygon);
}

void MapText(int entry, const DbText* text, int erase) {
  if (!hasMap()) return;
  UrObj(entry).net = -1;
  ObjMapMarkBox(entry, {text->xMin, text->yMin}, {text->xMax, text->yMax}, text->layer,
                text->strokeWidth / 2, fixedOrErased(erase));
}

// Turns the caller's obstacle in place, so pass a scratch copy and pass it once.
void mapPlacedObstacle(int entry, DbObs* obstacle, const DbComp* owner, int erase) {
  if ((owner = ownerOf(entry, owner))) ObsRotate(obstacle, owner->x, owner->y, owner->rotation);
  MapObstacle(entry, obstacle, erase);
}

void mapObstacleOrText(int entry, const DbComp* owner, int erase) {
  if (UrObj(entry).kind == kObstacleEntry) {
    const ScratchObs obstacle;
    AltGet(kKindObstacle, UrObj(entry).id, obstacle.get());
    return mapPlacedObstacle(entry, obstacle.get(), owner, erase);
  }
  DbText text;
  AltGet(kKindText, UrObj(entry).id, &text);
  if ((owner = ownerOf(entry, owner))) {
    TextRotate(&text, owner->x, owner->y, owner->rotation);
    TextExpand(&text, owner, 0);
    // MapText marks the box and not the strokes, so the box has to be worked out again after the
    // text was turned and expanded.
    TextCalcMinMax(&text);
  }
  MapText(entry, &text, erase);
}

void keepViasFromUnder(const DbComp& component) {
  if (!UrState.anyLayerFlag8) return;
  const CellBox under{cellOf({component.xMin, component.yMin}),
                      cellOf({component.xMax, component.yMax})};
  for (int via = 1; via <= maze.viaTypes; ++via) ViaAreaMark(under, via, kViaKeptOut);
}

void CompMap(int id, const DbComp* component, int erase) {
  if (!hasMap()) return;
  if (DebugMode) OutFormat("CompMap: %s %s", erase ? "Unmap" : "Map", NameStr(component->name));
  keepViasFromUnder(*component);
  for (int index = kMapEdgeIndex + 1; index <= UrObjLast(); ++index) {
    const UrObjEntry& entry = UrObj(index);
    DbSymPad pad;
    if (entry.kind == kObstacleEntry || entry.kind == kTextEntry) {
      // Obstacles and texts hold their part in `sub` and their own number in `id`. Pads have it
      // the other way round: the part in `id`, the pad number in `sub`.
      if (entry.sub == id) mapObstacleOrText(index, component, erase);
    } else if (entry.kind != kPadEntry || entry.id != id) {
      continue;
    } else if (erase && component->footprint != 0 && entry.sub <= SymPads(component->footprint)) {
      SymGetPad(component, entry.sub, &pad);  // as it was mapped, before the edit
      MapPad(&pad, component->rotation, index, 1);
    } else if (padOfEntry(entry, *component, &pad)) {
      MapPad(&pad, component->rotation, index, erase);
    }
  }
}
