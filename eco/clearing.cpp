#include "eco/clearing.h"

#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/copper_claim.h"
#include "zibdb/scratch.h"

namespace {

std::string withNet(const PinName& pin, int net) {
  return pin.text() + " of " + (net != 0 ? NameStr(NetGetPtr(net)->name) : "no net");
}

/// From the datum, as the editor shows it.
std::string textOf(Point place) {
  const std::string x = UiUnitsFromBase(place.x - boardHeader().datumX);
  return x + ", " + UiUnitsFromBase(place.y - boardHeader().datumY);
}

/// Goes over the board's copper for the sake of one pin.
class Clearing : public CopperVisitor {
 public:
  /// `pins` are cleared one after the other, in their order.
  Clearing(const std::set<PinName>& pins, const PinName& pin, Pad pad)
      : pins_(pins), pin_(pin), pad_(pad), net_(netOfPad(pad.first, pad.second)) {
    touching_.add(pad), near_.add(pad, net_);
  }

  /// What it did, line by line.
  std::vector<std::string> finish() {
    deleteRecords(kKindComponent, vias_);
    std::vector<std::string> lines;
    for (const std::string& name : cutNets_)
      lines.push_back("Net " + name + " is unrouted where it came too near " + pin_.text());
    lines.insert(lines.end(), warnings_.begin(), warnings_.end());
    return lines;
  }

  void route(const RoutedCopper& route) override {
    if (route.net == net_) return;
    if (!route.connection) {
      if (touching_.meetsRoute(route.corners)) refuse(*ObsGetPtr(route.id));
      return;
    }
    const ScratchConn connection;
    ConnCpy(connection.get(), route.connection);
    if (!near_.cutFrom(*connection)) return;
    ConnPut(route.id, connection.get());
    cutNets_.insert(NameStr(NetGetPtr(connection->net)->name));
  }

  void pads(int component, const DbComp& record) override {
    if (component == pad_.first) return;
    for (int pin = 1, pins = padCountOf(record); pin <= pins; ++pin) {
      const Pad other{component, pin};
      const int net = netOfPad(component, pin);
      if ((net_ != 0 && net_ == net) || !near_.meetsPad(other, net)) continue;
      if (record.freeVia & kFreeViaOrTestPoint) {
        vias_.push_back(component);
        if (net != 0) cutNets_.insert(NameStr(NetGetPtr(net)->name));
        continue;
      }
      const PinName name = pinNameOf(component, pin);
      if (name < pin_ && pins_.contains(name)) continue;  // it has told of this already
      warn((touching_.meetsPad(other) ? " touches " : " is too near ") + withNet(name, net));
    }
  }

  void obstacle(const DbObs& drawn, int, int component) override {
    if (component != 0) return;
    if (drawn.kind == kObsBoardOutline) {
      if (reachesOver(drawn)) warn(" reaches over the board's outline");
      return;
    }
    const int drawnNet = std::max<int>(drawn.net, 0);  // none, too, when its net has just gone
    if (drawnNet != net_ && touching_.meets(drawn)) refuse(drawn);
  }

  void text(const DbText&, int, int) override {}

 private:
  [[noreturn]] void refuse(const DbObs& copper) const {
    const std::string owner =
        copper.net > 0 ? std::string("the net ") + NameStr(NetGetPtr(copper.net)->name) : "no net";
    throw MergeRefused("pin " + pin_.text() + " would touch the copper \"" + NameStr(copper.name) +
                       "\" of " + owner + "; move or delete that first");
  }

  void warn(const std::string& what) {
    const PlacedPad placed(*CompGetPtr(pad_.first), pad_.second);
    warnings_.push_back(kWarning + withNet(pin_, net_) + what + " at " + textOf(placed.at));
  }

  /// Parts that wait beside the board do not.
  bool reachesOver(const DbObs& outline) const {
    const ObstacleShape shape = shapeOf(outline);
    const DbComp& part = *CompGetPtr(pad_.first);
    const auto isOutside = [&](int pin) { return shape.excludes(PlacedPad(part, pin).at); };
    if (touching_.meets(outline)) return true;
    if (!isOutside(pad_.second)) return false;
    for (int pin = padCountOf(part); pin > 0; --pin)
      if (!isOutside(pin)) return true;
    return false;
  }

  const std::set<PinName>& pins_;
  const PinName& pin_;
  const Pad pad_;
  const int net_;
  CopperClaim touching_{CopperClaim::kTouching}, near_{CopperClaim::kTooNear};
  std::set<std::string> cutNets_;
  std::vector<int> vias_;
  std::vector<std::string> warnings_;
};

}  // namespace

std::vector<std::string> clearPins(const std::set<PinName>& pins) {
  constexpr ObstacleKinds kInTheWay = kDrawnCopper | kindSet(kObsBoardOutline);
  MzLevTableInit();
  std::vector<std::string> lines;
  for (const PinName& pin : pins) {
    const int component = CompFind(pin.part.c_str());
    const int pad = component ? padNamed(component, pin) : 0;
    if (pad == 0) continue;
    Clearing clearing(pins, pin, {component, pad});
    eachCopper({.kinds = kInTheWay}, clearing);
    std::ranges::move(clearing.finish(), std::back_inserter(lines));
  }
  return lines;
}
