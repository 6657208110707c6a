/*
 * Turns the outline of a pour or an area into strokes, contacts with copper of its net and a list
 * of pads left unreached. Both entry points hand their own sequence of steps to `fillBy`, which
 * checks the outline, builds one `Draft` and lets the steps read and extend it in turn. A step
 * stops the work by throwing, and `fillBy` makes an outcome of that. The long lists pass from one
 * draft to the next through `spare`.
 */
#include <new>
#include <tuple>

#include "editor/base/host.h"
#include "editor/pour/fill/draft.h"
#include "messages/pour.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace pour {
namespace {

using namespace texts::fill;

constexpr int kSiteOfStrokes = 932;
constexpr size_t kMostPieces = 8'000'000;  ///< with all that goes with them about 2 GB
constexpr unsigned kStepsPerLook = 64;
constexpr double kWindowMarginMils = 90, kAreaMarginMils = 50;
constexpr double kRange = INT_MAX;

Lists spare;  ///< empty, but with their room

/// Why an outline bounds no area; empty when it does.
std::string faultOf(const DbObs& zone, const Polygon& outline, const Units& units) {
  // Edges of 0.1 mil or less do not count. Two lines alone bound nothing and three may; arcs alone
  // must be at least four; one line with one arc is enough.
  int lines = 0, arcs = 0;
  for (const Curve& edge : outline.edges()) {
    if (edge.chord() > units.mils(0.1)) ++(edge.isArc() ? arcs : lines);
  }
  const Vec start = units.place(zone.corner[0].x, zone.corner[0].y);
  if ((arcs == 0 && lines <= 2) || (lines == 0 && arcs <= 3)) {
    const Curve first = outline.edges().empty() ? Curve{start, start} : outline.edges()[0];
    return messageText(kVestigial, units.shown(first.a.x), units.shown(first.a.y),
                       units.shown(first.b.x), units.shown(first.b.y));
  }
  const DbCrn& last = zone.corner[zone.cornerCount - 1];
  // An outline must end where it starts. If it does not, its start is reported, and the search for
  // crossings is skipped.
  const std::optional<Vec> place =
      units.place(last.x, last.y) != start ? start : outline.selfCrossing(units.mils(1));
  return place ? messageText(kDegenerate, units.shown(place->x), units.shown(place->y)) : "";
}

std::string areaComplaint(const DbObs& area, const Units& units) {
  const Box box = Box{units.place(area.xMin, area.yMin), units.place(area.xMax, area.yMax)}.grown(
      units.mils(kAreaMarginMils));
  return messageText(kAreaConverted, units.shown(box.low.x), units.shown(box.low.y),
                     units.shown(box.high.x), units.shown(box.high.y), NameStr(area.name));
}

Point whole(Vec p) { return {rounded(p.x), rounded(p.y)}; }

/// In a fixed order, and each once: objects that lie on each other have the same border.
std::vector<Stroke> strokesOf(const std::vector<Piece>& pieces) {
  // Everything is rounded to whole units first, so borders that differ by a fraction become equal
  // and can be dropped as duplicates.
  std::vector<Stroke> strokes;
  strokes.reserve(pieces.size());
  for (const Piece& piece : pieces) {
    const Curve& curve = piece.curve;
    Stroke stroke{whole(curve.a),        whole(curve.b),       whole(curve.centre),
                  rounded(curve.radius), rounded(piece.width), piece.role};
    // Borders are turned to begin at the lower y, so that one drawn down and one drawn up compare
    // equal. Ties keep their direction. For arcs the swap is harmless, since `Stroke::curve` works
    // out the order of the ends again.
    if (piece.role != Stroke::kTie && stroke.to.y < stroke.from.y)
      std::swap(stroke.from, stroke.to);
    // Rounding can shrink a short piece to a point: ends at 10.1 and 10.3 both become 10.
    if (stroke.from != stroke.to) strokes.push_back(stroke);
  }
  const auto key = [](const Stroke& s) {
    return std::tie(s.from.y, s.from.x, s.to.y, s.to.x, s.radius, s.centre.x, s.centre.y, s.width);
  };
  // Scan lines go to the front and are neither sorted nor thinned out. Among the rest the key
  // leaves out the role, so a tie and a border with the same geometry become one stroke.
  const auto rest = std::ranges::partition(
      strokes, [](const Stroke& stroke) { return stroke.role == Stroke::kScanLine; });
  std::ranges::sort(rest, {}, key);
  strokes.erase(std::ranges::unique(rest, {}, key).begin(), strokes.end());
  return strokes;
}

// Copper that touches islands 2 and 5 gives two contacts with the same box.
std::vector<Contact> contactsOf(const Draft& draft) {
  std::vector<Contact> contacts;
  for (const Touch& touch : draft.touches) {
    for (const int island : touch.islands) contacts.push_back({touch.copper->shape.box(), island});
  }
  return contacts;
}

// The window exceeds the zone by the stroke and the largest clearance, plus a fixed margin. The
// old lists are moved in so that their memory is used again.
void lookAround(Draft& draft) {
  const double margin =
      draft.width + draft.clearances.largest() + draft.units.mils(kWindowMarginMils);
  draft.around = surroundingsOf(draft.zone, draft.inside.box().grown(margin), draft.units,
                                std::move(draft.around));
}

void pourSteps(Draft& draft) {
  // On a plane, which is drawn in the negative, a pour is only the cut along its outline.
  const bool isCut = draft.zone.layer != 0 && layerOf(draft.zone).flags & kLayerPlane;
  if (!isCut) lookAround(draft);
  makeKeepOffs(draft);
  layBorders(draft);
  if (isCut) return;
  GeoAddTies(draft);
  layScanLines(draft);
  if (draft.net != 0) GeoIslandsRemove(draft);
}

// Unlike a pour, an area looks around only after its copper is laid, so the keep-offs are made
// while the list of neighbours is still empty. The neighbours serve just to find what the copper
// touches, which needs a net.
void areaSteps(Draft& draft) {
  makeKeepOffs(draft);
  layBorders(draft);
  layScanLines(draft);
  if (draft.net == 0) return;
  lookAround(draft);
  GeoAreaSubnets(draft);
}

/// Runs the steps on a sound outline, and turns whatever stops them into an outcome.
Filling fillBy(void (*steps)(Draft&), const DbObs& zone) {
  const Units units;
  if (strokeWidthOf(zone, units) <= 0) return {Filling::kRefused, LangStr(kNoWidth)};
  try {
    auto outline = std::make_shared<const Polygon>(units.outline(zone));
    if (std::string fault = faultOf(zone, *outline, units); !fault.empty())
      return {Filling::kBadOutline, std::move(fault)};
    Draft draft(zone, units, std::move(outline));
    const Box reach = draft.inside.box().grown(draft.width);
    // Strokes are stored in ints, so copper that reaches beyond their range is given up the same
    // way as a lack of memory.
    if (std::max({-reach.low.x, -reach.low.y, reach.high.x, reach.high.y}) > kRange)
      throw std::bad_alloc();
    // `Draft::step` asks only at every 64th call, so a short fill might never notice Escape
    // without this look.
    if (host::interrupted()) throw Interruption();
    steps(draft);
    return {.strokes = strokesOf(draft.pieces),
            .contacts = contactsOf(draft),
            .unreachedPads = GeoPourPadCheck(draft)};
  } catch (const Interruption&) {
    return {Filling::kInterrupted};
  } catch (const NoClearance&) {
    return {Filling::kRefused, LangStr(kNoClearance)};
  } catch (const std::bad_alloc&) {
    // The draft is already destroyed here and has put its lists back into `spare`, so this
    // releases them.
    freeSpareMemory();
    return {Filling::kOutOfMemory, messageText(kNoMemory, kSiteOfStrokes)};
  }
}

}  // namespace

