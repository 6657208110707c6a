// What a drawing leaves in the pixels.
#include "platform/surface.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <vector>

using namespace platform;

namespace {

constexpr Colour kBlack = rgb(0, 0, 0), kWhite = rgb(255, 255, 255), kRed = rgb(255, 0, 0),
                 kGreen = rgb(0, 255, 0);

// Goes row by row, so pixel (x, y) is at y * width + x and two surfaces of one size can be
// compared as lists.
std::vector<Colour> pixelsOf(const Surface& s) {
  std::vector<Colour> pixels;
  for (int y = 0; y < s.height(); ++y)
    for (int x = 0; x < s.width(); ++x) pixels.push_back(s.pixelAt(x, y));
  return pixels;
}

int count(const Surface& s, Colour colour) {
  const std::vector<Colour> pixels = pixelsOf(s);
  return int(std::count(pixels.begin(), pixels.end(), colour));
}

/// Everything that can be drawn, over each other and over the edges.
void drawAll(Surface& s) {
  const Point star[] = {{10, 80}, {50, 5}, {90, 80}, {5, 30}, {95, 30}};
  s.moveTo(3, 3);
  s.lineTo(60, 40);
  s.lineTo(20, 90);
  // The same point again: a line of no length.
  s.lineTo(20, 90);
  s.rectangle(30, 30, 70, 60);
  // A box one pixel wide, where the left and the right edge fall together.
  s.rectangle(40, 40, 41, 70);
  s.ellipse(10, 20, 80, 75);
  s.arc(20, 20, 90, 90, {100, 55}, {55, 0});
  s.polygon(star);
  s.polyline(star);
  s.pixel(50, 50, kGreen);
  s.text(5, 70, "Twice", 20, 9);
}

}  // namespace

// Inverting a pixel twice, or combining it twice with the same colour by Xor, gives back what was
// there. So the same drawing made twice has to vanish, whatever lies over what.
TEST(Surface, IsUnchangedAfterDrawingTwiceUnderNotOrXor) {
  for (const Rop rop : {Rop::Not, Rop::Xor})
    for (const int width : {1, 2, 5})
      for (const PenStyle style : {PenStyle::Solid, PenStyle::Dotted, PenStyle::None})
        for (const BrushKind brush : {BrushKind::Hollow, BrushKind::Solid,
                                      BrushKind::ForwardDiagonal, BrushKind::BackDiagonal}) {
          Surface s(100, 100, kBlack);
          // Two colours lie under the drawing, since a plain black ground would hide a mistake
          // that depends on what was there before.
          s.brush(BrushKind::Solid, rgb(10, 200, 90));
          s.rectangle(0, 0, 55, 100);
          const std::vector<Colour> before = pixelsOf(s);

          s.rop(rop);
          s.pen(style, width, kRed);
          s.brush(brush, kGreen);
          s.textColour(kGreen);
          drawAll(s);
          // Without this, a drawing that leaves no pixel at all would pass as well.
          EXPECT_NE(pixelsOf(s), before);
          drawAll(s);
          EXPECT_EQ(pixelsOf(s), before) << int(rop) << width << int(style) << int(brush);
        }
}

// Ground 0x33 and pen 0x0F, per channel: Xor gives 0x3C, Or 0x3F, And 0x03. Not inverts the ground
// to 0xCC and ignores the pen.
TEST(Surface, CombinesColoursAsTheOperationSays) {
  const struct {
    Rop rop;
    Colour result;
  } cases[] = {{Rop::Copy, 0x0F0F0F},
               {Rop::Not, 0xCCCCCC},
               {Rop::Xor, 0x3C3C3C},
               {Rop::Or, 0x3F3F3F},
               {Rop::And, 0x030303}};
  for (const auto& c : cases) {
    Surface s(40, 10, 0x333333);
    s.rop(c.rop);
    s.pen(PenStyle::Solid, 1, 0x0F0F0F);
    s.brush(BrushKind::Solid, 0x0F0F0F);
    s.moveTo(0, 0);
    s.lineTo(9, 0);
    s.rectangle(0, 2, 9, 8);
    s.ellipse(10, 2, 20, 9);
    s.pixel(30, 5, 0x0F0F0F);
    // One point each on the line, the rectangle's edge, its inside, the ellipse's inside and the
    // single pixel, because each may be drawn in a way of its own.
    for (const Point p : {Point{4, 0}, {4, 2}, {4, 5}, {15, 5}, {30, 5}})
      EXPECT_EQ(s.pixelAt(p.x, p.y), c.result) << int(c.rop) << " at " << p.x << "," << p.y;
    EXPECT_EQ(s.pixelAt(35, 5), 0x333333u);
  }
}

