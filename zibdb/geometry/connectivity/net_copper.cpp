/*
 * Turns the connections of a net into one collection of pads, tracks and vias without duplicates.
 * Each connection either stays whole, and only its pair of pins is noted, or is taken apart into
 * tracks and vias unless the net is chained. The collector gathers pins and pieces on the way, and
 * its last step reads the pads, merges what is there twice and adds the wires of jumpers. Later
 * steps rely on the sorting of earlier ones: pads are looked up by pin and vias by place.
 */
#include "zibdb/geometry/connectivity/net_copper.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/corners.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/layer_table.h"
#include "zibdb/overlay.h"
#include "zibdb/wire_links.h"

// Layers count from 1 and 0 means none: a mask of 6 gives 2.
int lowestLayer(LayerMask layers) { return layers == 0 ? 0 : std::countr_zero(layers) + 1; }

LayerMask ThruRoutingExtent(int padstack, int* halfSize) {
  LayerMask layers = 0;
  int width = 0, height = 0;
  // Without a padstack the loop does not run, which leaves no layers and a half size of 0.
  for (int layer = 1; layer <= activeDb->header.layerCount && padstack > 0; ++layer) {
    if (!carriesTracks(layer)) continue;
    DbThruLev shape;
    ThruGetLev(padstack, layer, &shape);
    if (shape.shape == kShapeNone) continue;
    layers |= layerBit(layer);
    // The widest reach over all layers counts, then the smaller direction: reaches of 30 by 20 and
    // 25 by 25 make 30 by 25, so the half size is 25.
    width = std::max({width, shape.left, shape.right});
    height = std::max({height, shape.bottom, shape.top});
  }
  if (halfSize) *halfSize = std::min(width, height);
  return layers;
}

// Puts the end with the smaller x, then y, first, so that a track drawn from either side compares
// equal. From (5, 0) to (2, 9) is stored as (2, 9) to (5, 0).
void CopperTrack::setEnds(Point from, Point to) {
  a = from;
  b = to;
  if (std::tie(a.x, a.y) <= std::tie(b.x, b.y)) return;
  std::swap(a, b);
  // An arc seen from its other end turns the other way.
  arc = turnedRound(arc);
}

int NetCopper::padOf(Pin pin) const {
  // Needs the pads sorted by pin, as finish leaves them.
  const auto pad = std::lower_bound(pads.begin(), pads.end(), pin,
                                    [](const CopperPad& a, Pin b) { return a.pin < b; });
  return pad != pads.end() && pad->pin == pin ? int(pad - pads.begin()) : -1;
}

namespace {

/// Flags that a via brings along and gives back.
constexpr int kViaFlags = kCornerLocked | kCornerLatched | kCornerFreeVia | kCornerCarried;
constexpr int kTrackFlags = kCornerLocked | kCornerLatched;

}  // namespace

// Padstack numbers serve as indices and start at 1, hence one more entry.
PadReader::PadReader() : layersOf_(activeDb->header.padstackCount + 1) {}

LayerMask PadReader::layersOf(int padstack) {
  if (padstack <= 0 || padstack >= int(layersOf_.size())) return 0;
  int64_t& layers = layersOf_[padstack];
  // The mark makes the entry nonzero even for a padstack without layers, so that its shapes are
  // read only once.
  if (layers == 0) layers = kKnown | ThruRoutingExtent(padstack, nullptr);
  return LayerMask(layers);
}

CopperPad PadReader::padAt(Pin pin) {
  const auto* component = static_cast<const DbComp*>(AltGetPtr(kKindComponent, pin.component));
  DbSymPad pad;
  SymGetPadFromAlt(component, pin.pad, &pad);
  const bool isFreeVia = (component->freeVia & kFreeViaOrTestPoint) != 0;
  return {pin,
          {pad.x, pad.y},
          layersOf(pad.padstack),
          isFreeVia,
          pad.padstack,
          component->rotation,
          (component->freeVia & kJumper) != 0};
}

