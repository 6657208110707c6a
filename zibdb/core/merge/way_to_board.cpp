/*
 * Finds the offset that takes places of a file to the board, after scaling them to the board's
 * unit. For a copy, parts and drawings known on both sides vote for the way they have gone. The
 * way between the two datums is the fallback.
 */
#include "zibdb/core/merge/way_to_board.h"

#include <algorithm>
#include <map>
#include <utility>

#include "zibdb/board_tables.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/lengths.h"

double unitOfFile(const dbView& inFile) {
  const dbView& board = boardHeader();
  const bool isSame = inFile.baseUnitInches == 0 || isSameUnit(unitOf(inFile), unitOf(board));
  // A file in 0.001 inch on a board in 0.00001 inch gives 100. A file that names no unit counts as
  // having the board's.
  return isSame ? 1 : inFile.baseUnitInches / board.baseUnitInches;
}

Point wayToBoard(const FileScope& file, const Counterparts& known) {
  const dbView &inFile = file.version(), &board = boardHeader();
  const auto wayOf = [unit = unitOfFile(inFile)](Point inFile, Point onBoard) {
    return wayBetween({rounded(inFile.x * unit), rounded(inFile.y * unit)}, onBoard);
  };
  const Point ofDatum = wayOf({inFile.datumX, inFile.datumY}, {board.datumX, board.datumY});
  if (!file.isCopy()) return ofDatum;
  std::map<std::pair<int, int>, int> ofUnmoved, ofMoved;  // how many things have gone each way
  const auto add = [&](int32_t uid, Aspect place, Point at, Point onBoard) {
    const Changed change = file.changeOf(uid, uid, place);
    const Point way = wayOf(at, onBoard);
    ++(change.onBoard || change.inFile ? ofMoved : ofUnmoved)[{way.x, way.y}];
  };
  for (size_t i = 1; i < known.parts.size(); ++i) {
    const FilePart& part = file.parts()[i];
    const int id = known.parts[i].id;
    // Parts that were matched by something other than their uid have no vote.
    if (id != 0 && CompGetPtr(id)->uid == part.uid)
      add(part.uid, kPlace, part.at, {CompGetPtr(id)->x, CompGetPtr(id)->y});
  }
  for (const auto& [uid, at] : file.drawings())
    if (const int id = ObsFindUID(uid); id != 0)
      add(uid, kBoardShape, at, placeOf(ObsGetPtr(id)->corner[0]));

  // Moved things count only if nothing has stayed in place.
  const bool isAllMoved = ofUnmoved.empty();
  int things = 0, most = 0;
  Point way = ofDatum;
  for (const auto& [to, count] : isAllMoved ? ofMoved : ofUnmoved) {
    things += count;
    // Of ways with equal counts the first in the map's order wins.
    if (count > most) most = count, way = {to.first, to.second};
  }
  // Moved things need more than half of the votes: 5 of 9 will do, 4 of 8 will not. With no votes
  // at all, 0 > 0 fails and the datum decides.
  const bool isKnown = !isAllMoved || 2 * most > things;
  // A way that differs by mere rounding gives way to that of the datums.
  return isKnown && !isSamePlace(way, ofDatum) ? way : ofDatum;
}
