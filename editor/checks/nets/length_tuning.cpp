// Lengthens nets that are too short, with square meanders on their level and upright segments.
//
// A segment is cut at every pitch. The pieces between the cuts are then pushed out sideways, left
// and right in turn, step by step while length is missing and every clearance holds. Shallow
// meanders on many segments are tried first; they count only if they are enough.
#include "editor/base/host.h"
#include "editor/base/octant.h"
#include "editor/checks/checks.h"
#include "editor/checks/clean_up/angles.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/poured_joins.h"
#include "editor/checks/segment_meeting.h"
#include "editor/checks/trial.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"

namespace {

struct Depth {
  int stepsPerPitch, mostSteps;
  bool keepsAnyGain;
};
constexpr Depth kShallow{1, 2, false}, kDeep{2, 12, true};

/// Meanders one connection.
class Meanderer {
 public:
  Meanderer(int id, int deficit, const Depth& depth)
      : id_(id), route_(latestConn(id)), deficit_(deficit), depth_(depth) {}

  /// The connection with its meanders; nothing when it has no room for any.
  std::optional<Route> addMeanders();

 private:
  bool isShared(int segment) const;
  int pitchOf(const DbCrn& segment) const;
  int roomAtEnd(int corner, const DbCrn& segment, Point towards, int pitch) const;
  void meander(int segment);
  bool raiseBump(int first, Point side, int pitch);
  bool meanderTooClose(int first) const;

