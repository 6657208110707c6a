/*
 * Collects the copper and text near a zone, or the copper of one net, as shapes in pour units, and
 * works out how far a fill must stay from each. Gatherer takes records either from eachCopper,
 * which calls its visitor methods, or from its own walk over a net. Both ways turn pads, vias,
 * tracks and outlines into neighbours, and add() keeps those that meet the window. The result is
 * moved out at the end, so a Gatherer serves for one gathering. Clearances reads the net rules
 * once when built and then answers for single neighbours.
 */
#include "editor/pour/fill/surroundings.h"

#include "editor/pour/planes/subnets.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/scratch.h"

namespace pour {
namespace {

constexpr ObstacleKinds kLines = kCopperLines | kOldLines;

/// A piece of track, until more is said.
Neighbour partOf(int kind, int id, int part, int net) {
  Neighbour piece;
  piece.sort = Neighbour::kTrack;
  piece.kind = kind;
  piece.id = id;
  piece.part = part;
  piece.net = net;
  return piece;
}

class Gatherer : CopperVisitor {
 public:
  // `units` is held by reference and must outlive the object. New finds are added to what `found`
  // already holds.
  Gatherer(int layer, int net, const Box& window, const Units& units, Surroundings found = {})
      : layer_(layer), net_(net), window_(window), units_(units), found_(std::move(found)) {}

  Surroundings allBut(int uid) {
    // Set before the visit, since obstacle() skips the record with this uid; the zone would
    // otherwise keep off itself.
    zone_ = uid;
    eachCopper({.state = CopperQuery::kPartsEdited,
                .kinds = kLines | kCopperAreas | kindSet(kObsCopperPour, kObsPourFill),
                .layers = layerBits(layer_)},
               *this);
    return std::move(found_);
  }

  /// A pad comes once for each of its connections.
  std::vector<Neighbour> ownNet() {
    for (int id = ConnNetFirst(net_); id != 0; id = ConnNetNext(id)) {
      const DbConn& connection = *ConnGetPtr(id);
      route({connection, boxOf(connection), net_, id, &connection});
      addEnd(connection.fromComp, connection.fromPin);
      addEnd(connection.toComp, connection.toPin);
    }
    const auto isTrackOfNet = [this](const DbObs& obstacle) {
      return obstacle.kind == kObsTrack && isOnLayer(obstacle.layer) && netOf(obstacle) == net_;
    };
    eachPlacedObstacle(isTrackOfNet, [this](int id, const DbObs& placed) {
      // Loose copper goes the way of a route, but with a null connection, by which route() tells
      // it from a connection.
      if (isLooseCopper(placed))
        route({RouteCorners(placed), boxOf(placed), net_, id, nullptr});
      else
        addObstacle(placed, id);
    });
    return std::move(found_.neighbours);
  }

 private:
  // Layer 0 on either side matches every layer.
  bool isOnLayer(int layer) const { return layer == 0 || layer_ == 0 || layer == layer_; }

  template <class Record>
  bool isNear(const Record& record, double margin) const {
    const Box box{units_.place(record.xMin, record.yMin), units_.place(record.xMax, record.yMax)};
    return box.grown(margin).meets(window_);
  }

  void add(const Neighbour& neighbour) {
    // The isNear tests are a coarse sieve on the extents of records; this one goes by the shape
    // itself.
    if (neighbour.shape.box().grown(neighbour.clearance).meets(window_))
      found_.neighbours.push_back(neighbour);
  }

  void text(const DbText&, int id, int component) override {
    DbText text = placedText(id, component);
    const ScratchStrokes strokes;
    TextGetSegments(&text, strokes.get());
    if (strokes->count == 0) return;
    const Vec axis = GeoDirFromAngle(text.rotation);
    const auto upright = [&](int x, int y) {
      const Vec p = units_.place(x, y);
      // Coordinates along and across the text, so that rotated text gets a close-fitting
      // rectangle. With the axis (0, 1), the point (3, 5) becomes (5, -3); the middle of the box
      // is turned back into the plane below.
      return Vec{dot(axis, p), cross(axis, p)};
    };
    Box box;
    for (const TextStroke& stroke : std::span(strokes->stroke, size_t(strokes->count)))
      box.add(Box::around(upright(stroke.x1, stroke.y1), upright(stroke.x2, stroke.y2)));
    const Vec middle = (box.low + box.high) * 0.5;
    const Shape shape =
        Shape::rectangle(axis * middle.x + leftOf(axis) * middle.y, axis, box.high - middle);
    add({.shape = shape.grown(units_.length(text.strokeWidth) / 2), .kind = kKindText, .id = id});
  }

