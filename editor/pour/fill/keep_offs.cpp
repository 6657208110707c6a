// What a pour stays away from, and the strokes that are left: borders and scan lines.
#include <new>

#include "editor/pour/fill/draft.h"
#include "zibdb.h"

namespace pour {
namespace {

constexpr double kShortestBorderMils = 0.1, kShortestLineMils = 0.75;
constexpr double kAreaMarginMils = 50;
constexpr double kLongestDiagonal = 250000;  ///< along an axis; short ones have small boxes
constexpr double kMostScanLines = 2'000'000;

// ------------------------------------------------------------------------------- keep-offs

enum Treatment { kIgnored, kTied, kIsolated };

// The order of the tests matters: cut-outs and pours are judged by pour order before nets are
// compared. For a zone of pour order 2, another pour of order 1 is ignored, while one of order 2
// on a foreign net is isolated.
Treatment treatmentOf(const Draft& draft, const Neighbour& other, bool tiesVias) {
  const bool givesWay = other.priority < draft.zone.pourOrder;
  if (other.sort == Neighbour::kCutOut) return givesWay ? kIgnored : kIsolated;
  if (other.isPour && givesWay) return kIgnored;
  if (!draft.isOwn(other)) return kIsolated;
  switch (other.sort) {
    case Neighbour::kTrack:
      return draft.isolatesOwnTracks() ? kIsolated : kIgnored;
    case Neighbour::kVia:
      if (draft.isolatesOwnTracks()) return kIsolated;
      if (!tiesVias) return kIgnored;
      break;
    case Neighbour::kPad:
      if (draft.isolatesOwnTracks() && draft.growsFromSeedsOnly() && !isSeedPin(other))
        return kIsolated;
      break;
    default:
      return kIgnored;
  }
  // A pad no wider than its tie would be covered by it from side to side, so it is filled over
  // instead: 10 by 40 with ties 12 wide gives 10 <= 12.
  const bool isSmall = std::min(other.size.x, other.size.y) <= draft.tieWidthFor(other);
  return other.isDirect || isSmall ? kIgnored : kTied;
}

void keepOffNeighbours(Draft& draft) {
  const bool tiesVias = UGetProfileBool("VANTRY_GLOBALS", "THERMAL_COPPER_POUR_VIAS");
  const Box reach = draft.inside.box().grown(draft.width + draft.units.mils(kAreaMarginMils));
  for (int i = 0; i < int(draft.around.neighbours.size()); ++i) {
    const Neighbour& other = draft.around.neighbours[i];
    const Treatment treatment = treatmentOf(draft, other, tiesVias);
    if (treatment == kIgnored) continue;
    const double clearance = draft.clearances.from(other);
    // A keep-off bounds centre lines, not edges. With a clearance of 8 and strokes 10 wide it
    // grows by 13, which leaves the stroke's edge 8 away.
    const Shape grown = other.shape.grown(clearance + draft.width / 2);
    if (!grown.box().meets(reach)) continue;
    if (other.sort != Neighbour::kCutOut) GeoCheckClearance(clearance);
    if (treatment == kTied) draft.tied.push_back(i);
    const bool stopsTies = other.sort == Neighbour::kCutOut || !draft.isOwn(other);
    // The index i becomes the source of the border strokes, by which a tie knows its own ring. The
    // inside of another zone gets no border, as its outline arrives separately as kZoneEdge bands
    // that have one.
    draft.keepOffs.push_back({Region(grown), i, other.sort != Neighbour::kZoneInside, stopsTies});
  }
}

bool endsAtOutline(const Draft& draft) { return draft.zone.flags & kObsEndsAtOutline; }

/// The copper ends at the outline, not half a stroke beyond: the outline becomes a keep-off too.
void GeoOffsetOutlineLoad(Draft& draft) {
  // The band's inner side yields the border, half a stroke within the outline. Its outer side lies
  // outside the zone, where coverOutside removes it.
  for (const Curve& edge : draft.inside.border())
    draft.keepOffs.push_back({Region(Shape::band(edge, draft.width / 2)), kNobody, true, true});
}

// --------------------------------------------------------------------------------- borders

/// Adds what lies outside the zone to `covered`. True when that is the whole curve.
bool coverOutside(const Draft& draft, const Curve& curve, Spans& covered) {
  static Spans outside;
  outside.clear();
  if (draft.inside.cover(curve, outside)) return false;
  if (outside.empty()) return true;
  // cover() gave the parts inside the zone; inverted, they are those outside. Inside from 0.2 to
  // 0.6 adds 0 to 0.2 and 0.6 to 1.
  invert(outside);
  covered.insert(covered.end(), outside.begin(), outside.end());
  return false;
}

/// `owner`: the keep-off whose border this is, null for the zone's outline.
void layBorder(Draft& draft, const Curve& curve, const KeepOff* owner, Spans& covered) {
  constexpr size_t kFew = 16;
  draft.step();
  covered.clear();
  size_t many = kFew;  // in a heap of shapes a few of them mostly hide all of it
  const bool isHidden = draft.keepOffGrid.any(curve.box(), [&](int i) {
    const KeepOff& keepOff = draft.keepOffs[i];
    // Only the border of a tight bend runs through its own inside.
    if (&keepOff == owner && !keepOff.region.shape().core.isArc()) return false;
    if (keepOff.region.cover(curve, covered)) return true;
    if (covered.size() < many) return false;
    const bool isWhole = join(covered);
    // The next join waits until the spans have piled up again: if 10 are left now, it comes at 2 *
    // 10 + 16 = 36.
    many = 2 * covered.size() + kFew;
    return isWhole;
  });
  // The outline itself is not clipped by the zone, whose edge it is.
  if (isHidden || (owner && coverOutside(draft, curve, covered))) return;
  invert(covered);
  for (const Span& free : covered) {
    const Curve part = curve.part(free.from, free.to);
    if (part.chord() > draft.units.mils(kShortestBorderMils))
      draft.add({part, Stroke::kBorder, owner ? owner->source : kNobody, draft.width});
  }
}

// ------------------------------------------------------------------------------ scan lines

enum Slant { kLevel, kUpright, kRising, kFalling };

Slant slantOf(const DbObs& zone) {
  if (zone.fill & kFillSolid) return kLevel;
  // An angle of 200 becomes 20 and counts as level; 45 is rising, and 170 is level again.
  const int angle = zone.fillAngle % 180;
  return angle < 22    ? kLevel
         : angle < 69  ? kRising
         : angle < 112 ? kUpright
         : angle < 159 ? kFalling
                       : kLevel;
}

double pitchOf(const Draft& draft) {
  // Solid lines overlap by at least a tenth of their width: strokes 15 wide lie 13 apart, from
  // 13.5 rounded down.
  if (draft.zone.fill & kFillSolid) return std::floor(draft.width * 9 / 10);
  return std::max(draft.units.length(draft.zone.fillPitch), draft.width);
}

/// Parallel lines across a box: line k holds the points p with dot(normal, p - origin) = k * pitch.
struct Ruling {
  Box box;
  Slant slant;
  double pitch;

