// The tables of a sheet, the widths of its columns, and which part of it is in sight.
#include "editor/sheets/window/grid.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "platform/text.h"

using namespace platform;

namespace {

constexpr int kMostPadding = 40;  ///< letters

std::vector<std::string> linesOf(const std::string& heading) {
  std::vector<std::string> lines(1);
  for (const char letter : heading) {
    if (letter == '|')
      lines.emplace_back();
    else
      lines.back() += letter;
  }
  return lines;
}

/// A heading claims the room of capitals, also for the blanks that pad it.
int roomOf(std::string line) {
  for (char& letter : line) letter = letter == ' ' ? '_' : upperCase(letter);
  return textWidth(line);
}

std::string trimmed(const std::string& line) {
  const size_t first = line.find_first_not_of(' ');
  return first == line.npos ? "" : line.substr(first, line.find_last_not_of(' ') - first + 1);
}

// `maximum` is the last position that can be reached, and the range is longer by a page less one,
// as a Windows bar expects: with 80 and a page of 20 it ends at 99, and 99 - 20 + 1 = 80.
void setBar(WindowId window, Bar bar, int position, int maximum, int page) {
  setScroll(
      window, bar,
      {.maximum = maximum + page - 1, .page = page, .position = position, .enabled = maximum > 0});
}

/// 1 when the position has changed.
int scroll(EditGrid& grid, int& position, int maximum, int code, int thumb, int line, int page) {
  // Indexed by the scroll code, so the order must be that of the codes from kLineUp to
  // kThumbMoves; the last two both take the thumb's position.
  const int wanted[] = {position - line, position + line, position - page,
                        position + page, thumb,           thumb};
  if (code < kLineUp || code > kThumbMoves) return 0;
  const int next = std::clamp(wanted[code], 0, maximum);
  if (next == position) return 0;
  position = next;
  // position refers to Ui->topRow or scrollX, so measure sees the new value and moves the bar to
  // it.
  measure(grid);
  invalidate(grid.window);
  return 1;
}

}  // namespace

int EditGrid::tableWidth() const {
  int width = 0;
  for (const GridColumn& column : columns) width += column.width;
  return width;
}

int EditGrid::edge(int column) const {
  // scrollX counts steps of two pixels. A table that needs no scrolling is centred: 600 wide in
  // 800 starts at 100.
  int x = horizontalMaximum() > 0 ? -2 * scrollX : (clientWidth - tableWidth()) / 2;
  for (int i = 0; i < column; ++i) x += columns[i].width;
  return x;
}

int EditGrid::columnAt(int x) const {
  for (int column = 0; column < columnCount(); ++column)
    if (x >= edge(column) && x < edge(column + 1)) return column;
  return -1;
}

EditGrid* gridOf(const WinBlock* block) {
  // The cast is unchecked, so the kind of the block has to be tested first.
  const bool isSheet = block && !block->record.graphic && block->record.kind != kQueryWindow;
  return isSheet ? static_cast<EditGrid*>(block->sheet) : nullptr;
}

EditGrid* builtGrid() {
  EditGrid* const grid = Ui ? gridOf(Ui->block) : nullptr;
  return grid && grid->built ? grid : nullptr;
}

// ---------------------------------------------------------------- building

void EditSheetAlloc(EditGrid& grid, std::vector<Row> rows) {
  // This also drops the columns of the current block's grid, so add columns afterwards.
  EditSheetFree();
  grid.rows = std::move(rows);
  grid.selected.assign(grid.rows.size() + 1, 0);
  grid.built = true;
  // A bare pointer into the vector: replacing the vector's storage without renewing it would leave
  // it dangling, so EditSheetFree sets it to null.
  Ui->rowSelected = grid.selected.data();
}

void EditSheetFree() {
  EditGrid* const grid = Ui ? gridOf(Ui->block) : nullptr;
  if (!grid) return;
  grid->built = false;
  grid->rows = {};
  grid->selected = {};
  grid->columns = {};
  grid->headingLines = grid->scrollX = 0;
  Ui->rowSelected = nullptr;
  Ui->topRow = Ui->selectedCount = Ui->columnMask = 0;
}

