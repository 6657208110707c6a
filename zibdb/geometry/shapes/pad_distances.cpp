// Distances to the pads of placed components.
//
// A pad that stands square on the board is measured exactly. A turned one is measured by turning
// what is measured against it back about the pad's point; segments and rectangles then see
// the box for an oblong pad, and a rectangle is seen as its diagonal.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kNoPad = 134217727;

/// What the three calls report for the same faults.
struct Codes {
  int noDatabase, place;
  int component, exactShape, turnedShape;
};
constexpr Codes kPointCodes{5261201, 56, 5261050, 5261098, 5261018};
constexpr Codes kSegmentCodes{5261211, 194, 5261051, 5261048, 5261049};
constexpr Codes kRectCodes{5261231, 395, 5261052, 5261248, 5261249};

bool isRound(int shape) {
  return shape == kShapeRound || shape == kShapeThermal || shape == kShapeAnnulus;
}

struct Pad {
  Point at;
  int padstack;
  PadRect box;  ///< turned by quarter turns only

  bool isExact() const { return box.angle == 0 || box.shape == kShapeNone || isRound(box.shape); }
  int radius() const { return (box.xMax - box.xMin) / 2; }

  /// An oblong pad is all that lies within `half` of its core line.
  int half() const { return std::min(box.xMax - box.xMin, box.yMax - box.yMin) / 2; }
  PadRect core() const {
    PadRect core = box;
    core.xMin += half(), core.yMin += half(), core.xMax -= half(), core.yMax -= half();
    return core;
  }
};

Pad padOf(int component, int pin, int layer, const Codes& codes) {
  const int count = requireDb(codes.noDatabase, codes.place).header.componentCount;
  if (component < 1 || component > count) ComErrInt(codes.component, component);
  DbSymPad at;
  Pad pad;
  CompPadLoc(component, pin, layer, &at, &pad.box);
  pad.at = {at.x, at.y};
  pad.padstack = at.padstack;
  return pad;
}

/// A pad's box as it is without its turn, and the way from the board into that.
struct TurnedBox {
  Point at, centre;
  PadRect box;
  double cosine, sine;

  TurnedBox(const Pad& pad, int layer, const Codes& codes) {
    if (pad.box.shape < kShapeSquare || pad.box.shape > kShapeOval) {
      ComErrInt(codes.turnedShape, pad.box.shape);
    }
    DbThruLev shape;
    ThruGetLev(pad.padstack, layer, &shape);
    at = pad.at;
    box = pad.box;
    box.xMin = pad.at.x - shape.left, box.yMin = pad.at.y - shape.bottom;
    box.xMax = pad.at.x + shape.right, box.yMax = pad.at.y + shape.top;
    centre = {(box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2};
    const double radians = pad.box.angle * std::numbers::pi / (kFullTurn / 2);
    cosine = std::cos(radians), sine = std::sin(radians);
  }

  int halfWidth() const { return box.xMax - centre.x; }
  int halfHeight() const { return box.yMax - centre.y; }

  Point turnedBack(Point p) const {
    const double dx = p.x - at.x, dy = p.y - at.y;
    return {at.x + truncated(dx * cosine + dy * sine), at.y + truncated(-dx * sine + dy * cosine)};
  }

  int toRectangle(Point p) const {
    const Point q = turnedBack(p);
    return DistPointRect(q.x, q.y, centre.x - halfWidth(), centre.y - halfHeight(),
                         centre.x + halfWidth(), centre.y + halfHeight());
  }

  int toOblong(Point p) const {
    const int length = std::abs(halfWidth() - halfHeight());
    const Point end = halfWidth() >= halfHeight() ? Point{length, 0} : Point{0, length};
    const Point q = turnedBack(p);
    return DistPointSeg(q.x, q.y, centre.x + end.x, centre.y + end.y, centre.x - end.x,
                        centre.y - end.y) -
           std::min(halfWidth(), halfHeight());
  }

  int toSegment(Point a, Point b) const {
    a = turnedBack(a), b = turnedBack(b);
    return DistSegRect(a.x, a.y, b.x, b.y, box.xMin, box.yMin, box.xMax, box.yMax);
  }
};

/// The measures of one kind of thing against the shapes that a pad can have.
template <class ToPoint, class ToBox, class ToCore>
int toExactPad(const Pad& pad, const Codes& codes, ToPoint toPoint, ToBox toBox, ToCore toCore) {
  const PadRect& box = pad.box;
  switch (box.shape) {
    case kShapeNone:
      return kNoPad;
    case kShapeRound:
    case kShapeThermal:
    case kShapeAnnulus:
      return std::max(0, toPoint(pad.at) - pad.radius());
    case kShapeSquare:
    case kShapeRectangle:
      return toBox(box);
    case kShapeOblong:
    case kShapeOval:
      return std::max(0, toCore(pad.core()) - pad.half());
    default:
      ComErrInt(codes.exactShape, box.shape);
  }
}

}  // namespace

int DistPntPad(int component, int pin, int layer, int px, int py) {
  const Pad pad = padOf(component, pin, layer, kPointCodes);
  if (!pad.isExact()) {
    const TurnedBox box(pad, layer, kPointCodes);
    const bool oblong = pad.box.shape == kShapeOblong || pad.box.shape == kShapeOval;
    return std::max(0, oblong ? box.toOblong({px, py}) : box.toRectangle({px, py}));
  }
  const auto toRect = [&](const PadRect& r) {
    return DistPointRect(px, py, r.xMin, r.yMin, r.xMax, r.yMax);
  };
  return toExactPad(
      pad, kPointCodes, [&](Point at) { return DistPointPoint(at.x, at.y, px, py); }, toRect,
      toRect);
}

int DistSegPad(int component, int pin, int layer, int x1, int y1, int x2, int y2) {
  const Pad pad = padOf(component, pin, layer, kSegmentCodes);
  if (!pad.isExact()) {
    return TurnedBox(pad, layer, kSegmentCodes).toSegment({x1, y1}, {x2, y2});
  }
  return toExactPad(
      pad, kSegmentCodes, [&](Point at) { return DistPointSeg(at.x, at.y, x1, y1, x2, y2); },
      [&](const PadRect& r) { return DistSegRect(x1, y1, x2, y2, r.xMin, r.yMin, r.xMax, r.yMax); },
      [&](const PadRect& core) {
        return DistSegSeg(x1, y1, x2, y2, core.xMin, core.yMin, core.xMax, core.yMax);
      });
}

int DistRectPad(int component, int pin, int layer, int x1, int y1, int x2, int y2) {
  const Pad pad = padOf(component, pin, layer, kRectCodes);
  if (!pad.isExact()) {
    return TurnedBox(pad, layer, kRectCodes).toSegment({x1, y1}, {x2, y2});
  }
  return toExactPad(
      pad, kRectCodes, [&](Point at) { return DistPointRect(at.x, at.y, x1, y1, x2, y2); },
      [&](const PadRect& r) {
        return DistRectRect(x1, y1, x2, y2, r.xMin, r.yMin, r.xMax, r.yMax);
      },
      [&](const PadRect& core) {
        return DistSegRect(core.xMin, core.yMin, core.xMax, core.yMax, x1, y1, x2, y2);
      });
}
