// A plane is drawn in the negative: every mark on its layer is copper that is taken away.
#include "editor/output/artwork/board_walk.h"

#include <algorithm>
#include <optional>

#include "editor/output/artwork/pen.h"
#include "editor/output/artwork/plane_pieces.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/copper.h"
#include "zibdb/holes.h"
#include "zibdb/lengths.h"
#include "zibdb/scratch.h"
#include "zibdb/via_look.h"

namespace art {
namespace {

using namespace texts::board_walk;

/// On a plane these take away all that they enclose.
bool isVoid(int kind) { return isFilledKind(kind) || kind == kObsPourFill; }

/// The thermals of a plane layer, while it is walked.
struct Thermals {
  // Frees the thermals also when a Refusal leaves the layer half way. GeoThermPin and GeoThermVia
  // are asked while it lives.
  explicit Thermals(int layer) { GeoThermInitOneLev(layer); }
  ~Thermals() { GeoThermFree(); }
};

// Good for one run: the visit fills the lists and run() moves the artwork out.
class Walk : CopperVisitor {
 public:
  Walk(std::span<const DbColor> rules, Planes planes)
      : rules_(rules.begin(), rules.end()), planes_(planes) {
    // Within a rule the entries for every layer come first. penFor takes the last one that fits,
    // so an entry for layer 2 overrides the general one there; the stable sort keeps the given
    // order among equals.
    const auto generality = [](const DbColor& r) {
      return std::pair(r.rule, r.layer != kEveryLayer);
    };
    std::ranges::stable_sort(rules_, {}, generality);
  }

  Artwork run();

 private:
  /// Nothing when such things are not shown.
  std::optional<Pen> penFor(int rule, int layer, int kind = 0);
  // Layer 0 stands for all layers and is no plane itself.
  bool isPlane(int layer) const { return layer > 0 && GeoLevIsNetPlane(layer); }
  std::vector<int> layersShown();

  void walkLayer(int layer);
  void pad(const Pen&, Point at, int padstack, int rotation, bool joinsPlane, bool isVia);
  void padInPlane(const Pen&, Point at, const DbThru& padstack, int rotation, bool joins);
  void lands(int layer);
  void vias(RouteCorners corners, int layer);
  void tracks(const RoutedCopper& route, int layer);
  void teardrops(const DbConn& connection, int layer);
  void plot(const DbObs& placed);
  void obstacleInPlane(const Pen&, const DbObs& obstacle);
  void boardEdge(int layer);

  // Drawings are plotted as they come. Pads and routes are kept, for one layer after the other.
  void route(const RoutedCopper& route) override { routes_.push_back(route); }
  void pads(int component, const DbComp& record) override;
  void obstacle(const DbObs& record, int id, int component) override;
  void text(const DbText& record, int id, int component) override;

