#include "editor/placer/annealing/part_score.h"

PartScores::PartScores(const PlacerModel& model)
    : model_(model), grid_(model.board, int(model.parts.size())), settled_(model.parts.size()) {
  for (const PlComp& part : std::span(model.parts).subspan(1)) {
    grid_.add(settled_[part.id] = part.box, part.id);
    if (part.group > 0) groups_[part.group].push_back(part.id);
  }
  for (const AreaObs& area : model.areas)
    if (area.isRuleArea()) ruleAreas_.push_back(&area);
}

void PartScores::settle(const PlComp& part) {
  grid_.remove(settled_[part.id], part.id);
  grid_.add(settled_[part.id] = part.box, part.id);
}

int64_t PartScores::crowding(const PlComp& part) const {
  constexpr int64_t kPerArea = 100;
  int64_t score = 0;
  grid_.visitOverlapping(part.box, [&](int other, const Extents& box) {
    if (other != part.id && part.sharesSideWith(model_.parts[other]))
      score += kPerArea * plBoxOverlap(part.box, box);
  });
  for (const AreaObs* area : ruleAreas_) {
    const bool isBroken = area->isBrokenBy(part.box);
    if (isBroken == area->outline.isKeepIn() || !area->rules(part)) continue;
    if (isBroken) return score + kBrokenRule;
    score -= kBrokenRule;
  }
  return score;
}

int64_t PartScores::ScoreCompGroup(const PlComp& part) const {
  if (part.group < 1 || part.role == kCompDecoupler) return 0;
  int64_t spread = 0;
  for (const int id : groups_.at(part.group)) {
    const Point other = model_.parts[id].at;
    spread += std::abs(other.x - part.at.x) + std::abs(other.y - part.at.y);
  }
  return 2 * spread;
}
