// Which strokes hang together, and what they join. Strokes count as touching only where their
// centre lines meet: copper that merely overlaps at its edges is no joint to rely on.
#include "editor/pour/fill/draft.h"
#include "zibdb.h"
#include "zibdb/disjoint_sets.h"
#include "zibdb/marker_types.h"

namespace pour {
namespace {

// An end this near another centre line counts as lying on it. Islands caps the slack at half a
// stroke, so for thin strokes the cap decides.
constexpr double kSlackMils = 0.75;

// Groups the strokes by testing pairs that share a grid cell. Island numbers serve as indices into
// vectors sized by the pieces, and they hold for the order the pieces had at construction.
class Islands {
 public:
  explicit Islands(Draft& draft)
      : draft_(draft),
        pieces_(draft.pieces),
        slack_(std::min(draft.units.mils(kSlackMils), draft.width / 2)),
        groups_(int(pieces_.size())) {
    std::vector<Box> boxes;
    boxes.reserve(pieces_.size());
    for (const Piece& piece : pieces_) {
      const bool isTie = piece.role == Stroke::kTie;
      // Grown by its reach, a stroke's box meets that of a stroke its end just misses, so the pair
      // is not lost before touch() is asked.
      boxes.push_back(piece.curve.box().grown(isTie ? tieReach(draft, piece.width) : slack_));
    }
    grid_ = Grid(std::move(boxes));
    for (int cell = 0; cell < grid_.cellCount(); ++cell) joinWithin(grid_.cell(cell));
  }

  int of(int piece) { return groups_.groupOf(piece); }

  /// The islands whose copper runs into that of a neighbour.
  std::vector<int> touching(const Neighbour& other) {
    const bool isTrack = other.sort == Neighbour::kTrack;
    // Centre lines are tested here, so half a stroke is added to count the copper's edge. With
    // strokes 10 wide, a line passing 4 units from a pad touches it, while one 4 units from a
    // track does not.
    const Region region(other.shape.grown(isTrack ? 1 : draft_.width / 2));
    std::vector<int> found;
    grid_.each(region.box(), [&](int piece) {
      if (std::ranges::count(found, of(piece)) == 0 && region.meets(pieces_[piece].curve))
        found.push_back(of(piece));
    });
    return found;
  }

 private:
  /// Most strokes of a cell are of one island already. Only the others need a look, and only until
  /// they have joined it.
  void joinWithin(std::span<const int> cell) {
    if (cell.empty()) return;
    draft_.step();
    int main = of(cell[0]);
    for (const int piece : cell) main = std::min(main, of(piece));
    for (const int piece : cell) {
      if (of(piece) == of(main)) continue;
      for (const int other : cell) {
        if (!grid_.box(piece).meets(grid_.box(other)) || of(piece) == of(other)) continue;
        if (!touch(pieces_[piece], pieces_[other])) continue;
        groups_.join(piece, other);
        // Stopping here loses no joint: a stroke still outside the main island goes through the
        // whole cell in its own turn.
        if (of(piece) == of(main)) break;
      }
    }
  }

  bool touch(const Piece& one, const Piece& other) const {
    Vec found[2];
    return crossings(one.curve, other.curve, found) || endsOn(one, other) || endsOn(other, one);
  }

  bool endsOn(const Piece& one, const Piece& other) const {
    // A tie gets the longer reach at its far end alone, and just towards strokes of its own
    // source, so it cannot hook onto some other ring nearby.
    const bool tiesIt = one.role == Stroke::kTie && one.source == other.source;
    return other.curve.distanceTo(one.curve.a) < slack_ ||
           other.curve.distanceTo(one.curve.b) < (tiesIt ? tieReach(draft_, one.width) : slack_);
  }

