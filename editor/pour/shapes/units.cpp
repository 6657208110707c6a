/*
 * Works out the scale between the board's coordinates and pour units, and turns an obstacle's
 * corners into lines and arcs. The constructor reads the board header once, so the scale stays as
 * it was then. outline() walks the corners and hands arcs to addArcAt(), which appends to the same
 * curves.
 */
#include "editor/pour/shapes/units.h"

#include "zibdb.h"
#include "zibdb/extents.h"

namespace pour {

Units::Units() {
  const dbView& header = boardHeader();
  resolution_ = std::max(int{header.resolution}, 1);
  datum_ = {header.datumX, header.datumY};
  const bool isInch = resolution_ % 30 == 0;
  const int native = isInch ? 480 : 100, coarsest = isInch ? 60 : 10;
  // At most one of the two factors leaves 1. In inches a resolution of 960 gives over_ = 2, and
  // one of 240 gives times_ = 8 / (240 / 60) = 2, so both come to 480.
  if (resolution_ > native) over_ = std::max(resolution_ / (isInch ? 480 : 125), 1);
  if (resolution_ < native) times_ = std::max(8 / std::max(resolution_ / coarsest, 1), 1);
  perMil_ = std::round(1 / header.baseUnitInches * times_ / over_) / 1000;
}

void Units::addArcAt(std::vector<Curve>& curves, const DbCrn* start, bool clockwise) const {
  const Vec from = place(start[0].x, start[0].y), centre = place(start[1].x, start[1].y),
            to = place(start[2].x, start[2].y);
  const double radius = pour::length(from - centre);
  // Whole coordinates seldom put both ends on one circle: a short line makes up for it.
  Vec end = centre + unit(to - centre) * radius;
  if (pour::length(end - to) < kHair) end = to;
  const bool isCircle = start[0].x == start[2].x && start[0].y == start[2].y;
  // Ends within a hair of each other make an arc only when the board has them equal, as a full
  // circle; otherwise a straight line replaces it.
  if (radius > 0 && (isCircle || pour::length(end - from) > kHair)) {
    clockwise ? addArc(curves, end, from, centre, radius)
              : addArc(curves, from, end, centre, radius);
  } else {
    end = from;
  }
  if (end != to) curves.push_back(Curve::line(end, to));
}

std::vector<Curve> Units::outline(const DbObs& obstacle) const {
  std::vector<Curve> curves;
  const bool isCircle = obstacle.flags & kObsCircle && obstacle.cornerCount >= 3;
  for (int i = 1; i < obstacle.cornerCount; ++i) {
    const DbCrn* start = &obstacle.corner[i - 1];
    if (isArcCentre(obstacle.corner, i, obstacle.cornerCount) || (isCircle && i == 1)) {
      if (isCircle || start[0].x != start[2].x || start[0].y != start[2].y)
        addArcAt(curves, start, start[1].flags & kCornerClockwise);
      // Steps over the centre: with it at 1, i goes on to 3 and the next stretch starts at corner
      // 2, the arc's end.
      ++i;
      continue;
    }
    const Vec from = place(start[0].x, start[0].y), to = place(start[1].x, start[1].y);
    if (from != to) curves.push_back(Curve::line(from, to));
  }
  return curves;
}

}  // namespace pour
