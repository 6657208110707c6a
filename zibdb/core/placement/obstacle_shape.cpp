// The shape of an obstacle in a caller's buffer: extents, arcs, turning, spare corners.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "zibdb.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/extents.h"
#include "zibdb/scratch.h"

namespace {

Point pointOf(const DbCrn& corner) { return {corner.x, corner.y}; }

bool sameSpot(const DbCrn& a, const DbCrn& b) { return a.x == b.x && a.y == b.y; }

/// Of these the width field is no line width.
bool drawnWithoutWidth(int kind) {
  // The range test depends on the order of the kinds between kObsComponentKeepIn and
  // kObsPlacementOutline.
  return kind == kObsBoardOutline ||
         (kind >= kObsComponentKeepIn && kind <= kObsPlacementOutline) || kind == kObsGroupKeepIn ||
         kind == kObsGroupKeepOut;
}

// Reads the corners on both sides of `centre`, so it must be neither the first nor the last;
// withChords makes sure with isArcCentre.
GeoArc arcAt(const DbObs& obs, int centre) {
  const DbCrn *a = &obs.corner[centre - 1], *c = &obs.corner[centre], *b = &obs.corner[centre + 1];
  GeoArc arc{};
  arc.x1 = a->x, arc.y1 = a->y;
  arc.xc = c->x, arc.yc = c->y;
  arc.x2 = b->x, arc.y2 = b->y;
  arc.flags = c->flags & kCornerArcCentre;
  return arc;
}

/// The corners with each arc as chords that stray from it by `tolerance` at most.
std::vector<DbCrn> withChords(const DbObs& obs, int tolerance) {
  std::vector<DbCrn> out;
  const Scratch<DbObs> pieces;
  for (int i = 0; i < obs.cornerCount; ++i) {
    if (!isArcCentre(obs.corner, i, obs.cornerCount)) {
      out.push_back(obs.corner[i]);
      continue;
    }
    const GeoArc arc = arcAt(obs, i);
    ArcToSeg(tolerance, &arc, pieces.get());
    // The first and last corners of the pieces are left out because corners i - 1 and i + 1 of the
    // obstacle already stand for the ends of the arc. The centre is dropped, and the chords take
    // the width of the corner where the arc starts.
    for (int k = 1; k < pieces->cornerCount - 1; ++k) {
      DbCrn corner{};
      corner.x = pieces->corner[k].x;
      corner.y = pieces->corner[k].y;
      corner.width = obs.corner[i - 1].width;
      out.push_back(corner);
    }
  }
  return out;
}

// Knows horizontal, vertical and 45 degree lines only: (0,0), (1,2), (2,4) gives false. The order
// along the line does not matter, so (0,0), (5,5), (2,2) gives true and the spur to (5,5) can go.
// The 64-bit differences cannot overflow.
bool onOneLine(const DbCrn& a, const DbCrn& b, const DbCrn& c) {
  const int64_t dx1 = int64_t{a.x} - b.x, dx2 = int64_t{a.x} - c.x;
  const int64_t dy1 = int64_t{a.y} - b.y, dy2 = int64_t{a.y} - c.y;
  return (dx1 == 0 && dx2 == 0) || (dy1 == 0 && dy2 == 0) || (dx1 == dy1 && dx2 == dy2) ||
         (dx1 == -dy1 && dx2 == -dy2);
}

/// A corner that went may have left an arc without its end: what follows is a plain corner.
void dropCorner(DbObs* obs, int k) {
  // The deletion moves the next corner into place k, so it is that one whose arc bits are cleared.
  ObsCrnDelete(obs, k);
  if (k < obs->cornerCount) obs->corner[k].flags &= ~kCornerArcCentre;
}

bool dropDoubles(DbObs* obs) {
  bool changed = false;
  for (int i = 0; i < obs->cornerCount - 1; ++i) {
    // The index stays while doubles are found, since the next corner slides into i + 1. Three
    // equal corners in a row thus become one.
    while (i < obs->cornerCount - 1 && sameSpot(obs->corner[i], obs->corner[i + 1])) {
      if (DebugMode) OutFormat("obsReduce: dup corner %d", i);
      dropCorner(obs, i);
      changed = true;
    }
  }
  return changed;
}

// One pass may leave work behind, as the index moves on after a deletion. Corners at x = 0, 1, 2,
// 3, 4 on a level line become 0, 2, 4, and the next pass of ObsReduce leaves 0, 4.
bool dropCollinear(DbObs* obs) {
  bool changed = false;
  for (int i = 0; i < obs->cornerCount - 2; ++i) {
    const DbCrn* c = &obs->corner[i];
    if ((c[0].flags | c[1].flags | c[2].flags) & kCornerArcCentre) continue;
    if (!onOneLine(c[0], c[1], c[2])) continue;
    if (DebugMode) OutFormat("obsReduce: overlap crn %d", i + 1);
    dropCorner(obs, i + 1);
    changed = true;
  }
  return changed;
}

}  // namespace

