// Brings the ends of connections back to their pads after components moved or turned.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <span>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/corners.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

namespace {

/// What happened to the pad at an end since the connection was drawn.
struct EndMove {
  Point by;
  int turn = 0;
  bool detached = false;  ///< its component is being deleted

  bool any() const { return by != Point{} || turn != 0; }
};

bool hasRoom(const DbConn& connection, int corners) {
  return connection.cornerCount + corners <= kMostCornersByInsertion;
}

/// Puts an unrouted piece before corner k. A full record gives up its segment there instead.
void loosen(DbConn& connection, int k) {
  if (hasRoom(connection, 1)) {
    ConnCrnAdd(&connection, k, 1);
    connection.corner[k].via = 0;  // it stays with the track
  }
  connection.corner[k].layer = 0;
  connection.flags &= ~kConnThroughPlane;
}

void moveCorners(DbConn& connection, int last, Point by) {
  for (int i = 0; i <= last; ++i) {
    connection.corner[i].x += by.x;
    connection.corner[i].y += by.y;
  }
}

// --------------------------------------------------------------------------- turning a route

/// Puts a point at a distance from a centre, in the direction that it has.
Point atDistance(Point centre, Point p, double distance) {
  const double dx = double(p.x) - centre.x, dy = double(p.y) - centre.y;
  const double now = std::hypot(dx, dy);
  if (now == 0) return p;
  return moved(centre, {rounded(dx / now * distance), rounded(dy / now * distance)});
}

/// Both ends of an arc lie at the same distance from its centre.
void evenOut(DbCrn& start, const DbCrn& arc, DbCrn& end) {
  const Point centre = placeOf(arc);
  const double toStart = std::hypot(double(start.x) - centre.x, double(start.y) - centre.y);
  const double toEnd = std::hypot(double(end.x) - centre.x, double(end.y) - centre.y);
  const double tolerance = 0.0001 / activeDb->header.baseUnitInches;
  if (std::abs(toStart - toEnd) <= tolerance) return;
  const double mean = (toStart + toEnd) / 2;
  moveTo(start, atDistance(centre, placeOf(start), mean));
  moveTo(end, atDistance(centre, placeOf(end), mean));
}

Point turnedAbout(Point centre, Point p, int angle) {
  const Point way = wayBetween(centre, p);
  if (angle % kQuarterTurn == 0) return moved(centre, turned(way, angle));
  const double radians = angle * std::numbers::pi / (kFullTurn / 2);
  const double c = std::cos(radians), s = std::sin(radians);
  return moved(centre, {rounded(way.x * c - way.y * s), rounded(way.x * s + way.y * c)});
}

// --------------------------------------------------------------------------------- one end

/// Keeps a first segment at 45 degrees that leads to an upright one: the knee between them goes
/// up or down as far as the pad went aside. False when the route does not begin like that.
bool slideKnee(DbConn& connection, Point by) {
  DbCrn* const corner = connection.corner;
  if (connection.cornerCount < 2 || corner[1].via != 0) return false;
  const bool startsStraight = placeOf(corner[0]) != placeOf(corner[1]) &&
                              (corner[0].x == corner[1].x || corner[0].y == corner[1].y);
  if (startsStraight) {  // with a diagonal of no length, then
    if (!hasRoom(connection, 1)) return false;
    ConnCrnAdd(&connection, 0, 1);
    corner[1].via = 0;
  }
  if (connection.cornerCount <= 2) return false;
  DbCrn &knee = corner[1], &far = corner[2];
  const int reach = std::abs(knee.x - corner[0].x);
  if (reach != std::abs(knee.y - corner[0].y) || knee.x != far.x) return false;

  const int aside = by.x;
  const bool fromLeft = corner[0].x < knee.x;
  const int longer = std::abs((fromLeft ? -aside : aside) + reach) - reach;
  const bool climbs = knee.y != corner[0].y ? knee.y > corner[0].y : far.y > knee.y;
  const int y = knee.y + (climbs ? longer : -longer) + by.y;
  const bool passesFarEnd = far.y > knee.y ? y > far.y : y < far.y;
  if (passesFarEnd) return false;
  knee.y = y;
  return true;
}

void swapAxes(DbConn& connection) {
  for (int i = 0; i < connection.cornerCount; ++i) {
    std::swap(connection.corner[i].x, connection.corner[i].y);
  }
}

bool slideKneeEitherWay(DbConn& connection, Point by) {
  if (slideKnee(connection, by)) return true;
  swapAxes(connection);
  const bool slid = slideKnee(connection, {by.y, by.x});
  swapAxes(connection);
  return slid;
}

/// Leads from the old first corner to where the pad went by a diagonal and a straight piece.
void extend(DbConn& connection, Point by) {
  const int x = std::abs(by.x), y = std::abs(by.y);
  const bool needsKnee = x != 0 && y != 0 && x != y;
  if (!hasRoom(connection, needsKnee ? 2 : 1)) return;  // the first segment follows, tilted
  ConnCrnAdd(&connection, 0, needsKnee ? 2 : 1);
  connection.corner[1].via = 0;  // one in the pad goes with it
  if (!needsKnee) return;
  connection.corner[2].via = 0;
  const int diagonal = std::min(x, y);
  connection.corner[1].x += by.x < 0 ? -diagonal : diagonal;
  connection.corner[1].y += by.y < 0 ? -diagonal : diagonal;
}

/// How far a pad may go with its routing following: an inch, or a third of the view.
int followLimit() {
  const dbView& header = activeDb->header;
  const auto inView = [](int value) { return value > 1 && value < kNoCoordinate - 1; };
  if (inView(header.viewLeft) && inView(header.viewRight)) {
    return (header.viewRight - header.viewLeft) / 3;
  }
  return truncated(1.0 / header.baseUnitInches);
}

void moveFreeEnd(DbConn& connection, const EndMove& move) {
  const int limit = followLimit();
  const bool tooFar = (std::abs(move.by.x) > limit || std::abs(move.by.y) > limit) &&
                      !FrViaIsFreeVia(connection.fromComp, kFreeViaOrTestPoint);
  const int nearby = std::min<int>(4, connection.cornerCount);
  if (move.detached || tooFar) {
    loosen(connection, 0);
  } else if (std::any_of(connection.corner, connection.corner + nearby, isArc)) {
    if (isArc(connection.corner[1])) ConnCrnDelete(&connection, 1, 1);
    loosen(connection, 0);
  } else if (!slideKneeEitherWay(connection, move.by)) {
    extend(connection, move.by);
  }
  moveCorners(connection, 0, move.by);
}

/// The last corner that goes with the pad: before an unrouted piece, or the end of what people
/// have locked; 0 when the end is free.
struct Stretch {
  int last = 0;
  bool unrouted = false;
};

Stretch stretchAtPad(const DbConn& connection) {
  Stretch stretch;
  bool heldFromStart = false;
  for (int i = 0; i < connection.cornerCount - 1; ++i) {
    const DbCrn& corner = connection.corner[i];
    if (corner.layer == 0) return {i, true};
    if (isHeld(corner)) {
      stretch.last = i;
      if (i == 0) heldFromStart = true;
      if (!heldFromStart) return stretch;
    } else if (heldFromStart) {
      return stretch;
    }
  }
  return stretch;
}

void moveFromEnd(DbConn& connection, const EndMove& move, bool routed) {
  if (!routed) {
    moveCorners(connection, 0, move.by);
    connection.corner[0].layer = 0;
    connection.flags &= ~kConnThroughPlane;
    return;
  }
  if (!move.any()) return;
  const Stretch stretch = stretchAtPad(connection);
  if (!stretch.unrouted && stretch.last == 0) return moveFreeEnd(connection, move);
  if (!stretch.unrouted) loosen(connection, stretch.last);
  moveCorners(connection, stretch.last, move.by);
  if (move.turn != 0 && stretch.last > 0) {
    const Point pad = placeOf(connection.corner[0]);
    rotateRoute(&connection, pad.x, pad.y, move.turn, stretch.last);
  }
}

EndMove fromEndMove(const DbConn& connection, bool routed) {
  EndMove move;
  if (connection.fromComp <= 0) return move;
  DbComp component;
  AltView view{};
  if (AltGetEntry(kKindComponent, connection.fromComp, &view, &component) && routed) {
    if (view.flags & kAltTurned) {
      if (view.turn == 0) ComErrInt(5250110, 1422);
      move.turn = view.turn;
    } else {
      move.detached = view.flags & kAltDeleted;
    }
  }
  DbSymPad pad;
  SymGetPadFromAlt(&component, connection.fromPin, &pad);
  move.by = {pad.x - connection.corner[0].x, pad.y - connection.corner[0].y};
  return move;
}

/// Copper that touches no pad is led to the nearest one and back, and stays where it is.
bool hangsOnOnePad(const DbConn& connection) {
  const bool isLoop =
      connection.fromComp == connection.toComp && connection.fromPin == connection.toPin;
  return isLoop && std::ranges::count(segmentsOf(connection), 0, &DbCrn::layer) != 0;
}

/// Whether both ends went the same way, so that the whole route can.
bool moveTogether(const EndMove& from, const EndMove& to) {
  return (from.by == to.by && from.by != Point{}) || (from.turn == to.turn && from.turn != 0);
}

void moveWhole(DbConn& connection, const EndMove& from, const EndMove& to) {
  const int last = connection.cornerCount - 1;
  const Point toPad{connection.corner[last].x + to.by.x, connection.corner[last].y + to.by.y};
  moveCorners(connection, last, from.by);
  if (from.turn == 0 || from.turn != to.turn) return;
  const Point pad = placeOf(connection.corner[0]);
  rotateRoute(&connection, pad.x, pad.y, from.turn, last);
  moveTo(connection.corner[last], toPad);
}

/// Keeps what a route has for others while it is cleaned: dead ends that it walks out to and back,
/// and vias on a straight way, to a plane or another track. Only what the repair itself folds back
/// is to go.
class KeptCorners {
 public:
  explicit KeptCorners(DbConn& connection) : connection_(connection) {
    for (int i = 1; i < connection.cornerCount - 1; ++i) {
      DbCrn& corner = connection.corner[i];
      const bool passesVia = corner.via != 0 && corner.layer == connection.corner[i - 1].layer;
      if (!isHeld(corner) && (passesVia || isDeadEnd(i))) corner.flags |= kKept;
    }
  }