  /// A pad or via, which has all but its copper.
  void addLand(Neighbour land, int padstack, int rotation) {
    // With a layer given, the loop runs once. With layer_ 0 on a board of 4 layers it looks at 1
    // to 4, skips those without routing, and may add a neighbour for each of the others.
    const int last = layer_ ? layer_ : boardHeader().layerCount;
    for (int layer = std::max<int>(layer_, 1); layer <= last; ++layer) {
      if (!layer_ && !LevIsRouting(layer)) continue;
      DbThruLev level;
      ThruGetLev(padstack, layer, &level);
      const bool isEmptyVia = land.sort == Neighbour::kVia && level.left == 0 && level.right == 0;
      if (level.shape == kShapeNone || isEmptyVia) continue;
      shapeLand(land, level, rotation);
      const int flags = ThruGetPtr(padstack)->flags;
      land.isDirect = flags & kPadstackDirectToPlane;
      land.isNoConnect = level.flags & kPadNotInForce;
      land.hasWideTies = level.flags & kPadLargeThermal;
      add(land);
    }
  }

  void shapeLand(Neighbour& land, const DbThruLev& level, int rotation) const {
    land.angle = rotation + level.angle;
    const Vec axis = GeoDirFromAngle(land.angle);
    // Summed in 64 bits, so that large extents cannot overflow before they are converted.
    const auto length = [this](int64_t a, int64_t b) { return units_.length(a + b); };
    land.size = {length(level.left, level.right), length(level.bottom, level.top)};
    // Extents count outwards from the origin, so the copper may lie off centre: left 10 and right
    // 30 give a size of 40 and a centre 10 along the axis.
    land.centre = land.origin + axis * (length(level.right, -int64_t{level.left}) / 2) +
                  leftOf(axis) * (length(level.top, -int64_t{level.bottom}) / 2);
    const Vec half = land.size * 0.5;
    const bool isOblong = level.shape == kShapeOblong || level.shape == kShapeOval;
    land.isRound = (isOblong || level.shape == kShapeRound) && half.x == half.y;
    if (level.shape == kShapeSquare || level.shape == kShapeRectangle) {
      land.shape = Shape::rectangle(land.centre, axis, half);
    } else if (isOblong) {
      // With half sides of 30 and 10, the centre line runs 20 either way and the radius is 10,
      // which makes 60 in all. Equal sides leave a single point, hence a circle.
      const Vec way = (half.x > half.y ? axis : leftOf(axis)) * std::abs(half.x - half.y);
      land.shape =
          Shape::band(Curve::line(land.centre - way, land.centre + way), std::min(half.x, half.y));
    } else {
      land.shape = Shape::band({land.centre, land.centre}, half.x);
    }
  }

  bool hasPadsNear(int id, const DbComp& component) const {
    // A component that AltGetObj finds is taken without a look at its extents; add() still sifts
    // its pads one by one.
    return AltGetObj(kKindComponent, id) || isNear(component, 0);
  }

  void pads(int id, const DbComp& component) override {
    if (!hasPadsNear(id, component)) return;
    for (int pin = 1, pins = padCountOf(component); pin <= pins; ++pin)
      addPad(id, component, pin, netOfPad(id, pin));
  }

  void addEnd(int id, int pin) {
    if (id <= 0 || pin <= 0) return;
    const DbComp& component = latestComp(id);
    if (component.flags & kCompNotPlaced || !hasPadsNear(id, component)) return;
    addPad(id, component, pin, net_);
  }

  void addPad(int id, const DbComp& component, int pin, int net) {
    const PlacedPad pad(component, pin);
    if (!pad) return;
    Neighbour land = partOf(kKindComponent, id, pin, net);
    land.sort = Neighbour::kPad;
    land.origin = units_.place(pad.at.x, pad.at.y);
    // Net 0 stands for no net, so pads without one are not taken for own copper of a zone without
    // one.
    if (net != 0 && net == net_) land.subnet = GeoPinSubnet(id, pin);
    addLand(land, pad.padstack, pad.rotation);
  }

