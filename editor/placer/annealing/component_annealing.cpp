// Places components by annealing the sum of three scores: the weighted length of the nets, overlaps
// and broken rules, and the spread of groups.
//
// First a part may jump anywhere on the board, or within the box of its cluster. Then, cold, it may
// go only a few grid steps, and overlaps weigh a hundred times more. No move leads to a place where
// the part does not fit.
//
// Scores are not rounded to the scale of temperatures, whose step is an eighth of an inch of net:
// the temperature is multiplied instead. Else small moves would all be free, and parts would drift.
#include <utility>

#include "editor/placer/annealing/annealing.h"
#include "editor/placer/annealing/net_lengths.h"
#include "editor/placer/annealing/part_score.h"
#include "messages/placer.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::component_annealing;

constexpr int kFineSteps = 3, kFineOverlapWeight = 100;
constexpr int kSelectionTemperature = 10, kSelectionColdSteps = 5;

/// Where along one axis a part's pad 1 may go.
struct Range {
  int low, high;

  Range within(Range other) const { return {std::max(low, other.low), std::min(high, other.high)}; }

  /// Where nothing of it is legal, it opens towards all that is.
  Range legal(Range all) const {
    Range range = within(all);
    if (range.low >= range.high) range.low = all.low;
    if (range.low >= range.high) range.high = std::max(all.high, all.low + 1);
    return range;
  }
};

/// The grid places that a part's pad 1 may jump to.
struct Window {
  GridAxis::Lines columns, rows;
};

class Annealer {
 public:
  struct Attempt {
    int number, count;
  };
  Annealer(PlacerModel& model, bool isSelection, bool quickLengths, Attempt attempt)
      : model_(model),
        isSelection_(isSelection),
        quickLengths_(quickLengths),
        attempt_(attempt),
        scores_(model),
        lengths_(model, quickLengths),
        isMisfit_(model.parts.size()),
        windows_(model.parts.size()) {
    for (const PlCluster& cluster : ClustTableInit(model)) {
      const Point head = cluster.members.empty() ? Point{} : model.parts[cluster.members.back()].at;
      clusterBoxes_.push_back(
          grown({head.x, head.y, head.x, head.y}, cluster.side(), cluster.side()));
    }
    for (const int id : model.goals) windows_[id] = windowOf(model.parts[id]);
  }

  /// Every part starts anywhere in its window.
  void initCompPlace() {
    for (const int id : model_.goals) {
      model_.parts[id].plMoveComp(plRandomPos(model_.parts[id]));
      scores_.settle(model_.parts[id]);
    }
  }

  struct Result {
    bool isClean;  ///< no part lies on another
    int64_t cost;
    bool isBetterThan(const Result& other) const {
      return isClean != other.isClean ? isClean : cost < other.cost;
    }
  };
  Result SimAnnComp(int moves, int cooling) {
    Schedule schedule{kSelectionTemperature * model_.scoreDivisor, cooling,
                      int64_t{moves} * std::ssize(model_.goals)};
    if (isSelection_) {
      schedule.mostColdSteps = kSelectionColdSteps;
    } else {
      const Totals start = plScoreTotals();
      // Four times what a part adds to the whole is enough for it to go anywhere.
      const int64_t share = (start.nets + start.overlap) / std::ssize(model_.goals);
      const auto covered = kPerArea * int64_t(areaOf(model_.board));  // a larger part has no place
      schedule.temperature = std::min({4 * share, start.nets + start.overlap, covered});
      schedule.coldest = model_.scoreDivisor / 8;
    }
    expectSteps(schedule);
    const bool isCold = run(schedule);
    isFine_ = true;
    schedule.temperature = 0;
    if (isCold && run(schedule)) SettleParts(model_, scores_, quickLengths_);
    const Totals end = plScoreTotals();
    const bool isClean = std::ranges::all_of(
        model_.goals, [&](int id) { return scores_.standsFree(model_.parts[id]); });
    return {isClean, end.nets + end.overlap * overlapWeight() + end.spread};
  }

 private:
  struct Totals {
    int64_t nets = 0, overlap = 0, spread = 0;
  };

