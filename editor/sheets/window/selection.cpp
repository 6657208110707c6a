// Which rows and columns of a sheet are selected, and what a click does to that.
#include <algorithm>
#include <tuple>

#include "editor/sheets/window/grid.h"
#include "zibdb.h"

namespace {

/// Columns are bits of an int.
int bitOf(int column) { return static_cast<int>(1u << column); }

/// The row, and when it heads a group all of that.
void selectWithGroup(const EditGrid& grid, int row, int select) {
  EditSelectRow(row, select);
  if (!(grid.rows[row].flags & kGroupHead)) return;
  while (++row < grid.rowCount() && !(grid.rows[row].flags & kGroupHead))
    EditSelectRow(row, select);
}

void clickCorner(const EditGrid& grid) {
  const auto selectable =
      std::ranges::count_if(grid.rows, [](Row row) { return !(row.flags & kRowNotSelectable); });
  // The mask is compared with what EditSelectAll leaves. Fewer bits, as after clicks on single
  // headings, still lead to selecting all.
  if (Ui->columnMask == -1 && Ui->selectedCount == selectable)
    EditDeselectAll();
  else
    EditSelectAll();
}

void clickHeading(const EditGrid& grid, int column) {
  const bool adds = !isColumnSelected(column);
  EditSelectColumn(column, adds);
  // A column alone highlights nothing, so when no row is selected it takes them all.
  if (!adds || Ui->selectedCount > 0) return;
  for (int row = 0; row < grid.rowCount(); ++row) EditSelectRow(row, 1);
}

void clickRowTitle(const EditGrid& grid, int row) {
  const bool selects = !grid.selected[row];
  // A row needs columns to be seen as well: with 5 of them the mask becomes 31, bits 0 to 4.
  if (selects && Ui->columnMask == 0) Ui->columnMask = bitOf(grid.columnCount()) - 1;
  selectWithGroup(grid, row, selects);
}

void EditClickCell(const EditGrid& grid, int row, int column, int select) {
  // Both are read before anything changes. If this is the only row, the click is about columns:
  // with row 5 and column 2 selected, cell (5, 3) adds column 3. If it is the only column, just
  // the row changes: cell (8, 2) adds row 8. Otherwise both change.
  const bool isOnlyRow = Ui->selectedCount == 1 && grid.selected[row];
  const bool isOnlyColumn = Ui->columnMask == bitOf(column);
  if (Ui->selectedCount == 0 && Ui->columnMask == 0 && grid.rows[row].flags & kRowNotSelectable)
    return;
  if (!isOnlyRow) EditSelectRow(row, select);
  if (isOnlyRow || !isOnlyColumn) EditSelectColumn(column, select);
}

}  // namespace

void EditSelectRow(int row, int select) {
  EditGrid* const grid = builtGrid();
  // A row already in the wanted state returns here, which keeps selectedCount equal to the number
  // of marked rows. Callers may pass rows outside the sheet.
  if (!grid || row < 0 || row >= grid->rowCount() || grid->selected[row] == !!select) return;
  if (grid->rows[row].flags & kRowNotSelectable) return;
  grid->selected[row] = select != 0;
  Ui->selectedCount += select ? 1 : -1;
  if (row >= Ui->topRow && row < Ui->topRow + grid->visibleRows())
    platform::invalidate(grid->window);
}

// Neither range nor flags are checked here, so callers have to see to that; the shift needs a
// column below 32.
void EditSelectColumn(int column, int add) {
  Ui->columnMask = add ? Ui->columnMask | bitOf(column) : Ui->columnMask & ~bitOf(column);
  platform::invalidate(Ui->block->window);
}

void EditSelectAll() {
  for (int row = 0; row < rowCount(); ++row) EditSelectRow(row, 1);
  Ui->columnMask = -1;
  platform::invalidate(Ui->block->window);
}

void EditDeselectAll() {
  EditGrid* const grid = builtGrid();
  if (!grid) return;
  if (Ui->selectedCount > 0) platform::invalidate(grid->window);
  std::ranges::fill(grid->selected, 0);
  Ui->selectedCount = Ui->columnMask = 0;
}

bool isInCorner(const EditGrid& grid, platform::Point at) {
  const int line = at.y / grid.rowHeight;
  return line > 0 && line < grid.headerRows() && grid.columnAt(at.x) == 0;
}

void EditClick(platform::Point at) {
  const EditGrid& grid = *builtGrid();
  // Over the headings the row comes out above the top row and may be negative, so it must not
  // serve as an index until they are dealt with.
  const int line = at.y / grid.rowHeight, row = grid.rowAt(at.y), column = grid.columnAt(at.x);
  if (line <= 0 || line >= grid.visibleLines || column < 0 || row >= grid.rowCount()) return;
  if (column > 0 && grid.columns[column].flags & kColumnNotSelectable) return UBeep();
  if (isInCorner(grid, at)) return clickCorner(grid);
  if (line < grid.headerRows()) return clickHeading(grid, column);
  if (column == 0) return clickRowTitle(grid, row);
  // dragCommand clears the selection before a plain click on a cell, so that one selects; through
  // IDM_EXTEND the same click can also take the cell away.
  const bool selects = !(grid.selected[row] && isColumnSelected(column));
  if (!(grid.rows[row].flags & kGroupHead)) return EditClickCell(grid, row, column, selects);
  EditSelectColumn(column, selects);
  selectWithGroup(grid, row, selects);
}

void EditSelectBlock(int firstRow, int firstColumn, int lastRow, int lastColumn) {
  const EditGrid& grid = *builtGrid();
  // This only adds to the selection. Rows past the end, from a pointer below the table, are
  // ignored by EditSelectRow, while the columns must be in range.
  for (int column = firstColumn; column <= lastColumn; ++column)
    if (!(grid.columns[column].flags & kColumnNotSelectable)) EditSelectColumn(column, 1);
  for (int row = firstRow; row <= lastRow; ++row) EditSelectRow(row, 1);
}

std::vector<Row> selectedRows() {
  std::vector<Row> rows;
  if (const EditGrid* const grid = builtGrid())
    for (int row = 0; row < grid->rowCount(); ++row)
      if (grid->selected[row]) rows.push_back(grid->rows[row]);
  return rows;
}

void addToSelection(const std::vector<Row>& rows, int columnMask) {
  const EditGrid* const grid = builtGrid();
  if (!grid) return;
  const auto place = [](Row row) { return std::tuple(row.id, row.sub); };
  for (const Row wanted : rows) {
    // The search needs the grid's rows sorted by id and then by sub. From the place found on, a
    // whole record takes the rows of its id, anything else those with the same sub.
    auto at = std::ranges::lower_bound(grid->rows, place(wanted), {}, place);
    for (; at != grid->rows.end() && at->id == wanted.id; ++at) {
      if (wanted.sub != kWholeRecord && at->sub != wanted.sub) break;
      EditSelectRow(static_cast<int>(at - grid->rows.begin()), 1);
    }
  }
  // The rows are added to those selected, but the mask replaces the old one.
  Ui->columnMask = columnMask;
  EditShowSelection();
}

void selectRows(const std::vector<Row>& rows, int columnMask) {
  EditDeselectAll();
  addToSelection(rows, columnMask);
}