  void route(const RoutedCopper& route) override {
    const RouteCorners corners = route.corners;
    if (!isNear(route.box, widestCopper(corners))) return;
    const bool isLoose = !route.connection;
    for (int i = 0, next; i <= corners.last(); i = next) {
      next = nextCorner(corners, i);
      const DbCrn& corner = corners[i];
      Neighbour piece = partOf(isLoose ? kKindObstacle : kKindConnection, route.id, i, route.net);
      piece.subnet = subnetOf(corner);
      piece.origin = units_.place(corner.x, corner.y);
      // One record serves the corner's via first and then the track that leaves it, so the sort is
      // set anew before each use.
      piece.sort = Neighbour::kVia;
      if (corner.via) addLand(piece, corner.via, 0);
      // The last corner starts no track. Layer 0 is also passed over here, although isOnLayer
      // would let it through.
      if (i == corners.last() || corner.layer == 0 || !isOnLayer(corner.layer)) continue;
      const Vec end = units_.place(corners[next].x, corners[next].y);
      const bool isOwn = piece.net == net_ && !isLoose;
      // The outer ends of an own connection are noted if the track there lies on the layer.
      // GeoPourPadCheck takes a pad on which one of them lies as joined.
      if (isOwn && i == 0) found_.trackEnds.push_back(piece.origin);
      if (isOwn && next == corners.last()) found_.trackEnds.push_back(end);
      curves_.clear();
      // An arc whose ends fall together is laid as a straight line of no length.
      if (startsArc(corners, i) && end != piece.origin) {
        const bool isClockwise = connArcGet(corners, i).flags & kCornerClockwise;
        units_.addArcAt(curves_, &corner, isClockwise);
      } else {
        curves_.push_back(Curve::line(piece.origin, end));
      }
      piece.sort = Neighbour::kTrack;
      addBands(piece, curves_, units_.length(corner.width) / 2);
    }
    if (!isLoose && route.net != net_ && hasTeardrops()) addTeardrops(route.id, *route.connection);
  }

  /// They reach into the corners between a pad and its track, where the fill would lie.
  void addTeardrops(int id, const DbConn& connection) {
    for (int i = 0; i + 1 < connection.cornerCount; ++i) {
      if (!isOnLayer(connection.corner[i].layer)) continue;
      curves_.clear();
      for (const Figure& line : teardropsOf(connection, i)) {
        const auto end = [&](int k) {
          return units_.place(int(line.spot[k].x), int(line.spot[k].y));
        };
        curves_.push_back(Curve::line(end(0), end(1)));
      }
      addBands(partOf(kKindConnection, id, i, std::max<int>(connection.net, 0)), curves_,
               units_.length(connection.corner[i].width) / 2);
    }
  }

  /// By how much a connection's copper may pass its extents.
  double widestCopper(RouteCorners corners) const {
    int64_t widest = 0;
    for (const DbCrn& corner : corners) {
      widest = std::max<int64_t>(widest, corner.width);
      // An arc can bulge far past its corners, so it gets a margin that in effect leaves the
      // choice to add().
      if (isArc(corner)) return Box::kFar / 2;
      if (!corner.via) continue;
      const ViaShape via = viaShape(corner.via, std::max<int>(layer_, 1));
      widest = std::max(widest, 2 * int64_t{via.radius});
    }
    return units_.length(widest);
  }

  void addBands(Neighbour piece, const std::vector<Curve>& curves, double reach) {
    for (const Curve& curve : curves) {
      piece.shape = Shape::band(curve, reach);
      add(piece);
    }
  }

  void obstacle(const DbObs& record, int id, int component) override {
    if (record.uid == zone_ || (record.kind == kObsPourFill && tiedPinOf(record))) return;
    // Component 0 means that the record already has its place. Otherwise a copy is placed with its
    // component first, and the record stays as it is.
    if (component == 0) return addObstacle(record, id);
    const ScratchObs placed;
    placeObstacle(record, component, placed.get());
    addObstacle(*placed, id);
  }

  void addObstacle(const DbObs& obstacle, int id) {
    const double width = units_.length(obstacle.width);
    const double clearance = units_.length(obstacle.clearance);
    if (!isNear(obstacle, strokeWidthOf(obstacle, units_) + std::max(clearance, 0.0))) return;
    std::vector<Curve> curves = units_.outline(obstacle);
    Neighbour piece = partOf(kKindObstacle, id, 0, netOf(obstacle));
    if (isAmong(kLines, obstacle.kind)) {
      if (const int pin = tiedPinOf(obstacle)) piece.subnet = GeoPinSubnet(-obstacle.owner, pin);
      return addBands(piece, curves, width / 2);
    }
    piece.isPour = obstacle.kind == kObsCopperPour;
    piece.priority = obstacle.pourOrder;
    // Pours and areas come twice: their outline as bands that carry the clearance and, further
    // down, their inside as a polygon. A pour fill comes as a cut-out alone.
    if (obstacle.kind != kObsPourFill) {
      piece.sort = Neighbour::kZoneEdge;
      piece.clearance = std::max(clearance, 0.0);
      const bool endsAtOutline = obstacle.flags & kObsEndsAtOutline;
      // Copper that ends at its outline adds nothing beyond it; otherwise it reaches out by half a
      // stroke.
      addBands(piece, curves, endsAtOutline ? 0 : strokeWidthOf(obstacle, units_) / 2);
    }
    if (curves.size() < 2) return;
    piece.sort = obstacle.kind == kObsPourFill ? Neighbour::kCutOut : Neighbour::kZoneInside;
    // This moves the curves away, so the bands must be made first.
    piece.shape = Shape::inside(std::make_shared<Polygon>(std::move(curves)));
    add(piece);
  }

