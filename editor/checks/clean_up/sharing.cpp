// Connections of one net share what copper they can: a via where two stand close together, and one
// track where two leave a pin side by side.
#include <utility>

#include "editor/checks/clean_up/clean_up.h"
#include "editor/clearances/board_index.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// ---------------------------------------------------------------------------------------- vias

constexpr int kNearInRadii = 2, kFarInRadii = 5;

bool isOrdinaryVia(const DbCrn& corner) { return corner.via && !hasTestPoint(corner); }

/// To the corner before or after it: the track changes layers there.
bool slideVia(Track& track, Route draft, int corner, int to, int padstack) {
  DbCrn &here = draft.corner[corner], &goal = draft.corner[to];
  const DbCrn& before = draft.corner[corner - 1];
  if (to == 0 || to == draft.last()) return false;
  if (goal.via && goal.via != padstack) return false;
  if (here.layer == 0 || before.layer == 0) return false;
  const DbCrn longer = to < corner ? here : before;
  DbCrn& between = draft.corner[std::min(corner, to)];
  between.layer = longer.layer, between.width = longer.width;
  here.via = 0, goal.via = uint8_t(padstack);
  return track.accept(draft, Track::kOnOwnVia);
}

/// Onto that one. Its tracks run on to there from the old place.
bool moveVia(Track& track, int corner, const DbCrn& target) {
  Route draft = track.route();
  const Point from = draft.at(corner), to = placeOf(target);
  for (const int beside : {corner - 1, corner + 1})
    if (draft.at(beside) == to) return slideVia(track, draft, corner, beside, target.via);
  if (draft.corner[corner].layer && !draft.split(corner, from)) return false;
  if (draft.corner[corner - 1].layer && !draft.split(corner++ - 1, from)) return false;
  draft.move(corner, to);
  draft.corner[corner].via = target.via;
  return track.accept(draft, Track::kOnOwnVia);
}

/// Another padstack would make a second hole there. Beside a locked via it is clear which of the
/// two gives way, if that one also reaches the planes and pours that this one may be there for.
bool maySharePadstack(int via, const DbCrn& target) {
  constexpr int kNoCopper = kLayerDocument | kLayerDrill | kLayerUnused;
  if (via == target.via) return true;
  if (!(target.flags & kCornerLocked) || !staysPut(target)) return false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!(LevGetPtr(layer)->flags & kNoCopper) && hasShapeOn(via, layer) &&
        !hasShapeOn(target.via, layer))
      return false;
  return true;
}

/// Brings vias of `other` to the target. The vias of a plane's net and the ends of fan-outs stand
/// where they are for a reason, and do not move far.
bool shareViasWith(const DbCrn& target, Track& other, bool isStrict) {
  const Route& route = other.route();
  bool changed = false;
  for (int j = 1; j < route.last(); ++j) {
    const DbCrn& via = route.corner[j];
    const bool isSame = placeOf(via) == placeOf(target) && via.via == target.via;
    if (!isOrdinaryVia(via) || isSame || staysPut(via)) continue;
    if (!maySharePadstack(via.via, target)) continue;
    if (isArc(route.corner[j - 1]) || isArc(route.corner[j + 1])) continue;
    const int radius = viaShape(via.via, via.layer      ? via.layer
                                         : target.layer ? target.layer
                                                        : 1)
                           .radius;
    const int limit =
        radius * (isStrict || !via.layer || !target.layer ? kNearInRadii : kFarInRadii);
    if (distance(placeOf(via), placeOf(target)) <= limit) changed |= moveVia(other, j, target);
  }
  return changed;
}

std::vector<int> connectionsNear(Point at, int net) {
  int radius = 0;
  for (int via = 1; via <= boardHeader().viaPadstackCount; ++via)
    radius = std::max(radius, viaReach(via));
  MzGatherList near;
  MzQTreeGatherNear(at, at, kViaClass, 0, kFarInRadii * radius, near);
  std::vector<int> ids;
  for (const UrObjEntry& entry : near)
    if (entry.kind == kConnectionEntry && entry.net == net) ids.push_back(entry.id);
  std::ranges::sort(ids);
  return ids;
}

// -------------------------------------------------------------------------------------- tracks

constexpr int kMostExtensions = 10;

bool isFreeCorner(const DbCrn& corner) { return !isArc(corner) && !staysPut(corner); }

bool hasCornerAt(const Route& route, Point at, int layer) {
  for (int i = 0; i <= route.last(); ++i) {
    const DbCrn& corner = route.corner[i];
    if (placeOf(corner) != at) continue;
    if (corner.via || corner.layer == layer || (i > 0 && route.corner[i - 1].layer == layer))
      return true;
  }
  return false;
}

