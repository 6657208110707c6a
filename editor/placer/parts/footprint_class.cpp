/*
 * Sorts footprints into package classes by counting how many pads share each x and each y, and
 * stores the class with its direction flags in the footprint's header. ClassifySym first finds the
 * copper layers of the pads, because the surface-mount flag decides how a field of pads is judged.
 * The other functions build on the stored result: styleOf reads it, compOrientation turns the
 * direction with the component, and ClassCompScore uses both to compare two neighbours.
 */
#include "editor/placer/parts/footprint_class.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

#include "editor/base/no_change.h"
#include "editor/placer/phases.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

using Lines = std::vector<int>;  ///< for each column, or each row, how many pads it has

// Pads share a line only when their coordinates are exactly equal. The map sorts by coordinate, so
// the counts run from the lowest line to the highest. Two rows of 7 pads give {7, 7} for y and
// seven times 2 for x.
Lines linesOf(const DbSym& footprint, int32_t DbSymPad::*coordinate) {
  std::map<int, int> pads;
  for (int pad = 1; pad <= footprint.padCount; ++pad) ++pads[footprint.pad[pad].*coordinate];
  Lines lines;
  for (const auto& [place, count] : pads) lines.push_back(count);
  return lines;
}

/// Of a footprint whose pads stand in one, two or four lines.
int classOfRows(const Lines& lines) {
  // One line: 2 or 3 pads are discrete, 4 to 16 a SIP, more a connector, and a single pad has no
  // class. Two lines must be equally long, four need not be. When some lines exceed 32 pads and
  // others do not, the result is 0. The lines must not be empty, as minmax needs an element.
  constexpr int kLongestSip = 16, kLongestDip = 32, kShortestRow = 4;
  const auto [fewest, most] = std::ranges::minmax(lines);
  if (lines.size() == 1) {
    if (most < kShortestRow) return most < 2 ? 0 : kClassDiscrete;
    return most <= kLongestSip ? kClassSip : kClassConnector;
  }
  if (fewest < kShortestRow || (lines.size() == 2 && fewest != most)) return 0;
  if (most <= kLongestDip) return lines.size() == 2 ? kClassDip : kClassQil;
  return fewest > kLongestDip ? kClassConnector : 0;
}

/// Of one with many columns and rows: a ring of pads has two full columns at either side for each
/// two pads of the columns between.
int classOfField(const Lines& columns, bool isSurfaceMount) {
  // A quad with 11 pads on each side has two columns of 11 and eleven of 2, so with(2) is 11 and
  // full is 2. For a grid array, two rings give four full columns with columns of 4 between them,
  // three rings six with columns of 6; more than six full columns count without any such test.
  const auto with = [&](int pads) { return std::ranges::count(columns, pads); };
  const auto full = std::ranges::count_if(columns, [](int pads) { return pads > 6; });
  if (isSurfaceMount) return with(2) >= 6 && full == 2 ? kClassQuad : 0;
  const bool isArray = (with(2) >= 4 && full == 2) || (with(4) >= 2 && full == 4) ||
                       (with(6) >= 2 && full == 6) || full > 6;
  return isArray ? kClassGridArray : 0;
}

// Tries one line, then two, then four, columns before rows, and the first fit decides even if it
// yields class 0. Two or four lines count only when more than four lines cross them, so a square
// of 2 by 2 pads is neither rows nor field. Two columns of 7 pads become an upright DIP.
void classify(DbSym& footprint) {
  const Lines columns = linesOf(footprint, &DbSymPad::x), rows = linesOf(footprint, &DbSymPad::y);
  constexpr size_t kFewLines = 4;
  for (const size_t count : {1, 2, 4}) {
    for (const bool isUpright : {true, false}) {
      const Lines &lines = isUpright ? columns : rows, &across = isUpright ? rows : columns;
      if (lines.size() != count || (count > 1 && across.size() <= kFewLines)) continue;
      footprint.footprintClass = uint8_t(classOfRows(lines));
      if (footprint.footprintClass != 0)
        footprint.flags |= isUpright ? kFootprintVertical : kFootprintHorizontal;
      return;
    }
  }
  const bool isField = columns.size() > kFewLines && rows.size() > kFewLines;
  footprint.footprintClass =
      uint8_t(isField ? classOfField(columns, footprint.flags & kFootprintSmd) : 0);
}

/// The pads of a footprint as the open edit has it; none for footprint 0.
void readFootprint(int id, DbSym* footprint) {
  // Clearing the head makes padCount 0 for footprint 0, so that loops over its pads do nothing.
  // The pads themselves are not cleared.
  std::memset(footprint, 0, kFootprintHeadSize);
  if (id != 0) AltGet(kKindFootprint, id, footprint);
}

/// 0 when the way is straight; it grows with the smaller of its two legs.
double skew(Point way) {
  // For a way of 30 by 10 this gives 100 / 40 = 2.5, squared 6.25; 10 by 10 gives 25. The early
  // return also prevents a division by zero when both legs are 0.
  const double x = std::abs(double(way.x)), y = std::abs(double(way.y)), lesser = std::min(x, y);
  if (lesser == 0) return 0;
  const double measure = lesser * lesser / (x + y);
  return measure * measure;
}

