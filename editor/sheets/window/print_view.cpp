// Prints the selected rows of a sheet, under its headings on every page.
#include <algorithm>
#include <span>
#include <utility>

#include "editor/sheets/file_name.h"
#include "editor/sheets/window/grid.h"
#include "messages/base.h"
#include "messages/sheets.h"
#include "platform/printing.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/message_format.h"

using namespace platform;

namespace {

namespace msg {
using namespace texts::print_view;
using texts::shared::kCannotWrite;
}  // namespace msg

constexpr int kLinesAbove = 3;  ///< the headings
constexpr int kLinesPerInch = 6;
constexpr int kUsualLinesPerPage = 60;

/// The table in the printer's dots. One that is wider than the page gets smaller letters.
struct PageLayout {
  PageLayout(const EditGrid& grid, PrintJob& job) {
    // 600 dots per inch give 4, and fewer than 150 still give 1.
    hairline = std::max(job.dotsPerInch() / 150, 1);
    const int room = job.page().width() - 4 * hairline;
    font.height = job.dotsPerInch() / kLinesPerInch;
    // The letters shrink with the ratio of page to table, but do not grow past the usual height.
    // At 600 dots per inch that is 100; with 4700 dots of room, screen letters of 16 and a table
    // 1000 wide it becomes 75.
    font.height = std::clamp(room * textHeight() / grid.tableWidth(), 1, font.height);
    rowHeight = font.height + 3 * hairline;
    margin = grid.charWidth * font.height / textHeight() / 2;
    edges = {2 * hairline};
    // The same ratio, rounded down for each column: with 75 for 16 a width of 120 becomes 562
    // dots.
    for (const GridColumn& column : grid.columns)
      edges.push_back(edges.back() + column.width * font.height / textHeight());
    lines = job.page().height() / rowHeight;
    if (lines == 0) lines = kUsualLinesPerPage;
  }

  Font font;
  int hairline, rowHeight, margin, lines;
  std::vector<int> edges;
};

void EditPrintCell(Surface& page, const PageLayout& layout, const Rect& cell, std::string text,
                   int flags) {
  page.pen(PenStyle::Solid, layout.hairline, rgb(0, 0, 0));
  page.brush(BrushKind::Hollow, 0);
  page.rectangle(cell.left, cell.top, cell.right, cell.bottom);
  if (text.empty()) return;
  if (flags & kColourColumn) return drawSwatch(page, cell, text, 3 * layout.hairline);
  // The text is cut from its end until it fits beside the left margin; it is this function's own
  // copy.
  while (!text.empty() && textWidth(text, layout.font) > cell.width() - layout.margin)
    text.pop_back();
  page.text(cell.left + layout.margin, cell.top + layout.hairline, text, layout.font);
}

void printPage(Surface& page, const PageLayout& layout, const EditGrid& grid,
               std::span<const int> rows) {
  int top = kLinesAbove * layout.rowHeight;
  drawHeadings(page, grid, layout.edges, top, layout.rowHeight, layout.font, 3 * layout.hairline);
  top += grid.headingLines * layout.rowHeight;
  for (const int row : rows) {
    for (int column = 0; column < grid.columnCount(); ++column) {
      const Rect cell{layout.edges[column], top, layout.edges[column + 1], top + layout.rowHeight};
      EditPrintCell(page, layout, cell, cellText(row, column), grid.columns[column].flags);
    }
    top += layout.rowHeight;
  }
}

// ---------------------------------------------------------------- where the pages go

/// The default printer, which gets each page as a job, or without one a document of all pages.
class Printout {
 public:
  explicit Printout(WindowId owner) : owner_(owner) {}

  /// False when there is no printer and the person wants no file either.
  bool chooseTarget() {
    // From here on an empty file_ stands for the printer.
    if (!usualPrinter().empty()) return true;
    if (!UAskOkCancel(LangStr(msg::kNoPrinter))) return false;
    file_ = askFile(FileUse::Save, windowTitle(owner_) + ".pdf", LangStr(msg::kFileTitle),
                    "PDF|*.pdf", ".pdf");
    return !file_.empty();
  }

  /// Null after telling why.
  PrintJob* nextPage() {
    // A file stays one job and only gets a further page; the first call finds no job and goes on
    // to open one. After a failure tellFailure gives false, and so the result is null.
    if (job_ && !file_.empty()) return job_->nextPage() || tellFailure() ? job_.get() : nullptr;
    // For a printer the old job is finished and replaced, so a pointer from an earlier call is
    // dead after this.
    return EditClosePrinter() && FileOpenPrinter() ? job_.get() : nullptr;
  }

  // job_ is emptied before finish runs, so no job is finished twice, not even a failed one. Having
  // no job counts as success.
  bool EditClosePrinter() { return !job_ || std::exchange(job_, {})->finish() || tellFailure(); }

 private:
  bool FileOpenPrinter() {
    job_ = PrintJob::begin(owner_, LangStr(msg::kDocument), false, file_);
    return job_ || tellFailure();
  }

  bool tellFailure() const {
    const std::string why = file_.empty() ? messageText(msg::kPrinterRefuses, usualPrinter())
                                          : messageText(msg::kCannotWrite, file_);
    UMessage(why.c_str());
    return false;
  }

  const WindowId owner_;
  std::string file_;
  std::unique_ptr<PrintJob> job_;
};

}  // namespace

std::vector<int> rowsByPage(int rows, int headingLines, int linesPerPage) {
  // 66 lines with 2 heading lines leave 60, so 130 rows become pages of 60, 60 and 10. The room is
  // at least 1, or the loop would not end.
  const int room = std::max(linesPerPage - 1 - kLinesAbove - headingLines, 1);
  std::vector<int> pages;
  for (; rows > 0; rows -= room) pages.push_back(std::min(rows, room));
  return pages;
}

void EditPrintView() {
  Printout printout(Ui->block->window);
  // The grid is asked for only after the dialogs, so that one which has gone meanwhile is not
  // used.
  if (!printout.chooseTarget() || !builtGrid()) return;
  const BusyCursor busy;
  EditGrid& grid = *builtGrid();
  std::vector<int> rows;
  for (int row = 0; row < grid.rowCount(); ++row) {
    if (!grid.selected[row]) continue;
    rows.push_back(row);
    // Selected rows may lie out of sight, where painting has not fitted the columns to them.
    // PageLayout takes its edges from these widths, so this has to come first.
    fitColumns(grid, row, row + 1);
  }
  PrintJob* job = printout.nextPage();
  if (!job) return;
  const PageLayout layout(grid, *job);
  std::span<const int> left = rows;
  for (const int count :
       rowsByPage(static_cast<int>(rows.size()), grid.headingLines, layout.lines)) {
    printPage(job->page(), layout, grid, left.first(count));
    left = left.subspan(count);
    // A new page is begun only when rows are left; otherwise an empty one would follow the last.
    if (!left.empty() && !(job = printout.nextPage())) return;
  }
  printout.EditClosePrinter();
}