  const IndexedBoard board_;
  const int id_;
  Route route_;
  int deficit_;
  const Depth& depth_;
  bool hasGained_ = false;
};

std::optional<Route> Meanderer::addMeanders() {
  connReduce(&route_);
  // From the end, so that new corners do not shift the segments that are still to come.
  for (int segment = route_.last() - 1; segment >= 0 && deficit_ > 0; --segment) {
    const Point from = route_.at(segment), to = route_.at(segment + 1);
    const int layer = route_.corner[segment].layer;
    if (layer == 0 || !isRoutingLayer(layer) || isFixedSegment(route_, segment)) continue;
    if ((from.x == to.x) != (from.y == to.y) && !isShared(segment)) meander(segment);
  }
  if (!hasGained_) return std::nullopt;
  connReduce(&route_);
  return route_;
}

bool Meanderer::isShared(int segment) const {
  const Point from = route_.at(segment), to = route_.at(segment + 1);
  const int layer = route_.corner[segment].layer;
  MzGatherList near;
  MzQTreeGatherNear(from, to, kTrackClass, layer, 1, near);
  return std::ranges::any_of(near, [&](const UrObjEntry& entry) {
    if (entry.kind != kConnectionEntry || entry.id == id_ || entry.net != route_.net) return false;
    return std::ranges::any_of(segmentsOf(latestConn(entry.id)), [&](const DbCrn& other) {
      return other.layer == layer &&
             segIntersect(from, to, placeOf(other), placeOf((&other)[1])) == kSegsOverlap;
    });
  });
}

int Meanderer::pitchOf(const DbCrn& segment) const {
  const int64_t needed =
      int64_t{segment.width} + objSpacing(segment.layer, kTrackClass, route_.net, kTrackClass, 0);
  int64_t pitch = usableGrid();
  while (pitch <= needed) pitch *= 2;
  return clamped(pitch);
}

/// How far from that corner of the segment the meanders may begin: clear of its pad or via.
int Meanderer::roomAtEnd(int corner, const DbCrn& segment, Point towards, int pitch) const {
  const auto& clearance = MzLevTable[segment.layer].clearance[kTrackClass];
  const Point end = route_.at(corner);
  const int length = distance(end, towards), angle = segAngle(end, towards);
  const int component = corner == 0 ? route_.fromComp : corner == route_.last() ? route_.toComp : 0;
  const PadGeometry pad(component, corner == 0 ? route_.fromPin : route_.toPin, segment.layer);
  const int via = route_.corner[corner].via;
  const int viaRoom = via ? viaShape(via, segment.layer).radius + clearance[kViaClass] : 0;
  int room = pitch;
  while (room < length &&
         (room <= viaRoom || pad.pointInPad(stepped(end, angle, room), clearance[kPadClass])))
    room += pitch;
  return room;
}

void Meanderer::meander(int segment) {
  const DbCrn model = route_.corner[segment];
  const Point from = route_.at(segment), to = route_.at(segment + 1);
  const int pitch = pitchOf(model), angle = segAngle(from, to);
  const int start = roomAtEnd(segment, model, to, pitch);
  const int end = distance(from, to) - roomAtEnd(segment + 1, model, from, pitch);
  const int cuts =
      std::min((end - start) / pitch, (kMostCornersByInsertion - route_.cornerCount) / 2);
  if (cuts < 2) return;

  std::vector<DbCrn> pairs;
  for (int k = 0; k < cuts; ++k)
    pairs.insert(pairs.end(), 2, cornerLike(model, stepped(from, angle, start + k * pitch)));
  if (!replaceCorners(route_, segment + 1, 0, pairs)) return;
  const auto sideOf = [&](int k) {
    return turned({1, 0}, angle + (k % 2 ? -1 : 1) * kQuarterTurn);
  };
  for (int k = 0; k + 1 < cuts && deficit_ > 0; ++k)
    hasGained_ |= raiseBump(segment + 1 + 2 * k, sideOf(k), pitch);

  // Cuts that nothing has come of go again, to leave their room to other segments.
  for (int first = segment + 2 * cuts - 1; first > segment; first -= 2)
    if (route_.at(first) == route_.at(first + 1)) eraseCorners(route_, first, 2);
}

/// The bump has the corners `first` to `first + 3`; the inner two move.
bool Meanderer::raiseBump(int first, Point side, int pitch) {
  const auto raise = [&](int height) {
    for (const int corner : {first + 1, first + 2})
      route_.move(corner, moved(route_.at(corner), {side.x * height, side.y * height}));
  };
  int steps = 0;
  for (; steps < depth_.mostSteps; ++steps) {
    const int height = std::min(pitch / depth_.stepsPerPitch, (deficit_ + 1) / 2);
    if (height < 1) break;
    raise(height);
    if (meanderTooClose(first) || !CheckConnSpan({board_}, id_, &route_, first, first + 3)) {
      raise(-height);
      break;
    }
    deficit_ -= 2 * height;
  }
  return steps > 0;
}

/// To the tracks, vias and pads of its own net, which the router's checks let pass: the current
/// would take the short cut.
bool Meanderer::meanderTooClose(int first) const {
  const int layer = route_.corner[first].layer;
  const auto& clearance = MzLevTable[layer].clearance[kTrackClass];
  Extents box;
  for (int i = first; i < first + 3; ++i) extend(box, trackBox(route_, i));
  box = grown(box, MzLevTable[layer].rowMax[kTrackClass]);
  const auto isNear = [&](const std::optional<Figure>& other, int spacing) {
    for (int i = first; other && i < first + 3; ++i)
      if (isTooClose(signedGap(trackFigure(route_, i), *other), spacing)) return true;
    return false;
  };
  static std::vector<CopperPiece> pieces;
  const auto isNearCopperOf = [&](const DbConn& connection) {
    copperPieces(connection, 0, lastCorner(connection), pieces, &box);
    return std::ranges::any_of(pieces, [&](const CopperPiece& piece) {
      const bool isOfBump = &connection == &route_ && !piece.isVia() && piece.corner >= first - 1 &&
                            piece.corner <= first + 3;
      return !isOfBump &&
             isNear(pieceFigure(connection, piece, layer), clearance[piece.objClass()]);
    });
  };
  static MzGatherList near;
  MzQTreeGatherRect({box.xMin, box.yMin}, {box.xMax, box.yMax}, layer, near);
  return isNearCopperOf(route_) || std::ranges::any_of(near, [&](const UrObjEntry& entry) {
           if (entry.net != route_.net) return false;
           if (entry.kind == kPadEntry)
             return isNear(PlacedPad(latestComp(entry.id), entry.sub).figure(layer),
                           clearance[kPadClass]);
           return entry.kind == kConnectionEntry && entry.id != id_ &&
                  isNearCopperOf(latestConn(entry.id));
         });
}

bool isLongEnough(int net, double target) {
  return target - NetRoutedLength(net, 0) < lengthTolerance();
}

/// Whether the net has grown. It goes on to the very target: the check of a least length knows no
/// tolerance.
bool tuneNet(int net, double target, const Depth& depth) {
  const double before = NetRoutedLength(net, 0);
  if (before >= target || host::interrupted()) return false;
  const std::vector<int> connections = latestConnectionsOfNet(net);
  {
    EditLevel step;
    double length = before;
    for (const int id : connections) {
      if (length >= target) break;
      if (isProtected(latestConn(id))) continue;
      const std::optional<Route> longer =
          Meanderer(id, truncated(std::ceil(target - length)), depth).addMeanders();
      if (!longer || !keepsClearances(id, *longer) || !keepsJoins(id, *longer)) continue;
      install(id, *longer);
      length = NetRoutedLength(net, 0);
    }
    if (length > before && (depth.keepsAnyGain || isLongEnough(net, target))) {
      step.keep();
      return true;
    }
  }
  for (const int id : connections) MzQTreeReloadConn(id, &latestConn(id));
  return false;
}

/// Every net that is too short gets its turn at a depth before any gets the next.
void tuneGroup(std::vector<int> nets, double target) {
  std::erase_if(nets, [&](int net) { return isLongEnough(net, target); });
  for (const int net : nets) tuneNet(net, target, kShallow);
  for (const int net : nets) tuneNet(net, target, kDeep);
  for (const int net : nets) {
    while (tuneNet(net, target, kDeep)) {
    }
  }
}

}  // namespace

int NetLengthTune() {
  const BusyCursor busy;
  UClearKeyStates();
  const IndexedBoard board;
  PouredJoins joins;
  EditLevel step;
  for (int net = 1; net <= boardHeader().netCount; ++net)
    if (const int least = NetGetPtr(net)->minLength; least > 0) tuneGroup({net}, least);
  for (const auto& [group, nets] : matchedGroups()) tuneGroup(nets, longestOf(nets));
  joins.keep(step);
  return 1;
}
