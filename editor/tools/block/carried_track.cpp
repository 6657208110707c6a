/*
 * Works on a copy of a connection's corners, where each corner has both its own place and the
 * place to which the block has carried it. Taking marks segments, carrying moves all the second
 * places alike, and cornerNow picks between the two by whether the segment is taken. writeInto
 * then builds the corners anew and bridges the gaps with unrouted segments. Layer 0 stands for
 * unrouted throughout, and an arc takes up two segments, which are marked together.
 */
#include "editor/tools/block/carried_track.h"

#include "editor/tools/common/new_corner.h"
#include "editor/tools/common/session.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

using namespace tools;

namespace {

bool mayTake(const DbCrn& segment) {
  return segment.layer != 0 && (prefs.blockSelectLocked || !(segment.flags & kCornerLocked)) &&
         (prefs.blockSelectInvisible || LevelIsVisible(segment.layer, 0));
}

/// Where the segment crosses the outline, from `a` on.
std::vector<Point> crossings(const DbObs& outline, Point a, Point b) {
  std::vector<Point> found;
  for (const DbCrn* c = outline.corner; c + 1 < outline.corner + outline.cornerCount; ++c) {
    Point at;
    // A crossing at an end of the segment is left out: a cut there would make a piece of no
    // length.
    if (DistSegSeg(a.x, a.y, b.x, b.y, c->x, c->y, c[1].x, c[1].y) == 0 &&
        IntSegSeg(&at.x, &at.y, a.x, a.y, b.x, b.y, c->x, c->y, c[1].x, c[1].y) && at != a &&
        at != b)
      found.push_back(at);
  }
  // cutAt inserts the points in this order, so they must run from a to b.
  std::ranges::sort(found, {}, [=](Point p) { return distance(a, p); });
  return found;
}

/// The corners of a connection, made from its end and its routed segments.
class Route {
 public:
  Route(Point start, int width) : corners{newCorner(start, width)} {}

  // The segment starts exactly where the route ends, and its first corner replaces the route's
  // last, bringing layer, width, via and flags. With the route at (0, 0), a start at (2, 0) is
  // pulled to (0, 0); one at (50, 0) first gets an unrouted segment to (50, 0).
  void add(DbCrn from, const DbCrn& to) {
    reach(placeOf(from));
    moveTo(from, placeOf(corners.back()));
    corners.back() = from;
    corners.push_back({to.x, to.y, from.width, to.via, 0, int16_t(to.flags & kCornerLocked), 0, 0});
  }

  /// By an unrouted segment, unless only rounding lies between.
  void reach(Point place) {
    constexpr int kRounding = 3;
    if (distance(placeOf(corners.back()), place) > kRounding)
      corners.push_back(newCorner(place, corners.back().width));
  }

  std::vector<DbCrn> corners;
};

bool isMoved(int component) { return component != 0 && AltGetObj(kKindComponent, component); }

/// An end at a component that is deleted becomes free, and lies at `free`.
Point placeOfEnd(int16_t& component, int16_t& pin, Point free) {
  // Both numbers are references into the connection, so clearing them frees its end as well.
  if (isMoved(component) &&
      AltLoadPtr(AltGetObj(kKindComponent, component))->view.flags & kAltDeleted)
    component = pin = 0;
  return component != 0 ? placeOf(Pin{component, pin}) : free;
}

}  // namespace

bool Region::has(Point p) const { return !outline || IntPointPoly(p.x, p.y, outline); }

bool Region::has(const Extents& b) const {
  return has(Point{b.xMin, b.yMin}) && has(Point{b.xMax, b.yMin}) && has(Point{b.xMin, b.yMax}) &&
         has(Point{b.xMax, b.yMax});
}

CarriedTrack::CarriedTrack(const DbConn& connection) {
  pieces_.reserve(connection.cornerCount);
  for (const DbCrn& corner : cornersOf(connection)) pieces_.push_back({corner, placeOf(corner)});
}

// With the corners start, arc centre, end, endOf(0) is 2; for a straight segment it is 1.
int CarriedTrack::endOf(int segment) const {
  return segment + (segment + 1 < segments() && isArc(pieces_[segment + 1].corner) ? 2 : 1);
}

// A corner between a taken segment and one that stays has two places, so the segment has to be
// named too.
DbCrn CarriedTrack::cornerNow(int segment, int corner) const {
  DbCrn now = pieces_[corner].corner;
  if (isTaken(segment)) moveTo(now, pieces_[corner].carried);
  return now;
}

// ---------------------------------------------------------------- taking

std::pair<int, int> CarriedTrack::runAround(int segment) const {
  // For layers 0, 1, 1, 0 and segment 2 this gives {1, 3}: end is the first segment past the run.
  // A change from one routed layer to another does not end it.
  int first = segment, end = segment + 1;
  while (first > 0 && pieces_[first - 1].corner.layer != 0) --first;
  while (end < segments() && pieces_[end].corner.layer != 0) ++end;
  return {first, end};
}

void CarriedTrack::cutAt(const DbObs& outline) {
  std::vector<Piece> cut;
  for (int i = 0; i <= segments(); ++i) {
    const DbCrn& from = pieces_[i].corner;
    cut.push_back(pieces_[i]);
    if (i == segments() || !mayTake(from) || isArc(from) || endOf(i) != i + 1) continue;
    for (const Point at : crossings(outline, placeOf(from), placeOf(pieces_[i + 1].corner)))
      cut.push_back({newCorner(at, from.width, from.layer), at});
  }
  pieces_ = std::move(cut);
}

