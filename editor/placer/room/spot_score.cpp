// How good a spot is for a component: overlaps weigh most, then rows of pins that are out of line
// with the neighbours', then whatever reaches into the channel that tracks need around it.
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"

namespace {

/// How much of `mine` faces `other`, 0 to 1.
double plAlignCoef(const Extents& mine, const Extents& other) {
  // Takes the shares of `mine`'s width and height that the other covers and joins them as a + b -
  // ab, which stays within 1: two halves give 0.75, and one full side gives 1 whatever the other
  // is. An overlap of 0 or less skips the division.
  const auto x = double(plRangeOverlap(mine.xMin, mine.xMax, other.xMin, other.xMax));
  const auto y = double(plRangeOverlap(mine.yMin, mine.yMax, other.yMin, other.yMax));
  const double alongX = x > 0 ? x / double(widthOf(mine)) : 0;
  const double alongY = y > 0 ? y / double(heightOf(mine)) : 0;
  return alongX + alongY - alongX * alongY;
}

// A penalty, so lower is better. The reach follows the placement grid: with a step of 25 the box
// is grown by 150.
double alignmentScore(const DbComp& record, const PlOutline& mine) {
  constexpr int64_t kReachInSteps = 6;
  constexpr double kWeight = 1000;
  const Point step = placementStep();
  const Extents reach = grown(mine.box, kReachInSteps * step.x, kReachInSteps * step.y);
  double score = 0;
  for (const PlOutline* other : outlinesNear(reach, mine.layer)) {
    if (other->component == 0 || other->component == mine.component) continue;
    if (other->kind != kObsPlacementOutline) continue;
    const DbComp& neighbour = latestComp(other->component);
    // Two discrete parts count in full wherever they lie within reach, even when neither faces the
    // other.
    const bool areDiscrete =
        styleOf(record).is(kClassDiscrete) && styleOf(neighbour).is(kClassDiscrete);
    const double facing = areDiscrete ? 1 : plAlignCoef(mine.box, other->box);
    if (facing > 0) score += kWeight * facing * ClassCompScore(record, neighbour);
  }
  return score;
}

/// In steps of the routing grid.
int channelWidth(const DbComp& record, const FootprintStyle& style) {
  // No channel still leaves the component's own box, so `channelScore` goes on counting what
  // overlaps that.
  if (record.flags & (kCompMemory | kCompDecoupler)) return 0;
  return style.isSurfaceMount() || style.is(kClassGridArray) ? 6 : 3;
}

// Adds up the area of the channel that others take. Outlines that overlap one another are counted
// once each, so the sum can exceed the channel's area. The board's own obstacles count too;
// insertion outlines do not.
double channelScore(const DbComp& record, const PlOutline& mine) {
  constexpr double kWeight = 500;
  const FootprintStyle style = styleOf(record);
  // Widened before multiplying, so the product can not overflow an int. A routing grid of 25 and a
  // width of 6 give 150.
  const int64_t margin = int64_t{channelWidth(record, style)} * boardHeader().routingGrid;
  const Extents channel = grown(mine.box, margin, margin);
  double blocked = 0;
  for (const PlOutline* other : outlinesNear(channel, mine.layer)) {
    if (other->component == mine.component || other->kind == kObsInsertionOutline) continue;
    // Decouplers may stand close to a DIP without costing it anything.
    if (style.is(kClassDip) && other->component != 0 &&
        latestComp(other->component).flags & kCompDecoupler)
      continue;
    const double shared = plBoxOverlap<double>(channel, other->box);
    // A keep-in blocks what lies outside it: of a channel of 100 with 80 inside, 20 are blocked.
    blocked += other->isKeepIn() ? areaOf(channel) - shared : shared;
  }
  return kWeight * blocked;
}

double scoreCompChannel(const DbComp& record, const PlOutline& mine) {
  return alignmentScore(record, mine) + channelScore(record, mine);
}

}  // namespace

// Lower is better, and 0 is the best. With `channels` 0 only overlaps count, which is how packing
// tells whether a step leads deeper into a conflict. A component that takes up no room scores 0;
// one that has a keep-in of its own scores 1 at once, and whatever was added before is dropped.
double PlTreeScoreComp(int component, const DbComp* record, int channels) {
  if (!isPresent(*record)) return 0;
  double score = 0;
  for (const PlOutline& mine : outlinesOf(component, *record)) {
    if (mine.isKeepIn()) return 1;
    for (const PlOutline* other : outlinesNear(mine.box, mine.layer)) {
      // The exact shapes decide whether there is a conflict, and only then do the boxes give its
      // size. Outlines whose boxes overlap while their shapes do not cost nothing.
      if (other->component != component && !testObsObs(mine, record->group, *other))
        score += PlTreeScoreObsObs(mine, record->group, *other);
    }
    if (channels && mine.kind == kObsPlacementOutline) score += scoreCompChannel(*record, mine);
  }
  return score;
}
