/*
 * Checks a merged board's copper against pads that have changed, and against the keep-outs of
 * parts with another footprint. For each pin, clearPins() makes a visitor to which eachCopper()
 * hands routes, other pads and drawn shapes. What is too near goes to its CopperClearing, and
 * finish() yields the lines. copperInKeepOutsOf() only reports and removes nothing.
 */
#include "eco/clearing.h"

#include "messages/library.h"
#include "messages/netlists.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/copper_clearing.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::cleared_pins;
using texts::copper_clearing::kWithoutNet, texts::copper_clearing::kTooNear;

/// Goes over the board's copper for the sake of one pin.
class Clearing : public CopperVisitor {
 public:
  /// `pins` are cleared one after the other, in their order.
  Clearing(const std::set<PinName>& pins, const PinName& pin, Pin pad)
      : pins_(pins),
        pin_(pin),
        pad_(pad),
        net_(netOfPad(pad.component, pad.pad)),
        clearing_(pin.text(), withNet(pad, net_)) {
    clearing_.add(pad, net_);
  }

  std::vector<std::string> finish() {
    // Free vias are component records, so they go only now, when eachCopper() no longer walks over
    // them.
    deleteRecords(kKindComponent, clearing_.freeVias());
    return clearing_.lines();
  }

  void route(const RoutedCopper& route) override {
    if (route.net == net_) return;
    // Without a connection, the id is that of a drawn obstacle, which is reported or refused but
    // not cut.
    if (route.connection)
      clearing_.clear(route.id);
    else if (clearing_.near().meetsRoute(route.corners))
      tellOf(*ObsGetPtr(route.id), clearing_.touching().meetsRoute(route.corners));
  }

  void pads(int component, const DbComp& record) override {
    if (component == pad_.component) return;
    for (int pin = 1, pins = padCountOf(record); pin <= pins; ++pin) {
      const int net = netOfPad(component, pin);
      if (clearing_.near().meetsPad({component, pin}, net) && !hasToldOf(component, pin))
        clearing_.clear({component, pin}, net);
    }
  }

  void obstacle(const DbObs& drawn, int, int component) override {
    if (component != 0) return;
    const ObstacleShape shape = shapeOf(drawn);
    if (drawn.kind == kObsBoardOutline) {
      // A pad whose centre is outside gets no nearness warning, so a part that waits beside the
      // board gets neither message.
      if (reachesOver(shape))
        clearing_.warn(kReachesOver, LangStr(kOutline), placed().at);
      else if (clearing_.near().meets(shape) && !shape.excludes(placed().at))
        clearing_.warn(kTooNear, LangStr(kOutline), placed().at);
      return;
    }
    const int drawnNet = std::max<int>(drawn.net, 0);  // none, too, when its net has just gone
    if (drawnNet != net_ && clearing_.near().meets(shape, drawnNet))
      tellOf(drawn, clearing_.touching().meets(shape));
  }

  void text(const DbText&, int, int) override {}

 private:
  void tellOf(const DbObs& drawn, bool isTouched) {
    const std::string owner = drawn.net > 0 ? messageText(kNet, NameStr(NetGetPtr(drawn.net)->name))
                                            : LangStr(kWithoutNet);
    const std::string copper = messageText(kDrawn, NameStr(drawn.name), owner);
    // This ends the whole merge before the output is saved, so no lines come back.
    if (isTouched) throw MergeRefused(messageText(kWouldTouch, pin_.text(), copper));
    clearing_.warn(kTooNear, copper, placed().at);
  }

  /// It was a pin's turn before.
  bool hasToldOf(int component, int pad) const {
    const PinName name = pinNameOf(component, pad);
    // Pins take their turns in the set's order. If C1.1 sorts before R1.1 and both are in the set,
    // the pair is dealt with in the turn of C1.1 and passed over in that of R1.1.
    return name < pin_ && pins_.contains(name);
  }

  PlacedPad placed() const { return {*CompGetPtr(pad_.component), pad_.pad}; }

