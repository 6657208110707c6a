// The ratsnest of the placement window. Level and upright lines that lie on one another are
// spread out side by side: what is drawn already is remembered as spans.
#include <cstdlib>
#include <vector>

#include "zibdb/base.h"
#include "zibdb/canvas.h"
#include "zibdb/overlay.h"

namespace {

constexpr int kBuckets = 997;
constexpr int kMostPieces = 100;  ///< of one line
constexpr int kStep = 4;          ///< pixels between two lines

struct Span {
  bool level;
  int from, to;
  int position;  ///< row of a level line, column of an upright one
};

struct SpanTable {
  std::vector<std::vector<Span>> bucket;
  /// The next line's way out; it changes sides from line to line.
  int levelStep = kStep, uprightStep = kStep;
};
SpanTable spans;

/// Draws one line, in pieces around what lies there already.
class PairLine {
 public:
  PairLine(platform::Surface& surface, bool level) : surface_(surface), level_(level) {}

  void add(int from, int to, int position) {
    if (++pieces_ > kMostPieces) {
      ComErrExpect(35167);
      return;
    }
    std::vector<Span>& bucket = spans.bucket[std::abs(position) % kBuckets];
    for (auto span = bucket.rbegin(); span != bucket.rend(); ++span) {
      if (span->level != level_ || span->position != position) continue;
      if (span->from >= to || from >= span->to) continue;
      return addAround(*span, from, to, position);
    }
    bucket.push_back({level_, from, to, position});
    if (level_) {
      drawLine(surface_, {from, position}, {to, position});
    } else {
      drawLine(surface_, {position, from}, {position, to});
    }
  }

 private:
  /// A copy of the span: its table grows meanwhile.
  void addAround(const Span span, int from, int to, int position) {
    if (from < span.from) add(from, span.from, position);
    if (to > span.to) add(span.to, to, position);
    const int step = level_ ? spans.levelStep : spans.uprightStep;
    add(std::max(from, span.from), std::min(to, span.to), position + step);
  }

  platform::Surface& surface_;
  const bool level_;
  int pieces_ = 0;
};

uint32_t pairColor(const RatsnestPair& pair, int mode) {
  const ColorSet& colors = UiView->colors;
  if (mode == kDrawErase) return colors.background.color;
  if (pair.flags & kConnHighlighted) return colors.highlight[0].color;
  if (pair.net == 0) return colors.connection[0].color;
  DbNet net;
  AltGet(kKindNet, pair.net, &net);
  return uint32_t(net.color) & 0xFFFFFF;
}

void drawPair(platform::Surface& surface, platform::Point a, platform::Point b) {
  if (a.y == b.y) {
    PairLine(surface, true).add(std::min(a.x, b.x), std::max(a.x, b.x), a.y);
    spans.levelStep = -spans.levelStep;
  } else if (a.x == b.x) {
    PairLine(surface, false).add(std::min(a.y, b.y), std::max(a.y, b.y), a.x);
    spans.uprightStep = -spans.uprightStep;
  } else {
    drawLine(surface, a, b);
  }
}

}  // namespace

void PairLinesInit() {
  spans = {};
  spans.bucket.resize(kBuckets);
}

void PairLinesFree() { spans.bucket.clear(); }

void DrawPairLines(const PairList* pairs, int mode) {
  platform::Surface* surface = canvas();
  if (!surface || Ui->kind != kPlaceWindow) return;
  if (spans.bucket.empty()) PairLinesInit();
  for (int i = 0; i < pairs->count; ++i) {
    const RatsnestPair& pair = pairs->pair[i];
    if (pair.fromX == kNoCoordinate || pair.toX == kNoCoordinate) continue;
    SelectPen(kPenSolid, 0, pairColor(pair, mode), mode);
    drawPair(*surface, pixelOf(pair.fromX, pair.fromY), pixelOf(pair.toX, pair.toY));
  }
}
