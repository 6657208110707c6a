/*
 * Rates routes by penalties, where lower is better: how a track leaves its pad, and how straight
 * and regular the whole connection runs. Exits at either end are brought into one form of at most
 * three corners seen from the pad, so a single scoring function serves both. The search for
 * directions blocked by neighbours feeds that score and is also open to callers choosing an exit.
 */
#include "editor/router/tidy/scores.h"

#include <array>

#include "editor/edits/connection_corners.h"
#include "editor/router/room.h"
#include "zibdb/lengths.h"

namespace {

constexpr int kZigZag = 100;
constexpr int kBadJumper = 20'000'000;
constexpr int kViaOffGrid = 10'000'000;

constexpr int kExitTowardNeighbour = 100;
constexpr int kAwkwardSecondSegment = 200;
constexpr int kCornerAtPad = 10'000;
// Outweighs all other exit penalties together, which reach 20,300 at most.
constexpr int kForbiddenExit = 100'000;

int64_t jumperScore(const DbCrn* corner) {
  const int length = DistPointPoint(corner[0].x, corner[0].y, corner[1].x, corner[1].y);
  const bool oddLength = !isJumperLength(corner->layer, length);
  // A missing via at either end and a wrong length each cost the full penalty: a length of 300
  // with one via missing scores 600 + 20,000,000.
  return 2 * int64_t{length} + int64_t{kBadJumper} * (!corner[0].via + !corner[1].via + oddLength);
}

/// The distance to the first pad, obstacle or text of another net; above `limit` when there is
/// none.
int rayClearance(Point from, int layer, Point direction, int net, int limit) {
  ObjList found;
  for (int gone = UrState.grid; gone <= limit; gone += UrState.grid) {
    ObjMapGetBlock(moved(from, {direction.x * gone, direction.y * gone}), layer, found);
    for (const int index : found) {
      const UrObjEntry& entry = UrObj(index);
      if (entry.net == net) continue;
      // Obstacles and texts are known only to the grid step at which they were met, whereas a pad
      // gives the distance to its centre.
      if (entry.kind == kObstacleEntry || entry.kind == kTextEntry) return gone;
      if (entry.kind != kPadEntry) continue;
      DbSymPad pad;
      SymGetPadIdx(entry.id, entry.sub, &pad);
      return DistPointPoint(from.x, from.y, pad.x, pad.y);
    }
  }
  return limit + 1;
}

/// The first corners of a route, seen from one of its ends.
struct Exit {
  int component, pin, net;
  int count = 0;
  DbCrn corner[3];
};

/// Whether corner `k` lies so far out that the track does not graze the pad when it turns there.
bool exitSegmentClear(const Exit& exit, int k) {
  // Segments that do not exist or run on other than routing layers cannot graze the pad.
  if (k >= exit.count || !carriesTracks(exit.corner[k - 1].layer)) return true;
  const DbCrn &before = exit.corner[k - 1], &corner = exit.corner[k];
  DbSymPad pad;
  PadRect rect;
  CompPadLoc(exit.component, exit.pin, before.layer, &pad, &rect);
  if (rect.shape == kShapeNone) return false;
  const int room = before.width / 2 + clearanceOn(before.layer, kTrackClass, kPadClass);
  if (rect.angle != 0)
    return DistPntPad(exit.component, exit.pin, before.layer, corner.x, corner.y) >= room;
  const int width = rect.xMax - rect.xMin, height = rect.yMax - rect.yMin;
  // An oblong pad must be left along its longer axis. With a pad of 100 by 200 and a room of 100,
  // the corner must share the pad's x and lie at least 200 from its centre.
  if ((height > width && corner.x != pad.x) || (width > height && corner.y != pad.y)) return false;
  return DistPointPoint(pad.x, pad.y, corner.x, corner.y) >= room + std::max(width, height) / 2;
}

int scoreOf(const Exit& exit) {
  const DbCrn* const corner = exit.corner;
  if (exit.component < 1 || exit.count < 2 || !carriesTracks(corner->layer)) return 0;
  const int allowed = padExitDirs(exit.component, exit.pin, corner->layer);
  const int direction = exitDirection(corner[1].x - corner[0].x, corner[1].y - corner[0].y);
  int score = 0;
  if (!(direction & allowed)) {
    score = kForbiddenExit;
  } else if ((direction & kOrthogonal) &&
             (direction & blockedExitDirs(placeOf(*corner), corner->layer, exit.net))) {
    score = kExitTowardNeighbour;
  }
  // The second segment matters only if the track turns while still close to the pad.
  if (exitSegmentClear(exit, 1)) return score;

  score += kCornerAtPad;
  if (exit.count < 3) return score;
  const int second = exitDirection(corner[2].x - corner[1].x, corner[2].y - corner[1].y);
  const bool oneAxis = allowed == (kUp | kDown) || allowed == (kLeft | kRight);
  if (!(allowed & ~kOrthogonal) && (second & ~kOrthogonal)) score += kAwkwardSecondSegment;
  if (oneAxis && (second & kOrthogonal & ~allowed)) score += kAwkwardSecondSegment;
  // On a pad that allows only up and down, a short way up and then right scores 10,000 + 200, and
  // 10,000 more if the next corner is still too close.
  return exitSegmentClear(exit, 2) ? score : score + kCornerAtPad;
}

}  // namespace