namespace {

// A pair counts in either order.
bool isAmong(const std::vector<PinPair>& pairs, Pin a, Pin b) {
  return std::ranges::any_of(
      pairs, [&](const PinPair& pair) { return pair == PinPair(a, b) || pair == PinPair(b, a); });
}

bool isTestPoint(int padstack) { return (ThruGetPtr(padstack)->flags & kPadstackTestPoint) != 0; }

/// A hole is drilled once.
void dropViasInFreeVias(NetCopper& copper) {
  const auto placeOfVia = [](const CopperVia& via) { return std::pair(via.at.x, via.at.y); };
  for (const CopperPad& pad : copper.pads) {
    if (!pad.isFreeVia) continue;
    const auto isInIt = [&](const CopperVia& via) {
      // The via goes only if the pad reaches all its layers, and a test point goes only if the pad
      // is one too.
      return (via.layers & ~pad.layers) == 0 &&
             (isTestPoint(pad.padstack) || !isTestPoint(via.padstack));
    };
    // Needs the vias sorted by x and y. Erasing keeps that order for the next pad.
    const auto there =
        std::ranges::equal_range(copper.vias, std::pair(pad.at.x, pad.at.y), {}, placeOfVia);
    copper.vias.erase(std::remove_if(there.begin(), there.end(), isInIt), there.end());
  }
}

/// A jumper joins its pads whatever has become of their connection.
void findWires(NetCopper& copper) {
  // Counts on the pads of a component following each other. Neighbours are joined in a row, so
  // three pads get two wires.
  for (size_t i = 1; i < copper.pads.size(); ++i) {
    const CopperPad &pad = copper.pads[i - 1], &other = copper.pads[i];
    if (pad.isOfJumper && pad.pin.component == other.pin.component &&
        !isAmong(copper.kept, pad.pin, other.pin))
      copper.wires.emplace_back(pad.pin, other.pin);
  }
  copper.kept.insert(copper.kept.end(), copper.wires.begin(), copper.wires.end());
}

}  // namespace

void CopperCollector::finish() {
  // A pin is added once for each connection that ends at it, but must become one pad.
  std::sort(pins_.begin(), pins_.end());
  pins_.erase(std::unique(pins_.begin(), pins_.end()), pins_.end());
  for (const Pin pin : pins_) copper_.pads.push_back(reader.padAt(pin));
  // Must come before dropViasInFreeVias, which searches the sorted vias.
  mergeEqualCopper(copper_);
  dropViasInFreeVias(copper_);
  findWires(copper_);
}

void CopperCollector::addVia(const DbCrn& corner) {
  copper_.vias.push_back({placeOf(corner), corner.via, reader.layersOf(corner.via),
                          int16_t(corner.flags & kViaFlags)});
}

void CopperCollector::addTrack(const DbCrn& from, const DbCrn* centre, const DbCrn& to) {
  // Only a straight track without length is dropped; an arc may end where it begins.
  if (!centre && placeOf(from) == placeOf(to)) return;
  CopperTrack track;
  track.width = from.width;
  track.layer = from.layer;
  track.flags = int16_t(from.flags & kTrackFlags);
  if (centre) {
    track.centre = placeOf(*centre);
    track.arc = int16_t(centre->flags & (kCornerArc | kCornerArcCentre));
  }
  // Comes after the arc is set, since swapping the ends must also turn its direction.
  track.setEnds(placeOf(from), placeOf(to));
  copper_.tracks.push_back(track);
}

// -------------------------------------------------------------------------- what is there twice