  /// Parts that wait beside the board do not.
  bool reachesOver(const ObstacleShape& outline) const {
    const DbComp& part = *CompGetPtr(pad_.component);
    const auto isOutside = [&](int pin) { return outline.excludes(PlacedPad(part, pin).at); };
    if (clearing_.touching().meets(outline)) return true;
    if (!isOutside(pad_.pad)) return false;
    // This pad's centre is outside, so one pad inside means that the part straddles the outline.
    // With pad 1 outside and pad 2 inside the answer is true, with both outside false.
    for (int pin = padCountOf(part); pin > 0; --pin)
      if (!isOutside(pin)) return true;
    return false;
  }

  const std::set<PinName>& pins_;
  const PinName& pin_;
  const Pin pad_;
  const int net_;
  // Must stay below net_: members are initialised in the order of their declaration, and this one
  // reads net_.
  CopperClearing clearing_;
};

/// Where it holds some of that copper. One for vias lets tracks pass, and one for tracks vias.
std::optional<Point> copperIn(const ObstacleShape& keepOut, RouteCorners corners) {
  std::vector<CopperPiece> pieces;
  copperPieces(corners, 0, corners.last(), pieces, &keepOut.box);
  for (const CopperPiece& piece : pieces) {
    const int from = piece.corner, to = piece.isVia() ? from : nextCorner(corners, from);
    if (keepOut.kind == (piece.isVia() ? kObsTrackKeepOut : kObsViaKeepOut)) continue;
    if (!piece.isVia() && !keepOut.isOn(piece.layer)) continue;
    // A track that lies wholly inside meets no edge, so its ends are tested first. The edges then
    // find copper that passes through with both ends outside.
    for (const int end : {from, to})
      if (keepOut.holds(placeOf(corners[end]))) return placeOf(corners[end]);
    const Figure copper = piece.isVia()
                              ? Figure::disc(placeOf(corners[from]), viaReach(corners[from].via))
                              : trackFigure(corners, from);
    // The place returned is the middle of the edge that is met, not the point of contact.
    for (const ObstacleShape::Edge& edge : keepOut.edges)
      if (gap(edge.figure, copper) == 0) return edge.middle;
  }
  return {};
}

}  // namespace

std::vector<std::string> clearPins(const std::set<PinName>& pins) {
  constexpr ObstacleKinds kInTheWay = kDrawnCopper | kindSet(kObsBoardOutline);
  MzLevTableInit();
  std::vector<std::string> lines;
  for (const PinName& pin : pins) {
    const int component = CompFind(pin.part.c_str());
    // The merge also lists pins of parts that it has removed, so a name may find nothing here.
    // Each pin is looked up afresh because finish() may just have deleted components.
    const int pad = component ? padNamed(component, pin) : 0;
    if (pad == 0) continue;
    Clearing clearing(pins, pin, {component, pad});
    eachCopper({.kinds = kInTheWay}, clearing);
    std::ranges::move(clearing.finish(), std::back_inserter(lines));
  }
  return lines;
}

std::vector<std::string> copperInKeepOutsOf(const std::set<std::string>& parts) {
  std::vector<std::string> lines;
  const auto isKeepOut = [](const DbObs& obstacle) { return isAmong(kKeepOuts, obstacle.kind); };
  for (const auto& [id, component] : placedObstacles(isKeepOut)) {
    const std::string part = component != 0 ? NameStr(CompGetPtr(component)->name) : "";
    if (!parts.contains(part)) continue;
    const ObstacleShape& keepOut = obstacleShape(id, component);
    CopperClearing told(part, messageText(kKeepOut, part));
    std::set<int> nets;
    eachRoute([&](const RoutedCopper& route) {
      const std::optional<Point> at = copperIn(keepOut, route.corners);
      // A net is noted only once a route of it is found inside. If its first route misses and the
      // next two hit, the second gives the line and the third is silent. Another keep-out starts
      // with an empty set and may name the net again.
      if (!at || !nets.insert(route.net).second) return;
      const char* net = route.net != 0 ? NameStr(NetGetPtr(route.net)->name) : LangStr(kWithoutNet);
      told.warn(kLiesOver, net, *at);
    });
    std::ranges::move(told.lines(), std::back_inserter(lines));
  }
  return lines;
}
