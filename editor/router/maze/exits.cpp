// Seeds the waves. An end may be reached at its pad, anywhere along the copper that the connection
// has there already, and at the pads and tracks of the connections that share the pad: any of them
// joins the same two parts of the net.
#include "editor/router/maze/exits.h"

#include <cstdlib>
#include <cstring>

#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/map_parts.h"
#include "editor/router/maze/search.h"
#include "editor/router/maze/wave.h"
#include "editor/router/octant.h"
#include "editor/router/rules/rules.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace {

std::vector<Exit> exits;

struct Pin {
  int component, pin;
  friend bool operator==(const Pin&, const Pin&) = default;
};

Pin pinAt(const DbConn& connection, bool atStart) {
  return atStart ? Pin{connection.fromComp, connection.fromPin}
                 : Pin{connection.toComp, connection.toPin};
}

bool isFree(Cell cell, int layer) {
  return innerCells().holds(cell) && codeOf(MazeCellGet(cell, layer)) == kCellFree;
}

bool mayHaveVia(Cell cell, int via) {
  return via != 0 && !(ViaCellGet(cell, via) & (kViaAtPad | kViaFailed));
}

/// Seeds one end of the search.
class Seeder {
 public:
  Seeder(Side side, const DbConn& connection)
      : side_(side), isSource_(side == kSourceSide), connection_(connection) {}

  void seedEnd() {
    const int corner = isSource_ ? MzGoal.crn1Index : MzGoal.crn2Index;
    const int outermost = isSource_ ? 0 : connection_.cornerCount - 1;
    const int layer = isSource_ ? MzGoal.srcLayer : MzGoal.tgtLayer;
    const Pin pin = pinAt(connection_, isSource_);
    Exit exit{Exit::kRoutedCorner,         side_, pin.component, pin.pin, MzGoal.connIndex,
              isSource_ ? -corner : corner};
    if (const int windowSide = isSource_ ? MzGoal.srcSide : MzGoal.tgtSide) {
      exit.kind = layer == 0 ? Exit::kWindowEdge : Exit::kWindowCrossing;
      layer == 0 ? edgeSeed(exit, windowSide) : clippedExit(exit, layer);
    } else if (corner == outermost) {
      padExitSeed(pin);
    } else {
      rouExit(exit, connection_.corner[corner], layer);
      if (isHeld(connection_.corner[outermost])) return;
      padExitSeed(pin);
      seedConnRun(MzGoal.connIndex, connection_, std::min(corner, outermost),
                  std::max(corner, outermost), isSource_, !isSource_);
    }
  }

  void shareEndPad() {
    constexpr int kDepth = 6;
    if (!isHeld(connection_.corner[isSource_ ? 0 : connection_.cornerCount - 1]))
      sharePad(pinAt(connection_, isSource_), kDepth);
  }

 private:
  /// While steering only the source has a wave; the target's cells are marks for it to find.
  bool growsWave() const { return isSource_ || MzGoal.routeMode != kModeSteering; }

  bool markIfFree(Cell cell, int layer, int code) const {
    if (!isFree(cell, layer) || isHopCell(MazeCellGet(cell, layer))) return false;
    MazeCellSet(cell, layer, withMark(MazeCellGet(cell, layer), side_ | code));
    return true;
  }

  bool seedCell(Cell cell, int layer, int cost, bool fewVias, int code = kCellSeed) const {
    if (!maze.has(layer) || !innerCells().holds(cell)) return false;
    const uint8_t status = MazeCellGet(cell, layer);
    if (!growsWave()) {
      if (!markIfFree(cell, layer, code)) return false;
    } else if (!WaveSeed(cell, layer, side_ | code, cost, fewVias)) {
      return (status & kCellMarkMask) == (side_ | code);
    } else if (isHopCell(status)) {
      return false;
    } else {
      MazeCellSet(cell, layer, withMark(status, side_ | code));
    }
    seedNeighbours(cell, layer, cost, fewVias);
    if (growsWave() && MzGoal.viaSeeding) seedOtherLayers(cell, layer, cost);
    return true;
  }

