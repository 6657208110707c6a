// A span of a connection against everything near it.
//
// The span is cut into pieces (vias, segments, arcs) once. Each neighbour is then measured against
// the pieces whose boxes come near its own; boxes only ever rule out, the verdict is the exact gap.
#include <map>
#include <tuple>

#include "editor/clearances/clearances.h"
#include "editor/clearances/closest_points.h"
#include "editor/clearances/net_rules.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// Decides whether a range of a connection's corners keeps its distance from pads, other
// connections, obstacles and texts, and whether its ends and vias are permitted. CheckConnSpan and
// CheckConnSpanEx build a SpanCheck, whose run tests exits, jumper segments and via rules before
// it gathers neighbours. checkNeighbour sends each one to the test for its kind, which describes
// the copper layer by layer as a Neighbour; measure compares that with the span's pieces, and fail
// turns a shortfall into a verdict or a marker. The file-wide buffers are reused, so only one
// SpanCheck may be at work at a time.
struct Options {
  bool ownNetToo = false;  ///< vias keep away from the pads and vias of their own net
  // Tracks are not measured against pads, nor the connection's vias against each other. With
  // ownNetToo its vias are still measured against pads.
  bool padsOff = false;
  bool noViaRules = false;
};

/// A neighbour's copper, or a barrier, on one layer.
struct Neighbour {
  // This and the box are references to the caller's objects, in places to a temporary, so a
  // Neighbour must not be kept beyond the call it is made for.
  const Figure& figure;
  const Extents& box;
  int layer;
  ObjClass objClass;
  int net;
  Party party;
  int piece = 0;  ///< of a connection: nameOf its piece
};

/// Kept from check to check for the sake of their memory.
struct Buffers {
  std::vector<CopperPiece> own, others;
  MzGatherList neighbours;
  // The key is the name of the own piece, then that of the neighbour's. Three segments on layer 2
  // that come too close to one pad all have the key {-2, 0} and so end as one marker.
  std::map<std::pair<int, int>, Violation>
      worst;  ///< with the neighbour at hand, by pair of pieces
} buffers;

/// A person sees each via as a thing of its own, and all tracks on a layer as one.
int nameOf(const CopperPiece& piece) { return piece.isVia() ? piece.corner + 1 : -piece.layer; }

Point pointOf(Figure::Spot spot) { return {rounded(spot.x), rounded(spot.y)}; }

Point centreOf(const Extents& box) {
  return midpointOf({box.xMin, box.yMin}, {box.xMax, box.yMax});
}

/// Where the marker of a track belongs.
Point meetingOf(const Figure& track, const Figure& figure) {
  if (figure.core == Figure::kArea) return centreOf(figure.extents());
  const Point a = pointOf(figure.spot[0]), b = pointOf(figure.spot[1]);
  const Point from = pointOf(track.spot[0]), to = pointOf(track.spot[1]);
  // Between straight tracks the marker lies on the track itself. For an arc, the line between its
  // two spots need not lie on the copper, so the point on the other figure is taken.
  if (figure.core == Figure::kArc) return closestPointSeg(a, from, to);
  const ClosestPoints closest = closestSegSeg(from, to, a, b);
  return track.core == Figure::kArc ? closest.onSecond : closest.onFirst;
}

// The sign is tested first so that net 0 is never looked up.
bool mindsOwnCopper(int net) { return net > 0 && (NetGetPtr(net)->flags & kNetShare); }

// Component 0 never matches: two connections that both end without a component do not count as
// sharing a pin.
bool endsAt(const DbConn& connection, int component, int pin) {
  return component != 0 && ((connection.fromComp == component && connection.fromPin == pin) ||
                            (connection.toComp == component && connection.toPin == pin));
}

/// Whether a segment from `pin` to `next` runs along one with which `other` leaves that point.
bool leavesAlongside(const DbCrn& pin, const DbCrn& next, int layer, const DbConn& other) {
  // Two corners are needed because last[-1] is read below.
  if (other.cornerCount < 2 || layer == 0) return false;
  const auto runsAlong = [&](const DbCrn& end, const DbCrn& inner, int otherLayer) {
    const Point a = wayBetween(placeOf(pin), placeOf(next));
    const Point b = wayBetween(placeOf(end), placeOf(inner));
    // Equal cross products mean parallel, and a positive dot product means the same way. (10, 0)
    // and (25, 0) give 0 == 0 and 250, so they run together; (10, 0) and (-25, 0) give -250 and do
    // not. The products are taken in 64 bits, as two int coordinates can overflow an int.
    return placeOf(end) == placeOf(pin) && otherLayer == layer &&
           int64_t{a.x} * b.y == int64_t{a.y} * b.x && int64_t{a.x} * b.x + int64_t{a.y} * b.y > 0;
  };
  const DbCrn *const first = other.corner, *const last = other.corner + other.cornerCount - 1;
  return runsAlong(first[0], first[1], first->layer) ||
         runsAlong(last[0], last[-1], last[-1].layer);
}