  Draft& draft_;
  const std::vector<Piece>& pieces_;
  const double slack_;
  DisjointSets groups_;
  Grid grid_;
};

void findTouches(Draft& draft, Islands& islands) {
  for (const Neighbour& other : draft.around.neighbours) {
    const bool conducts = other.sort == Neighbour::kPad || other.sort == Neighbour::kVia ||
                          other.sort == Neighbour::kTrack;
    if (!conducts || !draft.isOwn(other)) continue;
    draft.step();
    // Keeps a pointer into draft.around.neighbours, which must not grow or move while the touches
    // are in use.
    draft.touches.push_back({&other, islands.touching(other)});
  }
}

bool isSeed(const Draft& draft, const Neighbour& other) {
  return !draft.growsFromSeedsOnly() || (other.sort == Neighbour::kPad && isSeedPin(other));
}

DbError unreachedMarker(const Draft& draft, const Neighbour& pad) {
  const Point place = draft.units.boardPlace(pad.origin);
  DbError marker{};
  marker.x = place.x;
  marker.y = place.y;
  marker.object1 = static_cast<const DbComp*>(AltGetPtr(kKindComponent, pad.id))->uid;
  marker.object2 = draft.zone.uid;
  marker.detail1 = int16_t(pad.part);
  marker.kind1 = kKindComponent;
  marker.kind2 = kKindObstacle;
  marker.type = kErrPadNotPoured;
  marker.layer = draft.zone.layer;
  return marker;
}

}  // namespace

bool isSeedPin(const Neighbour& pad) {
  DbAttr mark;
  return AttrGet(kAttrTestPin, kKindComponent, pad.id, pad.part, &mark) && mark.value != 0;
}

void GeoAreaSubnets(Draft& draft) {
  Islands islands(draft);
  findTouches(draft, islands);
}

void GeoIslandsRemove(Draft& draft) {
  Islands islands(draft);
  findTouches(draft, islands);
  std::vector<bool> stays(draft.pieces.size());
  for (const Touch& touch : draft.touches) {
    if (!isSeed(draft, *touch.copper)) continue;
    for (const int island : touch.islands) stays[island] = true;
  }
  // The touches must lose the dropped islands too, since GeoPourPadCheck takes any island left in
  // the list as a sign that the pad is joined.
  for (Touch& touch : draft.touches)
    std::erase_if(touch.islands, [&](int island) { return !stays[island]; });
  size_t kept = 0;
  for (int i = 0; i < int(draft.pieces.size()); ++i) {
    // Moves the strokes down in place. The islands still answer for the old index i, which works
    // because `kept` does not pass i and the groups do not read the pieces.
    if (stays[islands.of(i)]) draft.pieces[kept++] = draft.pieces[i];
  }
  draft.pieces.resize(kept);
}

std::vector<DbError> GeoPourPadCheck(const Draft& draft) {
  if (draft.zone.kind != kObsCopperPour) return {};
  // Here treatmentOf isolates the pads that are no seeds, so an untouched pad is expected.
  if (draft.isolatesOwnTracks() && draft.growsFromSeedsOnly()) return {};
  std::vector<const Neighbour*> joined, unreached;
  for (const auto& [pad, islands] : draft.touches) {
    if (pad->sort != Neighbour::kPad) continue;
    const auto isOnPad = [&](Vec p) { return p == pad->origin || pad->shape.contains(p); };
    // A routed track that ends on the pad joins it even where no fill does.
    if (!islands.empty() || std::ranges::any_of(draft.around.trackEnds, isOnPad))
      joined.push_back(pad);
    else if (draft.inside.shape().contains(pad->origin))
      unreached.push_back(pad);
  }
  // What lies in a pad hangs on it: vias in the exposed pad of a chip, for one.
  std::vector<DbError> markers;
  for (const Neighbour* const pad : unreached) {
    const auto holdsIt = [&](const Neighbour* other) { return other->shape.contains(pad->origin); };
    // The other pad must be strictly larger, so a pad does not silence itself and two of one size
    // both keep their markers. Of a 20 by 20 pad within a 60 by 60 one, both unreached, the larger
    // alone is reported.
    const auto tellsForIt = [&](const Neighbour* other) {
      return holdsIt(other) && other->size.x * other->size.y > pad->size.x * pad->size.y;
    };
    if (std::ranges::none_of(joined, holdsIt) && std::ranges::none_of(unreached, tellsForIt))
      markers.push_back(unreachedMarker(draft, *pad));
  }
  return markers;
}

}  // namespace pour