void CarriedTrack::take(const Region& region, bool breakTracks) {
  if (breakTracks) cutAt(*region.outline);
  for (int i = 0; i < segments(); i = endOf(i)) {
    const Point a = pieces_[i].carried, b = pieces_[endOf(i)].carried;
    // After the cut no straight piece that may be taken crosses the outline, so its middle
    // decides. A track from 0 to 100 cut at 40 has the middles 20 and 70.
    const bool inside = breakTracks ? region.has(Point{middle(a.x, b.x), middle(a.y, b.y)})
                                    : region.has(a) && region.has(b);
    pieces_[i].isTaken = pieces_[endOf(i) - 1].isTaken = inside && mayTake(pieces_[i].corner);
  }
  // One routed segment that was not taken releases its whole run. Going on from the run's end
  // skips the unrouted segment there.
  for (int i = 0; i < segments() && !breakTracks; ++i) {
    if (pieces_[i].corner.layer == 0 || isTaken(i)) continue;
    setTaken(i, false, false);
    i = runAround(i).second;
  }
}

void CarriedTrack::setTaken(int segment, bool breakTracks, bool isTaken) {
  // carry() moves the corners that stay as well, so without this a late joiner would start out
  // displaced by earlier moves.
  if (!hasTaken())  // it joins the block where it lies
    for (Piece& piece : pieces_) piece.carried = placeOf(piece.corner);
  const auto [first, end] = breakTracks ? std::pair{segment, endOf(segment)} : runAround(segment);
  for (int i = first; i < end; ++i) pieces_[i].isTaken = isTaken;
}

bool CarriedTrack::hasTaken() const { return std::ranges::any_of(pieces_, &Piece::isTaken); }

void CarriedTrack::lockTaken() {
  for (Piece& piece : pieces_)
    if (piece.isTaken) piece.corner.flags |= kCornerLocked;
}

/// Vias that have joined it to its pads go with it.
void CarriedTrack::unrouteTaken() {
  if (isTaken(0)) pieces_.front().corner.via = 0;
  if (isTaken(segments() - 1)) pieces_.back().corner.via = 0;
  for (Piece& piece : pieces_)
    if (std::exchange(piece.isTaken, false)) piece.corner.layer = 0;
}

// ---------------------------------------------------------------- where it is now

std::optional<CarriedTrack::Nearest> CarriedTrack::nearest(Point p) const {
  std::optional<Nearest> best;
  for (int i = 0; i < segments(); i = endOf(i)) {
    if (!mayTake(pieces_[i].corner)) continue;
    const DbCrn c[] = {cornerNow(i, i), cornerNow(i, i + 1), cornerNow(i, endOf(i))};
    const int away = endOf(i) == i + 1
                         ? DistPointSeg(p.x, p.y, c[0].x, c[0].y, c[1].x, c[1].y)
                         : rounded(gap(Figure::disc(p), trackFigure(RouteCorners(c), 0)));
    if (!best || away < best->distance) best = {i, away, c[0].layer};
  }
  return best;
}

Extents CarriedTrack::boxOfTaken() const {
  Extents box;
  for (int i = 0; i < segments(); i = endOf(i))
    if (isTaken(i)) box.add(pieces_[i].carried), box.add(pieces_[endOf(i)].carried);
  return box;
}

void CarriedTrack::highlightTaken(const DbConn& connection) const {
  const ScratchConn part;
  ConnCpy(part.get(), &connection);
  for (int i = 0; i < segments(); i = endOf(i)) {
    if (!isTaken(i)) continue;
    part->cornerCount = 0;
    for (int k = i; k <= endOf(i); ++k) part->corner[part->cornerCount++] = cornerNow(i, k);
    DrawConnPart(part.get(), 0, 0, part->cornerCount - 1, 1);
  }
}

bool CarriedTrack::writeInto(DbConn& connection) const {
  const int last = segments();
  const Point start = placeOfEnd(connection.fromComp, connection.fromPin, placeOf(cornerNow(0, 0)));
  const Point end =
      placeOfEnd(connection.toComp, connection.toPin, placeOf(cornerNow(last - 1, last)));
  Route route(start, pieces_[0].corner.width);
  for (int i = 0; i < last; ++i)
    if (pieces_[i].corner.layer != 0) route.add(cornerNow(i, i), cornerNow(i, i + 1));
  route.reach(end);
  // Two ends within the rounding of each other can leave one corner; the connection still gets a
  // segment.
  if (route.corners.size() == 1) route.corners.push_back(route.corners[0]);
  moveTo(route.corners.back(), end);
  // Cuts and joints can add corners; beyond kMaxCorners the track is given up for one unrouted
  // segment from end to end.
  if (route.corners.size() > kMaxCorners)
    route.corners = {newCorner(start, route.corners[0].width), newCorner(end)};
  const int before = std::exchange(connection.cornerCount, int16_t(route.corners.size()));
  std::ranges::copy(route.corners, connection.corner);
  // A via in a pad that no track meets belongs to the pad.
  const DbCrn &from = pieces_[0].corner, &to = pieces_[last].corner;
  if (connection.fromComp != 0 && from.layer == 0 && from.via != 0)
    connection.corner[0].via = from.via;
  if (connection.toComp != 0 && pieces_[last - 1].corner.layer == 0 && to.via != 0)
    connection.corner[connection.cornerCount - 1].via = to.via;
  // False only when the corner count is as before and both ends are at components in the edit. A
  // deleted component has been cleared by placeOfEnd and counts as not moved.
  return before != connection.cornerCount || !isMoved(connection.fromComp) ||
         !isMoved(connection.toComp);
}
