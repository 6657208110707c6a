// Finds a surface-mount pad a via beside it, and a short track there.
//
// Spots are tried in a fixed pattern, outward from the pad, in six rounds that grow ever less
// choosy: the first only looks for a via to share, the next two keep to rows that leave room for
// the neighbours' vias, the last takes any spot on the via grid. Each try is worked out in a frame
// in which the way out is +x. A pad that stands at an angle among others has no such way out: its
// via goes onto the pad's own axis.
#include "editor/router/fanout.h"

#include <map>

#include "editor/base/settings_in_force.h"
#include "editor/clearances/board_index.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/room.h"
#include "zibdb/scratch.h"

namespace {

// Rounds run from 0 to 5, and the code below also compares the round with plain numbers from 1 to
// 4. A round that is added or moved must be followed through adjustSteps, mayGo, sweep, baseOf,
// spotOf, leadTo and disperseTry.
constexpr int kLastRound = 5;
constexpr int kSpotsInARow = 16;  ///< and the extra ones
constexpr int kMostPadsOfSmallPart = 7;
constexpr int kAxisLength = 1 << 24;  ///< of a way that only tells a direction
// The order settles ties: of several directions with a usable spot at the same k, the first one
// here gets the via.
constexpr int kWays[] = {kUp, kRight, kDown, kLeft};

/// The board, turned so that `direction` is +x.
struct Frame {
  // Exactly one of the four directions, since a set of them has no single +x. For kUp and kDown
  // the axes are swapped rather than rotated, so y in the frame always grows toward the board's
  // right or up: under kDown the point (3, 5) becomes (-5, 3), and toBoard gives (3, 5) back.
  // Neither mapping shifts the origin, so both serve for distances as well as for places.
  int direction;

  bool isUpright() const { return direction & (kUp | kDown); }
  int sign() const { return direction & (kUp | kRight) ? 1 : -1; }
  Point from(Point p) const {
    return isUpright() ? Point{sign() * p.y, p.x} : Point{sign() * p.x, p.y};
  }
  Point toBoard(Point p) const {
    return isUpright() ? Point{p.y, sign() * p.x} : Point{sign() * p.x, p.y};
  }
};

/// The pad, and what of its surroundings matters.
struct FanoutRequest {
  int id;  ///< of the connection
  DbConn& connection;
  const FanoutSettings settings = fanoutSettings();
  std::vector<Point> pads = {};  ///< all of its component
  Extents padBox = {};           ///< around their centres
  Point at = {};
  DbSymPad pad = {};
  PadRect rect = {};
  int layer = 0, width = 0;
  bool firstPadIsRound = false, planeNet = false, highSpeed = false;