// The tests answer whether to go on with the neighbour at hand; `passed_` has the verdict.
class SpanCheck {
 public:
  SpanCheck(const Check& check, int id, const DbConn& connection, int first, int last,
            Options options);
  bool run();

 private:
  // A test or a count is settled by the first failure. A report goes on to find the rest.
  bool mustStop() const {
    return !passed_ && (check_.mode == kCheckTest || check_.mode == kCheckCount);
  }
  bool fail(const Violation& found, const Extents& spot, std::pair<int, int> pieces);
  bool measure(const CopperPiece& piece, const Neighbour& other);
  bool measureAll(const Neighbour& other, bool viasOnly = false);

  bool checkViaRules();
  void checkNeighbour(const UrObjEntry& entry);
  void checkConnPad(const UrObjEntry& entry);
  void checkConnConn(const UrObjEntry& entry);
  bool sharesPinWith(const DbConn& other, std::span<const CopperPiece>& pieces);
  bool checkAgainstPiece(const CopperPiece& piece, int otherId, const DbConn& other,
                         const CopperPiece& theirs);
  void checkConnObs(const UrObjEntry& entry);
  bool checkInside(const ObstacleShape& shape, int layer, Party party);
  void checkConnText(const UrObjEntry& entry);

  const Check& check_;
  const DbConn& connection_;
  const int id_, first_, last_;
  const Options options_;
  const bool mindsOwnCopper_;
  std::vector<CopperPiece>& pieces_ = buffers.own;
  int margin_;                ///< the largest spacing that any piece may need
  Extents reach_;             ///< nothing beyond it is too close
  uint32_t trackLayers_ = 0;  ///< bit L: it has a track on layer L
  bool hasVia_ = false;
  bool passed_ = true;
};

SpanCheck::SpanCheck(const Check& check, int id, const DbConn& connection, int first, int last,
                     Options options)
    : check_(check),
      connection_(connection),
      id_(id),
      first_(first),
      last_(last),
      options_(options),
      mindsOwnCopper_(mindsOwnCopper(connection.net)),
      margin_(std::max({MzLevTable[0].rowMax[kTrackClass], MzLevTable[0].rowMax[kViaClass], 1})) {
  if (first < 0) ComErrInt(2166080, first);
  if (last < first || last >= connection.cornerCount) ComErrInt(2166082, last);
  copperPieces(connection, first, last, pieces_);
  for (const CopperPiece& piece : pieces_) {
    // The margin is added here once, so measureAll can compare reach_ with a neighbour's box
    // without any further spacing.
    extend(reach_, grown(piece.box, margin_));
    hasVia_ |= piece.isVia();
    trackLayers_ |= 1u << piece.layer;
  }
}

bool SpanCheck::run() {
  // A recording check looks at the direction of the exits, and only if its rules ask for it. Any
  // other check looks at their layers, whatever its rules.
  if (!check_.isRecording() || (check_.rules & kDrcPadExits)) {
    passed_ = checkConnExits(check_, id_, &connection_, first_, last_, check_.isRecording());
    if (mustStop()) return false;
  }
  passed_ &= checkJumperSegs(check_, id_, connection_, first_, last_);
  // checkViaRules answers false without touching passed_, so the false result has to be returned
  // here and not taken from passed_.
  if (mustStop() || !checkViaRules() || mustStop()) return false;
  check_.scope.gatherNearSpan(connection_, first_, last_, buffers.neighbours);
  for (size_t i = buffers.neighbours.size(); i-- > 0 && !mustStop();) {
    checkNeighbour(buffers.neighbours[i]);
    if (buffers.worst.empty()) continue;
    for (const auto& [pieces, found] : buffers.worst) CheckAddError(check_, found);
    // Emptied after each neighbour because the keys do not tell neighbours apart: the next pad
    // would otherwise compete with this one for the same marker.
    buffers.worst.clear();
  }
  return passed_;
}