  void hold() {
    for (DbCrn& corner : corners()) {
      if (corner.flags & kKept) corner.flags |= kCornerLatched;
    }
  }

  void release() {
    for (DbCrn& corner : corners()) {
      if (corner.flags & kKept) corner.flags &= ~(kKept | kCornerLatched);
    }
  }

 private:
  static constexpr int16_t kKept = 0x4000;  ///< free among the corner flags

  bool isDeadEnd(int i) const {
    const DbCrn* const corner = connection_.corner;
    const Point tip = placeOf(corner[i]);  // which may have several corners
    int before = i - 1, after = i + 1;
    while (before > 0 && placeOf(corner[before]) == tip) --before;
    while (after < connection_.cornerCount - 1 && placeOf(corner[after]) == tip) ++after;
    const bool isCopper = corner[before].layer != 0 || corner[after - 1].layer != 0;
    return isCopper && turnsBack(corner[before], corner[i], corner[after]);
  }

  std::span<DbCrn> corners() { return {connection_.corner, size_t(connection_.cornerCount)}; }

  DbConn& connection_;
};

/// Ends a segment that its pad has no copper for with an unrouted piece of no length.
void checkFromEnd(DbConn& connection) {
  const DbCrn& end = connection.corner[0];
  if (connection.cornerCount < 2 || connection.fromComp <= 0 || connection.fromPin <= 0) return;
  if (end.layer == 0 || hasShapeOn(end.via, end.layer)) return;
  const DbSymPad* pad =
      SymGetPadPtr(CompGetPtr(connection.fromComp)->footprint, connection.fromPin);
  if (hasShapeOn(pad->padstack, end.layer)) return;
  if (DebugEnabled) ConnOut(&connection, "checkConnEndpoints: bad termination", 1);
  if (hasRoom(connection, 1)) loosen(connection, 0);
}

}  // namespace