  bool hasTwoPads() const { return pads.size() == 2; }
  Point toCentre() const {
    return wayBetween(at, {middle(padBox.xMin, padBox.xMax), middle(padBox.yMin, padBox.yMax)});
  }
};

/// Away from the other pad of two, else toward the middle of the component.
int disperseDirections(const FanoutRequest& request) {
  // The way to the centre is negated for two pads, since the other pad lies beyond it. If the two
  // stand diagonally, only the vertical part counts. A pad of a larger part can get two
  // directions, such as up and right for one at the lower left.
  const Point way = request.toCentre();
  if (request.hasTwoPads()) return way.y != 0 ? exitDirection(0, -way.y) : exitDirection(-way.x, 0);
  return exitDirection(way.x, 0) | exitDirection(0, way.y);
}

/// Toward the nearest pads in line with this one; none when it is surrounded.
int neighbourPadDirs(const FanoutRequest& request) {
  // At any other rotation no neighbour stands straight up, down or aside, so every direction
  // counts as taken, and pastNoNeighbour_ becomes empty.
  if (CompGetPtr(request.connection.fromComp)->rotation % kQuarterTurn != 0) return kAnyDirection;
  int directions = 0, nearest = INT_MAX;
  for (const Point other : request.pads) {
    const Point way = wayBetween(request.at, other);
    const int distance = std::abs(way.x + way.y);
    // Equal tests mean that both parts are zero, which is the pad itself, or that neither is,
    // which is a diagonal neighbour. Past this line one part is zero, so the sum above is the true
    // distance.
    if ((way.x == 0) == (way.y == 0) || distance > nearest) continue;
    // A nearer pad starts the set afresh and an equally near one joins it: with pads 50 to the
    // left, 50 to the right and 300 above, the result is left and right.
    directions = (distance < nearest ? 0 : directions) | exitDirection(way.x, way.y);
    nearest = distance;
  }
  return directions == kOrthogonal ? 0 : directions;
}

// Distances up to `grid` are passed over, which also drops the pad itself at distance 0. As `grid`
// is at least 1, the result can be divided by.
int nearestPinPitch(const FanoutRequest& request, int grid) {
  int pitch = INT_MAX;
  for (const Point other : request.pads) {
    const int distance = DistPointPoint(request.at.x, request.at.y, other.x, other.y);
    if (distance > grid) pitch = std::min(pitch, distance);
  }
  return pitch == INT_MAX ? grid : pitch;
}

/// One spot of the pattern: the `k`th outward, in the row `offset` to the side.
struct Try {
  Frame frame;
  int round, k, offset;
  bool staysInBox;  ///< it may not move sideways past the component's middle
};

// Tries one via type for one request. Its radius, steps and remembered spots hold for that type
// alone, so each type needs a new object. The request's connection stays as it was until a route
// has passed, because every candidate starts as a copy of it.
class Disperser {
 public:
  Disperser(FanoutRequest& request, int via) : request_(request), via_(via) {
    chooseDirections();
    chooseSteps();
  }

  bool disperseOneViaType();

 private:
  void chooseDirections();
  void chooseSteps();
  void adjustSteps(int round);
  bool sweep(int round, int offset);
  bool mayGo(int direction, int round, int offset) const;

  bool disperseTry(const Try&);
  int baseOf(const Try&) const;
  std::optional<Point> spotOf(const Try&) const;
  bool isOnAllowedSide(Point spot) const;
  const DbCrn* viaToShare(Point spot) const;
  bool spotIsFree(Point spot);
  bool leadTo(const Try&, Point via);
  bool dogLegTo(const Try&, Point via, int variant);
  bool takeRoute(Frame, std::initializer_list<Point> corners);
  bool passes(Frame, std::initializer_list<Point> corners, int layer);

  std::vector<Point> axesOfTurnedPad() const;
  bool tryOnAxis(Point axis, int length);
  bool disperseAlongAxis();
  int clearance(ObjClass a, ObjClass b) const { return clearanceOn(request_.layer, a, b); }

  // The members below are initialised in this order, and later ones read earlier ones: viaSize_
  // needs via_ and request_, and grid_ needs viaStep_.
  const IndexedBoard board_;
  FanoutRequest& request_;
  const int via_;
  const int viaSize_ = viaRadius(via_, request_.layer);
  const int viaStep_ = boardHeader().viaGrid > 0 ? boardHeader().viaGrid : routeGrid();
  const int grid_ = std::min(routeGrid(), viaStep_);
  int step_ = viaStep_, longStep_ = viaStep_, extraSteps_ = 0, busOffset_ = 0;
  int legal_ = 0, preferred_ = 0, pastNoNeighbour_ = 0;  ///< directions
  int unblocked_ = false;                                ///< any direction will do in the end
  // Keyed by board place, because frames of different directions and rounds often come to the same
  // spot.
  std::map<std::pair<int, int>, bool> spotIsFree_;
  ScratchConn candidate_;

