// A pad against the pads, vias, obstacles and texts near it. Tracks are not measured from here:
// each connection minds the pads that it passes.
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

// Checks one pad on one component record. `run` takes the routing layers in turn, sets the pad's
// figure for the layer, and lets the function for each kind of neighbour measure against it.
// Violations are merged by `note` and handed to the check only after the last layer.
class PadCheck {
 public:
  // The sign of `net` chooses the kind of check: -12 means net 12 with `viasOnly_` set. Net 0 has
  // no sign, so it always gets the full check.
  PadCheck(const Check& check, int component, int pin, int net, const DbComp& record)
      : check_(check),
        component_(component),
        pin_(pin),
        net_(std::abs(net)),
        viasOnly_(net < 0),
        record_(record),
        pad_(record, pin) {}

  bool run(bool withConnections);

 private:
  void note(Violation found);
  int spacing(int otherClass, int otherNet) const {
    return objSpacing(layer_, pad_.objClass(), net_, otherClass, otherNet);
  }
  bool isTooCloseTo(const Figure& other, const Extents& box, int spacing, Violation& found) const;
  MarkerType viaType() const { return net_ && !viasOnly_ ? kErrViaSpacing : kErrViaLocation; }
  bool mayHoldVia(int padFlags, int otherNet) const;
  bool hasConnectionOf(int net) const;

  // Each fills in what it finds, and answers whether there is a violation.
  bool hitsPad(const UrObjEntry& entry, Violation& found) const;
  bool hitsObstacle(const UrObjEntry& entry, Violation& found) const;
  bool hitsText(const UrObjEntry& entry, Violation& found) const;
  /// The same for a connection's vias, but true when they pass.
  bool checkPadConn(const UrObjEntry& entry, Violation& found) const;

  // This and `record_` are references, so the check and the record must outlive the object.
  const Check& check_;
  const int component_, pin_, net_;
  const bool viasOnly_;  ///< only where vias stand is checked, but also within the own net
  const DbComp& record_;
  const PlacedPad pad_;
  // `run` sets these three together for each layer. The functions that measure rely on them and
  // must not be called before.
  int layer_ = 0;  ///< at hand, and the pad there
  Figure figure_;
  Extents box_;
  std::vector<Violation> found_;
};

bool PadCheck::run(bool withConnections) {
  // Shared by all calls, so `run` must not be entered again while its loop is still reading the
  // list.
  static MzGatherList neighbours;
  bool passed = true;
  for (const int layer : routingLayers) {
    const std::optional<Figure> figure = pad_.figure(layer);
    if (!figure) continue;
    layer_ = layer, figure_ = *figure, box_ = figure->extents();
    check_.scope.gatherNearBox(box_, pad_.objClass(), layer, neighbours);
    for (size_t i = neighbours.size(); i-- > 0;) {
      const UrObjEntry& entry = neighbours[i];
      // The type holds for obstacles and texts. The functions for pads and connections replace it.
      Violation found{kErrPadToObstacle, pad_.at, layer, Party::pad(record_, pin_)};
      const bool isHit = entry.kind == kPadEntry ? hitsPad(entry, found)
                         : entry.kind == kConnectionEntry
                             ? withConnections && !checkPadConn(entry, found)
                         : entry.kind == kObstacleEntry ? hitsObstacle(entry, found)
                         : entry.kind == kTextEntry     ? hitsText(entry, found)
                                                        : !viasOnly_;  // the edge of the map
      if (!isHit) continue;
      // Without recording the first hit settles the answer, and the other layers are not looked
      // at.
      if (!check_.isRecording()) return false;
      passed = false;
      // Coming too near the edge of the map fails the pad, but leaves no violation, as there is no
      // object to name.
      if (entry.kind != kBoardEdgeEntry) note(found);
    }
  }
  for (const Violation& found : found_) CheckAddError(check_, found);
  return passed;
}