std::optional<Point> contactOf(const Line& s, const Line& t) {
  if (!areWithin(boxAround(s.from, s.to), boxAround(t.from, t.to))) return std::nullopt;
  if (s.holds(t.to)) return t.to;
  if (t.holds(s.to)) return s.to;
  if (s.holds(t.from)) return t.from;
  if (t.holds(s.from)) return s.from;
  const std::optional<Point> at = crossingOn(s, t);
  return at && s.spans(*at) ? at : std::nullopt;
}

/// Two routes from one pin, with a corner in each at the last point that they have in common.
struct Fork {
  Route a, b;
  int inA = 0, inB = 0;  ///< that corner; 0: they part at the pin

  Fork(const Route& first, const Route& second) : a(first), b(second) {
    addCrossCorners();
    findCommonCorner();
  }

  void addCrossCorners() {
    for (int i = a.last(); i >= 1; --i) {
      const int layer = a.corner[i - 1].layer;
      if (layer == 0 || !isFreeCorner(a.corner[i]) || isArc(a.corner[i - 1])) continue;
      for (int j = b.last(); j >= 1; --j) {
        if (b.corner[j - 1].layer != layer || !isFreeCorner(b.corner[j])) continue;
        const auto at = contactOf({a.at(i - 1), a.at(i)}, {b.at(j - 1), b.at(j)});
        if (!at) continue;
        // A route without room for the corner has none in common with the other there.
        if (hasCornerAt(a, *at, layer) || a.split(i - 1, *at))
          if (hasCornerAt(b, *at, layer) || b.split(j - 1, *at)) return;
      }
    }
  }

  void findCommonCorner() {
    const auto layerAt = [](const Route& route, int i) {
      return i < route.last() && route.corner[i].layer ? route.corner[i].layer
                                                       : route.corner[i - 1].layer;
    };
    for (inA = a.last(); inA >= 1; --inA) {
      for (inB = b.last(); inB >= 1; --inB) {
        const DbCrn &p = a.corner[inA], &q = b.corner[inB];
        if (placeOf(p) != placeOf(q) || !isFreeCorner(p) || !isFreeCorner(q)) continue;
        if (p.via || q.via || (layerAt(a, inA) && layerAt(a, inA) == layerAt(b, inB))) return;
      }
    }
    inA = inB = 0;
  }
};

double lengthUpTo(const Route& route, int corner) {
  double length = 0;
  for (int i = 0; i < corner; i = nextCorner(route, i)) length += trackLength(route, i);
  return length;
}

/// `loser` up to its corner `end` becomes what `winner` is up to its own.
std::optional<Route> withWayOf(Route loser, int end, const Route& winner, int winnerEnd) {
  const auto isKept = [](const DbCrn& corner) { return staysPut(corner) || hasTestPoint(corner); };
  const auto way = cornersOf(winner).first(winnerEnd);
  if (std::ranges::any_of(cornersOf(loser).first(end), isKept)) return std::nullopt;
  if (!std::ranges::all_of(way, &DbCrn::layer)) return std::nullopt;
  // A via that the winner has there may serve both.
  if (!loser.corner[end].via && end < loser.last() && loser.corner[end].layer != way.back().layer)
    loser.corner[end].via = winner.corner[winnerEnd].via;
  if (!replaceCorners(loser, 0, end, way)) return std::nullopt;
  return loser;
}

/// Up to their last common point both take the shorter way.
void collapseShared(Track& a, Track& b, int level) {
  const Fork fork(a.route(), b.route());
  const auto runAlike = [](const DbCrn& p, const DbCrn& q) {
    return placeOf(p) == placeOf(q) && p.layer == q.layer;
  };
  if (std::ranges::equal(cornersOf(fork.a).first(fork.inA), cornersOf(fork.b).first(fork.inB),
                         runAlike))
    return;
  const std::optional<Route> newB = withWayOf(fork.b, fork.inB, fork.a, fork.inA);
  const std::optional<Route> newA =
      level == 1 ? withWayOf(fork.a, fork.inA, fork.b, fork.inB) : std::nullopt;
  const bool isBShorter = lengthUpTo(fork.b, fork.inB) < lengthUpTo(fork.a, fork.inA);
  if (newA && (isBShorter || !newB))
    a.accept(*newA, Track::kOwnNetSpacing);
  else if (newB)
    b.accept(*newB, Track::kOwnNetSpacing);
}

