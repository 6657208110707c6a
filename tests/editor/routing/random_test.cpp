// The routing tools at random, on real boards. With online checks no step brings two nets too
// close.
#include <map>

#include "editor/edits/connection_corners.h"
#include "support/random_work.h"
#include "zibdb/copper.h"

namespace {

using NetPairs = std::set<std::pair<int, int>>;

struct Copper {
  int net, layer;
  Figure figure;
  Extents box = figure.extents();
};

void addConnection(const DbConn& route, std::vector<Copper>& all, NetPairs& faults) {
  for (int i = 0; i < lastCorner(route); ++i) {
    const DbCrn &from = route.corner[i], &to = route.corner[i + 1];
    const int before = i > 0 ? route.corner[i - 1].layer : 0;
    if (before && from.layer && before != from.layer && !from.via) faults.insert({route.net, -1});
    for (int layer = 1; from.via && layer <= boardHeader().layerCount; ++layer)
      if (carriesTracks(layer) && ThruIsDefined(from.via, layer))
        all.push_back({route.net, layer,
                       Figure::disc(placeOf(from), 2 * ThruGetLevPtr(from.via, layer)->left)});
    if (from.layer == 0 || isArc(from)) continue;
    all.push_back({route.net, from.layer,
                   isArc(to) ? Figure::arc(connArcGet(route, i), from.width)
                             : Figure::line(placeOf(from), placeOf(to), from.width)});
  }
}

/// Nets whose copper is closer than the least spacing of its layer, by all pairs of all pieces; and
/// with -1 those that change their layer without a via. Pads are not measured against pads.
NetPairs netsInConflict() {
  std::vector<Copper> all;
  NetPairs faults;
  std::map<std::pair<int, int>, int> netOf;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& route = *ConnGetPtr(id);
    netOf[{route.fromComp, route.fromPin}] = netOf[{route.toComp, route.toPin}] = route.net;
    addConnection(route, all, faults);
  }
  const size_t routed = all.size();
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    for (int pin = 1; pin <= SymPads(CompGetPtr(id)->footprint); ++pin)
      for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
        if (const auto shape = carriesTracks(layer) ? Figure::pad(id, pin, layer) : std::nullopt)
          all.push_back({netOf[{id, pin}], layer, *shape});

  for (size_t i = 0; i < routed; ++i) {
    const Copper& a = all[i];
    const DbLev& rules = *LevGetPtr(a.layer);
    const int least = std::min(
        {rules.trackToTrack, rules.trackToPad, rules.trackToVia, rules.viaToVia, rules.padToVia});
    for (const Copper& b : std::span(all).subspan(i + 1))
      if (a.layer == b.layer && a.net != b.net && areWithin(a.box, b.box, least) &&
          gap(a.figure, b.figure) < least - 2)
        faults.insert(std::minmax(a.net, b.net));
  }
  return faults;
}

class RoutingByHand : public RandomWork {
 protected:
  /// A conflict may come only without checks, where the person was asked about it, or with an Undo
  /// of its cure.
  void judge() {
    if (AltGetDepth() > 0) return;
    const auto& boxes = platform::script::boxes();
    const bool wasAsked = std::any_of(boxes.begin() + boxesSeen_, boxes.end(), [](const auto& box) {
      return box.buttons == platform::Buttons::YesNo;
    });
    boxesSeen_ = boxes.size();
    const bool isExcused = wasAsked || Ui->kind != kRouteWindow;
    for (const auto& pair : netsInConflict())
      EXPECT_TRUE(!known.insert(pair).second || isExcused) << pair.first << " and " << pair.second;
  }

  void route(const std::vector<int>& tools, const std::vector<int>& commands) {
    known = netsInConflict();
    work({.tools = tools,
          .commands = commands,
          .judge = [this] { judge(); },
          .tidying = {IDM_LET_GO, cmd::kNextConnection}});
  }

  NetPairs known;

 private:
  size_t boxesSeen_ = 0;
};

constexpr int kTop = cmd::kFirstLayer + 1, kBottom = cmd::kFirstLayer + 2;

TEST_P(RoutingByHand, LeadsConnections) {
  route({cmd::kDefaultRouting, kManualShoveTool},
        {cmd::kNextConnection, cmd::kFinish, cmd::kFinish, cmd::kUnrouteSegment, kTop, kBottom,
         cmd::kAddVia, cmd::kAddFreeVia, cmd::kExchangeEnds, cmd::kBend, cmd::kAngles90,
         cmd::kAngles135, cmd::kAnyAngle, cmd::kCurves, cmd::kReconnectFromHere, cmd::kBranchHere,
         cmd::kWider, cmd::kSnapToGrid});
}

TEST_P(RoutingByHand, EditsTracks) {
  route({cmd::kStartSegmentEditing},
        {cmd::kFinish, cmd::kUnrouteSegment, cmd::kUnrouteTrack, cmd::kUnrouteNet, kTop, kBottom,
         cmd::kEditSegment, cmd::kAddCornerAfter, cmd::kAddCornerBefore, cmd::kAngles90,
         cmd::kAngles135, cmd::kAnyAngle, cmd::kWider, cmd::kNarrower, cmd::kAddVia,
         cmd::kAddTestPoint, cmd::kMinimiseConnections});
}

INSTANTIATE_TEST_SUITE_P(AtRandom, RoutingByHand, everyWorkplace(), nameOfWorkplace);

}  // namespace
