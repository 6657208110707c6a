// The symbols that stand for holes on the drill drawing: twenty figures, then the capital letters.
//
// The board's drill table says which size of hole has which. Sizes that it does not list get the
// symbols that it leaves free, the smallest hole the first one, so that no two sizes look alike.
#include <algorithm>
#include <span>
#include <vector>

#include "editor/output/output.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/holes.h"

namespace {

// ---------------------------------------------------------------- which symbol

constexpr int kFirstFigure = 128, kFigures = 20, kLetters = 26;

bool isFigure(int symbol) { return symbol >= kFirstFigure && symbol < kFirstFigure + kFigures; }
bool isLetter(int symbol) { return symbol >= 'A' && symbol <= 'Z'; }

std::span<const DrillSymbol> drillTable() {
  const dbView& header = boardHeader();
  return {header.drillSymbol + 1, std::min<size_t>(header.drillSymbolCount, kMaxDrillSymbols)};
}

/// 0 when the table has none for that size.
int listedSymbol(int halfHole) {
  for (const DrillSymbol& entry : drillTable())
    if (entry.halfHole == halfHole && (isFigure(entry.symbol) || isLetter(entry.symbol)))
      return entry.symbol;
  return 0;
}

int unlistedSizesBelow(int halfHole) {
  const int layer = DrillLayerFind();
  std::vector<int> sizes;
  for (int id = 1; id <= boardHeader().padstackCount; ++id) {
    const int half = markedHalfSize(*ThruGetPtr(id), layer);
    if (half == 0 || half >= halfHole || listedSymbol(half)) continue;
    if (std::ranges::find(sizes, half) == sizes.end()) sizes.push_back(half);
  }
  return int(sizes.size());
}

int symbolOf(int halfHole) {
  if (const int listed = listedSymbol(halfHole)) return listed;
  std::vector<int> free;  // never empty: the table is shorter than the list of symbols
  for (int i = 0; i < kFigures + kLetters; ++i) {
    const int symbol = i < kFigures ? kFirstFigure + i : 'A' + i - kFigures;
    const auto hasIt = [symbol](const DrillSymbol& entry) { return entry.symbol == symbol; };
    if (std::ranges::none_of(drillTable(), hasIt)) free.push_back(symbol);
  }
  return free[unlistedSizesBelow(halfHole) % free.size()];
}

// ---------------------------------------------------------------- what it looks like

constexpr int kSide = 8;  ///< the lines below lie in a square of this size, around the hole

using Lines = std::initializer_list<TextStroke>;

/// A figure is one of these marks of the centre, alone or in one of the frames.
const Lines kMarks[] = {
    {{-4, 0, 4, 0}, {0, -4, 0, 4}},
    {{-3, -3, 3, 3}, {-3, 3, 3, -3}},
    {{0, 0, 0, -4}, {0, 0, -3, 3}, {0, 0, 3, 3}},
    {{-4, 0, 4, 0}, {0, -4, 0, 4}, {-3, -3, 3, 3}, {-3, 3, 3, -3}},
};
const Lines kFrames[] = {
    {},
    {{-3, -3, 3, -3}, {3, -3, 3, 3}, {3, 3, -3, 3}, {-3, 3, -3, -3}},
    {{0, -4, 4, 0}, {4, 0, 0, 4}, {0, 4, -4, 0}, {-4, 0, 0, -4}},
    {{-4, -3, 4, -3}, {4, -3, 0, 4}, {0, 4, -4, -3}},
    {{-4, 3, 4, 3}, {4, 3, 0, -4}, {0, -4, -4, 3}},
};
static_assert(std::size(kMarks) * std::size(kFrames) == kFigures);

const Lines kNotPlatedBar = {{-4, -5, 4, -5}};

void addLines(Lines lines, int size, TextStrokes* strokes) {
  const auto scaled = [size](int value) { return int(int64_t{value} * size / kSide); };
  for (const TextStroke& line : lines)
    strokes->stroke[strokes->count++] = {scaled(line.x1), scaled(line.y1), scaled(line.x2),
                                         scaled(line.y2)};
}

void setLetter(int letter, DbText* text, TextStrokes* strokes) {
  text->text[0] = char(letter);
  TextGetSegments(text, strokes);
  text->x -= middle(text->xMin, text->xMax);
  text->y -= middle(text->yMin, text->yMax);
  TextGetSegments(text, strokes);
}

}  // namespace

void GeoDrdSymbol(int halfHole, int nonPlated, DbText* text, TextStrokes* strokes) {
  const int size = boardHeader().drillSymbolSize;
  DbDefault(kKindText, text, 0);
  text->height = size;
  text->strokeWidth = boardHeader().drillSymbolLineWidth;
  strokes->count = 0;
  const int symbol = symbolOf(halfHole);
  if (isLetter(symbol)) {
    setLetter(symbol, text, strokes);
  } else {
    const int figure = symbol - kFirstFigure;
    addLines(kMarks[figure % std::size(kMarks)], size, strokes);
    addLines(kFrames[figure / std::size(kMarks)], size, strokes);
  }
  if (nonPlated) addLines(kNotPlatedBar, size, strokes);
}
