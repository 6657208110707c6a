// Simulated annealing, as the three annealers share it.
//
// Random changes are tried and scored. One that does no harm is kept; one that does is kept now and
// then, the more rarely the greater the harm and the lower the temperature. The temperature falls
// step by step; at 0 the search goes on until it stops gaining.
#pragma once

#include <cstdint>

#include "editor/base/host.h"

/// 0 to 32767. Every process draws the same numbers, so a placement can be repeated.
int plRandom();
/// About one time in ten, and only when it has become cold: whether to try a swap for a move.
bool triesSwap(int64_t temperature);

/// Whether to keep a change that adds `delta` to the score. It draws only when chance decides.
bool plAcceptTest(int64_t delta, int64_t temperature);
/// The same chance, drawn beforehand: the most that a change may add and be kept. Who knows it can
/// stop scoring a change that is beyond it.
int64_t drawTolerance(int64_t temperature);

/// What is left of the temperature after a step, for a strategy's percentage.
double plCoolCoef(int percent);
int64_t cooled(int64_t temperature, double coefficient);

/// False for a pass that makes none, after telling where to set them: it must leave all parts where
/// they are, as nothing would take them away again from where chance puts them.
bool makesAttempts(int moves);

struct Schedule {
  int64_t temperature = 0;
  int cooling = 0;  ///< percent
  int64_t trialsPerStep = 0;
  int mostColdSteps = 20;
  int64_t coldest = 0;  ///< below it no change matters: from there it falls to 0
};

/// `trial(temperature)` tries one change. `total()` counts the score anew, once before the first
/// step and once after each. False when Escape has ended it.
template <class Trial, class Total>
bool anneal(const Schedule& schedule, Trial trial, Total total) {
  constexpr int kMostStalls = 3, kTrialsBetweenPolls = 64;
  const double coefficient = plCoolCoef(schedule.cooling);
  int64_t temperature = schedule.temperature > 0 ? schedule.temperature : 0;
  auto before = total();
  for (int coldSteps = 0, stalls = 0;
       stalls <= kMostStalls && coldSteps <= schedule.mostColdSteps;) {
    for (int64_t i = 0; i < schedule.trialsPerStep; ++i) {
      if (i % kTrialsBetweenPolls == 0 && host::interrupted()) return false;
      trial(temperature);
    }
    const auto after = total();
    if (temperature == 0) {
      ++coldSteps;
      stalls = after < before ? 0 : stalls + 1;
    }
    before = after;
    temperature = cooled(temperature, coefficient);
    if (temperature < schedule.coldest) temperature = 0;
  }
  return true;
}