  std::vector<DbColor> rules_;
  const Planes planes_;
  const int drillDrawing_ = DrillLayerFind();
  int planeFilm_ = 0;  ///< the layer, when a plane is made from this plot
  // Set before the drawings are visited, as plot() asks it.
  bool isCopperFilm_ = false;
  struct Land {
    int component, pin;
    PlacedPad pad;
  };
  std::vector<Land> lands_;
  std::vector<RoutedCopper> routes_;
  // In the order in which they were drawn; the pieces found at the end are matched to them by
  // index.
  std::vector<Joint> joints_;  ///< of the plane that is made from this plot
  Artwork artwork_;
};

std::optional<Pen> Walk::penFor(int rule, int layer, int kind) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  // A plane keeps off its holes and is parted whatever the job hides: else each would be a short.
  const bool isZone = rule == kRuleObstacle && (kind == kObsCopperPour || isVoid(kind));
  if (planeFilm_ != 0 && rule != kRuleText && (layer == planeFilm_ || (layer == 0 && isZone)))
    return Pen{artwork_, layer, kWhite};
  const int anyKind = rule == kRuleObstacle ? int{kObsAnyKind} : int{kTextAnyType};
  const bool hasKinds = rule == kRuleObstacle || rule == kRuleText;
  // What lies on layer 0 is shown until an entry hides it; on the other layers things are hidden
  // until an entry shows them.
  uint32_t value = layer == 0 ? kWhite : kColorHidden;
  for (const DbColor& entry : rules_) {
    const bool isForThis =
        entry.rule == rule && (!hasKinds || entry.kind == kind || entry.kind == anyKind);
    const bool isForLayer = entry.layer == layer || entry.layer == kEveryLayer;
    // There is no early exit: a later entry that fits replaces the value of an earlier one. An
    // entry of kRuleLayer fits whatever rule is asked for.
    if (isForLayer && (isForThis || entry.rule == kRuleLayer)) value = entry.value;
  }
  if (value & kColorHidden) return std::nullopt;
  return Pen{artwork_, layer, value};
}

// ---------------------------------------------------------------- pads, vias and tracks

void Walk::padInPlane(const Pen& pen, Point at, const DbThru& padstack, int rotation, bool joins) {
  const DbThruLev& shape = padstack.level[pen.layer];
  const std::optional<DbThruLev> hole = holeOf(padstack);
  if (joins) {
    // The relief is laid around the hole, or around the pad's own shape when the padstack has
    // none. The sides are measured from the centre, so a largest side of 20 gives a relief of 40.
    const DbThruLev& inner = hole ? *hole : shape;
    const int size = std::max({inner.left, inner.bottom, inner.right, inner.top});
    joints_.push_back({at, size});
    // A pad that joins directly leaves no mark, and the plane stays whole over it. It is a joint
    // nevertheless, and is noted as one above.
    if (!(padstack.flags & kPadstackDirectToPlane))
      pen.relief(at, 2 * size, padstack, rotation + shape.angle);
    return;
  }
  if (shape.shape != kShapeNone) {
    DbThruLev solid = shape;
    // Marks are taken out of the copper here, so a shape with an open middle would leave copper
    // around the hole. The full round removes it.
    if (solid.shape == kShapeThermal || solid.shape == kShapeAnnulus) solid.shape = kShapeRound;
    pen.pad(at, solid, rotation);
  }
  if (!hole) return;
  DbThruLev free = *hole;  // or a padstack without a shape here would be a short
  for (int32_t* side : {&free.left, &free.bottom, &free.right, &free.top})
    *side += LevGetPtr(pen.layer)->padToPad;
  // The gap around the hole is spared when the pad's mark takes it away already: a round hole of
  // 20 with a spacing of 8 needs 28, and a pad that reaches 30 on its shortest side covers that.
  const bool isCovered = free.shape == kShapeRound && shape.shape != kShapeNone &&
                         std::min({shape.left, shape.bottom, shape.right, shape.top}) >= free.left;
  if (!isCovered) pen.pad(at, free, rotation);
}

void Walk::pad(const Pen& pen, Point at, int id, int rotation, bool joinsPlane, bool isVia) {
  const DbThru& padstack = *ThruGetPtr(id);
  // Planes come first, because there a shape means missing copper and the cases below would draw
  // it as copper.
  if (isPlane(pen.layer)) return padInPlane(pen, at, padstack, rotation, joinsPlane);
  const DbThruLev& shape = padstack.level[pen.layer];
  if (pen.layer == drillDrawing_) {
    // A half size of 0 means that the padstack gets no symbol.
    if (const int half = markedHalfSize(padstack, pen.layer))
      pen.drillSymbol(at, half, padstack.flags & kPadstackNonPlated);
  } else if (shape.shape == kShapeThermal) {
    const int size = 2 * holeOf(padstack).value_or(shape).left;
    if (!(padstack.flags & kPadstackDirectToPlane))
      pen.relief(at, size, padstack, rotation + shape.angle);
  } else if (isVia && isRoundVia(shape)) {
    drawRoundVia(pen, at, 2 * shape.left);
  } else if (shape.shape != kShapeNone) {
    pen.pad(at, shape, rotation);
  }
}

void Walk::pads(int component, const DbComp& record) {
  for (int pin = 1, pins = padCountOf(record); pin <= pins; ++pin)
    if (const PlacedPad pad(record, pin); pad) lands_.push_back({component, pin, pad});
}

void Walk::lands(int layer) {
  const std::optional<Pen> pen = penFor(kRulePad, layer);
  if (!pen) return;
  for (const auto& [component, pin, land] : lands_) {
    // Asked for planes only, for which walkLayer has the thermals ready.
    const bool joins = isPlane(layer) && GeoThermPin(component, pin, layer);
    pad(*pen, land.at, land.padstack, land.rotation, joins, land.isFreeVia);
  }
}

void Walk::vias(RouteCorners corners, int layer) {
  for (const DbCrn& corner : corners) {
    if (corner.via == 0) continue;
    const bool joins = isPlane(layer) && GeoThermVia(corner.via, corner.x, corner.y);
    if (const auto pen = penFor(kRuleVia, layer))
      pad(*pen, placeOf(corner), corner.via, 0, joins, true);
  }
}

/// On a plane loose tracks are gaps, like drawn lines.
void Walk::tracks(const RoutedCopper& route, int layer) {
  const RouteCorners corners = route.corners;
  for (int i = 0; i < corners.last(); i = nextCorner(corners, i)) {
    // A corner carries the layer of the segment that begins at it.
    if (corners[i].layer != layer) continue;
    // Only routed connections are refused; a route without one is drawn as a gap. When the planes
    // are not made alone, connections are drawn as well.
    if (route.connection && isPlane(layer) && planes_ == Planes::kAlone)
      throw Refusal(LangStr(kTrackOnPlane));
    if (const auto pen = penFor(kRuleConnection, layer)) pen->track(corners, i);
  }
}

void Walk::teardrops(const DbConn& connection, int layer) {
  const std::optional<Pen> pen = penFor(kRuleConnection, layer);
  for (int i = 0; pen && i + 1 < connection.cornerCount; ++i) {
    // The pen is the same for the whole connection; without one the loop does not begin.
    if (connection.corner[i].layer != layer) continue;
    for (const Figure& line : teardropsOf(connection, i)) {
      const auto end = [&](int k) { return Point{int(line.spot[k].x), int(line.spot[k].y)}; };
      pen->line(end(0), end(1), connection.corner[i].width);
    }
  }
}

void Walk::walkLayer(int layer) {
  if (isPlane(layer) && !(LevGetPtr(layer)->flags & kLayerPlane) && planes_ == Planes::kAlone)
    throw Refusal(LangStr(kNoPlaneType));
  std::optional<Thermals> thermals;
  // Must stand before lands() and vias(), which ask these thermals which pads and vias join the
  // plane.
  if (isPlane(layer)) thermals.emplace(layer);
  lands(layer);
  for (const RoutedCopper& route : routes_) {
    tracks(route, layer);
    vias(route.corners, layer);
    if (route.connection && hasTeardrops()) teardrops(*route.connection, layer);
  }
}

// ---------------------------------------------------------------- obstacles and texts

/// A gap without width would part nothing.
void Walk::obstacleInPlane(const Pen& pen, const DbObs& obstacle) {
  // The inside goes first, then the line around it, which takes away half its width more beyond
  // the edge.
  if (isVoid(obstacle.kind)) pen.inside(obstacle);
  const bool parts = obstacle.kind == kObsCopperPour && obstacle.width == 0;
  pen.outline(obstacle, parts ? LevGetPtr(pen.layer)->trackToTrack : obstacle.width);
}

void Walk::obstacle(const DbObs& record, int, int component) {
  if (component == 0) return plot(record);
  // The record is in the frame of its component. It is placed in a scratch copy, and the record
  // itself stays untouched.
  const ScratchObs placed;
  placeObstacle(record, component, placed.get());
  plot(*placed);
}

void Walk::plot(const DbObs& obstacle) {
  const std::optional<Pen> pen = penFor(kRuleObstacle, obstacle.layer, obstacle.kind);
  if (!pen) return;
  // No check and no pour takes it for copper, so it must not become any.
  if (obstacle.kind == kObsInsertionOutline && isCopperFilm_) return;
  // The second test catches drawings on layer 0, which is no plane but still cuts into the one
  // that is being made.
  if (isPlane(obstacle.layer) || artwork_.isNegative) {
    if (isAmong(kPlotted | kindSet(kObsPourFill), obstacle.kind)) obstacleInPlane(*pen, obstacle);
    return;
  }
  if (!isAmong(kPlotted, obstacle.kind)) return;
  const bool isFilled = obstacle.kind == kObsCopperArea || obstacle.kind == kObsCopperPour;
  // With two corners or fewer there is no area to fill, and the line below is drawn instead.
  if (isFilled && obstacle.cornerCount > 2) return pen->fill(obstacle);
  if (obstacle.kind == kObsSolidCopper) pen->inside(obstacle);
  constexpr double kWidestEdge = 0.008;  // inches; of a wider one nobody knows which side is meant
  constexpr int kCornersOfLine = 3;      // closed by leading it there and back
  // An outline of two or three corners is taken for a slot and keeps its width. With more corners,
  // or as a circle, it is an edge: 0.020 inches wide, it is drawn at 0.008.
  const bool isSlot = obstacle.cornerCount <= kCornersOfLine && !(obstacle.flags & kObsCircle);
  const bool isEdge = obstacle.kind == kObsBoardOutline && !isSlot;
  const int widest = isEdge ? lengthOfInches(kWidestEdge) : obstacle.width;
  pen->outline(obstacle, std::min(obstacle.width, widest));
}

void Walk::text(const DbText& record, int id, int component) {
  if (const auto pen = penFor(kRuleText, record.layer, record.type))
    pen->text(placedText(id, component));
}

/// The plane fills the outline and keeps off the edge, whether the outline is shown or not. Of
/// several outlines the largest is the edge; the others are slots and windows.
void Walk::boardEdge(int layer) {
  const DbObs* edge = nullptr;
  const auto holdsHere = [layer](const DbObs& o) { return o.layer == layer || o.layer == 0; };
  // Whether it holds on this layer comes before its size, so a small outline here wins over a
  // larger one of another layer. Equal ones leave the first in place.
  const auto rank = [&](const DbObs& o) {
    return std::pair(holdsHere(o), (double(o.xMax) - o.xMin) * (double(o.yMax) - o.yMin));
  };
  const Pen pen{artwork_, layer};
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& outline = *ObsGetPtr(id);
    if (outline.kind != kObsBoardOutline) continue;
    if (!edge || rank(outline) > rank(*edge)) edge = &outline;
    if (holdsHere(outline)) pen.outline(outline, outline.width);
  }
  // The artwork's outline then stays empty.
  if (!edge) return;
  artwork_.outline = polygonOf(*edge);
  // An edge that holds here was drawn in the loop already; one taken from another layer is drawn
  // now.
  if (!holdsHere(*edge)) pen.outline(*edge, edge->width);
}

