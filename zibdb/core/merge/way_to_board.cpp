#include "zibdb/core/merge/way_to_board.h"

#include <algorithm>
#include <vector>

#include "zibdb/board_tables.h"
#include "zibdb/core/merge/counterparts.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"

std::optional<SamePlace> placeInBoth(const FileScope& file, const Counterparts& known) {
  if (!file.isCopy()) return {};
  const dbView &inFile = file.version(), &board = boardHeader();
  const double unit = inFile.baseUnitInches / board.baseUnitInches;
  const auto wayOf = [unit](const SamePlace& place) {
    return wayBetween({rounded(place.inFile.x * unit), rounded(place.inFile.y * unit)},
                      place.onBoard);
  };
  const Point ofDatum = wayOf({{inFile.datumX, inFile.datumY}, {board.datumX, board.datumY}});
  std::vector<SamePlace> drawings;
  std::vector<Point> waysOfParts;
  for (size_t i = 1; i < known.parts.size(); ++i)
    if (const int id = known.parts[i].id; id != 0)
      waysOfParts.push_back(wayOf({file.parts()[i].at, {CompGetPtr(id)->x, CompGetPtr(id)->y}}));
  for (const auto& [uid, at] : file.drawings())
    if (const int id = ObsFindUID(uid); id != 0)
      drawings.push_back({at, placeOf(ObsGetPtr(id)->corner[0])});

  const auto partsAlong = [&](Point way) {
    return std::ranges::count_if(waysOfParts, [&](Point other) { return isSamePlace(other, way); });
  };
  const auto goesWithDatum = [&](const SamePlace& drawing) {
    return isSamePlace(wayOf(drawing), ofDatum);
  };
  if (partsAlong(ofDatum) > 0 || std::ranges::any_of(drawings, goesWithDatum)) return {};
  // Parts alone may have moved together.
  const auto there = std::ranges::max_element(
      drawings, {}, [&](const SamePlace& drawing) { return partsAlong(wayOf(drawing)); });
  const bool isKnown = there != drawings.end() && partsAlong(wayOf(*there)) > 0;
  return isKnown ? std::optional(*there) : std::nullopt;
}
