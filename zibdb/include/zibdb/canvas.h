// What all drawing routines share: where they draw, how the board maps to pixels, which colour a
// thing has, and the walk along corners with their arcs.
#pragma once

#include "platform/surface.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawing.h"
#include "zibdb/numbers.h"
#include "zibdb/obstacle_kinds.h"

/// Where to draw: prepared, and without the drag box. Null: there is no view to draw in.
platform::Surface* canvas();

/// Base units in a length, without the fraction.
int fromInches(double inches);

// ---------------------------------------------------------------- mapping

/// No pixel is farther away: beyond, lines are not clipped correctly any more.
constexpr int kFarPixel = 100'000'000;

/// Rounds down, also left of and below the view, so that a scrolled picture fits a new one.
inline int pixelsFrom(int origin, int value, int scale) {
  const int64_t distance = int64_t{value} - origin;
  const int64_t pixels = distance >= 0 ? distance / scale : -((scale - 1 - distance) / scale);
  return int(std::clamp<int64_t>(pixels, -kFarPixel, kFarPixel));
}

inline platform::Point pixelOf(int x, int y) {
  const ViewRecord& view = *UiView;
  return {pixelsFrom(view.originX, x, view.scaleX),
          view.clientHeight - pixelsFrom(view.originY, y, view.scaleY)};
}

/// The pixels between two opposite corners, at least one either way.
platform::Rect pixelBox(int x0, int y0, int x1, int y1);
platform::Rect pixelsAround(int x, int y, int reach);  ///< those of a square

// ---------------------------------------------------------------- colours

/// On a grey background ghosts are drawn by Xor: inverting grey gives grey again.
constexpr bool isMiddleGrey(uint32_t rgb) { return rgb == 0x7F7F7F || rgb == 0xC0C0C0; }

/// Makes the underlay anew when what it was made from has changed.
void refreshUnderlay();

inline bool isGreyView() { return Ui->flags & kWinGrey; }

/// What a shown thing is drawn in: its own colour, or the one that mode and view ask for. Other
/// modes than ghost, normal, erase and highlight are fatal with `error`.
uint32_t colorFor(int mode, const ColorEntry& own, const ColorEntry& highlight, int error);

// ---------------------------------------------------------------- areas

inline bool isHatched(const DbObs& obstacle) {
  return obstacle.fill == kFillHatched || obstacle.fill == kFillCrossHatched;
}

// ---------------------------------------------------------------- corners

/// Calls line(i) for every straight piece from corner i to i + 1, and arc(i) for every arc from
/// corner i round the next one to i + 2.
template <class Line, class Arc>
void walkCorners(const DbCrn* corner, int first, int last, int count, Line line, Arc arc) {
  for (int i = first; i < last;) {
    if (i + 2 < count && isArc(corner[i + 1])) {
      arc(i);
      i += 2;
    } else {
      line(i);
      ++i;
    }
  }
}

/// Draws the arc from start[0] round start[1] to start[2] with the pen and goes on from its end.
void drawArc(platform::Surface& surface, const DbCrn* start);

// Tracks, outlines and pads are drawn by these. A surface has thick lines with round ends and
// discs of its own that are fast enough, at any zoom.
inline void FastMoveTo(platform::Surface& surface, int x, int y) { surface.moveTo(x, y); }
inline void FastLineTo(platform::Surface& surface, int x, int y) { surface.lineTo(x, y); }
inline void FastPolyline(platform::Surface& surface, std::span<const platform::Point> points) {
  surface.polyline(points);
}
inline void FastPolygon(platform::Surface& surface, std::span<const platform::Point> points) {
  surface.polygon(points);
}
void DrawDisc(platform::Surface& surface, platform::Point centre,
              int diameter);  ///< at least a pixel

inline void drawLine(platform::Surface& surface, platform::Point from, platform::Point to) {
  FastMoveTo(surface, from.x, from.y);
  FastLineTo(surface, to.x, to.y);
}

/// A closed or open run of corners in pixels.
class PixelRun {
 public:
  void add(platform::Point p) { point_[count_++] = p; }
  std::span<const platform::Point> points() const { return {point_, size_t(count_)}; }

 private:
  int count_ = 0;
  platform::Point point_[kMaxCorners + 1];
};
