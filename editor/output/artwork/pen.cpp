/*
 * Turns board records into marks and appends them to the artwork that a Pen refers to, each with
 * that Pen's layer and colour. Straight pieces go through line and round ones through arcOfAngles,
 * and add is the one place where a mark is pushed. Filled areas come from the pour engine, which
 * draws through plain callbacks; these reach the Pen by a file-wide pointer that fill sets before
 * the engine runs. Coordinates stay in board units, so sizes given in inches are converted first.
 */
#include "editor/output/artwork/pen.h"

#include <cmath>

#include "editor/base/meanwhile.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/message_format.h"
#include "zibdb/relief.h"
#include "zibdb/scratch.h"

namespace art {
namespace {

using namespace texts::pen;

constexpr double kPi = std::numbers::pi;
constexpr double kHairlineInches = 0.001;  ///< what has no width must be drawn all the same
constexpr double kAnnulusRingInches = 0.012;

// The header tells how many inches one unit is, so dividing gives units: at 0.00001 inch a unit,
// the hairline becomes 100.
double unitsOf(double inches) { return inches / boardHeader().baseUnitInches; }
double drawn(double width) { return width > 0 ? width : unitsOf(kHairlineInches); }
Spot spotOf(Figure::Spot p) { return {p.x, p.y}; }

/// Above 0: from `a` to `b` the shorter way round is counter-clockwise.
double turnAbout(Point centre, Point a, Point b) {
  // The cross product of the two rays. The differences are taken as doubles, since products of
  // large coordinates would overflow an int. From (1, 0) to (0, 1) about the origin it gives 1.
  return (double(a.x) - centre.x) * (double(b.y) - centre.y) -
         (double(a.y) - centre.y) * (double(b.x) - centre.x);
}

// The callbacks use this unchecked, so the engine may call them only while Pen::fill is at work.
const Pen* fillPen = nullptr;  ///< for the pour engine's callbacks

int fillLine(int x1, int y1, int x2, int y2, int width) {
  fillPen->line({x1, y1}, {x2, y2}, width);
  return 0;
}

int fillArc(int x1, int y1, int xCentre, int yCentre, int x2, int y2, int, int width) {
  // Ends that were rounded onto one ray would make a whole circle.
  if (turnAbout({xCentre, yCentre}, {x1, y1}, {x2, y2}) == 0)
    return fillLine(x1, y1, x2, y2, width);
  fillPen->arc(Figure::arc(GeoArc{x1, y1, xCentre, yCentre, x2, y2, 0, 0, 0}, width));
  return 0;
}

}  // namespace

std::vector<Spot> polygonOf(const DbObs& obstacle) {
  const ScratchObs polygon;
  // ObsToPoly rewrites the record it is given, so it works on a copy and the board keeps its arcs.
  ObsCpy(polygon.get(), &obstacle);
  if (polygon->flags & kObsCircle) polygon->corner[1].flags |= kCornerCounterClockwise;
  ObsToPoly(polygon.get());
  std::vector<Spot> corners;
  for (int i = 0; i < polygon->cornerCount; ++i)
    corners.push_back(spotOf(placeOf(polygon->corner[i])));
  // A closed polygon may repeat its first corner at the end. The repeat is dropped because
  // acrossPolygon joins the last corner to the first itself.
  if (corners.size() > 1 && corners.front() == corners.back()) corners.pop_back();
  return corners;
}

void Pen::add(decltype(Mark::shape) shape) const {
  artwork.marks.push_back({std::move(shape), layer, color});
}

void Pen::disc(Point at, int diameter) const {
  add(Flash{kShapeRound, spotOf(at), drawn(diameter), drawn(diameter)});
}

void Pen::line(Point from, Point to, int width) const {
  add(Stroke{spotOf(from), spotOf(to), drawn(width)});
}

/// In pieces of a quarter turn at most: no device can mistake their way round.
void Pen::arcOfAngles(Spot centre, double radius, double start, double sweep, double width) const {
  // The small deduction keeps rounding noise from adding a piece: a full turn gives ceil(3.999) =
  // 4, while 100 degrees give ceil(1.11) = 2. A sweep of nothing still makes one piece, which
  // arc() relies on.
  const int pieces = std::max(int(std::ceil(sweep / (kPi / 2) - 1e-3)), 1);
  const auto at = [&](int i) {
    const double angle = start + sweep * i / pieces;
    return Spot{centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)};
  };
  for (int i = 0; i < pieces; ++i) add(Arc{at(i), centre, at(i + 1), drawn(width)});
}