/// A track that runs too close to a pad has many such places. Unless all are wanted, only the worst
/// one gets a marker: `pieces` tells which places belong together.
bool SpanCheck::fail(const Violation& found, const Extents& spot, std::pair<int, int> pieces) {
  if (check_.mode == kCheckReport && !check_.reportsAll) {
    passed_ = false;
    // try_emplace keeps an entry that is already there, so gaps of 12, 5 and 8 under one key leave
    // 5. Ties go to the lower parties, which makes the result independent of the order of the
    // pieces.
    Violation& worst = buffers.worst.try_emplace(pieces, found).first->second;
    if (std::tie(found.actual, found.first, found.second) <
        std::tie(worst.actual, worst.first, worst.second))
      worst = found;
    // Goes on although the check has failed, since a later piece may be closer still.
    return true;
  }
  if (violation(check_, found, spot)) return true;
  // An assignment, not a comparison: it stores the verdict and tells the callers to stop.
  return passed_ = false;
}

bool SpanCheck::measure(const CopperPiece& piece, const Neighbour& other) {
  // The spacing depends on the layer, both classes and both nets, so it is fetched for each pair;
  // margin_ is only its upper bound.
  const int spacing =
      objSpacing(other.layer, piece.objClass(), connection_.net, other.objClass, other.net);
  if (!areWithin(piece.box, other.box, spacing)) return true;
  const std::optional<Figure> own = pieceFigure(connection_, piece, other.layer);
  if (!own) return true;
  const double gap = signedGap(*own, other.figure);
  if (!isTooClose(gap, spacing)) return true;

  // Two connections are reported alike from both sides. It is the own piece that closes the maze:
  // the other may be pushed away.
  const bool isConnection = other.party.kind == kKindConnection;
  const bool isOtherVia = isConnection && other.objClass == kViaClass;
  Violation found{piece.isVia() || isOtherVia ? kErrViaSpacing : kErrTrackSpacing,
                  {},
                  other.layer,
                  Party::connection(id_, piece.corner),
                  other.party,
                  rounded(gap),
                  spacing};
  // Only pairs of connections are put in order. A pad, obstacle or text always stays second.
  const bool isTurned = isConnection && found.second < found.first;
  if (isTurned) std::swap(found.first, found.second);
  // Between two vias the marker sits on the one that is reported second: the other's if nothing
  // was swapped, the own one if it was. Either connection's check therefore gives the same place.
  // A via against a track is marked at the via, and two tracks where the first reported one comes
  // nearest.
  found.at = isOtherVia && !(piece.isVia() && isTurned) ? centreOf(other.box)
             : piece.isVia()                            ? centreOf(piece.box)
             : isTurned                                 ? meetingOf(other.figure, *own)
                                                        : meetingOf(*own, other.figure);
  return fail(found, isConnection ? piece.box : other.box, {nameOf(piece), other.piece});
}

bool SpanCheck::measureAll(const Neighbour& other, bool viasOnly) {
  if (!areWithin(reach_, other.box)) return true;
  for (const CopperPiece& piece : pieces_) {
    // A track counts on its own layer only. A via is passed on for every layer, and measure drops
    // it where pieceFigure finds no copper.
    if (!piece.isVia() && (viasOnly || piece.layer != other.layer)) continue;
    if (!measure(piece, other)) return false;
  }
  return true;
}

bool SpanCheck::checkViaRules() {
  if (options_.noViaRules) return true;
  for (const CopperPiece& piece : pieces_) {
    const DbCrn& corner = connection_.corner[piece.corner];
    if (!piece.isVia() || isViaAllowed(connection_.net, corner.via)) continue;
    // Outside recording one forbidden via ends the whole check, whatever the rules say. While
    // recording, it matters only under kDrcViaLocations, and the remaining vias are still
    // examined.
    if (!check_.isRecording()) return false;
    if (!(check_.rules & kDrcViaLocations)) continue;
    CheckAddError(check_,
                  {kErrViaLocation, placeOf(corner), 0, Party::connection(id_, piece.corner)});
    passed_ = false;
  }
  return true;
}

void SpanCheck::checkNeighbour(const UrObjEntry& entry) {
  switch (entry.kind) {
    case kPadEntry:
      return checkConnPad(entry);
    case kConnectionEntry:
      return checkConnConn(entry);
    case kObstacleEntry:
      return checkConnObs(entry);
    case kTextEntry:
      return checkConnText(entry);
    case kBoardEdgeEntry:  // nobody knows what lies beyond the map
      // Only a test fails at the edge; the other modes pass over it.
      passed_ &= check_.mode != kCheckTest;
      return;
    default:
      ComErrInt(2166088, entry.kind);
  }
}

// --------------------------------------------------------------------------------------- pads

