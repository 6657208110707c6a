// A track should leave its pad from the centre, straight, and away from the other pads of its part.
// Where it does not, its first segment gets a bend, or else a stub is put before it.
#include <array>
#include <map>
#include <unordered_map>

#include "editor/checks/clean_up/clean_up.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

/// Bit k allows the direction of k eighths of a turn.
enum Compass : int { kEast = 0x01, kNorth = 0x04, kWest = 0x10, kSouth = 0x40, kAllRound = 0xFF };
constexpr int kAcross = kEast | kWest, kUpright = kNorth | kSouth;

constexpr int kMostTries = 4;
constexpr int kFewestPadsInRows = 4;

struct Exits {
  int compass = kAllRound;
  int step = kEighth;

  bool allows(int angle) const { return angle % step == 0 && (compass >> angle / kEighth & 1); }
  /// The nearest direction, then the one on its other side.
  std::array<int, 2> around(int angle) const {
    const int down = angle / step * step, up = (down + step) % kFullTurn;
    return angle - down >= step / 2 ? std::array{up, down} : std::array{down, up};
  }
};

// ---------------------------------------------------------------------------- rows and columns

struct Row {
  int pads = 0, low = INT_MAX, high = INT_MIN;

  void add(int place) { ++pads, low = std::min(low, place), high = std::max(high, place); }
};

struct PadRows {
  std::map<int, Row> columns, rows;  ///< by x, by y
};
std::unordered_map<int, PadRows> padRows;  ///< by component

const PadRows& rowsOf(int component) {
  const auto [known, isNew] = padRows.try_emplace(component);
  for (int pin = isNew ? padCountOf(latestComp(component)) : 0; pin >= 1; --pin) {
    const Point at = PlacedPad(latestComp(component), pin).at;
    known->second.columns[at.x].add(at.y);
    known->second.rows[at.y].add(at.x);
  }
  return known->second;
}

/// Where a track may leave a pad because of its row, or column, in the part: outwards from an
/// outermost row, to both sides from one of more than two pads, and lengthways at the row's ends.
int openingsIn(const std::map<int, Row>& rows, int row, int place, std::array<int, 2> sideways,
               std::array<int, 2> lengthways) {
  const Row& own = rows.at(row);
  const int both = own.pads > 2 ? sideways[0] | sideways[1] : 0;
  return (row == rows.begin()->first ? sideways[0] | both : 0) |
         (row == rows.rbegin()->first ? sideways[1] | both : 0) |
         (place == own.low ? lengthways[0] : 0) | (place == own.high ? lengthways[1] : 0);
}

int padCompass(int component, const PadGeometry& pad) {
  if (padCountOf(latestComp(component)) < kFewestPadsInRows || (pad.flags & kPadAnyDirection))
    return kAcross | kUpright;
  const bool isTall = pad.box.yMax - pad.box.yMin > pad.box.xMax - pad.box.xMin;
  const PadRows& all = rowsOf(component);
  const Point at = pad.centre;
  return (isTall ? kUpright : kAcross) |
         openingsIn(all.columns, at.x, at.y, {kWest, kEast}, {kSouth, kNorth}) |
         openingsIn(all.rows, at.y, at.x, {kSouth, kNorth}, {kWest, kEast});
}

Exits exitsOf(int component, const PadGeometry& pad) {
  return pad.form == PadGeometry::kLong ? Exits{padCompass(component, pad), kQuarterTurn} : Exits{};
}

// ------------------------------------------------------------------------------- the from end

PadGeometry padAtStart(const Route& route) {
  return {route.fromComp, route.fromPin, route.corner[0].layer};
}

/// Whether the track could as well run straight past this corner: no via, and the same layer.
bool isPlainBend(const Route& route, int corner) {
  return corner < route.last() && !route.corner[corner].via &&
         route.corner[corner].layer == route.corner[0].layer;
}

/// The last bend on the pad, before any via; 0 none.
int lastBendOnPad(const Route& route, const PadGeometry& pad, bool withWidth) {
  int found = 0;
  for (int i = 1; isPlainBend(route, i); ++i)
    if (!isArc(route.corner[i]) &&
        pad.pointInPad(route.at(i), withWidth ? route.corner[i].width : 0))
      found = i;
  return found;
}

bool leavesAskew(const Route& route, const PadGeometry& pad) {
  return pad.form != PadGeometry::kNone && isOrthogonal(pad.rotation) &&
         !exitsOf(route.fromComp, pad).allows(segAngle(route.at(0), route.at(1)));
}