/// Two objects are reported once, whatever layers they meet on, and alike from both sides.
void PadCheck::note(Violation found) {
  // Pads are put in rising order, so that checking component 7 against 3 gives the same pair as
  // checking 3 against 7.
  if (found.second.kind == kKindComponent && found.second < found.first)
    std::swap(found.first, found.second);
  const auto known = std::ranges::find_if(found_, [&](const Violation& other) {
    return other.first == found.first && other.second == found.second && other.type == found.type;
  });
  if (known == found_.end()) return found_.push_back(found);
  // The smaller distance wins. With 40 on layer 1 and 25 on layer 2, the pair is kept once with
  // 25, and its layer becomes 0.
  if (known->actual <= found.actual) found = *known;
  *known = found;
  known->layer = 0;
}

bool PadCheck::isTooCloseTo(const Figure& other, const Extents& box, int spacing,
                            Violation& found) const {
  // The boxes are compared first, which spares the exact distance for objects that are clearly far
  // apart.
  if (!areWithin(box_, box, spacing)) return false;
  const double gap = signedGap(figure_, other);
  if (!isTooClose(gap, spacing)) return false;
  found.actual = rounded(gap);
  found.required = spacing;
  return true;
}

/// Whether a pad with these flags and a via are of one net and may be as near as they like.
bool PadCheck::mayHoldVia(int padFlags, int otherNet) const {
  const bool isAllowed = padFlags & kPadViasUnder;
  // A pad checked without a net is judged by the connections at its pin: the via's net must be
  // among them, and the pad must allow vias under it.
  if (net_ == 0) return isAllowed && otherNet != 0 && hasConnectionOf(otherNet);
  // In the full check the same net is enough. When only the place of vias is checked, the pad's
  // flag must allow it as well.
  return otherNet == net_ && (!viasOnly_ || isAllowed);
}

bool PadCheck::hitsPad(const UrObjEntry& entry, Violation& found) const {
  const bool isSibling = entry.id == component_;
  // A pad is not measured against itself. If the component is not turned by a multiple of a
  // quarter turn, its pads are not measured among themselves at all.
  if (isSibling && (entry.sub == pin_ || record_.rotation % kQuarterTurn != 0)) return false;
  // Siblings are taken from the record under check, which need not be the one that `latestComp`
  // gives.
  const DbComp& owner = isSibling ? record_ : latestComp(entry.id);
  const bool isVia = owner.freeVia & kFreeViaOrTestPoint;
  if (viasOnly_ && !isVia && !pad_.isFreeVia) return false;
  const PlacedPad other(owner, entry.sub);
  // Applies when exactly one of the two is a via. The flags must come from the other one, the pad
  // that would hold it.
  if (isVia != pad_.isFreeVia && mayHoldVia(isVia ? pad_.flags : other.flags, entry.net))
    return false;
  const std::optional<Figure> figure = other.figure(layer_);
  // The pads of one component stand as its maker wants them, whatever their nets ask for.
  const int room = isSibling ? objSpacing(layer_, pad_.objClass(), 0, other.objClass(), 0)
                             : spacing(other.objClass(), entry.net);
  if (!figure || !isTooCloseTo(*figure, figure->extents(), room, found)) return false;
  found.type = isVia || pad_.isFreeVia ? viaType() : kErrPadSpacing;
  found.at = midpointOf(pad_.at, other.at);
  found.second = Party::pad(owner, entry.sub);
  return true;
}

bool PadCheck::checkPadConn(const UrObjEntry& entry, Violation& found) const {
  // A free via is not a pad that could allow vias under it, so it passes no flags.
  if (mayHoldVia(pad_.isFreeVia ? 0 : pad_.flags, entry.net)) return true;
  found.type = viaType();
  found.second = Party::connection(entry.id);
  // Stops at the first via that is too near, and `found` then holds the distance to that one.
  // Corners without a via, or whose via has no shape on this layer, are passed over.
  return std::ranges::none_of(cornersOf(latestConn(entry.id)), [&](const DbCrn& corner) {
    const ViaShape via = corner.via ? viaShape(corner.via, layer_) : ViaShape{};
    const Point at = placeOf(corner);
    return via && isTooCloseTo(via.figure(at), boxAround(at, at, via.reach()),
                               spacing(kViaClass, entry.net), found);
  });
}

