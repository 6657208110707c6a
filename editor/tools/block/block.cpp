#include "editor/tools/block/block.h"

#include <map>

#include "editor/sheets/sheets.h"
#include "editor/tools/common/holding.h"
#include "editor/tools/common/new_corner.h"
#include "editor/tools/components/picking.h"
#include "editor/tools/obstacles/outlines.h"

using namespace tools;

namespace {

/// A corner of a connection, with the segment that begins there.
struct Piece {
  DbCrn corner;
  Point carried;  ///< where the block has taken the corner
  bool isTaken = false;
};
using Track = std::vector<Piece>;

struct Block {
  std::map<int, Track> tracks;  ///< by connection
  Extents box;
  Point pivot;
  Point pending;  ///< what a large block has moved without its records
};
Block block;

constexpr size_t kMostDrawn = 1500;  ///< records; of more only the box follows the pointer

Track trackOf(const DbConn& connection) {
  Track track;
  for (const DbCrn& corner : cornersOf(connection)) track.push_back({corner, placeOf(corner)});
  return track;
}

// ---------------------------------------------------------------- selecting

bool mayTake(const DbCrn& segment) {
  return segment.layer != 0 && (prefs.blockSelectLocked || !(segment.flags & kCornerLocked)) &&
         (prefs.blockSelectInvisible || LevelIsVisible(segment.layer, 0));
}
bool mayTake(const DbComp& component) {
  return !(component.flags & kCompNotPlaced) &&
         (prefs.blockSelectLocked || !(component.flags & (kCompLocked | kCompFixed))) &&
         (prefs.blockSelectInvisible || CompPickVisible(&component));
}
bool mayTake(const DbObs& obstacle) {
  return obstacle.owner == 0 && !(obstacle.flags & kObsNotInExtents) &&
         (prefs.blockSelectInvisible ||
          (LevelIsVisible(obstacle.layer, 1) && ObsPickValid(&obstacle)));
}
bool mayTake(const DbText& text) {
  return text.owner == 0 && !(text.flags & kTextNotInExtents) &&
         (prefs.blockSelectInvisible || (LevelIsVisible(text.layer, 1) && TextPickValid(&text)));
}

struct Region {
  const DbObs* outline;
  bool has(Point p) const { return !outline || IntPointPoly(p.x, p.y, outline); }
  bool has(const Extents& b) const {
    return has(Point{b.xMin, b.yMin}) && has(Point{b.xMax, b.yMin}) && has(Point{b.xMin, b.yMax}) &&
           has(Point{b.xMax, b.yMax});
  }