TEST(Surface, LineStopsBeforeItsEndAndRectangleBeforeItsRightAndBottom) {
  Surface s(20, 20, kBlack);
  s.pen(PenStyle::Solid, 1, kRed);
  s.moveTo(2, 2);
  s.lineTo(7, 2);
  // From 2 up to but not including 7 makes five pixels, while the position moves on to the end
  // itself.
  EXPECT_EQ(count(s, kRed), 5);
  EXPECT_EQ(s.position(), (Point{7, 2}));

  s.fill(s.area(), kBlack);
  // The corners are given the wrong way round and have to be put in order. The box then covers 4
  // to 11 in both directions, 8 by 8 pixels, with a rim of 4 * 8 - 4 = 28.
  s.rectangle(12, 12, 4, 4);
  EXPECT_EQ(count(s, kRed), 28);
  EXPECT_EQ(s.pixelAt(11, 11), kRed);
  EXPECT_EQ(s.pixelAt(12, 12), kBlack);
  s.rectangle(15, 3, 15, 9);
  EXPECT_EQ(count(s, kRed), 28) << "an empty box draws nothing";
}

TEST(Surface, LinesArePaintedAlikeInPartsAndWhole) {
  for (const int width : {1, 4})
    for (const Point to : {Point{99, 37}, {-300, 41}, {60, 1000}, {90'000'000, 130'000'000}}) {
      Surface whole(100, 100, kBlack), parts(100, 100, kBlack);
      auto draw = [&](Surface& s) {
        s.pen(PenStyle::Solid, width, kRed);
        s.moveTo(3, 5);
        s.lineTo(to.x, to.y);
      };
      draw(whole);
      // The whole line is drawn again for each strip of ten rows. A line that was shortened to the
      // clip and then stepped anew from there could shift by a pixel between strips.
      for (int strip = 0; strip < 100; strip += 10) {
        parts.clip({0, strip, 100, strip + 10});
        draw(parts);
      }
      EXPECT_EQ(pixelsOf(whole), pixelsOf(parts)) << to.x << "," << to.y;
      // Two empty surfaces would be equal too.
      EXPECT_GT(count(whole, kRed), 3);
    }
}

/// A pixel belongs to a wide line when it lies within half the width of it.
TEST(Surface, WideLinesHaveTheirWidthAndRoundEnds) {
  const Point middle{50, 50};
  for (const int width : {2, 3, 4, 9, 30})
    for (const Point to : {Point{50, 50}, {80, 50}, {50, 20}, {70, 70}, {20, 61}, {43, 90}}) {
      // The second surface gets the line from the other end, since the direction must not decide
      // which pixels are covered.
      Surface s(100, 100, kBlack), back(100, 100, kBlack);
      for (Surface* each : {&s, &back}) each->pen(PenStyle::Solid, width, kRed);
      s.moveTo(middle.x, middle.y);
      s.lineTo(to.x, to.y);
      back.moveTo(to.x, to.y);
      back.lineTo(middle.x, middle.y);
      EXPECT_EQ(pixelsOf(s), pixelsOf(back));
      const double dx = to.x - middle.x, dy = to.y - middle.y, square = dx * dx + dy * dy;
      for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) {
          // How far along the line the nearest point lies, from 0 to 1 between its ends. A line of
          // no length would divide by zero, so it counts as its starting point.
          const double along = square ? ((x - middle.x) * dx + (y - middle.y) * dy) / square : 0;
          // Points beyond an end are measured from that end, which makes the ends round. For width
          // 4 from (50, 50) to (80, 50), pixel (60, 51) is 1 away and red, (60, 52) is 2 away and
          // skipped, and (60, 53) stays black.
          const double t = std::clamp(along, 0.0, 1.0);
          const double away = std::hypot(x - middle.x - t * dx, y - middle.y - t * dy);
          if (std::abs(away - width / 2.0) < 0.001) continue;  // on the edge: one side has it
          ASSERT_EQ(s.pixelAt(x, y) == kRed, away < width / 2.0)
              << width << " to " << to.x << "," << to.y << " at " << x << "," << y;
        }
    }
}

