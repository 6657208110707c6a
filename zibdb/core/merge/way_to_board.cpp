#include "zibdb/core/merge/way_to_board.h"

#include <algorithm>

#include "zibdb/core/merge/rounding.h"

void WayToBoard::readHeader(const dbView& ofFile) {
  const dbView& board = boardHeader();
  unit_ = ofFile.baseUnitInches / board.baseUnitInches;
  ofDatum_ = wayOf({{ofFile.datumX, ofFile.datumY}, {board.datumX, board.datumY}});
}

Point WayToBoard::inUnitsOfBoard(Point inFile) const {
  return {rounded(inFile.x * unit_), rounded(inFile.y * unit_)};
}

Point WayToBoard::wayOf(const SamePlace& place) const {
  return wayBetween(inUnitsOfBoard(place.inFile), place.onBoard);
}

Point WayToBoard::get() const {
  const std::optional<SamePlace> place = unlikeDatum();
  return place ? wayOf(*place) : ofDatum_;
}

std::optional<SamePlace> WayToBoard::unlikeDatum() const {
  const auto partsAt = [&](Point way) {
    return std::ranges::count_if(
        parts_, [&](const SamePlace& part) { return isSamePlace(wayOf(part), way); });
  };
  const auto goWithDatum = [&](const SamePlace& drawing) {
    return isSamePlace(wayOf(drawing), ofDatum_);
  };
  if (partsAt(ofDatum_) > 0 || std::ranges::any_of(drawings_, goWithDatum)) return {};
  // Parts alone may have moved together.
  const auto partsAlong = [&](const SamePlace& drawing) { return partsAt(wayOf(drawing)); };
  const auto there = std::ranges::max_element(drawings_, {}, partsAlong);
  const bool isKnown = there != drawings_.end() && partsAlong(*there) > 0;
  return isKnown ? std::optional(*there) : std::nullopt;
}
