/*
 * Decides whether a changed version of a connection may replace the present one, and puts it in
 * place. The clearance test looks only at the span that differs, while the test of joins compares
 * what the old and the new copper touch among the neighbours that the index gathers. Both measure
 * against latestConn, so they must run before install; afterwards the change would be compared
 * with itself. The index has to be built for all of this, and install updates it together with the
 * open edit, so that the next trial sees the new copper.
 */
#include "editor/checks/trial.h"

#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/joined_pins.h"

namespace {

/// Whether routed connections alone join all of the net.
bool isWhole(int net) {
  // Each routed connection merges the pins it joins, so a single group at the end means that every
  // one hangs together. One open connection is enough for a no.
  JoinedPins joined;
  for (const int id : latestConnectionsOfNet(net)) {
    const DbConn& connection = latestConn(id);
    if (!isRouted(connection)) return false;
    joined.join(connection);
  }
  return joined.groupCount() == 1;
}

/// One that moves to a place beside its old one is not lost.
bool losesVia(const DbConn& before, const DbConn& changed) {
  return std::ranges::any_of(cornersOf(before), [&](const DbCrn& was) {
    return was.via && std::ranges::none_of(cornersOf(changed), [&](const DbCrn& now) {
             // With a viaReach of 20, a via that moved by 40 still counts as kept, and one that
             // moved by 41 is lost.
             return now.via && DistPointPoint(was.x, was.y, now.x, now.y) <= 2 * viaReach(was.via);
           });
  });
}

bool hasViaAt(const DbConn& connection, Point place) {
  return std::ranges::any_of(cornersOf(connection), [&](const DbCrn& corner) {
    return corner.via && placeOf(corner) == place;
  });
}

/// Whether `waiting` has a loose end at a via that is gone from there: its open piece is to be
/// routed on from that via.
bool strandsLooseEnd(const DbConn& before, const DbConn& changed, const DbConn& waiting) {
  for (int i = 1; i < lastCorner(waiting); ++i) {
    // Only a corner where open and routed segments meet is a loose end. The loop leaves out both
    // end corners, which have a segment on one side only.
    if ((waiting.corner[i - 1].layer == 0) == (waiting.corner[i].layer == 0)) continue;
    const Point end = placeOf(waiting.corner[i]);
    if (hasViaAt(before, end) && !hasViaAt(changed, end)) return true;
  }
  return false;
}

/// Whether a figure on the layer touches that pad, connection or obstacle.
bool touches(const Figure& figure, int layer, const UrObjEntry& other) {
  const auto meets = [&](const std::optional<Figure>& theirs) {
    // No figure means no copper on this layer. A gap of 0 already counts as touching.
    return theirs && signedGap(figure, *theirs) <= 0;
  };
  if (other.kind == kPadEntry)
    return meets(PlacedPad(latestComp(other.id), other.sub).figure(layer));
  if (other.kind == kConnectionEntry) {
    static std::vector<CopperPiece> pieces;
    const DbConn& connection = latestConn(other.id);
    const Extents box = figure.extents();
    // The box keeps the pieces to those near the figure, which matters because this runs for each
    // piece and layer of the other route.
    copperPieces(connection, 0, lastCorner(connection), pieces, &box);
    return std::ranges::any_of(pieces, [&](const CopperPiece& piece) {
      return meets(pieceFigure(connection, piece, layer));
    });
  }
  const ObstacleShape& shape = obstacleShape(other.id, other.sub);
  // A figure lying wholly inside an outline meets none of its edges, so its first spot is tested
  // as well.
  return shape.isOn(layer) &&
         (shape.excludes({rounded(figure.spot[0].x), rounded(figure.spot[0].y)}) ||
          std::ranges::any_of(shape.edgesOn(layer), meets, &ObstacleShape::Edge::figure));
}

// The order is a ranking from weakest to strongest: keepsJoins compares the values with `<`.
enum Contact { kNoContact, kByRim, kByCentreLine };

Contact contactOf(const DbConn& connection, const UrObjEntry& other) {
  std::vector<CopperPiece> pieces;
  copperPieces(connection, 0, lastCorner(connection), pieces);
  Contact best = kNoContact;
  for (const CopperPiece& piece : pieces) {
    for (const int layer : routingLayers) {
      std::optional<Figure> figure = pieceFigure(connection, piece, layer);
      if (!figure || !touches(*figure, layer, other)) continue;
      // Without its radius the figure shrinks to its centre line, which tells a real join from
      // copper that merely grazes the other's rim.
      figure->radius = 0;
      if (touches(*figure, layer, other)) return kByCentreLine;
      best = kByRim;
    }
  }
  return best;
}

}  // namespace

bool Route::runsAs(const DbConn& other) const {
  const auto areAlike = [&](const DbCrn& a, const DbCrn& b) {
    // No segment starts at the last corner, so its layer and width mean nothing and may differ.
    // The address comparison works only while the first argument comes from this route.
    const bool isEnd = &a == corner + last();
    return placeOf(a) == placeOf(b) && a.via == b.via &&
           (isEnd || (a.layer == b.layer && a.width == b.width));
  };
  return std::ranges::equal(cornersOf(*this), cornersOf(other), areAlike);
}

bool hasZone(int net) {
  const auto isItsPour = [&](const DbObs& o) { return o.kind == kObsCopperPour && o.net == net; };
  return GeoNetOnPlane(net) || !placedObstacles(isItsPour).empty();
}

bool keepsClearances(int id, const DbConn& changed, bool ownNetPasses) {
  const CornerSpan span = changedSpan(changed, latestConn(id), false);
  const IndexedBoard board;
  return CheckConnSpan({.scope = board, .ownNetPasses = ownNetPasses}, id, &changed, span.first,
                       span.last);
}

bool keepsJoins(int id, const DbConn& changed) {
  const DbConn& before = latestConn(id);
  if (isRouted(before) && !isRouted(changed)) return false;
  // A plane or pour may be reached through that via, and the contact tests below do not show that
  // join.
  if (losesVia(before, changed) && hasZone(before.net)) return false;
  static MzGatherList near;
  // Gathered around the old route, since only something it touched before can be lost.
  MzQTreeGatherConn(&before, 0, lastCorner(before), near);
  const auto isStranded = [&](const UrObjEntry& other) {
    return other.kind == kConnectionEntry && other.net == before.net &&
           strandsLooseEnd(before, changed, latestConn(other.id));
  };
  if (std::ranges::any_of(near, isStranded)) return false;
  const auto isLost = [&](const UrObjEntry& other) {
    if (other.net != before.net || (other.kind == kConnectionEntry && other.id == id)) return false;
    const Contact had = contactOf(before, other);
    // Falling from centre line to rim counts as a loss too, not just losing contact altogether.
    return had != kNoContact && contactOf(changed, other) < had;
  };
  const auto isLostCopper = [&](const UrObjEntry& other) {
    return other.kind == kObstacleEntry && isLost(other);
  };
  if (std::ranges::none_of(near, isLost)) return true;
  // Lost contacts are forgiven if the net's connections join every pin by themselves. Contact with
  // an obstacle is not, because isWhole looks at connections only and knows nothing of such
  // copper.
  return isWhole(before.net) && std::ranges::none_of(near, isLostCopper);
}

void install(int id, const DbConn& changed) {
  // A copy is needed because the box is recalculated in the record, and that must happen before
  // the edit and the index both take it.
  Route complete(changed);
  ConnCalcMinMax(&complete);
  AltPut(kKindConnection, id, 0, &complete);
  MzQTreeReloadConn(id, &complete);
}
