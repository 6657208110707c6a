// Laying out components that have no place yet, beside the board.
#include <map>
#include <tuple>
#include <vector>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/save_history.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/numbers.h"
#include "zibdb/overlay.h"

namespace {

// In inches.
constexpr double kMargin = 0.5;     ///< between the board and the first component
constexpr double kGap = 0.1;        ///< between alike components
constexpr double kRowGap = 0.3;     ///< between rows
constexpr double kLongestRow = 20;  ///< whatever is further out begins again near the board

/// Without a grid everything fits.
int snapped(int64_t value, int grid) { return clamped(grid > 0 ? value / grid * grid : value); }

/// The same to the next grid line below; a negative value moves on even from a line.
int snappedDown(int64_t value, int grid) {
  return value < 0 && grid > 0 ? snapped(value - grid, grid) : snapped(value, grid);
}

/// Rows of alike components that grow to the left, each new row above the one before.
class SpreadArea {
 public:
  explicit SpreadArea(const dbView& header) : header_(header) {
    const bool isEmpty = header.xMin > header.xMax;
    right_ = (isEmpty ? header.datumX : header.xMin) - length(kMargin);
    top_ = isEmpty ? header.datumY : header.yMin;
  }

  void place(DbComp& component) {
    const auto row = rowOf_.find(groupOf(component));
    if (row == rowOf_.end()) {
      beginRow(component);
    } else {
      extendRow(rows_[row->second], component);
    }
  }

  /// To be told of each placed component once its extents are those of its new place.
  void keep(const DbComp& component) {
    const auto [row, isNew] = rowOf_.try_emplace(groupOf(component), rows_.size());
    if (isNew) rows_.emplace_back();
    rows_[row->second] = component;
  }

 private:
  using Group = std::tuple<int, int, bool>;

  int length(double inches) const { return truncated(inches / header_.baseUnitInches); }

  /// Copies of one footprint belong together.
  static Group groupOf(const DbComp& component) {
    const DbSym* footprint = latestFootprint(component.footprint);
    const int original = footprint ? footprint->original : 0;
    return {original != 0 ? -original : component.footprint, component.rotation,
            (component.flags & kCompBottom) != 0};
  }

  void beginRow(DbComp& component) const {
    const int below = rows_.empty() ? top_ : rows_.back().yMax;
    const int64_t y = int64_t{below} + component.y - component.yMin + length(kRowGap);
    component.x =
        snappedDown(int64_t{right_} + component.x - component.xMax, header_.placementGridX);
    component.y = snappedDown(y, header_.placementGridY);
  }

  void extendRow(const DbComp& last, DbComp& component) {
    int64_t right = int64_t{last.xMin} - length(kGap);
    int64_t y = last.y;
    const bool isFull = int64_t{right_} - last.x > length(kLongestRow);
    if (isFull) {  // begins again near the board, a little off
      right = int64_t{right_} - length(staggered_++ * kGap);
      y += length(kGap);
    }
    const int reach = component.xMax - component.x;
    component.x = snapped(right - reach, header_.placementGridX);
    component.y = snapped(y, header_.placementGridY);
    const bool touches = int64_t{component.x} + reach >= last.xMin;
    if (!isFull && touches) component.x -= header_.placementGridX;
  }

  const dbView& header_;
  int right_, top_;
  int staggered_ = 1;
  std::map<Group, size_t> rowOf_;
  std::vector<DbComp> rows_;  ///< by the component placed last
};

int boardWidth() {
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (obstacle.kind == kObsBoardOutline) return obstacle.xMax - obstacle.xMin;
  }
  const dbView& header = activeDb->header;
  return header.xMin > header.xMax ? 0 : header.xMax - header.xMin;
}

}  // namespace

void CompAutoSpread() {
  const dbView& header = requireDb(5230211, 940).header;
  CompSort(0);
  noteSave();
  SpreadArea area(header);
  for (int id = 1; id <= header.componentCount; ++id) {
    DbComp component;
    CompGet(id, &component);
    if (!(component.flags & kCompNotPlaced)) continue;
    component.flags &= ~kCompNotPlaced;
    const bool moves = !(component.freeVia & kFreeViaOrTestPoint);
    if (moves) area.place(component);
    CompPut(id, &component);
    if (moves) area.keep(component);
  }
  noteRepair();  // nobody has placed them
}

void CompAutoSpreadAlt() {
  DbCalcMinMax();
  const int width = boardWidth();
  const int grid = activeDb->header.placementGridX;
  for (int number = AltGetMax(); number > 0; --number) {
    AltView entry;
    GetAltView(number, &entry);
    if (entry.kind != kKindComponent) continue;
    DbComp component;
    AltLoad(number, &entry, &component);
    if (component.freeVia & kFreeViaOrTestPoint) continue;
    const int x = snappedDown(int64_t{component.x} - width, grid);
    component.xMin += x - component.x;
    component.xMax += x - component.x;
    component.x = x;
    component.flags |= kCompChosen;
    component.flags &= ~kCompMarked;
    AltStore(&entry, &component);
  }
}
