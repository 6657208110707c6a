// A picture that keeps its pixels, with the drawing state of whoever draws into it.
//
// Every view owns one: it *is* the window's pixels, so anything may draw at any time, and what is
// drawn twice under Not or Xor is gone again, byte for byte. Only texts may be smooth: every other
// pixel has one of the colours that were asked for.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/shapes.h"

namespace platform {

/// How a pixel that is drawn meets the one that is there. Not ignores the colour.
enum class Rop { Copy, Not, Xor, Or, And };

enum class PenStyle { None, Solid, Dotted };

/// The hatches have a period of 8 pixels and leave their gaps untouched. ForwardDiagonal falls to
/// the right, BackDiagonal rises.
enum class BrushKind { Hollow, Solid, ForwardDiagonal, BackDiagonal };

/// A letter cell in pixels. Height 0 is the desktop's size, width 0 the face's own proportion.
struct Font {
  std::string face = {};  ///< empty: the desktop's; "fixed": one width for all letters
  int height = 0;
  int width = 0;
  bool bold = false;
  bool italic = false;
  bool smooth = true;
  friend bool operator==(const Font&, const Font&) = default;
};

int textWidth(std::string_view text, const Font& font = {});
int textHeight(const Font& font = {});
int averageLetterWidth(const Font& font = {});

/// A small picture of the suite, such as a button's. The name is that of its file without the
/// ending, in any case.
class Picture {
 public:
  Picture() = default;
  explicit Picture(std::string_view name);
  explicit operator bool() const { return image_ != nullptr; }
  int width() const;
  int height() const;

 private:
  friend class Surface;
  std::shared_ptr<const class PictureImage> image_;
};

class Surface {
 public:
  Surface(int width, int height, Colour fill = rgb(255, 255, 255));
  ~Surface();
  Surface(const Surface&) = delete;
  Surface& operator=(const Surface&) = delete;

  int width() const;
  int height() const;
  Rect area() const { return {0, 0, width(), height()}; }

  // The state. It stays until it is changed, also from one paint to the next.
  Rop rop() const;
  void rop(Rop);
  void pen(PenStyle, int width, Colour);  ///< from width 2 on: solid, with round ends and joins
  void brush(BrushKind, Colour);
  void hatchOrigin(Point);  ///< a pixel with a stripe, for hatches that move with the picture
  void background(Colour, bool opaque);  ///< fills the gaps of dotted lines and behind texts
  void textColour(Colour);
  Point position() const;

  void moveTo(int x, int y);
  void lineTo(int x, int y);  ///< without its last pixel, so that a chain of lines has no doubles
  /// The four edges may come in any order; the right and bottom ones lie outside.
  void rectangle(int left, int top, int right, int bottom);
  void ellipse(int left, int top, int right, int bottom);
  /// The part of that ellipse's rim from the ray through `from` to the ray through `to`, counter-
  /// clockwise as seen. Equal rays give the whole rim. The position stays.
  void arc(int left, int top, int right, int bottom, Point from, Point to);
  void polygon(std::span<const Point>);  ///< closes itself; where it overlaps itself it is open
  void polyline(std::span<const Point>);
  void pixel(int x, int y, Colour);
  void text(int x, int y, std::string_view, const Font& = {});  ///< x, y: top left of the cell
  void text(int x, int y, std::string_view text, int cellHeight, int cellWidth) {
    this->text(x, y, text, Font{.height = cellHeight, .width = cellWidth, .smooth = false});
  }

  void fill(const Rect&, Colour);  ///< copies, whatever the state says
  void picture(int x, int y, const Picture&);

  void clip(const Rect&);  ///< nothing outside is drawn until unclip
  void unclip();
  Rect clipped() const;  ///< where drawing can leave traces now, at most this large

  /// Moves the pixels. What is uncovered keeps its old ones until somebody paints there.
  void scroll(int dx, int dy);

  Colour pixelAt(int x, int y) const;        ///< 0 outside
  bool save(const std::string& file) const;  ///< the ending says how: .png or .bmp

  struct Impl;  ///< the window layer's own business
  explicit Surface(std::unique_ptr<Impl>);
  Impl& impl() { return *impl_; }

 private:
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
