// A run of segments on a jumper layer is a wire between two vias. Each is made straight, put on the
// jumper grid and brought to a length that its layer allows, by moving its ends.
#include "editor/base/host.h"
#include "editor/router/shove/push.h"

namespace {

constexpr int kMostMoves = 2000;

/// A copy of the path, and the corners at which one of its jumpers begins and ends.
struct Jumper {
  DbConn path;
  int first, last;
  bool transposed = false;

  Jumper(const DbConn& from, int first, int last) : first(first), last(last) {
    ConnCpy(&path, &from);
  }
  Jumper(const Jumper& other) { *this = other; }
  Jumper& operator=(const Jumper& other) {
    ConnCpy(&path, &other.path);
    first = other.first, last = other.last, transposed = other.transposed;
    return *this;
  }

  DbCrn& start() { return path.corner[first]; }
  DbCrn& end() { return path.corner[last]; }

  void transpose() {
    transposeCorners(path);
    transposed = !transposed;
  }
  void reverse() {
    ConnReverse(&path);
    first = lastCorner(path) - std::exchange(last, lastCorner(path) - first);
  }
  void pullStraight() {
    eraseCorners(path, first + 1, last - first - 1);
    last = first + 1;
  }
};

int jumperGrid() {
  const int viaGrid = boardHeader().viaGrid;
  return viaGrid > 0 ? viaGrid : std::max(UrState.grid / 2, 1);
}

/// Makes room for the jumper's start on its way along x.
bool shoveVia(Shove& shove, Jumper& jumper, int x) {
  const DbCrn& corner = jumper.start();
  if (jumper.first == 0) return false;
  if (!corner.via) return jumper.path.corner[jumper.first - 1].layer == 0;
  const Plane plane{corner.layer, jumper.transposed};
  if (!viaMayStand(corner.via, plane.flip(Point{x, corner.y}), jumper.path.net)) return false;
  const int dir = signOf(x - corner.x), stride = std::max(UrState.grid / 2, 1);
  for (int reached = corner.x; reached != x;) {
    reached += dir * std::min(stride, (x - reached) * dir);
    if (!pushForVia(shove, corner.via, {reached, corner.y}, plane.transposed, dir, MzGoal.objIndex))
      return false;
  }
  return true;
}

/// To the next line of the jumper grid; the tracks on both sides of the via follow with a jog.
bool moveStart(Shove& shove, Jumper& jumper, int dir) {
  const DbCrn old = jumper.start();
  const int grid = jumperGrid();
  DbCrn shifted = old;
  shifted.x = dir > 0 ? roundedDown(old.x, grid) + grid : roundedUp(old.x, grid) - grid;
  if (!shoveVia(shove, jumper, shifted.x)) return false;
  const DbCrn before = cornerLike(jumper.path.corner[jumper.first - 1], placeOf(old));
  if (!replaceCorners(jumper.path, jumper.first, 1,
                      {before, shifted, cornerLike(old, placeOf(old))}))
    return false;
  jumper.first += 1;
  jumper.last += 2;
  return true;
}

/// Moves the ends in turn until `wanted`, asked with either end as the start, is 0: else it gives
/// the direction for that start.
template <class Wish>
bool moveEnds(Shove& shove, Jumper& jumper, Wish wanted) {
  bool stuck[2] = {};
  int moves = 0, dir = 0;
  for (; moves < kMostMoves && !(stuck[0] && stuck[1]) && (dir = wanted(jumper)); ++moves) {
    const int side = moves % 2;
    const bool ratherTheOther = !jumper.start().via && jumper.end().via && !stuck[!side] &&
                                jumper.start().x % jumperGrid() == 0;
    if (!stuck[side] && !ratherTheOther) stuck[side] = !moveStart(shove, jumper, dir);
    jumper.reverse();
  }
  const bool done = wanted(jumper) == 0;
  if (moves % 2) jumper.reverse();
  return done;
}

bool makeVert(Shove& shove, Jumper& jumper) {
  const auto towardTheOtherEnd = [](Jumper& j) {
    const int apart = j.end().x - j.start().x;
    return apart != 0 ? signOf(apart) : int{j.start().x % jumperGrid() != 0};
  };
  if (!moveEnds(shove, jumper, towardTheOtherEnd)) return false;
  if (!isFree({jumper.start().layer, jumper.transposed}, placeOf(jumper.start()),
              placeOf(jumper.end()), jumper.start().width / 2, MzGoal.objIndex))
    return false;
  jumper.pullStraight();
  return true;
}

/// For a straight jumper along x: the nearest allowed length that is longer, or shorter.
bool adjustLength(Shove& shove, Jumper& jumper, bool longer) {
  const int length = std::abs(jumper.end().x - jumper.start().x);
  const std::vector<int> allowed = jumperLengths(jumper.start().layer);
  if (length == 0 || allowed.empty()) return true;
  std::optional<int> aim;
  for (const int candidate : allowed) {
    if (longer ? candidate < length : candidate > length) continue;
    if (!aim || std::abs(candidate - length) < std::abs(*aim - length)) aim = candidate;
  }
  if (!aim || (*aim != length && *aim % jumperGrid() != 0)) return false;

  const auto towardTheAim = [&](Jumper& j) {
    const int way = j.end().x - j.start().x;
    return signOf(way) * signOf(std::abs(way) - *aim);
  };
  if (!moveEnds(shove, jumper, towardTheAim)) return false;
  jumper.pullStraight();
  return true;
}

/// Does `change` to a copy in a level of its own, and takes both over when it works.
template <class Change>
bool attempt(Jumper& jumper, Change change) {
  Jumper copy = jumper;
  Trial trial;
  if (!change(copy)) return false;
  trial.keep();
  jumper = copy;
  return true;
}

bool orientationIsAllowed(const DbCrn& start, const DbCrn& end) {
  const int rules = LevGetPtr(start.layer)->flags;
  const bool noLevel = rules & kLayerNoHorizontalJumpers,
             noUpright = rules & kLayerNoVerticalJumpers;
  return !(noLevel && noUpright) && !(noUpright && start.x == end.x) &&
         !(noLevel && start.y == end.y);
}

/// `last` follows the jumper's end.
bool clearOneJumper(Shove& shove, DbConn& path, int first, int& last) {
  Jumper jumper(path, first, last);
  const Point way = wayBetween(placeOf(jumper.start()), placeOf(jumper.end()));
  if (std::abs(way.y) < std::abs(way.x)) jumper.transpose();

  Trial trial;
  const auto straighten = [&](Jumper& copy) { return makeVert(shove, copy); };
  bool straight = attempt(jumper, straighten);
  if (!straight) {
    jumper.transpose();
    straight = attempt(jumper, straighten);
  }
  if (straight) {
    jumper.transpose();
    for (const bool longer : {false, true}) {
      if (attempt(jumper, [&](Jumper& copy) { return adjustLength(shove, copy, longer); })) break;
    }
  }
  if (jumper.transposed) jumper.transpose();
  if (!orientationIsAllowed(jumper.start(), jumper.end())) return false;
  trial.keep();
  ConnCpy(&path, &jumper.path);
  last = jumper.last;
  return true;
}

void closeCellsAround(const DbCrn& start, const DbCrn& end) {
  constexpr int kMargin = 3;
  const CellBox cells =
      CellBox::between(cellOf(placeOf(start)), cellOf(placeOf(end))).grown(kMargin);
  if (start.via) ViaAreaMark(cells, start.via, kViaFailed);
  closeCells(cells, start.layer, cellCodes(kCellTooTight));
}

}  // namespace

bool ClearAllJumpers(Shove& shove, DbConn& path) {
  shove.built.cornerCount = 0;
  for (int first = 0, last = 0; first < lastCorner(path) && !shove.failed; first = last) {
    const int layer = path.corner[first].layer;
    for (last = first + 1; last < lastCorner(path) && path.corner[last].layer == layer;) ++last;
    const DbCrn start = path.corner[first], end = path.corner[last];
    if (!isJumperLayer(layer) || isHeld(start) || isHeld(end)) continue;
    if (!innerCells().holds(cellOf(placeOf(start))) || !innerCells().holds(cellOf(placeOf(end))))
      continue;
    ConnCpy(&shove.reference, &path);
    if (host::interrupted()) {
      shove.failed = true;
    } else if (!clearOneJumper(shove, path, first, last)) {
      closeCellsAround(start, end);
      shove.failed = true;
    }
  }
  if (Shove::takesAnything()) shove.failed = false;
  return !shove.failed;
}
