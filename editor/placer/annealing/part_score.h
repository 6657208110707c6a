// What it costs that a part stands where it does, apart from the length of its nets.
#pragma once

#include <map>

#include "editor/base/box_grid.h"
#include "editor/placer/annealing/model.h"

constexpr int64_t kBrokenRule = 100000;

/// A part may be moved on trial and scored; the others meet it at its new place after `settle`.
class PartScores {
 public:
  explicit PartScores(const PlacerModel& model);

  void settle(const PlComp& part);

  /// For the area that it shares with others, and for keep-outs; a keep-in that holds it is a gain.
  /// Whether it fits the board is not asked.
  int64_t crowding(const PlComp& part) const;
  /// The same, and more when it does not fit.
  int64_t ScoreCompOverlap(const PlComp& part) const {
    return crowding(part) + (model_.plCompFits(part) ? 0 : kBrokenRule);
  }
  /// For its distances from the rest of its group.
  int64_t ScoreCompGroup(const PlComp& part) const;

 private:
  const PlacerModel& model_;
  BoxGrid grid_;
  std::vector<Extents> settled_;  ///< by part: its box in the grid
  std::vector<const AreaObs*> ruleAreas_;
  std::map<int, std::vector<int>> groups_;
};

/// Sets each decoupling capacitor beside a chip that it serves, one to a chip.
void PlaceCaps(PlacerModel& model, PartScores& scores);
