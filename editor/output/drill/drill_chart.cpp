// The table of hole sizes in the header, and the chart that shows it on the drill drawing.
//
// The chart follows from the board, so making it is no edit: there is no undo step, the board is
// not modified by it, and a chart that is right already is not touched.
#include <algorithm>
#include <map>

#include "editor/base/no_change.h"
#include "editor/output/output.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/holes.h"
#include "zibdb/scratch.h"
#include "zibdb/text_letters.h"

namespace {

constexpr int kFirstFigure = 128, kFigures = 20;

// Follows the order in which symbolOf looks for free symbols: 0 to 19 give the figures 128 to 147,
// and 20 gives 'A'.
uint8_t symbolNumber(int i) {
  return uint8_t(i < kFigures ? kFirstFigure + i : 'A' + i - kFigures);
}

/// Sizes keep their symbols and texts, also those that have no hole now.
void recount() {
  std::map<int, int> counts;
  for (const Hole& hole : boardHoles()) ++counts[hole.halfSize];
  const dbView before = boardHeader();
  const std::span known(before.drillSymbol + 1, before.drillSymbolCount);
  for (const DrillSymbol& entry : known)
    if (counts.size() < kMaxDrillSymbols) counts.try_emplace(int{entry.halfHole}, 0);
  std::vector<DrillSymbol> table;
  for (const auto& [halfSize, count] : counts) {
    // The map runs from the smallest size up, so when there are too many the largest are left out.
    if (table.size() == kMaxDrillSymbols) break;
    const auto old =
        std::ranges::find_if(known, [&](const DrillSymbol& s) { return s.halfHole == halfSize; });
    // A known size takes over its whole entry, with symbol, tolerance and plating; only the size
    // and the count are written anew.
    DrillSymbol& entry = table.emplace_back(old != known.end() ? *old : DrillSymbol{});
    entry.halfHole = halfSize;
    entry.holes = uint16_t(std::min(count, UINT16_MAX));
  }
  // Entries whose symbol is 0 take the first ones that the table does not have yet. With 128, 0,
  // 130, 0 the second entry gets 129 and the fourth 131; next runs on, so symbols already passed
  // over are not tried again.
  int next = 0;
  for (DrillSymbol& entry : table) {
    while (entry.symbol == 0) {
      const uint8_t symbol = symbolNumber(next++);
      if (std::ranges::none_of(table, [&](const DrillSymbol& s) { return s.symbol == symbol; }))
        entry.symbol = symbol;
    }
  }
  changeHeader([&](dbView& header) {
    header.drillSymbolCount = uint8_t(table.size());
    std::ranges::copy(table, header.drillSymbol + 1);
  });
}

// Lines are equal only with their ends in the same order, so store has to put them into the
// corners in the order in which storedChart reads them.
struct Line {
  Point from, to;
  int width;
  friend bool operator==(const Line&, const Line&) = default;
};

struct Label {
  Point at;
  int height;
  std::string text;
  friend bool operator==(const Label&, const Label&) = default;
};

struct Chart {
  std::vector<Line> lines;
  std::vector<Label> labels;

