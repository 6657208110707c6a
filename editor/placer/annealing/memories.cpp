// Sets the memories of each cluster out as an array around the cluster's place, and locks them.
#include <optional>

#include "editor/placer/annealing/part_score.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/room/matrix.h"
#include "editor/placer/room/obstacle_tree.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/pin.h"

namespace {

/// From part to part in whole grid steps: a step to spare along the parts' length, and across it
/// as close as their outlines allow.
Point pitchOf(const PlComp& head, const PlacerModel& model) {
  Extents body = boxOf(latestComp(head.id));
  for (const PlOutline& outline : outlinesOf(head.id, latestComp(head.id))) {
    body.add({outline.box.xMin, outline.box.yMin});
    body.add({outline.box.xMax, outline.box.yMax});
  }
  const auto along = [&](int64_t length, int64_t bodyLength, int step, bool isLongSide) {
    // Rounded down to whole steps first, then a step is added on the long side or where the bodies
    // would touch. With a length of 730 and a step of 100 the pitch is 700 for a body of 650, but
    // 800 for one of 700 or on the long side.
    const int64_t pitch = length * model.unit / step * step;
    return clamped(isLongSide || pitch <= bodyLength ? pitch + step : pitch);
  };
  // A square part counts as standing, so its spare step goes to y.
  const bool lies = widthOf(head.box) > heightOf(head.box);
  return {along(widthOf(head.box), widthOf(body), placementStep().x, lies),
          along(heightOf(head.box), heightOf(body), placementStep().y, !lies)};
}

/// In base units.
MatrixLines arrayAround(Point centre, int columns, int rows, Point pitch) {
  // Gives one line more than there are cells. Half the width is rounded up to a whole step, which
  // keeps the lines on the grid when the middle is on it: three cells of 500 with a step of 100
  // give 800, so the lines lie at -800, -300, 200 and 800 from the middle, and the last cell is
  // the wider one.
  const auto lines = [](int middle, int count, int64_t distance, int64_t step) {
    const int64_t half = (count * distance / 2 + step - 1) / step * step;
    std::vector<int> places;
    for (int i = 0; i < count; ++i) places.push_back(clamped(middle - half + i * distance));
    places.push_back(clamped(middle + half));
    return places;
  };
  return {lines(centre.x, columns, pitch.x, placementStep().x),
          lines(centre.y, rows, pitch.y, placementStep().y)};
}

/// How bad it is to give that box to the head's cluster.
int64_t memClusterFit(const PlComp& head, const Extents& box, const PlacerModel& model) {
  int64_t score = holds(model.board, box) ? 0 : kBrokenRule;
  // Entry 0 of the parts is no component. Parts of the head's own cluster are left out, as the box
  // is meant for them.
  for (const PlComp& part : std::span(model.parts).subspan(1))
    if (part.cluster != head.cluster && head.sharesSideWith(part))
      score += 2 * plBoxOverlap(box, part.box);
  const bool breaksArea = std::ranges::any_of(model.areas, [&](const AreaObs& area) {
    return area.isRuleArea() && area.rules(head) && area.isBrokenBy(box);
  });
  return score + (breaksArea ? kBrokenRule : 0);
}

/// The fewest lines that leave no more parts over than more lines would.
std::optional<MatrixLines> calcMemoryMatrix(const PlComp& head, int count,
                                            const PlacerModel& model) {
  constexpr int kMostLines = 9;
  constexpr int64_t kWorstFit = 0x7FFFFFF;
  const bool lies = widthOf(head.box) > heightOf(head.box);
  const Point centre = model.toBase({model.gridX.snap(head.at.x), model.gridY.snap(head.at.y)});
  const Point pitch = pitchOf(head, model);
  std::optional<MatrixLines> best;
  int bestRest = kMostLines;
  bool bestIsOnBoard = false;
  // Goes from many lines to few, and an equal rest replaces the best so far. Eight parts leave
  // none over in 8, 4 and 2 lines, so two lines of four win if they fit; 7, 6, 5 and 3 lines leave
  // some over and are passed by.
  for (int lines = kMostLines; lines >= 2; --lines) {
    const int each = (count + lines - 1) / lines, rest = count % lines;
    if (each != 1 && rest > bestRest) continue;
    // Lying parts are stacked in rows, standing ones side by side in columns, so the long sides
    // face each other.
    MatrixLines matrix = arrayAround(centre, lies ? each : lines, lies ? lines : each, pitch);
    const Extents box = model.toUnits(Extents{matrix.columns.front(), matrix.rows.front(),
                                              matrix.columns.back(), matrix.rows.back()});
    const bool isOnBoard = holds(model.board, box);
    // Once a matrix on the board is found, one that sticks out of it can no longer replace it.
    if (memClusterFit(head, box, model) >= kWorstFit || (bestIsOnBoard && !isOnBoard)) continue;
    best = std::move(matrix), bestRest = rest, bestIsOnBoard = isOnBoard;
  }
  return best;
}

/// Those that find no cell stay as they were.
void placeMemoryCluster(const PlCluster& cluster, PlacerModel& model) {
  std::vector<int> memories = cluster.members;
  std::erase_if(memories, [&](int id) { return model.parts[id].role != kCompMemory; });
  const std::optional<MatrixLines> matrix =
      calcMemoryMatrix(model.parts[cluster.members.back()], int(memories.size()), model);
  if (!matrix) return;
  DbPs strategy;
  PsGet(&strategy);

  std::vector<std::pair<int, DbComp>> placed;
  {
    // The new places are copied out while the trial level is open. They are put into the edit only
    // after it has ended, together with the lock.
    const EditLevel trial;
    for (const int id : PlMatrix(memories, {&*matrix, 1}, strategy.options & kMatrixMayOverlap))
      placed.push_back({id, latestComp(id)});
  }
  PlTreeClose();
  for (auto& [id, component] : placed) {
    component.flags |= kCompLocked;
    putInEdit(kKindComponent, id, &component, 0);
    // The model knows a part's place by its pad 1, so its box moves along and clusters that follow
    // are measured against the new place.
    if (styleOf(component).pads > 0)
      model.parts[id].plMoveComp(model.toUnits(padPlace(component, 1)));
    model.parts[id].cluster = 0;
  }
}

}  // namespace

int MemoryPlace(const Selection& selection, int /*state: no nets are measured here*/) {
  constexpr int kMoves = 10, kCooling = 10, kClusters = 10;
  std::optional<PlacerModel> model(selection);
  if (model->parts.size() == 1) return 0;
  GroupComponents(*model);
  // A grouped memory without a cluster asks for a new assignment. That includes one whose cluster
  // got a number above kMostClusters, as the model shows it as in none.
  const bool needsClusters = std::ranges::any_of(model->parts, [](const PlComp& part) {
    return part.movable && part.role == kCompMemory && part.group != 0 && part.cluster == 0;
  });
  if (needsClusters) {
    if (!ClusterAssign(selection, kMoves, kCooling, kClusters)) return 1;
    // Cluster numbers are read from the records only when a model is built. It is built in place
    // because its const members rule out assignment.
    model.emplace(selection);
  }
  for (const PlCluster& cluster : ClustTableInit(*model))
    if (!cluster.members.empty() && model->parts[cluster.members.back()].role == kCompMemory)
      placeMemoryCluster(cluster, *model);
  return 1;
}