  void seedNeighbours(Cell cell, int layer, int cost, bool fewVias) const {
    constexpr struct {
      int dx, dy, back;
    } kNeighbours[] = {{1, 0, kCellBackLeft},
                       {-1, 0, kCellBackRight},
                       {0, 1, kCellBackDown},
                       {0, -1, kCellBackUp}};
    for (const auto& [dx, dy, back] : kNeighbours) {
      const Cell next{cell.x + dx, cell.y + dy};
      if (growsWave())
        WaveSeed(next, layer, side_ | back, cost + MoveCost({cell.x + 1, cell.y}, layer, back),
                 fewVias);
      else
        markIfFree(next, layer, back);
    }
  }

  void seedOtherLayers(Cell cell, int layer, int cost) const {
    for (const int other : maze.routedLayers) {
      const int via = viaPick(layer, other);
      if (MzGoal.layerEnable[other] && mayHaveVia(cell, via) && isFree(cell, other))
        seedThroughVia(cell, other, layer, side_, cost == 0 ? viaCost(via) : kDearestStep);
    }
  }

  bool seedAndRecord(Exit exit, Cell cell, int layer, int cost, bool fewVias) const {
    exit.cell = cell;
    exit.layer = layer;
    exits.push_back(exit);
    return seedCell(cell, layer, cost, fewVias);
  }

  Exit padExit(Exit::Kind kind, Pin pin) const { return {kind, side_, pin.component, pin.pin}; }

  // ------------------------------------------------------------------------------------- pads

  bool padExitSeed(Pin pin) const {
    const int entry = pin.component != 0 ? UrObjFindPad(pin.component, pin.pin) : 0;
    DbSymPad pad;
    if (entry == 0 || !padOfEntry(UrObj(entry), latestComp(pin.component), &pad)) return false;
    const Point centre{pad.x, pad.y};
    if (!innerCells().holds(nearestCell(centre))) return false;
    for (const int layer : maze.routedLayers) {
      if (!MzGoal.layerEnable[layer] || (LevGetPtr(layer)->flags & kLayerJumper)) continue;
      PadRect box;
      CompPadLoc(pin.component, pin.pin, layer, &pad, &box);
      if (box.shape == kShapeNone || (box.flags & kPadNotInForce)) continue;
      if (box.angle != 0) {
        rotPadSeed(pin, pad, box.angle, layer);
      } else if (isOnHalfGrid(centre)) {
        seedAndRecord(padExit(Exit::kPadCentre, pin), cellOf(centre), layer, 0, true);
      } else {
        const int allowed = padExitDirs(pin.component, pin.pin, layer);
        for (const Cell way : {Cell{1, 0}, Cell{-1, 0}, Cell{0, 1}, Cell{0, -1}})
          if (allowed & exitDirection(way.x, way.y)) padOffSeed(pin, centre, layer, way);
      }
    }
    return true;
  }

  /// Walks straight out of a pad that lies between cells, until a cell on the nearest grid line or
  /// the one beside it can be reached.
  void padOffSeed(Pin pin, Point centre, int layer, Cell way) const {
    const ScratchConn trial;
    beginTrial(*trial, pin, centre, layer);
    const bool alongX = way.x != 0;
    const Exit exit = padExit(alongX ? Exit::kPadAlongX : Exit::kPadAlongY, pin);
    const auto passes = [&](int last) {
      return CheckConnSpan(MzGoal.objIndex, trial.get(), 0, last);
    };
    const auto trySeed = [&](Cell cell) {
      moveTo(trial->corner[2], pointOf(cell));
      if (!isFree(cell, layer) || !passes(2)) return false;
      seedAndRecord(exit, cell, layer, 0, true);
      return true;
    };
    for (Cell cell = nearestGridCell(centre);;) {
      cell = {cell.x + way.x, cell.y + way.y};
      if (!innerCells().holds(cell)) return;
      const Point bend =
          alongX ? Point{pointOf(cell).x, centre.y} : Point{centre.x, pointOf(cell).y};
      moveTo(trial->corner[1], bend);
      moveTo(trial->corner[2], bend);
      if (!passes(1)) return;
      const bool found = trySeed(cell);
      if (trySeed({cell.x + !alongX, cell.y + alongX}) || found) return;
    }
  }

