// The copper of one pad on one layer, with what is written on it.
#include <cmath>
#include <numbers>

#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/plane_drawing.h"
#include "zibdb/tools/drawing/vias_and_pads.h"

namespace {

using platform::Surface;

// Draws one pad on one layer of the current canvas. DrawPadShape decides whether there is anything
// to see, picks colour and shape, and hands a PadLook with the pad's place, reach and angle to the
// function for that shape; pin name and hourglass go on top afterwards. Pen, brush and raster
// operation stay set on the surface, so a shape has to follow the selection meant for it. Thermals
// take their measures from reliefOf and holeLayer.
constexpr double kPi = std::numbers::pi;

/// One pad as it lies on the board.
struct PadLook {
  int x, y;
  int reach[4];  ///< left, down, right, up before it is turned
  int angle;     ///< 0 to 21599

  // The order of the four reaches matters: turnedReach steps through them as a cycle, one place
  // for each quarter turn.
  PadLook(const DbSymPad& pad, const DbThruLev& shape, int rotation)
      : x(pad.x),
        y(pad.y),
        reach{shape.left, shape.bottom, shape.right, shape.top},
        angle(normalisedAngle(rotation + shape.angle)) {}

  int width() const { return reach[0] + reach[2]; }
  // Only the overall sizes are compared, so copper that lies off centre passes too: reaches of 10,
  // 20, 30 and 20 make 40 both ways.
  bool isCircle() const { return width() == reach[1] + reach[3]; }
  bool isSquareOn() const { return angle % kQuarterTurn == 0; }
  /// How far it reaches on the board: 0 left, 1 down, 2 right, 3 up.
  int turnedReach(int side) const { return reach[(side - angle / kQuarterTurn) & 3]; }
  // Exact for whole quarter turns only. At 5400 turnedReach(0) gives reach[3], so what pointed up
  // now points left; at 2700 the division yields 0 and the box is that of the unturned pad.
  platform::Rect box() const {
    return pixelBox(x - turnedReach(0), y - turnedReach(1), x + turnedReach(2), y + turnedReach(3));
  }
  Point onBoard(Point offset) const {
    const Point p = turned(offset, angle);
    return {x + p.x, y + p.y};
  }
  platform::Point pixel(Point offset) const {
    const Point p = onBoard(offset);
    return pixelOf(p.x, p.y);
  }
};

void drawBox(Surface& surface, const platform::Rect& box) {
  surface.rectangle(box.left, box.top, box.right, box.bottom);
}

void drawTurnedRectangle(Surface& surface, const PadLook& pad) {
  const auto& [left, down, right, up] = pad.reach;
  // Corners are in the pad's own directions, and pixel() turns them. The first comes again at the
  // end so that the polyline closes.
  const platform::Point corners[] = {pad.pixel({-left, -down}), pad.pixel({right, -down}),
                                     pad.pixel({right, up}), pad.pixel({-left, up}),
                                     pad.pixel({-left, -down})};
  drawSettings.hollowPads ? FastPolyline(surface, corners) : FastPolygon(surface, corners);
}

/// A stroke with round ends along the longer side.
void drawOblong(Surface& surface, const PadLook& pad, uint32_t color, int mode) {
  const auto& [left, down, right, up] = pad.reach;
  const int width = left + right, height = down + up;
  const Point centre{(right - left) / 2, (up - down) / 2};
  // The round ends add half the stroke's width on either side, so the line itself is shorter than
  // the pad. For 60 by 20 it runs from -20 to 20 with width 20 and reaches 30 each way.
  const int half = std::abs(width - height) / 2;
  const Point along = width > height ? Point{half, 0} : Point{0, half};
  ViewPen{surface, color, mode}.line(pad.onBoard({centre.x - along.x, centre.y - along.y}),
                                     pad.onBoard({centre.x + along.x, centre.y + along.y}),
                                     std::min(width, height));
}

/// Four arcs; the gaps lie at 45 degrees from the pad's own directions.
void drawThermal(Surface& surface, PadLook pad, const DbThru& padstack, uint32_t color, int mode) {
  Relief relief = reliefOf(padstack);
  const int holes = holeLayer();
  // With a drill layer the ring is measured from the hole instead of the copper. The pad came by
  // value, so its reach may be overwritten here.
  if (holes) {
    const DbThruLev& hole = padstack.level[holes];
    pad.reach[0] = hole.left;
    pad.reach[1] = hole.bottom;
    pad.reach[2] = hole.right;
    pad.reach[3] = hole.top;
  }
  // The pen runs along the middle of the ring. For a hole reaching 20, a margin of 10 and a ring
  // of 8 the path lies at 34, and the ring covers 30 to 38.
  const int beyond = relief.margin + relief.ring / 2;
  for (int& reach : pad.reach) reach += beyond;
  const platform::Rect box = pad.box();
  // This must follow the growing of the reach, which still needs the ring from the header. Grown
  // reaches of 40 make ring and spoke 80 / 4 = 20.
  if (!holes) relief.ring = relief.spoke = (pad.reach[0] + pad.reach[2]) / 4;
  // Never 0, because halfGap divides by it.
  const double radius = std::max(pad.reach[0], 1);
  const double start = pad.angle * kPi / (kFullTurn / 2) + kPi / 4;
  // Half a spoke and half a pen width, taken as an angle at the centre: spoke 20 and ring 10 at
  // radius 100 give 0.15 radians to leave out on each side.
  const double halfGap = (relief.spoke + relief.ring) / (2 * radius);
  SelectPenBrush(kPenSolid, relief.ring / UiView->scaleX, color, 0, mode);
  const auto rimPoint = [&](double angle) {
    return pixelOf(pad.x + truncated(radius * std::cos(angle)),
                   pad.y + truncated(radius * std::sin(angle)));
  };
  for (int quarter = 0; quarter < 4; ++quarter) {
    const double from = start + quarter * kPi / 2;
    const platform::Point first = rimPoint(from + halfGap),
                          last = rimPoint(from + kPi / 2 - halfGap);
    if (first == last) continue;  // nothing between the gaps
    surface.arc(box.left, box.top, box.right, box.bottom, first, last);
  }
}

void drawAnnulus(Surface& surface, const PadLook& pad, uint32_t color, int mode) {
  // A sixth of the width. Drawing half a ring further in keeps the stroke inside the pad: at width
  // 60 the ring is 10, the inset 5, and 40 stay open in the middle.
  const int ring = (pad.turnedReach(0) + pad.turnedReach(2)) / 3 / 2;
  const int inset = ring / 2;
  const platform::Rect box =
      pixelBox(pad.x - pad.turnedReach(0) + inset, pad.y - pad.turnedReach(1) + inset,
               pad.x + pad.turnedReach(2) - inset, pad.y + pad.turnedReach(3) - inset);
  SelectPenBrush(kPenSolid, ring / UiView->scaleX, color, 0, mode);
  surface.ellipse(box.left, box.top, box.right, box.bottom);
}

int fillFor(int mode) { return mode != kDrawGhost && !drawSettings.hollowPads; }

void drawRound(Surface& surface, const PadLook& pad) {
  const platform::Rect box = pad.box();
  // Circles go through DrawDisc, which keeps them at least one pixel wide however small the scale
  // makes them.
  if (pad.isCircle()) return DrawDisc(surface, box.centre(), pad.width() / UiView->scaleX);
  surface.ellipse(box.left, box.top, box.right, box.bottom);
}

void drawCopper(Surface& surface, const PadLook& pad, int shape, const DbThru& padstack,
                uint32_t color, int mode) {
  // Meant for the round, square and rectangular shapes; thermals and annuli select a pen of their
  // own over it.
  SelectPenBrush(kPenSolid, 0, color, fillFor(mode), mode);
  switch (shape) {
    case kShapeRound:
      return drawRound(surface, pad);
    case kShapeSquare:
    case kShapeRectangle:
      return pad.isSquareOn() ? drawBox(surface, pad.box()) : drawTurnedRectangle(surface, pad);
    case kShapeOval:
      // The surface draws ellipses along its axes only, so an oval at any other angle is shown as
      // an oblong.
      return pad.isSquareOn() ? drawRound(surface, pad) : drawOblong(surface, pad, color, mode);
    case kShapeOblong:
      return drawOblong(surface, pad, color, mode);
    case kShapeThermal:
      return drawThermal(surface, pad, padstack, color, mode);
    case kShapeAnnulus:
      return drawAnnulus(surface, pad, color, mode);
    default:
      ComErrInt(33632, shape);
  }
}

// ---------------------------------------------------------------- what is written on a pad

/// The pin's name, along the longer side of the pad.
void drawPinName(const DbSymPad& record, const PadLook& pad, int mode) {
  constexpr int kSmallest = 50;  ///< of them fit into the view
  const int width = pad.turnedReach(0) + pad.turnedReach(2);
  const int height = pad.turnedReach(1) + pad.turnedReach(3);
  const BoardArea& seen = UiView->visible;
  // Skipped only if the pad is small both ways: in a view of 10000 by 8000 it has to be under 200
  // wide and under 160 high.
  if (width < (seen.xMax - seen.xMin) / kSmallest && height < (seen.yMax - seen.yMin) / kSmallest)
    return;
  DbText text;
  // Defaults come first, since only one of the branches below sets the rotation.
  DbDefault(kKindText, &text, 0);
  text.type = kTextPinName;
  text.strokeWidth = 1;
  text.layer = uint8_t(Ui->layer);
  NameLoad(record.pinName, sizeof text.text - 1, text.text);
  const int length = int(platform::letterCount(text.text));
  if (width == height) {
    text.height = height / 2;
    // Letters are reckoned half as wide as they are high. Four letters of height 20 take 40, so
    // the text starts 20 left of the pad's origin.
    text.x = pad.x - length * text.height / 4;
    text.y = pad.y - height / 4;
  } else if (width < height) {
    text.height = 2 * width / 3;
    // Turned to read downwards, so it starts above the origin by half its length.
    text.rotation = -kQuarterTurn;
    text.x = pad.x - text.height / 2;
    text.y = pad.y + length * text.height / 4;
  } else {
    text.height = 2 * height / 3;
    text.x = pad.x - length * text.height / 4;
    text.y = pad.y - text.height / 2;
  }
  DrawTextStrokes(&text, mode);
}

/// An hourglass over a pin at which pours begin.
void drawPourSeed(Surface& surface, const PadLook& pad, int mode) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  const uint32_t color = mode == kDrawErase ? UiView->colors.background.color : kWhite;
  SelectPenBrush(kPenSolid, 0, color, 0, mode);
  const platform::Rect box = pad.box();
  // Bottom edge, diagonal, top edge, diagonal: the crossing makes the hourglass in a single line.
  const platform::Point outline[] = {{box.left, box.bottom},
                                     {box.right, box.bottom},
                                     {box.left, box.top},
                                     {box.right, box.top},
                                     {box.left, box.bottom}};
  FastPolyline(surface, outline);
}

