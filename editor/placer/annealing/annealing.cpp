#include "editor/placer/annealing/annealing.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "messages/placer.h"
#include "zibdb.h"

namespace {

constexpr int kHighestDraw = 32767;
constexpr int kStepsPerUnit = 512;  ///< of the table, for each 1 of delta / temperature
constexpr int kSteps = 8 * kStepsPerUnit;

/// A change passes step i when the draw is below about exp(-i / kStepsPerUnit) of the highest. The
/// table is kept the other way round: for each draw, how many steps it passes.
std::vector<int16_t> PlInitTestTable() {
  std::vector<int16_t> steps(kHighestDraw + 1);
  for (int i = 1; i <= kSteps; ++i)
    std::fill_n(steps.begin(), kHighestDraw / int(std::exp(double(i) / kStepsPerUnit)), i);
  return steps;
}

}  // namespace

int plRandom() {
  static uint64_t state = 1;
  state = state * 6364136223846793005u + 1442695040888963407u;
  return int(state >> 49);  // the high bits of such a generator are its good ones
}

bool triesSwap(int64_t temperature) { return temperature < 10 && plRandom() < kHighestDraw / 10; }

int64_t drawTolerance(int64_t temperature) {
  static const std::vector<int16_t> stepsPassed = PlInitTestTable();
  if (temperature <= 1) return 0;
  const double refused = double(temperature) * stepsPassed[plRandom()] / kStepsPerUnit;
  return std::max<int64_t>(int64_t(refused) - 1, 0);
}

bool plAcceptTest(int64_t delta, int64_t temperature) {
  if (delta <= 0) return true;
  return delta / (kSteps / kStepsPerUnit) < temperature && delta <= drawTolerance(temperature);
}

double plCoolCoef(int percent) {
  if (percent >= 100) return 0.99;
  return percent <= 50 ? std::max(percent, 0) * 0.9 / 50 : 1 - (100 - percent) * (1 - 0.9) / 50;
}

int64_t cooled(int64_t temperature, double coefficient) {
  return std::max<int64_t>(std::min(int64_t(double(temperature) * coefficient), temperature - 1),
                           0);
}

bool makesAttempts(int moves) {
  if (moves <= 0) host::tell(LangStr(texts::annealing::kNoAttempts));
  return moves > 0;
}
