// Prints to scale.
#include <cmath>
#include <set>

#include "editor/output/devices/devices.h"
#include "platform/printing.h"
#include "zibdb.h"
#include "zibdb/numbers.h"

using namespace art;
using platform::BrushKind;
using platform::PenStyle;

namespace {

constexpr platform::Colour kBlack = 0, kWhite = 0xFFFFFF;

/// The board's outline lies on the global layer.
bool showsOneLayer(const Artwork& artwork) {
  // Layer 0 is in the set from the start, so two entries mean one used layer beside it: marks on
  // 0, 3 and 3 give {0, 3} and true, marks on 0 alone give false.
  std::set<int> layers{0};
  for (const Mark& mark : artwork.marks)
    if (!(LevGetPtr(mark.layer)->flags & kLayerUnused)) layers.insert(mark.layer);
  return layers.size() == 2;
}

// Turns marks, in inches with y running up, into dots on a page where y runs down. It keeps
// references to the page and the look, so both must outlive it.
class Printer {
 public:
  Printer(platform::PrintJob& job, const PrintLook& look, const Artwork& artwork)
      : page_(job.page()),
        look_(look),
        perInch_(job.dotsPerInch()),
        hasPaleFills_(look.inColor || !showsOneLayer(artwork)) {
    const Box box = artwork.box();
    origin_ = {0, double(page_.height())};
    if (!look.centred) return;
    // Puts the middle of the box on the middle of the page. At 600 dots per inch, a box from x = 1
    // to 3 on a page 4800 dots wide gets (4800 - 2400) / 2 = 1200, and its middle lands on 1200 +
    // 2 * 600 = 2400.
    origin_ = {(page_.width() - (box.low.x + box.high.x) * perInch_) / 2,
               (page_.height() + (box.low.y + box.high.y) * perInch_) / 2};
  }

  void draw(const Mark& mark) {
    ink_ = look_.inColor && mark.color != kWhite ? mark.color : kBlack;
    if (mark.isFill && hasPaleFills_) ink_ = platform::paleInk(ink_);
    std::visit(*this, mark.shape);
  }

  bool holds(const Box& box) const {
    // On paper y runs down, so the high corner of the box has the smaller y and is held against
    // the top edge.
    const platform::Point low = dotOf(box.low), high = dotOf(box.high);
    return low.x >= 0 && high.y >= 0 && high.x <= page_.width() && low.y <= page_.height();
  }

  void operator()(const Flash& flash) {
    if (flash.shape == kShapeRectangle) {
      const auto [x, y] = flash.at;
      const double w = flash.width / 2, h = flash.height / 2;
      return polygon({{x - w, y - h}, {x + w, y - h}, {x + w, y + h}, {x - w, y + h}},
                     look_.hollowPads);
    }
    const double radius = std::min(flash.width, flash.height) / 2;
    // Half the length of the straight part, 0 in the shorter direction: 0.10 by 0.06 gives radius
    // 0.03 and half {0.02, 0}. Each corner of the rim is pushed outwards by it, so one loop makes
    // circles and oblongs.
    const Spot half{flash.width / 2 - radius, flash.height / 2 - radius};
    std::vector<Spot> rim;
    for (int i = 0; i < kRimCorners; ++i) {
      const double angle = (i + 0.5) * 2 * std::numbers::pi / kRimCorners;
      const double c = std::cos(angle), s = std::sin(angle);
      rim.push_back({flash.at.x + std::copysign(half.x, c) + radius * c,
                     flash.at.y + std::copysign(half.y, s) + radius * s});
    }
    polygon(rim, look_.hollowPads);
  }

  void operator()(const Stroke& stroke) {
    // Compared in dots, since a short stroke can shrink to a single one. It is then drawn as a
    // round pad, hollow when pads are.
    if (dotOf(stroke.from) == dotOf(stroke.to)) {
      const double size = stroke.width;
      return (*this)(Flash{kShapeRound, stroke.from, size, size});
    }
    polyline({stroke.from, stroke.to}, stroke.width);
  }

  void operator()(const Arc& arc) {
    constexpr int kChords = kRimCorners / 2;
    const double start = std::atan2(arc.from.y - arc.centre.y, arc.from.x - arc.centre.x);
    std::vector<Spot> way;
    for (int i = 0; i <= kChords; ++i) {
      const double angle = start + arc.sweep() * i / kChords;
      way.push_back({arc.centre.x + arc.radius() * std::cos(angle),
                     arc.centre.y + arc.radius() * std::sin(angle)});
    }
    polyline(way, arc.width);
  }

  void operator()(const Area& area) { polygon(area.corners, false); }

 private:
  static constexpr int kRimCorners = 48;

  platform::Point dotOf(Spot p) const {
    constexpr double kFarthestDot = 1e8;
    const auto dot = [=](double value) {
      return rounded(std::clamp(value, -kFarthestDot, kFarthestDot));
    };
    return {dot(origin_.x + p.x * perInch_), dot(origin_.y - p.y * perInch_)};
  }

  std::vector<platform::Point> dotsOf(const std::vector<Spot>& spots) const {
    std::vector<platform::Point> dots;
    for (const Spot spot : spots) dots.push_back(dotOf(spot));
    return dots;
  }

  void polyline(const std::vector<Spot>& spots, double width) {
    // No line is thinner than 2 dots: 0.002 inch at 600 dots per inch would be 1.2.
    page_.pen(PenStyle::Solid, std::max(rounded(width * perInch_), 2), ink_);
    page_.polyline(dotsOf(spots));
  }

  void polygon(std::vector<Spot> corners, bool hollow) {
    constexpr double kRimInches = 0.004;
    if (hollow) {
      // The rim is drawn as an open line, so the first corner is repeated to close it.
      corners.push_back(corners.front());
      return polyline(corners, kRimInches);
    }
    page_.pen(PenStyle::None, 0, ink_);
    page_.brush(BrushKind::Solid, ink_);
    page_.polygon(dotsOf(corners));
  }

  platform::Surface& page_;
  const PrintLook& look_;
  const double perInch_;
  const bool hasPaleFills_;
  Spot origin_;  ///< in dots
  platform::Colour ink_ = kBlack;
};

}  // namespace

bool printArtwork(const Artwork& artwork, const PrintLook& look, platform::PrintJob& job) {
  Printer printer(job, look, artwork);
  // Fills go down first, so that they do not cover the other marks.
  for (const bool fills : {true, false})
    for (const Mark& mark : artwork.marks)
      if (mark.isFill == fills) printer.draw(mark);
  const int line = job.dotsPerInch() / 6;
  job.page().textColour(kBlack);
  job.page().background(kWhite, false);
  job.page().text(line, line, wholeTitle(artwork, look.title), {.height = line});
  // The page is drawn either way; the result tells whether the artwork fits on it.
  return printer.holds(artwork.box());
}