void SpanCheck::checkConnPad(const UrObjEntry& entry) {
  const bool isOwnNet = entry.net == connection_.net;
  if (isOwnNet && !mindsOwnCopper_ && !options_.ownNetToo) return;
  // A track has to touch the pad at which its connection ends, so there only vias can be too
  // close. They are measured only under ownNetToo; otherwise the pad is skipped altogether.
  const bool viasOnly = options_.padsOff || endsAt(connection_, entry.id, entry.sub);
  if (viasOnly && !(options_.ownNetToo && hasVia_)) return;
  const DbComp& component = latestComp(entry.id);
  const PlacedPad pad(component, entry.sub);
  if (isOwnNet && (pad.flags & kPadViasUnder)) return;
  for (const int layer : routingLayers) {
    // The shift binds before the &: with trackLayers_ at binary 100 only layer 2 passes. A span
    // with a via has to look at every routing layer.
    if (!hasVia_ && !(trackLayers_ >> layer & 1)) continue;
    const std::optional<Figure> figure = pad.figure(layer);
    if (!figure) continue;
    const Party party = Party::pad(component, entry.sub);
    if (!measureAll({*figure, figure->extents(), layer, pad.objClass(), entry.net, party},
                    viasOnly))
      return;
  }
}

// -------------------------------------------------------------------------------- connections

/// Marks a pin that two nets share. Of `pieces` it drops a segment that must touch the other
/// connection because both leave the same pin.
bool SpanCheck::sharesPinWith(const DbConn& other, std::span<const CopperPiece>& pieces) {
  const bool atStart = endsAt(other, connection_.fromComp, connection_.fromPin);
  const bool atEnd = endsAt(other, connection_.toComp, connection_.toPin);
  if (!atStart && !atEnd) return false;
  // Two connections of one net may meet at a pin; only different nets there are worth a marker.
  if (check_.mode == kCheckReport && other.net != connection_.net) {
    if (atStart) CheckAddError(check_, pinOfTwoNets(id_, connection_, false));
    if (atEnd) CheckAddError(check_, pinOfTwoNets(id_, connection_, true));
  }
  const int last = connection_.cornerCount - 1;
  if (last < 1) return true;
  const DbCrn *const start = connection_.corner, *const end = start + last;
  // Static because the caller's span refers to it after the return. The next call that finds a
  // shared pin overwrites it.
  static std::vector<CopperPiece> kept;
  kept.assign(pieces.begin(), pieces.end());
  std::erase_if(kept, [&](const CopperPiece& piece) {
    if (piece.isVia()) return false;
    // The segment at a shared pin is dropped unless it runs on top of the other connection's first
    // or last segment. Touching at the pin is unavoidable, lying on each other is not.
    if (atStart && piece.corner == 0)
      return !leavesAlongside(start[0], start[1], piece.layer, other);
    return atEnd && nextCorner(connection_, piece.corner) == last &&
           !leavesAlongside(end[0], end[-1], piece.layer, other);
  });
  pieces = kept;
  return true;
}

bool SpanCheck::checkAgainstPiece(const CopperPiece& piece, int otherId, const DbConn& other,
                                  const CopperPiece& theirs) {
  const auto measureOn = [&](int layer) {
    const std::optional<Figure> figure = pieceFigure(other, theirs, layer);
    const Party party = Party::connection(otherId, theirs.corner);
    return !figure || measure(piece, {*figure, theirs.box, layer, theirs.objClass(), other.net,
                                      party, nameOf(theirs)});
  };
  if (!piece.isVia()) return measureOn(piece.layer);
  // Two vias can meet on any routing layer, so each is tried until one tells to stop. Against a
  // track only the track's layer matters.
  return theirs.isVia() ? std::ranges::all_of(routingLayers, measureOn) : measureOn(theirs.layer);
}

