// Tracks run level, upright or at 45 degrees, and meet at no angle sharper than a right one:
// etchant stays in sharp corners.
#include "editor/checks/clean_up/clean_up.h"
#include "zibdb/copper.h"

namespace {

// Whole-number division rounds down to a multiple of a quarter turn: 100 degrees gives 90.
int quadrantOf(int angle) { return angle / kQuarterTurn * kQuarterTurn; }

// A segment takes its layer from the corner it starts at, and layer 0 means that it is not routed.
bool isFreeSegment(const Route& route, int segment) {
  return route.corner[segment].layer != 0 && !isArcPiece(route, segment) &&
         !staysPut(route.corner[segment]);
}

// -------------------------------------------------------------------------- segments at any angle

bool makeOctilinear(Track& track, int segment) {
  const Point a = track.route().at(segment), b = track.route().at(segment + 1);
  const int angle = segAngle(a, b);
  if (angle % kEighth == 0) return false;
  // The diagonal lies in the segment's own quadrant, and the axis is the one nearest to the
  // segment. At 30 degrees they are 45 and 0, at 60 degrees 45 and 90.
  const int diagonal = quadrantOf(angle) + kEighth, axis = quadrantOf(angle + kEighth);
  const Elbows elbows = elbowsOf(a, b);
  // In order of preference: diagonal first and then level or upright, the same two the other way
  // round, and last the right-angled elbows.
  const std::optional<Point> bends[] = {
      crossing(Line::through(a, diagonal), Line::through(b, axis)),
      crossing(Line::through(a, axis), Line::through(b, diagonal)), elbows.left, elbows.right};
  // Stops at the first bend that is accepted. Each try starts from a fresh copy, so a refused
  // draft leaves no trace in the next.
  return std::ranges::any_of(bends, [&](const std::optional<Point>& bend) {
    Route draft = track.route();
    return bend && draft.split(segment, *bend) && track.accept(draft);
  });
}

// ------------------------------------------------------------------------- within a connection

bool fixAcuteCorner(Track& track, int corner) {
  const Route& route = track.route();
  const DbCrn& vertex = route.corner[corner];
  if (!vertex.layer || !route.corner[corner - 1].layer ||
      !vertexMovable(route, corner, vertex.layer))
    return false;
  const Point p = route.at(corner), q = route.at(corner - 1), r = route.at(corner + 1);
  // Legs that fold back exactly onto each other give 0, which does not count as acute.
  if (!isAcute(dirDiff(p, q, r))) return false;

  // The leg that runs along an axis is given up: from its end straight across to the other leg.
  const auto across = [&](Point end, Point otherEnd) {
    // With p at (0,0), q at (100,0) and r at (200,200), the upright through q meets the other leg
    // at (100,100). Moving the corner there opens the angle from 45 to 135 degrees. If r were
    // (50,50), the crossing would lie beyond it and only the elbows would remain.
    return crossingOn(Line::through(end, segAngle(p, end) + kQuarterTurn), {p, otherEnd});
  };
  const Elbows elbows = elbowsOf(q, r);
  const std::optional<Point> places[] = {isOrthogonal(segAngle(p, q))   ? across(q, r)
                                         : isOrthogonal(segAngle(p, r)) ? across(r, q)
                                                                        : std::nullopt,
                                         elbows.left, elbows.right};
  // Sound pad exits are demanded only when both ends of the route are at components.
  const bool hasPins = route.fromComp && route.toComp;
  return std::ranges::any_of(places, [&](const std::optional<Point>& place) {
    if (!place) return false;
    Route draft = route;
    draft.move(corner, *place);
    return track.accept(draft, hasPins ? Track::kSoundExits : Track::kAnyExits);
  });
}

// ------------------------------------------------------------------------- between connections

/// A slanting segment that branches off a segment of another connection.
struct Branch {
  Point root, tip;
  Point along;  ///< the end of the other segment that it leans towards
};

// Both directions of the segment are tried, since either end may be the one on the trunk. Where
// the root is itself an end of the trunk, dirDiff gives 0 for that end, so only the other can be
// leaned towards.
std::optional<Branch> branchOf(const Line& trunk, const Line& segment) {
  if (isOrthogonal(segment.angle())) return std::nullopt;
  for (const auto& [root, tip] : {segment, Line{segment.to, segment.from}}) {
    if (!trunk.holds(root)) continue;
    for (const Point end : {trunk.from, trunk.to})
      if (isAcute(dirDiff(root, end, tip))) return Branch{root, tip, end};
  }
  return std::nullopt;
}

/// Lets the segment run along the trunk first, and leave it squarely.
bool squareUp(Route& draft, int segment, const Line& trunk, const Branch& branch) {
  // Square to a level or upright trunk; from a slanting trunk the leg still runs level or upright.
  const int leg = quadrantOf(trunk.angle()) + kQuarterTurn;
  std::vector<Point> bends;  // from the root on
  // Take a trunk from (0,0) to (100,0) and a root at (20,0). A tip at (60,40) gives the one bend
  // (60,0). A tip at (160,140) lies past the trunk's end, so the track follows the trunk to
  // (100,0) and rejoins the branch at (100,80).
  if (const auto onTrunk = crossingOn(Line::through(branch.tip, leg), trunk))
    bends = {*onTrunk};
  else if (const auto onBranch =
               crossingOn(Line::through(branch.along, leg), {branch.root, branch.tip}))
    bends = {branch.along, *onBranch};
  // Each split goes in right after the segment's start, ahead of the bends put in before it. When
  // the start is the root, the bend nearest the root must therefore go in last.
  if (draft.at(segment) == branch.root) std::ranges::reverse(bends);
  return !bends.empty() &&
         std::ranges::all_of(bends, [&](Point bend) { return draft.split(segment, bend); });
}

bool leaveSquarely(Track& track, int segment, const Line& trunk) {
  const Line line{track.route().at(segment), track.route().at(segment + 1)};
  // Takes the draft by value, so a failed try on one half leaves `halved` intact for the other.
  const auto attempt = [&](Route draft, int at) {
    const std::optional<Branch> branch = branchOf(trunk, {draft.at(at), draft.at(at + 1)});
    return branch && squareUp(draft, at, trunk, *branch) && track.accept(draft);
  };
  if (trunk.holds(line.from) || trunk.holds(line.to)) return attempt(track.route(), segment);
  // The trunk may end on the segment, which is two branches then.
  for (const Point end : {trunk.from, trunk.to}) {
    if (!line.holds(end)) continue;
    Route halved = track.route();
    return halved.split(segment, end) && (attempt(halved, segment) || attempt(halved, segment + 1));
  }
  return false;
}

// Only `other` is changed; the reference supplies the trunks.
bool acuteBetween(const Route& reference, Track& other) {
  constexpr int kMostNewSegments = 10;
  const Route& route = other.route();
  bool changed = false;
  for (int i = 0; i < reference.last(); ++i) {
    const Line trunk{reference.at(i), reference.at(i + 1)};
    // Splits lengthen the route while it is being walked, and new segments are visited too. The
    // limit is set anew for each trunk: a route of 5 segments is followed to 15 at most.
    const int layer = reference.corner[i].layer, limit = route.last() + kMostNewSegments;
    if (layer == 0 || isArcPiece(reference, i) ||
        !areWithin(boxAround(trunk.from, trunk.to), route))
      continue;
    for (int j = 0; j < std::min(route.last(), limit); ++j)
      if (route.corner[j].layer == layer && isFreeSegment(route, j))
        changed |= leaveSquarely(other, j, trunk);
  }
  return changed;
}

}  // namespace

bool diagonalRule(Track& track, int) {
  bool changed = false;
  // The end is read again at each step because an accepted bend adds a corner.
  for (int i = 0; i < track.route().last(); ++i) {
    if (isArc(track.route().corner[i])) return false;
    if (isFreeSegment(track.route(), i)) changed |= makeOctilinear(track, i);
  }
  return changed;
}

bool acuteRepairRule(Track& track, int) {
  bool changed = false;
  // The first and last corners have just one leg and so no angle.
  for (int i = 1; i < track.route().last(); ++i) changed |= fixAcuteCorner(track, i);
  return changed;
}

// laterConnections yields each pair once, so both directions are handled here: first the other
// track is bent to suit this one, then this one to suit the result.
bool acuteJunctionRule(Track& track, int) {
  bool changed = false;
  for (const int id : laterConnections(track)) {
    Track other(id);
    changed |= acuteBetween(track.route(), other);
    changed |= acuteBetween(other.route(), track);
  }
  return changed;
}
