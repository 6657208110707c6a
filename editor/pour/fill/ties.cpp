// Ties: up to four spokes from the centre of an own pad or via to the ring around it. A spoke is
// laid whole or not at all.
#include "editor/pour/fill/draft.h"

namespace pour {
namespace {

constexpr int kEighthTurn = kQuarterTurn / 2;

struct Spoke {
  Curve full;   ///< to the outer edge of the ring
  Curve drawn;  ///< shorter, so that its round end stops there
  double width;
};

bool isClear(const Draft& draft, const Spoke& spoke) {
  Spans inside;
  if (!draft.inside.cover(spoke.full, inside)) return false;
  // Keep-offs leave room for a stroke of the fill; a wider tie needs more.
  const double extra = std::max(0.0, (spoke.width - draft.width) / 2);
  return !draft.keepOffGrid.any(spoke.full.box().grown(extra), [&](int i) {
    const KeepOff& keepOff = draft.keepOffs[i];
    if (!keepOff.stopsTies) return false;
    if (keepOff.region.meets(spoke.full)) return true;
    return extra > 0 && Region(keepOff.region.shape().grown(extra)).meets(spoke.drawn);
  });
}

/// Other pours keep off the lines along the outline. Whether the spoke reaches beyond those, where
/// it has left its pad.
bool passesOutline(const Draft& draft, const Neighbour& land, const Spoke& spoke) {
  const double radius = std::min(land.size.x, land.size.y) / 2;
  const Curve bare = spoke.drawn.part(radius / spoke.drawn.chord(), 1);
  const Region reach(Shape::band(bare, (spoke.width - draft.width) / 2));
  const Polygon& outline = *draft.inside.shape().polygon;
  return outline.grid().any(reach.box(), [&](int i) { return reach.meets(outline.edges()[i]); });
}

/// False when no spoke could be laid.
bool laySpokes(Draft& draft, int source, int angle, const std::vector<Curve>& ring) {
  const Neighbour& land = draft.around.neighbours[source];
  bool any = false;
  for (int quarter = 0; quarter < 4; ++quarter) {
    const Vec way = GeoDirFromAngle(angle + quarter * kQuarterTurn);
    const double full =
        (quarter % 2 ? land.size.y : land.size.x) / 2 + draft.clearances.from(land) + draft.width;
    const auto spokeOf = [&](double width) {
      const Vec tip = land.centre + way * (full - width / 2);
      return Spoke{{land.centre, land.centre + way * full}, {land.centre, tip}, width};
    };
    Spoke spoke = spokeOf(draft.tieWidthFor(land));
    if (!isClear(draft, spoke)) continue;
    if (passesOutline(draft, land, spoke)) spoke = spokeOf(draft.width);
    const bool reachesRing = std::ranges::any_of(ring, [&](const Curve& part) {
      return part.distanceTo(spoke.drawn.b) < tieReach(draft, spoke.width);
    });
    if (!reachesRing) continue;
    draft.add({spoke.drawn, Stroke::kTie, source, spoke.width});
    any = true;
  }
  return any;
}

}  // namespace

void GeoAddTies(Draft& draft) {
  if (draft.tied.empty()) return;
  std::vector<std::vector<Curve>> rings(draft.around.neighbours.size());
  for (const Piece& piece : draft.pieces) {
    if (piece.source != kNobody && draft.isOwn(draft.around.neighbours[piece.source]))
      rings[piece.source].push_back(piece.curve);
  }
  for (const int source : draft.tied) {
    draft.step();
    const Neighbour& land = draft.around.neighbours[source];
    const bool isPad = land.sort == Neighbour::kPad;
    const int angle = land.isRound ? (isPad ? land.angle : 0) + kEighthTurn : land.angle;
    if (!laySpokes(draft, source, angle, rings[source]) && land.isRound && isPad)
      laySpokes(draft, source, angle + kEighthTurn, rings[source]);
  }
}

}  // namespace pour