/// From the last to the first, which is drawn on top.
std::vector<int> Walk::layersShown() {
  std::vector<int> layers;
  for (int layer = boardHeader().layerCount; layer > 0; --layer) {
    // A plane that is made alone is shown by its layer entry too, since it has copper even where
    // no pad, via or track is shown.
    if (penFor(kRulePad, layer) || penFor(kRuleVia, layer) || penFor(kRuleConnection, layer) ||
        (isPlane(layer) && planes_ == Planes::kAlone && penFor(kRuleLayer, layer)))
      layers.push_back(layer);
  }
  return layers;
}

Artwork Walk::run() {
  // Asked while planeFilm_ is still 0, so that the rules decide alone. Afterwards penFor gives a
  // pen for almost everything on that layer.
  const std::vector<int> layers = layersShown();
  isCopperFilm_ = planes_ == Planes::kAlone && std::ranges::any_of(layers, [](int layer) {
                    return LevGetPtr(layer)->flags & (kLayerRouting | kLayerPlane);
                  });
  if (std::ranges::any_of(layers, [this](int layer) { return isPlane(layer); })) {
    if (layers.size() > 1 && planes_ == Planes::kAlone) throw Refusal(LangStr(kPlaneWithOthers));
    // This and planeFilm_ must be set before eachCopper, because drawings are plotted during that
    // visit and are drawn differently on a plane.
    artwork_.isNegative = layers.size() == 1;
    if (planes_ == Planes::kAlone) planeFilm_ = layers[0];
    if (artwork_.isNegative) boardEdge(layers[0]);
  }
  eachCopper({}, *this);
  for (const int layer : layers) walkLayer(layer);
  if (planeFilm_ != 0) {
    // Needs the finished marks, for they are what parts the plane into pieces.
    const std::vector<int> pieces = piecesOf(artwork_, joints_);
    for (size_t i = 0; i < joints_.size(); ++i)
      artwork_.joints.push_back({planeFilm_, joints_[i].at, pieces[i]});
  }
  return std::move(artwork_);
}

}  // namespace

Artwork artworkOf(std::span<const DbColor> rules, Planes planes) {
  return Walk(rules, planes).run();
}

}  // namespace art
