// The state behind a Surface: its pixels, or a sheet of paper, and the painter that draws there.
#pragma once

#include <QImage>
#include <QPainter>
#include <QRegion>
#include <algorithm>
#include <vector>

#include "platform/surface.h"

namespace platform {

constexpr int kLightInk = 0xC0;  ///< no part of what counts as white on paper is darker

struct Surface::Impl {
  Impl(int width, int height, Colour fill);
  Impl(QPainter& paper, int width, int height);

  int width, height;
  std::vector<uint32_t> pixels;  ///< empty on paper
  QImage image;                  ///< a form of `pixels` that a painter can draw on
  QPainter ownPainter;
  QPainter* paper = nullptr;
  double dotsPerPixel = 1;  ///< on paper, where hatches and thin lines must stay visible

  /// On paper white is black, and yellow dark enough to be seen.
  Colour ink(Colour colour) const {
    constexpr int kShade = 0x60, kBright = 0xC0;
    const int red = colour & 0xFF, green = colour >> 8 & 0xFF, blue = colour >> 16 & 0xFF;
    const int darkest = std::min({red, green, blue});
    if (!paper) return colour;
    if (darkest >= kLightInk) return 0;
    const bool isFaint = darkest < kShade && (3 * red + 6 * green + blue) / 10 >= kBright;
    return isFaint ? rgb(red / 2, green / 2, blue / 2) : colour;
  }

  Rop rop = Rop::Copy;
  PenStyle penStyle = PenStyle::Solid;
  int penWidth = 1;
  Colour penColour = 0;
  BrushKind brushKind = BrushKind::Hollow;
  Colour brushColour = 0;
  Point hatchOrigin;
  Colour background = rgb(255, 255, 255);
  bool opaque = false;
  Colour textColour = 0;
  Point at;

  QRegion paintArea;  ///< set while a window paints: what was invalid
  bool painting = false;
  Rect clip;
  bool clipping = false;

  Rect dirty;  ///< drawn on since the window last showed it

  void resize(int newWidth, int newHeight, Colour fill);
  void clipChanged();
  void touch(const Rect& area) { show(intersection(area, limits)); }
  void show(const Rect& area) { dirty = united(dirty, area); }  ///< on the screen, some time soon

  /// The painter with the state of the surface, for outlines and fills of any kind.
  QPainter& painter();
  void changed() { stale = true; }

  bool hasPen() const { return penStyle != PenStyle::None; }
  bool isThin() const { return penWidth <= 1; }
  /// Under Not and Xor the joints of a wide line would cancel: it has to be one stroke.
  bool canBeDrawnInPieces() const {
    return isThin() || (!paper && rop != Rop::Not && rop != Rop::Xor);
  }
  /// Under Not and Xor the outline of a filled shape would cancel the fill below it. A shape of
  /// one colour is therefore filled only.
  bool cancelsItself() const {
    const bool oneColour = rop == Rop::Not || (rop == Rop::Xor && penColour == brushColour);
    return oneColour && hasPen() && isThin() && brushKind != BrushKind::Hollow && !paper;
  }
  uint32_t* pixelToDraw(int x, int y);  ///< null where drawing leaves no trace
  /// Draws one row of pixels, without telling the window.
  void row(int y, int left, int right, Colour);
  void fillRow(int y, int left, int right);  ///< with the brush
  void fillRows(const Rect&, Colour);
  void line(Point from, Point to);
  void strokeRectangle(const Rect& outer);
  void hatchPaper(const QPolygon&);  ///< a painter's own hatches are too fine for paper

 private:
  void rowWithin(const Rect& part, int y, int left, int right, Colour);

  bool stale = true;
  bool clipStale = true;
  Rect limits;          ///< of the pixels that may change
  QRegion limitRegion;  ///< the same exactly, when it is no rectangle
  bool limitsAreRect = true;
};

/// A QImage over the same pixels for a widget: its pixels are those of the display.
QImage pixelsOnDisplay(const Surface::Impl&);

QFont toQt(const Font&);        ///< for a surface
QFont widgetFont(const Font&);  ///< the same size for the letters of a widget

}  // namespace platform