  /// A hair-thin track of two segments from the pad, and no way yet to the other end.
  void beginTrial(DbConn& trial, Pin pin, Point centre, int layer) const {
    std::memcpy(&trial, &connection_, connectionSize(0));
    const Pin other = pinAt(connection_, !isSource_);
    trial.fromComp = int16_t(pin.component), trial.fromPin = int16_t(pin.pin);
    trial.toComp = int16_t(other.component), trial.toPin = int16_t(other.pin);
    trial.cornerCount = 4;
    trial.corner[0] = trial.corner[1] = {centre.x, centre.y, 1, 0, uint8_t(layer), 0, 0, 0};
    trial.corner[2] = trial.corner[3] = {centre.x, centre.y, 1, 0, 0, 0, 0, 0};
    moveTo(trial.corner[3], isSource_ ? MzGoal.tgtPoint : MzGoal.srcPoint);
  }

  /// A pad at an odd angle is reached at the two ends of its long axis.
  void rotPadSeed(Pin pin, const DbSymPad& pad, int angle, int layer) const {
    const DbThruLev& shape = *ThruGetLevPtr(pad.padstack, layer);
    const int longer = (shape.left + shape.right) / 2 - (shape.bottom + shape.top) / 2;
    const Point offCentre{(shape.right - shape.left) / 2, (shape.top - shape.bottom) / 2};
    for (const int sign : {1, -1}) {
      const Point axis = longer >= 0 ? Point{sign * longer, 0} : Point{0, -sign * longer};
      const Cell cell =
          nearestGridCell(moved({pad.x, pad.y}, turned(moved(offCentre, axis), angle)));
      if (isFree(cell, layer))
        seedAndRecord(padExit(Exit::kTurnedPadEnd, pin), cell, layer, 0, true);
    }
  }

  void sharePad(Pin pin, int depth) {
    if (std::ranges::find(onTheWay_, pin) != onTheWay_.end()) return;
    if (!padExitSeed(pin) || depth < 1) return;
    onTheWay_.push_back(pin);
    for (const int id : connectionsAt(pin)) {
      if (std::ranges::find(followed_, id) != followed_.end()) continue;
      followed_.push_back(id);
      const DbConn& other = latestConn(id);
      sharePad(pinAt(other, pinAt(other, true) != pin), depth - 1);
      seedConnRun(id, other, 0, other.cornerCount - 1, true, true);
      followed_.pop_back();
    }
    onTheWay_.pop_back();
  }

  /// The other connections of the display list that end there, as the open edit has them.
  std::vector<int> connectionsAt(Pin pin) const {
    std::vector<int> ids;
    for (int id = ConnNetFirst(connection_.net); id != 0; id = ConnNetNext(id)) {
      const DbConn& other = latestConn(id);
      if ((pinAt(other, true) == pin || pinAt(other, false) == pin) && id != MzGoal.connIndex &&
          UrObjFindConn(id) != 0)
        ids.push_back(id);
    }
    std::ranges::sort(ids);
    return ids;
  }

  // ------------------------------------------------------------------------ copper that is there

  /// Through a via on all of its layers; without a layer on all that the net may use.
  void seedCorner(const Exit& exit, Cell cell, int via, int layer, bool fewVias) const {
    for (const int each : maze.routedLayers) {
      const bool isThere = via != 0 ? ThruIsDefined(via, each) : layer == 0 || each == layer;
      if (isThere && MzGoal.layerEnable[each])
        seedAndRecord(exit, cell, each, 0, fewVias && via == 0 && layer != 0);
    }
  }

  void rouExit(const Exit& exit, const DbCrn& corner, int layer) const {
    const Cell cell = cellOf(placeOf(corner));
    seedCorner(exit, cell, corner.via, layer, true);
    if (growsWave() || corner.via != 0 || !isOpenToNet(layer) || !isRouted(MzGoal.srcLayer)) return;
    const int via =
        viaPick(layer, MzGoal.srcLayer);  // so that steering can arrive on its own layer
    if (mayHaveVia(cell, via)) seedCell(cell, MzGoal.srcLayer, 0, false, viaMark(layer));
  }

