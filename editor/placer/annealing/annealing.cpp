#include "editor/placer/annealing/annealing.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int kHighestDraw = 32767;
constexpr int kStepsPerUnit = 512;  ///< of the table, for each 1 of delta / temperature

/// About exp(-delta / temperature), as a draw that must not be reached.
const auto kAcceptance = [] {
  std::array<int, 8 * kStepsPerUnit> table;
  for (size_t i = 0; i < table.size(); ++i)
    table[i] = kHighestDraw / int(std::exp(double(i + 1) / kStepsPerUnit));
  return table;
}();

}  // namespace

int plRandom() {
  static uint64_t state = 1;
  state = state * 6364136223846793005u + 1442695040888963407u;
  return int(state >> 49);  // the high bits of such a generator are its good ones
}

bool triesSwap(int64_t temperature) { return temperature < 10 && plRandom() < kHighestDraw / 10; }

bool plAcceptTest(int64_t delta, int64_t temperature) {
  if (delta <= 0) return true;
  if (!hasChance(delta, temperature)) return false;
  const auto step = size_t(double(delta) * kStepsPerUnit / double(temperature));
  return plRandom() < kAcceptance[std::min(step, kAcceptance.size() - 1)];
}

double plCoolCoef(int percent) {
  if (percent >= 100) return 0.99;
  return percent <= 50 ? std::max(percent, 0) * 0.9 / 50 : 1 - (100 - percent) * (1 - 0.9) / 50;
}

int64_t cooled(int64_t temperature, double coefficient) {
  return std::max<int64_t>(std::min(int64_t(double(temperature) * coefficient), temperature - 1),
                           0);
}
