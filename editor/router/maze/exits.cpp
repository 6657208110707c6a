// Seeds the waves. An end may be reached at its pad, anywhere along the copper that the connection
// has there already, and at the pads and tracks of the connections that share the pad: any of them
// joins the same two parts of the net.
#include "editor/router/maze/exits.h"

#include <cstdlib>

#include "editor/base/octant.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/maze/collisions.h"
#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/map_parts.h"
#include "editor/router/maze/search.h"
#include "editor/router/maze/span_ends.h"
#include "editor/router/maze/wave.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/pin.h"
#include "zibdb/running_sweep.h"

namespace {

// Emptied by seedEnds and then only appended to, so the order is that of seeding: the source's own
// end, the target's own end, then the shared pads of each. A record is made before its seed is
// tried, so a cell that refused the seed can have one too.
std::vector<Exit> exits;
// seedEnds sets both before any seeding. mayCross reads the first, and raises the second only
// while exits are not forced, so after a forced seeding hasCoveredExits answers false.
bool forcesExits = false, someExitIsCovered = false;

Pin pinAt(const DbConn& connection, bool atStart) {
  return atStart ? fromPin(connection) : toPin(connection);
}

// Takes the exit by value: callers use one exit as a pattern for many cells, and just the place
// changes here.
void exitRecordAdd(Exit exit, Cell cell, int layer) {
  exit.cell = cell;
  exit.layer = layer;
  exits.push_back(exit);
}

// The bounds come first, so that the map is not read for a cell outside the inner window.
bool isFree(Cell cell, int layer) {
  return innerCells().holds(cell) && codeOf(MazeCellGet(cell, layer)) == kCellFree;
}

// Via type 0 means that no via joins the two layers, and must be ruled out before the via map is
// asked.
bool mayHaveVia(Cell cell, int via) {
  return via != 0 && !(ViaCellGet(cell, via) & (kViaAtPad | kViaFailed));
}

/// The other connections of the display list that end there, as the open edit has them.
std::vector<int> othersAt(Pin pin, int net) {
  std::vector<int> ids;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    const DbConn& other = latestConn(id);
    if ((pinAt(other, true) == pin || pinAt(other, false) == pin) && id != MzGoal.connIndex &&
        UrObjFindConn(id) != 0)
      ids.push_back(id);
  }
  // Ascending ids make the order of the seeds independent of how the net's list is linked.
  std::ranges::sort(ids);
  return ids;
}

/// While a person routes, a ripped track goes back to its own pads.
bool mayEndElsewhere(int net) {
  const bool isInteractiveHop = MzGoal.inHop && !isSweepRunning();
  return !(NetGetPtr(net)->flags & kNetNoReconnection) && !isInteractiveHop;
}

/// A pad on one layer, and the track that is to leave it.
struct PadSite {
  Pin pin;
  Point centre;
  int layer, halfWidth;
};

enum Blockage { kNothing, kLooseCopper, kFixedCopper };

// If GatherBlockers gives up, the way counts as fixed. Half width 0 tests the bare centre line,
// which mayCross relies on. The list is shared by all calls, so nothing of it may be kept past the
// next one.
Blockage whatBlocks(Point a, Point b, int layer, int halfWidth) {
  static ObjList blockers;
  if (!GatherBlockers(a, b, kTrackClass, layer, halfWidth, MzGoal.objIndex, blockers))
    return kFixedCopper;
  if (blockers.empty()) return kNothing;
  return UrObj(blockers[0]).kind == kPadEntry ? kFixedCopper : kLooseCopper;
}

/// Seeds one end of the search.
class Seeder {
 public:
  Seeder(Side side, const DbConn& connection)
      : side_(side), isSource_(side == kSourceSide), connection_(connection) {}

