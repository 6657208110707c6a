// Copper that a command may not leave behind, judged from the records alone.
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "editor/edits/connection_corners.h"
#include "zibdb.h"
#include "zibdb/boxes.h"
#include "zibdb/copper.h"
#include "zibdb/exact_distances.h"

// Negative, because nameOf gives 0 or more, so a fault in the second place of a pair cannot be
// mistaken for a net.
enum JointFault { kNoVia = -1, kBesideItsPad = -2 };

/// Two nets that are too close, or a net and a JointFault. A net is known by its name, since a
/// sheet that opens sorts the nets.
using Conflicts = std::set<std::pair<int, int>>;

namespace conflicts {

struct Piece {
  int net, layer;
  Figure figure;
  int part = 0;  ///< whose pad it is
  // Worked out from figure, so it must stay declared after it.
  Extents box = figure.extents();
};

// Folds a net's name into a number from 1 to 1000003; 0 means no net. The numbers can be compared
// within one run of the program only, as std::hash promises no more.
inline int nameOf(int net) {
  constexpr size_t kNumbers = 1000003;
  const char* const name = net > 0 ? NameStr(NetGetPtr(net)->name) : "";
  return net > 0 ? 1 + int(std::hash<std::string>()(name) % kNumbers) : 0;
}

// Puts the smaller number first, so that a pair is the same whichever piece was met first.
inline std::pair<int, int> between(int netA, int netB) {
  return std::minmax({nameOf(netA), nameOf(netB)});
}

// An end without a component and an unrouted segment, layer 0, have no pad to miss and pass.
inline bool reachesPad(int component, int pin, int layer) {
  return component == 0 || layer == 0 || hasShapeOn(CompGetPinPadstack(component, pin), layer);
}

// A corner's layer belongs to the segment that starts there. So the end pad is checked against
// corner[last - 1], and a change from layer 1 to layer 2 at a corner without a via is a fault.
inline void addConnection(const DbConn& route, std::vector<Piece>& all, Conflicts& faults) {
  const int last = lastCorner(route);
  if (last < 1) return;
  if (!reachesPad(route.fromComp, route.fromPin, route.corner[0].layer) ||
      !reachesPad(route.toComp, route.toPin, route.corner[last - 1].layer))
    faults.insert({nameOf(route.net), kBesideItsPad});
  for (int i = 0; i < last; ++i) {
    const DbCrn &from = route.corner[i], &to = route.corner[i + 1];
    const int before = i > 0 ? route.corner[i - 1].layer : 0;
    if (before && from.layer && before != from.layer && !from.via)
      faults.insert({nameOf(route.net), kNoVia});
    // A via adds a disc on each track layer where its padstack is defined. `left` is a radius, so
    // 150 gives a disc 300 across.
    for (int layer = 1; from.via && layer <= boardHeader().layerCount; ++layer)
      if (carriesTracks(layer) && ThruIsDefined(from.via, layer))
        all.push_back({route.net, layer,
                       Figure::disc(placeOf(from), 2 * ThruGetLevPtr(from.via, layer)->left)});
    // The pass in which the arc corner was `to` has already added its curve.
    if (from.layer == 0 || isArc(from)) continue;
    all.push_back({route.net, from.layer,
                   isArc(to) ? Figure::arc(connArcGet(route, i), from.width)
                             : Figure::line(placeOf(from), placeOf(to), from.width)});
  }
}

// Connections come first, since they fill netOf, from which the pads then take their nets. A pad
// that no connection names gets net 0.
inline std::vector<Piece> copperOfAll(Conflicts& faults) {
  std::vector<Piece> all;
  std::map<std::pair<int, int>, int> netOf;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& route = *ConnGetPtr(id);
    netOf[{route.fromComp, route.fromPin}] = netOf[{route.toComp, route.toPin}] = route.net;
    addConnection(route, all, faults);
  }
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    for (int pin = 1; pin <= SymPads(CompGetPtr(id)->footprint); ++pin)
      for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
        if (const auto shape = carriesTracks(layer) ? Figure::pad(id, pin, layer) : std::nullopt)
          all.push_back({netOf[{id, pin}], layer, *shape, id});
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    const DbObs& drawn = *ObsGetPtr(id);
    if (drawn.owner != 0 || !isAmong(kDrawnCopper, drawn.kind) || isLooseCopper(drawn)) continue;
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
      for (const ObstacleShape::Edge& edge : shapeOf(drawn).edges)
        if (carriesTracks(layer) && edge.isOn(layer))
          all.push_back({std::max<int>(drawn.net, 0), layer, edge.figure});
  }
  DbText text;
  for (int id = 1; id <= boardHeader().textCount; ++id) {
    TextGet(id, &text);
    if (text.owner == 0 && text.xMin <= text.xMax && carriesTracks(text.layer))
      all.push_back(
          {0, text.layer, Figure::rectangle({text.xMin, text.yMin}, {text.xMax, text.yMax})});
  }
  return all;
}

}  // namespace conflicts

