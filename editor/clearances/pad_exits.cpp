// How a track may leave its pad: on a layer that the pad has, and in a direction that suits the
// pad's shape and its neighbours.
#include "editor/base/octant.h"
#include "editor/clearances/clearances.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/placed_pads.h"

namespace {

// Judges the two ends of a connection against the pads they leave. checkConnExits builds an Exit
// for each end that lies in the given range and hands it to checkExitDirection or checkExitLayer,
// as its caller chose. The direction test gets the permitted directions from padExitDirs and,
// where that sets neighbourRule, forgives a wrong direction unless padNeighbourDirs finds another
// pad of the component that way. Directions are bit masks, joined with | and tested with &.
constexpr int kAcross = kLeft | kRight, kUpright = kUp | kDown;
constexpr int kEighthTurn = kQuarterTurn / 2;
constexpr int kMostPadsOfSmallPart = 7;

/// Its centre where it has no copper on the layer.
Extents boxOf(const PlacedPad& pad, int layer) {
  const DbThruLev shape = pad.shape(layer);
  if (shape.shape == kShapeNone) return boxAround(pad.at, pad.at);
  return padExtents(pad.at, shape, pad.rotation);
}

/// A pad that does not stand square is left along its length where tracks can run that way.
int directionsOfTurnedPad(const DbThruLev& shape, int angle) {
  const int width = shape.left + shape.right, height = shape.bottom + shape.top;
  if (width == height || angle % kEighthTurn != 0) return kAnyDirection;
  // A wide pad at an eighth of a turn rises to the right, and so does a tall one at three eighths.
  // Wide at 135 degrees gives true == false, so tracks leave up-left or down-right. The remainder
  // makes 225 degrees equal to 45.
  const bool rises = (width > height) == (angle % (kFullTurn / 2) == kEighthTurn);
  return rises ? kUpRight | kDownLeft : kUpLeft | kDownRight;
}

/// One end of a connection.
struct Exit {
  const Check& check;
  int component, pin;
  Point at, next;
  int layer;
  Party connection;

  bool fail(Point spot) const {
    const Party pad = Party::pad(latestComp(component), pin);
    return violation(check, {kErrPadExit, at, layer, connection, pad}, boxAround(spot, spot));
  }
};

bool checkExitLayer(const Exit& exit) {
  if (exit.layer == 0 || !exit.check.scope.holds(exit.at)) return true;
  return padOnLayer(exit.component, exit.pin, exit.layer) || exit.fail(exit.at);
}

bool checkExitDirection(const Exit& exit) {
  if (!exit.check.scope.holds(exit.at) && !exit.check.scope.holds(exit.next)) return true;
  if (latestComp(exit.component).rotation % kQuarterTurn != 0) return true;
  int neighbourRule = 0;
  const int allowed = padExitDirs(exit.component, exit.pin, exit.layer, &neighbourRule);
  const Point way = wayBetween(exit.at, exit.next);
  const int direction = exitDirection(way.x, way.y);
  if (direction == 0 || (direction & allowed)) return true;
  if (neighbourRule && !(direction & padNeighbourDirs(exit.component, exit.pin, exit.layer)))
    return true;
  return exit.fail(exit.next);
}

}  // namespace

