/*
 * Draws into a block of 32-bit pixels or, with `paper`, through a QPainter handed in from outside.
 * Thin solid shapes on pixels are broken into rows, and row() applies the clip and the raster
 * operation itself; dotted pens, some wide outlines and all that goes to paper are left to the
 * painter. `image` is a view of the same pixels, so both ways can be mixed. Setters only note that
 * something changed, and painter() brings clip, brush and pen up to date, so every use of the
 * painter has to go through it. Drawing methods report the area they may have altered to touch().
 */
#include "platform/surface.h"

#include <QPainterPath>
#include <cmath>
#include <numbers>

#include "platform/qt/application.h"
#include "platform/qt/lines.h"
#include "platform/qt/pixels.h"
#include "platform/qt/polygons.h"
#include "platform/qt/rim.h"
#include "platform/qt/surface_impl.h"

namespace platform {

namespace {

// The top byte of a pixel has to stay 0xFF in this image format.
constexpr uint32_t kOpaque = 0xFF000000;

/// Points per turn and root of the radius that keep a polygon within a quarter pixel of its
/// circle.
constexpr double kPointsPerRoot = 4.5;

constexpr double kScreenDotsPerInch = 96;
constexpr int kHatchPeriod = 8;

constexpr double kTurn = 2 * std::numbers::pi;

// A Colour has red in its lowest byte and a pixel has blue there, so the outer two bytes change
// places: 0x0000FF, a pure red, becomes 0xFFFF0000.
uint32_t toPixel(Colour c) { return kOpaque | (c & 0xFF) << 16 | (c & 0xFF00) | (c >> 16 & 0xFF); }

Colour fromPixel(uint32_t p) { return (p & 0xFF) << 16 | (p & 0xFF00) | (p >> 16 & 0xFF); }

QPainter::CompositionMode modeOf(Rop rop) {
  switch (rop) {
    case Rop::Not:
      return QPainter::RasterOp_NotDestination;
    case Rop::Xor:
      return QPainter::RasterOp_SourceXorDestination;
    case Rop::Or:
      return QPainter::RasterOp_SourceOrDestination;
    case Rop::And:
      return QPainter::RasterOp_SourceAndDestination;
    default:
      return QPainter::CompositionMode_SourceOver;
  }
}

QBrush brushOf(BrushKind kind, Colour colour) {
  switch (kind) {
    case BrushKind::Solid:
      return QBrush(toQt(colour));
    case BrushKind::ForwardDiagonal:
      return QBrush(toQt(colour), Qt::FDiagPattern);
    case BrushKind::BackDiagonal:
      return QBrush(toQt(colour), Qt::BDiagPattern);
    default:
      return QBrush(Qt::NoBrush);
  }
}

Rect ordered(int left, int top, int right, int bottom) {
  return {std::min(left, right), std::min(top, bottom), std::max(left, right),
          std::max(top, bottom)};
}

Rect boundsOf(std::span<const Point> points) {
  // Needs at least one point. A point is a whole pixel, so right and bottom lie one beyond it.
  Rect box{points[0].x, points[0].y, points[0].x + 1, points[0].y + 1};
  for (const Point p : points) box = united(box, {p.x, p.y, p.x + 1, p.y + 1});
  return box;
}

/// Too small to have a round rim.
bool isTiny(const Rect& box) { return box.width() <= 2 || box.height() <= 2; }

/// The same rim as corners of a line, for pens that Qt has to draw.
std::vector<Point> corners(const Rim& rim, double start, double sweep) {
  const double turns = sweep / kTurn;
  // A full turn at a radius of 100 takes 4 + 4.5 * 10 = 49 steps; the 4 keeps small or short arcs
  // from having too few.
  const int steps = 4 + int(kPointsPerRoot * std::sqrt(std::max(rim.rx, rim.ry)) * turns);
  std::vector<Point> points;
  points.reserve(steps + 1);
  for (int i = 0; i <= steps; ++i) {
    const Point p = rim.at(start + sweep * i / steps);
    // On a small rim, neighbouring steps round to the same pixel, which is kept once.
    if (points.empty() || p != points.back()) points.push_back(p);
  }
  return points;
}

}  // namespace

// ---------------------------------------------------------------- pixels and painter

Surface::Impl::Impl(int width, int height, Colour fill) { resize(width, height, fill); }

// Paper has no pixels here: `pixels` stays empty, so code that reads or writes them must ask for
// `paper` first. The painter is borrowed and has to outlive this object.
Surface::Impl::Impl(QPainter& paper, int width, int height)
    : width(width),
      height(height),
      paper(&paper),
      dotsPerPixel(std::max(paper.device()->logicalDpiX() / kScreenDotsPerInch, 1.0)) {
  clipChanged();
}

void Surface::Impl::resize(int newWidth, int newHeight, Colour fill) {
  // With at least one pixel each way, neither the buffer nor the image is ever empty.
  newWidth = std::max(newWidth, 1);
  newHeight = std::max(newHeight, 1);
  std::vector<uint32_t> next(size_t(newWidth) * newHeight, toPixel(fill));
  // Keeps what fits, aligned at the top left; the rest has the fill colour. The constructor comes
  // here with nothing to keep.
  if (!pixels.empty()) {
    const int columns = std::min(width, newWidth);
    for (int y = 0; y < std::min(height, newHeight); ++y)
      std::copy_n(&pixels[size_t(y) * width], columns, &next[size_t(y) * newWidth]);
  }
  // The painter works on `image`, and that on the old buffer, so it has to end before the buffers
  // are swapped. The old pixels live on in `next` until the return, when `image` already views the
  // new ones.
  if (ownPainter.isActive()) ownPainter.end();
  pixels.swap(next);
  width = newWidth;
  height = newHeight;
  image = QImage(reinterpret_cast<uchar*>(pixels.data()), width, height, width * 4,
                 QImage::Format_RGB32);
  clipChanged();
  show({0, 0, width, height});
}

// Works out what may be drawn on, and must follow every change of size, clip or paint area.
// `limits` is the bounding box; while painting, `limitRegion` has the exact shape, and it counts
// only when `limitsAreRect` is false.
void Surface::Impl::clipChanged() {
  limits = {0, 0, width, height};
  if (clipping) limits = intersection(limits, clip);
  limitsAreRect = true;
  if (painting) {
    limitRegion = paintArea & toQt(limits);
    limitsAreRect = limitRegion.rectCount() <= 1;
    limits = limitRegion.isEmpty() ? Rect{} : fromQt(limitRegion.boundingRect());
  }
  clipStale = true;
}

QPainter& Surface::Impl::painter() {
  QPainter& p = paper ? *paper : ownPainter;
  if (!p.isActive()) {
    p.begin(&image);
    // A painter that has just begun knows nothing of the earlier settings, so all of them are due
    // again.
    stale = clipStale = true;
  }
  if (clipStale) {
    if (limitsAreRect) {
      p.setClipRect(toQt(limits.empty() ? Rect{} : limits));
    } else {
      p.setClipRegion(limitRegion);
    }
    clipStale = false;
  }
  if (!stale) return p;
  stale = false;
  // The raster operation plays no part on paper.
  if (!paper) p.setCompositionMode(modeOf(rop));
  p.setBackground(toQt(background));
  p.setBackgroundMode(opaque ? Qt::OpaqueMode : Qt::TransparentMode);
  const bool hatched = brushKind != BrushKind::Solid && brushKind != BrushKind::Hollow;
  // On paper the painter gets no hatched brush; hatchPaper() draws those lines itself.
  p.setBrush(brushOf(paper && hatched ? BrushKind::Hollow : brushKind, ink(brushColour)));
  const QColor line = toQt(ink(penColour));
  if (!hasPen()) {
    p.setPen(Qt::NoPen);
  } else if (isThin()) {
    // A width of 0 is one pixel whatever the scale. On paper a thin line is a third of a screen
    // pixel: at 600 dots per inch that is 6.25 / 3, about two dots.
    const double width = paper ? dotsPerPixel / 3 : 0;
    p.setPen(QPen(line, width, penStyle == PenStyle::Dotted ? Qt::DotLine : Qt::SolidLine));
  } else {
    p.setPen(QPen(line, penWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  }
  return p;
}

void Surface::Impl::hatchPaper(const QPolygon& shape) {
  if (brushKind != BrushKind::ForwardDiagonal && brushKind != BrushKind::BackDiagonal) return;
  QPainter& p = painter();
  const QRect box = shape.boundingRect();
  const int step = std::max(int(kHatchPeriod * dotsPerPixel), 1);
  const int slope = brushKind == BrushKind::ForwardDiagonal ? 1 : -1;
  // Saved and restored, so that the painter still has the clip and pen that painter() believes it
  // set.
  p.save();
  QPainterPath outline;
  outline.addPolygon(shape);
  p.setClipPath(outline, Qt::IntersectClip);
  p.setPen(QPen(toQt(ink(brushColour)), dotsPerPixel / 3));
  // Each line moves sideways by the height of the box on its way down, so the starts reach that
  // far beyond both sides to fill the corners. At 600 dots per inch they are 8 * 6.25 = 50 dots
  // apart.
  for (int x = box.left() - box.height(); x < box.right() + box.height(); x += step)
    p.drawLine(x, box.top(), x + slope * box.height(), box.bottom());
  p.restore();
}

QImage pixelsOnDisplay(const Surface::Impl& s) {
  // Of read-only pixels the toolkit would make a copy before it takes the ratio.
  auto* const pixels = const_cast<uchar*>(reinterpret_cast<const uchar*>(s.pixels.data()));
  // Only a view without a copy: it must not be used once the surface is resized or gone.
  QImage image(pixels, s.width, s.height, s.width * 4, QImage::Format_RGB32);
  image.setDevicePixelRatio(pixelRatio());
  return image;
}

// Draws the pixels from `left` up to but not including `right`, cut to what may be drawn on.
void Surface::Impl::row(int y, int left, int right, Colour colour) {
  if (paper) {
    painter().fillRect(left, y, right - left, 1, toQt(colour));
  } else if (limitsAreRect) {
    rowWithin(limits, y, left, right, colour);
  } else {
    // The rectangles of a region do not overlap, so no pixel is drawn twice and undone under Not
    // or Xor.
    for (const QRect& part : limitRegion) rowWithin(fromQt(part), y, left, right, colour);
  }
}

void Surface::Impl::rowWithin(const Rect& part, int y, int left, int right, Colour colour) {
  left = std::max(left, part.left);
  right = std::min(right, part.right);
  // Has to come before the address is taken, which for a row outside would lie beyond the buffer.
  if (y < part.top || y >= part.bottom || left >= right) return;
  uint32_t* from = &pixels[size_t(y) * width + left];
  uint32_t* const to = from + (right - left);
  const uint32_t pen = toPixel(colour);
  switch (rop) {
    case Rop::Copy:
      std::fill(from, to, pen);
      break;
    case Rop::Not:
      // Inverting clears the top byte, and so does Xor of two opaque pixels; both have to set it
      // again. Or and And keep it, as it is set on both sides.
      for (; from != to; ++from) *from = ~*from | kOpaque;
      break;
    case Rop::Xor:
      for (; from != to; ++from) *from = (*from ^ pen) | kOpaque;
      break;
    case Rop::Or:
      for (; from != to; ++from) *from |= pen;
      break;
    case Rop::And:
      for (; from != to; ++from) *from &= pen;
      break;
  }
}

// Null where nothing may be drawn, so the caller must check before it reads or writes.
uint32_t* Surface::Impl::pixelToDraw(int x, int y) {
  if (paper || !limits.contains({x, y})) return nullptr;
  if (!limitsAreRect && !limitRegion.contains(QPoint(x, y))) return nullptr;
  return &pixels[size_t(y) * width + x];
}

// ---------------------------------------------------------------- lines

void Surface::Impl::line(Point from, Point to) {
  if (!hasPen()) return;
  // Half the pen to each side, and one pixel more for rounding.
  const int reach = penWidth / 2 + 1;
  touch({std::min(from.x, to.x) - reach, std::min(from.y, to.y) - reach,
         std::max(from.x, to.x) + reach + 1, std::max(from.y, to.y) + reach + 1});
  auto drawRow = [&](int y, int left, int right) { row(y, left, right, penColour); };
  if (!paper && penStyle == PenStyle::Solid)
    return isThin() ? visitThinLine(from, to, limits, drawRow)
                    : visitWideLine(from, to, penWidth, limits, drawRow);
  // A line leaves out its end pixel, so one that ends where it starts draws nothing.
  if (from == to) return;
  // The painter draws the last pixel too; it gets back what it had.
  uint32_t* last = pixelToDraw(to.x, to.y);
  const uint32_t kept = last ? *last : 0;
  painter().drawLine(toQt(from), toQt(to));
  if (last) *last = kept;
}

void Surface::moveTo(int x, int y) { impl_->at = {x, y}; }

void Surface::lineTo(int x, int y) {
  impl_->line(impl_->at, {x, y});
  impl_->at = {x, y};
}

void Surface::polyline(std::span<const Point> points) {
  if (points.size() < 2 || !impl_->hasPen()) return;
  if (impl_->canBeDrawnInPieces()) {
    for (size_t i = 1; i < points.size(); ++i) impl_->line(points[i - 1], points[i]);
    return;
  }
  QPolygon line;
  for (const Point p : points) line << toQt(p);
  QPainter& p = impl_->painter();
  const QBrush brush = p.brush();
  p.setBrush(Qt::NoBrush);
  p.drawPolyline(line);
  // Put back, because painter() sets the brush again only after a change and takes this one to be
  // in place.
  p.setBrush(brush);
  const int reach = impl_->penWidth / 2 + 1;
  const Rect box = boundsOf(points);
  impl_->touch({box.left - reach, box.top - reach, box.right + reach, box.bottom + reach});
}

void Surface::arc(int left, int top, int right, int bottom, Point from, Point to) {
  const Rect box = ordered(left, top, right, bottom);
  if (box.empty()) return;
  const Rim rim(box);
  const double start = rim.angle(from.x, from.y);
  // Angles lie between minus and plus half a turn, so the difference can be negative: from 90 to 0
  // degrees gives -90, which becomes 270. Two points on the same ray give 0 and so the whole
  // ellipse.
  double sweep = rim.angle(to.x, to.y) - start;
  if (sweep <= 0) sweep += kTurn;
  Impl& s = *impl_;
  // The pixel-by-pixel rim below is one pixel wide and solid; any other pen follows a line of
  // corners.
  if (s.paper || !s.isThin() || s.penStyle != PenStyle::Solid || isTiny(box)) {
    polyline(corners(rim, start, sweep));
    return;
  }
  const Colour colour = s.penColour;
  // pixel() touches each pixel itself, so nothing is reported for the box.
  rim.visit(clipped(), start, sweep, [&](int x, int y) { pixel(x, y, colour); });
}

// ---------------------------------------------------------------- areas

void Surface::Impl::fillRow(int y, int left, int right) {
  // Hollow must not come here, as it would be hatched like a back diagonal; the callers sort it
  // out.
  if (brushKind == BrushKind::Solid) return row(y, left, right, brushColour);
  const int slope = brushKind == BrushKind::ForwardDiagonal ? 1 : -1;
  const int64_t stripe = hatchOrigin.x + slope * (int64_t(y) - hatchOrigin.y);
  // The distance to the first stripe at or after `left`. With the origin at 0, a forward diagonal,
  // y = 3 and left = 10, it is (3 - 10) % 8 = -7, raised to 1, so pixels 11, 19 and so on are
  // drawn.
  const int64_t ahead = (stripe - left) % kHatchPeriod;
  for (int64_t x = left + (ahead < 0 ? ahead + kHatchPeriod : ahead); x < right; x += kHatchPeriod)
    row(y, int(x), int(x) + 1, brushColour);
}

/// The toolkit hands every fill under a raster operation to other threads.
void Surface::Impl::fillRows(const Rect& r, Colour colour) {
  if (paper) {
    painter().fillRect(toQt(r), toQt(colour));
    return;
  }
  // Cut here as well as in row(), or a rectangle far taller than the surface would cost a turn for
  // each of its rows.
  const int bottom = std::min(r.bottom, limits.bottom);
  for (int y = std::max(r.top, limits.top); y < bottom; ++y) row(y, r.left, r.right, colour);
}

void Surface::Impl::strokeRectangle(const Rect& r) {
  // A rectangle this thin is all outline, and its opposite edges would otherwise meet or overlap.
  if (r.width() <= 2 || r.height() <= 2) return fillRows(r, penColour);
  fillRows({r.left, r.top, r.right, r.top + 1}, penColour);
  fillRows({r.left, r.bottom - 1, r.right, r.bottom}, penColour);
  // The sides leave the corners to the top and bottom rows, as a pixel drawn twice would undo
  // itself under Not and Xor.
  fillRows({r.left, r.top + 1, r.left + 1, r.bottom - 1}, penColour);
  fillRows({r.right - 1, r.top + 1, r.right, r.bottom - 1}, penColour);
}

void Surface::rectangle(int left, int top, int right, int bottom) {
  const Rect box = ordered(left, top, right, bottom);
  if (box.empty()) return;
  Impl& s = *impl_;
  const int reach = s.hasPen() ? s.penWidth / 2 : 0;
  s.touch({box.left - reach, box.top - reach, box.right + reach + 1, box.bottom + reach + 1});
  if (s.hasPen() && (!s.isThin() || s.penStyle == PenStyle::Dotted)) {
    // With a pen, Qt draws the right and bottom edges one pixel beyond the size it is given. A box
    // from 0 to 10 is passed as 9 wide, and its last column is 9.
    s.painter().drawRect(toQt(box).adjusted(0, 0, -1, -1));
    return;
  }
  Rect inside = box;
  // Outline and fill share no pixel, or they would cancel under Not and Xor.
  if (s.hasPen()) {
    s.strokeRectangle(inside);
    inside = {box.left + 1, box.top + 1, box.right - 1, box.bottom - 1};
  }
  if (inside.empty() || s.brushKind == BrushKind::Hollow) return;
  if (s.paper) {
    QPainter& p = s.painter();
    // For a hatched brush this brush is empty and hatchPaper() does the work; for a solid one
    // hatchPaper() returns at once.
    p.fillRect(toQt(inside), p.brush());
    s.hatchPaper(QPolygon(toQt(inside)));
    return;
  }
  const Rect seen = intersection(inside, clipped());
  for (int y = seen.top; y < seen.bottom; ++y) s.fillRow(y, seen.left, seen.right);
}

void Surface::ellipse(int left, int top, int right, int bottom) {
  const Rect box = ordered(left, top, right, bottom);
  if (box.empty()) return;
  if (isTiny(box)) return rectangle(left, top, right, bottom);
  Impl& s = *impl_;
  const Rim rim(box);
  if (s.paper || (s.hasPen() && (!s.isThin() || s.penStyle == PenStyle::Dotted))) {
    polygon(corners(rim, 0, kTurn));
    return;
  }
  s.touch(box);
  const Rect seen = clipped();
  const bool filled = s.brushKind != BrushKind::Hollow;
  if (filled) {
    rim.visitRows(seen, [&](int y, int from, int to) { s.fillRow(y, from, to); });
  }
  // The rows include the rim.
  const bool rimIsFilled = s.brushKind == BrushKind::Solid && s.penColour == s.brushColour;
  // The rim is drawn over rows that already cover it. That is skipped where it would change
  // nothing, and where drawing twice cancels; the ellipse then shows its fill alone.
  if (s.hasPen() && !rimIsFilled && !(filled && s.cancelsItself()))
    rim.visit(seen, 0, kTurn, [&](int x, int y) { s.row(y, x, x + 1, s.penColour); });
}

void Surface::polygon(std::span<const Point> points) {
  if (points.size() < 2) return;
  Impl& s = *impl_;
  const int reach = s.penWidth / 2 + 1;
  const Rect box = boundsOf(points);
  s.touch({box.left - reach, box.top - reach, box.right + reach, box.bottom + reach});
  const bool cancels = s.cancelsItself();
  if (s.paper || (s.hasPen() && !cancels && !s.canBeDrawnInPieces())) {
    QPolygon shape;
    for (const Point p : points) shape << toQt(p);
    // The hatching goes first, so that the outline lies on top of it.
    if (s.paper) s.hatchPaper(shape);
    s.painter().drawPolygon(shape, Qt::OddEvenFill);
    return;
  }
  // The fill comes before the outline, which may cover its edge.
  if (s.brushKind != BrushKind::Hollow) {
    visitPolygonRows(points, clipped(),
                     [&](int y, int left, int right) { s.fillRow(y, left, right); });
  }
  if (!s.hasPen() || cancels) return;
  polyline(points);
  // polyline() leaves the shape open; this is the side back to the first point.
  s.line(points.back(), points.front());
}

void Surface::pixel(int x, int y, Colour colour) {
  Impl& s = *impl_;
  s.row(y, x, x + 1, colour);
  s.touch({x, y, x + 1, y + 1});
}

void Surface::fill(const Rect& area, Colour colour) {
  Impl& s = *impl_;
  QPainter& p = s.painter();
  // A fill replaces what is there whatever the raster operation, though the clip still holds. The
  // mode is set behind the back of painter(), so changed() has to follow for the next caller to
  // get the right one.
  if (!s.paper) p.setCompositionMode(QPainter::CompositionMode_SourceOver);
  p.fillRect(toQt(area), toQt(colour));
  s.changed();
  s.touch(area);
}

// ---------------------------------------------------------------- state

Surface::Surface(int width, int height, Colour fill)
    : impl_(std::make_unique<Impl>(width, height, fill)) {}
Surface::Surface(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
Surface::~Surface() = default;

int Surface::width() const { return impl_->width; }
int Surface::height() const { return impl_->height; }
Rop Surface::rop() const { return impl_->rop; }
Point Surface::position() const { return impl_->at; }

void Surface::rop(Rop rop) {
  // Setting what is already set must not make painter() build its pen and brush again.
  if (rop == impl_->rop) return;
  impl_->rop = rop;
  impl_->changed();
}

void Surface::pen(PenStyle style, int width, Colour colour) {
  Impl& s = *impl_;
  width = std::max(width, 1);
  if (style == s.penStyle && width == s.penWidth && colour == s.penColour) return;
  s.penStyle = style;
  s.penWidth = width;
  s.penColour = colour;
  s.changed();
}

void Surface::brush(BrushKind kind, Colour colour) {
  if (kind == impl_->brushKind && colour == impl_->brushColour) return;
  impl_->brushKind = kind;
  impl_->brushColour = colour;
  impl_->changed();
}

// fillRow() reads this directly, so the painter has nothing to bring up to date.
void Surface::hatchOrigin(Point origin) { impl_->hatchOrigin = origin; }

void Surface::background(Colour colour, bool opaque) {
  if (colour == impl_->background && opaque == impl_->opaque) return;
  impl_->background = colour;
  impl_->opaque = opaque;
  impl_->changed();
}

void Surface::textColour(Colour colour) { impl_->textColour = colour; }

void Surface::clip(const Rect& area) {
  impl_->clip = area;
  impl_->clipping = true;
  impl_->clipChanged();
}

void Surface::unclip() {
  impl_->clipping = false;
  impl_->clipChanged();
}

// The bounding box of what can be drawn on, for skipping work early. With an irregular paint area
// it also holds pixels outside of it, which row() leaves alone.
Rect Surface::clipped() const {
  Rect area = this->area();
  if (impl_->clipping) area = intersection(area, impl_->clip);
  if (impl_->painting) area = intersection(area, fromQt(impl_->paintArea.boundingRect()));
  return area.empty() ? Rect{} : area;
}

// Moves the pixels whatever the clip and raster operation. The uncovered strip keeps its old
// content until it is drawn over, and a shift by the full width or height does nothing.
void Surface::scroll(int dx, int dy) {
  Impl& s = *impl_;
  const int columns = s.width - std::abs(dx), rows = s.height - std::abs(dy);
  if (s.paper || columns <= 0 || rows <= 0 || (dx == 0 && dy == 0)) return;
  // For dx = 3 and dy = -2, reading starts at column 0 of row 2 and writing at column 3 of row 0.
  uint32_t* from = &s.pixels[size_t(std::max(-dy, 0)) * s.width + std::max(-dx, 0)];
  uint32_t* to = &s.pixels[size_t(std::max(dy, 0)) * s.width + std::max(dx, 0)];
  // Rows that are still to be read must not be written yet.
  const bool fromBelow = dy > 0;
  for (int i = 0; i < rows; ++i) {
    const size_t row = size_t(fromBelow ? rows - 1 - i : i) * s.width;
    // In a sideways shift, source and target overlap within the row, which memcpy would not allow.
    std::memmove(to + row, from + row, size_t(columns) * sizeof(uint32_t));
  }
  s.show(area());
}

Colour Surface::pixelAt(int x, int y) const {
  // 0 is also black, so the result alone does not tell a point outside from a black pixel.
  if (impl_->paper || !area().contains({x, y})) return 0;
  return fromPixel(impl_->pixels[size_t(y) * impl_->width + x]);
}

bool Surface::save(const std::string& file) const {
  const Impl& s = *impl_;
  // A view of the pixels for the time of saving. The format follows from the ending of the name,
  // and false comes back when it is unknown or the file cannot be written.
  const QImage image(reinterpret_cast<const uchar*>(s.pixels.data()), s.width, s.height,
                     s.width * 4, QImage::Format_RGB32);
  return image.save(fromText(file));
}

}  // namespace platform