  /// Where the segment crosses the outline, from `a` on.
  std::vector<Point> crossings(Point a, Point b) const {
    std::vector<Point> found;
    for (const DbCrn* c = outline->corner; c + 1 < outline->corner + outline->cornerCount; ++c) {
      Point at;
      if (DistSegSeg(a.x, a.y, b.x, b.y, c->x, c->y, c[1].x, c[1].y) == 0 &&
          IntSegSeg(&at.x, &at.y, a.x, a.y, b.x, b.y, c->x, c->y, c[1].x, c[1].y) && at != a &&
          at != b)
        found.push_back(at);
    }
    std::ranges::sort(found, {}, [=](Point p) { return distance(a, p); });
    return found;
  }
};

Track cutAtOutline(const Track& whole, const Region& region) {
  Track cut;
  for (size_t i = 0; i < whole.size(); ++i) {
    const DbCrn& from = whole[i].corner;
    cut.push_back(whole[i]);
    if (i + 1 == whole.size() || !mayTake(from) || isArc(from) || isArc(whole[i + 1].corner))
      continue;
    for (const Point at : region.crossings(placeOf(from), whole[i + 1].carried))
      cut.push_back({newCorner(at, from.width, from.layer), at});
  }
  return cut;
}

/// The routed segments around that one, as first and end.
std::pair<int, int> runAround(const Track& track, int segment) {
  int first = segment, end = segment + 1;
  while (first > 0 && track[first - 1].corner.layer != 0) --first;
  while (end + 1 < int(track.size()) && track[end].corner.layer != 0) ++end;
  return {first, end};
}

void takeTrack(int id, const Region& region, bool breakTracks) {
  Track track = trackOf(*ConnGetPtr(id));
  if (breakTracks) track = cutAtOutline(track, region);
  const int segments = int(track.size()) - 1;
  for (int i = 0; i < segments; ++i) {
    const int next = i + (isArc(track[i + 1].corner) && i + 1 < segments ? 2 : 1);
    const Point a = track[i].carried, b = track[next].carried;
    const bool inside = breakTracks ? region.has(Point{middle(a.x, b.x), middle(a.y, b.y)})
                                    : region.has(a) && region.has(b);
    track[i].isTaken = track[next - 1].isTaken = inside && mayTake(track[i].corner);
    i = next - 1;
  }
  for (int i = 0; i < segments && !breakTracks; ++i) {  // a run is taken whole or not at all
    if (track[i].corner.layer == 0) continue;
    const std::span run(track.begin() + i, track.begin() + runAround(track, i).second);
    if (!std::ranges::all_of(run, &Piece::isTaken))
      for (Piece& piece : run) piece.isTaken = false;
    i += int(run.size()) - 1;
  }
  if (std::ranges::any_of(track, &Piece::isTaken)) block.tracks[id] = std::move(track);
}

template <class Record>
void takeRecords(int kind, const Region& region) {
  const Scratch<Record> record;
  for (int id = 1; id <= recordCount(kind); ++id) {
    KindGet(kind, id, record.get());
    if (region.has(extentsOf(*record)) && mayTake(*record)) BlockAddItem(kind, id);
  }
}

void measure() {
  block.box = {};
  const auto addAll = [&]<class Record>(int kind, const Record*) {
    for (const AltView& entry : editEntries(kind))
      if (isSelected(entry)) include(block.box, extentsOf(recordOf<Record>(entry)));
  };
  addAll(kKindComponent, static_cast<DbComp*>(nullptr));
  addAll(kKindObstacle, static_cast<DbObs*>(nullptr));
  addAll(kKindText, static_cast<DbText*>(nullptr));
  for (const auto& [id, track] : block.tracks)
    for (size_t i = 0; i + 1 < track.size(); ++i)
      if (track[i].isTaken) block.box.add(track[i].carried), block.box.add(track[i + 1].carried);
}

/// On the grid, so that what is on it stays there through quarter turns.
void findPivot() {
  measure();
  const int grid = std::max(Ui->gridX, 1);
  const Point centre = isEmpty(block.box) ? Point{} : centreOf(block.box);
  block.pivot = {centre.x / grid * grid, centre.y / grid * grid};
}

// ---------------------------------------------------------------- moving

/// Turns all about the pivot, and brings the records where the block has moved.
void settle(int angle = 0) {
  const Point way = std::exchange(block.pending, {}), pivot = block.pivot;
  if (way == Point{} && angle == 0) return;
  const auto carry = [=](Point p) { return moved(turnedAbout(p, pivot, angle), way); };
  const Point origin = carry({});
  changeSelected<DbComp>(kKindComponent, [&](DbComp& part, const AltView& entry) {
    moveComponent(part, wayBetween({part.x, part.y}, carry({part.x, part.y})));
    if (angle == 0 || part.freeVia & kFreeViaOrTestPoint) return;
    part.rotation = int16_t(normalisedAngle(part.rotation + angle));
    CompExtentsFromAlt(entry.id, &part);
  });
  changeSelected<DbObs>(kKindObstacle, [&](DbObs& obstacle, const AltView&) {
    ObsRotate(&obstacle, origin.x, origin.y, angle);
  });
  changeSelected<DbText>(kKindText, [&](DbText& text, const AltView&) {
    TextRotate(&text, origin.x, origin.y, angle);
    text.rotation = int16_t(normalisedAngle(text.rotation));
  });
  for (auto& [id, track] : block.tracks)
    for (Piece& piece : track) piece.carried = carry(piece.carried);
  block.pivot = moved(pivot, way);
  AltInvalidatePours(0);
  measure();
}

// ---------------------------------------------------------------- putting tracks back

/// The corners of a connection, made from its end and its routed segments.
class Route {
 public:
  explicit Route(const DbCrn& first, Point start) : corners{newCorner(start, first.width)} {}