int padExitDirs(int component, int pin, int layer, int* neighbourRule) {
  if (neighbourRule) *neighbourRule = 0;
  if (layer == 0 || component == 0) return kAnyDirection;
  const DbComp& record = latestComp(component);
  const PlacedPad pad(record, pin);
  if (!pad) return kAnyDirection;
  const DbThruLev shape = pad.shape(layer);
  // Stands before the flag: a pad without copper here offers no direction at all, even if it is
  // marked kPadAnyDirection.
  if (shape.shape == kShapeNone) return 0;
  if (pad.flags & kPadAnyDirection) return kAnyDirection;
  const int angle = normalisedAngle(pad.rotation + shape.angle);
  if (!isExactWhenTurned(shape, angle)) return directionsOfTurnedPad(shape, angle);

  const Extents box = padExtents(pad.at, shape, pad.rotation);
  const int64_t width = int64_t{box.xMax} - box.xMin, height = int64_t{box.yMax} - box.yMin;
  if (width == height) return kAnyDirection;
  if (!(pad.flags & kPadLongEnd)) {
    if (padCountOf(record) <= kMostPadsOfSmallPart) return kAcross | kUpright;
    // From here the long axis is only a preference. With 8 pads and a box of 60 by 20 the answer
    // is kAcross, yet a track going up fails only if another pad lies close above. Under
    // kPadLongEnd the same answer binds strictly.
    if (neighbourRule) *neighbourRule = 1;
  }
  return width > height ? kAcross : kUpright;
}

int padNeighbourDirs(int component, int pin, int layer) {
  const DbComp& record = latestComp(component);
  const Extents own = boxOf(PlacedPad(record, pin), layer);
  int directions = 0;
  for (int other = padCountOf(record); other >= 1; --other) {
    if (other == pin) continue;
    const Extents box = boxOf(PlacedPad(record, other), layer);
    // The gap must be smaller than twice the other pad's longer side: a box of 20 by 60 gives 120,
    // so a gap of 119 counts and 120 does not. A pad without copper on the layer is a point, gives
    // 0 and never counts.
    const int64_t near = 2 * std::max(int64_t{box.xMax} - box.xMin, int64_t{box.yMax} - box.yMin);
    const auto isJustBelow = [&](int64_t low, int high) { return low < high && high - low < near; };
    if (box.yMin <= own.yMax && own.yMin <= box.yMax) {
      if (isJustBelow(box.xMax, own.xMin)) directions |= kLeft;
      if (isJustBelow(own.xMax, box.xMin)) directions |= kRight;
    }
    if (box.xMin <= own.xMax && own.xMin <= box.xMax) {
      if (isJustBelow(box.yMax, own.yMin)) directions |= kDown;
      if (isJustBelow(own.yMax, box.yMin)) directions |= kUp;
    }
  }
  return directions;
}

bool padOnLayer(int component, int pin, int layer) {
  if (layer < 1 || layer > boardHeader().layerCount) ComErrInt(2187014, layer);
  // Without a component, a positive pin is a padstack number, 0 is on every layer, and a negative
  // pin names its only layer: -3 is on layer 3.
  if (component == 0) return pin > 0 ? ThruIsDefined(pin, layer) : pin == 0 || -pin == layer;
  const PlacedPad pad(latestComp(component), pin);
  return !pad || ThruIsDefined(pad.padstack, layer);
}

bool mayEndOn(int component, int pin, int layer) {
  return padOnLayer(component, pin, layer) &&
         (component <= 0 || GeoLayersOfPin(component, pin).value_or(~0u) & layerBits(layer));
}

int checkConnExits(const Check& check, int id, const DbConn* connection, int first, int last,
                   bool byDirection) {
  const int end = connection->cornerCount - 1;
  if (end < 1) return 1;
  const auto passes = [&](int component, int pin, int corner, int next) {
    const DbCrn* const corners = connection->corner;
    // A segment's layer is kept at its lower corner: with 5 corners the last segment takes it from
    // corner 3, although the exit is at corner 4.
    const Exit exit{check,
                    component,
                    pin,
                    placeOf(corners[corner]),
                    placeOf(corners[next]),
                    corners[std::min(corner, next)].layer,
                    Party::connection(id, corner)};
    return component == 0 || (byDirection ? checkExitDirection(exit) : checkExitLayer(exit));
  };
  const bool startPasses = first != 0 || passes(connection->fromComp, connection->fromPin, 0, 1);
  if (!startPasses && check.mode == kCheckTest) return 0;
  // The call stands before startPasses so that the far end is examined, and its violation raised,
  // even when the start has failed.
  return (last != end || passes(connection->toComp, connection->toPin, end, end - 1)) &&
         startPasses;
}
