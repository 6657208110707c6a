// Obstacles with more than a shape: keep-ins, keep-outs and placement outlines tell their height
// or group, and can be drawn with depth.
#include <cmath>
#include <cstdio>
#include <cstring>
#include <optional>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/canvas.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/message_format.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::obstacle_heights;

using platform::Surface;

constexpr double kFlat = 0.0019;  ///< inches; what is not higher has no height
constexpr double kLargestLetters = 0.2;

// A hook, when set, takes over the plain shape as well as each ring of the depth effect.
void drawShape(const DbObs& obstacle, int mode) {
  drawHooks.drawObstacle ? drawHooks.drawObstacle(&obstacle, mode) : DrawObsShape(&obstacle, mode);
}

/// Gives free texts of a layer another colour for a while.
class LabelColor {
 public:
  // The texts made by label() are free texts, which take their colour from this row. The object
  // must therefore live until DrawTextStrokes has returned; its end puts the former entry back.
  LabelColor(int layer, uint32_t color)
      : row_(UiView->colors.text(kTextFree)), layer_(layer), before_(row_[layer]) {
    row_.set(layer, {true, paletteRgb(color)});
  }
  ~LabelColor() { row_.set(layer_, before_); }
  // A copy would put the former colour back a second time, perhaps over a newer one.
  LabelColor(const LabelColor&) = delete;
  LabelColor& operator=(const LabelColor&) = delete;

 private:
  ColorRow& row_;
  const int layer_;
  const ColorEntry before_;
};

DbText label(int layer, const char* content) {
  DbText text;
  DbDefault(kKindText, &text, 0);
  text.type = kTextFree;
  text.strokeWidth = 1;
  text.layer = uint8_t(layer);
  // Content that is too long is cut to fit the record and still ends with a null.
  std::snprintf(text.text, sizeof text.text, "%s", content);
  return text;
}

// ---------------------------------------------------------------- keep-ins and keep-outs

/// An outline for every step of the height, growing or shrinking about the centre.
void drawSteps(DbObs& outline, int height, bool grows, int mode) {
  constexpr double kStep = 0.005;  // inches
  constexpr int kStepsPerRing = 12, kMostRings = 100;
  // At least 1, because the next line divides by it and a step of 0 would leave every ring in the
  // same place.
  const int step = std::max(rounded(kStep / boardHeader().baseUnitInches), 1);
  // A height of 1000 with a step of 5 gives 200 steps and 16 rings. The loop starts at 1, so 15
  // outlines are added to the one already drawn.
  const int rings = std::min(height / step / kStepsPerRing, kMostRings);
  const Point centre{middle(outline.xMin, outline.xMax), middle(outline.yMin, outline.yMax)};
  const auto moved = [&](int value, int from) {
    // When growing, what lies left of or below the centre goes down and the rest goes up; when
    // shrinking, the other way round. The sum is made in 64 bits and clamped, so it cannot
    // overflow near the edge of the range.
    const int direction = (value < from) == grows ? -1 : 1;
    return clamped(int64_t{value} + direction * step);
  };
  for (int ring = 1; ring < rings; ++ring) {
    // Each ring starts from the one before, so the outline passed in is changed. It has to be a
    // scratch copy.
    for (int i = 0; i < outline.cornerCount; ++i) {
      DbCrn& corner = outline.corner[i];
      corner.x = moved(corner.x, centre.x);
      corner.y = moved(corner.y, centre.y);
    }
    drawShape(outline, mode);
  }
}

void drawLabel(const DbObs& obstacle, const char* content, int mode) {
  constexpr double kInset = 0.1;  // inches
  const Point centre{middle(obstacle.xMin, obstacle.xMax), middle(obstacle.yMin, obstacle.yMax)};
  DbText text = label(obstacle.layer, content);
  // An eighth of half the width, up to the largest letters. From x 0 to 1600 the centre is 800 and
  // the height 100, and the text starts at 400, unless the inset from the left edge lies further
  // right.
  text.height = std::min((centre.x - obstacle.xMin) / 8, fromInches(kLargestLetters));
  text.x = std::max(centre.x - 4 * text.height, obstacle.xMin + fromInches(kInset));
  text.y = centre.y - text.height / 2;
  DrawTextStrokes(&text, mode);
}

void drawHeightLimit(DbObs& outline, int height, int mode) {
  const bool isKeepIn = outline.kind == kObsComponentKeepIn;
  // A flat limit is told by its kind alone, without a number, and gets no rings.
  const bool isFlat = height <= fromInches(kFlat);
  const std::string content =
      isFlat ? LangStr(isKeepIn ? kKeepIn : kKeepOut)
             : messageText(isKeepIn ? kHeightKeepIn : kHeightKeepOut, BaseToStr(height));
  if (mode != kDrawGhost) drawLabel(outline, content.c_str(), mode);
  if (drawSettings.depthEffects && !isFlat) drawSteps(outline, height, isKeepIn, mode);
}

