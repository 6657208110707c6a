// Obstacles as the editor draws them: copper areas and pours by their computed fills, the rest as
// plain shapes.
//
// The pour module hands a fill over piece by piece. Meanwhile nothing else is filled: a window that
// is painted from inside a fill shows its other pours at the next paint.
#include <cstdlib>

#include "editor/base/preferences.h"
#include "editor/pour/pour.h"
#include "editor/shell/scopes.h"
#include "editor/views/graphic_view.h"
#include "editor/views/hatching.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

/// How the obstacle that is being filled is drawn.
struct Fill {
  bool running = false;
  bool asked = false;  ///< whether the person wants the quick display
  uint32_t color = 0;
  int mode = kDrawNormal;
  platform::Rect seen{};
  int penWidth = -1;  ///< of the pen that is selected, on the board
};
Fill fill;

// ---------------------------------------------------------------- pieces of a fill

/// Rounded up: the strokes of a solid fill must touch at every zoom.
void selectFillPen(int width) {
  if (std::exchange(fill.penWidth, width) == width) return;
  const int scale = UiView->scaleX;
  SelectPenBrush(kPenSolid, int((int64_t{width} + scale - 1) / scale), fill.color, 1, fill.mode);
}

/// No stroke of a fill leaves the box of its ends by more than half its width.
bool canBeSeen(platform::Point from, platform::Point to, int width) {
  constexpr int kRounding = 2;
  const int reach = width / UiView->scaleX / 2 + kRounding;
  return std::min(from.x, to.x) < fill.seen.right + reach &&
         std::max(from.x, to.x) >= fill.seen.left - reach &&
         std::min(from.y, to.y) < fill.seen.bottom + reach &&
         std::max(from.y, to.y) >= fill.seen.top - reach;
}

/// From afar most strokes end in the pixel where they begin, and a thin pen leaves nothing of them.
void drawStroke(platform::Point from, platform::Point to, int width) {
  if (from == to && width <= UiView->scaleX) return;
  platform::Surface* surface = canvas();
  if (!surface || !canBeSeen(from, to, width)) return;
  selectFillPen(width);
  drawLine(*surface, from, to);
}

int FillSegCallback(int x1, int y1, int x2, int y2, int width) {
  drawStroke(pixelOf(x1, y1), pixelOf(x2, y2), width);
  return 0;
}

/// The direction of the second point from the first, 0 for equal points.
int PointAngle(int x1, int y1, int x2, int y2) {
  if (x1 == x2 && y1 == y2) return 0;
  return DbCalcAngle(x2 - x1, y2 - y1);
}

/// Always the shorter way round.
int FillArcCallback(int x1, int y1, int xCentre, int yCentre, int x2, int y2, int, int width) {
  constexpr int kCircle = 360, kDegree = kFullTurn / kCircle;
  constexpr int kStraightPixels = 3;  ///< no bend shows in so few
  const platform::Point from = pixelOf(x1, y1), to = pixelOf(x2, y2);
  if (std::abs(to.x - from.x) <= kStraightPixels && std::abs(to.y - from.y) <= kStraightPixels)
    return drawStroke(from, to, width), 0;
  platform::Surface* surface = canvas();
  if (!surface || !canBeSeen(from, to, width)) return 0;
  selectFillPen(width);
  const int first = PointAngle(xCentre, yCentre, x1, y1) / kDegree;
  const int second = PointAngle(xCentre, yCentre, x2, y2) / kDegree;
  if (first == second) {
    drawLine(*surface, from, to);
    return 0;
  }
  DbCrn arc[3] = {};
  arc[0].x = x1;
  arc[0].y = y1;
  arc[1].x = xCentre;
  arc[1].y = yCentre;
  arc[1].flags = kCornerCounterClockwise;
  arc[2].x = x2;
  arc[2].y = y2;
  if ((second - first + kCircle) % kCircle > kCircle / 2) std::swap(arc[0], arc[2]);
  drawArc(*surface, arc);
  return 0;
}

// ---------------------------------------------------------------- filled areas and pours

