#include "zibdb/core/merge/way_to_board.h"

#include <algorithm>
#include <vector>

#include "zibdb/board_tables.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/lengths.h"

double unitOfFile(const dbView& inFile) {
  const dbView& board = boardHeader();
  const bool isSame = inFile.baseUnitInches == 0 || isSameUnit(unitOf(inFile), unitOf(board));
  return isSame ? 1 : inFile.baseUnitInches / board.baseUnitInches;
}

Point wayToBoard(const FileScope& file, const Counterparts& known) {
  const dbView &inFile = file.version(), &board = boardHeader();
  const auto wayOf = [unit = unitOfFile(inFile)](Point inFile, Point onBoard) {
    return wayBetween({rounded(inFile.x * unit), rounded(inFile.y * unit)}, onBoard);
  };
  const Point ofDatum = wayOf({inFile.datumX, inFile.datumY}, {board.datumX, board.datumY});
  if (!file.isCopy()) return ofDatum;
  std::vector<Point> ofParts, ofDrawings;
  for (size_t i = 1; i < known.parts.size(); ++i)
    if (const int id = known.parts[i].id; id != 0)
      ofParts.push_back(wayOf(file.parts()[i].at, {CompGetPtr(id)->x, CompGetPtr(id)->y}));
  for (const auto& [uid, at] : file.drawings())
    if (const int id = ObsFindUID(uid); id != 0)
      ofDrawings.push_back(wayOf(at, placeOf(ObsGetPtr(id)->corner[0])));

  const auto countAlong = [](const std::vector<Point>& ways, Point way) {
    return std::ranges::count_if(ways, [&](Point other) { return isSamePlace(other, way); });
  };
  if (countAlong(ofParts, ofDatum) + countAlong(ofDrawings, ofDatum) > 0) return ofDatum;
  const auto partsAlong = [&](Point way) { return countAlong(ofParts, way); };
  const auto best = std::ranges::max_element(ofDrawings, {}, partsAlong);  // parts move alone, too
  return best != ofDrawings.end() && partsAlong(*best) > 0 ? *best : ofDatum;
}
