// Arcs as straight pieces, and the box around an arc.
#include <algorithm>
#include <cmath>
#include <utility>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/extents.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

constexpr double kPieceInInches = 0.008;

int angleFrom(Point centre, Point p) {
  const Point way = wayBetween(centre, p);
  return DbCalcAngle(way.x, way.y);
}

void setCorner(DbObs& out, int index, Point p) {
  out.corner[index].x = p.x;
  out.corner[index].y = p.y;
}

/// The ends of an arc, counter-clockwise from the first. One without a direction of its own takes
/// the shorter way.
struct Ends {
  Point first, last;

  explicit Ends(const GeoArc& arc) : first{arc.x1, arc.y1}, last{arc.x2, arc.y2} {
    const int turn = DistCounterClock(arc.xc, arc.yc, arc.x1, arc.y1, arc.x2, arc.y2);
    // A flagged arc follows its clockwise bit. Otherwise the turn decides: from (0, 1) to (1, 0)
    // about the origin it is -1, so the ends are swapped and the quarter runs from (1, 0) to (0,
    // 1). At exactly half a turn nothing is swapped.
    if (arc.flags & kCornerArcCentre ? arc.flags & kCornerClockwise : turn < 0)
      std::swap(first, last);
  }
};

/// The angle between two corners: as near to 8 mils along the arc as gives at most 1000 of them;
/// 0 when the arc is too small to be divided.
int pieceAngle(int radius, int sweep) {
  // The wanted length in base units; a database must be open.
  const double piece = kPieceInInches / activeDb->header.baseUnitInches;
  double scale = 1;
  bool wasZero = false;
  while (true) {
    // The angle of a piece standing at right angles to the radius, which is close to the angle it
    // spans. Radius 10000 and a piece of 800 give 274; a quarter turn of 5400 then falls into 19
    // whole steps, and 274 is taken.
    const int angle = DbCalcAngle(radius, truncated(scale * piece));
    if (angle == 0) {
      // The piece spans less than the smallest angle, so a longer one is tried.
      ++scale;
      wasZero = true;
    } else if (angle < sweep / 2) {
      if (sweep / angle < kMaxCorners) return angle;
      ++scale;
    } else {
      // A shorter piece gave angle 0 before and this one is too coarse for the sweep. Without this
      // stop the scale could go up and down forever.
      if (wasZero) return 0;
      scale /= 10;
    }
  }
}

/// Into how many pieces a quarter turn falls so that none is further than `tolerance` off.
int piecesPerQuarter(int radius, int tolerance) {
  // With a tolerance of 0 or more this also catches radius 0, which is divided by below.
  if (tolerance >= radius) return 1;
  constexpr double kMostPieces = 91;
  // The middle of a straight piece is radius * (1 - cos(half its angle)) off the circle; this
  // solves for that half angle. Radius 1000 and tolerance 10 give 0.1415, and pi / 4 over that is
  // 5.5, so 6 pieces. Tolerance 0 makes the quotient infinite, which kMostPieces caps before the
  // cast.
  const double halfPiece = std::acos(1 - double(std::max(tolerance, 0)) / radius);
  return int(std::min(std::ceil(std::numbers::pi / 4 / halfPiece), kMostPieces));
}

/// The first quarter is computed, the others are its exact turns.
void circleToSeg(int pieces, int radius, Point centre, Point start, DbObs& out) {
  const int angle = angleFrom(centre, start);
  out.cornerCount = int16_t(4 * pieces + 1);
  for (int i = 1; i <= pieces; ++i) {
    const Point p = turned({radius, 0}, angle + kQuarterTurn * i / pieces);
    setCorner(out, i, moved(centre, p));
    setCorner(out, i + pieces, moved(centre, {-p.y, p.x}));
    setCorner(out, i + 2 * pieces, moved(centre, {-p.x, -p.y}));
    setCorner(out, i + 3 * pieces, moved(centre, {p.y, -p.x}));
  }
  // Written after the loop, over its last computed corner, so that the outline closes on the very
  // point given.
  setCorner(out, 0, start);
  setCorner(out, 4 * pieces, start);
}

}  // namespace

// Tests only the direction of the point from the centre, not its distance. Being on an end's
// direction counts as within.
int ArcInSpan(int px, int py, const GeoArc* arc) {
  if (arc->x1 == arc->x2 && arc->y1 == arc->y2) return 1;
  Point start{arc->x1, arc->y1}, end{arc->x2, arc->y2};
  if (arc->flags & kCornerClockwise) std::swap(start, end);
  const int fromStart = DistCounterClock(arc->xc, arc->yc, start.x, start.y, px, py);
  const int fromEnd = DistCounterClock(arc->xc, arc->yc, end.x, end.y, px, py);
  // Needs the flag: without a direction of its own an arc is never taken as longer than half a
  // turn.
  const bool isAboveHalf = (arc->flags & kCornerArcCentre) &&
                           DistCounterClock(arc->xc, arc->yc, start.x, start.y, end.x, end.y) < 0;
  // Over half a turn, passing either limit is enough; up to half, both must hold. For three
  // quarters from (10, 0) counter-clockwise to (0, -10), the point (-5, 5) is past the start and
  // counts, while (5, -5) fails both tests.
  if (isAboveHalf) return fromStart >= 0 || fromEnd <= 0;
  return fromStart == 0 || fromEnd == 0 || (fromStart > 0 && fromEnd < 0);
}