void Pen::arc(const Figure& arc) const {
  const auto& [from, to, centre, unused] = arc.spot;
  const double start = std::atan2(from.y - centre.y, from.x - centre.x);
  double sweep = std::atan2(to.y - centre.y, to.x - centre.x) - start;
  // Arcs run counter-clockwise. From 170 to -170 degrees the difference is -340, which becomes 20.
  // Equal ends become a full circle, so callers must sort out arcs without length beforehand.
  if (sweep <= 0) sweep += 2 * kPi;
  const double radius = std::hypot(from.x - centre.x, from.y - centre.y);
  arcOfAngles(spotOf(centre), radius, start, sweep, 2 * arc.radius);
  // The last mark is the final piece of this arc, as arcOfAngles adds at least one. The radius was
  // measured at `from`, so without this the next segment might not start where the arc ends.
  std::get<Arc>(artwork.marks.back().shape).to = spotOf(to);  // it may lie a little off the circle
}

void Pen::track(RouteCorners corners, int first) const {
  const int width = corners[first].width;
  const Point from = placeOf(corners[first]), to = placeOf(corners[nextCorner(corners, first)]);
  // An arc whose ends coincide would be drawn as a full circle, so it becomes a dot of the track's
  // width.
  if (startsArc(corners, first) && from != to)
    arc(Figure::arc(connArcGet(corners, first), width));
  else
    line(from, to, width);
}

void Pen::pad(Point at, const DbThruLev& shape, int rotation) const {
  const Figure figure = Figure::pad(at, shape, rotation);
  const Spot a = spotOf(figure.spot[0]), b = spotOf(figure.spot[1]), c = spotOf(figure.spot[2]);
  // Flashes are given a width and a height but no angle, so they serve only for pads that lie
  // along the axes.
  const bool isSquareOn = (rotation + shape.angle) % kQuarterTurn == 0;
  const double size = 2 * figure.radius, ring = unitsOf(kAnnulusRingInches);
  // The arc follows the middle of the ring, half a ring inside the edge: a size of 60 with a ring
  // of 12 gives a radius of 24. A pad too small to leave a hole is drawn by the cases below.
  if (shape.shape == kShapeAnnulus && size > 2 * ring) {
    arcOfAngles(a, (size - ring) / 2, 0, 2 * kPi, ring);
  } else if (figure.core == Figure::kArea && isSquareOn) {
    add(Flash{kShapeRectangle,
              {(a.x + c.x) / 2, (a.y + c.y) / 2},
              std::abs(c.x - a.x),
              std::abs(c.y - a.y)});
  } else if (figure.core == Figure::kArea) {
    add(Area{{a, b, c, spotOf(figure.spot[3])}});
  } else if (a == b || isSquareOn) {
    // The spots are the centres of the round ends. If they lie 40 apart in x and the size is 20,
    // the flash is 60 by 20.
    add(Flash{a == b ? kShapeRound : kShapeOblong,
              {(a.x + b.x) / 2, (a.y + b.y) / 2},
              std::abs(b.x - a.x) + size,
              std::abs(b.y - a.y) + size});
  } else {
    add(Stroke{a, b, size});
  }
}