  bool showsAs(const Chart& other) const {
    return std::ranges::is_permutation(lines, other.lines) &&
           std::ranges::is_permutation(labels, other.labels);
  }
};

/// It hangs from its position to the right and down.
Chart wantedChart() {
  const dbView& header = boardHeader();
  Chart chart;
  std::vector<DrillSymbol> sizes(header.drillSymbol + 1,
                                 header.drillSymbol + 1 + header.drillSymbolCount);
  std::erase_if(sizes, [](const DrillSymbol& entry) { return entry.holes == 0; });
  // Without holes the chart is empty, and redrawChart then takes an old one away.
  if (sizes.empty()) return chart;
  const int size = header.drillSymbolSize, width = header.drillSymbolLineWidth;
  constexpr int kColumns[] = {0, 4, 11, 16, 27, 40};  // in symbol sizes
  // Half a row is one symbol size high. With size 100, place(4, 3) lies 400 to the right of the
  // chart's position and 300 below it: the start of the second column, halfway down row 1.
  const auto place = [&](int across, int halfRows) {
    return moved({header.drillChartX, header.drillChartY}, {across * size, -halfRows * size});
  };
  const auto addRow = [&](int row, const std::array<std::string, 5>& texts) {
    for (size_t i = 0; i < texts.size(); ++i) {
      const Point at = moved(place(kColumns[i], 2 * row + 1), {size / 3, -size / 3});
      if (texts[i].empty()) continue;
      // The text passes through the form in which the board keeps it. A label then equals the one
      // that storedChart reads back, even if the letters change on the way; otherwise the chart
      // would be redrawn each time.
      DbText stored;
      setLetters(stored, texts[i]);
      chart.labels.push_back({at, size * 2 / 3, platform::utf8(stored.text)});
    }
  };
  addRow(0, {"SYM", "DIAMETER", "HOLES", "TOLERANCE", "NOTE"});
  const ScratchStrokes strokes;
  int row = 0;
  for (const DrillSymbol& entry : sizes) {
    addRow(++row, {"", UiUnitsFromBase(2 * entry.halfHole), std::to_string(entry.holes),
                   NameStr(entry.tolerance), NameStr(entry.plating)});
    DbText look;
    // The symbol comes from the header's table, so recount has to run before this. GeoDrdSymbol
    // empties the shared strokes itself, and the 0 leaves out the bar for holes that are not
    // plated.
    GeoDrdSymbol(entry.halfHole, 0, &look, strokes.get());
    const Point centre = place(kColumns[1] / 2, 2 * row + 1);
    for (const TextStroke& s : std::span(strokes->stroke, strokes->count))
      chart.lines.push_back({moved(centre, {s.x1, s.y1}), moved(centre, {s.x2, s.y2}), width});
  }
  // The heading and three sizes make 2 * 4 = 8 half rows, hence lines across at 0, 2, 4, 6 and 8.
  const int bottom = 2 * (row + 1), right = std::end(kColumns)[-1];
  for (const int column : kColumns)
    chart.lines.push_back({place(column, 0), place(column, bottom), width});
  for (int y = 0; y <= bottom; y += 2) chart.lines.push_back({place(0, y), place(right, y), width});
  return chart;
}

/// What the board has of a chart, with the ids of its records.
Chart storedChart(int layer, std::vector<int>& obstacles, std::vector<int>& texts) {
  Chart chart;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& line = *ObsGetPtr(id);
    // The flag and the layer are all that marks a line of the chart: an obstacle that has both
    // counts as part of it and is deleted when the chart is redrawn.
    if (!(line.flags & kObsNotInExtents) || line.layer != layer) continue;
    const DbCrn &a = line.corner[0], &b = line.corner[line.cornerCount - 1];
    obstacles.push_back(id);
    chart.lines.push_back({{a.x, a.y}, {b.x, b.y}, line.width});
  }
  for (int id = TextBoardFirst(); id != 0; id = TextNext(id)) {
    DbText text;
    TextGet(id, &text);
    if (!(text.flags & kTextNotInExtents) || text.layer != layer) continue;
    texts.push_back(id);
    chart.labels.push_back({{text.x, text.y}, text.height, platform::utf8(text.text)});
  }
  return chart;
}

void store(const Chart& chart, int layer) {
  const dbView& header = boardHeader();
  // Room is checked for all records at once, so that a chart is stored whole or not at all.
  if (header.obstacleCount + int(chart.lines.size()) > kMaxObstacles ||
      header.textCount + int(chart.labels.size()) > kMaxTexts)
    return;
  const ScratchObs obstacle;
  for (const Line& line : chart.lines) {
    const int id = ObsCreate();
    DbDefault(kKindObstacle, obstacle.get(), id);
    obstacle->name = -1;
    obstacle->kind = kObsComponentOutline, obstacle->layer = uint8_t(layer);
    obstacle->flags = kObsNotInExtents, obstacle->width = line.width;
    obstacle->cornerCount = 2;
    obstacle->corner[0] = {line.from.x, line.from.y, line.width, 0, 0, 0, 0, 0};
    obstacle->corner[1] = {line.to.x, line.to.y, line.width, 0, 0, 0, 0, 0};
    ObsPut(id, obstacle.get());
  }
  for (const Label& label : chart.labels) {
    const int id = TextCreate();
    DbText text;
    DbDefault(kKindText, &text, id);
    text.name = -1;
    text.layer = uint8_t(layer), text.flags = kTextNotInExtents;
    text.x = label.at.x, text.y = label.at.y;
    text.height = label.height, text.strokeWidth = header.drillSymbolLineWidth;
    setLetters(text, label.text);
    TextPut(id, &text);
  }
}

void redrawChart(int layer) {
  std::vector<int> obstacles, texts;
  const Chart chart = wantedChart();
  // The comparison also collects the ids of the old records, which the deletions below need.
  if (storedChart(layer, obstacles, texts).showsAs(chart)) return;
  deleteRecords(kKindObstacle, obstacles);
  deleteRecords(kKindText, texts);
  store(chart, layer);
}

}  // namespace

int DrillLayerFind() {
  if (const int layer = LevFind("DRLDWG")) return layer;
  if (const int layer = LevNickFind("DRD")) return layer;
  return LevLibFind("DRLDWG");
}

// Brings the table up to date but leaves the drawing alone. Unlike GeoDrdUpdate it also runs while
// AltGetDepth() is above 0.
void GeoDrdCount() {
  const dbView& header = boardHeader();
  if (!header.loaded || header.marks & kMarkLibrary) return;
  const NoChange onlyCounted;
  recount();
}

void GeoDrdUpdate() {
  const dbView before = boardHeader();
  if (!before.loaded || before.marks & kMarkLibrary || AltGetDepth() > 0) return;
  recount();
  if (const int layer = DrillLayerFind()) redrawChart(layer);
  // Puts back the modified mark and the extents as they were before recount and redrawChart, so
  // this has to stay the last step.
  changeHeader([&](dbView& header) {
    header.modified = before.modified;
    header.xMin = before.xMin, header.yMin = before.yMin;
    header.xMax = before.xMax, header.yMax = before.yMax;
  });
}