void EditAddColumn(EditGrid& grid, const std::string& heading, int flags) {
  GridColumn& column = grid.columns.emplace_back();
  column.flags = flags;
  for (const std::string& line : linesOf(heading)) {
    // The line is measured with its padding but stored trimmed, so blanks widen a column without
    // being kept.
    column.width = std::max(column.width, roomOf(line) + 2 * grid.charWidth);
    column.heading.push_back(trimmed(line));
  }
  grid.headingLines = std::max(grid.headingLines, static_cast<int>(column.heading.size()));
}

void EditPadHeading(std::string& heading, int letters) {
  const auto wanted = static_cast<size_t>(std::min(letters, kMostPadding));
  const std::vector<std::string> lines = linesOf(heading);
  // Blanks go to the last line when no line is long enough: for "Track|to via" and 10, five follow
  // "to via", which becomes 11 long.
  if (std::ranges::max(lines, {}, &std::string::size).size() < wanted)
    heading.append(wanted + 1 - lines.back().size(), ' ');
}

void fitColumns(EditGrid& grid, int first, int end, int step) {
  const int margins = 2 * grid.charWidth;
  for (int i = 0; i < grid.columnCount(); ++i) {
    GridColumn& column = grid.columns[i];
    if (column.flags & kColourColumn) continue;
    for (int row = first; row < std::min(end, grid.rowCount()); row += step) {
      const std::string text = cellText(row, i);
      const int average = static_cast<int>(letterCount(text)) * grid.charWidth;
      // With letters 8 wide, five of them in a column of 100 are put at 80 + 16 = 96 at most, so
      // the text need not be measured.
      if (2 * average + margins <= column.width) continue;  // not even in the widest letters
      column.width = std::max(column.width, std::max(average, textWidth(text)) + margins);
    }
  }
}

// ---------------------------------------------------------------- view

void measure(EditGrid& grid) {
  const Rect client = clientRect(grid.window);
  // The letters of another display are larger or smaller.
  const int letter = std::max(averageLetterWidth(), 1),
            before = std::exchange(grid.charWidth, letter);
  // Widths follow the letter size, rounded up. With an unchanged letter they stay exact, (100 * 8
  // + 7) / 8 = 100, so repeated calls do not widen a column.
  for (GridColumn& column : grid.columns)
    column.width = (column.width * letter + before - 1) / before;
  grid.rowHeight = textHeight() + 2;
  grid.clientWidth = client.width();
  grid.visibleLines = client.height() / grid.rowHeight;
  // Clamped once the new sizes are known: a larger window leaves less to scroll.
  Ui->topRow = std::min(Ui->topRow, grid.verticalMaximum());
  grid.scrollX = std::min(grid.scrollX, grid.horizontalMaximum());
  setBar(grid.window, Bar::Vertical, Ui->topRow, grid.verticalMaximum(),
         std::max(grid.visibleRows(), 1));
  setBar(grid.window, Bar::Horizontal, grid.scrollX, grid.horizontalMaximum(),
         std::max(grid.clientWidth / 2, 1));
}

int EditVScroll(int code, int thumb) {
  EditGrid* const grid = builtGrid();
  if (!grid) return 0;
  // One row less than is visible, so that a row stays in sight as the page turns.
  const int page = std::max(grid->visibleRows() - 1, 1);
  return scroll(*grid, Ui->topRow, grid->verticalMaximum(), code, thumb, 1, page);
}

int EditHScroll(int code, int thumb) {
  EditGrid* const grid = builtGrid();
  if (!grid) return 0;
  return scroll(*grid, grid->scrollX, grid->horizontalMaximum(), code, thumb, grid->charWidth,
                grid->clientWidth / 2);
}

void EditScrollToRow(int row) {
  EditGrid* const grid = builtGrid();
  if (!grid) return;
  if (row < Ui->topRow || row >= Ui->topRow + grid->visibleRows())
    Ui->topRow = std::min(row, grid->verticalMaximum());
  invalidate(grid->window);
}

void EditShowSelection() {
  const EditGrid* const grid = builtGrid();
  // Without a mark, find would return the end and so a row past the table, hence the count is
  // tested first.
  if (grid && Ui->selectedCount > 0)
    EditScrollToRow(
        static_cast<int>(std::ranges::find(grid->selected, 1) - grid->selected.begin()));
}