  static int routeGrid() { return std::max(boardHeader().routingGrid / (gridDoubled ? 2 : 1), 1); }
};

// -------------------------------------------------------------------------------- the pattern

void Disperser::chooseDirections() {
  // This has to run before chooseSteps, which reads legal_ and may replace it.
  const DbConn& connection = request_.connection;
  pastNoNeighbour_ = ~neighbourPadDirs(request_);
  legal_ = padExitDirs(connection.fromComp, connection.fromPin, request_.layer, &unblocked_);
  preferred_ = disperseDirections(request_);
  if (request_.pads.size() <= 2) return;
  // For a pad at the lower left, preferred_ is up and right: without `inside` these two go,
  // without `outside` only these two can stay. unblocked_ is cleared as well, or mayGo would let
  // the forbidden side in again in the first and last rounds.
  if (!request_.settings.inside) legal_ &= ~preferred_, unblocked_ = false;
  if (!request_.settings.outside) legal_ &= preferred_, unblocked_ = false;
}

void Disperser::chooseSteps() {
  const int toVia = clearance(kTrackClass, kViaClass),
            trackWidth = request_.connection.corner[0].width;
  const int pitch = nearestPinPitch(request_, grid_);
  // extraSteps_ lengthens the outward walk in sweep. The division comes first and drops the
  // remainder: a pitch of 50 on a via step of 20 gives 2 * 2 = 4.
  if (request_.firstPadIsRound) {
    extraSteps_ = pitch / viaStep_ * 2;
  } else if (request_.pads.size() <= kMostPadsOfSmallPart || request_.planeNet) {
    extraSteps_ = (toVia + 2 * viaSize_) / viaStep_ * 3;
    // A part with two pads goes away from its other pad first. unblocked_ still opens the other
    // directions in round 0, in the last round and, straight ahead, from round 2 on.
    if (request_.hasTwoPads()) legal_ = preferred_, unblocked_ = true;
  } else {
    // A row of pads too close for a row of vias: these are staggered, with tracks between them.
    if (viaStep_ <= grid_) step_ = 2 * roundedUp(toVia + trackWidth / 2 + viaSize_, viaStep_);
    const Extents& box = request_.padBox;
    // Only a pad whose legal ways are exactly one opposite pair gets a span. Otherwise it is 0,
    // which leaves no extra steps and no bus offset.
    const int span = legal_ == (kUp | kDown)      ? box.yMax - box.yMin
                     : legal_ == (kLeft | kRight) ? box.xMax - box.xMin
                                                  : 0;
    // As many extra vias as there are further pads within one step, but no deeper than 0.4 of the
    // span. With a step of 50, a pitch of 20 and a span of 1000 this is min(49 / 20, 20) = 2.
    extraSteps_ = std::min((step_ - 1) / pitch, truncated(0.4 * span / step_));
    if (extraSteps_ > 1)
      busOffset_ = roundedUp(clearance(kTrackClass, kTrackClass) + trackWidth, grid_);
    // The rows are set further apart by the room for one passing track. With a step of 50, a bus
    // offset of 15 and a via step of 5 they stand 65 apart; without a bus offset both steps are
    // equal.
    longStep_ = step_ + roundedUp(busOffset_, viaStep_);
  }
}

// The steps carry over from one round to the next, so the rounds must be run in rising order and
// each just once for an object.
void Disperser::adjustSteps(int round) {
  constexpr int kWideRoundLimit = 6;
  if (request_.hasTwoPads() && MzGoal.iterateLimit == kWideRoundLimit && round <= 1)
    step_ = round == 0 ? 4 * viaStep_ : viaStep_;
  // This overrides the wide step for two pads above: parts whose first pad is round move by single
  // via steps in every round.
  if (request_.firstPadIsRound) {
    step_ = longStep_ = viaStep_;
  } else if (round == 4) {
    longStep_ *= step_ == viaStep_ ? 4 : 2;
  } else if (round == kLastRound && step_ == viaStep_) {
    step_ *= 2, longStep_ *= 2;
  } else if (round == kLastRound) {
    step_ = longStep_ = viaStep_;
  }
}

// Rounds 1 and 2 are the strict ones. A signal must then go a preferred way that does not face its
// nearest neighbour, while a plane net takes the ways that are not preferred and so leaves the
// others to signals. The exceptions are for parts with two pads and for spots straight ahead in
// round 2. Later rounds ask only for a legal way.
bool Disperser::mayGo(int direction, int round, int offset) const {
  const bool straightOfTwo = request_.hasTwoPads() && offset == 0;
  if (unblocked_ && (round == 0 || round == kLastRound || (straightOfTwo && round > 1)))
    return true;
  if (!(direction & legal_)) return false;
  if (round == 0 || round > 2 || (round == 2 && offset == 0)) return true;
  if (!(direction & preferred_)) return request_.planeNet;  // signals get the inside
  return (direction & pastNoNeighbour_) && (!request_.planeNet || straightOfTwo);
}

bool Disperser::sweep(int round, int offset) {
  const bool aside = offset != 0 && !request_.hasTwoPads();
  // Plane nets stay in their own row until the last round, unless the first pad is round or the
  // part has two pads.
  if (aside && request_.planeNet && round < kLastRound && !request_.firstPadIsRound) return false;
  constexpr int kMostSpots = 1000;  // however fine the grid and however wide the spacing
  // Rounds 1 and 2 look at four spots at most, k from 0 to 3. The others go further: with two
  // extra steps, k runs up to 2 + 16 - 1 = 17.
  int lastK = round == 1 || round == 2 ? 3 : std::min(extraSteps_ + kSpotsInARow - 1, kMostSpots);
  if (aside && round == 1) lastK = std::min(lastK, extraSteps_);
  // Distance is the outer loop, so a near spot in any permitted direction comes before a farther
  // one in the first direction.
  for (int k = 0; k <= lastK; ++k) {
    for (const int direction : kWays) {
      const Frame frame{direction};
      // An offset of +1 leads away from the preferred side where there is one across the way out,
      // and -1 toward it. That is why only the negative offset is held to the component's middle.
      const int side = preferred_ & (frame.isUpright() ? kRight : kUp) ? -offset : offset;
      if (mayGo(direction, round, offset) && disperseTry({frame, round, k, side, offset < 0}))
        return true;
    }
  }
  return false;
}

bool Disperser::disperseOneViaType() {
  if (DebugMode) OutFormat("disperseOneViaType:  V%d", via_);
  // With a distance of 0, only a via on the pad's own centre can still pass the length test in
  // spotOf, and the last round offers that spot at k = 0.
  for (int round = request_.settings.distance > 0 ? 0 : kLastRound; round <= kLastRound; ++round) {
    adjustSteps(round);
    if (sweep(round, 0) || sweep(round, +1) || sweep(round, -1)) return true;
  }
  return disperseAlongAxis();
}

// ----------------------------------------------------------------------------------- one spot

/// From where on the track may turn.
int Disperser::baseOf(const Try& t) const {
  // The late rounds may turn at the pad's centre. Earlier ones keep the turn beyond the pad's edge
  // plus the clearance. Both corners of the rectangle are compared because a mirrored frame swaps
  // which one lies farther out.
  if (t.round >= 3) return t.frame.from(request_.at).x;
  const PadRect& rect = request_.rect;
  return std::max(t.frame.from({rect.xMin, rect.yMin}).x, t.frame.from({rect.xMax, rect.yMax}).x) +
         clearance(kPadClass, kTrackClass);
}

std::optional<Point> Disperser::spotOf(const Try& t) const {
  const Point pad = t.frame.from(request_.at);
  const int base = baseOf(t), longest = request_.settings.distance;
  // At k = 0 the via stands clear of the turning point by clearance, radius and the difference
  // between the two steps, which leaves room for a passing track. Each further k adds one step.
  int along = base + clearance(kTrackClass, kViaClass) + (t.k - 1) * step_ + longStep_ + viaSize_;
  if (t.round > 3) along = base + t.k * step_;
  // Here the walk starts at the greatest distance and comes back toward the pad; the next line
  // ends it once it has passed the centre.
  if (t.round >= 3 && (request_.pad.flags & kPadViasUnder)) along = base + longest - t.k * step_;
  if (along < pad.x) return std::nullopt;
  // Always on to the next grid point, even from a place on the grid: with a via step of 25 both
  // 100 and 110 become 125. Only the pad's own place is kept.
  if (along != pad.x) along = roundedDown(along, viaStep_) + viaStep_;

  // Rows are multiples of longStep_ on the board and not measured from the pad, so that
  // neighbouring pads arrive at the same rows. With rows 65 apart a pad at 140 lies above row 130:
  // it takes 130 straight ahead and 195 with a positive offset. A pad at 170 is nearer to 195 and
  // takes that straight ahead.
  const int row = roundedDown(pad.y, longStep_);
  int across = t.offset > 0 ? row + longStep_ : row;
  if (t.offset == 0 && pad.y - row > longStep_ / 2) {
    across = row + longStep_;
  } else if (t.offset == 0 && along == pad.x) {
    across = pad.y;
  }
  // From round 3 on the rows no longer matter. Round 3 moves one step to the side, later rounds go
  // out on a diagonal, as far aside as along.
  if (t.round >= 3) across = pad.y + t.offset * (t.round == 3 ? step_ : along - pad.x);
  if (DistPointPoint(pad.x, pad.y, along, across) > longest) return std::nullopt;
  return Point{along, across};
}

bool Disperser::isOnAllowedSide(Point spot) const {
  if (request_.pads.size() <= 2) return true;
  Extents interior = request_.padBox;
  // One unit smaller, so that a spot on the line through the outermost pad centres does not count
  // as inside.
  interior.grow(-1);
  return (request_.settings.inside || !isInside(spot, interior)) &&
         (request_.settings.outside || isInside(spot, request_.padBox));
}

const DbCrn* Disperser::viaToShare(Point spot) const {
  const FanoutSettings& settings = request_.settings;
  if (request_.highSpeed || !(request_.planeNet ? settings.plane : settings.signal).shareVias)
    return nullptr;
  // The reach is measured from the spot, not from the pad. With a via clearance of 8 and a radius
  // of 12 it is 16 + 48 - 1 = 63, and 24 for a plane net, unless the distance setting is smaller.
  int reach = std::min(settings.distance, 2 * clearance(kViaClass, kViaClass) + 4 * viaSize_ - 1);
  if (request_.planeNet) reach = std::min(reach, 2 * viaSize_);
  MzGatherList near;
  MzQTreeGatherNear(spot, spot, kViaClass, request_.layer, reach, near);
  for (const UrObjEntry& entry : near) {
    if (entry.kind != kConnectionEntry || entry.net != request_.connection.net) continue;
    for (const DbCrn& corner : cornersOf(latestConn(entry.id))) {
      // The first via within reach is returned, which need not be the nearest one, and it may be
      // of another type.
      if (corner.via && DistPointPoint(spot.x, spot.y, corner.x, corner.y) <= reach) return &corner;
    }
  }
  return nullptr;
}

/// Makes the candidate: from the pad over `corners`, the last of them with the via.
bool Disperser::passes(Frame frame, std::initializer_list<Point> corners, int layer) {
  DbConn& route = *candidate_;
  // Each candidate starts from the untouched connection, so nothing of a failed one remains.
  ConnCpy(&route, &request_.connection);
  int count = 0;
  for (const Point corner : corners) {
    const Point place = frame.toBoard(corner);
    // Corners that fall together are merged, which lets callers pass a degenerate bend. The first
    // is kept even on the pad itself, so the via never lands on corner 0.
    if (count > 0 && place == placeOf(route.corner[count])) continue;
    if (!insertCorner(route, count, place)) return false;
    route.corner[count].layer = uint8_t(layer);
    route.corner[count].width = request_.width;
    // A corner holds the layer of the track that leaves it. Layer 0 after the last corner leaves
    // the rest of the connection unrouted.
    route.corner[++count].layer = 0;
    route.corner[count].width = request_.connection.corner[0].width;
  }
  route.corner[count].via = uint8_t(via_);
  return CheckConnSpanEx({board_}, request_.id, &route, 0, count + 1, 0, 1);
}

bool Disperser::takeRoute(Frame frame, std::initializer_list<Point> corners) {
  if (!passes(frame, corners, request_.layer)) return false;
  ConnCpy(&request_.connection, candidate_.get());
  return true;
}

bool Disperser::spotIsFree(Point spot) {
  const auto [known, isNew] = spotIsFree_.try_emplace({spot.x, spot.y});
  // With layer 0 the way to the spot is an unrouted line, so the answer is about the via and not
  // about a track. The map is valid only while the board and the via type stay the same.
  if (isNew) known->second = passes({kRight}, {spot}, 0);
  return known->second;
}

/// Round the vias that stand nearer: along a line beside the via, on one side or on the other.
bool Disperser::dogLegTo(const Try& t, Point via, int variant) {
  const Point pad = t.frame.from(request_.at);
  // The via must lie off the pad's row, which leadTo has made sure of; otherwise there would be no
  // side to choose. Variants up to 2 pass the via on the pad's side, 3 and 4 on the far side.
  const int side = signOf(pad.y - via.y) * (variant <= 2 ? 1 : -1);
  const int beside =
      via.y + side * (viaSize_ + clearance(kViaClass, kTrackClass) + request_.width / 2);
  const int line = (side > 0 ? roundedUp(beside, grid_) : roundedDown(beside, grid_)) +
                   (t.k > 1 ? side * busOffset_ : 0);
  // Odd variants turn later, by 21 units for a bus offset of 15.
  const Point turn{baseOf(t) + (variant % 2 ? 17 * busOffset_ / 12 : 0), pad.y};
  const Point onto{turn.x + std::abs(line - pad.y), line},
      off{via.x - std::abs(line - via.y), line};
  // Pad (0, 0), via (100, 30), base 20, k = 1, variant 2, radius 12, clearance 8, width 8 and grid
  // 5: the line lies at 30 - 24 = 6, rounded down to 5, and the track runs over (20, 0), (25, 5)
  // and (75, 5) into the via. If the level piece would be shorter than the via's radius, the track
  // goes diagonally to the via's row and then straight in.
  if (off.x - onto.x >= viaSize_) return takeRoute(t.frame, {turn, onto, off, via});
  const Point level{turn.x + std::abs(via.y - pad.y), via.y};
  return level.x <= via.x && takeRoute(t.frame, {turn, level, via});
}

bool Disperser::leadTo(const Try& t, Point via) {
  const Point pad = t.frame.from(request_.at);
  const int aside = std::abs(via.y - pad.y);
  if (aside == 0) return takeRoute(t.frame, {via});
  const bool isLast = t.round == kLastRound;
  // Only a round pad may be left at a slant, and before the last round only at exactly 45 degrees.
  const bool mayGoDirect =
      t.round >= 2 && request_.rect.shape == kShapeRound && (isLast || aside == via.x - pad.x);
  if (mayGoDirect && takeRoute(t.frame, {via})) return true;

  const bool plainFirst = t.k == 0 || t.round >= 2;
  // Straight out, then diagonally into the via: from (0, 0) to (100, 30) the bend is at 70. Before
  // the last round that bend must not come before the base. The last round moves it to the base
  // instead and accepts another angle, or a right angle at the via.
  if (plainFirst && (via.x - aside >= baseOf(t) || isLast)) {
    if (takeRoute(t.frame, {{std::max(via.x - aside, baseOf(t)), pad.y}, via})) return true;
    if (isLast && takeRoute(t.frame, {{via.x, pad.y}, via})) return true;
  }
  for (int variant = plainFirst ? 1 : 0; variant <= 4; ++variant) {
    if (dogLegTo(t, via, variant)) return true;
  }
  return false;
}

bool Disperser::disperseTry(const Try& t) {
  const std::optional<Point> via = spotOf(t);
  if (!via || !isOnAllowedSide(t.frame.toBoard(*via))) return false;
  if (const DbCrn* const shared = viaToShare(t.frame.toBoard(*via)))
    return shared->via == via_ && leadTo(t, t.frame.from(placeOf(*shared)));
  // Round 0 is only for sharing.
  if (t.round == 0) return false;

  if (t.staysInBox && t.round < 4 && !request_.hasTwoPads() && request_.toCentre() != Point{}) {
    const int aside = std::abs(via->y - t.frame.from(request_.at).y);
    // Compares sideways distances in the frame: the via may go as far as the component's middle
    // but not beyond it.
    if (aside > std::abs(t.frame.from(request_.toCentre()).y)) return false;
  }
  // The spot is tested first because its answer is remembered, which saves the routes to a place
  // that cannot take the via.
  return spotIsFree(t.frame.toBoard(*via)) && leadTo(t, *via);
}

// --------------------------------------------------------------------------- a pad at an angle

/// The allowed ways out along its length, inward first; each as long as kAxisLength.
std::vector<Point> Disperser::axesOfTurnedPad() const {
  const PlacedPad pad(latestComp(request_.connection.fromComp), request_.connection.fromPin);
  const DbThruLev shape = pad.shape(request_.layer);
  const int angle = normalisedAngle(shape.angle + pad.rotation);
  // Pads at right angles end here with no axes, so disperseAlongAxis does nothing for them.
  if (angle % kQuarterTurn == 0) return {};
  const int excess = shape.left + shape.right - shape.bottom - shape.top;
  std::vector<Point> inward, outward;
  for (int quarter = 0; quarter < 4; ++quarter) {
    // Even quarters run along the shape's left-right extent, odd ones along the other. The shorter
    // pair is skipped, and a shape with equal extents keeps all four.
    if (quarter % 2 == 0 ? excess < 0 : excess > 0) continue;
    const Point axis = turned({kAxisLength, 0}, normalisedAngle(angle + quarter * kQuarterTurn));
    const Point centre = request_.toCentre();
    // The sign of the scalar product tells whether the axis leads toward the centre. It needs 64
    // bits: 1 << 24 times a distance of 128 already exceeds an int.
    const bool leadsIn = int64_t{axis.x} * centre.x + int64_t{axis.y} * centre.y > 0;
    const bool isAllowed = leadsIn ? request_.settings.inside : request_.settings.outside;
    if (isAllowed || request_.pads.size() <= 2) (leadsIn ? inward : outward).push_back(axis);
  }
  inward.insert(inward.end(), outward.begin(), outward.end());
  return inward;
}

/// With a via grid the via stands on its nearest point, and the track bends off to it.
bool Disperser::tryOnAxis(Point axis, int length) {
  const auto onAxis = [&](int way) {
    const double share = double(way) / kAxisLength;
    return moved(request_.at, {rounded(axis.x * share), rounded(axis.y * share)});
  };
  const int grid = std::max(boardHeader().viaGrid, 1);
  const Point aim = onAxis(length);
  const Point via{roundedDown(aim.x + grid / 2, grid), roundedDown(aim.y + grid / 2, grid)};
  const auto awayFrom = [&](Point p) { return DistPointPoint(via.x, via.y, p.x, p.y); };
  // Measured to the via and not to the aim, since moving onto the grid can take it beyond the
  // permitted distance.
  if (awayFrom(request_.at) > request_.settings.distance || !spotIsFree(via)) return false;
  // The track leaves the axis twice the via's offset before the aim: at length 60 with an offset
  // of 6 it bends at 48. With no offset both corners coincide and passes merges them.
  return takeRoute({kRight}, {onAxis(std::max(length - 2 * awayFrom(aim), 0)), via});
}

/// The nearest spot on either side, so that the vias of a row take turns.
bool Disperser::disperseAlongAxis() {
  const std::vector<Point> axes = axesOfTurnedPad();
  const int stride = std::max(viaSize_ / 2, 1);
  // The length is 64 bits wide so that adding the stride cannot overflow near the largest
  // distance, and the stride is at least 1 so that the loop ends.
  for (int64_t length = stride; length <= request_.settings.distance; length += stride) {
    if (std::ranges::any_of(axes, [&](Point axis) { return tryOnAxis(axis, int(length)); }))
      return true;
  }
  return false;
}

// -------------------------------------------------------------------------------- the request

bool describePad(FanoutRequest& request) {
  const DbConn& connection = request.connection;
  if (connection.fromComp < 1 || connection.cornerCount < 2) return false;
  const auto& component = latestComp(connection.fromComp);
  if (component.footprint == 0 || connection.fromPin > SymPadsFromAlt(component.footprint))
    return false;
  for (int pin = 1; pin <= SymPadsFromAlt(component.footprint); ++pin) {
    // request.pad is only a carrier in this loop; CompPadLoc below fills it for the pad that is
    // wanted. Pins count from 1, the list from 0.
    SymGetPadFromAlt(&component, pin, &request.pad);
    request.pads.push_back({request.pad.x, request.pad.y});
    request.padBox.add(request.pads.back());
  }
  request.at = request.pads[connection.fromPin - 1];

  const int padstack = CompGetPinPadstack(connection.fromComp, connection.fromPin);
  for (int layer = boardHeader().layerCount; layer >= 1; --layer) {
    // Counting down leaves the lowest-numbered layer that carries tracks and has a shape of the
    // pad; 0 means that there is none.
    if (carriesTracks(layer) && hasShapeOn(padstack, layer)) request.layer = layer;
  }
  if (request.layer == 0) return false;
  CompPadLoc(connection.fromComp, connection.fromPin, request.layer, &request.pad, &request.rect);
  request.firstPadIsRound =
      ThruGetLevPtr(CompGetPinPadstack(connection.fromComp, 1), request.layer)->shape ==
      kShapeRound;

  const DbNet& net = *NetGetPtr(connection.net);
  request.width = widthOnLayer(connection.net, request.layer, net.connWidth);
  request.planeNet = isPlaneNet(connection.net);
  request.highSpeed = (net.flags & kNetShare) || net.reconnection == kReconnectEcl;
  return true;
}

/// By the net's list of vias, of which test points are no part.
bool netAllowsVia(int net, int via) {
  if (!(NetGetPtr(net)->flags & kNetViaList)) return true;
  DbAttr listed;
  const auto isListed = [&](int type) {
    return AttrGet(kAttrNetVia, kKindNet, net, type, &listed);
  };
  const auto isPlain = [](int type) { return !(ThruGetPtr(type)->flags & kPadstackTestPoint); };
  // If plain type 2 and test point 5 are listed, 2 is allowed while 5 and the unlisted 3 are
  // refused. If 5 is the only one listed, it is refused but the unlisted types are allowed.
  if (isListed(via)) return isPlain(via);
  for (int type = 1; type <= boardHeader().viaPadstackCount; ++type) {
    if (isListed(type) && isPlain(type)) return false;
  }
  return true;
}

bool tryViaTypes(FanoutRequest& request) {
  const int net = request.connection.net;
  const auto worksWith = [&](int via) {
    // All rounds are run for one type before the next is tried, so a poor spot with an earlier
    // type wins over a good one with a later type.
    return ThruIsDefined(via, request.layer) && Disperser(request, via).disperseOneViaType();
  };
  const int types = boardHeader().viaPadstackCount, preferred = request.settings.via;
  if (preferred >= 1 && preferred <= types) {
    // A fixed via is used without asking the net's list, and when it fails no other is tried. A
    // number out of range falls through to the search over all types.
    if (request.settings.onlyThatVia) return worksWith(preferred);
    if (netAllowsVia(net, preferred) && worksWith(preferred)) return true;
  }
  for (int via = 1; via <= types; ++via) {
    if (via != preferred && netAllowsVia(net, via) && worksWith(via)) return true;
  }
  return false;
}

}  // namespace

int FanoutFindPath(int id, DbConn* connection) {
  FanoutRequest request{id, *connection};
  // Fills the request completely before any Disperser is made, because their constructors already
  // read the pads, the layer and the kind of net.
  if (!describePad(request)) return 0;
  const bool done = tryViaTypes(request);
  if (DebugMode) {
    const std::string part = NameStr(latestComp(connection->fromComp).name);
    OutFormat(
        done ? "FanoutFindPath: Completed %s.%s" : "DisperseFindPath: FAILED to disperse %s.%s",
        part.c_str(), NameStr(request.pad.pinName));
  }
  return done;
}
