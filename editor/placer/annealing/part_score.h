// What it costs that a part stands where it does, apart from the length of its nets.
#pragma once

#include <map>

#include "editor/base/box_grid.h"
#include "editor/placer/annealing/model.h"

constexpr int64_t kBrokenRule = 100000;
constexpr int64_t kPerArea = 100;  ///< for what two parts share

/// A part may be moved on trial and scored; the others meet it at its new place after `settle`.
class PartScores {
 public:
  explicit PartScores(const PlacerModel& model);

  void settle(const PlComp& part);

  /// For the area that it shares with others, and for keep-outs; a keep-in that holds it is a gain.
  /// Whether it fits the board is not asked.
  int64_t crowding(const PlComp& part) const;
  /// The same where it has settled. That is known without a search.
  int64_t settledCrowding(const PlComp& part) const { return withAreas(part, overlaps_[part.id]); }
  /// Whether no other part has its body where it has settled. Margins may meet.
  bool standsFree(const PlComp& part) const;
  /// For its distances from the rest of its group.
  int64_t ScoreCompGroup(const PlComp& part) const;

 private:
  struct Overlap {
    int part;
    int64_t score;
  };

  void enter(const PlComp& part);
  int64_t withAreas(const PlComp& part, std::span<const Overlap> overlaps) const;

  const PlacerModel& model_;
  BoxGrid grid_;
  std::vector<Extents> settled_;                ///< by part: its box in the grid
  std::vector<std::vector<Overlap>> overlaps_;  ///< by part: whom it overlaps there
  mutable std::vector<Overlap> met_;     ///< in the last search, which `settle` need not repeat
  mutable std::pair<int, Point> metBy_;  ///< the part, and where it stood
  std::vector<const AreaObs*> ruleAreas_;
  std::map<int, std::vector<int>> groups_;
};

/// Lets each movable part look for the place that is best for it.
void SettleParts(PlacerModel& model, PartScores& scores, bool quickly);

/// Sets each decoupling capacitor beside a chip that it serves, one to a chip.
void PlaceCaps(PlacerModel& model, PartScores& scores);
