// The wedge that widens a track where it meets a pad or a via.
#include <algorithm>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"
#include "zibdb/overlay.h"
#include "zibdb/placed_pads.h"

namespace {

constexpr int16_t kObsTearDrop = 0x400;

/// How far a pad reaches from its centre toward the track, and how wide it is across it.
struct Reach {
  int toTrack = 0, across = 0;  ///< 0: no teardrop fits such a pad
};

bool isSquareOn(int angle) { return angle % kQuarterTurn == 0; }

Reach reachOfVia(int via, int layer, int angle) {
  DbThruLev shape;
  ThruGetLevIgnore(via, layer, &shape);
  const bool fits = shape.shape == kShapeRound || shape.shape == kShapeAnnulus ||
                    (shape.shape == kShapeSquare && isSquareOn(angle - shape.angle));
  return fits ? Reach{shape.left, 2 * shape.left} : Reach{};
}

Reach reachOfPad(int component, int pin, int layer, int angle) {
  // A node of the net has no pad, nor has a free via that an undo is taking away.
  if (!KindIdValid(kKindComponent, component) && !AltGetObj(kKindComponent, component)) return {};
  DbSymPad pad;
  PadRect box;
  CompPadLoc(component, pin, layer, &pad, &box);
  if (box.angle != 0) {  // what stands around a turned pad is wider than the pad: go along with it
    DbThruLev shape;
    ThruGetLev(pad.padstack, layer, &shape);
    padExtents({pad.x, pad.y}, shape, -shape.angle).storeIn(box);
    angle = normalisedAngle(angle - box.angle);
  }
  const int width = box.xMax - box.xMin, height = box.yMax - box.yMin;
  switch (box.shape) {
    case kShapeSquare:
      if (!isSquareOn(angle)) return {};
      [[fallthrough]];
    case kShapeRound:
    case kShapeAnnulus:
      return {width / 2, width / 2 * 2};
    case kShapeOblong:
    case kShapeRectangle:
    case kShapeOval:
      if (!isSquareOn(angle)) return {};
      break;
    default:
      return {};
  }
  switch (angle / kQuarterTurn) {
    case 0:
      return {box.xMax - pad.x, height};
    case 1:
      return {box.yMax - pad.y, width};
    case 2:
      return {pad.x - box.xMin, height};
    default:
      return {pad.y - box.yMin, width};
  }
}

}  // namespace

DbObs* DbTearDrop(const DbConn* connection, int corner, int backward) {
  static DbObs drop;
  requireDb(5266201, 113);
  const int last = connection->cornerCount - 1;
  const int other = backward ? corner - 1 : corner + 1;
  if (std::min(corner, other) < 0 || std::max(corner, other) > last) {
    if (DebugMode) {
      OutFormat("dbTear: %s crn not in range (%d)", backward ? "backward" : "foreward", corner);
    }
    return nullptr;
  }
  const DbCrn &from = connection->corner[corner], &to = connection->corner[other];
  const DbCrn& segment = backward ? to : from;
  const int width = segment.width;
  if (segment.layer == 0) {
    if (DebugMode) OutStr("dbTear: lev is zero");
    return nullptr;
  }

  if (isArc(from) || isArc(to)) return nullptr;  // the other corner is not where the track goes
  const Point way = wayBetween({from.x, from.y}, {to.x, to.y});
  const int angle = DbCalcAngle(way.x, way.y);
  Reach reach;
  if (corner == 0) {
    reach = reachOfPad(connection->fromComp, connection->fromPin, segment.layer, angle);
  } else if (corner == last) {
    reach = reachOfPad(connection->toComp, connection->toPin, segment.layer, angle);
  } else if (from.via != 0) {
    reach = reachOfVia(from.via, segment.layer, angle);
  }
  if (reach.toTrack == 0 || reach.across < 3 * width) return nullptr;
  if (DistPointPoint(from.x, from.y, to.x, to.y) < 2 * width + reach.toTrack) return nullptr;

  drop = {};
  drop.width = width;
  drop.layer = segment.layer;
  drop.flags = kObsTearDrop;
  drop.net = connection->net;
  drop.cornerCount = 3;
  const int base = reach.toTrack - width, tip = reach.toTrack + width;
  const Point wedge[] = {{base, -width}, {tip, 0}, {base, width}};
  for (int i = 0; i < drop.cornerCount; ++i) {
    drop.corner[i].x = wedge[i].x;
    drop.corner[i].y = wedge[i].y;
    drop.corner[i].width = width;
  }
  ObsRotate(&drop, from.x, from.y, angle);
  return &drop;
}