  // An end has one of three forms. Outside the window, it is seeded where its track crosses the
  // border, or along the border if it has no track (layer 0). At the outermost corner it is the
  // pad itself. Otherwise the span stops at a routed corner, and that corner, the pad and the
  // copper between them are all seeds.
  void seedEnd() {
    const int corner = isSource_ ? MzGoal.crn1Index : MzGoal.crn2Index;
    const int outermost = isSource_ ? 0 : connection_.cornerCount - 1;
    const int layer = isSource_ ? MzGoal.srcLayer : MzGoal.tgtLayer;
    const Pin pin = pinAt(connection_, isSource_);
    // The sign of the corner tells which way the rest of the connection runs: a source span that
    // begins at corner 3 gets -3, for the way back from 3 to the start; a target corner 3 gets 3,
    // for the way on to the end.
    Exit exit{Exit::kRoutedCorner,         side_, pin.component, pin.pad, MzGoal.connIndex,
              isSource_ ? -corner : corner};
    if (const int windowSide = isSource_ ? MzGoal.srcSide : MzGoal.tgtSide) {
      exit.kind = layer == 0 ? Exit::kWindowEdge : Exit::kWindowCrossing;
      layer == 0 ? edgeSeed(exit, windowSide) : clippedExit(exit, layer);
    } else if (corner == outermost) {
      padExitSeed(pin);
    } else {
      rouExit(exit, connection_.corner[corner], layer);
      if (keepsTail()) return;
      padExitSeed(pin);
      // Both limits are left out, as they are seeded already: for a source span from corner 4 the
      // walk starts at the pad and takes corners 1, 2 and 3.
      seedConnRun(MzGoal.connIndex, connection_, std::min(corner, outermost),
                  std::max(corner, outermost), isSource_, !isSource_);
    }
  }

  void shareEndPad() {
    // Counts connections: a pad six connections away is still seeded, but nothing is followed from
    // there.
    constexpr int kDepth = 6;
    if (!keepsTail()) sharePad(pinAt(connection_, isSource_), kDepth);
  }

 private:
  /// Whether the way from the span to its pad must stay: the path may then end nowhere else.
  bool keepsTail() const {
    const int last = lastCorner(connection_);
    return isSource_ ? isHeld(connection_.corner[0]) ||
                           hasLockBetween(connection_, 0, MzGoal.crn1Index + 1) ||
                           hasJoiningVia(connection_, 1, MzGoal.crn1Index)
                     : isHeld(connection_.corner[last]) ||
                           hasLockBetween(connection_, MzGoal.crn2Index - 1, last) ||
                           hasJoiningVia(connection_, MzGoal.crn2Index, last - 1);
  }

  /// While steering only the source has a wave; the target's cells are marks for it to find.
  bool growsWave() const { return isSource_ || MzGoal.routeMode != kModeSteering; }

  bool markIfFree(Cell cell, int layer, int code) const {
    if (!isFree(cell, layer) || isHopCell(MazeCellGet(cell, layer))) return false;
    MazeCellSet(cell, layer, withMark(MazeCellGet(cell, layer), side_ | code));
    return true;
  }

  // True when the cell carries this seed afterwards. A steering target just marks cells; in the
  // other cases WaveSeed has to accept the cell before it is marked. The neighbours, and the other
  // layers if via seeding is on, follow only after a fresh seed.
  bool seedCell(Cell cell, int layer, int cost, bool fewVias, int code = kCellSeed) const {
    if (!maze.has(layer) || !innerCells().holds(cell)) return false;
    const uint8_t status = MazeCellGet(cell, layer);
    if (!growsWave()) {
      if (!markIfFree(cell, layer, code)) return false;
    } else if (!WaveSeed(cell, layer, side_ | code, cost, fewVias)) {
      // Refused by the wave, but still a success if this side had already marked the cell with the
      // same code.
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
    // The code of a neighbour points back to the seed: the one at x + 1 gets kCellBackLeft, the
    // one at y + 1 kCellBackDown. A path traced back from a neighbour thus ends at the seed.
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
      // The answer depends on the net last given to ViaPickInit, so that must have been done for
      // the goal's net before seeding.
      const int via = viaPick(layer, other);
      // A seed without cost pays the ordinary price of the via. One that has a cost of its own, as
      // on a window edge, enters the other layers at kDearestStep instead.
      if (MzGoal.layerEnable[other] && mayHaveVia(cell, via) && isFree(cell, other))
        seedThroughVia(cell, other, layer, side_, cost == 0 ? viaCost(via) : kDearestStep);
    }
  }

