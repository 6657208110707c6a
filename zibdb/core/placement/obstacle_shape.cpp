// The shape of an obstacle in a caller's buffer: extents, arcs, turning, spare corners.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "zibdb.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/extents.h"
#include "zibdb/scratch.h"

namespace {

Point pointOf(const DbCrn& corner) { return {corner.x, corner.y}; }

bool sameSpot(const DbCrn& a, const DbCrn& b) { return a.x == b.x && a.y == b.y; }

/// Of these the width field is no line width.
bool drawnWithoutWidth(int kind) {
  return kind == kObsBoardOutline ||
         (kind >= kObsComponentKeepIn && kind <= kObsPlacementOutline) || kind == kObsGroupKeepIn ||
         kind == kObsGroupKeepOut;
}

GeoArc arcAt(const DbObs& obs, int centre) {
  const DbCrn *a = &obs.corner[centre - 1], *c = &obs.corner[centre], *b = &obs.corner[centre + 1];
  GeoArc arc{};
  arc.x1 = a->x, arc.y1 = a->y;
  arc.xc = c->x, arc.yc = c->y;
  arc.x2 = b->x, arc.y2 = b->y;
  arc.flags = c->flags & kCornerArcCentre;
  return arc;
}

double arcLength(const GeoArc& arc, double radius) {
  int sweep =
      DbCalcAngle(arc.x2 - arc.xc, arc.y2 - arc.yc) - DbCalcAngle(arc.x1 - arc.xc, arc.y1 - arc.yc);
  if (sweep < 0 && arc.flags == kCornerCounterClockwise) sweep += kFullTurn;
  if (sweep > 0 && arc.flags == kCornerClockwise) sweep -= kFullTurn;
  if (sweep == 0) sweep = kFullTurn;
  return radius * 2 * std::numbers::pi * std::abs(sweep) / kFullTurn;
}

/// A length of the straight pieces with which all arcs should fit into a record.
int pieceLength(const DbObs& obs, int resolution) {
  double length = 0, largestRadius = 0;
  for (int i = 1; i < obs.cornerCount - 1; ++i) {
    if (!isArcCentre(obs.corner, i, obs.cornerCount)) continue;
    const GeoArc arc = arcAt(obs, i);
    const double radius = std::hypot(double(arc.x2) - arc.xc, double(arc.y2) - arc.yc);
    largestRadius = std::max(largestRadius, radius);
    length += arcLength(arc, radius);
  }
  int64_t piece = std::max(resolution, 1);
  while (obs.cornerCount + length / double(piece) >= kMaxCorners && double(piece) < largestRadius) {
    piece *= 2;
  }
  return clamped(piece);
}

bool onOneLine(const DbCrn& a, const DbCrn& b, const DbCrn& c) {
  const int64_t dx1 = int64_t{a.x} - b.x, dx2 = int64_t{a.x} - c.x;
  const int64_t dy1 = int64_t{a.y} - b.y, dy2 = int64_t{a.y} - c.y;
  return (dx1 == 0 && dx2 == 0) || (dy1 == 0 && dy2 == 0) || (dx1 == dy1 && dx2 == dy2) ||
         (dx1 == -dy1 && dx2 == -dy2);
}

/// A corner that went may have left an arc without its end: what follows is a plain corner.
void dropCorner(DbObs* obs, int k) {
  ObsCrnDelete(obs, k);
  if (k < obs->cornerCount) obs->corner[k].flags &= ~kCornerArcCentre;
}

bool dropDoubles(DbObs* obs) {
  bool changed = false;
  for (int i = 0; i < obs->cornerCount - 1; ++i) {
    while (i < obs->cornerCount - 1 && sameSpot(obs->corner[i], obs->corner[i + 1])) {
      if (DebugMode) OutFormat("obsReduce: dup corner %d", i);
      dropCorner(obs, i);
      changed = true;
    }
  }
  return changed;
}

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
  const int n = obs->cornerCount;
  const int piece = pieceLength(*obs, requireDb(5245201, __LINE__).header.resolution);
  std::vector<DbCrn> out;
  out.reserve(kMaxCorners + 1);
  Scratch<DbObs> pieces;
  for (int i = 0; i < n; ++i) {
    if (!isArcCentre(obs->corner, i, n)) {
      out.push_back(obs->corner[i]);
      continue;
    }
    const GeoArc arc = arcAt(*obs, i);
    ArcToSeg(piece, &arc, pieces.get());
    const int between = pieces->cornerCount - 2;
    // What does not fit stays the straight way from start to end.
    if (int(out.size()) + between + (n - 1 - i) > kMaxCorners + 1) continue;
    for (int k = 1; k <= between; ++k) {
      DbCrn corner{};
      corner.x = pieces->corner[k].x;
      corner.y = pieces->corner[k].y;
      corner.width = obs->corner[i - 1].width;
      out.push_back(corner);
    }
  }
  std::copy(out.begin(), out.end(), obs->corner);
  obs->cornerCount = int16_t(out.size());
  obs->flags &= ~(kObsArcs | kObsCircle);
}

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
  if (ObsIsClosed(obs) && n > 0 && n <= kMaxCorners &&
      !sameSpot(obs->corner[0], obs->corner[n - 1])) {
    DbCrn& closing = obs->corner[obs->cornerCount++];
    closing = {};
    closing.x = obs->corner[0].x;
    closing.y = obs->corner[0].y;
  }
  bool changed = true;
  while (changed) {
    changed = dropDoubles(obs);
    changed |= dropCollinear(obs);
  }
}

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