void SpanCheck::checkConnConn(const UrObjEntry& entry) {
  const bool isItself = entry.id == id_, isOwnNet = entry.net == connection_.net;
  if (isItself && (!options_.ownNetToo || options_.padsOff)) return;
  const bool viasOnly =
      isOwnNet && (check_.rules == kDrcSpacing || options_.ownNetToo) && !check_.ownNetPasses;
  // Within its own net a connection is measured either via against via, which needs a via in the
  // span, or in full if mindsOwnCopper_ holds. Against itself it is never measured in full.
  if (viasOnly ? !hasVia_ : isOwnNet && (isItself || !mindsOwnCopper_)) return;

  const DbConn& other = latestConn(entry.id);
  std::span<const CopperPiece> pieces = pieces_;
  // sharesPinWith has to run before the two net tests, since it also sets the markers and shortens
  // pieces. If neither net minds its own copper, a shared pin ends the comparison here.
  if (!viasOnly && sharesPinWith(other, pieces) && !mindsOwnCopper_ && !mindsOwnCopper(other.net))
    return;
  copperPieces(other, 0, other.cornerCount - 1, buffers.others, &reach_);
  if (buffers.others.empty()) return;
  const auto areTwoVias = [&](const CopperPiece& piece, const CopperPiece& theirs) {
    const DbCrn &a = connection_.corner[piece.corner], &b = other.corner[theirs.corner];
    // Vias of the same kind at the same place count as one. This also keeps a via from being
    // measured against itself when the connection meets itself.
    return piece.isVia() && theirs.isVia() && (placeOf(a) != placeOf(b) || a.via != b.via);
  };
  for (const CopperPiece& piece : pieces) {
    for (const CopperPiece& theirs : buffers.others) {
      if (!areWithin(piece.box, theirs.box, margin_)) continue;
      if (viasOnly && !areTwoVias(piece, theirs)) continue;
      if (!checkAgainstPiece(piece, entry.id, other, theirs)) return;
    }
  }
}

// ------------------------------------------------------------------------ obstacles and texts

/// What lies wholly on the wrong side of an outline comes near none of its edges.
bool SpanCheck::checkInside(const ObstacleShape& shape, int layer, Party party) {
  for (const CopperPiece& piece : pieces_) {
    if (piece.teardrop) continue;  // its track tells
    const DbCrn& corner = connection_.corner[piece.corner];
    // A keep-out for tracks does not concern vias, and one for vias does not concern tracks.
    if (shape.kind == (piece.isVia() ? kObsTrackKeepOut : kObsViaKeepOut)) continue;
    if (piece.isVia() ? !viaShape(corner.via, layer) : piece.layer != layer) continue;
    // One corner is enough for a track: if another part of it lay on the other side, it would
    // cross an edge, and the edges are measured separately.
    const Point at = placeOf(corner);
    if (!shape.excludes(at)) continue;
    const Violation found{piece.isVia() ? kErrViaSpacing : kErrTrackSpacing, at, layer,
                          Party::connection(id_, piece.corner), party};
    // The key is the one measure uses for the outline's edges, whose piece is 0, so a place inside
    // and a place too near an edge share one marker.
    if (!fail(found, piece.isVia() ? piece.box : boxAround(at, at), {nameOf(piece), 0}))
      return false;
  }
  return true;
}

void SpanCheck::checkConnObs(const UrObjEntry& entry) {
  if (entry.net == connection_.net && !mindsOwnCopper_) return;
  const ObstacleShape& shape = obstacleShape(entry.id, entry.sub);
  if (shape.kind == kObsOpenLine || shape.kind == kObsCopperPour) return;
  const Party party = Party::obstacle(entry.id);
  for (const int layer : routingLayers) {
    if (!shape.isOn(layer) || (!hasVia_ && !(trackLayers_ >> layer & 1))) continue;
    const auto keepsAway = [&](const ObstacleShape::Edge& edge) {
      return measureAll({edge.figure, edge.box, layer, shape.objClass(), entry.net, party});
    };
    // A via keep-out asks for no distance from its edges: checkInside judges a via by its centre
    // alone.
    if (shape.kind != kObsViaKeepOut && !std::ranges::all_of(shape.edgesOn(layer), keepsAway))
      return;
    if (!checkInside(shape, layer, party)) return;
  }
}

void SpanCheck::checkConnText(const UrObjEntry& entry) {
  const DbText text = placedText(entry.id, entry.sub);
  const Figure figure = textBlock(text);
  const Extents box = figure.extents();
  for (const int layer : routingLayers) {
    // A text on layer 0 is measured on every routing layer.
    if (text.layer != 0 && text.layer != layer) continue;
    if (!measureAll({figure, box, layer, kTrackClass, 0, Party::text(entry.id)})) return;
  }
}

}  // namespace

int CheckConnSpan(const Check& check, int id, const DbConn* connection, int first, int last) {
  return SpanCheck(check, id, *connection, first, last, {}).run();
}

int CheckConnSpanEx(const Check& check, int id, const DbConn* connection, int first, int last,
                    int padsOff, int noViaRules) {
  // The leading true is ownNetToo: unlike CheckConnSpan, this also holds vias apart from pads and
  // vias of their own net.
  return SpanCheck(check, id, *connection, first, last, {true, padsOff != 0, noViaRules != 0})
      .run();
}
