#include <new>
#include <tuple>

#include "editor/base/host.h"
#include "editor/pour/fill/draft.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace pour {
namespace {

constexpr char kNoWidth[] = "\nArea Copper Fill Width must be non-zero.\n\n";
constexpr char kNoClearance[] =
    "\nZone clearance has not been specified for the zone or the layer\n";
constexpr char kNoMemory[] = "Out of Memory pouring the zone at( %d ).\n";
constexpr char kVestigial[] = "Vestigial zone segments found\nbetween(%ld,%ld) and (%ld,%ld)\n";
constexpr char kDegenerate[] = "Degenerate zone segments found\nnear(%ld,%ld)\n";
constexpr char kPourConverted[] =
    "obstacle name is '%s'.\nUntil you can repair it, the obstacle will be\n"
    "converted into a placement outline.\n";
constexpr char kAreaConverted[] =
    "Unable to fill copper area\nbetween (%ld,%ld) and (%ld,%ld)\nobstacle name is '%s'.\n"
    "Please simplify the outline.\nUntil you can repair it, the obstacle will be\n"
    "converted into a free track.\n";

constexpr int kSiteOfStrokes = 932;
constexpr size_t kMostPieces = 8'000'000;  ///< with all that goes with them about 2 GB
constexpr unsigned kStepsPerLook = 64;
constexpr double kWindowMarginMils = 90, kAreaMarginMils = 50;
constexpr double kRange = INT_MAX;

/// Why an outline bounds no area; empty when it does.
std::string faultOf(const DbObs& zone, const Polygon& outline, const Units& units) {
  int lines = 0, arcs = 0;
  for (const Curve& edge : outline.edges()) {
    if (edge.chord() > units.mils(0.1)) ++(edge.isArc() ? arcs : lines);
  }
  const Vec start = units.place(zone.corner[0].x, zone.corner[0].y);
  if ((arcs == 0 && lines <= 2) || (lines == 0 && arcs <= 3)) {
    const Curve first = outline.edges().empty() ? Curve{start, start} : outline.edges()[0];
    return filledText(kVestigial, {units.shown(first.a.x), units.shown(first.a.y),
                                   units.shown(first.b.x), units.shown(first.b.y)});
  }
  const DbCrn& last = zone.corner[zone.cornerCount - 1];
  const std::optional<Vec> place =
      units.place(last.x, last.y) != start ? start : outline.selfCrossing(units.mils(1));
  return place ? filledText(kDegenerate, {units.shown(place->x), units.shown(place->y)}) : "";
}

std::string areaComplaint(const DbObs& area, const Units& units) {
  const Box box = Box{units.place(area.xMin, area.yMin), units.place(area.xMax, area.yMax)}.grown(
      units.mils(kAreaMarginMils));
  return filledText(kAreaConverted,
                    {units.shown(box.low.x), units.shown(box.low.y), units.shown(box.high.x),
                     units.shown(box.high.y), NameStr(area.name)});
}

Point whole(Vec p) { return {rounded(p.x), rounded(p.y)}; }

/// In a fixed order, and each once: objects that lie on each other have the same border.
std::vector<Stroke> strokesOf(const std::vector<Piece>& pieces) {
  std::vector<Stroke> strokes;
  strokes.reserve(pieces.size());
  for (const Piece& piece : pieces) {
    const Curve& curve = piece.curve;
    Stroke stroke{whole(curve.a),        whole(curve.b),       whole(curve.centre),
                  rounded(curve.radius), rounded(piece.width), piece.role};
    if (piece.role != Stroke::kTie && stroke.to.y < stroke.from.y)
      std::swap(stroke.from, stroke.to);
    if (stroke.from != stroke.to) strokes.push_back(stroke);
  }
  const auto key = [](const Stroke& s) {
    return std::tie(s.from.y, s.from.x, s.to.y, s.to.x, s.radius, s.centre.x, s.centre.y, s.width);
  };
  const auto rest = std::ranges::partition(
      strokes, [](const Stroke& stroke) { return stroke.role == Stroke::kScanLine; });
  std::ranges::sort(rest, {}, key);
  strokes.erase(std::ranges::unique(rest, {}, key).begin(), strokes.end());
  return strokes;
}

Filling fillOutline(const DbObs& zone, const Units& units, std::shared_ptr<const Polygon> outline) {
  Draft draft(zone, units, std::move(outline));
  const bool isPour = zone.kind == kObsCopperPour;
  const Box reach = draft.inside.box().grown(draft.width);
  if (std::max({-reach.low.x, -reach.low.y, reach.high.x, reach.high.y}) > kRange)
    throw std::bad_alloc();
  if (isPour && draft.clearances.from(Neighbour{}) + draft.width / 2 <= 0)
    return {Filling::kRefused, kNoClearance};
  if (host::interrupted()) throw Interruption();

  // On a plane, which is drawn in the negative, a pour is only the cut along its outline.
  const bool isCut = isPour && zone.layer != 0 && layerOf(zone).flags & kLayerPlane;
  if (!isCut && (isPour || draft.net != 0)) {
    const double margin = draft.clearances.largest() + units.mils(kWindowMarginMils);
    draft.around = surroundingsOf(zone, reach.grown(margin), units);
  }
  Filling filling;
  makeKeepOffs(draft);
  layBorders(draft);
  if (!isCut) {
    layTies(draft);
    layScanLines(draft);
    connect(draft, filling);
  }
  filling.strokes = strokesOf(draft.pieces);
  return filling;
}

}  // namespace