  bool seedAndRecord(const Exit& exit, Cell cell, int layer, int cost, bool fewVias) const {
    exitRecordAdd(exit, cell, layer);
    return seedCell(cell, layer, cost, fewVias);
  }

  // Connection and corner stay 0: from here the way leads straight to the pad, along no routed
  // copper.
  Exit padExit(Exit::Kind kind, Pin pin) const { return {kind, side_, pin.component, pin.pad}; }

  // ------------------------------------------------------------------------------------- pads

  bool padExitSeed(Pin pin) const {
    const int entry = pin.component != 0 ? UrObjFindPad(pin.component, pin.pad) : 0;
    DbSymPad pad;
    if (entry == 0 || !padOfEntry(UrObj(entry), latestComp(pin.component), &pad)) return false;
    const Point centre{pad.x, pad.y};
    if (!innerCells().holds(nearestCell(centre))) return false;
    for (const int layer : maze.routedLayers) {
      if (!MzGoal.layerEnable[layer] || (LevGetPtr(layer)->flags & kLayerJumper)) continue;
      PadRect box;
      CompPadLoc(pin.component, pin.pad, layer, &pad, &box);
      if (box.shape == kShapeNone || (box.flags & kPadNotInForce)) continue;
      if (!mayEndOn(pin.component, pin.pad, layer)) continue;
      const int halfWidth = widthOnLayer(connection_.net, layer, MzGoal.routeWidth) / 2;
      const PadSite site{pin, centre, layer, halfWidth};
      // A segment without length stands for the round end of the track on the pad's centre. If
      // even that meets something fixed, no way out on this layer is tried.
      if (whatBlocks(centre, centre, layer, halfWidth) == kFixedCopper) continue;
      // A turned pad is left along its own axes. A centre on the half grid is itself the seed. Any
      // other centre needs a stub to a cell, in the directions that waysOutOf allows.
      if (box.angle != 0) {
        rotPadSeed(site, *ThruGetLevPtr(pad.padstack, layer), box.angle);
      } else if (isOnHalfGrid(centre)) {
        seedAndRecord(padExit(Exit::kPadCentre, pin), cellOf(centre), layer, 0, true);
      } else {
        const int allowed = waysOutOf(pin.component, pin.pad, layer);
        for (const Cell way : {Cell{1, 0}, Cell{-1, 0}, Cell{0, 1}, Cell{0, -1}})
          if (allowed & exitDirection(way.x, way.y)) padOffSeed(site, box, way);
      }
    }
    // True for a pad inside the window even if no layer gave a seed, so sharePad still goes on to
    // the connections beyond it.
    return true;
  }

  /// The whole track must clear what is fixed. Other tracks can be pushed from beside it, and from
  /// under it too when nothing else is left.
  static bool mayLeave(const PadSite& site, Point bend) {
    const Blockage blockage = whatBlocks(site.centre, bend, site.layer, site.halfWidth);
    // Loose copper that is in the way of the full width is accepted if the same line with half
    // width 0 is clear, or if exits are forced.
    return blockage == kNothing ||
           (blockage == kLooseCopper && mayCross(site.centre, bend, site.layer));
  }

  static bool mayCross(Point a, Point b, int layer) {
    const Blockage blockage = whatBlocks(a, b, layer, 0);
    // Remembered for hasCoveredExits: seeding again with seedEnds(true) would let this piece pass.
    if (blockage == kLooseCopper && !forcesExits) someExitIsCovered = true;
    return blockage == kNothing || (blockage == kLooseCopper && forcesExits);
  }

