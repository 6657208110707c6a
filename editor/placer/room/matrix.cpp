/*
 * Turns column and row lines into cells and deals components out to them. Lines are read from a
 * stored obstacle or guessed at an even pitch inside a dragged box, and are kept ascending and
 * without repeats. PlMatrix ranks cells and components, makes the obstacle tree anew, takes the
 * movable components out of it and then offers each cell to the remaining components in order of
 * weight. A placement goes into both the edit and the tree, so that the next test sees it.
 * Components left without a cell are clustered on the best one.
 */
#include "editor/placer/room/matrix.h"

#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/pin.h"

namespace {

std::vector<int> sortIt(std::vector<int> lines) {
  std::ranges::sort(lines);
  lines.erase(std::unique(lines.begin(), lines.end()), lines.end());
  std::erase(lines, kNoCoordinate);
  // An obstacle stores one line of each list per corner, so no more than its corners can be kept;
  // the highest lines go.
  if (lines.size() > kMaxCorners) lines.resize(kMaxCorners);
  return lines;
}

/// Along one axis; returns the pitch, 0 when there is none.
int guessLines(int low, int high, int dragEnd, int pointer, int step, std::vector<int>& lines) {
  constexpr int kTooMany = 500;
  if (pointer <= low || pointer >= high) return 0;
  const bool runsBack = dragEnd < high;
  // With a box from 0 to 100, `dragEnd` at 100, the pointer at 37 and a step of 5, the pitch is 37
  // / 5 * 5 = 35 and the lines are 0, 35, 70 and 100.
  const int64_t pitch = (runsBack ? int64_t{high} - pointer : int64_t{pointer} - low) / step * step;
  // A pointer less than one step from the start gives pitch 0, which must be caught before
  // dividing by it.
  if (pitch < 1 || (int64_t{high} - low) / pitch >= kTooMany) return 0;
  for (int64_t way = 0; way <= int64_t{high} - low; way += pitch)
    lines.push_back(int(runsBack ? high - way : low + way));
  // The far edge closes the last cell, which is narrower when the pitch does not divide the box; a
  // repeat is dropped by sortIt.
  lines.push_back(runsBack ? low : high);
  lines = sortIt(lines);
  return clamped(pitch);
}

struct Slot {
  Point corner;  ///< the lower left of a cell
  double score;  ///< large cells are best, of equal ones that nearest the middle
};

void addMatrixToGoalList(const MatrixLines& matrix, std::vector<Slot>& slots) {
  if (!matrix.hasCells()) return;
  const std::vector<int>&x = matrix.columns, &y = matrix.rows;
  // Taking the first and last lines as the bounds relies on sorted lists.
  const Point centre = centreOf({x.front(), y.front(), x.back(), y.back()});
  for (size_t i = 1; i < y.size(); ++i) {
    for (size_t j = 1; j < x.size(); ++j) {
      const Extents cell{x[j - 1], y[i - 1], x[j], y[i]};
      slots.push_back({{cell.xMin, cell.yMin},
                       areaOf(cell) - DistPointPoint(cell.xMin, cell.yMin, centre.x, centre.y)});
    }
  }
}

struct Goal {
  int id;
  Point offset;  ///< of its origin from the lower left of its pads
  double weight;
};

/// Unless it is fixed, it is in nobody's way until it has a cell.
void addCompToGoalList(int id, std::vector<Goal>& goals) {
  const DbComp& component = latestComp(id);
  // Fixed components stay in the tree as obstacles to the others.
  if (!(component.flags & kCompFixed)) PlTreeMap(kKindComponent, id, &component, 1);
  const int pads = styleOf(component).pads;
  Point lowest{component.xMax, component.yMax};
  for (int pad = 1; pad <= pads; ++pad) {
    const Point at = padPlace(component, pad);
    lowest = {std::min(lowest.x, at.x), std::min(lowest.y, at.y)};
  }
  // With the origin at (50, 50) and the lowest pad place at (40, 45) the offset is (10, 5), so a
  // cell corner at (100, 200) puts the origin at (110, 205).
  goals.push_back(
      {id, wayBetween(lowest, {component.x, component.y}), areaOf(boxOf(component)) + pads});
}

bool takesSlot(const Goal& goal, Point slot, bool noTest) {
  DbComp record = latestComp(goal.id);
  if (!(record.flags & kCompFixed)) putOrigin(record, moved(slot, goal.offset));
  record.cluster = 0;
  // Cleared before the test, because a clustered or unplaced component is not on the board and
  // would pass without being compared.
  record.flags &= ~kCompNotPlaced;
  if (!noTest && PlTreeTestComp(goal.id, &record) != 0) return false;
  putInEdit(kKindComponent, goal.id, &record, 0);
  PlTreeMap(kKindComponent, goal.id, &record, 0);
  return true;
}

/// The component that has got it and is no longer a goal; 0 when it stays empty.
int fillOneSlot(Point slot, std::vector<Goal>& goals, bool noTest) {
  // The search itself places: takesSlot writes the component when it fits, and find_if stops
  // there, so one cell gets at most one component.
  const auto taker =
      std::ranges::find_if(goals, [&](const Goal& goal) { return takesSlot(goal, slot, noTest); });
  if (taker == goals.end()) return 0;
  const int id = taker->id;
  goals.erase(taker);
  return id;
}

void clusterRemainder(const std::vector<Goal>& goals, Point slot) {
  int head = 0;
  for (const Goal& goal : goals) {
    DbComp record = latestComp(goal.id);
    record.cluster = 0;
    if (!(record.flags & kCompFixed)) {
      // The first movable component becomes the head, and its id is stored as cluster number in
      // all movable ones, itself included.
      if (head == 0) head = goal.id;
      putOrigin(record, slot);
      record.flags &= ~kCompNotPlaced;
      record.cluster = int16_t(head);
    }
    putInEdit(kKindComponent, goal.id, &record, 0);
    PlTreeMap(kKindComponent, goal.id, &record, 0);
  }
}

}  // namespace

