// The shape of one obstacle: outlines, areas, circles, grids and what has arcs.
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/canvas.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

using platform::Surface;

/// What cannot be seen costs nothing. An open edit may hold an obstacle whose extents are old.
bool canBeSkipped(const Surface& surface, const DbObs& obstacle) {
  if (printSurface || obstacle.uid == 0 || AltGetDepth() != 0) return false;
  const platform::Rect seen = surface.clipped();
  // The whole width is taken where half would do, so a doubtful shape is drawn: 40 units at a
  // scale of 8 reach 6 pixels.
  const int reach = obstacle.width / UiView->scaleX + 1;
  // The low corner is the left and bottom one. As pixel y grows downwards, low.y is the larger of
  // the two.
  const platform::Point low = pixelOf(obstacle.xMin, obstacle.yMin);
  const platform::Point high = pixelOf(obstacle.xMax, obstacle.yMax);
  return high.x + reach < seen.left || low.x - reach > seen.right || low.y + reach < seen.top ||
         high.y - reach > seen.bottom;
}

/// The kind that decides how an obstacle is drawn.
int drawnKind(const DbObs& obstacle) {
  // An unknown kind is reported, and the obstacle is still drawn, as a track.
  if (obstacle.kind >= kObstacleKinds) {
    ComErrExpect(32071);
    return kObsTrack;
  }
  const bool isArea = obstacle.kind == kObsCopperArea || obstacle.kind == kObsCopperPour;
  // Two corners enclose nothing, so such an area is drawn as a line.
  if (isArea && obstacle.cornerCount == 2) return kObsTrack;
  // Pours fall back to their outline while they are switched off or a sweep runs; copper areas
  // keep their filling.
  const bool isOutline = drawSettings.noPours || isSweepRunning();
  return obstacle.kind == kObsCopperPour && isOutline ? int{kObsTrack} : obstacle.kind;
}

void drawCircle(Surface& surface, const DbObs& obstacle) {
  // The first corner lies on the rim and the second is the centre, so the radius is their
  // distance.
  const DbCrn &rim = obstacle.corner[0], &centre = obstacle.corner[1];
  const int radius = DistPointPoint(rim.x, rim.y, centre.x, centre.y);
  const platform::Rect box = pixelsAround(centre.x, centre.y, radius);
  // The same extra pixel as in drawArc, so a full circle and an arc of equal radius share one rim.
  surface.ellipse(box.left, box.top, box.right + 1, box.bottom + 1);
}

/// Corner i gives the places of row i and column i; kNoCoordinate ends the rows or columns.
void drawGrid(Surface& surface, const DbObs& obstacle) {
  const DbCrn* corner = obstacle.corner;
  int lastX = corner[0].x, lastY = corner[0].y;
  // The last real x and y tell how far the lines run. With x at 0, 10, 20 and y at 0, 5 and then
  // no coordinate, two rows run from x 0 to 20 and three columns from y 0 to 5.
  for (int i = 0; i < obstacle.cornerCount; ++i) {
    if (corner[i].x != kNoCoordinate) lastX = corner[i].x;
    if (corner[i].y != kNoCoordinate) lastY = corner[i].y;
  }
  for (int i = 0; i < obstacle.cornerCount && corner[i].y != kNoCoordinate; ++i)
    drawLine(surface, pixelOf(corner[0].x, corner[i].y), pixelOf(lastX, corner[i].y));
  for (int i = 0; i < obstacle.cornerCount && corner[i].x != kNoCoordinate; ++i)
    drawLine(surface, pixelOf(corner[i].x, corner[0].y), pixelOf(corner[i].x, lastY));
}