bool isPourSeed(int component, int pad) {
  DbAttr attribute;
  return AttrGet(kAttrTestPin, kKindComponent, component, pad, &attribute) && attribute.value == 1;
}

}  // namespace

// Either hook may stay unset; the callers test it first, and without it only the padstack's own
// shape makes a thermal.
PlaneHooks planeHooks;

Relief reliefOf(const DbThru& padstack) {
  const dbView& h = boardHeader();
  // The large measures need both the flag and a drill layer; otherwise the ordinary ones apply.
  if (holeLayer() && padstack.flags & kPadstackLargeThermal)
    return {h.largeThermalGapA, h.largeThermalGapB, h.largeThermalSpoke};
  return {h.thermalGapA, h.thermalGapB, h.thermalSpoke};
}

// 0 counts as having no drill layer, and the thermals then fall back on proportions of the pad.
int holeLayer() { return LevFind("DRL"); }

void DrawDisc(Surface& surface, platform::Point centre, int diameter) {
  diameter = std::max(diameter, 1);
  // Right and bottom are counted from left and top, so odd diameters keep their size: 5 runs from
  // -2 to 3.
  const int left = centre.x - diameter / 2, top = centre.y - diameter / 2;
  surface.ellipse(left, top, left + diameter, top + diameter);
}