MatrixLines MatrixLines::of(const DbObs& obstacle) {
  MatrixLines matrix;
  for (const DbCrn& corner : std::span(obstacle.corner, obstacle.cornerCount)) {
    matrix.columns.push_back(corner.x);
    matrix.rows.push_back(corner.y);
  }
  return {sortIt(matrix.columns), sortIt(matrix.rows)};
}

void MatrixLines::storeIn(DbObs& obstacle) const {
  std::vector<int> x = sortIt(columns), y = sortIt(rows);
  // At least one corner is written, so an empty matrix is stored as a lone pair of kNoCoordinate,
  // which `of` reads back as empty.
  const size_t count = std::max({x.size(), y.size(), size_t{1}});
  x.resize(count, kNoCoordinate);
  y.resize(count, kNoCoordinate);
  obstacle.cornerCount = int16_t(count);
  for (size_t i = 0; i < count; ++i) obstacle.corner[i] = {x[i], y[i], 1, 0, 0, 0, 0, 0};
  ObsCalcMinMax(&obstacle);
}

std::optional<GuessedMatrix> guessRows(const Extents& box, Point dragEnd, Point pointer,
                                       Point step) {
  GuessedMatrix guess;
  guess.pitch = {guessLines(box.xMin, box.xMax, dragEnd.x, pointer.x, step.x, guess.matrix.columns),
                 guessLines(box.yMin, box.yMax, dragEnd.y, pointer.y, step.y, guess.matrix.rows)};
  if (guess.pitch.x == 0 || guess.pitch.y == 0) return {};
  return guess;
}

std::vector<int> PlMatrix(std::span<const int> components, std::span<const MatrixLines> matrices,
                          bool noTest) {
  std::vector<Slot> slots;
  for (const MatrixLines& matrix : matrices) addMatrixToGoalList(matrix, slots);
  if (slots.empty()) return {};
  // Stable, so cells of equal score keep their order by matrix, then row, then column.
  std::ranges::stable_sort(slots, std::greater{}, &Slot::score);
  // Must come before the goals are gathered, as that takes components out of the tree and a later
  // rebuild would enter them again.
  PlTreeInit();
  std::vector<Goal> goals;
  for (const int id : components) addCompToGoalList(id, goals);
  std::ranges::stable_sort(goals, std::greater{}, &Goal::weight);

  std::vector<int> placed;
  for (const Slot& slot : slots)
    if (const int id = fillOneSlot(slot.corner, goals, noTest)) placed.push_back(id);
  clusterRemainder(goals, slots.front().corner);
  return placed;
}