  Vec normal() const {
    // The diagonal normals are longer than 1, so the pitch counts along an axis: at pitch 20,
    // diagonal lines lie about 14.1 apart.
    constexpr Vec kNormals[] = {{0, 1}, {1, 0}, {-1, 1}, {1, 1}};
    return kNormals[slant];
  }
  Vec origin() const { return slant == kFalling ? Vec{box.high.x, box.low.y} : box.low; }

  // Takes the two corners where the product with the normal is least and greatest. A box between
  // two lines gives a first number above the last, and loops over it do nothing: level lines at
  // pitch 10 and a box 12 to 18 above the origin give 2 and 1.
  std::pair<double, double> linesThrough(const Box& part) const {
    const bool mirrored = normal().x < 0;
    const Vec first{mirrored ? part.high.x : part.low.x, part.low.y};
    const Vec last{mirrored ? part.low.x : part.high.x, part.high.y};
    return {std::ceil(dot(normal(), first - origin()) / pitch),
            std::floor(dot(normal(), last - origin()) / pitch)};
  }

  Curve line(double k) const {
    const double offset = k * pitch, height = box.high.y - box.low.y;
    if (slant == kLevel) return {{box.low.x, box.low.y + offset}, {box.high.x, box.low.y + offset}};
    // Diagonals run the full height and may leave the box at its sides. For them a negative k
    // moves the foot in along the bottom edge, a positive one moves it out beside the box.
    const Vec foot = origin() + Vec{offset * normal().x, 0};
    return {foot, foot + Vec{slant == kUpright ? 0 : -normal().x * height, height}};
  }
};

void GeoScanLine(Draft& draft, const Curve& line, bool isDiagonal) {
  const Vec way = line.b - line.a;
  const double extent = std::max(std::abs(way.x), std::abs(way.y));
  if (extent <= draft.units.mils(kShortestLineMils)) return;
  // A diagonal with an extent of 600000 gets a step of about 0.417 and so becomes three pieces.
  const double step = isDiagonal ? kLongestDiagonal / extent : 1;
  for (double from = 0; from < 1; from += step)
    draft.add({line.part(from, from + step), Stroke::kScanLine, kNobody, draft.width});
}

void layRuling(Draft& draft, const Ruling& ruling) {
  const auto [first, last] = ruling.linesThrough(draft.inside.box());
  if (last < first) return;
  // Checked before the vector is sized, so that a tiny pitch on a large zone fails at once.
  if (last - first > kMostScanLines) throw std::bad_alloc();
  std::vector<Spans> covered(size_t(last - first) + 1);
  for (const KeepOff& keepOff : draft.keepOffs) {
    draft.step();
    // Going by keep-offs asks each one just about the lines that pass its box. The vector is
    // indexed by k - first, since on diagonals k can start below zero.
    const auto [from, to] = ruling.linesThrough(keepOff.region.box());
    for (double k = std::max(from, first); k <= std::min(to, last); ++k)
      keepOff.region.cover(ruling.line(k), covered[size_t(k - first)]);
  }
  for (double k = first; k <= last; ++k) {
    draft.step();
    // This must be the same curve as in the loop above, because the spans are fractions of it.
    const Curve line = ruling.line(k);
    Spans spans = std::move(covered[size_t(k - first)]);
    if (coverOutside(draft, line, spans)) continue;
    invert(spans);
    for (const Span& free : spans)
      GeoScanLine(draft, line.part(free.from, free.to), ruling.slant >= kRising);
  }
}

}  // namespace

void makeKeepOffs(Draft& draft) {
  if (draft.zone.kind == kObsCopperPour) keepOffNeighbours(draft);
  if (endsAtOutline(draft)) GeoOffsetOutlineLoad(draft);
  std::vector<Box> boxes;
  for (const KeepOff& keepOff : draft.keepOffs) boxes.push_back(keepOff.region.box());
  // Numbers in the grid are positions in keepOffs, so it is built once the list is complete.
  draft.keepOffGrid = Grid(std::move(boxes));
}

void layBorders(Draft& draft) {
  Spans covered;
  // With this flag set, the bands from GeoOffsetOutlineLoad supply the border instead.
  if (!endsAtOutline(draft)) {
    for (const Curve& edge : draft.inside.border()) layBorder(draft, edge, nullptr, covered);
  }
  for (const KeepOff& keepOff : draft.keepOffs) {
    if (!keepOff.hasBorder) continue;
    for (const Curve& edge : keepOff.region.border()) layBorder(draft, edge, &keepOff, covered);
  }
}

void layScanLines(Draft& draft) {
  Ruling ruling{draft.inside.box(), slantOf(draft.zone), pitchOf(draft)};
  Box& box = ruling.box;
  const auto whole = [&](double size) { return std::ceil(size / ruling.pitch) * ruling.pitch; };
  box.low = {std::floor(box.low.x), std::floor(box.low.y)};
  box.high = box.low + Vec{whole(box.high.x - box.low.x) + 1, whole(box.high.y - box.low.y) + 1};
  if (draft.zone.kind == kObsCopperArea)
    box = box.grown(std::round(draft.units.mils(kAreaMarginMils)));
  layRuling(draft, ruling);
  if (!(draft.zone.fill & (kFillCrossHatched | kFillSolid))) return;
  // Indexed by Slant, so the order must follow that enum. Solid fills get this second ruling as
  // well.
  constexpr Slant kAcross[] = {kUpright, kLevel, kFalling, kRising};
  ruling.slant = kAcross[ruling.slant];
  layRuling(draft, ruling);
}

}  // namespace pour
