/*
 * Reshapes one obstacle outline while it is drawn or dragged, and reports the result in the status
 * line. An Outline loads its record and held corner from the edit when it is made; the functions
 * here change that copy, and the edit sees nothing of it until store() is called. duplicate()
 * makes room for a new corner by doubling an old one, and its callers correct the held index where
 * it shifts. A closed outline repeats its first corner as its last, so what moves the one has to
 * move the other.
 */
#include "editor/tools/obstacles/held_outline.h"

#include <cstring>
#include <optional>

#include "editor/sheets/sheets.h"
#include "editor/tools/common/new_corner.h"
#include "editor/views/toolbar_fields.h"
#include "messages/tools.h"

namespace tools {

void Outline::store() {
  entry.key2 = int16_t(held);
  if (count() > 0) ObsCalcMinMax(record.get());
  AltStore(&entry, record.get());
}

bool Outline::isOfClosedKind() const {
  const int16_t corners = std::exchange(record->cornerCount, 0);  // so that only its kind counts
  const bool closes = ObsIsClosed(record.get());
  record->cornerCount = corners;
  return closes;
}

// Compares raw bytes, so both sides need the same form: the stored copy is reduced and gets its
// extents here, and the caller must have done both to its own record. A new entry has nothing
// stored to match.
bool Outline::isAsStored() const {
  if (isNew(entry)) return false;
  const ScratchObs stored;
  ObsGet(entry.id, stored.get());
  ObsReduce(stored.get());
  ObsCalcMinMax(stored.get());
  const auto isAlike = [&] {
    return stored->cornerCount == count() &&
           std::memcmp(stored.get(), record.get(), obstacleSize(count())) == 0;
  };
  return isAlike() || (obsReverse(*stored), isAlike());
}

bool Outline::isClosed() const {
  return count() > 2 && placeOf((*this)[0]) == placeOf((*this)[last()]) &&
         (!isNew(entry) || isOfClosedKind());
}

bool Outline::duplicate(int index) {
  if (count() >= kMostCornersByInsertion) return UBeep(), false;
  // Copies from the back, as source and target overlap: with four corners and index 1, corners 1
  // to 3 go to 2 to 4, and corner 1 stays. The held index is left to the caller.
  std::copy_backward(&(*this)[index], &(*this)[count()], &(*this)[count() + 1]);
  ++record->cornerCount;
  return true;
}

// ---------------------------------------------------------------- following the pointer

Point crnSnapAngle(const Outline& o, Point to) {
  constexpr double kFlat = 25, kSteep = 65;  // degrees
  if (prefs.anyAngleRouting || o.count() < 2) return to;
  const Point from = placeOf(o[o.held > 0 ? o.held - 1 : 1]), way = wayBetween(from, to);
  const double dx = std::abs(double(way.x)), dy = std::abs(double(way.y));
  if (dx == dy || dx == 0 || dy == 0) return to;
  // Rounded down, so 25 up to just under 66 degrees is diagonal. A way of (100, 60) gives 30
  // degrees and a leg of 80, which a grid of 25 cuts to 75; (100, 40) gives 21 and becomes
  // horizontal.
  const double degrees = std::floor(std::atan2(dy, dx) * 180 / std::numbers::pi);
  if (degrees < kFlat) return {to.x, from.y};
  if (degrees > kSteep) return {from.x, to.y};
  const int grid = std::max(int{boardHeader().detailGridX}, 1);
  const int leg = truncated((dx + dy) / 2) / grid * grid;
  return moved(from, {way.x < 0 ? -leg : leg, way.y < 0 ? -leg : leg});
}

/// An arc beside the corner keeps its end: a straight segment joins it to the corner.
void moveCorner(Outline& o, Point to) {
  const bool holdsSeam = o.isClosed() && (o.held == 0 || o.held == o.last());
  if (holdsSeam && o.held == 0 && o.isCentre(o.last() - 1)) o.duplicate(o.last());
  if (holdsSeam && o.held != 0 && o.isCentre(1) && o.duplicate(0)) ++o.held;
  // An arc before the held corner keeps the old twin as its end, so the held index moves on; an
  // arc after it begins at the second twin, and the index stays.
  if (o.isCentre(o.held - 1) && o.duplicate(o.held)) ++o.held;
  if (o.isCentre(o.held + 1)) o.duplicate(o.held);
  to = crnSnapAngle(o, to);
  moveTo(o[o.held], to);
  // The difference swaps 0 and last(), and both ends get the snapped place, so the outline stays
  // closed.
  if (holdsSeam) moveTo(o[o.last() - o.held], to);
}

void moveArc(Outline& o, Point to) {
  // A line whose second corner still lies on its first becomes a circle: corner 1 stays as the
  // centre, corner 0 goes to the pointer, and corner 2 repeats it.
  if (o.count() == 2 && placeOf(o[0]) == placeOf(o[1])) {
    moveTo(o[0], to);
    o[2] = o[0];
    o[1].flags = kCornerCounterClockwise;
    o.record->cornerCount = 3;
    o.record->flags |= kObsCircle;
    return;
  }
  if (o.held == 0 || o.held == o.last()) {  // an end: its segment bulges
    // With three corners and the last held, corner 1 is doubled and its twin, now corner 2, is
    // pulled out before the end. Doubling is the last test, so a refused arc adds no corner.
    o.held = std::clamp(o.held - 1, 0, o.last());
    if (o.count() < 2 || o.isCentre(o.held) || o.isCentre(o.held + 1) || !o.duplicate(o.held))
      return;
    ++o.held;
  }
  if (o.isCentre(o.held - 1) || o.isCentre(o.held + 1)) return;
  moveTo(o[o.held], to);
  ArcObsAdd(o.record.get(), o.held - 1);
}

/// Its neighbours grow or shrink, or a new segment joins them to it.
void moveSeg(Outline& o, Point to) {
  int k = std::min(o.held, o.last() - 1);
  if (k < 0 || isCircle(*o.record) || o.isCentre(k) || o.isCentre(k + 1)) return;
  const Point a = placeOf(o[k]), way = wayBetween(a, placeOf(o[k + 1]));
  if (way == Point{}) return;
  const Point newA = way.x == 0 ? Point{to.x, a.y} : way.y == 0 ? Point{a.x, to.y} : to;
  const Point newB = moved(newA, way);
  const bool closed = o.isClosed();
  // Wraps round the seam past the repeated corner. In an open line, -1 or an index beyond last()
  // means that there is no neighbour.
  const int before = closed && k == 0 ? o.last() - 1 : k - 1;
  const int after = closed && k + 1 == o.last() ? 1 : k + 2;
  const auto meeting = [&](int end, int neighbour) -> std::optional<Point> {
    Point at;
    if (o.isCentre(neighbour) || !IntSegSeg(&at.x, &at.y, newA.x, newA.y, newB.x, newB.y, o[end].x,
                                            o[end].y, o[neighbour].x, o[neighbour].y))
      return {};
    return at;
  };
  const bool endIsFree = after > o.last();
  const std::optional<Point> start = before < 0 ? newA : meeting(k, before);
  const std::optional<Point> end = !endIsFree ? meeting(k + 1, after) : before < 0 ? newB : to;
  // The end goes first, so that k still names the start. One twin stays at the old place, and the
  // segment to it is the joint; where there is no room for a twin, the corner itself moves.
  if (!end) o.duplicate(k + 1);
  if (!start && o.duplicate(k)) ++k;
  moveTo(o[k], start.value_or(newA));
  moveTo(o[k + 1], end.value_or(newB));
  if (closed && k == 0) moveTo(o[o.last()], placeOf(o[0]));
  if (closed && k + 1 == o.last()) moveTo(o[0], placeOf(o[o.last()]));
  o.held = k;
}

// ---------------------------------------------------------------- corners come and go

/// Near the end of an open line of several segments, it is that end which is meant.
bool needsCorner(const Outline& o) {
  const bool isEnd = !o.isClosed() && o.count() > 2 && (o.held == 0 || o.held == o.last());
  return o.entry.flags & kAltSegmentGrabbed && !isEnd;
}

bool obsCrnAdd(Outline& o) {
  const bool closed = o.isClosed();
  if (closed && o.held == o.last()) o.held = 0;
  const bool growsBackwards = !closed && o.held == 0 && o.count() > 2;
  if (!o.duplicate(o.held)) return false;
  if (!growsBackwards) ++o.held;
  // A closed kind is closed at its third corner: A, B has become A, B, B and now gets A at its
  // end. Later corners go in before that last one.
  if (o.count() == 3 && o.isOfClosedKind()) o[o.record->cornerCount++] = o[0];
  return true;
}

/// An arc goes with its end.
void removeCorner(Outline& o) {
  const bool closed = o.isClosed();
  if (closed && o.held == o.last()) o.held = 0;
  if (closed && o.held == 0 && o.isCentre(o.last() - 1)) ObsCrnDelete(o.record.get(), o.last() - 1);
  if (o.isCentre(o.held + 1)) ObsCrnDelete(o.record.get(), o.held + 1);
  // Without the centre before it, the held corner stands one lower, hence the decrement.
  if (o.isCentre(o.held - 1)) ObsCrnDelete(o.record.get(), --o.held);
  ObsCrnDelete(o.record.get(), o.held);
  if (closed) o[o.last()] = o[0];
  o.held = o.held > 0 ? o.held - 1 : closed ? o.last() : 0;
}

void exchangeEnds(Outline& o) {
  obsReverse(*o.record);
  o.held = o.last() - o.held;
  // Goes on to the corner that came before the held one until now: of four corners with 2 held,
  // the index becomes 1 and then 2, which is the old corner 1.
  o.held = o.held < o.last() ? o.held + 1 : o.isClosed() ? 1 : o.held;
}

bool closeSquarely(Outline& o) {
  if (o.isClosed() && (!isNew(o.entry) || o.isCentre(o.last() - 1))) return true;
  if (o.isClosed()) --o.record->cornerCount;
  if (o.count() + 2 > kMaxCorners) return false;
  double x = 0, y = 0;
  for (int i = 0; i < o.last(); ++i) x += o[i].x, y += o[i].y;
  const auto away = [&](Point p) {
    return std::abs(p.x - x / o.last()) + std::abs(p.y - y / o.last());
  };
  const Point first = placeOf(o[0]), last = placeOf(o[o.last()]);
  // For (0, 0), (0, 100), (100, 100) the middle, taken without the last corner, is (0, 50). (100,
  // 0) is 150 away from it and (0, 100) is 50, so (100, 0) completes the square.
  const Point one{last.x, first.y}, other{first.x, last.y};
  for (const Point p : {away(other) < away(one) ? one : other, first})
    o[o.record->cornerCount++] = newCorner(p);
  return true;
}

// ---------------------------------------------------------------- the status line

namespace {

using namespace texts::held_outline;

std::string inUnits(int length) { return UiUnitsFromBase(length); }

std::string extentText(Point way) {
  return messageText(kExtent, inUnits(std::abs(way.x)), inUnits(std::abs(way.y)));
}

std::string lengthText(Point way) {
  char direction[32];
  FormatRotation(direction, DbCalcAngle(way.x, way.y));
  return messageText(kLength, inUnits(distance({}, way)), direction);
}

/// As the person counts: from the datum, in a library from the origin of the footprint.
Point shownPlace(const Outline& o) {
  Point at = placeOf(o[o.held]);
  if (inLibrary()) return at;
  if (o.entry.turn != 0) {
    const DbComp& owner = latestComp(o.entry.turn);
    at = moved({owner.x, owner.y}, turned(at, owner.rotation));
  }
  return wayBetween({boardHeader().datumX, boardHeader().datumY}, at);
}

}  // namespace

void uaShowStatus(const Outline& o, bool movesSegment) {
  const std::string x = inUnits(shownPlace(o).x), y = inUnits(shownPlace(o).y);
  ToolbarSetField(kFieldX, x.c_str(), 0);
  ToolbarSetField(kFieldY, y.c_str(), 0);
  std::string text = messageText(kCornerOf, NameStr(o.record->name));
  text += filledText("[%s,%s] ", {x, y});
  if (movesSegment) text += LangStr(kSegmentMoves);
  const int before = o.held == 0 && o.isClosed() ? o.last() - 1 : o.held - 1;
  const int after = o.held == o.last() && o.isClosed() ? 1 : o.held + 1;
  for (const auto& [from, to] : {std::pair{before, o.held}, std::pair{o.held, after}}) {
    if (from < 0 || to > o.last()) continue;
    const Point way = wayBetween(placeOf(o[from]), placeOf(o[to]));
    text += extentText(way) + (movesSegment ? "" : lengthText(way)) + "   ";
  }
  if (Ui->block->prompt != 0) text += LangStr(Ui->block->prompt);
  UStatusSetPrefix("");
  UStatusText(text.c_str());
}

}  // namespace tools