Curve Stroke::curve() const {
  const auto vec = [](Point p) { return Vec{double(p.x), double(p.y)}; };
  if (radius == 0) return Curve::line(vec(from), vec(to));
  const Vec middle = vec(centre), a = unit(vec(from) - middle), b = unit(vec(to) - middle);
  Curve arc{middle + a * radius, middle + b * radius, middle, double(radius)};
  if (cross(a, b) < 0) std::swap(arc.a, arc.b);
  return arc;
}

Draft::Draft(const DbObs& zone, const Units& units, std::shared_ptr<const Polygon> outline)
    : zone(zone),
      units(units),
      inside(Shape::inside(std::move(outline))),
      net(netOf(zone)),
      width(strokeWidthOf(zone, units)),
      clearances(zone, units) {}

double Draft::tieWidthFor(const Neighbour& land) const {
  const dbView& header = boardHeader();
  const double spoke =
      units.length(land.hasWideTies ? int{header.largeThermalSpoke} : int{header.thermalSpoke});
  const double fallback = units.length(layerOf(zone).trackToPad);
  return spoke > 0 ? spoke : fallback > 0 ? fallback : width;
}

void Draft::add(const Piece& piece) {
  if (pieces.size() == kMostPieces) throw std::bad_alloc();
  pieces.push_back(piece);
}

void Draft::step() {
  if (++steps_ % kStepsPerLook == 0 && host::interrupted()) throw Interruption();
}

Filling fillZone(const DbObs& zone) {
  const Units units;
  const bool isPour = zone.kind == kObsCopperPour;
  if (strokeWidthOf(zone, units) <= 0) return {Filling::kRefused, kNoWidth};
  try {
    auto outline = std::make_shared<const Polygon>(units.outline(zone));
    const std::string fault = faultOf(zone, *outline, units);
    if (fault.empty()) return fillOutline(zone, units, std::move(outline));
    return {Filling::kBadOutline, isPour ? fault + filledText(kPourConverted, {NameStr(zone.name)})
                                         : areaComplaint(zone, units)};
  } catch (const Interruption&) {
    return {Filling::kInterrupted};
  } catch (const std::bad_alloc&) {
    return {Filling::kOutOfMemory,
            isPour ? filledText(kNoMemory, {kSiteOfStrokes}) : areaComplaint(zone, units)};
  }
}

}  // namespace pour