bool isSkeleton() { return drawSettings.fastPours || drawSettings.editsLibrary; }

/// The outline, and within it what its brush gives. A brush needs corners to hold on to.
void drawBrushed(const DbObs& obstacle, int mode) {
  ScratchObs polygon;
  ObsCpy(polygon.get(), &obstacle);
  if (polygon->flags & kObsArcs && !(polygon->flags & kObsCircle)) ObsToPoly(polygon.get());
  DrawObsShape(polygon.get(), mode);
}

/// The person has given up waiting for a fill, and with it for the rest of the picture.
void offerFastFill() {
  if (std::exchange(fill.asked, true) || !UAskYesNo(LangStr(texts::area_drawing::kAskFastFill)))
    return;
  prefs.fastPour = 1;
  drawSettings.fastPours = true;
  platform::invalidate(UiView->window);
}

void drawFill(const DbObs& obstacle, int mode) {
  if (fill.running) return;
  const ColorEntry& own = UiView->colors.obstacle(obstacle.kind)[obstacle.layer];
  fill.color = colorFor(mode, own, UiView->colors.highlight[obstacle.layer], 32037);
  fill.mode = mode;
  fill.penWidth = -1;
  fill.seen = canvas()->clipped();
  int interrupted = 0;
  {
    const Meanwhile<bool> filling(fill.running, true);
    ScratchObs copy;
    ObsCpy(copy.get(), &obstacle);
    GeoSetFillLineCb(FillSegCallback);
    GeoSetFillArcCb(FillArcCallback);
    UClearKeyStates();
    obstacle.kind == kObsCopperPour ? drawfillzone(copy.get(), &interrupted)
                                    : drawfillarea(copy.get(), &interrupted);
  }
  if (interrupted == 1) offerFastFill();
}

void drawPour(const DbObs& pour, int mode) {
  const bool isOutline = drawSettings.noPours || isSweepRunning();
  if (isOutline || mode == kDrawGhost) return DrawObsShape(&pour, mode);
  if (isSkeleton()) {
    fill.asked = false;
    return drawBrushed(pour, mode);
  }
  drawFill(pour, mode);
}

void drawArea(const DbObs& area, int mode) {
  if (mode == kDrawGhost) return DrawObsShape(&area, mode);
  if (area.uid != 0 && !drawSettings.editsLibrary) return drawFill(area, mode);
  const bool isPlain = area.fill == kFillSolid && !(area.flags & kObsArcs);
  isPlain ? DrawObsShape(&area, mode) : DrawObsHatch(&area, mode);
}

/// Loose vias, and loose tracks that are named after their net, look like those of a connection. 0:
/// it is neither.
int DrawObsAsConn(const DbObs& obstacle, int mode) {
  const int net = NetFind(NameStr(obstacle.name));
  if (net == 0 && obstacle.corner[0].via == 0) return 0;
  ScratchConn connection;
  DbDefault(kKindConnection, connection.get(), 0);
  connection->net = static_cast<int16_t>(net);
  connection->flags = obstacle.trackFlags;
  connection->cornerCount = obstacle.cornerCount;
  std::copy_n(obstacle.corner, obstacle.cornerCount, connection->corner);
  if (mode == kDrawGhost) {
    DrawOneConn(connection.get());
  } else {
    const bool erase = mode != kDrawNormal && mode != kDrawHighlight;
    DrawConnPart(connection.get(), erase, 0, obstacle.cornerCount - 1, mode == kDrawHighlight);
  }
  return 1;
}

}  // namespace

void DrawObsFill(const DbObs* obstacle, int mode) {
  if (!canvas()) return;
  if (obstacle->kind == kObsTrack && obstacle->flags & kObsLooseTrack &&
      DrawObsAsConn(*obstacle, mode))
    return;
  const bool hasArea = obstacle->cornerCount != 2;
  if (obstacle->kind == kObsCopperPour && hasArea) return drawPour(*obstacle, mode);
  if (obstacle->kind == kObsCopperArea && hasArea) return drawArea(*obstacle, mode);
  DrawObsShape(obstacle, mode);
}