namespace {

// Width and flags are left out, so tracks that differ only in these count as equal.
auto orderOf(const CopperTrack& t) {
  return std::tuple(t.a.x, t.a.y, t.b.x, t.b.y, t.layer, t.arc, t.centre.x, t.centre.y);
}

void mergeEqualTracks(std::vector<CopperTrack>& tracks) {
  std::sort(tracks.begin(), tracks.end(),
            [](const CopperTrack& a, const CopperTrack& b) { return orderOf(a) < orderOf(b); });
  size_t last = 0;
  for (size_t i = 1; i < tracks.size(); ++i) {
    if (orderOf(tracks[i]) != orderOf(tracks[last])) {
      tracks[++last] = tracks[i];
      continue;
    }
    // The track that stays takes the greater width and the flags of both: widths 8 and 12 leave
    // 12.
    tracks[last].width = std::max(tracks[last].width, tracks[i].width);
    tracks[last].flags |= tracks[i].flags;
  }
  // With no tracks, `last + 1` would create one.
  if (!tracks.empty()) tracks.resize(last + 1);
}

/// Whether a via has all that another one at its place has.
bool standsFor(const CopperVia& via, const CopperVia& other) {
  // A via without layers would be covered by any other, so it needs the same padstack.
  return (via.layers & other.layers) == other.layers &&
         (other.layers != 0 || via.padstack == other.padstack);
}

void mergeEqualVias(std::vector<CopperVia>& vias) {
  const auto rank = [](const CopperVia& via) {  // what may stand for others comes first
    return std::tuple(via.at.x, via.at.y, -std::popcount(via.layers), !isTestPoint(via.padstack),
                      via.padstack, via.flags);
  };
  std::sort(vias.begin(), vias.end(),
            [&](const CopperVia& a, const CopperVia& b) { return rank(a) < rank(b); });
  std::vector<CopperVia> merged;
  for (const CopperVia& via : vias) {
    // Vias at one place are at the end of `merged`, so the walk back stops at the first other
    // place. With layer masks 15, 3 and 6 the first stands for all; with just 3 and 6 both stay.
    auto other = merged.rbegin();
    while (other != merged.rend() && other->at == via.at && !standsFor(*other, via)) ++other;
    if (other != merged.rend() && other->at == via.at) {
      other->flags |= via.flags;
    } else {
      merged.push_back(via);
    }
  }
  vias = std::move(merged);
}

// ------------------------------------------------------------------------------- what stays

bool isPin(Pin pin) { return pin.component > 0 && pin.pad > 0; }

/// Routed connections of chained nets are kept. Of the wires of jumpers and of connections between
/// pads that lie on each other, which have no copper to trace, one is for each pair.
bool isKept(const DbConn& connection, const NetCopper& copper, PadReader& reader) {
  if (connection.cornerCount < 2) return false;
  const Pin from = fromPin(connection), to = toPin(connection);
  const bool isDirect = connection.cornerCount == 2 && !hasVia(connection);
  // A direct connection without a layer has no copper; it stays only as a wire link, and only the
  // first of its pair.
  if (isDirect && connection.corner[0].layer == 0)
    return isWireLink(connection) && !isAmong(copper.kept, from, to);
  if (copper.isChained()) return true;
  if (!isDirect || placeOf(connection.corner[0]) != placeOf(connection.corner[1]) || !isPin(from) ||
      !isPin(to) || from == to) {
    return false;
  }
  const CopperPad a = reader.padAt(from), b = reader.padAt(to);
  // Pads on each other touch only if they have a layer in common.
  if (a.at != b.at || !(a.layers & b.layers)) return false;
  return !isAmong(copper.kept, from, to);
}

}  // namespace

NetCopper collectCopper(int net, const std::vector<const DbConn*>& connections,
                        std::vector<bool>& stays) {
  NetCopper copper;
  copper.netId = net;
  NetGet(net, &copper.net);
  CopperCollector collector(copper);
  // Gets one entry for each connection, in the same order.
  stays.clear();
  for (const DbConn* connection : connections) {
    const Pin from = fromPin(*connection), to = toPin(*connection);
    for (const Pin pin : {from, to}) {
      // Pins of connections that stay are added too, so that their pads can be found later.
      if (isPin(pin)) collector.addPin(pin);
    }
    if ((connection->flags & kConnThroughPlane) && isPin(from) && isPin(to)) {
      copper.planes.emplace_back(from, to);
    }
    // Must be asked before the pair is added to `kept`, or the connection would find itself there
    // and be refused.
    stays.push_back(isKept(*connection, copper, collector.reader));
    if (stays.back()) {
      copper.kept.emplace_back(from, to);
    } else if (!copper.isChained()) {
      takeApart(
          *connection, [&](const auto&... corners) { collector.addTrack(corners...); },
          [&](const DbCrn& corner) { collector.addVia(corner); });
    }
  }
  // Pads, and the wires between them, can only be made once all pins are known.
  collector.finish();
  return copper;
}

// Sorts and shortens both lists, so indices into them do not hold beyond this call.
void mergeEqualCopper(NetCopper& copper) {
  mergeEqualTracks(copper.tracks);
  mergeEqualVias(copper.vias);
}