void drawGroup(const DbObs& outline, int group, int mode) {
  // Unlike a height, a group is told only when depth effects are on.
  if (!drawSettings.depthEffects || mode == kDrawGhost) return;
  const int message = outline.kind == kObsGroupKeepIn ? kGroupKeepIn : kGroupKeepOut;
  drawLabel(outline, messageText(message, group).c_str(), mode);
}

bool tellsMore(int kind) {
  return kind == kObsComponentKeepIn || kind == kObsComponentKeepOut ||
         kind == kObsPlacementOutline || kind == kObsGroupKeepIn || kind == kObsGroupKeepOut;
}

void drawWithLabel(const DbObs& obstacle, int mode) {
  // The label shall have the colour of its obstacle. This holds to the end of the function, so it
  // covers each label drawn below.
  const LabelColor color(obstacle.layer,
                         UiView->colors.obstacle(obstacle.kind)[obstacle.layer].color);
  ScratchObs outline;
  ObsCpy(outline.get(), &obstacle);
  ObsCalcMinMax(outline.get());
  // In these kinds the width field carries the height or the group number, not a pen. The copy
  // gets the width of one pixel instead, and the numbers below are read from the original.
  outline->width = UiView->scaleX;
  outline->fill = kFillSolid;
  drawShape(*outline, mode);
  if (obstacle.kind == kObsGroupKeepIn || obstacle.kind == kObsGroupKeepOut) {
    drawGroup(*outline, obstacle.width, mode);
  } else if (obstacle.kind != kObsPlacementOutline) {
    drawHeightLimit(*outline, obstacle.width, mode);
  } else if (drawSettings.depthEffects && obstacle.width > fromInches(kFlat)) {
    // The box gets the original, since the copy's width no longer holds the height.
    DrawHeightBox(&obstacle, mode);
  }
}

// ---------------------------------------------------------------- components as boxes

/// Light falls on a box from the upper left; on the bottom side everything is a shade darker.
struct Shades {
  int light, face, dark;
};

Shades shadesOf(int layer) {
  DbLev record;
  LevGet(layer, &record);
  // The side is told by the layer's name, so a layer of another name gets the lighter shades.
  const bool isBottom = std::strcmp(NameStr(record.name), "BOT") == 0;
  return isBottom ? Shades{kPaletteSilver, kPaletteGrey, kPaletteGrey}
                  : Shades{kPaletteWhite, kPaletteSilver, kPaletteGrey};
}

class HeightBox {
 public:
  // The bevel is a twelfth of the height but at most a third of either side, so that a face
  // remains between the bevels. A height of 600 would give 50; on a box of 120 by 900 it becomes
  // 40.
  HeightBox(Surface& surface, const DbObs& obstacle, int mode)
      : surface_(surface),
        obstacle_(obstacle),
        mode_(mode),
        shades_(shadesOf(obstacle.layer)),
        x0_(obstacle.xMin),
        y0_(obstacle.yMin),
        x1_(obstacle.xMax),
        y1_(obstacle.yMax),
        size_(wayBetween({x0_, y0_}, {x1_, y1_})),
        bevel_(std::min({obstacle.width / 12, size_.x / 3, size_.y / 3})) {}

  void draw() {
    const bool isRectangle = hasLowerLeftCorner();
    isRectangle ? drawBevels() : drawOutline();
    drawHeight(isRectangle);
  }

 private:
  // The first four corners are searched for the lower left of the extents. A shape that has one
  // there is drawn with bevels over its whole extents, others by their own outline.
  bool hasLowerLeftCorner() const {
    for (int i = 0; i < std::min<int>(obstacle_.cornerCount, 4); ++i)
      if (obstacle_.corner[i].x == x0_ && obstacle_.corner[i].y == y0_) return true;
    return false;
  }

  void selectPen(int width, int shade, int fill) {
    // The shade stands in for the obstacle's own colour, so colorFor still settles grey views,
    // highlights and erasing.
    const ColorEntry own{true, PaletteColor(shade)};
    const ColorEntry& highlight = UiView->colors.highlight[obstacle_.layer];
    SelectPenBrush(kPenSolid, width, colorFor(mode_, own, highlight, 32037), fill, mode_);
  }

  void fill(std::span<const platform::Point> corners, int shade) {
    // Highlights and ghosts are traced as lines; normal drawing and erasing fill.
    const bool isFilled = mode_ == kDrawNormal || mode_ == kDrawErase;
    selectPen(0, shade, isFilled);
    isFilled ? FastPolygon(surface_, corners) : FastPolyline(surface_, corners);
  }

  void fill(Point a, Point b, Point c, Point d, int shade) {
    // The first corner is repeated at the end because a polyline, unlike a polygon, does not close
    // itself.
    const platform::Point corners[] = {pixelOf(a.x, a.y), pixelOf(b.x, b.y), pixelOf(c.x, c.y),
                                       pixelOf(d.x, d.y), pixelOf(a.x, a.y)};
    fill(corners, shade);
  }

