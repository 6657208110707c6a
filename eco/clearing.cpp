#include "eco/clearing.h"

#include "eco/pad_copper.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/scratch.h"

namespace {

/// Goes over the board's copper for the sake of one pin.
class Clearing : public CopperVisitor {
 public:
  Clearing(const PinName& pin, Pad pad)
      : pin_(pin), pad_(pad), net_(netOfPad(pad.first, pad.second)) {
    touching_.add(pad), near_.add(pad);
  }

  std::vector<std::string> lines() const {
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
      const bool isSameNet = net_ != 0 && net_ == netOfPad(component, pin);
      if (isSameNet || !near_.meetsPad({component, pin})) continue;
      warnings_.push_back(kWarning + pin_.text() + " is too near " +
                          pinNameOf(component, pin).text());
    }
  }

  void obstacle(const DbObs& drawn, int, int component) override {
    const int drawnNet = std::max<int>(drawn.net, 0);  // none, too, when its net has just gone
    if (component == 0 && drawnNet != net_ && touching_.meets(drawn)) refuse(drawn);
  }

  void text(const DbText&, int, int) override {}

 private:
  [[noreturn]] void refuse(const DbObs& copper) const {
    const std::string owner =
        copper.net > 0 ? std::string("the net ") + NameStr(NetGetPtr(copper.net)->name) : "no net";
    throw MergeRefused("pin " + pin_.text() + " would touch the copper \"" + NameStr(copper.name) +
                       "\" of " + owner + "; move or delete that first");
  }

  const PinName& pin_;
  const Pad pad_;
  const int net_;
  PadCopper touching_{PadCopper::kTouching}, near_{PadCopper::kTooNear};
  std::set<std::string> cutNets_;
  std::vector<std::string> warnings_;
};

}  // namespace

std::vector<std::string> clearPins(const std::set<PinName>& pins) {
  std::vector<std::string> lines;
  for (const PinName& pin : pins) {
    const int component = CompFind(pin.part.c_str());
    const int pad = component ? padNamed(component, pin) : 0;
    if (pad == 0) continue;
    Clearing clearing(pin, {component, pad});
    eachCopper({.kinds = kDrawnCopper}, clearing);
    std::ranges::move(clearing.lines(), std::back_inserter(lines));
  }
  return lines;
}
