// The film is read line by line, as a scanner does. What the marks leave free on a line is copper,
// and is one piece with the copper that it faces on the next line. The lines are as far apart as
// the thinnest mark is wide, so no gap falls between two of them.
#include "editor/output/artwork/plane_pieces.h"

#include <algorithm>
#include <cmath>

#include "editor/output/artwork/pen.h"
#include "zibdb/database.h"
#include "zibdb/disjoint_sets.h"

namespace art {
namespace {

// The same as the hairline in pen.cpp that stands in for a missing width. If that one becomes
// thinner, this must follow, or a gap could slip between two lines.
constexpr double kLineInches = 0.001;
constexpr double kSagInches = 0.0001;  ///< of a chord under its arc

struct Stretch {
  double from, to;
  // Stretches that only touch do not meet: 0 to 10 and 10 to 20 stay apart.
  bool meets(const Stretch& other) const { return from < other.to && other.from < to; }
};
using Stretches = std::vector<Stretch>;

Stretch acrossDisc(Spot centre, double radius, double y) {
  // The maximum keeps rounding at the rim from giving the root of a negative number; the stretch
  // is then a single point.
  const double half = std::sqrt(std::max(radius * radius - (y - centre.y) * (y - centre.y), 0.0));
  return {centre.x - half, centre.x + half};
}

/// Where a line at that height runs inside the polygon.
Stretches acrossPolygon(std::span<const Spot> corners, double y) {
  std::vector<double> crossings;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Spot a = corners[i], b = corners[i + 1 < corners.size() ? i + 1 : 0];
    // A side counts when exactly one end is at or below the line. So a corner that the line passes
    // through counts once, level sides are left out, and the division is never by zero.
    if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
  }
  std::ranges::sort(crossings);
  // Sorted crossings alternate between entering and leaving, so the first and second bound copper
  // or hole, the second and third do not.
  Stretches inside;
  for (size_t i = 0; i + 1 < crossings.size(); i += 2)
    inside.push_back({crossings[i], crossings[i + 1]});
  return inside;
}

/// What is taken out of the plane: polygons, and discs, which have one corner and a radius.
struct Hole {
  std::vector<Spot> corners;
  // Above 0 for a disc; 0 tells Scan to treat the corners as a polygon.
  double radius = 0;
  double low = 0, high = 0;
};

// Visits the shape of each mark and breaks it down into discs and polygons, the two forms that
// Scan can cut with a line.
class Holes {
 public:
  std::vector<Hole> all;

  void operator()(const Flash& flash) {
    // What is not a rectangle becomes a stroke between the centres of its round ends. A flash of
    // 60 by 20 has r = 10 and runs from -20 to 20 in x, 20 wide; a round one has both ends in one
    // place and leaves one disc.
    const double w = flash.width / 2, h = flash.height / 2, r = std::min(w, h);
    const auto at = [&](double x, double y) { return Spot{flash.at.x + x, flash.at.y + y}; };
    if (flash.shape == kShapeRectangle)
      return polygon({at(-w, -h), at(w, -h), at(w, h), at(-w, h)});
    (*this)(Stroke{at(r - w, r - h), at(w - r, h - r), 2 * r});
  }
  void operator()(const Stroke& stroke) {
    const auto [a, b, width] = stroke;
    disc(a, width / 2);
    // Two equal ends have no direction, and the scale below would divide by zero.
    if (a == b) return;
    disc(b, width / 2);
    // x and y make a step of half the width square to the stroke. From (0, 0) to (30, 40) with
    // width 10 the scale is 0.1 and the step (-4, 3), which is 5 long.
    const double scale = width / 2 / std::hypot(b.x - a.x, b.y - a.y);
    const double x = (a.y - b.y) * scale, y = (b.x - a.x) * scale;
    polygon({{a.x + x, a.y + y}, {b.x + x, b.y + y}, {b.x - x, b.y - y}, {a.x - x, a.y - y}});
  }
  void operator()(const Arc& arc) {
    const double radius = arc.radius(), sweep = arc.sweep(), sag = kSagInches / inches_;
    const double start = std::atan2(arc.from.y - arc.centre.y, arc.from.x - arc.centre.x);
    // A chord over an angle t sags by about radius * t * t / 8, which solved for t gives the root.
    // At a radius of 0.05 inch t is about 0.126, so a quarter turn takes 13 chords. The maximum
    // avoids dividing by a radius of zero.
    const int chords = 1 + int(sweep / std::sqrt(8 * sag / std::max(radius, sag)));
    Spot from = arc.from;
    for (int i = 1; i <= chords; ++i) {
      const double angle = start + sweep * i / chords;
      const Spot to{arc.centre.x + radius * std::cos(angle),
                    arc.centre.y + radius * std::sin(angle)};
      (*this)(Stroke{from, to, arc.width});
      from = to;
    }
  }
  void operator()(const Area& area) { polygon(area.corners); }

 private:
  void disc(Spot at, double radius) { all.push_back({{at}, radius, at.y - radius, at.y + radius}); }
  void polygon(std::vector<Spot> corners) {
    // Needs at least one corner. The results are copies, so they outlast the move of the corners.
    const auto [low, high] = std::ranges::minmax(corners, {}, &Spot::y);
    all.push_back({std::move(corners), 0, low.y, high.y});
  }