  void drawBevels() {
    const int b = bevel_;
    const Point low{x0_, y0_}, right{x1_, y0_}, high{x1_, y1_}, left{x0_, y1_};
    const Point innerLow{x0_ + b, y0_ + b}, innerRight{x1_ - b, y0_ + b};
    const Point innerHigh{x1_ - b, y1_ - b}, innerLeft{x0_ + b, y1_ - b};
    fill(low, innerLow, innerRight, right, shades_.dark);
    fill(high, innerHigh, innerRight, right, shades_.dark);
    fill(high, innerHigh, innerLeft, left, shades_.light);
    fill(low, innerLow, innerLeft, left, shades_.light);
    // The edges of the bevels already trace the face, so a highlight leaves it out.
    if (mode_ != kDrawHighlight) fill(innerLow, innerLeft, innerHigh, innerRight, shades_.face);
  }

  void drawOutline() {
    if (mode_ == kDrawHighlight) return;
    ScratchObs outline;
    ObsCpy(outline.get(), &obstacle_);
    // Arcs and circles are turned into plain corners first, as the run below joins corners by
    // straight lines. This rewrites the record, hence the copy.
    if (outline->flags & (kObsArcs | kObsCircle)) ObsToPoly(outline.get());
    PixelRun run;
    for (int i = 0; i < outline->cornerCount; ++i)
      run.add(pixelOf(outline->corner[i].x, outline->corner[i].y));
    fill(run.points(), shades_.face);
    // The rim must differ from the face: a grey face gets a silver rim, a silver one a grey rim.
    const int rim = shades_.face == kPaletteGrey ? kPaletteSilver : kPaletteGrey;
    selectPen(bevel_ / UiView->scaleX, rim, 0);
    FastPolyline(surface_, run.points());
  }

  void drawHeight(bool isRectangle) {
    const bool isTall = size_.y > size_.x * 1.5;
    // A third of the shorter side, up to the largest letters: a box of 900 by 300 gets 100 if the
    // limit allows.
    const int letters = std::min(std::min(size_.x, size_.y) / 3, fromInches(kLargestLetters));
    DbText text = label(obstacle_.layer, BaseToStr(obstacle_.width));
    text.height = letters;
    // The number of a component's own outline stands at the component's origin and turns with it.
    if (obstacle_.owner < 0) {
      DbComp component;
      AltGet(kKindComponent, -obstacle_.owner, &component);
      text.x = component.x;
      text.y = component.y;
      text.rotation = component.rotation;
    } else if (isTall) {
      // On a box more than half as high again as it is wide, the number is turned to run along the
      // longer side. With letters of 90 it sits 54 to the right of the middle and 90 below;
      // unturned, it is 90 to the left and 54 below.
      text.rotation = kQuarterTurn;
      text.x = middle(x0_, x1_) + letters - 2 * letters / 5;
      text.y = middle(y0_, y1_) - letters;
    } else {
      text.x = middle(x0_, x1_) - letters;
      text.y = middle(y0_, y1_) - 3 * letters / 5;
    }
    // Other shapes have less room inside their extents, so 90 becomes 60. The place is still
    // worked out from the larger size.
    if (!isRectangle) text.height = 2 * letters / 3;
    const int shade = shades_.face == kPaletteGrey ? kPaletteSilver : kPaletteGrey;
    // This may lie within the colour set by drawWithLabel. It ends first and so puts that one
    // back.
    const LabelColor color(obstacle_.layer, PaletteColor(shade));
    DrawTextStrokes(&text, mode_);
  }

  Surface& surface_;
  const DbObs& obstacle_;
  const int mode_;
  const Shades shades_;
  const int x0_, y0_, x1_, y1_;
  // Members are set up in the order they are declared: this needs the four extents above, and
  // bevel_ needs this.
  const Point size_;
  const int bevel_;
};

}  // namespace

void DrawHeightBox(const DbObs* obstacle, int mode) {
  if (Surface* surface = canvas()) HeightBox(*surface, *obstacle, mode).draw();
}

void DrawObsOutline(const DbObs* obstacle, int mode) {
  if (!canvas()) return;
  // The obstacle's own entry decides for every mode, so a highlight does not bring out a hidden
  // obstacle.
  if (!UiView->colors.obstacle(obstacle->kind)[obstacle->layer].shown) return;
  // That path draws through drawShape and does not come back here, so the shape is not labelled
  // twice.
  if (tellsMore(obstacle->kind)) return drawWithLabel(*obstacle, mode);
  const bool takesLong = obstacle->kind == kObsCopperPour && obstacle->cornerCount != 2 &&
                         mode != kDrawGhost && UiView->window;
  // The cursor lives in the function's scope, so it stays until the shape is drawn and goes on
  // return.
  std::optional<BusyCursor> busy;
  if (takesLong) busy.emplace();
  drawShape(*obstacle, mode);
}
