#include "eco/clearing.h"

#include "eco/pad_copper.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/scratch.h"

namespace {

class Clearing {
 public:
  Clearing() {
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      const DbConn& connection = *ConnGetPtr(id);
      netOfPad_[{connection.fromComp, connection.fromPin}] = connection.net;
      netOfPad_[{connection.toComp, connection.toPin}] = connection.net;
    }
  }

  void clear(const PinName& pin) {
    const int component = CompFind(pin.part.c_str());
    const Pad pad{component, component ? padNamed(component, pin) : 0};
    if (pad.second == 0) return;
    PadCopper touched(PadCopper::kTouching), near(PadCopper::kTooNear);
    touched.add(pad), near.add(pad);
    requireNoDrawnCopper(pin, netOf(pad), touched);
    takeUpTracks(pin, netOf(pad), near);
    lookAtOtherPads(pin, pad, near);
  }

  std::vector<std::string> lines() { return std::move(lines_); }

 private:
  int netOf(Pad pad) const { return netOfPad_.contains(pad) ? netOfPad_.at(pad) : 0; }

  static void requireNoDrawnCopper(const PinName& pin, int net, const PadCopper& copper) {
    for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
      const DbObs& drawn = *ObsGetPtr(id);
      const bool isCopper = drawn.kind == kObsTrack || isFilledKind(drawn.kind);
      const int drawnNet = std::max<int>(drawn.net, 0);  // none, too, when its net has just gone
      if (!isCopper || drawnNet == net || !copper.meets(drawn)) continue;
      const std::string owner =
          drawnNet ? std::string("the net ") + NameStr(NetGetPtr(drawnNet)->name) : "no net";
      throw MergeRefused("pin " + pin.text() + " would touch the copper \"" + NameStr(drawn.name) +
                         "\" of " + owner + "; move or delete that first");
    }
  }

  void takeUpTracks(const PinName& pin, int net, const PadCopper& copper) {
    std::set<std::string> cutNets;
    const ScratchConn connection;
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      if (ConnGetPtr(id)->net == net) continue;
      ConnGet(id, connection.get());
      if (!copper.cutFrom(*connection)) continue;
      ConnPut(id, connection.get());
      cutNets.insert(NameStr(NetGetPtr(connection->net)->name));
    }
    for (const std::string& name : cutNets)
      lines_.push_back("Net " + name + " is unrouted where it came too near " + pin.text());
  }

  void lookAtOtherPads(const PinName& pin, Pad pad, const PadCopper& copper) {
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      const DbComp& other = *CompGetPtr(id);
      if (id == pad.first || other.footprint == 0 || other.flags & kCompNotPlaced) continue;
      for (int number = 1; number <= SymPads(other.footprint); ++number) {
        const bool isSameNet = netOf(pad) != 0 && netOf(pad) == netOf({id, number});
        if (isSameNet || !copper.meetsPad({id, number})) continue;
        lines_.push_back(kWarning + pin.text() + " is too near " + pinNameOf(id, number).text());
      }
    }
  }

  std::map<Pad, int> netOfPad_;
  std::vector<std::string> lines_;
};

}  // namespace

std::vector<std::string> clearPins(const std::set<PinName>& pins) {
  Clearing clearing;
  for (const PinName& pin : pins) clearing.clear(pin);
  return clearing.lines();
}
