/*
 * Brings the shapes of a plot from base units on the board to inches on the film, and measures
 * them. `placed` first refuses a placement that it cannot carry out, then sends each mark and the
 * outline through one Mover; BoxMaker visits the same variant to find the extent. A new kind of
 * shape needs a call operator in both visitors.
 */
#include "editor/output/artwork/artwork.h"

#include <algorithm>
#include <cmath>

#include "editor/output/jobs/jobs.h"
#include "messages/output.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"

namespace art {
namespace {

using namespace texts::artwork;

class Mover {
 public:
  explicit Mover(const Placement& placement)
      : placement_(placement),
        inches_(boardHeader().baseUnitInches),
        scale_(inches_ * placement.multiplier / placement.divisor),
        quarters_((placement.degrees / 90 % 4 + 4) % 4) {}

  void move(Spot& spot) const {
    Spot p{spot.x - boardHeader().datumX, spot.y - boardHeader().datumY};
    if (placement_.mirrored) p.x = -p.x;
    for (int i = 0; i < quarters_; ++i) p = {-p.y, p.x};
    // The shift is in base units of the film, so the scale does not touch it: at 2 to 1 a shift of
    // 100 still moves by 100 units.
    spot = {p.x * scale_ + placement_.shiftX * inches_, p.y * scale_ + placement_.shiftY * inches_};
  }

  void operator()(Flash& flash) const {
    move(flash.at);
    flash.width *= scale_, flash.height *= scale_;
    // A flash has no angle of its own; after an odd number of quarter turns a pad of 60 by 20 must
    // be given as 20 by 60.
    if (quarters_ % 2) std::swap(flash.width, flash.height);
  }
  void operator()(Stroke& stroke) const {
    move(stroke.from), move(stroke.to);
    stroke.width *= scale_;
  }
  void operator()(Arc& arc) const {
    move(arc.from), move(arc.centre), move(arc.to);
    arc.width *= scale_;
    // A mirror turns the direction round. Swapping the ends makes the arc counter-clockwise again.
    if (placement_.mirrored) std::swap(arc.from, arc.to);
  }
  void operator()(Area& area) const {
    for (Spot& corner : area.corners) move(corner);
  }

 private:
  const Placement placement_;
  // Kept in this order: scale_ is initialised from inches_. Being a double, inches_ also keeps 1
  // to 2 from becoming an integer division.
  const double inches_, scale_;
  // From 0 to 3, also for negative angles: -90 gives -1, and (-1 + 4) % 4 is 3.
  const int quarters_;
};

struct BoxMaker {
  // Inside out at first, so that the first point sets both corners.
  Box box{{HUGE_VAL, HUGE_VAL}, {-HUGE_VAL, -HUGE_VAL}};

  void add(Spot p) {
    box.low = {std::min(box.low.x, p.x), std::min(box.low.y, p.y)};
    box.high = {std::max(box.high.x, p.x), std::max(box.high.y, p.y)};
  }
  void operator()(const Flash& flash) { add(flash.at); }
  void operator()(const Stroke& stroke) { add(stroke.from), add(stroke.to); }
  void operator()(const Arc& arc) {
    constexpr int kSteps = 8;
    const double start = std::atan2(arc.from.y - arc.centre.y, arc.from.x - arc.centre.x);
    for (int i = 0; i <= kSteps; ++i) {
      const double angle = start + arc.sweep() * i / kSteps;
      add({arc.centre.x + arc.radius() * std::cos(angle),
           arc.centre.y + arc.radius() * std::sin(angle)});
    }
  }
  void operator()(const Area& area) {
    for (const Spot corner : area.corners) add(corner);
  }
};

}  // namespace

double Arc::radius() const { return std::hypot(from.x - centre.x, from.y - centre.y); }

double Arc::sweep() const {
  const Spot a{from.x - centre.x, from.y - centre.y}, b{to.x - centre.x, to.y - centre.y};
  // From the cross and dot products, hence between 0 and half a turn: from (1, 0) to (0, 1) they
  // are 1 and 0, which gives a quarter.
  return std::abs(std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y));
}

Box Artwork::box() const {
  BoxMaker maker;
  for (const Mark& mark : marks) std::visit(maker, mark.shape);
  // Without marks the maker's box is still infinite, so an empty one at zero is given instead.
  return marks.empty() ? Box{} : maker.box;
}

Placement placementOf(const DbReport& job) {
  const bool isShifted = !(job.flags & kJobNotShifted);
  return {(job.flags & kJobMirrored) != 0,
          job.rotation,
          job.scaleNumerator,
          job.scaleDenominator,
          isShifted ? job.shiftX : 0,
          isShifted ? job.shiftY : 0};
}

Artwork placed(Artwork artwork, const Placement& placement) {
  if (placement.degrees % 90 != 0) throw Refusal(messageText(kIsTurned));
  // This also keeps the Mover from dividing by zero.
  if (placement.multiplier < 1 || placement.divisor < 1) throw Refusal(messageText(kBadScale));
  const Mover mover(placement);
  for (Mark& mark : artwork.marks) std::visit(mover, mark.shape);
  for (Spot& corner : artwork.outline) mover.move(corner);
  return artwork;
}

}  // namespace art