/// An ellipse touches the edges of its box, its rim has no pixel twice, and with a pen it covers
/// the same pixels as without.
TEST(Surface, EllipsesFillTheirBox) {
  for (const int width : {1, 2, 3, 4, 7, 20, 63, 100})
    for (const int height : {width, width / 2 + 1, width / 7 + 1}) {
      SCOPED_TRACE(std::to_string(width) + " by " + std::to_string(height));
      Surface s(100, 100, kBlack);
      s.pen(PenStyle::Solid, 1, kRed);
      s.ellipse(0, 0, width, height);
      for (const Point p :
           {Point{width / 2, 0}, {width / 2, height - 1}, {0, height / 2}, {width - 1, height / 2}})
        EXPECT_EQ(s.pixelAt(p.x, p.y), kRed);
      const int rim = count(s, kRed);
      s.fill(s.area(), kBlack);
      s.rop(Rop::Xor);
      s.ellipse(0, 0, width, height);
      // Under Xor a pixel drawn twice turns black again, so the count would fall below that of the
      // plain rim.
      EXPECT_EQ(count(s, kRed), rim);

      s.rop(Rop::Copy);
      s.brush(BrushKind::Solid, kRed);
      s.ellipse(0, 0, width, height);
      const int whole = count(s, kRed);
      // Without a pen the brush has to reach as far as the rim did, and the two counts agree.
      s.pen(PenStyle::None, 1, kRed);
      s.fill(s.area(), kBlack);
      s.ellipse(0, 0, width, height);
      EXPECT_EQ(count(s, kRed), whole);
    }
}

TEST(Surface, ArcRunsCounterClockwiseFromRayToRay) {
  Surface s(101, 101, kBlack);
  s.pen(PenStyle::Solid, 1, kRed);
  s.moveTo(1, 1);
  // Counts red pixels in a square of 48 by 48. The squares begin at 0 and 53 and leave the middle
  // rows and columns 48 to 52 out, so an arc that ends on an axis does not count for the
  // neighbouring quarter.
  auto inQuarter = [&](int left, int top) {
    int n = 0;
    for (int i = 0; i < 48 * 48; ++i) n += s.pixelAt(left + i % 48, top + i / 48) == kRed;
    return n;
  };
  // The last two points only give directions from the centre (50, 50): the first lies to its
  // right, the second above it, as y grows downwards.
  s.arc(0, 0, 101, 101, {200, 50}, {50, -100});
  EXPECT_GT(inQuarter(53, 0), 60) << "from the right to the top: the upper right quarter";
  EXPECT_EQ(inQuarter(0, 0) + inQuarter(0, 53) + inQuarter(53, 53), 0);
  EXPECT_EQ(s.position(), (Point{1, 1}));
  s.arc(0, 0, 101, 101, {200, 50}, {200, 50});
  EXPECT_GT(inQuarter(0, 53), 60) << "equal rays give the whole rim";
}