bool startsBadly(const Route& route) {
  const PadGeometry pad = padAtStart(route);
  return lastBendOnPad(route, pad, false) ||
         (pad.form != PadGeometry::kRound && leavesAskew(route, pad));
}

/// The direction in which a track that has left at `exit` comes back to the end of segment `i`.
int directionOfReturn(const Route& route, int i, int exit) {
  const bool goesOn = i + 2 <= route.last() && route.corner[i + 1].layer == route.corner[i].layer;
  const int onward = goesOn ? segAngle(route.at(i + 1), route.at(i + 2)) : exit + kQuarterTurn;
  if (!areParallel(onward, exit)) return onward;
  const Point way = wayBetween(route.at(i), route.at(i + 1));
  const int axis = std::abs(way.x) >= std::abs(way.y) ? 0 : kQuarterTurn;
  return areParallel(axis, exit) ? exit + kQuarterTurn : axis;
}

bool exitPadAtAngle(Track& track, Route draft, int i, int exit, const PadGeometry& pad) {
  const std::optional<Point> bend =
      crossing(Line::through(draft.at(i), exit),
               Line::through(draft.at(i + 1), directionOfReturn(draft, i, exit)));
  if (!bend || pad.pointInPad(*bend, 0)) return false;
  if (*bend != draft.at(i) && segAngle(draft.at(i), *bend) != exit) return false;  // it lies behind
  if (*bend == pad.centre || !draft.split(i, *bend)) return false;
  if (i > 0 && isAcute(dirDiff(draft.at(i), draft.at(i - 1), *bend))) return false;
  return track.accept(draft);
}

bool exitPad(Track& track, const Route& draft, int i, Exits exits, const PadGeometry& pad) {
  return std::ranges::any_of(exits.around(segAngle(draft.at(i), draft.at(i + 1))), [&](int exit) {
    return exits.allows(exit) && exitPadAtAngle(track, draft, i, exit, pad);
  });
}

/// Leads the track straight out of the pad first, to a new corner so far `beyond` its edge.
bool insertionExit(Track& track, const Route& route, Exits exits, const PadGeometry& pad,
                   int beyond) {
  const int halfWidth = (pad.box.xMax - pad.box.xMin) / 2,
            halfHeight = (pad.box.yMax - pad.box.yMin) / 2;
  return std::ranges::any_of(exits.around(segAngle(route.at(0), route.at(1))), [&](int exit) {
    const int toEdge = !isOrthogonal(exit) ? truncated(halfWidth * std::numbers::sqrt2)
                       : exit % kHalf      ? halfHeight
                                           : halfWidth;
    Route draft = route;
    return exits.allows(exit) && draft.split(0, stepped(route.at(0), exit, toEdge + beyond)) &&
           exitPad(track, draft, 1, {}, pad);
  });
}

/// Tries again without the first bend, until it succeeds or no bend can go.
template <class Try>
bool withFewerBends(Route draft, Try attempt) {
  for (int tries = 0; tries < kMostTries; ++tries) {
    if (attempt(draft)) return true;
    if (!isPlainBend(draft, 1)) break;
    eraseCorners(draft, 1);
  }
  return false;
}

bool cleanSource(Track& track) {
  const PadGeometry pad = padAtStart(track.route());
  Route direct = track.route();
  eraseCorners(direct, 1, lastBendOnPad(direct, pad, true));
  if (!leavesAskew(direct, pad)) return false;
  const Exits exits = exitsOf(direct.fromComp, pad);
  const int width = direct.corner[0].width;
  return withFewerBends(direct,
                        [&](const Route& draft) { return exitPad(track, draft, 0, exits, pad); }) ||
         withFewerBends(track.route(), [&](const Route& draft) {
           return insertionExit(track, draft, exits, pad, 2 * width) ||
                  insertionExit(track, draft, exits, pad, width / 2);
         });
}

}  // namespace

bool padExitBad(const Route& route) {
  if (startsBadly(route)) return true;
  Route backwards = route;
  ConnReverse(&backwards);
  return startsBadly(backwards);
}

void forgetPadRows() { padRows.clear(); }

bool padExitPass(Track& track, int) {
  if (dfmSkipConn(track.route())) return false;
  cleanSource(track);
  track.reverse();
  cleanSource(track);
  return false;
}
