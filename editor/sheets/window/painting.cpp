// The picture of a sheet.
#include <cstdlib>

#include "editor/sheets/window/grid.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"

using namespace platform;

namespace {

constexpr Colour kBlack = rgb(0, 0, 0), kWhite = rgb(255, 255, 255);
constexpr Colour kGreyOnWhite = rgb(192, 192, 192), kGreyOnBlack = rgb(63, 63, 63);
// A white hatch on white would not be seen, so it gets this grey behind it.
constexpr Colour kBehindWhiteHatch = rgb(191, 191, 191);
constexpr int kHeadingLineWidth = 3, kSwatchMargin = 3;

// EditSelectAll also sets the bits of the titles and of columns that cannot be selected, and a
// group's head is marked along with its rows. None of these are shown as selected.
bool isHighlighted(const EditGrid& grid, int row, int column) {
  return grid.selected[row] && isColumnSelected(column) && column != 0 &&
         !(grid.columns[column].flags & kColumnNotSelectable) &&
         !(grid.rows[row].flags & kGroupHead);
}

// In a room from 10 to 110 a text 40 wide leaves 60 spare: Right puts it at 70, centring at 40.
int textLeft(const Rect& room, const std::string& text, Align align) {
  if (align == Align::Left) return room.left;
  const int spare = room.width() - textWidth(text);
  return room.left + (align == Align::Right ? spare : spare / 2);
}

void drawOutlines(Surface& surface, const EditGrid& grid, const std::vector<int>& edges) {
  // Near the end fewer rows are left than would fit: 10 rows seen from row 7 on give 3, closed by
  // a fourth line.
  const int rows = std::min(grid.visibleRows(), grid.rowCount() - Ui->topRow);
  const int top = grid.headerRows() * grid.rowHeight, bottom = top + rows * grid.rowHeight;
  for (int y = top; y <= bottom; y += grid.rowHeight)
    surface.fill({edges.front(), y, edges.back() + 1, y + 1}, kBlack);
  for (const int x : edges) surface.fill({x, top, x + 1, bottom + 1}, kBlack);
}

void drawBand(Surface& surface, const Rect& band) {
  // Inverting keeps the band visible on white and on black cells. The mode is put back at the end,
  // or later drawing on this surface would invert too.
  surface.rop(Rop::Not);
  surface.pen(PenStyle::Dotted, 1, kBlack);
  surface.brush(BrushKind::Hollow, kBlack);
  surface.rectangle(band.left, band.top, band.right, band.bottom);
  surface.rop(Rop::Copy);
}

}  // namespace

void drawHeadings(Surface& surface, const EditGrid& grid, const std::vector<int>& edges, int top,
                  int rowHeight, const Font& font, int lineWidth) {
  surface.background(kWhite, false);
  surface.textColour(kBlack);
  for (int column = 0; column < grid.columnCount(); ++column) {
    int y = top + 1;
    for (const std::string& line : grid.columns[column].heading) {
      surface.text((edges[column] + edges[column + 1] - textWidth(line, font)) / 2, y, line, font);
      y += rowHeight;
    }
  }
  const int bottom = top + grid.headingLines * rowHeight;
  surface.pen(PenStyle::Solid, lineWidth, kBlack);
  for (const int y : {top, bottom}) {
    surface.moveTo(edges.front(), y);
    surface.lineTo(edges.back(), y);
  }
  for (const int x : edges) {
    surface.moveTo(x, top);
    surface.lineTo(x, bottom);
  }
}

void drawSwatch(Surface& surface, const Rect& cell, const std::string& colour, int margin) {
  constexpr Colour kHatched = 0x10000000;
  // The text is a decimal number: 268435711 is the hatch bit plus 255, so it is hatched with ink
  // 255. Text without digits gives 0, a plain black swatch.
  const auto value = static_cast<Colour>(std::strtoll(colour.c_str(), nullptr, 10));
  const Colour ink = value & kWhite;
  // The cell's far edges are the next grid lines. A cell from 0 to 20 with margin 3 gives 3 to 18,
  // which leaves two blank pixels to the line on either side.
  const Rect swatch{cell.left + margin, cell.top + margin, cell.right - margin + 1,
                    cell.bottom - margin + 1};
  if (!(value & kHatched)) return surface.fill(swatch, ink);
  surface.fill(swatch, ink == kWhite ? kBehindWhiteHatch : kWhite);
  surface.pen(PenStyle::None, 1, ink);
  surface.brush(BrushKind::BackDiagonal, ink);
  surface.rectangle(swatch.left, swatch.top, swatch.right, swatch.bottom);
}

void ShowCell(const EditGrid& grid, int row, int column) {
  Surface& surface = surfaceOf(grid.window);
  const int top = (grid.headerRows() + row - Ui->topRow) * grid.rowHeight;
  const Rect cell{grid.edge(column), top, grid.edge(column + 1), top + grid.rowHeight};
  const bool highlighted = isHighlighted(grid, row, column);
  const Colour ink = highlighted ? kWhite : kBlack;
  // Filled before the text is looked at, so that an empty cell shows as selected too; the inset
  // spares the grid lines.
  if (highlighted) surface.fill({cell.left + 2, cell.top + 1, cell.right - 1, cell.bottom}, kBlack);

  const std::string text = cellText(row, column);
  if (text.empty()) return;
  if (grid.columns[column].flags & kColourColumn)
    return drawSwatch(surface, cell, text, kSwatchMargin);
  const Colour grey = highlighted ? kGreyOnBlack : kGreyOnWhite;
  surface.textColour(grid.rows[row].flags & kRowNotSelectable ? grey : ink);
  const Rect room{cell.left + grid.charWidth, cell.top, cell.right - grid.charWidth, cell.bottom};
  surface.text(textLeft(room, text, grid.spec->columns[column].align), top + 1, text);
}

void paintGrid(EditGrid& grid) {
  std::vector<int> edges;
  for (int column = 0; column <= grid.columnCount(); ++column) edges.push_back(grid.edge(column));
  Surface& surface = surfaceOf(grid.window);
  surface.rop(Rop::Copy);
  surface.background(kWhite, false);
  drawOutlines(surface, grid, edges);
  Ui->redrawFirst = 0;
  Ui->redrawEnd = grid.visibleRows();
  UiRouteCommand(cmd::kRedraw);
  // The bottom of the heading frame falls on the first outline; drawn after it, the thicker line
  // stays whole.
  drawHeadings(surface, grid, edges, grid.rowHeight, grid.rowHeight, {}, kHeadingLineWidth);
  // Last, because it inverts what is already there.
  if (grid.band) drawBand(surface, *grid.band);
}