// Kinds below kObsAnyKind that are not listed count as closed whatever their corners. The others
// need at least three corners, with the last on the first.
int ObsIsClosed(const DbObs* obs) {
  switch (obs->kind) {
    case kObsTrack:
    case 2:
    case 6:
    case kObsComponentOutline:
    case kObsGrid:
      break;
    default:
      if (obs->kind < kObsAnyKind) return 1;
  }
  const int n = obs->cornerCount;
  return n >= 3 && sameSpot(obs->corner[0], obs->corner[n - 1]);
}

void ObsCalcMinMax(DbObs* obs) {
  Extents box;
  if (obs->flags & kObsCircle) {
    // A circle keeps a point of its rim in corner 0 and its centre in corner 1. Centre (100,50),
    // rim (130,50) and a line width of 10 give x from 65 to 135 and y from 15 to 85.
    const DbCrn &rim = obs->corner[0], &centre = obs->corner[1];
    box.add(pointOf(centre));
    box.grow(DistPointPoint(rim.x, rim.y, centre.x, centre.y));
  } else {
    box.addCorners(obs->corner, obs->cornerCount);
  }
  if (!drawnWithoutWidth(obs->kind)) box.grow(obs->width / 2);
  box.storeIn(*obs);
}

void ObsToPoly(DbObs* obs) {
  constexpr double kFinestInches = 0.00005;
  const double inches = requireDb(5245201, __LINE__).header.baseUnitInches;
  // The tolerance is in base units and at least 1: a base unit of 0.001 inch gives 0.05, which
  // truncates to 0.
  int tolerance = std::max(truncated(kFinestInches / inches), 1);
  std::vector<DbCrn> out = withChords(*obs, tolerance);
  // Doubling the tolerance makes the chords coarser until the corners fit. Each try starts again
  // from the untouched obstacle, which is overwritten only at the end.
  while (out.size() > kMaxCorners && tolerance < kNoCoordinate / 2) {
    out = withChords(*obs, tolerance *= 2);
  }
  if (out.size() > kMaxCorners) {  // no room even for quarters: straight from start to end
    out.clear();
    for (int i = 0; i < obs->cornerCount; ++i) {
      if (!isArcCentre(obs->corner, i, obs->cornerCount)) out.push_back(obs->corner[i]);
    }
  }
  std::copy(out.begin(), out.end(), obs->corner);
  obs->cornerCount = int16_t(out.size());
  obs->flags &= ~(kObsArcs | kObsCircle);
}

// Turns about the origin first and shifts afterwards. The corners of an arc or circle include its
// centre and do not show how far it reaches, so its extents are worked out anew.
void ObsRotate(DbObs* obs, int dx, int dy, int angle) {
  Extents box;
  for (int i = 0; i < obs->cornerCount; ++i) {
    DbCrn& corner = obs->corner[i];
    const Point p = turned(pointOf(corner), angle);
    corner.x = clamped(int64_t{p.x} + dx);
    corner.y = clamped(int64_t{p.y} + dy);
    box.add(pointOf(corner));
  }
  box.storeIn(*obs);
  if (obs->flags & (kObsArcs | kObsCircle)) ObsCalcMinMax(obs);
}

// Copies only the corners in use, and the two obstacles may overlap. One corner above kMaxCorners
// is allowed because ObsReduce can add a closing one.
int ObsCpy(DbObs* to, const DbObs* from) {
  const int n = from->cornerCount;
  if (n < 0 || n > kMaxCorners + 1) ComErrInt(21537, n);
  std::memmove(to, from, obstacleSize(n));
  return n;
}

void ObsCrnDelete(DbObs* obs, int k) {
  const int n = obs->cornerCount;
  if (k < 0 || k >= n) ComErrInt(26425, k);
  std::copy(obs->corner + k + 1, obs->corner + n, obs->corner + k);
  --obs->cornerCount;
}

void ObsReduce(DbObs* obs) {
  if (obs->flags & kObsCircle) return;
  const int n = obs->cornerCount;
  // Adds a corner only to kinds that are closed by definition; for the rest ObsIsClosed already
  // demands equal ends.
  if (ObsIsClosed(obs) && n > 0 && n <= kMaxCorners &&
      !sameSpot(obs->corner[0], obs->corner[n - 1])) {
    DbCrn& closing = obs->corner[obs->cornerCount++];
    closing = {};
    closing.x = obs->corner[0].x;
    closing.y = obs->corner[0].y;
  }
  bool changed = true;
  // Dropping one sort of corner can expose the other, so both run until neither finds anything. It
  // ends because every change removes a corner.
  while (changed) {
    changed = dropDoubles(obs);
    changed |= dropCollinear(obs);
  }
}

// Corner k + 1 goes in as a point on the arc and comes out as its centre. From (-100,0), (0,100),
// (100,0) it becomes (0,0), marked clockwise.
void ArcObsAdd(DbObs* obs, int k) {
  if (k < 0 || k + 2 >= obs->cornerCount) ComErrInt(26425, k);
  DbCrn* corner = &obs->corner[k];
  const ArcFit arc = arcThrough(pointOf(corner[0]), pointOf(corner[1]), pointOf(corner[2]));
  corner[1].flags &= ~kCornerArcCentre;
  if (!arc.direction) return;  // on one line: the corners stay as they are
  corner[1].x = arc.centre.x;
  corner[1].y = arc.centre.y;
  corner[1].flags |= arc.direction;
  obs->flags |= kObsArcs;
}