void Pen::relief(Point at, int diameter, const DbThru& padstack, int rotation) const {
  const Relief relief = reliefOf(padstack);
  const double radius = diameter / 2.0 + relief.margin + relief.ring / 2.0;
  // Half the angle of a gap. The ring is added to the spoke because the round ends of the arcs
  // reach half a ring into the gap from each side. With spoke 15, ring 10 and radius 45 it is
  // asin(25 / 90), about 16 degrees.
  const double halfGap = std::asin(std::min((relief.spoke + relief.ring) / (2 * radius), 1.0));
  // Written as a negation so that the NaN from 0 / 0 leaves here too.
  if (!(halfGap < kPi / 4)) return;  // the spokes have grown together
  for (int quarter = 0; quarter < 4; ++quarter) {
    const double gap = rotation * kPi / (kFullTurn / 2) + kPi / 4 + quarter * kPi / 2;
    arcOfAngles(spotOf(at), radius, gap + halfGap, kPi / 2 - 2 * halfGap, relief.ring);
  }
}

void Pen::outline(const DbObs& obstacle, int width) const {
  const RouteCorners corners{std::span(obstacle.corner, obstacle.cornerCount)};
  const int count = obstacle.cornerCount;
  if (obstacle.flags & kObsCircle && count > 2) return arc(Figure::arc(obstacle.corner, width));
  if (count == 1) return disc(placeOf(corners[0]), width);
  // nextCorner steps over a whole arc, so that its inner corner does not begin a line.
  for (int i = 0; i < corners.last(); i = nextCorner(corners, i)) {
    if (startsArc(corners, i))
      arc(Figure::arc(&corners[i], width));
    else
      line(placeOf(corners[i]), placeOf(corners[i + 1]), width);
  }
  if (count > 2 && ObsIsClosed(&obstacle) && placeOf(corners.back()) != placeOf(corners[0]))
    line(placeOf(corners.back()), placeOf(corners[0]), width);
}

void Pen::inside(const DbObs& obstacle) const {
  if (std::vector<Spot> corners = polygonOf(obstacle); corners.size() > 2)
    add(Area{std::move(corners)});
}

void Pen::fill(const DbObs& obstacle) const {
  const ScratchObs copy;
  ObsCpy(copy.get(), &obstacle);
  const Meanwhile<const Pen*> filling(fillPen, this);
  GeoSetFillLineCb(fillLine);
  GeoSetFillArcCb(fillArc);
  // An index, since adding marks may move the vector's storage. Only the marks from here on are
  // this call's fill.
  const size_t first = artwork.marks.size();
  int interrupted = 0;
  GeoPlotModeOn();
  const int failed = obstacle.kind == kObsCopperPour ? drawfillzone(copy.get(), &interrupted)
                                                     : drawfillarea(copy.get(), &interrupted);
  // Comes before the throw, so that a failed fill does not leave plot mode on.
  GeoPlotModeOff();
  if (failed) throw Refusal(messageText(kNotFilled, NameStr(obstacle.name)));
  for (Mark& mark : std::span(artwork.marks).subspan(first)) mark.isFill = true;
}

void Pen::text(DbText text) const {
  const ScratchStrokes strokes;
  TextGetSegments(&text, strokes.get());
  for (const TextStroke& s : std::span(strokes->stroke, strokes->count))
    line({s.x1, s.y1}, {s.x2, s.y2}, text.strokeWidth);
}

void Pen::drillSymbol(Point at, int halfHole, bool nonPlated) const {
  DbText look;
  const ScratchStrokes strokes;
  // The strokes come relative to the symbol's middle, so each end is moved to the hole.
  GeoDrdSymbol(halfHole, nonPlated, &look, strokes.get());
  for (const TextStroke& s : std::span(strokes->stroke, strokes->count))
    line(moved(at, {s.x1, s.y1}), moved(at, {s.x2, s.y2}), look.strokeWidth);
}

}  // namespace art
