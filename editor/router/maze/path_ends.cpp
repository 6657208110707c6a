// A found path runs from seed to seed. Here each end is led on from its seed to a pad.
#include "editor/edits/connection_corners.h"
#include "editor/router/maze/exits.h"
#include "editor/router/maze/search.h"
#include "zibdb.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace {

// Leads both ends of a found path on to where they belong. pathAttachEnds works on a copy, turns
// it so that the end in hand is the last corner, and lets pathAttachEnd look for the exit whose
// seed lies there. The exit's record then decides: stop, splice in the rest of a connection, or
// add corners to the pin. closeExitsOf works apart from this and closes the cells of a path's two
// seeds.
DbCrn& lastOf(DbConn& path) { return path.corner[lastCorner(path)]; }
int lastLayer(const DbConn& path) { return path.corner[lastCorner(path) - 1].layer; }

// A corner holds the layer and width of the segment that leaves it, so the old last corner gets
// them before the new one is added.
bool extend(DbConn& path, Point to, int layer) {
  DbCrn& last = lastOf(path);
  last = {last.x, last.y, MzGoal.routeWidth, 0, uint8_t(layer), 0, 0, 0};
  return replaceCorners(path, path.cornerCount, 0, {cornerLike(last, to)});
}

/// Goes on along a connection: from that corner to its end, or from minus that corner to its start.
bool pathSpliceConn(DbConn& path, int connection, int corner, int layer) {
  const ScratchConn rest;
  AltGet(kKindConnection, connection, rest.get());
  if (corner < 1) {
    ConnReverse(rest.get());
    // Corner 2 of corners 0 to 5 comes in as -2 and is corner 3 once reversed. A 0 becomes 5, the
    // old start.
    corner += lastCorner(*rest);
  }
  if (corner < 1 || corner > lastCorner(*rest)) return false;
  const Point joint = placeOf(rest->corner[corner]);
  if (placeOf(lastOf(path)) != joint && lastLayer(path) != 0 && !extend(path, joint, layer))
    return false;
  if (rest->corner[corner].layer == lastLayer(path) && !keepsVia(*rest, corner))
    rest->corner[corner].via = 0;
  // The path's last corner is replaced, so the joint appears only once.
  if (!replaceCorners(path, lastCorner(path), 1, cornersOf(*rest).subspan(corner))) return false;
  applyLayerWidths(&path);
  return true;
}

/// For an end that lies at no seed: a pattern's, or a partial route's.
bool pathEndOnPad(DbConn& path, Side side) {
  const Point end = placeOf(lastOf(path));
  const int layer = lastLayer(path);
  if (path.toComp != 0 && placeOf(toPin(path)) == end &&
      (layer == 0 || ThruIsDefined(CompGetPinPadstack(path.toComp, path.toPin), layer)))
    return true;
  if (side == kSourceSide && MzGoal.crn1Index > 0 && end == MzGoal.srcPoint)
    return pathSpliceConn(path, MzGoal.connIndex, -MzGoal.crn1Index, 0);
  if (side == kTargetSide && MzGoal.crn2Index < MzGoal.crnCount && end == MzGoal.tgtPoint)
    return pathSpliceConn(path, MzGoal.connIndex, MzGoal.crn2Index, 0);
  // Elsewhere a loose end fails the path; only a heuristic pass accepts it.
  return passFlags() & kPassHeuristic;
}

/// Finishes the path's last corner.
bool pathAttachEnd(DbConn& path, Side side) {
  const Point end = placeOf(lastOf(path));
  const Cell cell = cellOf(end);
  const int layer = lastLayer(path);
  const auto exit = std::ranges::find_if(exitRecords(), [&](const Exit& each) {
    return each.side == side && each.cell == cell && (layer == 0 || each.layer == layer);
  });
  if (exit == exitRecords().end() || end != pointOf(cell)) return pathEndOnPad(path, side);

  path.toComp = int16_t(exit->component);
  path.toPin = int16_t(exit->pin);
  if (exit->connection != 0)
    return pathSpliceConn(path, exit->connection, exit->corner,
                          exit->kind == Exit::kWindowEdge ? 0 : exit->layer);
  if (exit->kind == Exit::kPadCentre) return true;
  // Two segments: to the bend, then to the pin.
  return extend(path, exit->bend, layer) &&
         extend(path, placeOf(Pin{exit->component, exit->pin}), layer);
}

}  // namespace

void closeExitsOf(const DbConn& path) {
  for (const int end : {0, lastCorner(path)}) {
    const Cell seed = cellOf(placeOf(path.corner[end]));
    // The last corner has no segment of its own, so its layer comes from the one before.
    closeCells({seed, seed}, path.corner[std::max(end - 1, 0)].layer, cellCodes(kCellTooTight));
  }
}

int pathAttachEnds(DbConn* path) {
  if (path->cornerCount < 2) return 0;
  // On failure the caller's path is left unchanged.
  const ScratchConn whole;
  ConnCpy(whole.get(), path);
  for (const Side side : {kSourceSide, kTargetSide}) {
    // The first turn puts the source end last, the second restores the direction.
    ConnReverse(whole.get());
    if (!pathAttachEnd(*whole, side)) return 0;
  }
  connReduce(whole.get());
  applyLayerWidths(whole.get());
  ConnCpy(path, whole.get());
  return 1;
}