  // Checks just the piece from the bend to the cell; the caller must have passed the piece from
  // the pad to the bend through mayLeave. The seed costs nothing, however long the stub is.
  bool seedStub(const PadSite& site, Point bend, Cell cell) const {
    if (!isFree(cell, site.layer) || !mayCross(bend, pointOf(cell), site.layer)) return false;
    Exit exit = padExit(Exit::kPadStub, site.pin);
    exit.bend = bend;
    seedAndRecord(exit, cell, site.layer, 0, true);
    return true;
  }

  /// Walks straight out of a pad that lies between cells, until a cell on the nearest grid
  /// line, or the one beside it, can be reached.
  void padOffSeed(const PadSite& site, const PadRect& box, Cell way) const {
    constexpr int kFarthest = 8;  ///< cells beyond the pad
    const CellBox near =
        CellBox{cellOf({box.xMin, box.yMin}), cellOf({box.xMax, box.yMax})}.grown(kFarthest);
    const bool alongX = way.x != 0;
    // The step comes before the test, so the cell nearest to the centre is not itself tried. With
    // the centre at (103, 47), a walk towards greater x and a cell at (110, 50), the track runs
    // straight to the bend at (110, 47) and then 3 across to the cell.
    for (Cell cell = nearestGridCell(site.centre);;) {
      cell = {cell.x + way.x, cell.y + way.y};
      const Point at = pointOf(cell);
      const Point bend = alongX ? Point{at.x, site.centre.y} : Point{site.centre.x, at.y};
      // A blocked piece ends the walk, because every longer one contains it.
      if (!near.within(innerCells()).holds(cell) || !mayLeave(site, bend)) return;
      const bool found = seedStub(site, bend, cell);
      // The call has to stand before found: the other way round, success with the first cell would
      // skip the one beside it.
      if (seedStub(site, bend, {cell.x + !alongX, cell.y + alongX}) || found) return;
    }
  }

  /// A pad at an odd angle is left along its own axes: between its neighbours nothing else fits.
  void rotPadSeed(const PadSite& site, const DbThruLev& shape, int angle) const {
    // In the order of the quarter turns added to the angle below: 0, 90, 180 and 270 degrees.
    const int reach[] = {shape.right, shape.top, shape.left, shape.bottom};
    // The exit rule of the pad is asked for only when the component stands at a multiple of a
    // quarter turn; otherwise all directions are open.
    const bool hasRule = latestComp(site.pin.component).rotation % kQuarterTurn == 0;
    const int allowed = hasRule ? padExitDirs(site.pin.component, site.pin.pad, site.layer) : 0xFF;
    for (int side = 0; side < 4; ++side) {
      const double dx = DbCos(angle + side * kQuarterTurn), dy = DbSin(angle + side * kQuarterTurn);
      // A slanting ray is judged by the diagonal of its quadrant: at 30 degrees by (1, 1), a
      // quarter turn further by (-1, 1).
      if (allowed & exitDirection(dx > 0 ? 1 : -1, dy > 0 ? 1 : -1))
        seedAlongRay(site, dx, dy, reach[side]);
    }
  }

  /// Where the ray crosses the lines of cells, from the pad's edge on; each time the next cell
  /// ahead.
  void seedAlongRay(const PadSite& site, double dx, double dy, int reach) const {
    constexpr int kCrossings = 5;
    // Steep rays are handled with x and y exchanged, so that the loop can count lines along x and
    // the slope never exceeds about 1. The small tolerance keeps rounding from deciding at 45
    // degrees.
    const bool isSteep = std::abs(dy) > std::abs(dx) + 1e-6;
    const auto flip = [isSteep](Point p) { return isSteep ? transposed(p) : p; };
    if (isSteep) std::swap(dx, dy);
    const Point from = flip(site.centre);
    const int firstLine = halfGridLineAt(from.x + rounded(dx * reach)) + (dx < 0);
    for (int i = 0; i < kCrossings; ++i) {
      const int line = dx > 0 ? firstLine + i : firstLine - i;
      const int x = placeOfHalfGridLine(line), y = from.y + rounded((x - from.x) * dy / dx);
      const Point bend = flip({x, y});
      const Point end = flip({x, dy > 0 ? HalfGridRoundUp(y) : HalfGridRoundDown(y)});
      // A blocked ray ends the search, as farther bends lie behind the same obstacle. A blocked
      // end just loses this crossing, and the next line may still do.
      if (!mayLeave(site, bend)) return;
      if (whatBlocks(bend, end, site.layer, site.halfWidth) != kFixedCopper)
        seedStub(site, bend, cellOf(end));
    }
  }