bool PadCheck::hasConnectionOf(int net) const {
  if (net == net_) return true;
  // Several connections may end at one pin. `ConnFind` goes on from the id it is given, starting
  // with 0, and answers 0 after the last.
  for (int id = ConnFind(component_, pin_, 0); id != 0; id = ConnFind(component_, pin_, id))
    if (latestConn(id).net == net) return true;
  return false;
}

bool PadCheck::hitsObstacle(const UrObjEntry& entry, Violation& found) const {
  // The place of vias is not a matter of obstacles. When recording, an obstacle whose net is
  // connected at this pin is passed over as well.
  if (viasOnly_ || (check_.isRecording() && entry.net > 0 && hasConnectionOf(entry.net)))
    return false;
  const ObstacleShape& shape = obstacleShape(entry.id, entry.sub);
  if (!shape.isOn(layer_) || (entry.sub == component_ && shape.tiedPin == pin_)) return false;
  if (shape.kind == kObsOpenLine || shape.kind == kObsCopperPour || shape.kind == kObsTrackKeepOut)
    return false;
  // Keep-outs for vias and routes concern a free via, but not the pad of an ordinary component.
  if (!pad_.isFreeVia && (shape.kind == kObsViaKeepOut || shape.kind == kObsRouteKeepOut))
    return false;
  if (shape.kind == kObsViaKeepOut) found.type = kErrViaSpacing;
  found.second = Party::obstacle(entry.id);
  const int room = spacing(shape.objClass(), entry.net);
  const auto isNear = [&](const ObstacleShape::Edge& edge) {
    return isTooCloseTo(edge.figure, edge.box, room, found);
  };
  // A pad in the middle of a large filled obstacle can be far from all its edges, so its centre is
  // tested too. In that case the actual and required distances stay 0.
  return std::ranges::any_of(shape.edgesOn(layer_), isNear) ||
         (hasInside(shape.kind) && shape.holds(pad_.at));
}

bool PadCheck::hitsText(const UrObjEntry& entry, Violation& found) const {
  const DbText text = placedText(entry.id, entry.sub);
  // A text on layer 0 counts on every layer.
  if (text.layer != 0 && text.layer != layer_) return false;
  found.second = Party::text(entry.id);
  const Figure block = textBlock(text);
  return isTooCloseTo(block, block.extents(), spacing(kTrackClass, 0), found);
}

}  // namespace

int CheckPad(const Check& check, int component, int pin, int net, const DbComp* record,
             int withConnections) {
  if (component == 0) ComErrVoid(2189041);
  return PadCheck(check, component, pin, net, *record).run(withConnections == 1);
}

int CheckCompPads(const Check& check, int component, const DbComp* record, int withConnections) {
  const auto passes = [&](int pin, int net) {
    return CheckPad(check, component, pin, net, record, withConnections) != 0;
  };
  if (record->freeVia & kFreeViaOrTestPoint) {
    const int net = qtreeBuilt ? MzQTreePinNet(component, 1) : netOfPad(component, 1);
    // Kept in a variable so that both checks run even if the first fails. For net 12 they are
    // called with -12 and then with 12.
    const bool mayStand = passes(1, -net);
    return passes(1, net) && mayStand;
  }
  bool passed = true;
  // The pins are checked with net 0, which makes `mayHoldVia` go by the connections at each pin.
  // After a failure only a reporting check goes on to the remaining pins.
  for (int pin = padCountOf(*record); pin >= 1 && (passed || check.mode == kCheckReport); --pin)
    passed &= passes(pin, 0);
  return passed;
}