// Corners run counter-clockwise whatever the arc's direction, so for a clockwise arc they start at
// its second end. ArcToSeg keeps the arc's own order instead.
void DecomposeArc(const GeoArc* arc, DbObs* corners) {
  requireDb(5263201, 98);
  const Ends ends(*arc);
  const Point centre{arc->xc, arc->yc};
  int start = angleFrom(centre, ends.first);
  int end = angleFrom(centre, ends.last);
  // Carries an arc over angle 0: from 16200 to 5400 becomes 16200 to 27000, a sweep of 10800.
  if (end < start) end += kFullTurn;
  if (end == start) start = 0, end = kFullTurn;
  const int radius = DistPointPoint(centre.x, centre.y, ends.first.x, ends.first.y);
  const int step = pieceAngle(radius, end - start);
  // Too small to divide: a single straight piece between the ends.
  if (step == 0) {
    if (DebugMode) OutStr("DecomposeArc: Infinite loop");
    corners->cornerCount = 2;
    setCorner(*corners, 0, ends.first);
    setCorner(*corners, 1, ends.last);
    return;
  }
  int count = 0, angle = start;
  // Stops short of `end`; the last corner is added below from the arc's own end.
  for (; angle < end; angle += step) {
    Point p{radius, 0};
    ArcRotate(&p.x, &p.y, normalisedAngle(angle));
    setCorner(*corners, count++, moved(centre, p));
  }
  // Angles are too coarse to hit the ends of a large arc.
  const bool isCircle = ends.first == ends.last;
  if (!isCircle) setCorner(*corners, 0, ends.first);
  // A circle closes at angle 0, where its first corner was computed.
  setCorner(*corners, count++, isCircle ? moved(centre, {radius, 0}) : ends.last);
  corners->cornerCount = int16_t(count);
}

// Corners run from the first end to the second in the arc's own direction, and no piece should
// stray further than `tolerance` from the arc, up to the limit in piecesPerQuarter.
void ArcToSeg(int tolerance, const GeoArc* arc, DbObs* corners) {
  const Point centre{arc->xc, arc->yc}, start{arc->x1, arc->y1}, end{arc->x2, arc->y2};
  const double dx = double(start.x) - centre.x, dy = double(start.y) - centre.y;
  const int radius = truncated(std::sqrt(dx * dx + dy * dy));
  const int perQuarter = piecesPerQuarter(radius, tolerance);
  if (start == end) {
    circleToSeg(perQuarter, radius, centre, start, *corners);
    return;
  }
  const int angle = angleFrom(centre, start);
  // Positive is counter-clockwise. The flags correct the sign: from 16200 to 0 counter-clockwise
  // is -16200 + 21600 = 5400. With neither flag the plain difference of the angles stands.
  int sweep = angleFrom(centre, end) - angle;
  if (sweep < 0 && (arc->flags & kCornerCounterClockwise)) sweep += kFullTurn;
  if (sweep > 0 && (arc->flags & kCornerClockwise)) sweep -= kFullTurn;

  const int turn = std::abs(sweep);
  // Exactly one or two quarters are taken as they are; anything else gets one more, so 6000 counts
  // as 2 and a sweep of 0 as 1. The count is therefore at least 1.
  const int quarters = turn % kQuarterTurn == 0 && turn <= 2 * kQuarterTurn && turn > 0
                           ? turn / kQuarterTurn
                           : turn / kQuarterTurn + 1;
  const int pieces = perQuarter * quarters;
  if (pieces < 1) ComErrInt(5241032, 124);
  corners->cornerCount = int16_t(pieces + 1);
  for (int i = 1; i < pieces; ++i) {
    // Multiplied before dividing, so that the rounding does not add up from corner to corner.
    const Point p = turned({radius, 0}, angle + sweep * i / pieces);
    setCorner(*corners, i, moved(centre, p));
  }
  setCorner(*corners, 0, start);
  setCorner(*corners, pieces, end);
}

// The ends go in counter-clockwise order, already corrected for the arc's direction. The return
// value repeats *xMax.
int DistArcExtent(const GeoArc* arc, int* xMin, int* yMin, int* xMax, int* yMax) {
  requireDb(5263211, 1027);
  const Ends ends(*arc);
  Extents box;
  box.addArc(ends.first, {arc->xc, arc->yc}, ends.last, false);
  *xMin = box.xMin, *yMin = box.yMin, *xMax = box.xMax, *yMax = box.yMax;
  return box.xMax;
}

void ArcOut(const GeoArc* arc, const char* title) {
  // Four BaseToStr texts are in use at once here, so MemStr has to supply that many different
  // buffers before one comes round again.
  OutFormat("%s: pnt1 [%s,%s], pnt2 [%s,%s]", title, BaseToStr(arc->x1), BaseToStr(arc->y1),
            BaseToStr(arc->x2), BaseToStr(arc->y2));
  OutFormat("%s: center [%s,%s], dir %d", title, BaseToStr(arc->xc), BaseToStr(arc->yc),
            int{arc->flags});
}