void drawCorners(Surface& surface, const DbObs& obstacle, int kind, int mode) {
  PixelRun run;
  for (int i = 0; i < obstacle.cornerCount; ++i)
    run.add(pixelOf(obstacle.corner[i].x, obstacle.corner[i].y));
  const bool isArea = kind == kObsCopperArea || kind == kObsCopperPour;
  const bool isClosed = obstacle.cornerCount > 2 && ObsIsClosed(&obstacle);
  // A closed shape becomes a polygon, but a highlighted area gets just its outline. An area that
  // is not closed is left out in normal and erase mode and appears as a line when highlighted or
  // as a ghost.
  if (isClosed && !(isArea && mode == kDrawHighlight)) {
    FastPolygon(surface, run.points());
  } else if (isClosed || !isArea || (mode != kDrawNormal && mode != kDrawErase)) {
    FastPolyline(surface, run.points());
  }
}

void drawWithArcs(Surface& surface, const DbObs& obstacle) {
  const DbCrn* corner = obstacle.corner;
  const int count = obstacle.cornerCount;
  walkCorners(
      corner, 0, count - 1, count,
      [&](int i) {
        drawLine(surface, pixelOf(corner[i].x, corner[i].y),
                 pixelOf(corner[i + 1].x, corner[i + 1].y));
      },
      [&](int i) { drawArc(surface, &corner[i]); });
}

void selectObstaclePen(const DbObs& obstacle, int kind, int mode) {
  // The colour follows the obstacle's real kind and the filling the drawn one, so a pour shown as
  // an outline keeps the colour of pours.
  const ColorEntry& own = UiView->colors.obstacle(obstacle.kind)[obstacle.layer];
  const uint32_t color = colorFor(mode, own, UiView->colors.highlight[obstacle.layer], 32037);
  const int width = PenWidth(obstacle.width);
  // A ghost of a pour goes on to the pen below, which has no filling in that mode.
  if (kind == kObsCopperPour && mode != kDrawGhost) {
    SelectPenHatch(kPenSolid, width, color, mode);
    return;
  }
  const bool isFilled = isFilledKind(kind) && !isHatched(obstacle);
  SelectPenBrush(kPenSolid, width, color, isFilled && mode != kDrawGhost, mode);
}

}  // namespace

void DrawObsShape(const DbObs* obstacle, int mode) {
  Surface* surface = canvas();
  if (!surface || canBeSkipped(*surface, *obstacle)) return;
  const int kind = drawnKind(*obstacle);
  selectObstaclePen(*obstacle, kind, mode);
  // The circle flag is tested before the arcs. Circles and grids need two corners; with fewer,
  // they fall through to the plain ways.
  if (obstacle->flags & kObsCircle && obstacle->cornerCount > 1) {
    drawCircle(*surface, *obstacle);
  } else if (obstacle->flags & kObsArcs) {
    drawWithArcs(*surface, *obstacle);
  } else if (kind == kObsGrid && obstacle->cornerCount > 1) {
    drawGrid(*surface, *obstacle);
  } else {
    drawCorners(*surface, *obstacle, kind, mode);
  }
}

void ViewDrawObs(const DbObs* obstacle, int mode, int fromTable) {
  if (!canvas()) return;
  // Owner 0 belongs to the board and is drawn where it is. A negative owner is a component, so -7
  // is drawn at component 7; a positive one is a footprint.
  if (obstacle->owner == 0) return DrawObsOutline(obstacle, mode);
  const auto drawAt = [&](int component) {
    DbComp owner;
    fromTable ? CompGet(component, &owner) : void(AltGet(kKindComponent, component, &owner));
    ScratchObs placed;
    ObsCpy(placed.get(), obstacle);
    ObsRotate(placed.get(), owner.x, owner.y, owner.rotation);
    DrawObsOutline(placed.get(), mode);
  };
  if (obstacle->owner < 0) return drawAt(-obstacle->owner);
  if (!drawSettings.editsLibrary) return;
  if (!KindIdValid(kKindFootprint, obstacle->owner)) return;  // new in the open edit
  // One footprint can stand in many places, so its obstacle is drawn once for every component that
  // uses it, each time from a fresh copy.
  for (int id = CompSymNext(0, obstacle->owner); id != 0; id = CompSymNext(id, obstacle->owner))
    drawAt(id);
}