  void add(DbCrn from, Point start, const DbCrn& to, Point end) {
    reach(start);
    moveTo(from, placeOf(corners.back()));
    corners.back() = from;
    corners.push_back(
        {end.x, end.y, from.width, to.via, 0, int16_t(to.flags & kCornerLocked), 0, 0});
  }

  /// By an unrouted segment, unless only rounding lies between.
  void reach(Point place) {
    constexpr int kRounding = 3;
    if (distance(placeOf(corners.back()), place) > kRounding)
      corners.push_back(newCorner(place, corners.back().width));
  }

  std::vector<DbCrn> corners;
};

bool isMoved(int component) { return component != 0 && AltGetObj(kKindComponent, component); }

/// Whether the connection has another shape now.
bool rebuild(DbConn& connection, const Track& track) {
  const auto placeIn = [&](size_t segment, size_t corner) {
    return track[segment].isTaken ? track[corner].carried : placeOf(track[corner].corner);
  };
  const auto endOf = [&](int16_t& component, int16_t& pin, Point free) {
    if (isMoved(component) &&
        AltLoadPtr(AltGetObj(kKindComponent, component))->view.flags & kAltDeleted)
      component = pin = 0;
    return component != 0 ? padPlace(component, pin) : free;
  };
  const size_t last = track.size() - 1;
  const Point start = endOf(connection.fromComp, connection.fromPin, placeIn(0, 0));
  const Point end = endOf(connection.toComp, connection.toPin, placeIn(last - 1, last));
  Route route(track[0].corner, start);
  for (size_t i = 0; i < last; ++i)
    if (track[i].corner.layer != 0)
      route.add(track[i].corner, placeIn(i, i), track[i + 1].corner, placeIn(i, i + 1));
  route.reach(end);
  if (route.corners.size() == 1) route.corners.push_back(route.corners[0]);
  moveTo(route.corners.back(), end);
  if (route.corners.size() > kMaxCorners) return unrouteConnection(connection), true;
  const int before = std::exchange(connection.cornerCount, int16_t(route.corners.size()));
  std::ranges::copy(route.corners, connection.corner);
  return before != connection.cornerCount || !isMoved(connection.fromComp) ||
         !isMoved(connection.toComp);
}

// ---------------------------------------------------------------- single objects

struct Hit {
  int kind = 0, id = 0, segment = 0;
  int score = pickRadius() + 2;

  void offer(int away, int layer, int ofKind, int ofId, int ofSegment = 0) {
    constexpr int kOtherLayer = 2;
    if (layer != 0 && layer != Ui->layer) away += kOtherLayer;
    if (away < score) score = away, kind = ofKind, id = ofId, segment = ofSegment;
  }
};

Hit drawingAtPointer() {
  Hit hit;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const auto segments = segmentsOf(*ConnGetPtr(id));
    for (const DbCrn& c : segments)
      if (!isArc(c) && !isArc((&c)[1]) && mayTake(c))
        hit.offer(DistPointSeg(Ui->mouseX, Ui->mouseY, c.x, c.y, (&c)[1].x, (&c)[1].y), c.layer,
                  kKindConnection, id, int(&c - segments.data()));
  }
  const ScratchObs obstacle;
  for (int id = 1; hit.kind != kKindConnection && id <= boardHeader().obstacleCount; ++id) {
    AltGet(kKindObstacle, id, obstacle.get());
    for (int i = 0; i + 1 < obstacle->cornerCount && mayTake(*obstacle); ++i)
      hit.offer(distanceToPiece(*obstacle, i, pointer()), obstacle->layer, kKindObstacle, id);
  }
  if (hit.kind != 0) return hit;
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    DbText t;
    AltGet(kKindText, id, &t);
    if (mayTake(t))
      hit.offer(DistPointRect(Ui->mouseX, Ui->mouseY, t.xMin, t.yMin, t.xMax, t.yMax), t.layer,
                kKindText, id);
  }
  return hit;
}

}  // namespace

void BlockCreateMasterFP() {
  block = {};
  openEdit();
}

void BlockRemoveMasterFP() { block = {}; }

