// What a sheet's window knows: its rows, the selection, and where things are in pixels.
//
// Screen line 0 stays empty, the headings follow, then the rows from the top row on. The selection
// is a set of rows and a set of columns; a cell is highlighted when it is in both. Whatever changes
// the picture only invalidates it: a paint asks the columns for the cells that can be seen.
#pragma once

#include <cstdint>
#include <optional>

#include "editor/sheets/sheet.h"
#include "platform/windows.h"

struct GridColumn {
  std::vector<std::string> heading;  ///< its lines
  int width = 0;
  int flags = 0;  ///< ColumnFlag
};

/// What the rows were made from.
struct Listed {
  int database = 0, records = 0, layers = 0;
  int64_t fingerprint = 0;
  friend bool operator==(const Listed&, const Listed&) = default;
};

struct EditGrid {
  platform::WindowId window = nullptr;
  const SheetSpec* spec = nullptr;  ///< from the first build on
  bool built = false;
  Listed listed;

  std::vector<Row> rows;
  std::vector<uint8_t> selected;  ///< by row; the window record points here
  std::vector<GridColumn> columns;
  bool keepsSelection = false;  ///< against the probe that its own selection causes

  int charWidth = 1, rowHeight = 1;
  int clientWidth = 0, visibleLines = 0;
  int headingLines = 0;
  int scrollX = 0;  ///< the table is moved left by twice as many pixels
  platform::Point mouse;
  std::optional<platform::Rect> band;  ///< of a drag; left and top are where it began

  int rowCount() const { return static_cast<int>(rows.size()); }
  int columnCount() const { return static_cast<int>(columns.size()); }
  int headerRows() const { return headingLines + 1; }
  int visibleRows() const { return std::max(visibleLines - headerRows(), 0); }
  int verticalMaximum() const { return std::max(rowCount() - visibleRows(), 0); }
  int horizontalMaximum() const { return std::max((tableWidth() - clientWidth + 1) / 2, 0); }
  int tableWidth() const;
  int edge(int column) const;  ///< its left one, in the window
  int columnAt(int x) const;   ///< -1 beside the table
  int rowAt(int y) const { return Ui->topRow - headerRows() + y / rowHeight; }
};

EditGrid* gridOf(const WinBlock* block);  ///< null for other windows
EditGrid* builtGrid();                    ///< of the current window; null unless a built sheet

// ---------------------------------------------------------------- building

int EditBuildColumns();  ///< 1 when the sheet is built; a refusal closes its window
bool isOutOfDate(const EditGrid&);
void EditSheetAlloc(EditGrid&, std::vector<Row> rows);
void EditAddColumn(EditGrid&, const std::string& heading, int flags);
void EditPadHeading(std::string& heading, int letters);
/// Widens the columns so that nothing is cut off in the rows `first`, `first + step` ... `end`.
void fitColumns(EditGrid&, int first, int end, int step = 1);

// ---------------------------------------------------------------- view

void measure(EditGrid&);  ///< also sets the scroll bars
int EditVScroll(int code, int thumb);
int EditHScroll(int code, int thumb);
void EditScrollToRow(int row);
void EditShowSelection();

void paintGrid(EditGrid&);
void ShowCell(const EditGrid&, int row, int column);
void EditPrintView();

/// Headings and their frame, on screen or paper. `edges` has one more entry than there are columns.
void drawHeadings(platform::Surface&, const EditGrid&, const std::vector<int>& edges, int top,
                  int rowHeight, const platform::Font&, int lineWidth);
void drawSwatch(platform::Surface&, const platform::Rect& cell, const std::string& colour,
                int margin);
/// How many of so many rows go on each page.
std::vector<int> rowsByPage(int rows, int headingLines, int linesPerPage);

// ---------------------------------------------------------------- selection

void EditSelectRow(int row, int select);
void EditSelectColumn(int column, int add);
void EditSelectAll();
void EditDeselectAll();
bool isInCorner(const EditGrid&, platform::Point at);  ///< the heading of the row titles
void EditClick(platform::Point at);
void EditSelectBlock(int firstRow, int firstColumn, int lastRow, int lastColumn);

// ---------------------------------------------------------------- input

bool isDragging();
int dragCommand(int command);  ///< the drag's share of the commands
void EditEndDrag(int release);
/// Whether the message was one of mouse, keys or scroll bars and needs no default treatment.
bool onSheetInput(int message, intptr_t wParam, intptr_t lParam);
