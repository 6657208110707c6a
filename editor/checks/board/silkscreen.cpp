// Silkscreen that lies on a pad or via. Its lines count without their width, texts as their boxes.
#include "editor/base/box_grid.h"
#include "editor/base/host.h"
#include "editor/checks/segment_meeting.h"
#include "editor/clearances/check.h"
#include "messages/checks.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::silkscreen;

using Outline = std::vector<Point>;  ///< a closed one ends with its first point

/// The rim of a pad, with chords for its round ends.
Outline outlineOf(const Figure& pad) {
  // Each half turn becomes 24 chords of 7.5 degrees with their ends on the rim, so between those
  // ends the outline runs slightly inside the true curve.
  constexpr int kChordsOfHalfTurn = 24;
  Outline outline;
  if (pad.core == Figure::kArea) {
    for (const Figure::Spot corner : pad.spot)
      outline.push_back({rounded(corner.x), rounded(corner.y)});
  } else {
    // Where both spots coincide, atan2(0, 0) gives 0 and the two half turns below close up to a
    // full circle.
    const double axis = std::atan2(pad.spot[1].y - pad.spot[0].y, pad.spot[1].x - pad.spot[0].x);
    for (const int end : {0, 1}) {
      for (int i = 0; i <= kChordsOfHalfTurn; ++i) {
        // End 0 sweeps from 90 to 270 degrees relative to the axis, round the back of the first
        // spot, and end 1 from 270 to 450, round the front of the second. The straight sides need
        // no points of their own: they are the steps from one half turn to the next.
        const double angle = axis + std::numbers::pi * (0.5 + end + 1.0 * i / kChordsOfHalfTurn);
        outline.push_back({rounded(pad.spot[end].x + pad.radius * std::cos(angle)),
                           rounded(pad.spot[end].y + pad.radius * std::sin(angle))});
      }
    }
  }
  outline.push_back(outline.front());
  return outline;
}

/// Where a line that touches the pad crosses its rim; nothing when it lies wholly inside.
std::optional<Point> crossingOfRim(const Figure& pad, Point from, Point to) {
  const Outline rim = outlineOf(pad);
  Point at;
  // The rim is walked from its end, so of two crossings the one on the later piece of the outline
  // is returned.
  for (size_t i = rim.size() - 1; i > 0; --i)
    if (segIntersect(rim[i - 1], rim[i], from, to, &at)) return at;
  return std::nullopt;
}

// Tries three cases in turn: a segment that crosses the rim, silk that starts on the pad, and an
// area that surrounds the pad. The silk needs at least one corner, since the first is read without
// a test.
std::optional<Point> hitOf(const DbObs& silk, const Figure& pad, const Extents& padBox) {
  for (const DbCrn* corner = silk.corner; corner + 1 < silk.corner + silk.cornerCount; ++corner) {
    const Point from = placeOf(corner[0]), to = placeOf(corner[1]);
    // The cheap comparison of boxes spares most pads the exact distance. A gap of 0 counts as
    // touching.
    if (!areWithin(boxAround(from, to), padBox) || gap(Figure::line(from, to), pad) > 0) continue;
    // A segment wholly inside the pad has no crossing, so the search goes on; the test of the
    // start below catches silk that never leaves the pad.
    if (const std::optional<Point> at = crossingOfRim(pad, from, to)) return at;
  }
  if (const Point start = placeOf(silk.corner[0]); gap(Figure::disc(start), pad) == 0) return start;
  if (silk.kind != kObsCopperArea) return std::nullopt;
  // With no edge across the rim, the pad is either all inside the area or all outside it, so one
  // point of the rim decides for the whole.
  const Point onRim = outlineOf(pad).front();
  return IntPointPoly(onRim.x, onRim.y, &silk) ? std::optional(onRim) : std::nullopt;
}

/// The pads and vias of one side.
class Lands {
 public:
  // The index of a figure is also its key in the grid, which is how silkTestObject gets from a
  // visited box back to the shape.
  explicit Lands(int layer) : figures_(figuresOn(layer)), grid_(area(), int(figures_.size())) {
    for (size_t i = 0; i < figures_.size(); ++i) grid_.add(figures_[i].extents(), int(i));
  }

  /// One marker at most, for the last of the scope's lands that it lies on.
  void silkTestObject(const DbObs& silk, const CheckScope& scope) const {
    Extents box;
    for (int i = 0; i < silk.cornerCount; ++i) box.add(placeOf(silk.corner[i]));
    int last = -1;
    Point at;
    // Comparing indexes makes the result independent of the order of visits: after hits on lands 3
    // and 7, land 5 is skipped and 7 gets the marker. A hit outside the scope leaves the earlier
    // one in place.
    grid_.visit(box, [&](int land, const Extents& landBox) {
      if (land < last) return;
      const std::optional<Point> hit = hitOf(silk, figures_[land], landBox);
      if (hit && scope.holds(*hit)) last = land, at = *hit;
    });
    if (last >= 0) addMarker({kErrSilkOverPad, at, silk.layer});
  }