  const double inches_ = boardHeader().baseUnitInches;
};

/// What a line leaves of `copper` when all that is `taken` has gone.
Stretches without(const Stretches& copper, Stretches& taken) {
  // Sorting by start lets one pass from left to right do. Copper from 0 to 100 without 20 to 40
  // and 30 to 50 leaves 0 to 20 and 50 to 100.
  std::ranges::sort(taken, {}, &Stretch::from);
  Stretches left;
  for (const Stretch& whole : copper) {
    double from = whole.from;
    for (const Stretch& gap : taken) {
      if (gap.from >= whole.to) break;
      if (gap.from > from) left.push_back({from, gap.from});
      // The maximum matters when a gap lies within an earlier, longer one: copper must not begin
      // again before the longer one ends.
      from = std::max(from, gap.to);
    }
    if (from < whole.to) left.push_back({from, whole.to});
  }
  return left;
}

/// The copper of a plane, line by line.
class Scan {
 public:
  explicit Scan(const Artwork& plane) {
    const auto [low, high] = std::ranges::minmax(plane.outline, {}, &Spot::y);
    low_ = low.y;
    Holes holes;
    for (const Mark& mark : plane.marks) std::visit(holes, mark.shape);
    // The lowest hole comes last, so it can be taken off the back cheaply as the lines rise.
    std::ranges::sort(holes.all, std::greater{}, &Hole::low);
    std::vector<Hole> open;
    Stretches taken;
    for (double y = low_; y < high.y; y += pitch_) {
      for (; !holes.all.empty() && holes.all.back().low <= y; holes.all.pop_back())
        open.push_back(std::move(holes.all.back()));
      // Holes that lie wholly below the line are dropped, so each line looks only at those that
      // can reach it.
      std::erase_if(open, [y](const Hole& hole) { return hole.high < y; });
      taken.clear();
      for (const Hole& hole : open) {
        if (hole.radius > 0)
          taken.push_back(acrossDisc(hole.corners[0], hole.radius, y));
        else
          std::ranges::copy(acrossPolygon(hole.corners, y), std::back_inserter(taken));
      }
      std::ranges::copy(without(acrossPolygon(plane.outline, y), taken),
                        std::back_inserter(copper_));
      // Pushed for a line without copper too, so that the index of an entry stays the number of
      // its line.
      ends_.push_back(int(copper_.size()));
    }
  }

  int size() const { return int(copper_.size()); }

  /// Each two stretches that face each other.
  template <class Visit>
  void eachPair(Visit&& visit) const {
    for (size_t line = 1; line < ends_.size(); ++line) {
      int below = startOf(int(line) - 1), above = startOf(int(line));
      while (below < ends_[line - 1] && above < ends_[line]) {
        if (copper_[below].meets(copper_[above])) visit(below, above);
        // Moves on from the stretch that ends first, as it can meet nothing further along. This
        // needs both lines in order from left to right, as without() leaves them.
        copper_[below].to < copper_[above].to ? ++below : ++above;
      }
    }
  }

  template <class Visit>
  void eachAt(const Joint& joint, Visit&& visit) const {
    // At least one line spacing, so that a tiny joint cannot fall between two lines.
    const double radius = std::max(double(joint.radius), pitch_);
    const int last = std::min(int((joint.at.y + radius - low_) / pitch_), int(ends_.size()) - 1);
    for (int line = std::max(int(std::ceil((joint.at.y - radius - low_) / pitch_)), 0);
         line <= last; ++line) {
      const Stretch pin = acrossDisc(spotOf(joint.at), radius, low_ + line * pitch_);
      for (int i = startOf(line); i < ends_[line]; ++i)
        if (copper_[i].meets(pin)) visit(i);
    }
  }

 private:
  int startOf(int line) const { return line > 0 ? ends_[line - 1] : 0; }

  const double pitch_ = kLineInches / boardHeader().baseUnitInches;
  double low_;
  Stretches copper_;
  std::vector<int> ends_;  ///< by line, into `copper_`
};

}  // namespace

std::vector<int> piecesOf(const Artwork& plane, std::span<const Joint> joints) {
  // Starts as zeros, so with fewer than two joints or no proper outline all count as one piece.
  std::vector<int> pieces(joints.size());
  if (joints.size() < 2 || plane.outline.size() < 3) return pieces;
  const Scan scan(plane);
  // The stretches come first and the joints after them: with 500 stretches, joint 2 is element
  // 502. A joint that meets several stretches joins them, and one that meets none keeps a group to
  // itself.
  DisjointSets sets(scan.size() + int(joints.size()));
  scan.eachPair([&](int below, int above) { sets.join(below, above); });
  for (size_t i = 0; i < joints.size(); ++i)
    scan.eachAt(joints[i], [&](int stretch) { sets.join(stretch, scan.size() + int(i)); });
  // Read only after the last join, since each join can merge groups.
  for (size_t i = 0; i < joints.size(); ++i) pieces[i] = sets.groupOf(scan.size() + int(i));
  return pieces;
}

}  // namespace art
