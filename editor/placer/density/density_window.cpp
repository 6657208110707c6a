// The density window shows where the board is crowded: coloured cells over the board, and beside
// and above it a bar for every band of it.
#include <algorithm>

#include "editor/placer/density/density_map.h"
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "messages/placer.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/numbers.h"

namespace {

using namespace texts::density_window;

constexpr int kFlags = kWinNoConnections | kWinNoRouting | kWinNoComponents;

bool densityStale = true;  ///< the board has changed since the map was made

/// What the design window showed, and of which board.
struct SavedView {
  int database = 0, createdAt = 0;
  int x = 0, y = 0, width = 0, height = 0;
} savedView;

// ---------------------------------------------------------------- the graph

int densityColour(int fill) {
  // Ten colours share the range 0 to 80 percent by whole-number division: 8 gives 8 * 9 / 80 = 0,
  // black; 36 gives 4, green; 63 gives 7, the first red. From 80 upwards the index stays at 9, the
  // last entry.
  constexpr int kFull = 80;
  constexpr int kColours[] = {kPaletteBlack, kPaletteBlue,   kPaletteBlue,    kPaletteBlue,
                              kPaletteGreen, kPaletteYellow, kPaletteMagenta, kPaletteRed,
                              kPaletteRed,   kPaletteRed};
  // A negative fill would index in front of the table.
  if (fill < 0) ComErrInt(56789, fill);
  return kColours[std::min(fill, kFull) * 9 / kFull];
}

// Runs from `from` up to but without `to`. The size is taken in 64 bits because two int
// coordinates can lie further apart than an int holds; it is negative when the ends are reversed.
struct Range {
  int from, to;
  int64_t size() const { return int64_t{to} - from; }
};

/// Covers a range with bands of one width, the first with its middle where the range begins.
template <class Draw>
void forEachBand(Range range, int64_t width, Draw draw) {
  // For the range 0 to 100 and width 40 the middles are 0, 40 and 80, and the bands 0-20, 20-60
  // and 60-100. The bands are cut to the range but the middles are not, so the last middle may lie
  // beyond the end. The width must be above 0, or the loop would not advance.
  for (int64_t middle = range.from; middle - width / 2 < range.to; middle += width) {
    const int64_t from = middle - width / 2;
    draw(clamped(middle), Range{clamped(std::max<int64_t>(from, range.from)),
                                clamped(std::min<int64_t>(from + width, range.to))});
  }
}

// Doubling keeps the width a multiple of the grid step it began as. With width 25, a range of
// 10000 and 125 bands it goes 25, 50, 100 and stops, since 125 * 100 covers the range. As
// forEachBand begins with half a band, one band more than `mostBands` can come out. A width of 0
// would never end.
int64_t doubledUntil(int64_t width, Range range, int mostBands) {
  while (range.size() > mostBands * width) width *= 2;
  return width;
}

// Works column by column and asks for an interruption once for each. forEachBand cannot be left
// early, so after an interruption the remaining columns are passed over without asking again.
void drawCells(Range across, Range up, int width, int height) {
  bool stopped = false;
  forEachBand(across, width, [&](int x, Range column) {
    if (stopped || (stopped = AskInterrupt() != 0)) return;
    forEachBand(up, height, [&](int y, Range row) {
      DrawRectColor(column.from, row.from, column.to, row.to,
                    densityColour(DensityAt(x, y, width, height)), kDrawNormal);
    });
  });
}

// kBeside puts a bar for each row to the right of the board, kAbove a bar for each column over its
// top edge.
enum Side { kBeside, kAbove };

/// A band that is full has a bar as long as the board.
void drawProfile(const dbView& header, Side side, int64_t width) {
  constexpr int kMostBands = 250, kLongest = 150;
  if (AskInterrupt()) return;
  const Range x{header.xMin, header.xMax}, y{header.yMin, header.yMax};
  const Range bands = side == kBeside ? y : x, length = side == kBeside ? x : y;
  const int viewEnd = side == kBeside ? header.viewRight : header.viewTop;
  // The bars begin two routing grid steps outside the board; when that is already past the edge of
  // the view, nothing is drawn.
  const int start = clamped(length.to + 2 * int64_t{header.routingGrid});
  if (start >= viewEnd) return;

  const auto fill = [&](Range band, int percent, int colour, int mode) {
    // The bar's length is the percentage of the board's extent in that direction: on a board 10000
    // long, 50 percent gives 5000. The view's edge cuts off what is longer.
    const int end = clamped(std::min<int64_t>(start + length.size() * percent / 100, viewEnd));
    if (side == kBeside)
      DrawRectColor(start, band.from, end, band.to, colour, mode);
    else
      DrawRectColor(band.from, start, band.to, end, colour, mode);
  };
  // Clears the whole strip up to the longest possible bar first, since a shorter bar would
  // otherwise leave the end of an earlier one standing.
  fill(bands, kLongest, kPaletteBlack, kDrawErase);
  const int size = clamped(doubledUntil(width, bands, kMostBands));
  const int centre = middle(length.from, length.to), half = clamped(length.size() / 2);
  forEachBand(bands, size, [&](int at, Range band) {
    const int density =
        side == kBeside ? DensityAt(centre, at, half, size) : DensityAt(at, centre, size, half);
    // DensityAt can return up to 500, so the length is held to the strip that was erased, while
    // the colour is chosen from the full value.
    fill(band, std::min(density, kLongest), densityColour(density), kDrawNormal);
  });
}

/// An interrupted map is made again by the next drawing.
bool resetMap() {
  OutStr("resetMap: starting");
  // The repair runs only while no edit is open.
  if (AltGetDepth() == 0) DbRepair();
  densityStale = DensityInit() == 0;
  if (densityStale) UClearKeyStates();
  OutStr("resetMap: returning");
  return !densityStale;
}

// Draws the part of the board that is in view, then the bars, and first makes the map if it is
// stale. The factor is applied after the doubling: 1 allows about 125 cells each way, 2 about half
// and 4 about a quarter of that.
void drawDensity(int factor) {
  constexpr int kMostCells = 125;
  const WaitCursor busy;
  if (densityStale && !resetMap()) return;
  UClearKeyStates();
  // Layers that shine through each other would mix the colours with what lies under them.
  const Meanwhile<bool> covering(drawSettings.translucent, false);
  const dbView header = boardHeader();
  const Range across{std::max(header.viewLeft, header.xMin),
                     std::min(header.viewRight, header.xMax)};
  const Range up{std::max(header.viewBottom, header.yMin), std::min(header.viewTop, header.yMax)};
  // A grid of 0 is raised to 1 because doubledUntil could never double it to a sufficient width.
  const int width = clamped(factor * doubledUntil(std::max(Ui->gridX, 1), across, kMostCells));
  const int height = clamped(factor * doubledUntil(std::max(Ui->gridY, 1), up, kMostCells));
  if (across.size() > 0 && up.size() > 0) drawCells(across, up, width, height);
  // Asks about the board itself and not its visible part, so the bars are drawn even when the
  // cells have nothing to cover.
  if (header.xMin < header.xMax && header.yMin < header.yMax) {
    drawProfile(header, kAbove, height);
    drawProfile(header, kBeside, width);
  }
  UClearKeyStates();
}

// ---------------------------------------------------------------- the window

void followRoutingGrid() {
  // The window's grid is the smallest cell that drawDensity starts from, so cells follow the
  // board's routing grid.
  const dbView header = boardHeader();
  Ui->gridX = Ui->gridY = header.routingGrid;
}

/// The board comes to lie at the lower left, with room for the bars.
void zoomOut(dbView& header) {
  // A board from 0 to 1000 gets a view 1600 wide with its centre at 760, so it shows -40 to 1560:
  // a narrow margin on the left and 560 for the bars on the right. The extents are taken as
  // doubles because their difference may not fit an int.
  constexpr double kViewSize = 1.6, kCentre = 0.95 / 2;  // of the board, of the view
  // An empty board has its minimum above its maximum; its view stays as it is.
  if (header.xMin > header.xMax || header.yMin > header.yMax) return;
  header.viewWidth = truncated((double(header.xMax) - header.xMin) * kViewSize);
  header.viewHeight = truncated((double(header.yMax) - header.yMin) * kViewSize);
  header.viewCentreX = truncated(header.xMin + header.viewWidth * kCentre);
  header.viewCentreY = truncated(header.yMin + header.viewHeight * kCentre);
  DbPut(&header);
}

int initialize() {
  OutStr("initialize: Initializing");
  dbView header = boardHeader();
  // Must come before zoomOut, which stores a new view in the same header. The database number and
  // its time together tell restoreView whether the same board is still active.
  savedView = {GetActiveDatabase(), GetActiveDatabaseSysTime(), header.viewCentreX,
               header.viewCentreY,  header.viewWidth,           header.viewHeight};
  zoomOut(header);
  if (!DrawInit()) return 0;
  Ui->flags |= kFlags;
  followRoutingGrid();
  // The map is not made here but by the first drawing, through resetMap.
  densityStale = true;
  UMenuInvalidate();
  UMenuRefresh();
  OutStr("initialize: returning");
  return 1;
}

/// Another board may have come meanwhile: it keeps the view that it has. All views share one zoom,
/// so those that can be seen are painted anew.
void restoreView() {
  if (savedView.database != GetActiveDatabase() ||
      savedView.createdAt != GetActiveDatabaseSysTime())
    return;
  changeHeader([&](dbView& header) {
    header.viewCentreX = savedView.x;
    header.viewCentreY = savedView.y;
    header.viewWidth = savedView.width;
    header.viewHeight = savedView.height;
  });
  // The window that is closing is left out; the others still show the zoomed-out view until they
  // are painted.
  for (platform::WindowId const other : platform::childrenOf(ClientWindow))
    if (other != Ui->block->window) platform::invalidate(other);
}

int upShutdown() {
  OutStr("upShutdown: shutting down density graph");
  const WaitCursor busy;
  // From here on there is no map, so the stale mark has to go with it: drawDensity would otherwise
  // draw an empty board.
  DensityRelease();
  densityStale = true;
  ViewGraphicsClose();
  Ui->flags &= ~(kWinNoConnections | kWinNoComponents);
  restoreView();
  OutStr("upShutdown: Density shutdown complete");
  return 1;
}

/// There is nothing to edit here.
void setCommandStates() {
  constexpr int kTools[] = {
      cmd::kOnlineChecks, cmd::kPlaceMode,  cmd::kComponentEdits, kPlainPathTool, kViaPathTool,
      kSteerTool,         kManualShoveTool, kRouteTool,           kDatumTool,     kDrillChartTool,
      kDimensionTool,     kConnectionTool,  kComponentTool,       kGateSwapTool,  kPinTool,
      kObstacleTool,      kTextTool,        kErrorTool,           kMatrixTool};
  for (const int tool : kTools) {
    UMenuSetState(tool, kMenuUnchecked);
    UMenuSetState(tool, kMenuGreyed);
  }
  UStatusPrompt(kPrompt);
  followRoutingGrid();
}

// Compares only, and leaves the window's grid as it is; followRoutingGrid is what copies the new
// value.
void followGridChange() {
  const dbView header = boardHeader();
  if (Ui->gridX != header.routingGrid || Ui->gridY != header.routingGrid) WinRedraw(1);
}

// The three items are commands that come back to DensityCommand, each with its own cell factor.
void openPopup() {
  UMenuBeginPopup();
  for (const int command : {cmd::kDensityFine, cmd::kDensityMedium, cmd::kDensityCoarse})
    UMenuAddPopupItem(command);
  UMenuTrackPopup();
}

}  // namespace

// Returns 1 for what the window has dealt with and 0 for what it does not know; IDM_ALLOC also
// gives 0 when drawing could not be set up.
int DensityCommand(int command) {
  switch (command) {
    case IDM_ALLOC:
      return initialize();
    case IDM_DEALLOC:
      return upShutdown();
    case IDM_INIT:
      return setCommandStates(), 1;
    case IDM_ALT_NOTIFY:
      // Only marks the map, so that many changes in a row cost one rebuilding, at the next
      // drawing.
      densityStale = true;
      return 1;
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorIdle);
      return 1;
    case IDM_SELECT:
    case IDM_LET_GO:
      return 1;
    case IDM_GRID_CHANGED:
      return followGridChange(), 1;
    case IDM_CONTEXT_MENU:
      return openPopup(), 1;
    case cmd::kDensityFine:
      return drawDensity(1), 1;
    case cmd::kDensityMedium:
    // An ordinary drawing uses the medium cells.
    case IDM_DEFAULT:
      return drawDensity(2), 1;
    case cmd::kDensityCoarse:
      return drawDensity(4), 1;
    default:
      return 0;
  }
}