// Radius 0 means a straight line. Rounded ends may lie off the circle, so they are put back on it
// along their directions from the centre. The ends are then ordered for a positive turn, which
// holds for arcs below half a circle: around (0, 0), from (0, 10) to (10, 0) has a negative cross
// product and is swapped.
Curve Stroke::curve() const {
  const auto vec = [](Point p) { return Vec{double(p.x), double(p.y)}; };
  if (radius == 0) return Curve::line(vec(from), vec(to));
  const Vec middle = vec(centre), a = unit(vec(from) - middle), b = unit(vec(to) - middle);
  Curve arc{middle + a * radius, middle + b * radius, middle, double(radius)};
  if (cross(a, b) < 0) std::swap(arc.a, arc.b);
  return arc;
}

// Keeps references to the zone and the units, so both must outlive the draft.
Draft::Draft(const DbObs& zone, const Units& units, std::shared_ptr<const Polygon> outline)
    : Lists(std::move(spare)),
      zone(zone),
      units(units),
      inside(Shape::inside(std::move(outline))),
      net(netOf(zone)),
      width(strokeWidthOf(zone, units)),
      clearances(zone, units) {}

// Clearing keeps the capacity. This runs after a thrown step, too, so an interrupted fill also
// hands its memory on.
Draft::~Draft() {
  around.neighbours.clear();
  around.trackEnds.clear();
  keepOffs.clear();
  pieces.clear();
  spare = std::move(static_cast<Lists&>(*this));
}

void freeSpareMemory() { spare = {}; }

// The first width above 0 wins: the thermal spoke, then the layer's `trackToPad`, then the stroke
// width. A spoke of 0 and a `trackToPad` of 8 give 8.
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

void GeoCheckClearance(double clearance) {
  if (clearance <= 0) throw NoClearance();
}

Filling GeoPourFill(const DbObs& pour) {
  Filling filling = fillBy(pourSteps, pour);
  if (filling.outcome == Filling::kBadOutline)
    filling.complaint += messageText(kPourConverted, NameStr(pour.name));
  return filling;
}

// An area that runs out of memory is reported like one with a bad outline, with the same complaint
// naming its place. Refusals and interruptions pass through unchanged.
Filling GeoAreaFill(const DbObs& area) {
  Filling filling = fillBy(areaSteps, area);
  if (filling.outcome == Filling::kBadOutline || filling.outcome == Filling::kOutOfMemory)
    return {Filling::kBadOutline, areaComplaint(area, Units())};
  return filling;
}

}  // namespace pour