  void sharePad(Pin pin, int depth) {
    // Both lists hold just the present chain, and entries are removed on the way back. They stop
    // loops in the net, yet let another chain reach the same pad.
    if (std::ranges::find(onTheWay_, pin) != onTheWay_.end()) return;
    if (!padExitSeed(pin) || depth < 1) return;
    onTheWay_.push_back(pin);
    for (const int id : othersAt(pin, connection_.net)) {
      if (std::ranges::find(followed_, id) != followed_.end()) continue;
      followed_.push_back(id);
      const DbConn& other = latestConn(id);
      // The far end: the second pin if the connection starts at this pad, else the first.
      sharePad(pinAt(other, pinAt(other, true) != pin), depth - 1);
      seedConnRun(id, other, 0, other.cornerCount - 1, true, true);
      followed_.pop_back();
    }
    onTheWay_.pop_back();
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
    // Steering has to find the target on the layer it is on. Where the corner has no via, the
    // target is therefore also marked on the source's layer, if a via may stand there.
    if (growsWave() || corner.via != 0 || !isOpenToNet(layer) || !isRouted(MzGoal.srcLayer)) return;
    const int via =
        viaPick(layer, MzGoal.srcLayer);  // so that steering can arrive on its own layer
    // The code names the corner's layer instead of a plain seed, so the mark tells where the via
    // leads.
    if (mayHaveVia(cell, via)) seedCell(cell, MzGoal.srcLayer, 0, false, MazeLayerOf(layer));
  }

  /// The corners between `first` and `last`, from one end or both, as far as they are routed.
  void seedConnRun(int id, const DbConn& run, int first, int last, bool fromFirst,
                   bool fromLast) const {
    // The two walks meet in the middle: of corners 0 to 5 they take 1 and 4, then 2 and 3. Each
    // has its own cost, and the assignment in the condition ends one walk for good at its first
    // refusal while the other goes on.
    int firstCost = 0, lastCost = 0;
    while ((fromFirst || fromLast) && first + 1 < last) {
      if (fromFirst && (fromFirst = seedConnCorner(id, run, first + 1, true, firstCost))) ++first;
      if (fromLast && (fromLast = seedConnCorner(id, run, last - 1, false, lastCost))) --last;
    }
  }

  // False ends the walk: the copper stops here or has become too long. A corner outside the
  // window, on a layer that is not routed or on an arc gives no seed, but the walk goes past it.
  bool seedConnCorner(int id, const DbConn& run, int index, bool fromStart, int& cost) const {
    const DbCrn* const segment = &run.corner[fromStart ? index - 1 : index];
    const DbCrn& corner = run.corner[index];
    if (!carriesTracks(segment->layer)) return false;
    const Cell cell = cellOf(placeOf(corner));
    if (!innerCells().holds(cell) || !isRouted(segment->layer) || isArc(corner)) return true;
    const Cell a = cellOf(placeOf(segment[0])), b = cellOf(placeOf(segment[1]));
    const StepCost step = plainCost(segment->layer);
    // Half the plain cost of the cells covered: 10 cells along x at 4 a step add 20. The sum only
    // limits how far the walk goes; the seeds themselves cost 0. The product is formed in 64 bits,
    // before clamping.
    cost = clamped(
        cost + (int64_t{step.h} * std::abs(a.x - b.x) + int64_t{step.v} * std::abs(a.y - b.y)) / 2);
    if (cost > kDearestStep) return false;
    const Pin pin = pinAt(run, fromStart);
    seedCorner({Exit::kRoutedCorner, side_, pin.component, pin.pad, id, fromStart ? -index : index},
               cell, corner.via, segment->layer, false);
    return true;
  }

