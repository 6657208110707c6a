// A decoupling capacitor goes across the end of a chip that has its nets, just outside the body and
// level with pin 1.
#include <optional>

#include "editor/placer/annealing/part_score.h"
#include "editor/placer/parts/footprint_class.h"
#include "zibdb/pin.h"

namespace {

/// A part seen along one axis.
struct Span {
  int at, min, max;

  static Span x(const PlComp& part) { return {part.at.x, part.box.xMin, part.box.xMax}; }
  static Span y(const PlComp& part) { return {part.at.y, part.box.yMin, part.box.yMax}; }
  int before() const { return at - min; }
  int behind() const { return max - at; }
};

/// Along the capacitor's pins: one of them is level with the chip's pin 1, and the other lies
/// towards the chip's middle.
int levelWithPinOne(Span capacitor, Span chip, int pinDistance) {
  const bool runsBack = capacitor.behind() < capacitor.before();
  if (chip.behind() < chip.before()) return runsBack ? chip.at : chip.at - pinDistance;
  return runsBack ? chip.at + pinDistance : chip.at;
}

enum class End { kOfPinOne, kOther };

/// Across them: off that end of the chip, or off the opposite one where the board ends.
std::optional<int> offTheEnd(End end, Span capacitor, Span chip, const GridAxis& grid, int boardMin,
                             int boardMax) {
  const int gap = int(grid.pitch() / 2);
  const int low = grid.snapDown(chip.min - gap - capacitor.behind());
  const int high = grid.snapUp(chip.max + gap + capacitor.before());
  const bool lowFits = low >= boardMin + capacitor.before();
  const bool highFits = high <= boardMax - capacitor.behind();
  const bool wantsLow = (chip.before() < chip.behind()) == (end == End::kOfPinOne);
  if (lowFits && (wantsLow || !highFits)) return low;
  return highFits ? std::optional(high) : std::nullopt;
}

std::optional<Point> placeCapNearDip(const PlComp& capacitor, const PlComp& chip, End end,
                                     const PlacerModel& model) {
  const DbComp& record = latestComp(capacitor.id);
  const PinRows rows = compOrientation(record);
  if (rows == PinRows::kNeither || rows == compOrientation(latestComp(chip.id)) ||
      styleOf(record).pads < 2)
    return {};
  const Point pins = model.toUnits(wayBetween(padPlace(record, 1), padPlace(record, 2)));
  const Extents& board = model.board;
  if (rows == PinRows::kAlongY) {
    const auto x =
        offTheEnd(end, Span::x(capacitor), Span::x(chip), model.gridX, board.xMin, board.xMax);
    const int y = levelWithPinOne(Span::y(capacitor), Span::y(chip), std::abs(pins.y));
    return x ? std::optional(Point{*x, model.gridY.snap(y)}) : std::nullopt;
  }
  const int x = levelWithPinOne(Span::x(capacitor), Span::x(chip), std::abs(pins.x));
  const auto y =
      offTheEnd(end, Span::y(capacitor), Span::y(chip), model.gridY, board.yMin, board.yMax);
  return y ? std::optional(Point{model.gridX.snap(x), *y}) : std::nullopt;
}

bool decouplerNetsOnComp(const PlComp& capacitor, const PlComp& chip) {
  return !capacitor.nets.empty() && std::ranges::includes(chip.nets, capacitor.nets);
}

/// Those on its side that have its nets; when there is none, all on its side.
std::vector<int> chipsFor(const PlComp& capacitor, std::vector<int> chips,
                          const PlacerModel& model) {
  std::erase_if(chips, [&](int id) { return !capacitor.sharesSideWith(model.parts[id]); });
  std::vector<int> served = chips;
  std::erase_if(served, [&](int id) { return !decouplerNetsOnComp(capacitor, model.parts[id]); });
  return served.empty() ? chips : served;
}

/// Returns the chip that has got it, 0 when it stays where it was.
int placeOneCap(PlComp& capacitor, const std::vector<int>& chips, End end, const PlacerModel& model,
                const PartScores& scores) {
  int chosen = 0;
  Point best = capacitor.at;
  int64_t bestScore = capacitor.area / 2;
  for (const int chip : chipsFor(capacitor, chips, model)) {
    const std::optional<Point> spot = placeCapNearDip(capacitor, model.parts[chip], end, model);
    if (!spot) continue;
    capacitor.plMoveComp(*spot);
    const int64_t score = scores.crowding(capacitor);
    if (score >= bestScore || !model.plCompFits(capacitor)) continue;
    chosen = chip, best = *spot, bestScore = score;
    if (score == 0) break;
  }
  capacitor.plMoveComp(best);
  return chosen;
}

}  // namespace

void PlaceCaps(PlacerModel& model, PartScores& scores) {
  std::vector<int> capacitors, chips;
  for (auto id = model.goals.rbegin(); id != model.goals.rend(); ++id) {
    const FootprintStyle style = styleOf(latestComp(*id));
    if (model.parts[*id].role == kCompDecoupler) {
      capacitors.push_back(*id);
    } else if (style.isSurfaceMount() || style.is(kClassDip | kClassQil | kClassGridArray)) {
      chips.push_back(*id);
    }
  }
  // Annealing has drawn the chips together, and capacitors that still wait lie between them. Who
  // finds every spot taken tries again when those have gone, and at the chips' other ends.
  for (const End end : {End::kOfPinOne, End::kOther, End::kOfPinOne, End::kOther}) {
    std::vector<int> waiting;
    for (const int id : capacitors) {
      if (!std::erase(chips, placeOneCap(model.parts[id], chips, end, model, scores)))
        waiting.push_back(id);
      scores.settle(model.parts[id]);
    }
    capacitors = waiting;
  }
}