std::vector<Point> padPlaces(const DbComp& component) {
  const ScratchSym footprint;
  readFootprint(component.footprint, footprint.get());
  std::vector<Point> places(footprint->padCount);
  for (int pad = 1; pad <= footprint->padCount; ++pad) {
    const Point offset{footprint->pad[pad].x, footprint->pad[pad].y};
    // The offset is turned about the footprint's origin before it is moved to the component. Pads
    // count from 1 but places from 0, so places[0] is pin 1.
    places[pad - 1] = moved(turned(offset, component.rotation), {component.x, component.y});
  }
  return places;
}

}  // namespace

FootprintStyle styleOf(const DbComp& component) {
  if (component.footprint == 0) return {};
  const ScratchSym head;
  // The open edit's copy goes before the stored one, which may be older.
  if (AltGetObj(kKindFootprint, component.footprint)) {
    AltGet(kKindFootprint, component.footprint, head.get());
  } else {
    SymGetHeader(component.footprint, head.get());
  }
  return {head->padCount, head->footprintClass, head->flags};
}

PadLayers padLayersOf(int id) {
  const ScratchSym footprint;
  readFootprint(id, footprint.get());
  const int bottom = LevNickFind("BOT");
  PadLayers layers;
  for (int pad = 1, lastStack = 0; pad <= footprint->padCount; ++pad) {
    const int stack = footprint->pad[pad].padstack;
    // Neighbouring pads mostly share a padstack, and a repeat adds nothing to the result, so it is
    // skipped. Stacks that recur later are merely read again.
    if (std::exchange(lastStack, stack) == stack || !KindIdValid(kKindPadstack, stack)) continue;
    int count = 0;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      if (LevGetPtr(layer)->flags & kLayerDocument) continue;
      DbThruLev shape;
      ThruGetLev(stack, layer, &shape);
      if (shape.shape == kShapeNone) continue;
      // A second copper layer in the same stack makes the pad a through one. Pads on different
      // single layers do not: then `only` becomes kSeveral while the footprint still counts as
      // surface mount.
      layers.anyGoesThrough |= ++count > 1;
      layers.anyOnBottom |= layer == bottom;
      const bool isAlone = layers.only == PadLayers::kNone || layers.only == layer;
      layers.only = isAlone ? layer : PadLayers::kSeveral;
    }
  }
  return layers;
}

void ClassifySym(int id) {
  const ScratchSym footprint;
  SymGet(id, footprint.get());
  const std::pair before{footprint->footprintClass, footprint->flags};
  const PadLayers layers = padLayersOf(id);
  // Has to precede classify, which reads this flag to choose between quad and grid array.
  if (layers.isSurfaceMount()) footprint->flags |= kFootprintSmd;
  if (layers.only == PadLayers::kNone) footprint->flags |= kFootprintNotAllLayers;
  classify(*footprint);
  // The header is written only when the class or a flag has changed.
  if (before != std::pair{footprint->footprintClass, footprint->flags})
    SymPutHeader(id, footprint.get());
}

void PlClassify() {
  const NoChange onlyDerived;
  for (int id = 1; id <= boardHeader().footprintCount; ++id) ClassifySym(id);
}

PinRows compOrientation(const DbComp& component) {
  const int flags = styleOf(component).flags, angle = normalisedAngle(component.rotation);
  if (!(flags & (kFootprintHorizontal | kFootprintVertical)) || angle % kQuarterTurn != 0)
    return PinRows::kNeither;
  // An odd number of quarter turns exchanges the directions: upright rows turned by one lie along
  // x. Other angles give kNeither.
  const bool isTurned = angle / kQuarterTurn % 2 != 0;
  return bool(flags & kFootprintHorizontal) != isTurned ? PinRows::kAlongX : PinRows::kAlongY;
}

double ClassCompScore(const DbComp& a, const DbComp& b) {
  constexpr int kInLine = kClassSip | kClassDip;
  constexpr double kWeightOfParallelRows = 500;
  const std::vector<Point> mine = padPlaces(a), theirs = padPlaces(b);
  if (mine.empty() || theirs.empty()) return 0;
  // Two in-line parts with parallel rows are compared by their first pins alone, weighted 500
  // times. All others are judged by their closest pair of pads, by the sum of both legs; of equal
  // distances the first found stays.
  if (styleOf(a).is(kInLine) && styleOf(b).is(kInLine) && compOrientation(a) != PinRows::kNeither &&
      compOrientation(a) == compOrientation(b))
    return kWeightOfParallelRows * skew(wayBetween(mine[0], theirs[0]));

  int64_t least = INT64_MAX;
  Point nearest;
  for (const Point from : mine) {
    for (const Point to : theirs) {
      const int64_t length = std::abs(int64_t{to.x} - from.x) + std::abs(int64_t{to.y} - from.y);
      if (length < least) least = length, nearest = wayBetween(from, to);
    }
  }
  return skew(nearest);
}

int originalFootprint(const DbComp& component) {
  const ScratchSym footprint;
  readFootprint(component.footprint, footprint.get());
  // A footprint that was not copied stands for itself, and a component without one gives 0.
  return footprint->original != 0 ? footprint->original : component.footprint;
}
