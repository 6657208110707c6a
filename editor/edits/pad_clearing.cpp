/*
 * Finds the copper of a net that is too near a given pad, and unroutes it or asks about it. Both
 * entry points first build a PadRoom, which holds the pad's figure and the distances to keep on
 * each layer that matters. clearPad then tests every connection of the net against it and stores
 * those it had to change. copperAtPad changes nothing: it goes through the net's other pads and
 * then the drawn copper, and returns a question about the first hit.
 */
#include "editor/edits/pad_clearing.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "editor/edits/connection_corners.h"
#include "editor/edits/names.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/message_format.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

using namespace texts::edits;

/// A pour leaves room around the pads of other nets.
bool isDrawnCopper(const DbObs& obstacle) { return isAmong(kDrawnCopper, obstacle.kind); }

/// The room around a pad that the copper of one net must leave free.
class PadRoom {
 public:
  // Takes the larger of the layer's rule and the net's own spacing: 8 and 12 give 12. The floor of
  // 1 is there because the tests ask for a gap below the distance; with 0, copper that touches the
  // pad would pass.
  PadRoom(Pin pin, int net) : centre_(placeOf(pin)) {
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

  // Copper at exactly the required distance may stay: with 12 required, a gap of 11 is too near
  // and one of 12 is not.
  bool holdsTrack(const Figure& track, int layer) const {
    return std::ranges::any_of(layers_, [&](const OnLayer& one) {
      return one.layer == layer && gap(track, one.pad) < one.toTrack;
    });
  }

  bool holdsVia(Point place, int padstack) const {
    // A padstack without a shape on a layer is passed over there, before its level is measured.
    return std::ranges::any_of(layers_, [&](const OnLayer& one) {
      return hasShapeOn(padstack, one.layer) &&
             gap(Figure::pad(place, ThruGetPtr(padstack)->level[one.layer], 0), one.pad) <
                 one.toVia;
    });
  }

  /// Pads keep their distance whatever their nets are, so only touching is news.
  bool meetsPad(const PlacedPad& other) const {
    return std::ranges::any_of(layers_, [&](const OnLayer& one) {
      const std::optional<Figure> figure = other.figure(one.layer);
      return figure && gap(*figure, one.pad) == 0;
    });
  }

  bool holdsObstacle(const ObstacleShape& shape) const {
    return std::ranges::any_of(layers_, [&](const OnLayer& one) {
      const auto isNear = [&](const ObstacleShape::Edge& edge) {
        return gap(edge.figure, one.pad) < one.toTrack;
      };
      return shape.isOn(one.layer) &&
             (std::ranges::any_of(shape.edges, isNear) || shape.excludes(centre_));
    });
  }

 private:
  struct OnLayer {
    int layer;
    Figure pad;
    int toTrack, toVia;
  };
  const Point centre_;
  std::vector<OnLayer> layers_;
};

/// Whether any of its copper lay in the room. A via takes the tracks at both its sides along.
bool unrouteWithin(const PadRoom& room, DbConn& connection) {
  DbCrn* const corner = connection.corner;
  const auto isInRoom = [&](const DbCrn& one) { return room.holdsVia(::placeOf(one), one.via); };
  std::vector<int> starts;  // of the segments and arcs that go
  for (int i = 0, end; i < lastCorner(connection); i = end) {
    end = nextCorner(connection, i);
    // A segment that is already unrouted has layer 0 and matches nothing here, since the room's
    // layers begin at 1. A via in the room can still select it.
    const auto isTrackInRoom = [&](const Figure& track) {
      return room.holdsTrack(track, corner[i].layer);
    };
    if (isTrackInRoom(trackFigure(connection, i)) ||
        std::ranges::any_of(teardropsOf(connection, i), isTrackInRoom) || isInRoom(corner[i]) ||
        isInRoom(corner[end]))
      starts.push_back(i);
  }
  // From the back, because erasing a corner shifts those after it. With starts 1 and 4 and an arc
  // at 1, erasing corner 2 first would turn 4 into 3.
  for (const int i : starts | std::views::reverse) {
    if (startsArc(connection, i)) eraseCorners(connection, i + 1);
    corner[i].layer = 0;
  }
  // The vias go last, since the search above needs them to select the segments at both their
  // sides.
  for (DbCrn& one : std::span(corner, size_t(connection.cornerCount)))
    if (isInRoom(one)) one.via = 0;
  if (!starts.empty()) joinUnroutedSegments(connection);
  return !starts.empty();
}

}  // namespace

void clearPad(EditedConnections& connections, Pin pin, int net) {
  const PadRoom room(pin, net);
  // The work is done on a copy, so that a connection with nothing in the room is not put back at
  // all.
  const ScratchConn connection;
  for (const int id : connections.of(net)) {
    ConnCpy(connection.get(), &connections.get(id));
    if (unrouteWithin(room, *connection)) connections.put(id, *connection, connections.stateOf(id));
  }
}

std::string copperAtPad(const EditedConnections& connections, Pin pin, int net) {
  const PadRoom room(pin, net);
  const auto question = [&](const std::string& copper) {
    return messageText(kCopperAtPad, copper, netName(net));
  };
  // A set, because a pin where several connections meet would otherwise be tested once for each.
  // It also tells below whether an area's tied pin is of this net.
  std::set<Pin> pins;
  for (const int id : connections.of(net))
    pins.insert({fromPin(connections.get(id)), toPin(connections.get(id))});
  for (const Pin other : pins) {
    // Component 0 is an open end, which has no pad.
    if (other == pin || other.component == 0) continue;
    const PlacedPad pad(latestComp(other.component), other.pad);
    const std::string component = componentName(other.component);
    // A free via has to keep the full spacing like routed copper, while the pad of a part counts
    // only when it touches.
    if (pad.isFreeVia && room.holdsVia(pad.at, pad.padstack))
      return question(messageText(kVia, component));
    if (!pad.isFreeVia && room.meetsPad(pad))
      return question(messageText(kPad, component, compPadPinName(other.component, other.pad)));
  }
  for (const auto [id, component] : placedObstacles(isDrawnCopper)) {
    const ObstacleShape& shape = obstacleShape(id, component);
    const Pin tied{component, shape.tiedPin};
    // An area tied to a pin follows that pin's net, except when it is tied to the very pad that
    // leaves. An untied one goes by its own net.
    const bool isOfNet = shape.tiedPin != 0 ? tied != pin && pins.contains(tied) : shape.net == net;
    if (isOfNet && room.holdsObstacle(shape))
      return question(messageText(kArea, NameStr(ObsGetPtr(id)->name)));
  }
  return {};
}

}  // namespace edits