  bool run(const Schedule& schedule) {
    return anneal(
        schedule, [this](int64_t temperature) { trial(temperature); },
        [this] {
          showProgress();
          adaptReach();
          const Totals now = plScoreTotals();
          return now.nets + now.overlap * overlapWeight() + now.spread;
        });
  }

  void expectSteps(const Schedule& schedule) {
    const double coefficient = plCoolCoef(schedule.cooling);
    expectedSteps_ = 2 * schedule.mostColdSteps;
    for (int64_t left = schedule.temperature; left > schedule.coldest;
         left = cooled(left, coefficient))
      ++expectedSteps_;
  }

  void showProgress() {
    const int done = std::min(100 * steps_++ / expectedSteps_, 100);
    const int percent = (100 * attempt_.number + done) / attempt_.count;
    if (!isSelection_ && std::exchange(shownPercent_, percent) != percent && host::isWatched())
      host::status(messageText(kPercentDone, percent).c_str());
  }

  void adaptReach() {
    constexpr double kWorthwhile = 0.3;
    if (trials_ > 0)
      reach_ = std::min(reach_ * (1 - kWorthwhile + double(kept_) / double(trials_)), span_);
    trials_ = kept_ = 0;
  }

  int overlapWeight() const { return isFine_ ? kFineOverlapWeight : 1; }

  /// Also brings what is kept between moves up to date.
  Totals plScoreTotals() {
    Totals sum{lengths_.total()};
    for (const PlComp& part : std::span(model_.parts).subspan(1)) {
      isMisfit_[part.id] = !model_.plCompFits(part);
      sum.overlap += ScoreCompOverlap(part);
      sum.spread += scores_.ScoreCompGroup(part);
    }
    return sum;
  }

  /// Where it has settled.
  int64_t ScoreCompOverlap(const PlComp& part) const {
    return scores_.settledCrowding(part) + (isMisfit_[part.id] ? kBrokenRule : 0);
  }

  Window windowOf(const PlComp& part) const {
    const auto along = [&](const GridAxis& grid, int at, int Extents::*min, int Extents::*max) {
      const Range all{model_.board.*min + at - part.box.*min,
                      model_.board.*max + at - part.box.*max};
      const int reach = int(std::ceil(kFineSteps * grid.pitch()));
      Range range = isFine_ ? Range{at - reach, at + reach} : all;
      if (part.cluster != 0)
        range = range.within({clusterBoxes_[part.cluster].*min, clusterBoxes_[part.cluster].*max});
      range = range.legal(all);
      return grid.linesBetween(range.low, range.high);
    };
    return {along(model_.gridX, part.at.x, &Extents::xMin, &Extents::xMax),
            along(model_.gridY, part.at.y, &Extents::yMin, &Extents::yMax)};
  }

  /// Half of the jumps go less and less far while it cools, so that enough of them are worth it.
  Point plRandomPos(const PlComp& part) const {
    Window window = isFine_ ? windowOf(part) : windows_[part.id];
    if (!isFine_ && plRandom() % 2) {
      const auto near = [&](GridAxis::Lines& lines, const GridAxis& grid, int at) {
        const int line = rounded(at / grid.pitch()),
                  reach = std::max(int(reach_ / grid.pitch()), 2);
        const int first = std::clamp(line - reach, lines.first, lines.first + lines.count - 1);
        const int last = std::clamp(line + reach, first, lines.first + lines.count - 1);
        lines = {first, last - first + 1};
      };
      near(window.columns, model_.gridX, part.at.x);
      near(window.rows, model_.gridY, part.at.y);
    }
    return {model_.gridX.randomOf(window.columns), model_.gridY.randomOf(window.rows)};
  }

  PlComp& randomPart() { return model_.parts[model_.goals[plRandom() % model_.goals.size()]]; }

  void trial(int64_t temperature) {
    PlComp& part = randomPart();
    if (isSelection_ || isFine_ || !triesSwap(temperature / model_.scoreDivisor))
      return tryMove(part, temperature);
    PlComp& other = randomPart();
    if (other.id != part.id) plScoreSwap(part, other, temperature);
  }