int BlockCreate(const DbObs* outline, bool breakTracks) {
  const Region region{outline};
  takeRecords<DbComp>(kKindComponent, region);
  takeRecords<DbObs>(kKindObstacle, region);
  takeRecords<DbText>(kKindText, region);
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    takeTrack(id, region, breakTracks && outline);
  findPivot();
  return !isEmpty(block.box);
}

void BlockAddItem(int kind, int id, int segment, bool breakTracks) {
  if (kind == kKindConnection) {
    Track& track = block.tracks.try_emplace(id, trackOf(*ConnGetPtr(id))).first->second;
    const auto [first, end] =
        breakTracks ? std::pair{segment, segment + 1} : runAround(track, segment);
    for (int i = first; i < end; ++i) track[i].isTaken = true;
    return;
  }
  const ScratchSym record;
  AltGet(kind, id, record.get());
  AltLoadPtr(pickRecord(kind, id, record.get()).index)->view.flags &= ~kAltContext;
}

void BlockRemoveItem(int kind, int id) {
  AltLoadPtr(AltGetObj(kind, id))->view.flags |= kAltContext;
}

int blockPick() {
  settle();
  Hit hit{kKindComponent, componentAtPointer().component};
  if (hit.id == 0 || !mayTake(latestComponent(hit.id))) hit = drawingAtPointer();
  if (hit.id == 0) return 0;
  const int entry = AltGetObj(hit.kind, hit.id);
  if (entry != 0 && isSelected(AltLoadPtr(entry)->view))
    BlockRemoveItem(hit.kind, hit.id);
  else
    BlockAddItem(hit.kind, hit.id, hit.segment, prefs.blockBreakTracks);
  findPivot();
  return 1;
}

void blockShift(Point way) { block.pending = moved(block.pending, way); }

void blockTurn() { settle(NextRotation(0)); }

void blockLock() {
  UpSetSelFlag(cmd::kLock);
  for (auto& [id, track] : block.tracks)
    for (Piece& piece : track)
      if (piece.isTaken) piece.corner.flags |= kCornerLocked;
}

void blockDelete() {
  for (int index = 1; index <= AltGetMax(); ++index)
    if (AltView& entry = AltLoadPtr(index)->view; isSelected(entry)) entry.flags |= kAltDeleted;
  for (auto& [id, track] : block.tracks)
    for (Piece& piece : track)
      if (std::exchange(piece.isTaken, false)) piece.corner.layer = 0;
}

void drawBlock(int mode) {
  if (mode == kDrawGhost && AltGetMax() + block.tracks.size() > kMostDrawn) {
    const Point low = moved({block.box.xMin, block.box.yMin}, block.pending);
    const Point high = moved({block.box.xMax, block.box.yMax}, block.pending);
    return DrawRectColor(low.x, low.y, high.x, high.y, kPaletteWhite, mode);
  }
  settle();
  DrawAlt(mode);
  const ScratchConn part;
  for (const auto& [id, track] : block.tracks) {
    ConnGet(id, part.get());
    for (size_t i = 0; i + 1 < track.size(); ++i) {
      if (!track[i].isTaken || isArc(track[i].corner)) continue;
      part->cornerCount = isArc(track[i + 1].corner) && i + 2 < track.size() ? 3 : 2;
      for (int k = 0; k < part->cornerCount; ++k)
        moveTo(part->corner[k] = track[i + k].corner, track[i + k].carried);
      mode == kDrawGhost ? DrawOneConn(part.get())
                         : DrawConnPart(part.get(), mode == kDrawErase, 0, part->cornerCount - 1,
                                        mode == kDrawHighlight);
    }
  }
}

std::set<int> BlockRevert() {
  settle();
  std::set<int> torn;
  const ScratchConn connection;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    ConnGet(id, connection.get());
    const auto taken = block.tracks.find(id);
    const bool isTaken = taken != block.tracks.end();
    if (connection->cornerCount < 2 ||
        !(isTaken || isMoved(connection->fromComp) || isMoved(connection->toComp)))
      continue;
    if (rebuild(*connection, isTaken ? taken->second : trackOf(*connection)))
      torn.insert(connection->net);
    AltPut(kKindConnection, id, 0, connection.get());
  }
  return torn;
}