  // -------------------------------------------------------------------- ends outside the window

  void clippedExit(const Exit& exit, int layer) const {
    seedAndRecord(exit, isSource_ ? MzGoal.srcCell : MzGoal.tgtCell, layer, 0, true);
  }

  void edgeSeed(const Exit& exit, int windowSide) const {
    const CellBox inner = innerCells();
    // Sides are numbered 1 to 9 in rows of three, beginning at low x and high y. Side 3 gives
    // column 2 and row 0, so two edges are seeded, at high x and high y; side 4 gives just the
    // edge at low x.
    const int column = (windowSide - 1) % 3, row = (windowSide - 1) / 3;
    if (column != 1) seedEdge(exit, true, column == 0 ? inner.low.x : inner.high.x);
    if (row != 1) seedEdge(exit, false, row == 0 ? inner.high.y : inner.low.y);
  }

  /// The odd cells of one edge: cheapest where the end lies, and on layers that run across it.
  void seedEdge(const Exit& exit, bool isUpright, int at) const {
    // Odd for any margin, so steps of 2 stay on odd cells: a margin of 4 starts at 11.
    const int fromCorner = 2 * UrState.margin + 3;
    const auto along = [&](Point p) { return isUpright ? cellOf(p).y : cellOf(p).x; };
    const int last = (isUpright ? UrState.cellsY : UrState.cellsX) - 1;
    int best = along(isSource_ ? MzGoal.srcPoint : MzGoal.tgtPoint);
    // If the end lies beyond this edge's length, the place of the other end serves as the
    // cheapest.
    if (best < 0 || best > last) best = along(isSource_ ? MzGoal.tgtPoint : MzGoal.srcPoint);
    const int64_t perCell = isUpright ? plainCost(0).v : plainCost(0).h;
    for (const int layer : maze.routedLayers) {
      if (!MzGoal.layerEnable[layer]) continue;
      const StepCost plain = plainCost(layer);
      // A layer that is dearer in the direction leading away from the edge starts with the price
      // of the cheapest via.
      const int base = (isUpright ? plain.h > plain.v : plain.h < plain.v) ? viaCost(0) : 0;
      for (int i = fromCorner; i <= last - fromCorner; i += 2) {
        // Sliding along the edge costs a third of a plain step: 9 cells at 6 each add 18. The cap
        // keeps far cells within what a seed may cost.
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

int waysOutOf(int component, int pin, int layer) {
  int neighbourRule = 0;
  const int ways = padExitDirs(component, pin, layer, &neighbourRule);
  const DbConn& goal = latestConn(MzGoal.connIndex);
  const bool isGoals =
      Pin{component, pin} == pinAt(goal, true) || Pin{component, pin} == pinAt(goal, false);
  // The extra directions are for the goal's pads alone, and only where padExitDirs reports its
  // neighbour rule; they are the orthogonal ones in which no neighbour lies.
  if (!neighbourRule || !isGoals) return ways;
  return ways | (kOrthogonal & ~padNeighbourDirs(component, pin, layer));
}

bool hasSharedEnd(const DbConn& goal, bool atStart) {
  return goal.net > 0 && mayEndElsewhere(goal.net) &&
         !othersAt(pinAt(goal, atStart), goal.net).empty();
}

int seedExits() { return seedEnds(false); }

int seedEnds(bool forced) {
  forcesExits = forced;
  exits.clear();
  someExitIsCovered = false;
  const int net = UrObj(MzGoal.objIndex).net;
  // Without a valid net there is nothing to seed, and the records stay empty. The 1 at the end
  // does not promise that any cell took a seed.
  if (net < 1 || net > boardHeader().netCount) return 0;
  const DbConn& connection = latestConn(MzGoal.connIndex);
  Seeder source(kSourceSide, connection), target(kTargetSide, connection);
  source.seedEnd();
  target.seedEnd();
  if (mayEndElsewhere(net)) {
    source.shareEndPad();
    target.shareEndPad();
  }
  return 1;
}

bool hasCoveredExits() { return someExitIsCovered; }
