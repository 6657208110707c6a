// Reads the path out of the maze: from the cell where the waves met, each mark tells the next step
// towards its seed.
#include <cstdlib>
#include <vector>

#include "editor/edits/connection_corners.h"
#include "editor/router/maze/cost_tables.h"
#include "editor/router/maze/exits.h"
#include "editor/router/maze/map_parts.h"
#include "editor/router/maze/search.h"
#include "zibdb.h"

namespace {

using Corners = std::vector<DbCrn>;

DbCrn cornerAt(Point place, int layer) {
  return {place.x, place.y, MzGoal.routeWidth, 0, uint8_t(layer), 0, 0, 0};
}

bool isInHopTable(int entry) {
  const std::span hops(MzGoal.hopObj + 1, MzGoal.hopCount);
  return std::ranges::find(hops, entry) != hops.end();
}

/// The tracks through that cell have to be ripped up. Those of plane nets are left to the shove.
void hopCollect(Cell cell, int layer) {
  const Point place = pointOf(cell);
  ObjList near;
  ObjMapGetBlock(place, layer, near);
  for (const int entry : near) {
    if (UrObj(entry).kind != kConnectionEntry || isInHopTable(entry)) continue;
    const auto& other = latestConn(UrObj(entry).id);
    if (other.net == UrObj(MzGoal.objIndex).net || (other.flags & kConnNoRipUp) ||
        (other.net > 0 && (NetGetPtr(other.net)->flags & kNetPlaneLayers)))
      continue;
    for (int i = other.cornerCount - 2; i >= 0 && MzGoal.hopCount < kMostHops; --i) {
      const DbCrn &a = other.corner[i], &b = other.corner[i + 1];
      if (a.layer != layer || isArcPiece(other, i)) continue;
      if (DistPointSeg(place.x, place.y, a.x, a.y, b.x, b.y) > 1) continue;
      ++MzGoal.hopCount;
      MzGoal.hopObj[MzGoal.hopCount] = int16_t(entry);
      MzGoal.hopCrn[MzGoal.hopCount] = int16_t(i);
    }
  }
}

/// From the meeting cell to a seed, with a corner at each turn and two at each change of layer.
/// Empty when the way is too long or broken.
Corners backTrack(int code) {
  constexpr size_t kMostCorners = 251;
  constexpr int kMostSteps = 499999;
  constexpr Cell kSteps[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}};  // from kCellBackUp on
  Cell cell = MzGoal.meet;
  int layer = MzGoal.meetLayer;
  Corners half{cornerAt(pointOf(cell), layer)};
  for (int steps = 0; steps < kMostSteps && half.size() <= kMostCorners; ++steps) {
    if (isHopCell(MazeCellGet(cell, layer)) && !MzGoal.inHop) hopCollect(cell, layer);
    if (code == kCellSeed) {
      if (half.size() == 1 || half[half.size() - 2].layer != layer) half.push_back(half.back());
      return half;
    }
    if (code == kCellFree || code > kCellBackLeft) break;
    MzGoal.pathCost = clamped(int64_t{MzGoal.pathCost} + MoveCost(cell, layer, code));
    const bool isVia = code <= kCellLastVia;
    if (isVia)
      layer = MazeLayerBoard(cell, layer, code);
    else
      cell = {cell.x + kSteps[code - kCellBackUp].x, cell.y + kSteps[code - kCellBackUp].y};
    const int next = codeOf(MazeCellGet(cell, layer));
    if (isVia || next != code) half.push_back(cornerAt(pointOf(cell), layer));
    code = next;
  }
  OutFormat("backTrack: no way back from [%d,%d]L%d", cell.x, cell.y, layer);
  return {};
}

/// A side whose wave has not come here gets an unrouted line to its nearest seed.
Corners seedStub(Side side) {
  const Exit* nearest = nullptr;
  int least = 8000;
  for (const Exit& exit : exitRecords()) {
    const int distance =
        std::abs(exit.cell.x - MzGoal.meet.x) + std::abs(exit.cell.y - MzGoal.meet.y);
    if (exit.side == side && distance < least) nearest = &exit, least = distance;
  }
  const Point end = nearest && nearest->kind != Exit::kWindowEdge ? pointOf(nearest->cell)
                    : side == kSourceSide                         ? MzGoal.srcPoint
                                                                  : MzGoal.tgtPoint;
  return {cornerAt(pointOf(MzGoal.meet), 0), cornerAt(end, 0)};
}

Corners halfTowards(Side side, uint8_t mark) {
  return codeOf(mark) != kCellFree ? backTrack(codeOf(mark)) : seedStub(side);
}

/// Appends a corner; the one before it goes when it lies on a straight run of one layer.
void append(DbConn& path, const DbCrn& corner) {
  while (path.cornerCount >= 2) {
    const DbCrn &a = path.corner[path.cornerCount - 2], &b = path.corner[path.cornerCount - 1];
    const bool isStraight = (a.x == b.x && b.x == corner.x) || (a.y == b.y && b.y == corner.y);
    if (!isStraight || a.layer != b.layer) break;
    --path.cornerCount;
  }
  path.corner[path.cornerCount++] = corner;
}

void pathViasWidths(DbConn& path) {
  for (int i = 1; i < lastCorner(path); ++i)
    path.corner[i].via = uint8_t(viaPick(path.corner[i - 1].layer, path.corner[i].layer));
  applyLayerWidths(&path);
}

}  // namespace

int PathFind(DbConn* path) {
  AltGet(kKindConnection, MzGoal.connIndex, path);
  MzGoal.hopCount = MzGoal.pathCost = 0;
  const bool haveMet = MzGoal.meetDir1 != 0 || MzGoal.meetDir2 != 0;
  const Corners first = haveMet ? halfTowards(kSourceSide, MzGoal.meetDir1) : Corners{};
  const Corners second = !first.empty() ? halfTowards(kTargetSide, MzGoal.meetDir2) : Corners{};
  path->cornerCount = 0;
  if (second.empty()) {
    OutStr("PathFind: no path to find");
    MzGoal.hopCount = 0;
    append(*path, cornerAt(MzGoal.srcPoint, 0));
    append(*path, cornerAt(MzGoal.tgtPoint, 0));
    return 0;
  }

  for (size_t i = first.size() - 1; i > 0; --i)
    append(*path, cornerAt(placeOf(first[i]), first[i - 1].layer));
  for (const DbCrn& corner : second) append(*path, corner);
  pathViasWidths(*path);
  return 1;
}