void rotateRoute(DbConn* connection, int x, int y, int angle, int lastCorner) {
  DbCrn* const corner = connection->corner;
  for (int i = 1; i <= lastCorner && i < connection->cornerCount - 1; ++i) {
    if (isArc(corner[i])) evenOut(corner[i - 1], corner[i], corner[i + 1]);
  }
  angle = normalisedAngle(angle);
  for (int i = 0; i <= lastCorner; ++i) {
    moveTo(corner[i], turnedAbout({x, y}, placeOf(corner[i]), angle));
  }
}

void ConnOneRepair(DbConn* connection) {
  requireDb(5240221, 221);
  if (connection->cornerCount < 2) return;
  const bool routed = hasTrack(*connection);
  const EndMove from = fromEndMove(*connection, routed);
  ConnReverse(connection);
  const EndMove to = fromEndMove(*connection, routed);
  ConnReverse(connection);

  KeptCorners kept(*connection);
  if (routed && moveTogether(from, to) && !hangsOnOnePad(*connection)) {
    moveWhole(*connection, from, to);
  } else {
    for (const EndMove& move : {from, to}) {
      if (connection->fromComp > 0) moveFromEnd(*connection, move, routed);
      ConnReverse(connection);
    }
  }
  kept.hold();
  ConnReduce2(connection, 0);
  kept.release();
  connSetFlags(connection);
}

void checkConnEndpoints(DbConn* connection) {
  for (int end = 0; end < 2; ++end) {
    checkFromEnd(*connection);
    ConnReverse(connection);
  }
}

void ConnRepair() {
  const DbBlock& db = requireDb(5240224, 224);
  const Aftermath aftermath;
  const ScratchConn before, after;
  // A put may delete its connection, and the last one then takes the id.
  for (int id = db.header.connectionCount; id > 0; --id) {
    ConnGet(id, before.get());
    ConnCpy(after.get(), before.get());
    ConnOneRepair(after.get());
    checkConnEndpoints(after.get());
    const bool changed =
        before->cornerCount != after->cornerCount ||
        std::memcmp(before.get(), after.get(), connectionSize(after->cornerCount)) != 0;
    if (changed) ConnPutChecked(id, after.get());
  }
}