/// The route leaves the guide at a sharp angle at its corner `i`.
bool followOrthoGuide(const Line& guide, Track& track, Route draft, int i, int level) {
  const Line leaving{draft.at(i), draft.at(i + 1)};
  if (const Point foot = guide.foot(leaving.to); guide.spans(foot))
    return draft.split(i, foot) && track.accept(draft);
  if (Route doubled = draft;
      doubled.split(i, leaving.from) &&
      moveSegment(track, doubled, i + 1, wayBetween(guide.from, guide.to), level))
    return true;
  const auto back = crossingOn(Line::through(guide.to, guide.angle() + kQuarterTurn), leaving);
  return back && draft.split(i, *back) && draft.split(i, guide.to) && track.accept(draft);
}

/// It leaves at a right angle; it shall do so later.
bool followPerpGuide(const Line& guide, Track& track, Route draft, int i) {
  if (i + 2 > draft.last() || !vertexMovable(draft, i + 1, draft.corner[i].layer)) return false;
  const Line onward{draft.at(i + 1), draft.at(i + 2)};
  if (const Point foot = guide.foot(onward.to); guide.spans(foot)) {
    draft.move(i + 1, foot);
    return track.accept(draft);
  }
  const auto back = crossingOn(Line::through(guide.to, segAngle(guide.from, onward.from)), onward);
  if (!back) return false;
  draft.move(i + 1, *back);
  return draft.split(i, guide.to) && track.accept(draft);
}

/// Where they part at a right angle or less, one follows the other a little further.
bool extendShare(Track& a, Track& b, int level) {
  const Fork fork(a.route(), b.route());
  const int i = fork.inA, j = fork.inB;
  if (i == 0 || i == fork.a.last() || j == fork.b.last()) return false;
  const int layer = fork.a.corner[i].layer;
  if (layer == 0 || layer != fork.b.corner[j].layer || isArcPiece(fork.a, i)) return false;
  const Line ofA{fork.a.at(i), fork.a.at(i + 1)}, ofB{fork.b.at(j), fork.b.at(j + 1)};
  const int parting = dirDiff(ofA.from, ofA.to, ofB.to);
  if (parting == kQuarterTurn) {
    if (distance(ofA.from, ofA.to) >= distance(ofB.from, ofB.to))
      return followPerpGuide(ofA, b, fork.b, j);
    return level == 1 && followPerpGuide(ofB, a, fork.a, i);
  }
  if (!isAcute(parting)) return false;
  if (isOrthogonal(ofA.angle())) return followOrthoGuide(ofA, b, fork.b, j, level);
  return level == 1 && isOrthogonal(ofB.angle()) && followOrthoGuide(ofB, a, fork.a, i, level);
}

/// Turns them so that both start at a pin that they share, and at one point.
bool startTogether(Track& a, Track& b) {
  for (int turn = 0; turn < 4; ++turn) {
    const Route &p = a.route(), &q = b.route();
    if (p.fromComp && p.fromComp == q.fromComp && p.fromPin == q.fromPin) return p.at(0) == q.at(0);
    (turn % 2 ? a : b).reverse();
  }
  return false;
}

}  // namespace

bool sharedViasRule(Track& track, int level) {
  const Route reference = track.route();
  const bool isStrict = level > 1 || (NetGetPtr(reference.net)->flags & kNetPlaneLayers);
  bool changed = false;
  for (int i = 1; i < reference.last(); ++i) {
    const DbCrn& target = reference.corner[i];
    // Its own via may have gone to an earlier one meanwhile.
    const auto isTarget = [&](const DbCrn& c) { return c.via && placeOf(c) == placeOf(target); };
    if (!isOrdinaryVia(target) || std::ranges::none_of(cornersOf(track.route()), isTarget))
      continue;
    for (const int id : connectionsNear(placeOf(target), reference.net)) {
      if (id == track.id()) {
        changed |= shareViasWith(target, track, isStrict);
      } else if (!isLeftAlone(latestConn(id)) && areWithin(latestConn(id), reference)) {
        Track other(id);
        changed |= shareViasWith(target, other, isStrict);
      }
    }
  }
  return changed;
}

bool sharedTracksRule(Track& track, int level) {
  for (const int id : laterConnections(track)) {
    if (!ConnCommon(id, &track.route()) || dfmSkipConn(latestConn(id))) continue;
    Track other(id);
    if (!startTogether(track, other)) continue;
    collapseShared(track, other, level);
    for (int done = 0; done < kMostExtensions && extendShare(track, other, level);) ++done;
  }
  return false;
}