/// The same as the error markers tell it. They do not follow the ids of their objects.
inline Conflicts markedConflicts() {
  // Markers name a component by its uid, not its id. This map leads back to the id, and
  // KindIdValid is not asked about components for the same reason.
  std::map<int, int> partOf;
  for (int id = 1; id <= boardHeader().componentCount; ++id) partOf[CompGetPtr(id)->uid] = id;
  const auto netOf = [&](int kind, int id, int detail) {
    if (kind == 0 || (kind != kKindComponent && !KindIdValid(kind, id))) return 0;
    if (kind == kKindConnection) return std::max<int>(ConnGetPtr(id)->net, 0);
    if (kind == kKindObstacle) return std::max<int>(ObsGetPtr(id)->net, 0);
    return kind == kKindComponent ? netOfPad(partOf[id], detail) : 0;
  };
  Conflicts marked;
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    DbError marker;
    DbErrorGet(id, &marker);
    if (ErrorIsSpacing(marker.type))
      marked.insert(conflicts::between(netOf(marker.kind1, marker.object1, marker.detail1),
                                       netOf(marker.kind2, marker.object2, marker.detail2)));
  }
  return marked;
}

/// Nets whose copper is closer than the least spacing of its layer, and open joints that count as
/// routed. The pads of one part stand as its maker wants them.
inline Conflicts conflictsOfBoard() {
  Conflicts faults;
  std::vector<conflicts::Piece> all = conflicts::copperOfAll(faults);
  // With the pieces sorted by left edge, the inner loop can stop at the first one that begins
  // beyond a's right edge plus least; those after it begin no further left.
  std::ranges::sort(all, {}, [](const conflicts::Piece& piece) { return piece.box.xMin; });
  for (size_t i = 0; i < all.size(); ++i) {
    const conflicts::Piece& a = all[i];
    const DbLev& rules = *LevGetPtr(a.layer);
    const int least = std::min(
        {rules.trackToTrack, rules.trackToPad, rules.trackToVia, rules.viaToVia, rules.padToVia});
    for (const conflicts::Piece& b : std::span(all).subspan(i + 1)) {
      if (b.box.xMin > int64_t{a.box.xMax} + least) break;
      // This must not exceed least, or the break above would end the search too early.
      const int room = a.part && b.part ? std::min(rules.padToPad, least) : least;
      // Pieces without a net share net 0 and are not held against each other. Two units are
      // forgiven: with a room of 200, a gap of 198 passes and one of 197 is a conflict.
      if (a.layer == b.layer && a.net != b.net && !(a.part && a.part == b.part) &&
          areWithin(a.box, b.box, room) && gap(a.figure, b.figure) < room - 2)
        faults.insert(conflicts::between(a.net, b.net));
    }
  }
  return faults;
}