 private:
  static Extents area() {
    const dbView& header = boardHeader();
    return {header.xMin, header.yMin, header.xMax, header.yMax};
  }
  static std::vector<Figure> figuresOn(int layer);

  // Must stay declared before grid_, whose initialiser asks for the number of figures.
  const std::vector<Figure> figures_;
  BoxGrid grid_;
};

// Gathers pads of placed components outside clusters, then the vias at route corners. Pads and
// vias without a shape on this layer add nothing.
std::vector<Figure> Lands::figuresOn(int layer) {
  std::vector<Figure> figures;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = latestComp(id);
    if (component.cluster != 0 || (component.flags & kCompNotPlaced)) continue;
    for (int pin = 1, pins = padCountOf(component); pin <= pins; ++pin) {
      const PlacedPad pad(component, pin);
      const DbThruLev* const shape = pad ? ThruGetLevPtr(pad.padstack, layer) : nullptr;
      if (shape && shape->shape != kShapeNone)
        figures.push_back(Figure::pad(pad.at, *shape, pad.rotation));
    }
  }
  eachRoute([&](const RoutedCopper& route) {
    for (const DbCrn& corner : route.corners)
      if (const ViaShape via = corner.via ? viaShape(corner.via, layer) : ViaShape{})
        figures.push_back(via.figure(placeOf(corner)));
  });
  return figures;
}

// Gives a text the form of a closed area, so that hitOf also finds a pad lying wholly within its
// box. The first corner is repeated at the end because hitOf joins only successive corners.
void textBoxOutline(const DbText& text, DbObs& outline) {
  outline.kind = kObsCopperArea;
  outline.layer = text.layer;
  outline.flags = 0;
  outline.cornerCount = 0;
  for (const Point p : {Point{text.xMin, text.yMin},
                        {text.xMax, text.yMin},
                        {text.xMax, text.yMax},
                        {text.xMin, text.yMax},
                        {text.xMin, text.yMin}})
    outline.corner[outline.cornerCount++] = {p.x, p.y, 0, 0, 0, 0, 0, 0};
  Extents{text.xMin, text.yMin, text.xMax, text.yMax}.storeIn(outline);
}

// A single scratch obstacle serves all shapes in turn, so each must be tested before the next
// overwrites it.
void checkSilkSide(int copperLayer, int silkLayer, const CheckScope& scope) {
  const Lands lands(copperLayer);
  const ScratchObs silk;
  for (const auto [id, component] :
       placedObstacles([&](const DbObs& o) { return o.layer == silkLayer; })) {
    ObsGetAbs(id, component, silk.get());
    // hitOf reads corners as the ends of straight segments, so arcs and circles have to become
    // polygons first.
    if (silk->flags & (kObsArcs | kObsCircle)) ObsToPoly(silk.get());
    if (silk->cornerCount > 0) lands.silkTestObject(*silk, scope);
  }
  for (const auto [id, component] : placedTexts([&](int layer) { return layer == silkLayer; })) {
    const DbText text = placedText(id, component);
    // A box with xMin above xMax is empty and would make a false outline.
    if (text.owner > 0 || text.xMin > text.xMax) continue;
    textBoxOutline(text, *silk);
    lands.silkTestObject(*silk, scope);
  }
}

struct Side {
  const char *copper, *nickname, *silk;
  int withoutCopper, withoutSilk;
};
constexpr Side kSides[] = {
    {"TOP", "TOP", "SSTOP", kNoTop, kNoTopSilk},
    {"BOTTOM", "BOT", "SSBOT", kNoBottom, kNoBottomSilk},
};

}  // namespace

// Checks top, then bottom. Copper is looked up by its full name and, failing that, by its
// nickname; silkscreen by name alone.
void checkSilkInHoles(const Check& check) {
  for (const Side& side : kSides) {
    const int named = LevFind(side.copper), silk = LevFind(side.silk);
    const int copper = named ? named : LevNickFind(side.nickname);
    if (copper == 0 || silk == 0) {
      host::tell(LangStr(copper == 0 ? side.withoutCopper : side.withoutSilk));
      const auto hasSilk = [](const Side& left) { return LevFind(left.silk) != 0; };
      // The search starts at the current side, so sides already checked don't count. If the bottom
      // has no silkscreen after the top was checked, the function simply returns; if the bottom
      // has silkscreen but no copper layer, it throws.
      if (std::any_of(&side, std::end(kSides), hasSilk)) throw CannotCheck();
      return;  // there is none to look at
    }
    checkSilkSide(copper, silk, check.scope);
  }
}
