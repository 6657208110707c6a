/*
 * Scores crowding from a grid of settled boxes and, for each part, a list of the neighbours it
 * overlaps with the score of each pair. A search for a part on trial fills met_, and settling
 * hands that result to the lists of both parts. A trial changes neither grid nor lists, so settle
 * must follow a move that stays, or others go on finding the old box. Rule areas are not in the
 * lists and are scored at each question.
 */
#include "editor/placer/annealing/part_score.h"

namespace {

constexpr int kSquaresPerPart = 3;  ///< the grid is asked far more often than it is changed

/// For two parts that share room. To lie on one that cannot give way is a broken rule, or a
/// test point would be covered sooner than the margin of a neighbour be touched.
int64_t overlapScore(const PlComp& a, const PlComp& b) {
  constexpr int64_t kPerCoveredArea = 1000;
  if (!a.sharesSideWith(b)) return 0;
  const bool isOneFixed = !a.movable || !b.movable;
  if (!isOneFixed && a.rooms.size() == 1 && b.rooms.size() == 1)
    return kPerArea * plBoxOverlap(a.box, b.box);
  const Point way = wayBetween(a.at, b.at);
  int64_t shared = 0, covered = 0;
  for (const PlRoom& mine : a.roomsBeside(b)) {
    for (const PlRoom& other : b.roomsBeside(a)) {
      const int64_t both =
          mine.layers & other.layers ? plBoxOverlap(mine.box, shifted(other.box, way)) : 0;
      if (both == 0) continue;
      shared += both;
      if (isOneFixed) covered += plBoxOverlap(mine.body(), shifted(other.body(), way));
    }
  }
  // With one part fixed, 50 shared and 10 of body on body, this is 100 * 50 + 100000 + 1000 * 10 =
  // 115000.
  return kPerArea * shared + (covered > 0 ? kBrokenRule + kPerCoveredArea * covered : 0);
}

}  // namespace

PartScores::PartScores(const PlacerModel& model)
    : model_(model),
      grid_(model.board, kSquaresPerPart * int(model.parts.size())),
      settled_(model.parts.size()),
      overlaps_(model.parts.size()) {
  for (const AreaObs& area : model.areas)
    if (area.isRuleArea()) ruleAreas_.push_back(&area);
  for (const PlComp& part : std::span(model.parts).subspan(1)) {
    if (part.group > 0) groups_[part.group].push_back(part.id);
    // The grid holds only the parts entered before this one, so a pair is met once, and enter
    // writes it into both lists.
    crowding(part);
    enter(part);
  }
}

void PartScores::enter(const PlComp& part) {
  grid_.add(settled_[part.id] = part.box, part.id);
  overlaps_[part.id] = met_;
  for (const Overlap& met : met_) overlaps_[met.part].push_back({part.id, met.score});
}

void PartScores::settle(const PlComp& part) {
  if (metBy_ != std::pair{part.id, part.at}) crowding(part);
  grid_.remove(settled_[part.id], part.id);
  // The old neighbours must forget the part before enter overwrites its own list, which tells who
  // they are.
  for (const Overlap& left : overlaps_[part.id])
    std::erase_if(overlaps_[left.part], [&](const Overlap& its) { return its.part == part.id; });
  enter(part);
  metBy_ = {};
}

int64_t PartScores::crowding(const PlComp& part) const {
  met_.clear();
  metBy_ = {part.id, part.at};
  grid_.visitOverlapping(part.box, [&](int id, const Extents&) {
    if (id == part.id) return;
    if (const int64_t score = overlapScore(part, model_.parts[id])) met_.push_back({id, score});
  });
  return withAreas(part, met_);
}

int64_t PartScores::withAreas(const PlComp& part, std::span<const Overlap> overlaps) const {
  int64_t score = 0;
  for (const Overlap& overlap : overlaps) score += overlap.score;
  for (const AreaObs* area : ruleAreas_) {
    const bool isBroken = area->isBrokenBy(part);
    // What gets past is a keep-out that is broken or a keep-in that holds the part. With overlaps
    // of 500 and one such keep-in the result is 500 - 100000 = -99500.
    if (isBroken == area->outline.isKeepIn() || !area->rules(part)) continue;
    if (isBroken) return score + kBrokenRule;
    score -= kBrokenRule;
  }
  return score;
}

bool PartScores::standsFree(const PlComp& part) const {
  return std::ranges::none_of(overlaps_[part.id], [&](const Overlap& met) {
    const PlComp& other = model_.parts[met.part];
    const Point way = wayBetween(part.at, other.at);
    return std::ranges::any_of(part.roomsBeside(other), [&](const PlRoom& mine) {
      return std::ranges::any_of(other.roomsBeside(part), [&](const PlRoom& its) {
        return (mine.layers & its.layers) && overlap(mine.body(), shifted(its.body(), way));
      });
    });
  });
}

int64_t PartScores::ScoreCompGroup(const PlComp& part) const {
  if (part.group < 1 || part.role == kCompDecoupler) return 0;
  int64_t spread = 0;
  // A group that had no part when the scores were built makes at throw, so groups must not change
  // afterwards.
  for (const int id : groups_.at(part.group)) {
    const Point other = model_.parts[id].at;
    spread += std::abs(other.x - part.at.x) + std::abs(other.y - part.at.y);
  }
  return 2 * spread;
}