void DrawPadShape(int component, int padIndex, const DbSymPad* record, const DbComp* owner,
                  int layer, int mode) {
  Surface* surface = canvas();
  if (!surface) return;
  const ColorSet& colors = UiView->colors;
  if (layer < 0 || layer > kMaxLayers || !UiView->drawn[layer]) return;
  // Erasing goes on for hidden pads, so that one drawn earlier can still be removed.
  if (!colors.pad[layer].shown && mode != kDrawErase) return;
  const bool ownColor = mode == kDrawNormal && !isGreyView() && owner->freeVia & kFreeVia;
  const uint32_t color = ownColor
                             ? colors.freeVia[layer].color
                             : colorFor(mode, colors.pad[layer], colors.highlight[layer], 33650);

  const DbThru* padstack = ThruGetPtr(record->padstack);
  const DbThruLev& level = padstack->level[layer];
  const int hole = drillMark(*padstack, layer);
  if (level.shape == kShapeNone && hole == 0) return;
  PadLook pad(*record, level, owner->rotation);
  // The plane's answer overrides the shape in the padstack.
  const bool joinsPlane =
      planeHooks.padHasThermal && planeHooks.padHasThermal(component, padIndex, layer);
  int shape = joinsPlane ? int{kShapeThermal} : level.shape;
  // A pad joined directly gets a plain dot of fixed size, with the same reach on all four sides so
  // that it passes as a circle.
  if (shape == kShapeThermal && padstack->flags & kPadstackDirectToPlane) {
    shape = kShapeRound;
    std::fill_n(pad.reach, 4, fromInches(kDirectDotInches));
  }
  // A drill mark takes the place of the copper, whatever its shape.
  if (hole != 0) {
    drawHooks.drawDrill(pad.x, pad.y, hole, padstack->flags & kPadstackNonPlated, color, mode);
  } else if (owner->freeVia & kFreeVia && shape == kShapeRound && isRoundVia(level)) {
    SelectPenBrush(kPenSolid, 0, color, fillFor(mode), mode);
    drawRoundVia(ViewPen{*surface, color, mode}, {pad.x, pad.y}, pad.width());
  } else {
    drawCopper(*surface, pad, shape, *padstack, color, mode);
  }
  if (mode == kDrawGhost) return;
  // Except when erasing, the name is drawn as a ghost, which inverts or xors the pad's colour
  // instead of painting over it.
  if (UiView->pinNames && layer == Ui->layer)
    drawPinName(*record, pad, mode == kDrawErase ? kDrawErase : kDrawGhost);
  if (isPourSeed(component, padIndex)) drawPourSeed(*surface, pad, mode);
}