  const int layer_, net_;
  const Box window_;
  const Units& units_;
  int zone_ = 0;  ///< the uid of what is being filled
  Surroundings found_;
  std::vector<Curve> curves_;
};

/// The spacing that each net asks for on the layer, by net; 0: none.
std::vector<double> GeoNetLayerValues(int layer, const Units& units) {
  // A net's number is its index. Slot 0 stays 0 for copper without a net, and it keeps the vector
  // from being empty when largest() takes the maximum.
  std::vector<double> byNet(boardHeader().netCount + 1);
  AttrSearch(kAttrNetSpacing, kKindNet, 0, layer);
  for (DbAttr rule; AttrNext(&rule);) {
    if (rule.majorId > 0 && rule.majorId < int(byNet.size()))
      byNet[rule.majorId] = std::max(byNet[rule.majorId], units.length(rule.value));
  }
  return byNet;
}

}  // namespace

// own_ asks ofNet(net_) while it is being built, so byNet_ and net_ have to be declared before it
// in the class.
Clearances::Clearances(const DbObs& pour, const Units& units)
    : byNet_(GeoNetLayerValues(pour.layer, units)),
      net_(netOf(pour)),
      own_(std::max(units.length(pour.clearance), ofNet(net_))),
      pad_(units.length(layerOf(pour).trackToPad)),
      via_(units.length(layerOf(pour).trackToVia)),
      track_(units.length(layerOf(pour).trackToTrack)) {}

double Clearances::from(const Neighbour& neighbour) const {
  switch (neighbour.sort) {
    case Neighbour::kText:
      // A rule of the pour's own net replaces the track spacing. With a pour clearance of 6 and
      // track_ at 8, no rule gives 8, while a rule of 5 gives 6.
      return std::max(own_, ofNet(net_) != 0 ? ofNet(net_) : track_);
    case Neighbour::kPad:
      return std::max({own_, pad_, ofNet(neighbour.net)});
    case Neighbour::kVia:
      return std::max({own_, via_, ofNet(neighbour.net)});
    default:
      return std::max(neighbour.clearance, fromTrackOf(neighbour.net));
  }
}

double Clearances::largest() const {
  // What another zone asks for itself is not included; add() counts Neighbour::clearance
  // separately.
  return std::max({own_, pad_, via_, track_, std::ranges::max(byNet_)});
}

Surroundings surroundingsOf(const DbObs& zone, const Box& window, const Units& units,
                            Surroundings found) {
  return Gatherer(zone.layer, netOf(zone), window, units, std::move(found)).allBut(zone.uid);
}

std::vector<Neighbour> copperOfNet(int net, int layer, const Box& window, const Units& units) {
  return Gatherer(layer, net, window, units).ownNet();
}

// The owner field holds the component's number negated, so the sign is turned back here.
int netOf(const DbObs& obstacle) { return netOfObstacle(obstacle, -obstacle.owner); }

// An obstacle on layer 0 is given the values of layer 1.
const DbLev& layerOf(const DbObs& obstacle) { return *LevGetPtr(std::max<int>(obstacle.layer, 1)); }

double strokeWidthOf(const DbObs& zone, const Units& units) {
  return units.length(zone.width != 0 ? zone.width : layerOf(zone).trackToTrack);
}

void eachPlacedObstacle(const std::function<bool(const DbObs&)>& wanted,
                        const std::function<void(int, DbObs&)>& visit) {
  // One scratch record serves every visit, so a visitor that wants to keep an obstacle must copy
  // it.
  const ScratchObs placed;
  for (const auto [id, component] : placedObstacles(wanted)) {
    if (component != 0 && latestComp(component).flags & kCompNotPlaced) continue;
    placeObstacle(*ObsGetPtr(id), component, placed.get());
    visit(id, *placed);
  }
}

void GeoPoursWalk(const std::function<void(int, DbObs&)>& visit) {
  const auto isZone = [](const DbObs& obstacle) {
    return obstacle.kind == kObsCopperPour || obstacle.kind == kObsCopperArea;
  };
  eachPlacedObstacle(isZone, visit);
}

}  // namespace pour