/// Near (50, 50), the middle of a quarter that turns upwards left of it: the rim is the line where
/// the distance from the centre is the radius.
TEST(Surface, LargeCirclesPassWithinAPixelOfTheirPlace) {
  for (const int radius : {200, 2900, 10'000, 100'000, 1'000'000}) {
    // The shift that puts (50, 50) on the rim at 45 degrees. For a radius of 200 it is 141, so the
    // centre is (191, 191), and (50, 50) lies about 199.4 away from it.
    const int reach = int(std::lround(radius * std::sqrt(0.5)));
    const Point centre{50 + reach, 50 + reach};
    // One more on the right and at the bottom, because the box stops before those edges.
    const Rect box{centre.x - radius, centre.y - radius, centre.x + radius + 1,
                   centre.y + radius + 1};
    auto expectRim = [&](const Surface& s) {
      int seen = 0;
      for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) {
          if (s.pixelAt(x, y) != kRed) continue;
          ++seen;
          const double away = std::hypot(x - centre.x, y - centre.y) - radius;
          EXPECT_LE(std::abs(away), 1.0) << radius << " at " << x << "," << y;
        }
      // The rim crosses the surface from side to side, so far fewer pixels would mean gaps.
      EXPECT_GE(seen, 90) << radius;
    };
    Surface arc(100, 100, kBlack);
    arc.pen(PenStyle::Solid, 1, kRed);
    arc.arc(box.left, box.top, box.right, box.bottom, {centre.x, centre.y - radius},
            {centre.x - radius, centre.y});
    expectRim(arc);

    Surface filled(100, 100, kBlack);
    filled.pen(PenStyle::Solid, 1, kRed);
    filled.brush(BrushKind::Solid, kGreen);
    filled.ellipse(box.left, box.top, box.right, box.bottom);
    expectRim(filled);
    // This corner lies towards the centre and is filled; the opposite one is outside the circle.
    EXPECT_EQ(filled.pixelAt(95, 95), kGreen);
    EXPECT_EQ(filled.pixelAt(5, 5), kBlack);
  }
}

TEST(Surface, HatchFallsToTheRightEveryEightPixelsAndLeavesItsGaps) {
  Surface s(64, 64, kWhite);
  s.pen(PenStyle::None, 1, 0);
  s.brush(BrushKind::ForwardDiagonal, kRed);
  s.rectangle(0, 0, 64, 64);
  // Every eighth pixel, 512 of 4096. This holds only if the rectangle without a pen covers the
  // surface up to its last row and column.
  EXPECT_EQ(count(s, kRed), 64 * 64 / 8);
  EXPECT_EQ(count(s, kWhite), 64 * 64 * 7 / 8);
  // Each pixel equals the one below and to the right of it, so the lines fall to the right.
  for (int y = 0; y < 63; ++y)
    for (int x = 0; x < 63; ++x) ASSERT_EQ(s.pixelAt(x, y), s.pixelAt(x + 1, y + 1));
}

TEST(Surface, DrawsNothingOutsideItsClip) {
  Surface s(100, 100, kBlack);
  s.clip({20, 30, 60, 50});
  s.pen(PenStyle::Solid, 3, kRed);
  s.brush(BrushKind::Solid, kRed);
  drawAll(s);
  s.fill(s.area(), kRed);
  // After the fill the clip is red throughout, 800 pixels, so any red outside it would raise the
  // count.
  EXPECT_EQ(count(s, kRed), 40 * 20);
  s.clip({50, 50, 50, 50});
  s.fill(s.area(), kGreen);
  EXPECT_EQ(count(s, kGreen), 0) << "an empty clip lets nothing through";
  s.unclip();
  s.fill(s.area(), kGreen);
  EXPECT_EQ(count(s, kGreen), 100 * 100);
}

TEST(Surface, ScrollMovesPixelsInEveryDirection) {
  for (const Point by : {Point{7, 0}, {-7, 0}, {0, 9}, {0, -9}, {5, -3}, {-5, 3}}) {
    Surface s(50, 40, kBlack);
    // Gives each pixel a colour of its own, y * 50 + x, so a moved pixel tells where it came from.
    for (int i = 0; i < 50 * 40; ++i) s.pixel(i % 50, i / 50, Colour(i));
    s.scroll(by.x, by.y);
    // The old and the new place overlap. Copied in the wrong order, pixels would be overwritten
    // before they were moved, and these points would show a colour from elsewhere.
    EXPECT_EQ(s.pixelAt(25 + by.x, 20 + by.y), Colour(20 * 50 + 25));
    EXPECT_EQ(s.pixelAt(10 + by.x, 10 + by.y), Colour(10 * 50 + 10));
    EXPECT_EQ(s.pixelAt(40 + by.x, 30 + by.y), Colour(30 * 50 + 40));
  }
}

TEST(Surface, FontsFillTheirCells) {
  for (const int height : {10, 20, 60})
    EXPECT_NEAR(textHeight({.height = height}), height, 1 + height / 20);
  const Font wide{.height = 20, .width = 20};
  EXPECT_NEAR(averageLetterWidth(wide), 20, 2);
  EXPECT_GT(textWidth("pin 14", wide), textWidth("pin 14", {.height = 20}));
}
