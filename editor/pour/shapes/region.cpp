/*
 * Works out which parts of a curve lie inside a shape: a band round a core curve, a rectangle or a
 * polygon. Region::cover compares boxes, solves straight lines against rectangles and straight
 * bands by formula, settles arcs that are plainly inside or outside a band, and leaves the rest to
 * coverBySplitting, which cuts the curve at the border and asks Shape::contains about each piece.
 * Spans count in places along the curve, 0 to 1; join merges them and invert turns them into what
 * is left free. What lies within kHair of a border does not count as inside.
 */
#include "editor/pour/shapes/region.h"

namespace pour {
namespace {

/// The x of a curve at a height that it reaches.
double xAt(const Curve& curve, double y) {
  // A level line would divide by zero; contains asks only about edges whose ends lie on different
  // sides of the height.
  if (!curve.isArc())
    return curve.a.x + (curve.b.x - curve.a.x) * (y - curve.a.y) / (curve.b.y - curve.a.y);
  const double rise = y - curve.centre.y;
  const double aside = std::sqrt(std::max(0.0, (curve.radius - rise) * (curve.radius + rise)));
  // An arc runs counter-clockwise, so it rises on the right half of its circle and falls on the
  // left.
  return curve.centre.x + (curve.b.y > curve.a.y ? aside : -aside);
}

std::vector<Curve> borderOfBand(const Curve& core, double reach) {
  std::vector<Curve> border;
  border.reserve(8);
  if (core.a == core.b) {
    addArc(border, core.a + Vec{reach, 0}, core.a + Vec{reach, 0}, core.a, reach);
    return border;
  }
  const auto rightAt = [&](Vec end) {
    return (core.isArc() ? unit(end - core.centre) : leftOf(unit(core.a - core.b))) * reach;
  };
  const Vec atA = rightAt(core.a), atB = rightAt(core.b);
  if (!core.isArc()) {
    border.push_back(Curve::line(core.a + atA, core.b + atB));
    border.push_back(Curve::line(core.a - atA, core.b - atB));
  } else {
    border.push_back({core.a + atA, core.b + atB, core.centre, core.radius + reach});
    // A band that reaches the centre of its arc or beyond has no inner edge.
    if (core.radius > reach)
      border.push_back({core.a - atA, core.b - atB, core.centre, core.radius - reach});
  }
  addArc(border, core.a - atA, core.a + atA, core.a, reach);
  addArc(border, core.b + atB, core.b - atB, core.b, reach);
  return border;
}

std::vector<Curve> borderOfRectangle(const Shape& shape) {
  const Vec x = shape.axis * shape.half.x, y = leftOf(shape.axis) * shape.half.y, c = shape.centre;
  return {Curve::line(c - x - y, c + x - y), Curve::line(c + x - y, c + x + y),
          Curve::line(c + x + y, c - x + y), Curve::line(c - x + y, c - x - y)};
}

/// Where the two run along each other or only touch, the edge's ends tell where that ends.
void addSplits(const Curve& curve, const Box& near, const Curve& edge, std::vector<double>& out) {
  if (!edge.box().meets(near)) return;
  const auto split = [&](Vec p) {
    const double place = curve.placeOf(p);
    if (place > 0 && place < 1) out.push_back(place);
  };
  Vec found[2];
  for (int i = crossings(curve, edge, found); i-- > 0;) split(found[i]);
  for (const Vec end : {edge.a, edge.b}) {
    if (near.holds(end) && curve.distanceTo(end) < kHair) split(end);
  }
}

// A line enters and leaves a rectangle or a straight band once, and most questions are of this
// sort. These work on the endless line through a curve; a span that ends before it begins is none.

constexpr Span kNowhere{Box::kFar, -Box::kFar}, kEverywhere{-Box::kFar, Box::kFar};

/// Where start + slope * place lies within `half` of 0.
Span between(double start, double slope, double half) {
  // Without slope the value stays at start, within reach everywhere or nowhere. Otherwise start
  // -5, slope 10 and half 2 give the span 0.3 to 0.7.
  if (slope == 0 || half <= 0) return std::abs(start) < half ? kEverywhere : kNowhere;
  const double one = (-half - start) / slope, other = (half - start) / slope;
  return {std::min(one, other), std::max(one, other)};
}

Span inRectangle(const Curve& line, Vec centre, Vec axis, Vec half) {
  const Vec start = line.a - centre, way = line.b - line.a;
  const Span along = between(dot(axis, start), dot(axis, way), half.x);
  const Span across = between(cross(axis, start), cross(axis, way), half.y);
  const Span both{std::max(along.from, across.from), std::min(along.to, across.to)};
  return both.from < both.to ? both : kNowhere;
}

Span inDisc(const Curve& line, Vec centre, double radius) {
  const Vec start = line.a - centre, way = line.b - line.a;
  const double square = dot(way, way), aside = cross(way, start);
  // The squared half chord, scaled by the squared length of the line; a line that just touches
  // gives 0 and counts as outside. cover sends no line of zero length here, which would divide by
  // zero below.
  const double room = radius * radius * square - aside * aside;
  if (room <= 0) return kNowhere;
  const double middle = -dot(way, start), half = std::sqrt(room);
  return {(middle - half) / square, (middle + half) / square};
}

Span inConvex(const Curve& line, const Shape& shape) {
  if (shape.form == Shape::kRectangle)
    return inRectangle(line, shape.centre, shape.axis, shape.half - Vec{kHair, kHair});
  const Curve& core = shape.core;
  const double reach = shape.reach - kHair;
  if (reach <= 0) return kNowhere;
  const Span first = inDisc(line, core.a, reach);
  if (core.a == core.b) return first;
  const Span last = inDisc(line, core.b, reach);
  const double chord = core.chord();
  const Span body = inRectangle(line, (core.a + core.b) * 0.5, (core.b - core.a) * (1 / chord),
                                {chord / 2, reach});
  // The band is convex and made up of two discs and a body, so the line is in it from the first
  // entry to the last exit. kNowhere drops out by itself, since it begins at the far end and ends
  // at the near one.
  return {std::min({first.from, body.from, last.from}), std::max({first.to, body.to, last.to})};
}

bool isConvex(const Shape& shape) {
  return shape.form == Shape::kRectangle || (shape.form == Shape::kBand && !shape.core.isArc());
}

}  // namespace

Polygon::Polygon(std::vector<Curve> edges) : edges_(std::move(edges)) {
  std::vector<Box> boxes;
  for (const Curve& edge : edges_) boxes.push_back(edge.box());
  grid_ = Grid(std::move(boxes));
}

bool Polygon::contains(Vec p) const {
  bool inside = false;
  // Counts the edges that a ray to the right crosses; an odd number means inside. An end exactly
  // at the ray's height counts as below it, so a ray through the joint of two rising edges counts
  // them once.
  grid_.each({p, {Box::kFar, p.y}}, [&](int i) {
    const Curve& edge = edges_[i];
    if ((edge.a.y <= p.y) != (edge.b.y <= p.y) && xAt(edge, p.y) > p.x) inside = !inside;
  });
  return inside && !hasEdgeWithin(kHair, p);
}

bool Polygon::hasEdgeWithin(double distance, Vec p) const {
  return grid_.any(Box{p, p}.grown(distance),
                   [&](int i) { return edges_[i].distanceTo(p) < distance; });
}

double Polygon::roomAbove(Vec p) const {
  // The ray ends 1 above the polygon, so where nothing is in the way the answer is that far and
  // not endless.
  const Curve ray = Curve::line(p, {p.x, box().high.y + 1});
  double room = ray.chord();
  grid_.each(ray.box(), [&](int i) {
    Vec found[2];
    for (int k = crossings(ray, edges_[i], found); k-- > 0;)
      room = std::min(room, found[k].y - p.y);
  });
  return room;
}

std::optional<Vec> Polygon::selfCrossing(double slack) const {
  std::optional<Vec> place;
  for (int i = 0; i < int(edges_.size()) && !place; ++i) {
    const Curve& edge = edges_[i];
    grid_.each(edge.box(), [&](int j) {
      const Curve& other = edges_[j];
      if (j <= i) return;
      Vec found[2];
      const int count = crossings(edge, other, found);
      for (int k = 0; k < count; ++k) {
        // Edges that cross lead away from each other; those that graze or meet at an end do not.
        const auto isClear = [&](const Curve& of, const Curve& from) {
          return from.distanceTo(of.a) > slack && from.distanceTo(of.b) > slack;
        };
        const bool grazes = count == 2 && length(found[0] - found[1]) < slack;
        if (!grazes && isClear(edge, other) && isClear(other, edge)) place = found[k];
      }
    });
  }
  return place;
}

// Only bands and rectangles change; a polygon comes back at its old size.
Shape Shape::grown(double by) const {
  Shape larger = *this;
  if (form == kBand) larger.reach += by;
  if (form == kRectangle) larger.half = half + Vec{by, by};
  return larger;
}

Box Shape::box() const {
  if (form == kPolygon) return polygon->box();
  if (form == kBand) return core.box().grown(reach);
  const double c = std::abs(axis.x), s = std::abs(axis.y);
  // A turned rectangle reaches furthest at its corners: half sizes 10 and 5 at 45 degrees give
  // 10.6 either way.
  const Vec corner{c * half.x + s * half.y, s * half.x + c * half.y};
  return {centre - corner, centre + corner};
}

bool Shape::contains(Vec p) const {
  if (form == kPolygon) return polygon->contains(p);
  if (form == kBand) return core.distanceTo(p) < reach - kHair;
  return std::abs(dot(axis, p - centre)) < half.x - kHair &&
         std::abs(cross(axis, p - centre)) < half.y - kHair;
}

Region::Region(Shape shape) : shape_(std::move(shape)), box_(shape_.box()) {
  if (shape_.form == Shape::kRectangle) border_ = borderOfRectangle(shape_);
  if (shape_.form == Shape::kBand && shape_.reach > 0)
    border_ = borderOfBand(shape_.core, shape_.reach);
}

// True when this shape alone covers the whole curve. Spans are appended, so those of other regions
// may already be there, and only join puts them in order.
bool Region::cover(const Curve& curve, Spans& covered) const {
  if (!curve.box().meets(box_)) return false;
  if (!curve.isArc() && curve.a != curve.b && isConvex(shape_)) {
    const Span whole = inConvex(curve, shape_);
    const Span inside{std::max(whole.from, 0.0), std::min(whole.to, 1.0)};
    if (inside.from < inside.to) covered.push_back(inside);
    return inside.from == 0 && inside.to == 1;
  }
  if (curve.isArc() && shape_.form == Shape::kBand) {
    // An arc stays within half its chord of the chord's middle.
    const double apart = shape_.core.distanceTo((curve.a + curve.b) * 0.5);
    const double half = curve.chord() / 2;
    if (apart - half >= shape_.reach) return false;
    if (apart + half < shape_.reach - kHair) return covered.push_back({0, 1}), true;
  }
  return coverBySplitting(curve, covered);
}

bool Region::coverBySplitting(const Curve& curve, Spans& covered) const {
  static std::vector<double> splits;  // kept for its room: this runs millions of times
  const Box near = curve.box().grown(kHair);
  splits.clear();
  if (const Polygon* polygon = shape_.polygon.get()) {
    polygon->grid().each(near, [&](int i) { addSplits(curve, near, polygon->edges()[i], splits); });
  } else {
    for (const Curve& edge : border_) addSplits(curve, near, edge, splits);
  }
  std::ranges::sort(splits);
  splits.push_back(1);

  const size_t before = covered.size();
  double from = 0;
  // Between two splits the curve does not cross the border, so the middle of a piece speaks for
  // all of it. Splits at 0.3 and 0.7 have the places 0.15, 0.5 and 0.85 tested.
  for (const double to : splits) {
    if (to == from) continue;
    const Vec middle = curve.at((from + to) / 2);
    if (box_.holds(middle) && shape_.contains(middle)) {
      // Spans left by earlier calls must not be extended, hence the look at before.
      const bool goesOn = covered.size() > before && covered.back().to == from;
      goesOn ? void(covered.back().to = to) : covered.push_back({from, to});
    }
    from = to;
  }
  return covered.size() > before && covered.back().from == 0 && covered.back().to == 1;
}

bool Region::meets(const Curve& curve) const {
  // These spans outlive the call to keep their room. Like the splits in coverBySplitting they are
  // shared by all calls, so only one thread at a time may ask.
  static Spans covered;
  covered.clear();
  cover(curve, covered);
  return !covered.empty();
}

bool join(Spans& spans) {
  std::ranges::sort(spans, {}, &Span::from);
  size_t count = 0;
  for (const Span& span : spans) {
    // Overlapping or touching spans merge: 0.1 to 0.6 and 0.5 to 0.8 become 0.1 to 0.8.
    if (count > 0 && span.from <= spans[count - 1].to)
      spans[count - 1].to = std::max(spans[count - 1].to, span.to);
    else
      spans[count++] = span;
  }
  spans.resize(count);
  return count == 1 && spans[0].from <= 0 && spans[0].to >= 1;
}

void invert(Spans& spans) {
  std::ranges::sort(spans, {}, &Span::from);
  size_t count = 0;
  double free = 0;
  for (size_t i = 0; i < spans.size(); ++i) {
    // Copied, because the gap written next may overwrite this very entry. Spans 0.2 to 0.4 and 0.3
    // to 0.6 leave 0 to 0.2 and 0.6 to 1.
    const Span taken = spans[i];
    if (taken.from > free) spans[count++] = {free, taken.from};
    free = std::max(free, taken.to);
  }
  spans.resize(count);
  if (free < 1) spans.push_back({free, 1});
}

}  // namespace pour
