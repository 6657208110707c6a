// Parts of the plane, and which stretches of a curve lie in them.
//
// A curve is split wherever it meets a region's border, and each stretch is judged by its middle.
// The border itself is outside. A split too many does no harm, so nothing here has to tell a
// crossing from a touch.
#pragma once

#include <memory>
#include <optional>

#include "editor/pour/shapes/grid.h"

namespace pour {

/// A closed outline of any form.
class Polygon {
 public:
  explicit Polygon(std::vector<Curve> edges);

  const std::vector<Curve>& edges() const { return edges_; }
  const Grid& grid() const { return grid_; }
  const Box& box() const { return grid_.bounds(); }

  bool contains(Vec p) const;
  bool hasEdgeWithin(double distance, Vec p) const;
  double roomAbove(Vec p) const;  ///< from a point inside straight up to the outline
  /// A place where two edges cross, farther than `slack` from their ends.
  std::optional<Vec> selfCrossing(double slack) const;

 private:
  std::vector<Curve> edges_;
  Grid grid_;
};

/// The form of a piece of copper.
struct Shape {
  enum Form { kBand, kRectangle, kPolygon };

  Form form = kBand;
  Curve core{};  ///< of a band: it is all within `reach` of this
  double reach = 0;
  Vec centre{}, axis{}, half{};  ///< of a rectangle
  std::shared_ptr<const Polygon> polygon{};

  static Shape band(const Curve& core, double reach) { return {.core = core, .reach = reach}; }
  static Shape rectangle(Vec centre, Vec axis, Vec half) {
    return {.form = kRectangle, .centre = centre, .axis = axis, .half = half};
  }
  static Shape inside(std::shared_ptr<const Polygon> polygon) {
    return {.form = kPolygon, .polygon = std::move(polygon)};
  }

  Shape grown(double by) const;  ///< a rectangle keeps its corners, a polygon its size
  Box box() const;
  bool contains(Vec p) const;
};

/// A stretch of a curve, between two of its places.
struct Span {
  double from, to;
};
using Spans = std::vector<Span>;

/// A shape with its border worked out.
class Region {
 public:
  explicit Region(Shape shape);

  const Shape& shape() const { return shape_; }
  const Box& box() const { return box_; }
  const std::vector<Curve>& border() const {
    return shape_.polygon ? shape_.polygon->edges() : border_;
  }

  /// Appends the stretches of the curve that lie inside. True when that is all of it.
  bool cover(const Curve& curve, Spans& covered) const;
  bool meets(const Curve& curve) const;

 private:
  bool coverBySplitting(const Curve& curve, Spans& covered) const;

  Shape shape_;
  Box box_;
  std::vector<Curve> border_;
};

/// Makes one of stretches that overlap or meet. True when they are the whole curve.
bool join(Spans& spans);
/// Turns stretches, which may overlap, into those that they leave free.
void invert(Spans& spans);

}  // namespace pour