  /// The corners between `first` and `last`, from one end or both, as far as they are routed.
  void seedConnRun(int id, const DbConn& run, int first, int last, bool fromFirst,
                   bool fromLast) const {
    int firstCost = 0, lastCost = 0;
    while ((fromFirst || fromLast) && first + 1 < last) {
      if (fromFirst && (fromFirst = seedConnCorner(id, run, first + 1, true, firstCost))) ++first;
      if (fromLast && (fromLast = seedConnCorner(id, run, last - 1, false, lastCost))) --last;
    }
  }

  bool seedConnCorner(int id, const DbConn& run, int index, bool fromStart, int& cost) const {
    const DbCrn* const segment = &run.corner[fromStart ? index - 1 : index];
    const DbCrn& corner = run.corner[index];
    if (!carriesCopper(segment->layer)) return false;
    const Cell cell = cellOf(placeOf(corner));
    if (!innerCells().holds(cell) || !isRouted(segment->layer) || isArc(corner)) return true;
    const Cell a = cellOf(placeOf(segment[0])), b = cellOf(placeOf(segment[1]));
    const StepCost step = plainCost(segment->layer);
    cost = clamped(
        cost + (int64_t{step.h} * std::abs(a.x - b.x) + int64_t{step.v} * std::abs(a.y - b.y)) / 2);
    if (cost > kDearestStep) return false;
    const Pin pin = pinAt(run, fromStart);
    seedCorner({Exit::kRoutedCorner, side_, pin.component, pin.pin, id, fromStart ? -index : index},
               cell, corner.via, segment->layer, false);
    return true;
  }

  // -------------------------------------------------------------------- ends outside the window

  void clippedExit(const Exit& exit, int layer) const {
    seedAndRecord(exit, isSource_ ? MzGoal.srcCell : MzGoal.tgtCell, layer, 0, true);
  }

  void edgeSeed(const Exit& exit, int windowSide) const {
    const CellBox inner = innerCells();
    const int column = (windowSide - 1) % 3, row = (windowSide - 1) / 3;
    if (column != 1) seedEdge(exit, true, column == 0 ? inner.low.x : inner.high.x);
    if (row != 1) seedEdge(exit, false, row == 0 ? inner.high.y : inner.low.y);
  }

  /// The odd cells of one edge: cheapest where the end lies, and on layers that run across it.
  void seedEdge(const Exit& exit, bool isUpright, int at) const {
    constexpr int kFromCorner = kBorderCells + 3;
    const auto along = [&](Point p) { return isUpright ? cellOf(p).y : cellOf(p).x; };
    const int last = (isUpright ? UrState.cellsY : UrState.cellsX) - 1;
    int best = along(isSource_ ? MzGoal.srcPoint : MzGoal.tgtPoint);
    if (best < 0 || best > last) best = along(isSource_ ? MzGoal.tgtPoint : MzGoal.srcPoint);
    const int64_t perCell = isUpright ? plainCost(0).v : plainCost(0).h;
    for (const int layer : maze.routedLayers) {
      if (!MzGoal.layerEnable[layer]) continue;
      const StepCost plain = plainCost(layer);
      const int base = (isUpright ? plain.h > plain.v : plain.h < plain.v) ? viaCost(0) : 0;
      for (int i = kFromCorner; i <= last - kFromCorner; i += 2) {
        const int cost =
            int(std::min<int64_t>(std::abs(i - best) * perCell / 3 + base, kDearestVia));
        seedAndRecord(exit, isUpright ? Cell{at, i} : Cell{i, at}, layer, cost, false);
      }
    }
  }

  const Side side_;
  const bool isSource_;
  const DbConn& connection_;
  std::vector<Pin> onTheWay_;  ///< of sharePad, as the next
  std::vector<int> followed_;
};

}  // namespace

const std::vector<Exit>& exitRecords() { return exits; }

int seedExits() {
  exits.clear();
  const int net = UrObj(MzGoal.objIndex).net;
  if (net < 1 || net > boardHeader().netCount) return 0;
  const DbConn& connection = latestConn(MzGoal.connIndex);
  Seeder source(kSourceSide, connection), target(kTargetSide, connection);
  source.seedEnd();
  target.seedEnd();
  const bool isInteractiveHop = MzGoal.inHop && boardHeader().strategyEntry == 0;
  if (!(NetGetPtr(net)->flags & kNetNoReconnection) && !isInteractiveHop) {
    source.shareEndPad();
    target.shareEndPad();
  }
  return 1;
}
