#include "editor/edits/pad_clearing.h"

#include <algorithm>
#include <ranges>

#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

/// The room around a pad that the copper of one net must leave free.
class PadRoom {
 public:
  PadRoom(Pin pin, int net) {
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      const std::optional<Figure> pad = Figure::pad(pin.component, pin.pad, layer);
      if (!pad || !carriesTracks(layer)) continue;
      DbAttr ofNet;
      AltGetAttr(kAttrNetSpacing, kKindNet, net, layer, &ofNet);
      const DbLev& rules = *LevGetPtr(layer);
      layers_.push_back({layer, *pad, std::max({rules.trackToPad, ofNet.value, 1}),
                         std::max({rules.padToVia, ofNet.value, 1})});
    }
  }

  bool holdsTrack(const Figure& track, int layer) const {
    return std::ranges::any_of(layers_, [&](const OnLayer& one) {
      return one.layer == layer && gap(track, one.pad) < one.toTrack;
    });
  }

  bool holdsVia(Point place, int padstack) const {
    return std::ranges::any_of(layers_, [&](const OnLayer& one) {
      return hasShapeOn(padstack, one.layer) &&
             gap(Figure::pad(place, ThruGetPtr(padstack)->level[one.layer], 0), one.pad) <
                 one.toVia;
    });
  }

 private:
  struct OnLayer {
    int layer;
    Figure pad;
    int toTrack, toVia;
  };
  std::vector<OnLayer> layers_;
};

/// Whether any of its copper lay in the room. A via takes the tracks at both its sides along.
bool unrouteWithin(const PadRoom& room, DbConn& connection) {
  DbCrn* const corner = connection.corner;
  const auto isInRoom = [&](const DbCrn& one) { return room.holdsVia(::placeOf(one), one.via); };
  std::vector<int> starts;  // of the segments and arcs that go
  for (int i = 0, end; i < lastCorner(connection); i = end) {
    end = nextCorner(connection, i);
    if (room.holdsTrack(trackFigure(connection, i), corner[i].layer) || isInRoom(corner[i]) ||
        isInRoom(corner[end]))
      starts.push_back(i);
  }
  for (const int i : starts | std::views::reverse) {
    if (startsArc(connection, i)) eraseCorners(connection, i + 1);
    corner[i].layer = 0;
  }
  for (DbCrn& one : std::span(corner, size_t(connection.cornerCount)))
    if (isInRoom(one)) one.via = 0;
  if (!starts.empty()) joinUnroutedSegments(connection);
  return !starts.empty();
}

}  // namespace

void clearPad(EditedConnections& connections, Pin pin, int net) {
  const PadRoom room(pin, net);
  const ScratchConn connection;
  for (const int id : connections.of(net)) {
    ConnCpy(connection.get(), &connections.get(id));
    if (unrouteWithin(room, *connection)) connections.put(id, *connection, connections.stateOf(id));
  }
}

int freeViaAtPad(const EditedConnections& connections, Pin pin, int net) {
  const PadRoom room(pin, net);
  for (const int id : connections.of(net)) {
    for (const Pin end : {fromPin(connections.get(id)), toPin(connections.get(id))}) {
      if (end.component == 0 || !FrViaIsFreeVia(end.component, kFreeViaOrTestPoint)) continue;
      DbSymPad via;
      SymGetPadFromAlt(static_cast<DbComp*>(AltGetPtr(kKindComponent, end.component)), 1, &via);
      if (end != pin && room.holdsVia({via.x, via.y}, via.padstack)) return end.component;
    }
  }
  return 0;
}

}  // namespace edits