  void tryMove(PlComp& part, int64_t temperature) {
    ++trials_;
    const Point from = part.at;
    int64_t allowed = drawTolerance(temperature) + ScoreCompOverlap(part) * overlapWeight() +
                      scores_.ScoreCompGroup(part);
    part.plMoveComp(plRandomPos(part));
    // One that has found no place where it fits still looks for the best of the others.
    const bool staysMisfit = isMisfit_[part.id] && !model_.plCompFits(part);
    allowed -= (scores_.crowding(part) + (staysMisfit ? kBrokenRule : 0)) * overlapWeight() +
               scores_.ScoreCompGroup(part);
    NetLenCache::Move move[] = {{part.id, from}};
    if (!lengths_.plScoreMoveNets(move, allowed) || !(staysMisfit || model_.plCompFits(part)))
      return part.plMoveComp(from);
    ++kept_;
    lengths_.keep();
    isMisfit_[part.id] = staysMisfit;
    scores_.settle(part);
  }

  void plScoreSwap(PlComp& a, PlComp& b, int64_t temperature) {
    const auto exchange = [&] {
      const Point place = a.at;
      a.plMoveComp(b.at);
      scores_.settle(a);
      b.plMoveComp(place);
      scores_.settle(b);
    };
    const auto spread = [&] { return scores_.ScoreCompGroup(a) + scores_.ScoreCompGroup(b); };
    int64_t allowed =
        drawTolerance(temperature) + ScoreCompOverlap(a) + ScoreCompOverlap(b) + spread();
    exchange();
    allowed -= scores_.settledCrowding(a) + scores_.settledCrowding(b) + spread();
    NetLenCache::Move moves[] = {{a.id, b.at}, {b.id, a.at}};
    if (!lengths_.plScoreMoveNets(moves, allowed) || !model_.plCompFits(a) || !model_.plCompFits(b))
      return exchange();
    lengths_.keep();
    isMisfit_[a.id] = isMisfit_[b.id] = false;
  }

  PlacerModel& model_;
  const bool isSelection_, quickLengths_;
  const Attempt attempt_;
  PartScores scores_;
  NetLenCache lengths_;
  std::vector<Extents> clusterBoxes_;  ///< by cluster: where its pads 1 may go
  std::vector<uint8_t> isMisfit_;      ///< by part
  std::vector<Window> windows_;        ///< by part, while it is not fine
  const double span_ = double(std::max(widthOf(model_.board), heightOf(model_.board)));
  double reach_ = span_;           ///< of a jump, either way
  int64_t trials_ = 0, kept_ = 0;  ///< since the last step
  bool isFine_ = false;
  int steps_ = 0, expectedSteps_ = 1, shownPercent_ = -1;
};

}  // namespace

namespace {

/// Few parts are placed in no time, and chance weighs more: the best of several attempts stays. A
/// quarter of them will do when one has left nothing on anything else.
int attemptsFor(const PlacerModel& model) {
  constexpr int kMostAttempts = 12, kPartsInAll = 160;
  return std::clamp(kPartsInAll / int(model.goals.size()), 1, kMostAttempts);
}

}  // namespace

int PlaceComponents(const Selection& selection, int moves, int cooling, int state) {
  if (!makesAttempts(moves)) return 0;
  PlacerModel model(selection);
  if (model.goals.empty()) return model.parts.size() > 1;
  GroupComponents(model);
  for (const int id : model.goals) model.moveToGroup(model.parts[id]);
  const bool isSelection = !selection.empty();
  const int attempts = isSelection ? 1 : attemptsFor(model);
  std::vector<Point> best;
  Annealer::Result bestResult{false, INT64_MAX};
  for (int i = 0; i < (bestResult.isClean ? attempts / 4 : attempts) && !host::interrupted(); ++i) {
    if (i > 0 && i == attempts / 3) model.dropMargins();
    Annealer annealer(model, isSelection, state & kPlacePassQuickLengths, {i, attempts});
    if (!isSelection) annealer.initCompPlace();
    const Annealer::Result result = annealer.SimAnnComp(moves, cooling);
    if (!result.isBetterThan(bestResult)) continue;
    bestResult = result;
    best.clear();
    for (const PlComp& part : model.parts) best.push_back(part.at);
  }
  for (size_t id = 1; id < best.size(); ++id) model.parts[id].plMoveComp(best[id]);
  if (!host::interrupted()) {
    PartScores scores(model);
    PlaceCaps(model, scores);
  }
  for (const int id : model.goals) model.PutCompInform(model.parts[id]);
  return 1;
}