int nearDistance() { return lengthOfInches(0.15); }

// Reads corner[1] as well, so it must not be called on the last corner. On an upright layer a way
// of (30, 200) counts 30. Layer 0 is tested first and never indexes layerDirection.
int64_t runAcrossLayer(const DbCrn* corner) {
  const bool runsUpright =
      corner->layer == 0 || UrState.strategy.layerDirection[corner->layer] < 50;
  const Point way = wayBetween(placeOf(corner[0]), placeOf(corner[1]));
  return std::abs(int64_t{runsUpright ? way.x : way.y});
}

int64_t connStraightScore(const DbConn& route) {
  const int viaGrid = boardHeader().viaGrid;
  int64_t score = 0;
  int slantBefore = 0;
  for (int i = 0; i < lastCorner(route); ++i) {
    const DbCrn* const corner = route.corner + i;
    score += runAcrossLayer(corner);
    if (corner->layer != 0 && corner->layer == corner[1].layer) {
      const int slant = signOf(corner[1].x - corner->x) * signOf(corner[1].y - corner->y);
      // Two slants in a row with opposite signs, such as (30, 30) and then (30, -30). A straight
      // segment between them resets the slant and is no zigzag.
      if (slant * slantBefore < 0) score += kZigZag;
      slantBefore = slant;
    }
    if (UrState.anyLayerFlag8 && isJumperLayer(corner->layer)) score += jumperScore(corner);
    // Only inner corners are tested, and a grid of zero must be ruled out before the remainder is
    // taken.
    if (i > 0 && corner->via && viaGrid > 0 && (corner->x % viaGrid || corner->y % viaGrid))
      score += kViaOffGrid;
  }
  return score;
}

int exitScore(const DbConn& route) {
  Exit exit{route.fromComp, route.fromPin, route.net, std::min<int>(route.cornerCount, 3), {}};
  std::copy_n(route.corner, exit.count, exit.corner);
  return scoreOf(exit);
}

int endExitScore(const DbConn& route) {
  Exit exit{route.toComp, route.toPin, route.net, std::min<int>(route.cornerCount, 3), {}};
  // A corner's layer and width belong to the segment that leaves it, so seen from the end they
  // come from the corner before. With five corners, the places are 4, 3, 2 and the attributes
  // those of 3, 2, 1.
  for (int k = 0, i = lastCorner(route); k < exit.count; ++k, --i)
    exit.corner[k] = cornerLike(route.corner[std::max(i - 1, 0)], placeOf(route.corner[i]));
  return scoreOf(exit);
}

int blockedExitDirs(Point at, int layer, int net) {
  const int limit = nearDistance();
  std::array<std::pair<int, int>, 4> rays;  // how far, and where to
  auto ray = rays.begin();
  for (const Point way : {Point{0, 1}, {1, 0}, {0, -1}, {-1, 0}})
    *ray++ = {rayClearance(at, layer, way, net, limit), exitDirection(way.x, way.y)};
  std::ranges::sort(rays);
  int blocked = 0;
  for (const auto& [distance, direction] : rays) {
    // Blocks the two nearest directions and those tied with the second. For 50, 120, 200 and 300,
    // all below the limit, only the first two are blocked, which leaves the roomier ones open.
    if (distance < limit && distance <= rays[1].first) blocked |= direction;
  }
  return blocked;
}
